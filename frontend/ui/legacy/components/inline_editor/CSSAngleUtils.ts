import {getValueModificationDirection} from '#ui/legacy/editing/ValueStepping.ts';

export type AngleUnit = 'deg' | 'grad' | 'rad' | 'turn';

export interface Angle {
  value: number;
  unit: AngleUnit;
}

const UNITS: Record<AngleUnit, {radians: number; decimals: number; next: AngleUnit}> = {
  deg: {radians: Math.PI / 180, decimals: 0, next: 'grad'},
  grad: {radians: Math.PI / 200, decimals: 0, next: 'rad'},
  rad: {radians: 1, decimals: 4, next: 'turn'},
  turn: {radians: 2 * Math.PI, decimals: 2, next: 'deg'},
};

export const CSSAngleRegex = /([+-]?\d*\.?\d+)(deg|grad|rad|turn)/;

/** The first angle in the text. */
export function parseText(text: string): Angle | null {
  const match = CSSAngleRegex.exec(text);
  return match && {value: Number(match[1]), unit: match[2] as AngleUnit};
}

export function getRadiansFromAngle({value, unit}: Angle): number {
  return value * UNITS[unit].radians;
}

export function getAngleFromRadians(radians: number, unit: AngleUnit): Angle {
  return {value: radians / UNITS[unit].radians, unit};
}

export function convertAngleUnit(angle: Angle, unit: AngleUnit): Angle {
  return angle.unit === unit ? angle : getAngleFromRadians(getRadiansFromAngle(angle), unit);
}

export function roundAngleByUnit({value, unit}: Angle): Angle {
  if (!UNITS[unit]) {
    throw new Error(`Unknown angle unit: ${unit}`);
  }
  const scale = 10 ** UNITS[unit].decimals;
  return {value: Math.round(value * scale) / scale, unit};
}

export function getNextUnit(unit: AngleUnit): AngleUnit {
  return UNITS[unit].next;
}

/** The offset from the centre towards the angle; 0 points up and angles grow clockwise. */
export function get2DTranslationsForAngle(angle: Angle, radius: number): {translateX: number; translateY: number} {
  const radians = getRadiansFromAngle(angle);
  return {translateX: Math.sin(radians) * radius, translateY: -Math.cos(radians) * radius};
}

/** The CSS transform that moves a hand out from the centre and turns it towards the angle. */
export function handTransform(angle: Angle, radius: number): string {
  const {translateX, translateY} = get2DTranslationsForAngle(angle, radius);
  return `translate(${translateX}px, ${translateY}px) rotate(${angle.value}${angle.unit})`;
}

/** Steps by one degree, or ten with Shift, but always enough to survive rounding to the unit. */
export function getNewAngleFromEvent(angle: Angle, event: MouseEvent | KeyboardEvent): Angle | undefined {
  const direction = getValueModificationDirection(event);
  if (!direction) {
    return undefined;
  }
  const {value} = convertAngleUnit({value: event.shiftKey ? 10 : 1, unit: 'deg'}, angle.unit);
  const step = Math.max(value, 10 ** -UNITS[angle.unit].decimals);
  return {value: angle.value + (direction === 'Up' ? step : -step), unit: angle.unit};
}

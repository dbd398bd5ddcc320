/** Readers for the parts of colour functions. Each returns null for a text that it does not accept. */

const NUMBER = /^([+-]?(?:\d*\.)?\d+(?:e[+-]?\d+)?)(%|deg|grad|rad|turn)?$/i;
const DEGREES: Record<string, number> = {deg: 1, grad: 0.9, rad: 180 / Math.PI, turn: 360};

function read(text: string): {value: number; unit: string} | null {
  const match = NUMBER.exec(text);
  return match && {value: Number(match[1]), unit: (match[2] ?? '').toLowerCase()};
}

/** Percentages are taken of `whole`; plain numbers are divided by `scale`. */
export function readNumberOrPercentage(text: string, whole = 1, scale = 1): number | null {
  if (text === 'none') {
    return 0;
  }
  const token = read(text);
  if (token?.unit === '%') {
    return (token.value / 100) * whole;
  }
  return token?.unit === '' ? token.value / scale : null;
}

/** Gives a fraction. The sign is optional. */
export function readPercentage(text: string): number | null {
  return readNumberOrPercentage(text, 1, 100);
}

/** Gives degrees. */
export function readAngle(text: string): number | null {
  if (text === 'none') {
    return 0;
  }
  const token = read(text);
  return token && token.unit !== '%' ? token.value * (DEGREES[token.unit] ?? 1) : null;
}

/** Gives a fraction of a turn. */
export function parseHueNumeric(text: string): number | null {
  const degrees = readAngle(text);
  return degrees === null ? null : degrees / 360;
}

/** The three components and perhaps the alpha of a colour function; null for any other number of arguments. */
export function splitArguments(text: string, allowCommas: boolean): string[] | null {
  const trimmed = text.trim();
  const listed = allowCommas ? trimmed.split(/\s*,\s*/) : [];
  if (listed.length > 1) {
    const isWhole = listed.length === 3 || listed.length === 4;
    // The older notation with commas doesn't know "none".
    return isWhole && listed.every(part => part && part !== 'none') ? listed : null;
  }
  const [components, ...alpha] = trimmed.split(/\s*\/\s*/);
  const parts = components.split(/\s+/);
  if (parts.length !== 3 || alpha.length > 1 || !alpha.every(Boolean)) {
    return null;
  }
  return [...parts, ...alpha];
}

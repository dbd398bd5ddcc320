import {ExactNumber} from './ExactNumber.ts';

/** Stands for a value that can't be shown. */
export const TOO_LARGE = '[value too large or nested too deeply]';

/** A received JSON object whose fields have not been checked. */
export type Fields = {readonly [key: string]: unknown};

const none: Fields = {};
/** Every `ExactNumber` has so many digits, or an exponent of at least three. */
const EXACT = /[\d.]{16}|\de[+-]?\d{3}/i;

/** Whether the value is an object or a list. */
export function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null && !(value instanceof ExactNumber);
}

/** The value as an object; an empty one if it is none. */
export function fieldsOf(value: unknown): Fields {
  return isFields(value) ? value : none;
}

export function isFields(value: unknown): value is Fields {
  return isObject(value) && !Array.isArray(value);
}

/**
 * A received value as text. Objects and lists give the empty text, because their fields could override the conversion.
 */
export function textOf(value: unknown): string {
  return value === undefined || value === null || isObject(value) ? '' : Object.is(value, -0) ? '-0' : String(value);
}

/** The value as compact JSON with all numbers as they were received, or a placeholder if it is too large. */
export function jsonText(value: unknown): string {
  try {
    const text = JSON.stringify(value);
    return EXACT.test(text) ? withExactNumbers(value) : text;
  } catch {
    return `"${TOO_LARGE}"`;
  }
}

/** A body as it was received, except that lists and records become their JSON text. */
export function bodyOf({body}: Fields): unknown {
  return isObject(body) ? jsonText(body) : body;
}

/** `JSON.stringify` would put them in quotes. */
function withExactNumbers(value: unknown): string {
  if (Array.isArray(value)) {
    return `[${value.map(withExactNumbers)}]`;
  }
  return isFields(value)
    ? `{${Object.entries(value).map(([name, field]) => `${JSON.stringify(name)}:${withExactNumbers(field)}`)}}`
    : value instanceof ExactNumber
      ? String(value)
      : JSON.stringify(value);
}

/** Whether the value has more than `levels` levels of nested lists and objects. */
export function isNestedDeeper(value: unknown, levels: number): boolean {
  return isObject(value) && (levels === 0 || Object.values(value).some(inner => isNestedDeeper(inner, levels - 1)));
}

/** A received JSON object whose fields have not been checked. */
export type Fields = {readonly [key: string]: unknown};

const none: Fields = {};

/** The value as an object; an empty one if it is none. */
export function fieldsOf(value: unknown): Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : none;
}

export function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/**
 * A received value as text. Objects and lists give the empty text, because their fields could override the conversion.
 */
export function textOf(value: unknown): string {
  return value === undefined || value === null || typeof value === 'object' ? '' : String(value);
}

/** The value as compact JSON, or a placeholder if it is too large or too deeply nested. */
export function jsonText(value: unknown): string {
  try {
    return JSON.stringify(value);
  } catch {
    return '"[value too large or nested too deeply]"';
  }
}

/** Whether the value has more than `levels` levels of nested lists and objects. */
export function isNestedDeeper(value: unknown, levels: number): boolean {
  return (
    typeof value === 'object' &&
    value !== null &&
    (levels === 0 || Object.values(value).some(inner => isNestedDeeper(inner, levels - 1)))
  );
}

/** A JSON object as it came in; nothing is known of its fields. */
export type Fields = {readonly [key: string]: unknown};

const none: Fields = {};

/** The value's fields; none when it is no JSON object. */
export function fieldsOf(value: unknown): Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : none;
}

export function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A received value as text. Lists and objects give the empty text: their own conversion could be overridden by their fields. */
export function textOf(value: unknown): string {
  return value === undefined || value === null || typeof value === 'object' ? '' : String(value);
}

/** The value as compact JSON, or a stand-in for one that is too large or nested too deeply to be written. */
export function jsonText(value: unknown): string {
  try {
    return JSON.stringify(value);
  } catch {
    return '"[value too large or nested too deeply]"';
  }
}

/** Whether lists and records lie more than `levels` deep in each other. */
export function isNestedDeeper(value: unknown, levels: number): boolean {
  return (
    typeof value === 'object' &&
    value !== null &&
    (levels === 0 || Object.values(value).some(inner => isNestedDeeper(inner, levels - 1)))
  );
}

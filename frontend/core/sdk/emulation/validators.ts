export interface Validation {
  valid: boolean;
  errorMessage?: string;
}

/** The value of a plain decimal number, without exponent or trailing point; NaN for any other text. */
export function plainDecimal(text: string): number {
  return /^[+-]?(\d+(\.\d+)?|\.\d+)$/.test(text) ? Number(text) : Number.NaN;
}

/** Each text as a number, or -1 if its validator refuses it. Null if all are refused. */
export function parseFields(...fields: Array<[text: string, validate: (text: string) => Validation]>): number[] | null {
  const numbers = fields.map(([text, validate]) => (validate(text).valid ? Number(text) : null));
  return numbers.some(number => number !== null) ? numbers.map(number => number ?? -1) : null;
}

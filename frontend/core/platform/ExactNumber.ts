/** A number as it was written, made by `JSON.rawJSON`. `JSON.stringify` writes it without change. */
export interface ExactNumber {
  readonly rawJSON: string;
}

/** TypeScript doesn't know these functions yet, and older browsers lack them. */
const {rawJSON, isRawJSON} = JSON as unknown as {
  rawJSON?(text: string): ExactNumber;
  isRawJSON?(value: unknown): value is ExactNumber;
};

export function isExactNumber(value: unknown): value is ExactNumber {
  return isRawJSON?.(value) ?? false;
}

/** The number, or an `ExactNumber` if that would round it: 64-bit ids for example have too many digits. */
export function readNumber(text: string): number | ExactNumber {
  const number = Number(text);
  return rawJSON && significantDigits(text) !== significantDigits(String(number)) ? rawJSON(text) : number;
}

function significantDigits(number: string): string {
  return number
    .replace(/e.*/i, '')
    .replace(/[-.]/g, '')
    .replace(/^0+|0+$/g, '');
}

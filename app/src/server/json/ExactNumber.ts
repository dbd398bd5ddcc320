/** Numbers with fewer digits are never rounded, unless they have an exponent that is out of range. */
const FEWEST_DIGITS = 16;
/** All exponents that are out of range have so many digits. What follows excludes most hexadecimal ids. */
const LONG_EXPONENT = /\de[+-]?\d{3,}(?![\w"-])/i;
const VALID_NUMBER = /^-?(?:0|[1-9]\d*)(?:\.\d+)?(?:e[+-]?\d+)?$/i;
const isDigitOrPoint = new Uint8Array(256);
for (const byte of Buffer.from('0123456789.')) {
  isDigitOrPoint[byte] = 1;
}

/**
 * A received number that would be rounded as a JavaScript number, such as a 64-bit id, or become infinite. In JSON it is written as a text,
 * because most readers would round it too.
 */
export class ExactNumber {
  readonly #text: string;

  constructor(text: string) {
    this.#text = text;
  }

  toString(): string {
    return this.#text;
  }

  toJSON(): string {
    return this.#text;
  }
}

/** For times and sizes, whose last digits don't matter. */
export function rounded(value: unknown): unknown {
  return value instanceof ExactNumber ? Number(value) : value;
}

/** Whether the JSON, also given as text, may contain a number that would be rounded. Takes next to no time. */
export function mayContainRounded(json: Buffer, text: string): boolean {
  if (LONG_EXPONENT.test(text)) {
    return true;
  }
  // Each run of so many characters includes one of these positions.
  for (let i = FEWEST_DIGITS - 1; i < json.length; i += FEWEST_DIGITS) {
    if (isDigitOrPoint[json[i]] === 1) {
      let [first, last] = [i, i];
      while (isDigitOrPoint[json[first - 1]] === 1) {
        first--;
      }
      while (isDigitOrPoint[json[last + 1]] === 1) {
        last++;
      }
      if (last - first + 1 >= FEWEST_DIGITS) {
        return true;
      }
      i = last;
    }
  }
  return false;
}

function hasLongExponent(json: Buffer, start: number, end: number): boolean {
  let i = end;
  while (i > start && isDigitOrPoint[json[i - 1]] === 1) {
    i--;
  }
  return i > start && end - i >= 3;
}

/** Whether the number at this position would be rounded. */
export function isRounded(json: Buffer, start: number, end: number): boolean {
  if (end - start < FEWEST_DIGITS && !hasLongExponent(json, start, end)) {
    return false;
  }
  const text = json.toString('latin1', start, end);
  return VALID_NUMBER.test(text) && significantDigits(text) !== significantDigits(String(Number(text)));
}

function significantDigits(number: string): string {
  return number
    .replace(/e.*/i, '')
    .replace(/[-.]/g, '')
    .replace(/^0+|0+$/g, '');
}

export function clamp(value: number, min: number, max: number): number {
  return value < min ? min : Math.min(value, max);
}

/** The remainder, from 0 up to the modulus for negative values, too. */
export function mod(value: number, modulus: number): number {
  return ((value % modulus) + modulus) % modulus;
}

/** Rounds down to this many decimals or, if the precision is a fraction such as 0.2, to a multiple of it. */
export function floor(value: number, precision = 0): number {
  const factor = Number.isInteger(precision) ? 10 ** precision : 1 / precision;
  return Math.floor(value * factor) / factor;
}

// Both languages of the workbench group digits in the same way.
const grouped = new Intl.NumberFormat('en-US');

/** 1234567 as "1,234,567". */
export function withThousandsSeparator(value: number): string {
  return grouped.format(value);
}

function greatestCommonDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestCommonDivisor(b, a % b);
}

/** The aspect ratio in lowest terms, such as "16∶9". */
export function aspectRatio(width: number, height: number): string {
  const divisor = greatestCommonDivisor(Math.round(width), Math.round(height)) || 1;
  const ratio = `${Math.round(width) / divisor}∶${Math.round(height) / divisor}`;
  // Screens are sold as 16∶10, never as 8∶5.
  return ratio === '8∶5' ? '16∶10' : ratio === '5∶8' ? '10∶16' : ratio;
}

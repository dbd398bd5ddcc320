/**
 * Encodes integers as base64 VLQ text, five bits a digit, lowest first: 16 is shifted to 32,
 * giving digits 0|32 and 1, "gB".
 */
const DIGITS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** Writes numbers as source maps have them. */
export function vlq(...numbers: number[]): string {
  return numbers
    .map(number => {
      let rest = number < 0 ? (-number << 1) | 1 : number << 1;
      let text = '';
      do {
        const digit = rest & 31;
        rest >>>= 5;
        text += DIGITS[rest ? digit | 32 : digit];
      } while (rest);
      return text;
    })
    .join('');
}

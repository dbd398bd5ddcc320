/**
 * Parses a CSS length into an amount and a unit and writes it back, accepting a bare zero as a
 * length without a unit.
 */
const LENGTH = /^([+-]?(?:\d*\.)?\d+(?:e[+-]?\d+)?)(ch|cm|em|ex|in|mm|pc|pt|px|rem|vh|vmax|vmin|vw)$/i;
const UNITLESS_ZERO = /^[+-]?(?:0*\.)?0+(?:e[+-]?\d+)?$/i;

export class CSSLength {
  readonly amount: number;
  /** As written; empty for a unitless zero. */
  readonly unit: string;

  constructor(amount: number, unit: string) {
    this.amount = amount;
    this.unit = unit;
  }

  static parse(text: string): CSSLength | null {
    const match = LENGTH.exec(text);
    if (match) {
      return new CSSLength(Number(match[1]), match[2]);
    }
    // Both 0 and -0.0 give zero, while 5 gives null for want of a unit.
    return UNITLESS_ZERO.test(text) ? CSSLength.zero() : null;
  }

  static zero(): CSSLength {
    return new CSSLength(0, '');
  }

  asCSSText(): string {
    return `${this.amount}${this.unit}`;
  }
}

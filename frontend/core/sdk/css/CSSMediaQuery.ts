/*
 * Gives read access to the protocol's media queries: a query wraps its payload and creates
 * wrappers for its expressions on request, and both classes hand out plain fields unchanged.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';

/** One test of a media query, such as `min-width: 40em`. */
export class CSSMediaQueryExpression {
  readonly #payload: Protocol.CSS.MediaQueryExpression;

  constructor(payload: Protocol.CSS.MediaQueryExpression) {
    this.#payload = payload;
  }

  static parsePayload(payload: Protocol.CSS.MediaQueryExpression): CSSMediaQueryExpression {
    return new CSSMediaQueryExpression(payload);
  }

  value(): number {
    return this.#payload.value;
  }

  unit(): string {
    return this.#payload.unit;
  }

  feature(): string {
    return this.#payload.feature;
  }

  valueRange(): TextRange | null {
    // The payload may lack a range, and callers then get null instead of a `TextRange`.
    return this.#payload.valueRange ? TextRange.fromObject(this.#payload.valueRange) : null;
  }

  /** The length in pixels. */
  computedLength(): number | null {
    return this.#payload.computedLength || null;
  }
}

/** One of the comma-separated queries of a media list. */
export class CSSMediaQuery {
  readonly #payload: Protocol.CSS.MediaQuery;

  constructor(payload: Protocol.CSS.MediaQuery) {
    this.#payload = payload;
  }

  active(): boolean {
    return this.#payload.active;
  }

  expressions(): CSSMediaQueryExpression[] {
    // The method can be passed unbound because it names its class instead of using `this`. It
    // ignores the index and array that `map` adds.
    return this.#payload.expressions.map(CSSMediaQueryExpression.parsePayload);
  }
}

/*
 * Wraps the browser's description of a font face and reads the answers straight from it.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** A web font that the page has loaded. */
export class CSSFontFace {
  readonly #payload: Protocol.CSS.FontFace;

  constructor(payload: Protocol.CSS.FontFace) {
    this.#payload = payload;
  }

  getFontFamily(): string {
    return this.#payload.fontFamily;
  }

  getSrc(): string {
    return this.#payload.src;
  }

  getFontDisplay(): string {
    return this.#payload.fontDisplay;
  }

  /**
   * Undefined if the font reports no axes or none with this tag; if a tag occurs twice, the last
   * axis counts.
   */
  getVariationAxisByTag(tag: string): Protocol.CSS.FontVariationAxis | undefined {
    return this.#payload.fontVariationAxes?.findLast(axis => axis.tag === tag);
  }
}

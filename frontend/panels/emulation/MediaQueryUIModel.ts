/*
 * Reduces a media query to the lowest and highest width at which it can match, and defines the
 * order of such ranges. Instances come from `createFromMediaQuery`, which guarantees at least one
 * bound. Section, widths and comparison all follow from the two bounds, while the source location
 * is asked of the `CSSMedia` on first need and then kept.
 */
import {compare} from '#core/platform/StringUtilities.ts';
import type {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSMedia} from '#core/sdk/css/CSSMedia.ts';
import type {CSSMediaQuery, CSSMediaQueryExpression} from '#core/sdk/css/CSSMediaQuery.ts';

/** The rows of bars, top to bottom. */
export const Section = Object.freeze({MAX: 0, MIN_MAX: 1, MIN: 2});
export type Section = (typeof Section)[keyof typeof Section];

/** The range of widths in which one media query matches. */
export class MediaQueryUIModel {
  readonly #media: CSSMedia;
  readonly #min: CSSMediaQueryExpression | null;
  readonly #max: CSSMediaQueryExpression | null;
  readonly #active: boolean;
  #rawLocation: CSSLocation | null = null;

  private constructor(
    media: CSSMedia,
    min: CSSMediaQueryExpression | null,
    max: CSSMediaQueryExpression | null,
    active: boolean,
  ) {
    this.#media = media;
    this.#min = min;
    this.#max = max;
    this.#active = active;
  }

  /** The tightest bounds count. Null for a query that doesn't bound the width, or that no width matches. */
  static createFromMediaQuery(media: CSSMedia, query: CSSMediaQuery): MediaQueryUIModel | null {
    // `min-width` and `min-device-width` both count. Bounds with a zero or unknown length are left
    // out, so that elsewhere 0 can stand for a missing bound.
    const bounds = (prefix: string) =>
      query
        .expressions()
        .filter(
          expression =>
            expression.feature().startsWith(prefix) &&
            expression.feature().includes('width') &&
            lengthOf(expression) > 0,
        )
        .sort((a, b) => lengthOf(a) - lengthOf(b));
    // In ascending order the last minimum and the first maximum are the tightest. Minimums of 400
    // and 600 with a maximum of 900 give 600 to 900; a minimum of 900 with a maximum of 600 gives
    // null.
    const min = bounds('min-').at(-1) ?? null;
    const max = bounds('max-').at(0) ?? null;
    const isRange = max ? lengthOf(min) <= lengthOf(max) : min !== null;
    return isRange ? new MediaQueryUIModel(media, min, max, query.active()) : null;
  }

  section(): Section {
    if (!this.#max) {
      return Section.MIN;
    }
    return this.#min ? Section.MIN_MAX : Section.MAX;
  }

  mediaText(): string {
    return this.#media.text || '';
  }

  rawLocation(): CSSLocation | null {
    this.#rawLocation ??= this.#media.rawLocation();
    return this.#rawLocation;
  }

  minWidthExpression(): CSSMediaQueryExpression | null {
    return this.#min;
  }

  maxWidthExpression(): CSSMediaQueryExpression | null {
    return this.#max;
  }

  /** In pixels; 0 without that bound. */
  minWidth(): number {
    return lengthOf(this.#min);
  }

  maxWidth(): number {
    return lengthOf(this.#max);
  }

  active(): boolean {
    return this.#active;
  }

  equals(other: MediaQueryUIModel): boolean {
    // Activity is compared separately because `compareTo` ignores it where a location is missing.
    return this.compareTo(other) === 0 && this.#active === other.#active;
  }

  dimensionsEqual(other: MediaQueryUIModel): boolean {
    return this.minWidth() === other.minWidth() && this.maxWidth() === other.maxWidth();
  }

  /** By row; in a row wider bars come first, since later ones lie on top. */
  compareTo(other: MediaQueryUIModel): number {
    if (!this.dimensionsEqual(other)) {
      // The numbers in `Section` serve as sort keys. In one row, 400 to 900 comes before 400 to
      // 600, and both come before 500 to 800.
      return (
        this.section() - other.section() || this.minWidth() - other.minWidth() || other.maxWidth() - this.maxWidth()
      );
    }
    const a = this.rawLocation();
    const b = other.rawLocation();
    if (!a || !b) {
      // A query without a location comes before one that has it; two without are ordered by their
      // text.
      return Number(Boolean(a)) - Number(Boolean(b)) || compare(this.mediaText(), other.mediaText());
    }
    return (
      Number(other.#active) - Number(this.#active) ||
      compare(a.url, b.url) ||
      a.lineNumber - b.lineNumber ||
      a.columnNumber - b.columnNumber
    );
  }
}

function lengthOf(expression: CSSMediaQueryExpression | null): number {
  return expression?.computedLength() ?? 0;
}

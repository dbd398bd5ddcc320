/*
 * Derives a stable hsl() text for an id by hashing it and mapping parts of the hash into four
 * ranges. colorForID looks in the map first and stores what it generates, so a text put there by
 * setColorForID wins over a generated one. generateColorForID itself neither reads nor fills the
 * map.
 */
import {hashCode} from '#core/platform/StringUtilities.ts';

/** One fixed number, or `count` numbers spread evenly from `min` to `max`; every whole step without a count. */
export type ColorSpaceRange = number | {min: number; max: number; count?: number};

/** Gives every id a colour of its own that stays the same. */
export class Generator {
  readonly #hueSpace: ColorSpaceRange;
  readonly #saturationSpace: ColorSpaceRange;
  readonly #lightnessSpace: ColorSpaceRange;
  readonly #alphaSpace: ColorSpaceRange;
  readonly #colors = new Map<string, string>();

  constructor(
    hueSpace?: ColorSpaceRange,
    saturationSpace?: ColorSpaceRange,
    lightnessSpace?: ColorSpaceRange,
    alphaSpace?: ColorSpaceRange,
  ) {
    this.#hueSpace = hueSpace || {min: 0, max: 360};
    this.#saturationSpace = saturationSpace || 67;
    this.#lightnessSpace = lightnessSpace || 80;
    this.#alphaSpace = alphaSpace || 1;
  }

  setColorForID(id: string, color: string): void {
    this.#colors.set(id, color);
  }

  colorForID(id: string): string {
    let color = this.#colors.get(id);
    if (!color) {
      color = this.generateColorForID(id);
      this.#colors.set(id, color);
    }
    return color;
  }

  generateColorForID(id: string): string {
    const hash = hashCode(id);
    const hue = this.indexToValueInSpace(hash, this.#hueSpace);
    // The shifts read the hash from a higher bit each time, so ids that share a hue can still
    // differ in the other ranges.
    const saturation = this.indexToValueInSpace(hash >>> 8, this.#saturationSpace);
    const lightness = this.indexToValueInSpace(hash >>> 16, this.#lightnessSpace);
    const alpha = this.indexToValueInSpace(hash >>> 24, this.#alphaSpace);
    const end = alpha === 1 ? ')' : ` / ${Math.floor(alpha * 100)}%)`;
    return `hsl(${hue}deg ${saturation}% ${lightness}%${end}`;
  }

  indexToValueInSpace(index: number, space: ColorSpaceRange): number {
    if (typeof space === 'number') {
      return space;
    }
    const count = space.count || space.max - space.min;
    // Index 7 in a range from 0 to 100 with a count of 5 is step 2 of 0 to 4, and 2 / 4 of 100
    // gives 50.
    return space.min + Math.floor(((index % count) / (count - 1)) * (space.max - space.min));
  }
}

/*
 * Fades bar colours to grey and records for each entry whether it is dimmed or outlined. `enable`
 * expands lists of entries into byte flags, which the queries then look up by index. The flags are
 * a snapshot that stays until the next `enable` or `disable`.
 */
import {parse} from '#core/common/color/ColorParser.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {ColorTransform} from '../FlameChartTypes.ts';

const dimmedColors = new Map<string, string>();

/** The grey of the same lightness, blended into the background far enough for subtle text to be read on it. */
export function dimColor(color: string): string {
  const opacity = ThemeSupport.instance().themeName() === 'dark' ? 0.3 : 0.5;
  // The opacity is part of the key, so a change of theme does not return the grey of the other
  // theme.
  return getWithDefault(dimmedColors, `${color} ${opacity}`, () => {
    const rgba = parse(color)?.asLegacyColor().rgba();
    // The channels run from 0 to 1. Pure red gives round(255 * 0.299) = 76, hence `rgba(76, 76,
    // 76, 0.5)` outside the dark theme.
    const grey = rgba && Math.round(255 * (0.299 * rgba[0] + 0.587 * rgba[1] + 0.114 * rgba[2]));
    return rgba ? `rgba(${grey}, ${grey}, ${grey}, ${rgba[3] * opacity})` : 'lightgrey';
  });
}

const keepColor: ColorTransform = color => color;

/**
 * For count 4 and entries 1 and 2 the result is 0, 1, 1, 0 if inclusive, otherwise 1, 0, 0, 1. The
 * typed array ignores indexes outside the count.
 */
function flagsOf(count: number, entries: Iterable<number>, inclusive: boolean): Uint8Array {
  const flags = new Uint8Array(count).fill(inclusive ? 0 : 1);
  for (const entry of entries) {
    flags[entry] = inclusive ? 1 : 0;
  }
  return flags;
}

/** Which entries are dimmed so that the others stand out. */
export class Dimming {
  #dimmed: Uint8Array | null = null;
  #outlined: Uint8Array | boolean = false;

  enable(count: number, entries: Iterable<number>, inclusive: boolean, outline: boolean | Iterable<number>): void {
    this.#dimmed = flagsOf(count, entries, inclusive);
    this.#outlined = typeof outline === 'boolean' ? outline : flagsOf(count, outline, true);
  }

  disable(): void {
    this.#dimmed = null;
    this.#outlined = false;
  }

  isEnabled(): boolean {
    return this.#dimmed !== null;
  }

  isDimmed(entry: number): boolean {
    return this.#dimmed !== null && this.#dimmed[entry] === 1;
  }

  isOutlined(entry: number): boolean {
    const outlined = this.#outlined;
    // Dimming wins over an outline, even when the outline is `true` for the whole chart.
    return outlined !== false && !this.isDimmed(entry) && (outlined === true || outlined[entry] === 1);
  }

  transformFor(entry: number): ColorTransform {
    return this.isDimmed(entry) ? dimColor : keepColor;
  }
}

import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

const FILM_STRIP_COLOR = '#fccc49';
const COLORS: ReadonlyMap<string, string> = new Map([
  ['network-dcl-divider', '--sys-color-blue'],
  ['network-load-divider', '--sys-color-error'],
]);

/** The lines that mark events of the page in the waterfall. */
export class EventDividers {
  /** Times in seconds by the colour of their lines. */
  readonly #times = new Map<string, number[]>();
  /** Hidden on an axis where all requests start at zero. */
  isHidden = false;

  /** Returns false for a type of event that has no line. */
  add(times: readonly number[], type: string): boolean {
    const variable = COLORS.get(type);
    if (variable) {
      const color = ThemeSupport.instance().getComputedValue(variable);
      getWithDefault(this.#times, color, () => []).push(...times);
    }
    return variable !== undefined;
  }

  /** Marks the selected frame of the film strip, or none. */
  markFrame(time: number | null): void {
    if (time === null) {
      this.#times.delete(FILM_STRIP_COLOR);
    } else {
      this.#times.set(FILM_STRIP_COLOR, [time]);
    }
  }

  clear(): void {
    this.#times.clear();
  }

  shown(): ReadonlyMap<string, number[]> {
    return this.isHidden ? new Map() : this.#times;
  }
}

export type Category =
  | 'animation'
  | 'auction-worklet'
  | 'canvas'
  | 'clipboard'
  | 'control'
  | 'device'
  | 'dom-mutation'
  | 'drag-drop'
  | 'geolocation'
  | 'keyboard'
  | 'load'
  | 'media'
  | 'mouse'
  | 'notification'
  | 'parse'
  | 'picture-in-picture'
  | 'pointer'
  | 'script'
  | 'shared-storage-worklet'
  | 'timer'
  | 'touch'
  | 'trusted-type-violation'
  | 'web-audio'
  | 'window'
  | 'worker'
  | 'xhr';

/** One entry in a fixed list of events to pause on. All are disabled at first, and their state isn't saved. */
export class CategorizedBreakpoint {
  readonly name: string;
  readonly #category: Category;
  #enabled = false;

  constructor(category: Category, name: string) {
    this.#category = category;
    this.name = name;
  }

  category(): Category {
    return this.#category;
  }

  enabled(): boolean {
    return this.#enabled;
  }

  setEnabled(enabled: boolean): void {
    if (enabled !== this.#enabled) {
      this.#enabled = enabled;
      this.updateTargets();
    }
  }

  protected updateTargets(): void {}
}

import * as i18n from '#core/i18n/i18n.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';

const UIStrings = {
  dots: '(...)',
  loading: 'Loading…',
  showAllD: 'Show all {PH1}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/RemainingRowsTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Further rows of an object are only made when the user asks for them. */
export const InitialVisibleChildrenLimit = 200;

export interface LimitedList extends TreeElement {
  /** How many more it needs when it is filled anew, so that the rows that the user has seen are still there. */
  furtherRowCount?: number;
}

/** How long the page may be busy with new rows before it answers the user again. */
const SLICE_MS = 30;
const MAX_SLICE_MS = 200;

type LoadProperties = () => Promise<RemoteObjectProperty[] | null>;
type AppendRow = (list: TreeElement, property: RemoteObjectProperty) => TreeElement;

/**
 * Stands for the rows of a long list that aren't shown yet. They are made when it is selected, and also loaded only then
 * if there is a function for it.
 */
export class RemainingRowsTreeElement extends TreeElement {
  #remaining: RemoteObjectProperty[];
  #load?: LoadProperties;
  #isLoading = false;
  readonly #appendRow: AppendRow;

  constructor(rowCount: number, remaining: RemoteObjectProperty[] | LoadProperties, appendRow: AppendRow) {
    const title = document.createElement('div');
    title.className = 'object-value-calculate-value-button';
    title.textContent = i18nString(UIStrings.dots);
    Tooltip.install(title, i18nString(UIStrings.showAllD, {PH1: rowCount}));
    super(title);
    if (typeof remaining === 'function') {
      this.#remaining = [];
      this.#load = remaining;
    } else {
      this.#remaining = remaining;
    }
    this.#appendRow = appendRow;
  }

  override onselect(): boolean {
    void this.#showAll();
    return false;
  }

  async #showAll(): Promise<void> {
    if (this.#isLoading || (this.#load && !(await this.#loadRemaining(this.#load)))) {
      return;
    }
    const {parent} = this;
    if (parent) {
      parent.removeChild(this);
      this.#showSlice(parent);
    }
  }

  async #loadRemaining(load: LoadProperties): Promise<boolean> {
    const {title} = this;
    this.#isLoading = true;
    this.title = i18nString(UIStrings.loading);
    const properties = await load();
    this.title = title;
    this.#isLoading = false;
    if (properties) {
      this.#remaining = properties;
      this.#load = undefined;
    }
    return Boolean(properties);
  }

  #showSlice(parent: TreeElement, duration = SLICE_MS): void {
    const end = performance.now() + duration;
    // At least one, even if the machine has held the page up for that long: without a new row, nothing follows.
    const last = this.#show(parent, index => !index || performance.now() < end);
    if (!this.#remaining.length) {
      return;
    }
    requestAnimationFrame(() => {
      // In the meantime, the list may have been filled anew or closed.
      if (last && parent.lastChild() === last) {
        if (parent.childrenListElement.isConnected) {
          // The longer a list is, the longer it takes to render it again, so there must be more new rows each time.
          this.#showSlice(parent, Math.min(Math.max(SLICE_MS, performance.now() - end), MAX_SLICE_MS));
        } else {
          parent.appendChild(this);
        }
      }
    });
  }

  /** Returns the last new row. */
  #show(parent: TreeElement, continues: (index: number) => boolean): TreeElement | undefined {
    let row: TreeElement | undefined;
    let index = 0;
    while (index < this.#remaining.length && continues(index)) {
      row = this.#appendRow(parent, this.#remaining[index++]);
    }
    this.#remaining = this.#remaining.slice(index);
    return row;
  }

  /** Makes the rows up to the last one with a match, so that a search finds it. */
  showMatches(regex: RegExp): void {
    const pattern = new RegExp(regex.source, regex.flags.replace(/[gy]/g, ''));
    const lastMatch = this.#remaining.findLastIndex(({name, value}) =>
      [name, value?.description, JSON.stringify(value?.description)].some(text => text && pattern.test(text)),
    );
    const {parent} = this;
    if (lastMatch !== -1 && parent) {
      parent.removeChild(this);
      this.#show(parent, index => index <= lastMatch);
      if (this.#remaining.length) {
        parent.appendChild(this);
      }
    }
  }
}

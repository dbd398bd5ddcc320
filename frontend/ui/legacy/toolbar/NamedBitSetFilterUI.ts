/*
 * Lets the user choose which named types pass, through a row of buttons that acts as a
 * multi-select list box. A click or key changes the set of allowed names. With a setting, the new
 * set is written there and its change event redraws the buttons; without one they are redrawn
 * directly. Either way the redraw ends in FilterChanged. The custom element at the end wraps such
 * a row for templates and replaces it when its options really differ.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {KeyboardShortcut, Modifiers} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {FilterUI, FilterUIEventTypes} from './FilterBar.ts';
import filterStyles from './filter.css?inline';

const UIStrings = {
  sclickToSelectMultipleTypes: '{PH1}Click to select multiple types',
  allStrings: 'All',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/NamedBitSetFilterUI', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The name serves as the button's CSS class, as the key in the setting and as the word that accept
 * compares.
 */
export interface Item {
  name: string;
  label: () => string;
  title?: string;
  jslogContext: string;
}

/** An object with a true member for each allowed name. */
export type BitSetSetting = Setting<Record<string, boolean>>;

/** A row of type buttons: one of them, several, or "All". */
export class NamedBitSetFilterUI extends ObjectWrapper<FilterUIEventTypes> implements FilterUI {
  static readonly ALL_TYPES = 'all';

  readonly #filtersElement = document.createElement('div');
  /** The buttons in their order, with their names. */
  readonly #names = new Map<HTMLElement, string>();
  /**
   * After an update this is never empty, and "all" stands in it only by itself.
   */
  #allowedTypes = new Set<string>();
  readonly #setting?: BitSetSetting;

  constructor(items: readonly Item[], setting?: BitSetSetting) {
    super();
    this.#filtersElement.classList.add('filter-bitset-filter');
    this.#filtersElement.setAttribute('jslog', `${VisualLogging.section('filter-bitset')}`);
    ARIAUtils.markAsListBox(this.#filtersElement);
    ARIAUtils.markAsMultiSelectable(this.#filtersElement);
    Tooltip.install(
      this.#filtersElement,
      i18nString(UIStrings.sclickToSelectMultipleTypes, {
        PH1: KeyboardShortcut.shortcutToString('', Modifiers.CtrlOrMeta.value),
      }),
    );

    const all = NamedBitSetFilterUI.ALL_TYPES;
    // Only this button can be reached with Tab at first; the arrow keys move that role along the
    // row.
    this.#addBit({name: all, label: () => i18nString(UIStrings.allStrings), jslogContext: all}).tabIndex = 0;
    this.#filtersElement.createChild('div', 'filter-bitset-filter-divider');
    for (const item of items) {
      this.#addBit(item);
    }

    this.#setting = setting;
    if (setting) {
      setting.addChangeListener(this.#settingChanged, this);
      this.#settingChanged();
    } else {
      // Starting from an empty set, this adds "all" and draws the buttons.
      this.#toggle(all, false);
    }
  }

  /** Stops following the setting. */
  dispose(): void {
    this.#setting?.removeChangeListener(this.#settingChanged, this);
  }

  reset(): void {
    this.#toggle(NamedBitSetFilterUI.ALL_TYPES, false);
  }

  isActive(): boolean {
    return !this.#allowedTypes.has(NamedBitSetFilterUI.ALL_TYPES);
  }

  element(): HTMLElement {
    return this.#filtersElement;
  }

  accept(typeName: string): boolean {
    return !this.isActive() || this.#allowedTypes.has(typeName);
  }

  #settingChanged(): void {
    const allowed = this.#setting?.get() ?? {};
    // Names without a button are dropped, so {unknown: true} leaves an empty set, which #update
    // turns into "all".
    this.#allowedTypes = new Set([...this.#names.values()].filter(name => allowed[name]));
    this.#update();
  }

  #update(): void {
    const all = NamedBitSetFilterUI.ALL_TYPES;
    // A stored mixture such as all and doc is reduced to "all" as well.
    if (!this.#allowedTypes.size || this.#allowedTypes.has(all)) {
      this.#allowedTypes = new Set([all]);
    }
    for (const [element, name] of this.#names) {
      const selected = this.#allowedTypes.has(name);
      element.classList.toggle('selected', selected);
      ARIAUtils.setSelected(element, selected);
    }
    this.dispatchEventToListeners('FilterChanged');
  }

  #addBit({name, label, title, jslogContext}: Item): HTMLElement {
    const element = this.#filtersElement.createChild('span', name) as HTMLElement;
    element.tabIndex = -1;
    element.textContent = label();
    ARIAUtils.markAsOption(element);
    if (title) {
      element.title = title;
    }
    element.addEventListener('click', event => this.#onClick(event, name));
    element.addEventListener('keydown', event => this.#onKeyDown(event, element, name));
    element.setAttribute('jslog', `${VisualLogging.item(jslogContext).track({click: true})}`);
    this.#names.set(element, name);
    return element;
  }

  #onClick(event: MouseEvent | KeyboardEvent, name: string): void {
    const {metaKey, ctrlKey, altKey, shiftKey} = event;
    // The modifier is Meta on macOS and Ctrl elsewhere. It has to be the only one held: Ctrl with
    // Shift selects a single type like a plain click.
    const [wanted, other] = isMac() ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
    this.#toggle(name, wanted && !other && !altKey && !shiftKey);
  }

  #onKeyDown(event: KeyboardEvent, element: HTMLElement, name: string): void {
    if (isEnterOrSpaceKey(event)) {
      this.#onClick(event, name);
      event.consume(true);
      return;
    }
    const step = {ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1}[event.key];
    const elements = [...this.#names.keys()];
    // Other keys give no step, and stepping past either end finds no element. In both cases the
    // event is left alone, so the focus does not wrap around.
    const next = step && elements[elements.indexOf(element) + step];
    if (next) {
      // Moves the single Tab stop with the focus, so that Tab later returns to the same button.
      element.tabIndex = -1;
      next.tabIndex = 0;
      next.focus();
      event.consume(true);
    }
  }

  /**
   * Several at once: doc with js added gives doc and js, and doc again leaves js. Without multiple
   * selection the set is emptied first, so clicking the only selected type keeps it selected.
   */
  #toggle(name: string, allowMultiSelect: boolean): void {
    const all = NamedBitSetFilterUI.ALL_TYPES;
    if (allowMultiSelect && name !== all) {
      this.#allowedTypes.delete(all);
    } else {
      this.#allowedTypes = new Set();
    }
    if (!this.#allowedTypes.delete(name)) {
      this.#allowedTypes.add(name);
    }
    // Reached when the last selected type was switched off.
    if (!this.#allowedTypes.size) {
      this.#allowedTypes.add(all);
    }
    if (this.#setting) {
      // The setting's change event updates the buttons.
      this.#setting.set(Object.fromEntries([...this.#allowedTypes].map(type => [type, true])));
    } else {
      this.#update();
    }
  }
}

export interface NamedBitSetFilterUIOptions {
  items: readonly Item[];
  setting?: BitSetSetting;
}

function haveSameItems(a: readonly Item[], b: readonly Item[]): boolean {
  // Compares the label texts, not the functions, because a template may pass new functions with
  // the same meaning each time it is drawn.
  const describe = ({name, label, title, jslogContext}: Item): string =>
    JSON.stringify([name, label(), title, jslogContext]);
  return a.length === b.length && a.every((item, index) => describe(item) === describe(b[index]!));
}

/** The same for templates. It announces changes by the event "filterChanged". */
export class NamedBitSetFilterUIElement extends HTMLElement {
  #options: NamedBitSetFilterUIOptions = {items: []};
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: filterStyles});
  #filterUI?: NamedBitSetFilterUI;

  /** Equal options keep the filter and its selection. */
  set options(options: NamedBitSetFilterUIOptions) {
    // The setting is compared by identity, the items by content and order.
    if (this.#options.setting === options.setting && haveSameItems(this.#options.items, options.items)) {
      return;
    }
    // The old row must stop following the setting before it is dropped. The new one is built only
    // by the next getOrCreateNamedBitSetFilterUI.
    this.#filterUI?.dispose();
    this.#filterUI?.element().remove();
    this.#filterUI = undefined;
    this.#options = options;
  }

  getOrCreateNamedBitSetFilterUI(): NamedBitSetFilterUI {
    if (!this.#filterUI) {
      const filterUI = new NamedBitSetFilterUI(this.#options.items, this.#options.setting);
      // Attached after construction, so the first drawing of the buttons is not announced.
      filterUI.addEventListener('FilterChanged', () => {
        // A row that has been replaced may still be held and changed by someone; it no longer
        // speaks for this element.
        if (filterUI === this.#filterUI) {
          this.dispatchEvent(new CustomEvent('filterChanged'));
        }
      });
      this.#shadow.appendChild(filterUI.element());
      this.#filterUI = filterUI;
    }
    return this.#filterUI;
  }
}

customElements.define('rorezuvu-named-bit-set-filter', NamedBitSetFilterUIElement);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-named-bit-set-filter': NamedBitSetFilterUIElement;
  }
}

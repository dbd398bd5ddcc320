/*
 * Shows a row of filters and keeps the button that opens it in step with them. Two things are
 * tracked apart: the stored setting together with the enabled flag decides whether the row is
 * visible, while the filters' own state decides whether the button is checked. A FilterChanged
 * event from a control updates the button first and is then passed on to the panel as Changed.
 * Filters go on counting while the row is hidden.
 */
import type {EventTarget} from '#core/common/events/EventTarget.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {endTyping} from '#ui/legacy/dom/typing.ts';
import {HBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import filterStyles from './filter.css?inline';
import {TextFilterUI} from './TextFilterUI.ts';
import {ToolbarSettingToggle} from './ToolbarToggle.ts';

const UIStrings = {filter: 'Filter'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/FilterBar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const FilterUIEvents = {FilterChanged: 'FilterChanged'} as const;

export interface FilterUIEventTypes {
  FilterChanged: undefined;
}

/** One control of a filter bar. */
export interface FilterUI extends EventTarget<FilterUIEventTypes> {
  /** Whether it filters anything out now. */
  isActive(): boolean;
  element(): Element;
}

export const FilterBarEvents = {Changed: 'Changed'} as const;

export interface FilterBarEventTypes {
  Changed: undefined;
}

/** The row of filters that a panel shows under its toolbar and that its filter button opens and closes. */
export class FilterBar extends eventMixin<FilterBarEventTypes, typeof HBox>(HBox) {
  readonly #stateSetting: Setting<boolean>;
  readonly #filterButton: ToolbarSettingToggle;
  #filters: FilterUI[] = [];
  #enabled = true;
  /**
   * True while showWidget runs, so that a wasShown call coming from it does not enter
   * #updateVisibility again.
   */
  #isShowingItself = false;

  constructor(name: string, visibleByDefault?: boolean) {
    super();
    this.registerRequiredCSS(filterStyles);
    this.element.classList.add('filter-bar');
    this.element.setAttribute('jslog', `${VisualLogging.toolbar('filter-bar')}`);
    this.#stateSetting = Settings.instance().createSetting(`filter-bar-${name}-toggled`, Boolean(visibleByDefault));
    this.#filterButton = new ToolbarSettingToggle(
      this.#stateSetting,
      'filter',
      i18nString(UIStrings.filter),
      'filter-filled',
      'filter',
    );
    this.#filterButton.element.style.setProperty('--dot-toggle-top', '13px');
    this.#filterButton.element.style.setProperty('--dot-toggle-left', '14px');
    this.#stateSetting.addChangeListener(this.#updateVisibility, this);
    // Does nothing while the bar has no parent widget; wasShown repeats the check once the bar has
    // been placed.
    this.#updateVisibility();
  }

  /** For the panel's toolbar. */
  filterButton(): ToolbarSettingToggle {
    return this.#filterButton;
  }

  setting(): Setting<boolean> {
    return this.#stateSetting;
  }

  addDivider(): void {
    this.element.appendChild(document.createElement('div')).classList.add('filter-divider');
  }

  /**
   * A filter that is already active checks the button at once, but adding it does not send
   * Changed.
   */
  addFilter(filter: FilterUI): void {
    this.#filters.push(filter);
    this.element.appendChild(filter.element());
    filter.addEventListener(FilterUIEvents.FilterChanged, this.#filterChanged, this);
    this.#updateFilterButton();
  }

  setEnabled(enabled: boolean): void {
    this.#enabled = enabled;
    this.#filterButton.setEnabled(enabled);
    this.#updateVisibility();
  }

  override focus(): void {
    const filter = this.#filters.find(filter => filter instanceof TextFilterUI);
    // Has to be read before focus() is called, since afterwards a field that was already in use
    // looks the same as one just entered.
    const hadFocus = filter?.element().hasFocus();
    filter?.focus();
    if (!hadFocus && filter?.element().hasFocus()) {
      // Nobody is typing in it yet, so a pause of the program may show where it is.
      endTyping();
    }
  }

  hasActiveFilter(): boolean {
    return this.#filters.some(filter => filter.isActive());
  }

  clear(): void {
    // Keeps the style elements that are direct children and removes everything else, dividers
    // included.
    this.element.replaceChildren(...this.element.querySelectorAll(':scope > style'));
    for (const filter of this.#filters) {
      filter.removeEventListener(FilterUIEvents.FilterChanged, this.#filterChanged, this);
    }
    // The filters are let go with their values untouched, and no Changed is sent. A caller that
    // depends on the result has to refresh by itself.
    this.#filters = [];
    this.#updateFilterButton();
  }

  override wasShown(): void {
    this.#updateVisibility();
  }

  #filterChanged(): void {
    this.#updateFilterButton();
    this.dispatchEventToListeners(FilterBarEvents.Changed);
  }

  #updateFilterButton(): void {
    // Checked says that something is being filtered, even when the row is closed.
    this.#filterButton.setChecked(this.hasActiveFilter());
  }

  #updateVisibility(): void {
    // Without a parent there is nothing to show or hide yet.
    if (!this.parentWidget() || this.#isShowingItself) {
      return;
    }
    if (this.#stateSetting.get() && this.#enabled) {
      this.#isShowingItself = true;
      this.showWidget();
      this.#isShowingItself = false;
    } else {
      this.hideWidget();
    }
  }
}

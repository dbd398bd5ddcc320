/*
 * Builds the controls of the log's filter bar and combines their states into one predicate over
 * requests. Each control added here reports its changes to #filterChanged, which parses the text
 * again, saves it and calls the callback given to the constructor; current() then yields the
 * predicate for the new state. The on/off filters come from createRequestSwitches and are read
 * either from their settings or from checkboxes, depending on an experiment. Recorded requests
 * feed the suggestions of the text box through addSuggestions, next to a fixed set.
 */
import {resourceCategories} from '#core/common/resources/ResourceType.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {restorableFilter} from '#models/text_utils/restorableFilter.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {FilterSuggestionBuilder} from '#ui/legacy/editing/FilterSuggestionBuilder.ts';
import {CheckboxFilterUI} from '#ui/legacy/toolbar/CheckboxFilterUI.ts';
import type {FilterBar, FilterUI} from '#ui/legacy/toolbar/FilterBar.ts';
import {NamedBitSetFilterUI} from '#ui/legacy/toolbar/NamedBitSetFilterUI.ts';
import {TextFilterUI} from '#ui/legacy/toolbar/TextFilterUI.ts';
import {MoreFiltersDropDownUI} from './MoreFiltersDropDownUI.ts';
import {
  FILTER_KEYS,
  FIXED_SUGGESTIONS,
  forEachSuggestion,
  parseFilterQuery,
  type RequestFilter,
  sortSearchValues,
} from './requestFilters.ts';
import {createRequestSwitches} from './requestSwitches.ts';

const UIStrings = {
  invertFilter: 'Invert',
  invertsFilter: 'Inverts the search filter',
  requestTypesToInclude: 'Request types to include',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkFilters', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** An on/off filter, controlled by its setting or, in the older layout, by its checkbox. */
interface ActiveSwitch {
  /**
   * These functions are taken out of their objects by destructuring in current() and
   * setTextFilterValue, so they must be closures that don't rely on "this".
   */
  isOn: () => boolean;
  turnOff: () => void;
  accepts: RequestFilter;
}

/** The controls of the filter bar and the resulting filter. */
export class NetworkFilters {
  readonly #onChange: () => void;
  readonly #textFilterSetting: Setting<string> = Settings.instance().createSetting('network-text-filter', '');
  readonly #textFilterUI = new TextFilterUI();
  readonly #invertSetting: Setting<boolean> = Settings.instance().createSetting('network-invert-filter', false);
  readonly #invertFilterUI: CheckboxFilterUI;
  readonly #resourceCategoryFilterUI: NamedBitSetFilterUI;
  readonly #switches: readonly ActiveSwitch[];
  readonly #suggestionBuilder = new FilterSuggestionBuilder(FILTER_KEYS, sortSearchValues);
  /**
   * Kept as a field so that one closure serves each call of addSuggestions; an arrow function,
   * because forEachSuggestion calls it without a receiver.
   */
  readonly #addSuggestion = (key: string, value: string) => this.#suggestionBuilder.addItem(key, value);
  /**
   * The result of the last parse, replaced only by #filterChanged. Text in the box has no effect
   * on the log until a FilterChanged event has arrived.
   */
  #textFilters: RequestFilter[] = [];
  #timeFilter: RequestFilter | null = null;

  constructor(filterBar: FilterBar, onChange: () => void) {
    this.#onChange = onChange;
    // Joins a control to the bar and to #filterChanged. A control added to the bar directly would
    // change without the callback being called.
    const add = (filter: FilterUI) => {
      filterBar.addFilter(filter);
      filter.addEventListener('FilterChanged', () => this.#filterChanged());
    };

    add(this.#textFilterUI);
    this.#invertFilterUI = createCheckbox(
      i18nString(UIStrings.invertFilter),
      i18nString(UIStrings.invertsFilter),
      this.#invertSetting,
      'invert-filter',
    );
    add(this.#invertFilterUI);
    filterBar.addDivider();

    this.#resourceCategoryFilterUI = createResourceCategoryFilter();
    const switches = createRequestSwitches();
    if (experiments.isEnabled('network-panel-filter-bar-redesign')) {
      add(new MoreFiltersDropDownUI());
      add(this.#resourceCategoryFilterUI);
      // No checkboxes are made for the switches in this layout, so the setting itself is both
      // asked and cleared.
      this.#switches = switches.map(({setting, accepts}) => ({
        isOn: () => setting.get(),
        turnOff: () => setting.set(false),
        accepts,
      }));
    } else {
      const active: ActiveSwitch[] = [];
      for (const {setting, label, tooltip, checkboxContext, accepts, isOffered, endsBlock} of switches) {
        if (isOffered) {
          const checkbox = createCheckbox(label(), tooltip(), setting, checkboxContext);
          add(checkbox);
          active.push({isOn: () => checkbox.checked(), turnOff: () => checkbox.setChecked(false), accepts});
        }
        // Tested outside the isOffered branch, so that the resource types get their place even if
        // the switch that ends the block is left out, as the extension filter is for a mobile
        // runtime.
        if (endsBlock) {
          add(this.#resourceCategoryFilterUI);
        }
      }
      this.#switches = active;
    }
    this.resetSuggestions();
  }

  /** Restores the text of the filter box. */
  restoreText(): void {
    const text = restorableFilter(this.#textFilterSetting.get());
    if (text) {
      this.#textFilterUI.setValue(text);
    }
  }

  // ---- What is listed

  /** The current filter. */
  current(): RequestFilter {
    const categories = this.#resourceCategoryFilterUI;
    // The list is put together once per call. Switches and text terms that change later don't
    // affect a predicate already handed out, so current() has to be called again after a change.
    // With nothing active the list is empty, and every() then accepts all requests.
    const filters = [
      ...(this.#timeFilter ? [this.#timeFilter] : []),
      ...(categories.isActive()
        ? [(request: NetworkRequest) => categories.accept(request.resourceType().category().name)]
        : []),
      ...this.#switches.filter(({isOn}) => isOn()).map(({accepts}) => accepts),
      ...this.#textFilters,
    ];
    return request => filters.every(accepts => accepts(request));
  }

  /** Restricts the log to a time window in seconds; (0, 0) removes the restriction. */
  setWindow(start: number, end: number): void {
    // A request passes if its duration overlaps the window. With (2, 5), one that ran from 1 to 3
    // passes and one that ran from 1 to 1.5 doesn't; an endTime of -1 skips the lower bound, so
    // such a request only has to be issued by 5. The change callback isn't called from here, so
    // the caller has to refresh the list.
    this.#timeFilter =
      start || end
        ? request => request.issueTime() <= end && (request.endTime === -1 || request.endTime >= start)
        : null;
  }

  // ---- Changes

  /** Replaces all filters by this text. */
  setTextFilterValue(text: string): void {
    // Nothing is parsed or reported by this method itself: #textFilters and the callback depend on
    // the FilterChanged events of the controls that are set here.
    this.#invertSetting.set(false);
    this.#textFilterUI.setValue(text);
    for (const {turnOff} of this.#switches) {
      turnOff();
    }
    this.#resourceCategoryFilterUI.reset();
  }

  #filterChanged(): void {
    const query = this.#textFilterUI.value();
    // The terms are replaced before the callback runs, so that a call of current() from within it
    // already sees the new text. This happens for a change in any control, even if the text is the
    // same as before.
    this.#textFilters = parseFilterQuery(query, this.#invertFilterUI.checked());
    this.#textFilterSetting.set(query);
    this.#onChange();
  }

  // ---- Suggestions

  resetSuggestions(): void {
    // This also drops the values gathered from requests, so addSuggestions has to run again for
    // those that should still be suggested.
    this.#suggestionBuilder.clear();
    for (const [key, values] of FIXED_SUGGESTIONS) {
      for (const value of values) {
        this.#suggestionBuilder.addItem(key, value);
      }
    }
    this.#textFilterUI.setSuggestionProvider((...query) => this.#suggestionBuilder.completions(...query));
  }

  addSuggestions(request: NetworkRequest): void {
    forEachSuggestion(request, this.#addSuggestion);
  }
}

function createCheckbox(title: string, tooltip: string, setting: Setting<boolean>, jslogContext: string) {
  const checkbox = new CheckboxFilterUI(jslogContext, title, true, setting, jslogContext);
  Tooltip.install(checkbox.element(), tooltip);
  return checkbox;
}

function createResourceCategoryFilter(): NamedBitSetFilterUI {
  // The name must be the category's own, because current() asks the filter about
  // request.resourceType().category().name. The key of the entry serves only as the log context.
  const items = Object.entries(resourceCategories).map(([key, {name, shortTitle, title}]) => ({
    name,
    label: () => shortTitle(),
    title: title(),
    jslogContext: toKebabCase(key),
  }));
  const setting = Settings.instance().createSetting<Record<string, boolean>>('network-resource-type-filters', {});
  const filter = new NamedBitSetFilterUI(items, setting);
  ARIAUtils.setLabel(filter.element(), i18nString(UIStrings.requestTypesToInclude));
  return filter;
}

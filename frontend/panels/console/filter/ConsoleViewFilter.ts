/*
 * Combines the filter box, the level menu, two settings and the selected execution context into
 * one filter for console rows. A change from any of these sources ends in onFilterChanged, which
 * first rebuilds currentFilter and then calls the callback, so the owner can query shouldBeVisible
 * at once. The text and the levels live in settings and thus survive a restart. Messages take a
 * separate path: they only feed the suggestions of the box. The sidebar can override the levels,
 * which here affects just the button and not the filter.
 */
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type ConsoleMessage, FrontendMessageType} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {FilterParser} from '#models/text_utils/FilterParser.ts';
import {restorableFilter} from '#models/text_utils/restorableFilter.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {FilterSuggestionBuilder} from '#ui/legacy/editing/FilterSuggestionBuilder.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';
import {ConsoleFilter, FilterType, type LevelsMask} from './ConsoleFilter.ts';

const UIStrings = {
  /** These are filter terms, so they are not translated. */
  filterExample: 'For example `/price|total/ -debug url:shop.example`',
  verbose: 'Verbose',
  info: 'Info',
  warnings: 'Warnings',
  errors: 'Errors',
  /** @example {Warnings} PH1 */
  sOnly: '{PH1} only',
  customLevels: 'Custom levels',
  allLevels: 'All levels',
  defaultLevels: 'Default levels',
  hideAll: 'Hide all',
  /** @example {All levels} PH1 */
  logLevelS: 'Log level: {PH1}',
  default: 'Default',
  overriddenByFilterSidebar: 'Overridden by filter sidebar',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleViewFilter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const FILTER_KEYS = Object.values(FilterType);

/**
 * The "satisfies" clause makes the compiler complain if a filter key is added without an action.
 */
const ACTION_OF_KEY = {
  [FilterType.Context]: Action.ConsoleFilterByContext,
  [FilterType.Source]: Action.ConsoleFilterBySource,
  [FilterType.Url]: Action.ConsoleFilterByUrl,
} satisfies Record<FilterType, number>;

/** The filter box and the level menu of the toolbar, and the filter that results from them and from two settings. */
export class ConsoleViewFilter {
  readonly filterChanged: () => void;
  readonly messageLevelFiltersSetting = ConsoleViewFilter.levelFilterSetting();
  readonly hideNetworkMessagesSetting = moduleSetting<boolean>('hide-network-messages');
  readonly filterByExecutionContextSetting = moduleSetting<boolean>('selected-context-filter-enabled');
  readonly textFilterSetting = Settings.instance().createSetting('console.text-filter', '');
  readonly suggestionBuilder = new FilterSuggestionBuilder(FILTER_KEYS);
  readonly textFilterUI: ToolbarFilter;
  readonly filterParser = new FilterParser(FILTER_KEYS);
  /** This object is never replaced. */
  readonly currentFilter = new ConsoleFilter('', [], null);
  /**
   * The order is that of the menu items. The keys are also the levels that are compared when the
   * button text is chosen.
   */
  readonly levelLabels: ReadonlyMap<string, string> = new Map([
    ['verbose', i18nString(UIStrings.verbose)],
    ['info', i18nString(UIStrings.info)],
    ['warning', i18nString(UIStrings.warnings)],
    ['error', i18nString(UIStrings.errors)],
  ]);
  readonly levelMenuButton: ToolbarMenuButton;

  constructor(filterChanged: () => void) {
    this.filterChanged = filterChanged;

    this.textFilterUI = new ToolbarFilter(
      undefined,
      1,
      1,
      i18nString(UIStrings.filterExample),
      this.suggestionBuilder.completions.bind(this.suggestionBuilder),
    );
    // A saved text that could freeze the page is not restored. As the listener is added
    // afterwards, restoring saves nothing and notifies nobody.
    this.textFilterUI.setValue(restorableFilter(this.textFilterSetting.get()));
    this.textFilterUI.addEventListener('TextChanged', ({data}) => {
      this.textFilterSetting.set(data);
      this.onFilterChanged();
    });

    this.levelMenuButton = new ToolbarMenuButton(menu => this.appendLevelMenuItems(menu), false, false, 'log-level');
    this.levelMenuButton.turnShrinkable();
    this.updateLevelMenuButtonText();
    // Fills the filter without calling filterChanged, since the owner is still waiting for the
    // constructor to return.
    this.updateCurrentFilter();

    // The levels need a listener of their own, because the button text depends on them as well.
    this.messageLevelFiltersSetting.addChangeListener(() => {
      this.updateLevelMenuButtonText();
      this.onFilterChanged();
    });
    this.hideNetworkMessagesSetting.addChangeListener(this.onFilterChanged, this);
    this.filterByExecutionContextSetting.addChangeListener(this.onFilterChanged, this);
    Context.instance().addFlavorChangeListener(ExecutionContext, this.onFilterChanged, this);
  }

  /**
   * Static, so that the levels can be read or set without an instance. Whoever asks by this name
   * works on the same stored value.
   */
  static levelFilterSetting(): Setting<LevelsMask> {
    return Settings.instance().createSetting('message-level-filters', ConsoleFilter.defaultLevelsFilterValue());
  }

  /** Collects suggestions for the filter box. */
  onMessageAdded(message: ConsoleMessage): void {
    const {type, context, source, url} = message;
    if (type === FrontendMessageType.Command || type === FrontendMessageType.Result || message.isGroupMessage()) {
      return;
    }
    this.suggestionBuilder.addItem(FilterType.Context, context ?? '');
    this.suggestionBuilder.addItem(FilterType.Source, source);
    this.suggestionBuilder.addItem(FilterType.Url, url ?? '');
  }

  /** While an entry of the sidebar determines the levels, the menu is disabled. */
  setLevelMenuOverridden(overridden: boolean): void {
    // This must come first, since the button's title depends on whether it is enabled.
    this.levelMenuButton.setEnabled(!overridden);
    this.updateLevelMenuButtonText();
  }

  /**
   * Changes currentFilter in place, so whoever holds the object sees the new state.
   */
  updateCurrentFilter(): void {
    // A completion that is merely proposed must not filter yet.
    const parsedFilters = this.filterParser.parse(this.textFilterUI.valueWithoutSuggestion());
    for (const {key} of parsedFilters) {
      // Plain words and patterns have no key and are not counted. The count is taken at every
      // rebuild, including those caused by a setting.
      if (key) {
        userMetrics.actionTaken(ACTION_OF_KEY[key as FilterType]);
      }
    }
    // Added after the loop, so this hidden term isn't counted as one the user has typed.
    if (this.hideNetworkMessagesSetting.get()) {
      parsedFilters.push({key: FilterType.Source, text: 'network', negative: true});
    }
    // With null, messages of all contexts pass.
    this.currentFilter.executionContext = this.filterByExecutionContextSetting.get()
      ? Context.instance().flavor(ExecutionContext)
      : null;
    this.currentFilter.parsedFilters = parsedFilters;
    this.currentFilter.levelsMask = this.messageLevelFiltersSetting.get();
  }

  onFilterChanged(): void {
    this.updateCurrentFilter();
    this.filterChanged();
  }

  updateLevelMenuButtonText(): void {
    const mask = this.messageLevelFiltersSetting.get();
    // Only the known levels are compared, and a missing one counts as off. Thus {error: true}
    // equals neither preset and reads "Errors only".
    const isMask = (other: LevelsMask): boolean =>
      [...this.levelLabels.keys()].every(level => Boolean(mask[level]) === other[level]);
    const isAll = isMask(ConsoleFilter.allLevelsFilterValue());
    const isDefault = isMask(ConsoleFilter.defaultLevelsFilterValue());
    const text = isAll
      ? i18nString(UIStrings.allLevels)
      : isDefault
        ? i18nString(UIStrings.defaultLevels)
        : this.#describeCustomLevels(mask);
    // The button is marked whenever messages may be hidden by an unusual choice of levels, even
    // while the sidebar overrides it.
    this.levelMenuButton.element.classList.toggle('warning', !isAll && !isDefault);
    this.levelMenuButton.setText(text);
    this.levelMenuButton.setTitle(
      this.levelMenuButton.enabled
        ? i18nString(UIStrings.logLevelS, {PH1: text})
        : i18nString(UIStrings.overriddenByFilterSidebar),
    );
  }

  /**
   * Is reached only if the mask is neither of the presets. No level gives "Hide all", one gives
   * its label, as in "Errors only", and two or more give "Custom levels".
   */
  #describeCustomLevels(mask: LevelsMask): string {
    const labels = [...this.levelLabels].filter(([level]) => mask[level]).map(([, label]) => label);
    switch (labels.length) {
      case 0:
        return i18nString(UIStrings.hideAll);
      case 1:
        return i18nString(UIStrings.sOnly, {PH1: labels[0]});
      default:
        return i18nString(UIStrings.customLevels);
    }
  }

  appendLevelMenuItems(menu: ContextMenu): void {
    const setting = this.messageLevelFiltersSetting;
    // This snapshot serves the check marks only.
    const mask = setting.get();
    menu
      .headerSection()
      .appendItem(i18nString(UIStrings.default), () => setting.set(ConsoleFilter.defaultLevelsFilterValue()), {
        jslogContext: 'default',
      });
    for (const [level, label] of this.levelLabels) {
      menu
        .defaultSection()
        .appendCheckboxItem(label, () => setting.set({...setting.get(), [level]: !setting.get()[level]}), {
          checked: Boolean(mask[level]),
          jslogContext: level,
        });
    }
  }

  /** Hides the messages of a source by adding a term to the filter box. */
  addMessageURLFilter(url: string): void {
    // A term can't contain blanks; the last part of the URL is the most specific one.
    const term = url.trim().split(/\s+/).at(-1);
    // The term is empty if the URL is empty or blank; then the filter stays as it is.
    if (term) {
      const text = this.textFilterUI.valueWithoutSuggestion();
      // The new term goes in front and the user's text is kept: "price" becomes "-url:a.ts price"
      // for the URL "a.ts".
      this.#setText(`-url:${term}${text ? ` ${text}` : ''}`);
      this.onFilterChanged();
    }
  }

  /**
   * Setting the text this way fires no TextChanged, so the setting is written here and the caller
   * has to call onFilterChanged.
   */
  #setText(text: string): void {
    this.textFilterUI.setValue(text);
    this.textFilterSetting.set(text);
  }

  shouldBeVisible(row: ConsoleViewMessage): boolean {
    return this.currentFilter.shouldBeVisible(row);
  }

  /** Clears the collected suggestions. */
  clear(): void {
    this.suggestionBuilder.clear();
  }

  /** Removes all filters. */
  reset(): void {
    // Changing these settings may already notify the owner while the old text still applies. The
    // last call below is the one that sees everything reset, and it is needed because #setText
    // doesn't notify. The collected suggestions are kept.
    this.messageLevelFiltersSetting.set(ConsoleFilter.defaultLevelsFilterValue());
    this.filterByExecutionContextSetting.set(false);
    this.hideNetworkMessagesSetting.set(false);
    this.#setText('');
    this.onFilterChanged();
  }
}

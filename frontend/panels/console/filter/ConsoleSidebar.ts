/*
 * Counts console messages by kind and source in a tree, and tells listeners when an entry is
 * selected. A row given to the sidebar is offered to the groups in turn; a group that accepts it
 * adds one to its own count and one to the child for the message's URL. Counts change at once,
 * while the drawn text follows in an animation frame. When an entry is selected, the sidebar
 * remembers it, fires FilterSelected and from then on judges visibility by that entry's filter.
 * The name of the selected group is kept in a setting, from which the constructor restores the
 * selection.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {FrontendMessageType} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {ParsedFilter} from '#models/text_utils/FilterParser.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';
import {ConsoleFilter, FilterType, type LevelsMask} from './ConsoleFilter.ts';
import styles from './consoleSidebar.css?inline';

const UIStrings = {
  /** For messages without a source. */
  other: '<other>',
  dUserMessages: '{n, plural, =0 {No user messages} =1 {# user message} other {# user messages}}',
  dMessages: '{n, plural, =0 {No messages} =1 {# message} other {# messages}}',
  dErrors: '{n, plural, =0 {No errors} =1 {# error} other {# errors}}',
  dWarnings: '{n, plural, =0 {No warnings} =1 {# warning} other {# warnings}}',
  dInfo: '{n, plural, =0 {No info} =1 {# info} other {# info}}',
  dVerbose: '{n, plural, =0 {No verbose} =1 {# verbose} other {# verbose}}',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Category {
  /**
   * This is also the value saved in the setting for the selected entry. After a rename, a saved
   * selection is no longer found and the first category is selected instead.
   */
  name: string;
  parsedFilters?: ParsedFilter[];
  levelsMask: LevelsMask;
  iconName: string;
  iconColor?: string;
  countText: string;
}

/**
 * The order is that of the tree, and the first category is the fallback for the selection.
 * Categories overlap: an error logged through the console API counts as a message, a user message
 * and an error.
 */
const CATEGORIES: readonly Category[] = [
  {
    name: 'message',
    levelsMask: ConsoleFilter.allLevelsFilterValue(),
    iconName: 'list',
    countText: UIStrings.dMessages,
  },
  {
    name: 'user message',
    parsedFilters: [{key: FilterType.Source, text: 'console-api', negative: false}],
    levelsMask: ConsoleFilter.allLevelsFilterValue(),
    iconName: 'profile',
    countText: UIStrings.dUserMessages,
  },
  {
    name: 'error',
    levelsMask: ConsoleFilter.singleLevelMask('error'),
    iconName: 'cross-circle',
    iconColor: 'var(--icon-error)',
    countText: UIStrings.dErrors,
  },
  {
    name: 'warning',
    levelsMask: ConsoleFilter.singleLevelMask('warning'),
    iconName: 'warning',
    iconColor: 'var(--icon-warning)',
    countText: UIStrings.dWarnings,
  },
  {
    name: 'info',
    levelsMask: ConsoleFilter.singleLevelMask('info'),
    iconName: 'info',
    iconColor: 'var(--icon-info)',
    countText: UIStrings.dInfo,
  },
  {
    name: 'verbose',
    levelsMask: ConsoleFilter.singleLevelMask('verbose'),
    iconName: 'bug',
    countText: UIStrings.dVerbose,
  },
];

export interface ConsoleSidebarEvents {
  FilterSelected: undefined;
}

/** Lists the number of messages by kind and source. Selecting an entry filters the Console. */
export class ConsoleSidebar extends eventMixin<ConsoleSidebarEvents, typeof VBox>(VBox) {
  readonly tree = new TreeOutlineInShadow('NavigationTree');
  /**
   * Either a group or one of its URL children. It is null until the constructor makes the first
   * selection.
   */
  selectedTreeElement: ConsoleSidebarTreeElement | null = null;
  readonly treeElements: FilterTreeElement[] = [];

  constructor() {
    super(true);
    this.setMinimumSize(125, 0);
    this.element.setAttribute('jslog', `${VisualLogging.pane('sidebar').track({resize: true})}`);
    this.tree.registerRequiredCSS(styles);
    this.tree.hideOverflow();
    // This listener must be added before the constructor selects an entry, or selectedTreeElement
    // would stay null. Nobody else can listen for FilterSelected that early, so an owner has to
    // read the initial selection itself.
    this.tree.addEventListener('ElementSelected', ({data}) => {
      this.selectedTreeElement = data as ConsoleSidebarTreeElement;
      this.dispatchEventToListeners('FilterSelected');
    });
    this.contentElement.append(this.tree.element);

    const selectedFilterSetting = Settings.instance().createSetting<string | null>(
      'console.sidebar-selected-filter',
      null,
    );
    for (const category of CATEGORIES) {
      this.appendGroup(category, selectedFilterSetting);
    }
    const selectedName = selectedFilterSetting.get();
    // A missing or unknown name leads to the first category, so there is a selection from the
    // start.
    const selected = this.treeElements.find(({name}) => name === selectedName) ?? this.treeElements[0];
    selected.select(true);
  }

  appendGroup(category: Category, selectedFilterSetting: Setting<string | null>): void {
    const {name, parsedFilters = [], levelsMask} = category;
    const filter = new ConsoleFilter(name, parsedFilters, null, levelsMask);
    const treeElement = new FilterTreeElement(filter, category, selectedFilterSetting);
    this.tree.appendChild(treeElement);
    this.treeElements.push(treeElement);
  }

  onMessageAdded(row: ConsoleViewMessage): void {
    for (const treeElement of this.treeElements) {
      treeElement.onMessageAdded(row);
    }
  }

  clear(): void {
    for (const treeElement of this.treeElements) {
      treeElement.clear();
    }
  }

  /**
   * Judges by the selected entry alone; the filter box and the level menu play no part here.
   * Without a selection every row is visible.
   */
  shouldBeVisible(row: ConsoleViewMessage): boolean {
    return this.selectedTreeElement?.filter.shouldBeVisible(row) ?? true;
  }
}

/** An entry with a filter and the number of messages that match it. */
export abstract class ConsoleSidebarTreeElement extends TreeElement {
  readonly filter: ConsoleFilter;
  /**
   * This is exact at any time, whereas the drawn number may be one frame behind.
   */
  messageCount = 0;
  /**
   * The pending animation frame, or 0 if there is none. Real request ids are never 0.
   */
  #updateFrame = 0;

  constructor(title: string, filter: ConsoleFilter) {
    super(title);
    this.filter = filter;
  }

  /**
   * Draws the current messageCount. It may run long after the increment that requested it, so it
   * must read the count afresh.
   */
  abstract updateCounter(): void;

  /** Thousands of messages may arrive at once, so drawing is throttled. */
  incrementAndUpdateCounter(): void {
    this.messageCount++;
    // The right side runs only if no frame is pending: a thousand messages before the next frame
    // cause one redraw that shows 1000.
    this.#updateFrame ||= requestAnimationFrame(() => {
      // Reset before drawing, so that messages from now on can request a new frame.
      this.#updateFrame = 0;
      this.updateCounter();
    });
  }
}

/** All messages of one kind, with their sources as children. */
export class FilterTreeElement extends ConsoleSidebarTreeElement {
  readonly #selectedFilterSetting: Setting<string | null>;
  /** By the message's URL; null for messages without one. */
  readonly urlTreeElements = new Map<string | null, URLGroupTreeElement>();
  readonly uiStringForFilterCount: string;

  constructor(
    filter: ConsoleFilter,
    {iconName, iconColor, countText}: Category,
    selectedFilterSetting: Setting<string | null>,
  ) {
    // The title stays empty until updateCounter runs below, which needs uiStringForFilterCount to
    // be set.
    super('', filter);
    this.#selectedFilterSetting = selectedFilterSetting;
    this.uiStringForFilterCount = countText;
    const icon = new Icon();
    icon.data = {iconName, color: iconColor ?? 'var(--icon-default)', width: '16px', height: '16px'};
    this.setLeadingIcons([icon]);
    this.updateCounter();
  }

  get name(): string {
    return this.filter.name;
  }

  /**
   * Saves the name of the group. URL children don't override this method, so selecting one leaves
   * the saved group as it is.
   */
  override onselect(selectedByUser?: boolean): boolean {
    this.#selectedFilterSetting.set(this.name);
    return super.onselect(selectedByUser);
  }

  /**
   * Commands, results and group headings are not counted, whatever the filter says about them.
   */
  onMessageAdded(row: ConsoleViewMessage): void {
    const message = row.consoleMessage();
    const {type} = message;
    if (
      type === FrontendMessageType.Command ||
      type === FrontendMessageType.Result ||
      message.isGroupMessage() ||
      !this.filter.shouldBeVisible(row)
    ) {
      return;
    }
    // An empty URL is treated like a missing one, so both end up under the same child. As child
    // and group grow together, the counts of the children add up to that of the group.
    this.childElement(message.url || null).incrementAndUpdateCounter();
    this.incrementAndUpdateCounter();
  }

  /**
   * A frame requested earlier may still run afterwards. It does no harm, because it draws the
   * count of that moment. The children must be gone before updateCounter, which derives from them
   * whether the group can be expanded.
   */
  clear(): void {
    this.urlTreeElements.clear();
    this.removeChildren();
    this.messageCount = 0;
    this.updateCounter();
  }

  override updateCounter(): void {
    this.title = this.updateGroupTitle(this.messageCount);
    this.setExpandable(this.childCount() > 0);
  }

  /**
   * The plural pattern chooses the wording: for errors, 0 gives "No errors", 1 gives "1 error" and
   * 2 gives "2 errors".
   */
  updateGroupTitle(count: number): string {
    return i18nString(this.uiStringForFilterCount, {n: count});
  }

  /**
   * Returns the child for the URL and creates it for the first message from there, so sources
   * appear in the order of their first message.
   */
  childElement(url: string | null): URLGroupTreeElement {
    let child = this.urlTreeElements.get(url);
    if (!child) {
      // The URL term goes into a clone, because it must not narrow the filter of the group itself.
      const filter = this.filter.clone();
      filter.parsedFilters.push({key: FilterType.Url, text: url ?? undefined, negative: false});
      child = new URLGroupTreeElement(filter, url);
      this.urlTreeElements.set(url, child);
      this.appendChild(child);
    }
    return child;
  }
}

/** The messages of one kind from one source. */
export class URLGroupTreeElement extends ConsoleSidebarTreeElement {
  readonly #countElement: HTMLElement;

  constructor(filter: ConsoleFilter, url: string | null) {
    // Shows the short name, such as "a.ts", or the whole text if it can't be parsed as a URL. The
    // tooltip has the full URL and so tells files of the same name apart.
    super(url ? (ParsedURL.fromString(url)?.displayName ?? url) : i18nString(UIStrings.other), filter);
    this.tooltip = url ?? '';
    const icon = new Icon();
    icon.data = {iconName: 'document', color: 'var(--icon-default)', width: '16px', height: '16px'};
    this.setLeadingIcons([icon]);
    // The count has an element of its own, so a redraw doesn't touch the title. It stays empty
    // until the first frame.
    this.#countElement = this.listItemElement.createChild('span', 'count');
  }

  override updateCounter(): void {
    this.#countElement.textContent = String(this.messageCount);
  }
}

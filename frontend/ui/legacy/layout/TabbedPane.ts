/*
 * Shows one view at a time under a strip of tab headers and moves the headers that don't fit into
 * a drop-down menu. Selecting a tab detaches the old view, shows the new one and puts the tab at
 * the front of a history, which later decides the successor of a closed tab. Changes to tabs, size
 * or zoom don't touch the layout directly: they request an update, which runs once in a microtask.
 * That update goes through fixed steps, from placeholder and toolbar over tab widths to the choice
 * of headers and the slider, and later steps use what earlier ones measured. It does nothing while
 * the pane is hidden, so showing the pane requests it again.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {isTyping} from '#ui/legacy/dom/typing.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {TabbedPaneTab, type TabbedPaneTabDelegate} from './TabbedPaneTab.ts';
import styles from './tabbedPane.css?inline';

const UIStrings = {
  moreTabs: 'More tabs',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/TabbedPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const Events = {
  /** Also for the tab that is selected already. */
  TabInvoked: 'TabInvoked',
  TabSelected: 'TabSelected',
  TabClosed: 'TabClosed',
  TabOrderChanged: 'TabOrderChanged',
} as const;

/**
 * Shared by the four events. prevTabId is filled in for TabInvoked and TabSelected, and
 * TabOrderChanged reports isUserGesture as true even when the move came from a method call.
 */
export interface TabEventData {
  prevTabId?: string;
  tabId: string;
  view?: Widget;
  isUserGesture?: boolean;
}

export type TabbedPaneEvents = Record<keyof typeof Events, TabEventData>;

/**
 * How long the left button must be held on the menu button for the menu to open before the
 * release. A shorter press opens it through the click.
 */
const PRESS_MS = 200;
/**
 * Lower limit for shrinking. Once tabs would have to be narrower than this, they keep this width
 * and the surplus ones go to the menu.
 */
const MIN_SHRUNK_WIDTH = 60;

/** A strip of tabs over the view of the selected one. Tabs that don't fit are in a menu at the end of the strip. */
export class TabbedPane extends eventMixin<TabbedPaneEvents, typeof VBox>(VBox) {
  readonly #header: HTMLElement;
  readonly #headerContents: HTMLElement;
  /**
   * Its children are the headers of the tabs whose shown flag is set, in the order of #tabs. The
   * drop-down button sits after the strip, not inside it, so keyboard navigation can walk the
   * children as tabs.
   */
  readonly #strip: HTMLElement;
  readonly #slider: HTMLElement;
  readonly #content: HTMLElement;
  readonly #dropDownButton: HTMLElement;
  /**
   * Null until the first layout has measured the button. It stays null if the overflow menu was
   * disabled before that, and the toolbar then keeps its layout.
   */
  #dropDownButtonWidth: number | null = null;
  #pressTimer = 0;
  #leftToolbar: Toolbar | null = null;
  #rightToolbar: Toolbar | null = null;
  #placeholderElement: HTMLElement | null = null;
  #placeholderFocusedElement: HTMLElement | null = null;
  #placeholderContainer: HTMLElement | null = null;

  /**
   * Order of the tabs, including those in the menu. #tabsById and #tabsHistory hold the same tabs,
   * so adding or closing one must change the three together.
   */
  #tabs: TabbedPaneTab[] = [];
  readonly #tabsById = new Map<string, TabbedPaneTab>();
  /** The one selected last comes first. */
  #tabsHistory: TabbedPaneTab[] = [];
  #currentTab: TabbedPaneTab | null = null;
  /** The tab last chosen from the menu. It stays in the strip while the number of tabs there doesn't change. */
  #lastSelectedOverflowTab: TabbedPaneTab | null = null;
  #tabDelegate: TabbedPaneTabDelegate | null = null;
  /**
   * Set while a layout is queued and cleared just before it runs, so a change made during the
   * layout queues another one.
   */
  #pendingUpdate: Promise<void> | null = null;
  /**
   * Zoom factor for which the tabs' measuredWidth values hold. A different factor discards them.
   */
  #measuredAtZoom = 0;

  #currentTabLocked = false;
  #autoSelectFirstItemOnShow = true;
  #closeableTabs = false;
  #automaticReorder = false;
  #shrinkableTabs = false;
  #verticalTabLayout = false;
  #overflowDisabled = false;
  allowTabReorder = false;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.classList.add('tabbed-pane');
    this.contentElement.classList.add('tabbed-pane-shadow');
    this.contentElement.tabIndex = -1;
    this.setDefaultFocusedElement(this.contentElement);

    this.#header = this.contentElement.createChild('div', 'tabbed-pane-header');
    this.#headerContents = this.#header.createChild('div', 'tabbed-pane-header-contents');
    this.#strip = this.#headerContents.createChild('div', 'tabbed-pane-header-tabs');
    ARIAUtils.markAsTablist(this.#strip);
    this.#strip.addEventListener('keydown', event => this.#onKeyDown(event));
    this.#slider = this.#headerContents.createChild('div', 'tabbed-pane-tab-slider enabled');
    this.#content = this.contentElement.createChild('div', 'tabbed-pane-content');
    // Views are shown as children of this.element, and this slot is where they appear within the
    // pane's own structure.
    this.#content.createChild('slot');
    this.#dropDownButton = this.#createDropDownButton();
  }

  // Configuration

  setCloseableTabs(closeableTabs: boolean): void {
    // Default for tabs appended later without an explicit isCloseable. Tabs that exist already
    // keep their setting.
    this.#closeableTabs = closeableTabs;
  }

  /** For tabs appended from now on. With `automatic`, the tabs selected last are those that stay in the strip. */
  setAllowTabReorder(allow: boolean, automatic = false): void {
    this.allowTabReorder = allow;
    this.#automaticReorder = automatic;
  }

  setShrinkableTabs(shrinkableTabs: boolean): void {
    // Requests no layout itself, so the setting takes effect with the next one.
    this.#shrinkableTabs = shrinkableTabs;
  }

  makeVerticalTabLayout(): void {
    this.#verticalTabLayout = true;
    this.#slider.classList.remove('enabled');
    this.contentElement.classList.add('vertical-tab-layout');
    this.invalidateConstraints();
  }

  disableOverflowMenu(): void {
    this.#overflowDisabled = true;
    this.updateTabElements();
  }

  setAutoSelectFirstItemOnShow(autoSelect: boolean): void {
    this.#autoSelectFirstItemOnShow = autoSelect;
  }

  /** While locked, no tab can be selected. */
  setCurrentTabLocked(locked: boolean): void {
    this.#currentTabLocked = locked;
  }

  /** What the content shows while there is no tab. */
  setPlaceholderElement(element: HTMLElement, focusedElement?: HTMLElement): void {
    this.#placeholderElement = element;
    this.#placeholderFocusedElement = focusedElement ?? null;
    // An open placeholder is swapped at once, together with the default focus. Otherwise the
    // element is just stored, and the next layout that finds no tabs puts it in.
    if (this.#placeholderContainer) {
      this.#placeholderContainer.replaceChildren(element);
      this.setDefaultFocusedElement(this.#placeholderFocusedElement ?? this.contentElement);
    }
  }

  setTabDelegate(delegate: TabbedPaneTabDelegate): void {
    this.#tabDelegate = delegate;
    for (const tab of this.#tabs) {
      tab.setDelegate(delegate);
    }
  }

  setAccessibleName(name: string): void {
    ARIAUtils.setLabel(this.#strip, name);
  }

  // Tabs

  appendTab(
    id: string,
    title: string,
    view: Widget,
    tooltip?: string,
    userGesture?: boolean,
    isCloseable?: boolean,
    isPreviewFeature?: boolean,
    index?: number,
    jslogContext?: string,
  ): void {
    // An explicit false counts too, so a single tab can stay fixed in a pane whose tabs are
    // closeable by default.
    const closeable = typeof isCloseable === 'boolean' ? isCloseable : this.#closeableTabs;
    const tab = new TabbedPaneTab(this, id, title, closeable, Boolean(isPreviewFeature), view, tooltip, jslogContext);
    if (this.#tabDelegate) {
      tab.setDelegate(this.#tabDelegate);
    }
    console.assert(!this.#tabsById.has(id), `Tabbed pane already contains a tab with id '${id}'`);
    this.#tabsById.set(id, tab);
    // Only the selected header gets tabIndex 0, in selectTab. The Tab key thus stops once at the
    // strip, and the arrow keys move within it.
    tab.tabElement.tabIndex = -1;
    tab.tabElement.setAttribute(
      'jslog',
      `${VisualLogging.panelTabHeader().track({click: true, drag: true}).context(tab.jslogContext)}`,
    );
    this.#tabs.splice(index ?? this.#tabs.length, 0, tab);
    this.#tabsHistory.push(tab);
    // The tab heads the history only when the pane had no tabs before. In a hidden pane the
    // selection is left to wasShown, which may be told not to select anything.
    if (this.#tabsHistory[0] === tab && this.isShowing()) {
      this.selectTab(id, userGesture);
    }
    this.updateTabElements();
  }

  hasTab(id: string): boolean {
    return this.#tabsById.has(id);
  }

  tabIds(): string[] {
    return this.#tabs.map(tab => tab.id);
  }

  tabViews(): Widget[] {
    return this.#tabs.map(tab => tab.view);
  }

  tabView(id: string): Widget | null {
    return this.#tabsById.get(id)?.view ?? null;
  }

  getTabIndex(id: string): number {
    return this.#tabs.findIndex(tab => tab.id === id);
  }

  tabIndex(id: string): number {
    return this.getTabIndex(id);
  }

  otherTabs(id: string): string[] {
    return this.tabIds().filter(other => other !== id);
  }

  tabsToTheRight(id: string): string[] {
    const index = this.getTabIndex(id);
    return index === -1 ? [] : this.tabIds().slice(index + 1);
  }

  lastOpenedTabIds(count: number): string[] {
    // Tabs that were never selected follow the selected ones, in the order in which they were
    // appended.
    return this.#tabsHistory.slice(0, count).map(tab => tab.id);
  }

  changeTabTitle(id: string, title: string, tooltip?: string): void {
    const tab = this.#tabsById.get(id);
    if (tab) {
      if (tooltip !== undefined) {
        tab.tooltip = tooltip;
      }
      tab.title = title;
      this.updateTabElements();
    }
  }

  changeTabView(id: string, view: Widget): void {
    const tab = this.#tabsById.get(id);
    if (!tab || tab.view === view) {
      return;
    }
    this.suspendInvalidations();
    const isSelected = this.#currentTab === tab;
    // Must be read before detach, because an element that leaves the document loses the focus.
    const hadFocus = isSelected && tab.view.hasFocus();
    if (isSelected) {
      tab.view.detach();
    }
    // For a tab that isn't selected this is the whole change: its view is shown when the tab is
    // selected. No selection event is sent in either case.
    tab.view = view;
    if (isSelected) {
      view.show(this.element);
      if (hadFocus) {
        view.focus();
      }
    }
    this.resumeInvalidations();
  }

  setTabIcon(id: string, icon: HTMLElement | null): void {
    this.#tabsById.get(id)?.setIcon(icon);
    this.updateTabElements();
  }

  setSuffixElement(id: string, suffixElement: HTMLElement | null): void {
    this.#tabsById.get(id)?.setSuffixElement(suffixElement);
    this.updateTabElements();
  }

  setTrailingTabIcon(id: string, icon: HTMLElement | null): void {
    this.setSuffixElement(id, icon);
  }

  setBadge(id: string, content: string | null): void {
    // An empty text is treated like null and removes the badge. The badge is passed on as the
    // suffix element, the same place that setTrailingTabIcon uses.
    const badge = content ? document.createElement('span') : null;
    if (badge) {
      badge.className = 'badge';
      badge.textContent = content;
    }
    this.setSuffixElement(id, badge);
  }

  setTabEnabled(id: string, enabled: boolean): void {
    if (this.#tabsById.get(id)?.toggleClass('disabled', !enabled)) {
      this.updateTabElements();
    }
  }

  tabIsDisabled(id: string): boolean {
    return Boolean(this.#tabsById.get(id)?.tabElement.classList.contains('disabled'));
  }

  // Selection

  get selectedTabId(): string | null {
    return this.#currentTab?.id ?? null;
  }

  get visibleView(): Widget | null {
    return this.#currentTab?.view ?? null;
  }

  /**
   * False when there is no such tab, when the pane is locked, or when the user is typing in the selected tab and hasn't
   * asked for another one.
   */
  selectTab(id: string, userGesture?: boolean, forceFocus?: boolean): boolean {
    const tab = this.#tabsById.get(id);
    if (this.#currentTabLocked || !tab) {
      return false;
    }
    if (!userGesture && tab !== this.#currentTab && isTyping(this.visibleView?.element)) {
      return false;
    }
    // Read before the old view is detached, since afterwards the focus is gone and couldn't be
    // handed to the new view.
    const hadFocus = Boolean(this.visibleView?.hasFocus());
    // Built before the switch so that prevTabId still names the old tab. When the selected tab is
    // invoked again, prevTabId and tabId are equal.
    const data: TabEventData = {
      prevTabId: this.#currentTab?.id,
      tabId: id,
      view: tab.view,
      isUserGesture: userGesture,
    };
    this.dispatchEventToListeners('TabInvoked', data);
    if (this.#currentTab === tab) {
      return true;
    }
    this.suspendInvalidations();
    this.#hideCurrentTab();
    this.#currentTab = tab;
    tab.tabElement.classList.add('selected');
    tab.tabElement.tabIndex = 0;
    ARIAUtils.setSelected(tab.tabElement, true);
    tab.view.show(this.element);
    this.resumeInvalidations();
    // Moves the tab to the front without duplicating it: with the history A, B, C, selecting C
    // gives C, A, B. closeTabs and wasShown take their tab from the front.
    this.#tabsHistory = [tab, ...this.#tabsHistory.filter(other => other !== tab)];
    // The strip must be laid out anew even though no tab was added, because the selected tab has
    // priority for a place there and the slider has to move.
    this.updateTabElements();
    if (hadFocus || forceFocus) {
      this.focus();
    }
    this.dispatchEventToListeners('TabSelected', data);
    return true;
  }

  #hideCurrentTab(): void {
    const tab = this.#currentTab;
    if (tab) {
      // Undoes what selectTab set on the header and leaves the pane without a current tab. Callers
      // either select another one right away or, as in closeTabs, after the closing is finished.
      tab.tabElement.classList.remove('selected');
      tab.tabElement.tabIndex = -1;
      ARIAUtils.setSelected(tab.tabElement, false);
      tab.view.detach();
      this.#currentTab = null;
    }
  }

  selectNextTab(): void {
    this.#selectNeighbour(1);
  }

  selectPrevTab(): void {
    this.#selectNeighbour(-1);
  }

  #selectNeighbour(step: number): void {
    if (this.#currentTab) {
      const index = this.#tabs.indexOf(this.#currentTab) + step;
      // Wraps at both ends. With 3 tabs, stepping on from index 2 gives 3 % 3 = 0, and stepping
      // back from 0 gives -1 % 3 = -1, which at() takes as the last tab. Tabs in the menu are
      // included.
      this.selectTab(this.#tabs.at(index % this.#tabs.length)!.id, true);
    }
  }

  // Closing and order

  closeTab(id: string, userGesture?: boolean): void {
    this.closeTabs([id], userGesture);
  }

  /** The user can't close tabs that aren't closeable. After the selected tab, the one selected before it comes back. */
  closeTabs(ids: string[], userGesture?: boolean): void {
    // Both are read before closing, which detaches the selected view and clears the current tab.
    const hadFocus = this.hasFocus();
    const hadSelection = Boolean(this.#currentTab);
    for (const id of ids) {
      this.#closeTab(id, userGesture);
    }
    this.updateTabElements();
    // The successor is chosen after the whole batch, so a tab that is about to be closed isn't
    // shown in between. With the history C, B, A, closing C and B goes straight to A. A pane that
    // had no selection before doesn't gain one here.
    if (hadSelection && !this.#currentTab && this.#tabsHistory.length) {
      this.selectTab(this.#tabsHistory[0].id, false, hadFocus);
    }
    if (hadFocus || userGesture) {
      void this.#takeLostFocus();
    }
  }

  /** The closed tab had the focus, and its successor has nothing to focus or is not loaded yet. */
  async #takeLostFocus(): Promise<void> {
    // The header of the new tab may enter the strip only with the pending layout, and an element
    // outside the document can't take the focus.
    await this.waitForTabElementUpdate();
    const {activeElement, body} = this.element.ownerDocument;
    // The focus counts as lost when it is nowhere or on the body. If another element has it by
    // now, it is left there.
    if (!this.isShowing() || (activeElement && activeElement !== body)) {
      return;
    }
    if (this.#currentTab) {
      this.focusSelectedTabHeader();
    } else {
      this.focus();
    }
  }

  #closeTab(id: string, userGesture?: boolean): void {
    const tab = this.#tabsById.get(id);
    if (!tab || (userGesture && !tab.closeable)) {
      return;
    }
    // Must come before the tab leaves the collections, as it detaches the view and clears
    // #currentTab, which would otherwise go on pointing to a closed tab.
    if (this.#currentTab === tab) {
      this.#hideCurrentTab();
    }
    this.#tabsById.delete(id);
    this.#tabsHistory = this.#tabsHistory.filter(other => other !== tab);
    this.#tabs = this.#tabs.filter(other => other !== tab);
    if (this.#lastSelectedOverflowTab === tab) {
      this.#lastSelectedOverflowTab = null;
    }
    if (tab.shown) {
      tab.tabElement.remove();
      tab.shown = false;
    }
    // Sent when the tab is gone from the collections, so listeners see the pane without it. The
    // successor isn't selected yet if this was the selected tab.
    this.dispatchEventToListeners('TabClosed', {tabId: id, view: tab.view, isUserGesture: userGesture});
  }

  moveTabBackward(id: string, index: number): void {
    this.#moveTab(this.#tabsById.get(id), index - 1);
  }

  moveTabForward(id: string, index: number): void {
    this.#moveTab(this.#tabsById.get(id), index + 1);
  }

  /** Puts the tab before the header that is at this place of the strip now, at its end for a place beyond. */
  insertBefore(tab: TabbedPaneTab, index: number): void {
    // The index counts headers in the strip, while #moveTab wants a place in #tabs without the
    // moved tab, so hidden tabs must be counted in. With A, B, C, D and B hidden, moving D to
    // place 1 finds C, which is at 2 among A, B, C; the result is A, B, D, C.
    const shownTabs = this.#tabs.filter(({shown}) => shown);
    const next = shownTabs[index];
    if (next === tab) {
      return;
    }
    const others = this.#tabs.filter(other => other !== tab);
    // For a place beyond the end, the tab goes right after the last other header in the strip, not
    // after hidden tabs that may follow it in #tabs.
    const last = shownTabs.findLast(other => other !== tab);
    this.#moveTab(tab, next ? others.indexOf(next) : last ? others.indexOf(last) + 1 : others.length);
  }

  #moveTab(tab: TabbedPaneTab | undefined, index: number): void {
    if (!tab) {
      return;
    }
    this.#tabs = this.#tabs.filter(other => other !== tab);
    this.#tabs.splice(Math.max(0, index), 0, tab);
    // The header has to be moved here, because #updateShownTabs inserts and removes headers but
    // doesn't reorder those already in the strip. The next shown tab is the anchor, since hidden
    // ones have no element there; with none left, the header goes to the end.
    if (tab.shown) {
      const next = this.#tabs.slice(index + 1).find(({shown}) => shown);
      this.#strip.insertBefore(tab.tabElement, next?.tabElement ?? null);
    }
    this.updateTabElements();
    this.dispatchEventToListeners('TabOrderChanged', {tabId: tab.id, view: tab.view, isUserGesture: true});
  }

  // Elements and focus

  headerElement(): HTMLElement {
    return this.#header;
  }

  tabbedPaneContentElement(): HTMLElement {
    return this.#content;
  }

  leftToolbar(): Toolbar {
    if (!this.#leftToolbar) {
      this.#leftToolbar = new Toolbar();
      this.#leftToolbar.classList.add('tabbed-pane-left-toolbar');
      this.#header.prepend(this.#leftToolbar);
    }
    return this.#leftToolbar;
  }

  rightToolbar(): Toolbar {
    if (!this.#rightToolbar) {
      this.#rightToolbar = new Toolbar();
      this.#rightToolbar.classList.add('tabbed-pane-right-toolbar');
      this.#header.append(this.#rightToolbar);
    }
    return this.#rightToolbar;
  }

  /** The headers in the strip, in its order. */
  shownTabElements(): HTMLElement[] {
    return [...this.#strip.children] as HTMLElement[];
  }

  override focus(): void {
    if (this.visibleView) {
      // Without a selected tab the base class takes over, with the default focused element that
      // #updatePlaceholder keeps up to date.
      this.visibleView.focus();
    } else {
      super.focus();
    }
  }

  focusSelectedTabHeader(): void {
    this.#currentTab?.tabElement.focus();
  }

  override wasShown(): void {
    ZoomManager.instance().addEventListener('ZoomChanged', this.#onZoomChanged, this);
    // A tab may have been selected while the pane was hidden, and that choice is kept. Otherwise
    // the front of the history is taken, which is the first tab appended if none was ever
    // selected.
    if (!this.#currentTab && this.#autoSelectFirstItemOnShow && this.#tabsHistory.length) {
      this.selectTab(this.#tabsHistory[0].id);
    }
    this.updateTabElements();
  }

  override willHide(): void {
    ZoomManager.instance().removeEventListener('ZoomChanged', this.#onZoomChanged, this);
  }

  #onZoomChanged(): void {
    this.updateTabElements();
  }

  override onResize(): void {
    this.updateTabElements();
  }

  /** An item of a toolbar has changed its width. */
  headerResized(): void {
    this.updateTabElements();
  }

  // Fitting the tabs into the strip

  /** Many changes of one turn are laid out once, right after it. */
  protected updateTabElements(): void {
    this.#pendingUpdate ??= Promise.resolve().then(() => {
      this.#pendingUpdate = null;
      this.#innerUpdateTabElements();
    });
  }

  waitForTabElementUpdate(): Promise<void> {
    return this.#pendingUpdate ?? Promise.resolve();
  }

  #innerUpdateTabElements(): void {
    if (!this.isShowing()) {
      return;
    }
    // The order matters. The toolbar needs the width of the button, its compact layout changes the
    // room for the tabs, and choosing the headers needs the final tab widths and that room. The
    // slider comes last, as it depends on which tabs are shown.
    this.#updatePlaceholder();
    this.#measureDropDownButton();
    this.#updateToolbarLayout();
    this.#updateWidths();
    this.#updateShownTabs();
    this.updateSlider();
  }

  #updatePlaceholder(): void {
    this.#content.classList.toggle('has-no-tabs', !this.#tabs.length);
    if (this.#tabs.length) {
      if (this.#placeholderContainer) {
        // The placeholder element itself stays stored, so it can return when the last tab is
        // closed.
        this.#placeholderContainer.remove();
        this.#placeholderContainer = null;
        this.setDefaultFocusedElement(this.contentElement);
      }
    } else if (this.#placeholderElement && !this.#placeholderContainer) {
      this.#placeholderContainer = this.#content.createChild('div', 'tabbed-pane-placeholder fill');
      this.#placeholderContainer.append(this.#placeholderElement);
      if (this.#placeholderFocusedElement) {
        this.setDefaultFocusedElement(this.#placeholderFocusedElement);
      }
    }
  }

  #measureDropDownButton(): void {
    if (this.#overflowDisabled || this.#dropDownButtonWidth) {
      return;
    }
    // The button must be in the document to have a width, so it is inserted briefly. A result of 0
    // counts as not measured and is tried again at the next layout.
    this.#dropDownButton.classList.add('measuring');
    this.#headerContents.append(this.#dropDownButton);
    this.#dropDownButtonWidth = this.#dropDownButton.getBoundingClientRect().width;
    this.#dropDownButton.remove();
    this.#dropDownButton.classList.remove('measuring');
  }

  #updateToolbarLayout(): void {
    if (!this.#rightToolbar || !this.#dropDownButtonWidth) {
      return;
    }
    const right = this.#rightToolbar.getBoundingClientRect().width;
    const left = this.#leftToolbar?.getBoundingClientRect().width ?? 0;
    const total = this.#header.getBoundingClientRect().width;
    // Room that must remain for the tabs: at least the menu button and 10 pixels. With a button of
    // 30, a header of 400 and a toolbar of 370, 30 is less than 40, so the toolbar turns compact.
    // If it is then 200 wide, 400 - 2 * 200 = 0 isn't above 40, and it stays compact.
    const needed = this.#dropDownButtonWidth + 10;
    if (!this.#rightToolbar.hasCompactLayout() && total - right - left < needed) {
      this.#rightToolbar.setCompactLayout(true);
    } else if (this.#rightToolbar.hasCompactLayout() && total - 2 * right - left > needed) {
      // Returns to the full layout only if the toolbar could grow to twice its width; otherwise it would flicker.
      this.#rightToolbar.setCompactLayout(false);
    }
  }

  #updateWidths(): void {
    const widths = this.#measureWidths();
    // The limit applies to wide tabs; those below it keep their measured width. Without shrinking,
    // the limit is infinite.
    const maxWidth = this.#shrinkableTabs ? this.#shrunkWidth(widths) : Number.POSITIVE_INFINITY;
    for (const [index, tab] of this.#tabs.entries()) {
      tab.setWidth(this.#verticalTabLayout ? -1 : Math.min(widths[index], maxWidth));
    }
  }

  #measureWidths(): number[] {
    const zoomFactor = ZoomManager.instance().zoomFactor();
    if (this.#measuredAtZoom !== zoomFactor) {
      this.#measuredAtZoom = zoomFactor;
      // Widths in pixels from another zoom factor no longer fit, so null marks them to be measured
      // again.
      for (const tab of this.#tabs) {
        tab.measuredWidth = null;
      }
    }
    const unmeasured = this.#tabs.filter(tab => tab.measuredWidth === null);
    if (unmeasured.length) {
      // All copies are inserted before the first is measured, so that the page is laid out once.
      this.#strip.style.width = '2000px';
      const copies = unmeasured.map(tab => tab.createMeasuringCopy());
      this.#strip.append(...copies);
      for (const [index, copy] of copies.entries()) {
        // Rounded up so that a title with a fractional width isn't cut off.
        unmeasured[index].measuredWidth = Math.ceil(copy.getBoundingClientRect().width);
      }
      // Removed in a loop of their own, because removing one between two measurements would make
      // the browser lay out the page again.
      for (const copy of copies) {
        copy.remove();
      }
      this.#strip.style.removeProperty('width');
    }
    return this.#tabs.map(tab => tab.measuredWidth ?? 0);
  }

  /** The widest that a tab may be for all to fit; narrow tabs leave their room to the others. */
  #shrunkWidth(widths: number[]): number {
    let room = this.#headerContents.clientWidth;
    // Going from narrow to wide lets what a narrow tab doesn't use raise the share of the rest.
    // With 300 pixels and widths 50, 120, 200, the shares are 100, then 250 / 2 = 125, then 130.
    // The last tab exceeds its share, so the limit is 130, and 50 + 120 + 130 fills the room.
    const ascending = widths.toSorted((a, b) => a - b);
    for (const [index, width] of ascending.entries()) {
      const share = Math.floor(room / (ascending.length - index));
      if (width > share) {
        return Math.max(share, MIN_SHRUNK_WIDTH);
      }
      room -= width;
    }
    return Number.POSITIVE_INFINITY;
  }

  #updateShownTabs(): void {
    const shownTabs = this.#chooseShownTabs();
    // Surplus headers leave first. Afterwards the strip holds a subset of shownTabs in the right
    // order, so in the next loop the children before index are exactly the tabs already handled,
    // and children[index] is the right place to insert.
    for (const tab of this.#tabs) {
      if (tab.shown && !shownTabs.includes(tab)) {
        tab.shown = false;
        tab.tabElement.remove();
      }
    }
    for (const [index, tab] of shownTabs.entries()) {
      if (!tab.shown) {
        tab.shown = true;
        this.#strip.insertBefore(tab.tabElement, this.#strip.children[index] ?? null);
      }
    }
    if (!this.#overflowDisabled && shownTabs.length < this.#tabs.length) {
      if (!this.#dropDownButton.isConnected) {
        this.#strip.after(this.#dropDownButton);
      }
    } else {
      this.#dropDownButton.remove();
    }
  }

  #chooseShownTabs(): TabbedPaneTab[] {
    if (this.#verticalTabLayout) {
      return [...this.#tabs];
    }
    let candidates = this.#tabsHistory;
    if (!this.#automaticReorder) {
      // These two are considered first so that they get a place even if they stand far back in
      // #tabs. The Set drops their second occurrence.
      const first = [this.#lastSelectedOverflowTab, this.#currentTab].filter(tab => tab !== null);
      candidates = [...new Set([...first, ...this.#tabs])];
    }
    const room = this.#headerContents.getBoundingClientRect().width;
    const dropDownWidth = this.#overflowDisabled ? 0 : (this.#dropDownButtonWidth ?? 0);
    let sum = 0;
    let count = 0;
    for (const tab of candidates) {
      sum += tab.width();
      const isLast = count === candidates.length - 1;
      // Room for the button is reserved unless this is the last candidate, since no menu is needed
      // when all fit. With 300 pixels, a button of 30 and three tabs of 100, the third passes with
      // exactly 300. With a fourth tab it fails at 330, and two stay.
      if (sum + (isLast ? 0 : dropDownWidth) > room) {
        // Stops at the first tab that doesn't fit, even if a narrower one after it would. The
        // count can be 0 when the first candidate alone is too wide.
        break;
      }
      ++count;
    }
    // The shown flags still describe the previous layout here, so this must run before
    // #updateShownTabs changes them. The choice is repeated without the tab from the menu, and at
    // most once, because the field is null by then.
    if (this.#lastSelectedOverflowTab && this.#tabs.filter(({shown}) => shown).length !== count) {
      this.#lastSelectedOverflowTab = null;
      return this.#chooseShownTabs();
    }
    const chosen = new Set(candidates.slice(0, count));
    // Priority decides who gets in, but the result keeps the order of #tabs, which
    // #updateShownTabs relies on.
    return this.#tabs.filter(tab => chosen.has(tab));
  }

  // The line under the selected tab

  hideSlider(): void {
    this.#slider.remove();
  }

  updateSlider(): void {
    if (this.#verticalTabLayout) {
      return;
    }
    let left = 0;
    let width = 0;
    if (this.#currentTab) {
      for (const tab of this.#tabs.slice(0, this.#tabs.indexOf(this.#currentTab))) {
        left += tab.shown ? tab.width() : 0;
      }
      // If the selected tab is in the menu, the line takes the width of the menu button instead.
      width = this.#currentTab.shown ? this.#currentTab.width() : (this.#dropDownButtonWidth ?? 0);
    }
    const scale = window.devicePixelRatio >= 1.5 ? ' scaleY(0.75)' : '';
    this.#slider.style.transform = `translateX(${left}px)${scale}`;
    this.#slider.style.width = `${width}px`;
    if (this.#slider.parentElement !== this.#headerContents) {
      this.#headerContents.append(this.#slider);
    }
  }

  // The menu of the tabs that don't fit

  #createDropDownButton(): HTMLElement {
    const button = document.createElement('div');
    button.className = 'tabbed-pane-header-tabs-drop-down-container';
    button.append(Icon.create('chevron-double-right', 'chevron-icon'));
    button.tabIndex = 0;
    ARIAUtils.markAsMenuButton(button);
    ARIAUtils.setExpanded(button, false);
    Tooltip.install(button, i18nString(UIStrings.moreTabs));
    ARIAUtils.setLabel(button, i18nString(UIStrings.moreTabs));
    button.setAttribute('jslog', `${VisualLogging.dropDown('more-tabs').track({click: true})}`);
    button.addEventListener('mousedown', event => {
      // A running timer isn't started twice. #openDropDownMenu clears it, so a click before the
      // time is up doesn't open the menu a second time.
      if (event.button === 0 && !this.#pressTimer) {
        this.#pressTimer = window.setTimeout(() => this.#openDropDownMenu(event), PRESS_MS);
      }
    });
    button.addEventListener('click', event => this.#openDropDownMenu(event));
    button.addEventListener('keydown', event => {
      if (isEnterOrSpaceKey(event) || event.key === 'ArrowDown') {
        // Takes the same path as a mouse click; a synthetic click has button 0 and so passes the
        // check in #openDropDownMenu.
        button.click();
        event.consume(true);
      }
    });
    return button;
  }

  #openDropDownMenu(event: MouseEvent): void {
    window.clearTimeout(this.#pressTimer);
    this.#pressTimer = 0;
    if (event.button !== 0) {
      return;
    }
    const {left, bottom} = this.#dropDownButton.getBoundingClientRect();
    const menu = new ContextMenu(event, {
      x: left,
      y: bottom,
      onSoftMenuClosed: () => ARIAUtils.setExpanded(this.#dropDownButton, false),
    });
    for (const tab of this.#tabs.filter(({shown}) => !shown)) {
      const select = () => {
        // Gives the tab priority in #chooseShownTabs, so it keeps its place in the strip when
        // another tab is selected next.
        this.#lastSelectedOverflowTab = tab;
        this.selectTab(tab.id, true, true);
      };
      const options = {jslogContext: tab.jslogContext};
      // When not even the selected tab fits, the strip is empty and the menu is the only place to
      // show which one is selected, hence the check mark.
      if (this.#tabsHistory[0] === tab && !this.#tabs.some(({shown}) => shown)) {
        menu.defaultSection().appendCheckboxItem(tab.title, select, {...options, checked: true});
      } else {
        menu.defaultSection().appendItem(tab.title, select, options);
      }
    }
    void menu.show().then(() => ARIAUtils.setExpanded(this.#dropDownButton, menu.isHostedMenuOpen()));
  }

  // Keys on the strip

  #onKeyDown(event: KeyboardEvent): void {
    const current = this.#currentTab?.tabElement;
    if (!current) {
      return;
    }
    let next: Element | null;
    // While the button is there, the ends of the strip don't wrap. The neighbour is then null, no
    // tab matches it, and the last branch opens the menu instead.
    const wraps = !this.#dropDownButton.isConnected;
    switch (event.key) {
      case 'ArrowUp':
      case 'ArrowLeft':
        next = current.previousElementSibling ?? (wraps ? this.#strip.lastElementChild : null);
        break;
      case 'ArrowDown':
      case 'ArrowRight':
        next = current.nextElementSibling ?? (wraps ? this.#strip.firstElementChild : null);
        break;
      case 'Enter':
      case ' ':
        this.visibleView?.focus();
        event.consume(true);
        return;
      default:
        return;
    }
    event.consume(true);
    const tab = this.#tabs.find(({tabElement}) => tabElement === next);
    if (tab) {
      this.selectTab(tab.id, true);
      // selectTab passes the focus on only if the old view had it. Here it was on a header, so it
      // is moved to the new one and the arrow keys go on working.
      tab.tabElement.focus();
    } else {
      this.#dropDownButton.click();
    }
  }
}

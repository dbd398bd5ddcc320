/*
 * Shows the views of a location as tabs and writes what happens to the tabs into settings, from
 * which the next instance rebuilds them. The constructor listens to the pane, creates the settings
 * and then opens the tabs that are due at the start. Later additions go through appendView, which
 * takes the view over from its former location, finds a place for the tab and saves the order. The
 * content of a tab is a ContainerWidget, which showView asks to materialize after the tab is
 * there. Selecting, closing and reordering come back as events of the pane, and their handlers
 * update the settings.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {TabbedPane, type TabEventData} from '#ui/legacy/layout/TabbedPane.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import {ContainerWidget} from './ContainerWidget.ts';
import type {View} from './View.ts';
import {ViewLocation} from './ViewLocation.ts';
import type {ViewManager} from './ViewManager.ts';
import {defaultOptionsForTabs} from './ViewRegistration.ts';

/**
 * The gap between open tabs leaves nine numbers for closed ones: behind a tab with 20 there is
 * room for 21 to 29.
 */
const ORDER_STEP = 10;
const ISSUES_OPENED_FROM_MENU = 3;

/** Views as tabs. It remembers their order, which closeable ones are open, and the one that the user selected last. */
export class TabbedLocation extends ViewLocation {
  readonly #tabbedPane: TabbedPane;
  readonly #allowReorder: boolean;
  readonly #defaultTab?: string | null;
  /** Also those whose tab is closed. */
  readonly #views = new Map<string, View>();
  /**
   * The name of this setting has no location in it, so tabbed locations share one record keyed by
   * view id. The order and the last selection are stored per location.
   */
  readonly #closeableTabSetting: Setting<Record<string, boolean>>;
  readonly #tabOrderSetting: Setting<Record<string, number>>;
  readonly #lastSelectedTabSetting: Setting<string> | null;

  constructor(
    manager: ViewManager,
    revealCallback?: () => void,
    location?: string,
    restoreSelection = false,
    allowReorder = false,
    defaultTab?: string | null,
  ) {
    const tabbedPane = new TabbedPane();
    super(manager, tabbedPane, revealCallback);
    this.#tabbedPane = tabbedPane;
    this.#allowReorder = allowReorder;
    this.#defaultTab = defaultTab;
    if (allowReorder) {
      tabbedPane.setAllowTabReorder(true);
    }
    tabbedPane.addEventListener('TabSelected', this.#tabSelected, this);
    tabbedPane.addEventListener('TabClosed', this.#tabClosed, this);
    tabbedPane.addEventListener('TabOrderChanged', this.#persistTabOrder, this);

    const settings = Settings.instance();
    this.#closeableTabSetting = settings.createSetting<Record<string, boolean>>('closeable-tabs', {});
    // Stored answers are spread last and win over the defaults: a default of true with a stored
    // false stays false. Views without a stored answer get their default written into the setting.
    this.#closeableTabSetting.set({...defaultOptionsForTabs, ...this.#closeableTabSetting.get()});
    this.#tabOrderSetting = settings.createSetting<Record<string, number>>(`${location}-tab-order`, {});
    this.#lastSelectedTabSetting = restoreSelection
      ? settings.createSetting<string>(`${location}-selected-tab`, '')
      : null;
    // This has to come last, because it reads the settings and the default tab assigned above.
    if (location) {
      this.appendApplicableItems(location);
    }
  }

  override widget(): TabbedPane {
    return this.#tabbedPane;
  }

  tabbedPane(): TabbedPane {
    return this.#tabbedPane;
  }

  getCloseableTabSetting(): Record<string, boolean> {
    return this.#closeableTabSetting.get();
  }

  /** Replaces the menu of the tabs that don't fit by one with all views of the location. */
  enableMoreTabsButton(): ToolbarMenuButton {
    const button = new ToolbarMenuButton(
      menu => this.appendTabsToMenu(menu),
      true,
      undefined,
      'more-tabs',
      'dots-vertical',
    );
    this.#tabbedPane.leftToolbar().appendToolbarItem(button);
    this.#tabbedPane.disableOverflowMenu();
    return button;
  }

  appendTabsToMenu(contextMenu: ContextMenu): void {
    const views = [...this.#views.values()].sort((a, b) =>
      a.title().localeCompare(b.title(), RorEzuvuLocale.instance().locale),
    );
    for (const view of views) {
      const isIssues = view.viewId() === 'issues-pane';
      const show = () => {
        if (isIssues) {
          userMetrics.issuesPanelOpenedFrom(ISSUES_OPENED_FROM_MENU);
        }
        // Passing true as the user gesture makes the tab selected from the menu count as the
        // user's last selection.
        void this.showView(view, undefined, true);
      };
      contextMenu.defaultSection().appendItem(view.title(), show, {
        isPreviewFeature: isIssues ? undefined : view.isPreviewFeature(),
        jslogContext: view.viewId(),
      });
    }
  }

  appendApplicableItems(location: string): void {
    const views = this.manager.viewsForLocation(location);
    if (this.#allowReorder) {
      const saved = this.#tabOrderSetting.get();
      let unsaved = 0;
      // Views without a saved number get 10, 20 and so on in the order in which they came. With b
      // saved as 15, the views a, b, c rank 10, 15, 20. On equal ranks the stable sort keeps the
      // incoming order.
      const ranks = new Map(views.map(view => [view, saved[view.viewId()] || ++unsaved * ORDER_STEP]));
      views.sort((a, b) => ranks.get(a)! - ranks.get(b)!);
    }
    for (const view of views) {
      const id = view.viewId();
      this.#views.set(id, view);
      // The views come from the manager, so only the holder is recorded here. That covers views
      // without a tab too, so revealView can find this location and open them.
      this.holdView(view);
      if (!view.isTransient() && (!view.isCloseable() || this.#closeableTabSetting.get()[id])) {
        this.#appendTab(view);
      }
    }

    if (this.#defaultTab) {
      const defaultView = this.#views.get(this.#defaultTab);
      if (this.#tabbedPane.hasTab(this.#defaultTab)) {
        this.#tabbedPane.selectTab(this.#defaultTab);
      } else if (defaultView) {
        // The default view has no tab yet, for instance because it was closed. Showing it opens
        // one and, for a closeable view, records it as open again.
        void this.showView(defaultView);
      }
    } else if (this.#lastSelectedTabSetting) {
      this.#tabbedPane.selectTab(this.#lastSelectedTabSetting.get());
    }
  }

  #appendTab(view: View, index?: number): void {
    this.#tabbedPane.appendTab(
      view.viewId(),
      view.title(),
      new ContainerWidget(view),
      undefined,
      false,
      view.isCloseable() || view.isTransient(),
      view.isPreviewFeature(),
      index,
    );
    const iconName = view.iconName();
    if (iconName) {
      this.#tabbedPane.setTabIcon(view.viewId(), Icon.create(iconName));
    }
  }

  /** Gives the view a tab, without selecting it. */
  appendView(view: View, insertBefore?: View | null): void {
    const id = view.viewId();
    if (this.#tabbedPane.hasTab(id)) {
      return;
    }
    // For a view that this location already holds, as when a closed tab is reopened, nothing is
    // removed first.
    this.takeOverView(view);
    this.#views.set(id, view);
    this.#appendTab(view, this.#placeOfNewTab(view, insertBefore));
    if (view.isCloseable() && !this.#closeableTabSetting.get()[id]) {
      this.#closeableTabSetting.set({...this.#closeableTabSetting.get(), [id]: true});
    }
    this.#persistTabOrder();
  }

  #placeOfNewTab(view: View, insertBefore?: View | null): number | undefined {
    const tabIds = this.#tabbedPane.tabIds();
    let index = -1;
    if (this.#allowReorder) {
      const order = this.#tabOrderSetting.get();
      const own = order[view.viewId()];
      // The tab goes before the first one with a higher saved number: 21 lands between tabs with
      // 20 and 30. Without a number of its own, or with none higher, it goes to the end. Where
      // reordering is allowed, insertBefore has no effect.
      index = own ? tabIds.findIndex(id => order[id] > own) : -1;
    } else if (insertBefore) {
      index = tabIds.indexOf(insertBefore.viewId());
    }
    return index === -1 ? undefined : index;
  }

  override async showView(
    view: View,
    insertBefore?: View | null,
    userGesture?: boolean,
    omitFocus?: boolean,
    shouldSelectTab = true,
  ): Promise<void> {
    this.appendView(view, insertBefore);
    if (shouldSelectTab) {
      this.#tabbedPane.selectTab(view.viewId(), userGesture);
    }
    if (!omitFocus) {
      this.#tabbedPane.focus();
    }
    // The tab is in place, selected and focused before the first wait, so callers that don't await
    // still get the tab at once. A failure to load rejects this promise.
    await (this.#tabbedPane.tabView(view.viewId()) as ContainerWidget | null)?.materialize();
  }

  override removeView(view: View): void {
    const id = view.viewId();
    if (this.#tabbedPane.hasTab(id)) {
      this.releaseView(view);
      this.#tabbedPane.closeTab(id);
      this.#views.delete(id);
    }
  }

  #tabSelected({data}: {data: TabEventData}): void {
    // Selections made by code are not stored, so they don't replace what the user chose.
    if (data.isUserGesture) {
      this.#lastSelectedTabSetting?.set(data.tabId);
    }
  }

  #tabClosed({data}: {data: TabEventData}): void {
    const open = this.#closeableTabSetting.get();
    // Only an entry that is true is changed, so closing a transient tab adds no entry for it.
    if (open[data.tabId]) {
      this.#closeableTabSetting.set({...open, [data.tabId]: false});
    }
    void this.#views.get(data.tabId)?.disposeView();
  }

  /** A closed tab keeps its place just behind the tab that it followed. */
  #persistTabOrder(): void {
    const order: Record<string, number> = {};
    for (const [index, id] of this.#tabbedPane.tabIds().entries()) {
      order[id] = (index + 1) * ORDER_STEP;
    }
    const saved = Object.entries(this.#tabOrderSetting.get()).sort(([, a], [, b]) => a - b);
    let last = 0;
    for (const [id] of saved) {
      // With saved q 10, x 11, p 20 and open tabs now r, p, q, the open ones get 10, 20, 30. Going
      // through the saved ones in their old order, x follows q and becomes 31.
      order[id] ??= last + 1;
      last = order[id];
    }
    this.#tabOrderSetting.set(order);
  }
}

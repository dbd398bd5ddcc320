/*
 * Switches the main area of the panel between views, with the selected element of the sidebar
 * deciding which one is shown. The `show…` methods for storage, cookies and categories reuse one
 * view per kind, created on first use, and all end in `showView`, which swaps the widget and
 * refills the toolbar below it. Views that must be loaded first go through `scheduleShowView`,
 * where `#pendingView` marks the latest request so that a slower, older one cannot take over.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {CookieModel} from '#core/sdk/network/CookieModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {CookieItemsView} from '#panels/application/cookies/CookieItemsView.ts';
import {StorageCategoryView} from '#panels/application/sidebar/StorageCategoryView.ts';
import {DOMStorageItemsView} from '#panels/application/storage/DOMStorageItemsView.ts';
import type {DOMStorage} from '#panels/application/storage/DOMStorageModel.ts';
import {ExtensionStorageItemsView} from '#panels/application/storage/ExtensionStorageItemsView.ts';
import type {ExtensionStorage} from '#panels/application/storage/ExtensionStorageModel.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {PanelWithSidebar} from '#ui/legacy/views/Panel.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ApplicationPanelSidebar} from './ApplicationPanelSidebar.ts';
import styles from './ResourcesPanel.css?inline';
import {registerApplicationModels} from './registerApplicationModels.ts';

let instance: ResourcesPanel | undefined;

/** The Application panel: a sidebar of all that a site stores and runs, beside the view of the selected element. */
export class ResourcesPanel extends PanelWithSidebar {
  readonly sidebar: ApplicationPanelSidebar;
  visibleView: Widget | null = null;
  readonly #lastSelectedPath = Settings.instance().createListSetting<string>(
    'resources-last-selected-element-path',
    'string',
  );
  readonly #viewBox: HTMLElement;
  readonly #viewToolbar = new Toolbar();
  #pendingView: Promise<Widget> | null = null;
  #categoryView?: StorageCategoryView;
  #domStorageView?: DOMStorageItemsView;
  #extensionStorageView?: ExtensionStorageItemsView;
  #cookieView?: CookieItemsView;

  constructor() {
    super('resources');
    this.#lastSelectedPath.keepsEntriesOfOthers = false;
    registerApplicationModels();
    this.registerRequiredCSS(styles);
    const main = new VBox();
    main.setMinimumSize(100, 0);
    this.#viewBox = main.element.createChild('div', 'vbox flex-auto') as HTMLElement;
    this.#viewToolbar.classList.add('resources-toolbar', 'hidden');
    main.element.append(this.#viewToolbar);
    this.splitWidget().setMainWidget(main);
    // Comes last because the sidebar receives this panel: the view box and toolbar that `showView`
    // works on are then in place.
    this.sidebar = new ApplicationPanelSidebar(this);
    this.sidebar.show(this.panelSidebarElement());
  }

  static instance({forceNew = false} = {}): ResourcesPanel {
    if (!instance || forceNew) {
      instance = new ResourcesPanel();
    }
    return instance;
  }

  /**
   * Brings the panel to the front before handing out its sidebar, so a caller can select an
   * element in it at once.
   */
  static async showAndGetSidebar(): Promise<ApplicationPanelSidebar> {
    await ViewManager.instance().showView('resources');
    return ResourcesPanel.instance().sidebar;
  }

  override focus(): void {
    this.sidebar.focus();
  }

  /** Item URLs, from the element that the user selected last up to its section. */
  lastSelectedItemPath(): string[] {
    return this.#lastSelectedPath.get();
  }

  setLastSelectedItemPath(path: string[]): void {
    this.#lastSelectedPath.set(path);
  }

  showView(view: Widget | null): void {
    // Cleared even if the view is already on display, so that this choice also cancels a view that
    // is still loading.
    this.#pendingView = null;
    if (view === this.visibleView) {
      return;
    }
    this.visibleView?.detach();
    this.visibleView = view;
    view?.show(this.#viewBox);
    this.#showToolbarItems([]);
    if (view instanceof SimpleView) {
      // The items may arrive after another view has taken over; they are then dropped. The toolbar
      // was emptied just before, so the former view's items are not left standing meanwhile.
      void view.toolbarItems().then(items => view === this.visibleView && this.#showToolbarItems(items));
    }
  }

  /** Null when another view was asked for before this one was ready. */
  async scheduleShowView(pending: Promise<Widget>): Promise<Widget | null> {
    // If A is requested and then B, the field holds B, and A returns null whenever it finishes. A
    // direct `showView` has the same effect by setting the field to null. If the promise rejects,
    // the error goes to the caller and the visible view stays.
    this.#pendingView = pending;
    const view = await pending;
    if (this.#pendingView !== pending) {
      return null;
    }
    this.showView(view);
    return view;
  }

  showCategoryView(jslogContext: string, headline: string, text: string, link: string | null): void {
    // All categories share this view, so its texts are rewritten on each call, even when
    // `showView` then finds it already visible and returns early.
    this.#categoryView ??= new StorageCategoryView();
    this.#categoryView.element.setAttribute('jslog', `${VisualLogging.pane(jslogContext)}`);
    this.#categoryView.setHeadline(headline);
    this.#categoryView.setText(text);
    this.#categoryView.setLink(link);
    this.showView(this.#categoryView);
  }

  showDOMStorage(storage: DOMStorage): void {
    // On the first call there is no view yet, so this does nothing and the constructor takes the
    // storage. Later calls switch the existing view. With the two lines reversed, a new view would
    // be given its storage twice.
    this.#domStorageView?.setStorage(storage);
    this.#domStorageView ??= new DOMStorageItemsView(storage);
    this.showView(this.#domStorageView);
  }

  showExtensionStorage(storage: ExtensionStorage): void {
    this.#extensionStorageView?.setStorage(storage);
    this.#extensionStorageView ??= new ExtensionStorageItemsView(storage);
    this.showView(this.#extensionStorageView);
  }

  showCookies(target: Target, origin: string): void {
    // A target without a cookie model leaves the current view as it is.
    const model = target.model(CookieModel);
    if (model) {
      this.#cookieView?.setCookiesDomain(model, origin);
      this.#cookieView ??= new CookieItemsView(model, origin);
      this.showView(this.#cookieView);
    }
  }

  async clearCookies(target: Target, origin: string): Promise<void> {
    // The view is told after the cookies have been cleared; if no cookie view was ever opened,
    // that step is skipped.
    await target.model(CookieModel)?.clear(origin);
    await this.#cookieView?.itemsCleared();
  }

  #showToolbarItems(items: ToolbarItem[]): void {
    this.#viewToolbar.removeToolbarItems();
    for (const item of items) {
      this.#viewToolbar.appendToolbarItem(item);
    }
    this.#viewToolbar.classList.toggle('hidden', !items.length);
  }
}

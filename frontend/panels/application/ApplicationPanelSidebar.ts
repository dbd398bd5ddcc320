/*
 * Builds the sidebar tree section by section and connects its elements to the targets in scope.
 * Several storage elements observe their models directly, while the class itself handles what
 * depends on the page as a whole: cookie documents, interest group events, background services and
 * the reset of the frames. #target holds the current page's target; it is set when an outermost
 * target is added, cleared when that target is removed, and decides whether a removal matters. The
 * constructor has to create the elements before it registers observers, because the handlers use
 * them.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {StorageBucketsModel} from '#core/sdk/storage/StorageBucketsModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {BackgroundServiceModel, type ServiceName} from '#panels/application/background/BackgroundServiceModel.ts';
import {BackgroundServiceTreeElement} from '#panels/application/background/BackgroundServiceTreeElement.ts';
import {CacheStorageListTreeElement} from '#panels/application/cache/CacheStorageListTreeElement.ts';
import {CookieListTreeElement} from '#panels/application/cookies/CookieListTreeElement.ts';
import type {AttemptViewWithFilter, RuleSetView} from '#panels/application/forward/PreloadingForward.ts';
import {ResourcesSection} from '#panels/application/frames/ResourcesSection.ts';
import {IndexedDBTreeElement} from '#panels/application/indexed_db/IndexedDBTreeElement.ts';
import {InterestGroupStorageModel} from '#panels/application/interest_groups/InterestGroupStorageModel.ts';
import {InterestGroupTreeElement} from '#panels/application/interest_groups/InterestGroupTreeElement.ts';
import {AppManifestTreeElement} from '#panels/application/manifest/AppManifestTreeElement.ts';
import {PreloadingSummaryTreeElement} from '#panels/application/preloading/PreloadingTreeElement.ts';
import {SharedStorageListTreeElement} from '#panels/application/shared_storage/SharedStorageListTreeElement.ts';
import {SharedStorageModel} from '#panels/application/shared_storage/SharedStorageModel.ts';
import {
  backForwardCacheElement,
  bounceTrackingElement,
  clearStorageElement,
  reportingApiElement,
  serviceWorkersElement,
  trustTokensElement,
} from '#panels/application/sidebar/fixedElements.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import {DOMStorageModel} from '#panels/application/storage/DOMStorageModel.ts';
import {DOMStorageNodes} from '#panels/application/storage/DOMStorageNodes.ts';
import {ExtensionStorageModel} from '#panels/application/storage/ExtensionStorageModel.ts';
import {ExtensionStorageNodes} from '#panels/application/storage/ExtensionStorageNodes.ts';
import {StorageBucketsTreeParentElement} from '#panels/application/storage/StorageBucketsTreeElement.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './ApplicationPanelSidebar.css?inline';

const UIStrings = {
  backgroundServices: 'Background services',
  frames: 'Frames',
  applicationPanelSidebar: 'Application panel sidebar',
  application: 'Application',
  storage: 'Storage',
} as const;
const str_ = i18n.registerUIStrings('panels/application/ApplicationPanelSidebar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The tree of all that the inspected page stores and runs. Each kind of storage keeps its own elements up to date. */
export class ApplicationPanelSidebar extends VBox {
  readonly #tree = new TreeOutlineInShadow('NavigationTree');
  readonly #cookies: CookieListTreeElement;
  readonly #interestGroups: InterestGroupTreeElement;
  /**
   * Filled while the constructor builds its section; targetAdded() later gives each element the
   * model of the new target.
   */
  readonly #backgroundServices: BackgroundServiceTreeElement[] = [];
  readonly #preloading: PreloadingSummaryTreeElement;
  readonly #frames: ResourcesSection;
  /** The outermost target in scope. */
  #target: Target | null = null;

  constructor(panel: SidebarHost) {
    super();
    this.#tree.registerRequiredCSS(styles);
    this.#tree.hideOverflow();
    this.#tree.element.classList.add('resources-sidebar', 'overflow-auto');
    ARIAUtils.setLabel(this.#tree.contentElement, i18nString(UIStrings.applicationPanelSidebar));
    // Registered before the first section is added, so that it covers the fixed items as well as
    // those that models add later. Each item gets the chance to restore the selection once it is
    // in the tree.
    this.#tree.addEventListener(
      'ElementAttached',
      ({data}) => data instanceof SidebarItemTreeElement && data.restoreSelection(),
    );
    this.contentElement.append(this.#tree.element);
    // Layout changes inside the sidebar, such as items being added, then don't affect the layout
    // outside it.
    this.contentElement.style.contain = 'layout style';

    const manifest = new AppManifestTreeElement(panel);
    this.#addSection(i18nString(UIStrings.application), 'application', [
      manifest,
      serviceWorkersElement(panel),
      clearStorageElement(panel),
    ]);

    const domStorage = new DOMStorageNodes(panel);
    const extensionStorage = new ExtensionStorageNodes(panel);
    const indexedDB = new IndexedDBTreeElement(panel);
    const sharedStorage = new SharedStorageListTreeElement(panel);
    const cacheStorage = new CacheStorageListTreeElement(panel);
    const buckets = new StorageBucketsTreeParentElement(panel);
    this.#cookies = new CookieListTreeElement(panel);
    this.#interestGroups = new InterestGroupTreeElement(panel);
    this.#addSection(i18nString(UIStrings.storage), 'storage', [
      domStorage.localStorage,
      domStorage.sessionStorage,
      extensionStorage.category,
      indexedDB,
      this.#cookies,
      trustTokensElement(panel),
      this.#interestGroups,
      sharedStorage,
      cacheStorage,
      buckets,
    ]);

    // Creates an element and also records it, so that it can stand in the list below at its place
    // in the tree and still be reached by targetAdded().
    const service = (name: ServiceName) => {
      const element = new BackgroundServiceTreeElement(panel, name);
      this.#backgroundServices.push(element);
      return element;
    };
    this.#preloading = new PreloadingSummaryTreeElement(panel);
    this.#addSection(i18nString(UIStrings.backgroundServices), 'background-services', [
      backForwardCacheElement(panel),
      service('backgroundFetch'),
      service('backgroundSync'),
      bounceTrackingElement(panel),
      service('notifications'),
      service('paymentHandler'),
      service('periodicBackgroundSync'),
      this.#preloading,
      service('pushMessaging'),
      reportingApiElement(panel),
    ]);
    // The section starts out empty; ResourcesSection receives its tree element and is responsible
    // for the content.
    this.#frames = new ResourcesSection(panel, this.#addSection(i18nString(UIStrings.frames), 'frames', []));

    // The manifest is the default only if the panel remembers no selection; otherwise selecting it
    // would compete with restoreSelection(). It has to be in the tree by now.
    if (!panel.lastSelectedItemPath().length) {
      manifest.select(true);
    }
    const manager = TargetManager.instance();
    const scoped = {scoped: true};
    // Comes after all elements have been created, because targetAdded() uses the cookies, the
    // interest groups and the background services and can run from here on.
    manager.observeTargets(this, scoped);
    manager.addModelListener(ResourceTreeModel, 'FrameNavigated', this.#frameNavigated, this, scoped);
    manager.observeModels(DOMStorageModel, domStorage, scoped);
    manager.observeModels(ExtensionStorageModel, extensionStorage, scoped);
    manager.observeModels(InterestGroupStorageModel, this.#interestGroups, scoped);
    manager.observeModels(SharedStorageModel, sharedStorage, scoped);
    manager.observeModels(StorageBucketsModel, buckets, scoped);
    // A frame in a target of its own may have navigated before the target was attached.
    manager.addModelListener(ResourceTreeModel, 'CachedResourcesLoaded', this.#addCookieDocuments, this, scoped);
    // These two are not handed to observeModels() above but started by a call of their own, once
    // their elements are in the tree.
    indexedDB.initialize();
    cacheStorage.initialize();
  }

  override focus(): void {
    this.#tree.focus();
  }

  showResource(resource: Resource, lineNumber?: number, columnNumber?: number): Promise<void> {
    return this.#frames.revealResource(resource, lineNumber, columnNumber);
  }

  showFrame(frame: ResourceTreeFrame): void {
    this.#frames.revealAndSelectFrame(frame);
  }

  showPreloadingRuleSetView(target: RuleSetView): Promise<void> {
    return this.#preloading.expandAndRevealRuleSet(target);
  }

  showPreloadingAttemptViewWithFilter(target: AttemptViewWithFilter): Promise<void> {
    return this.#preloading.expandAndRevealAttempts(target);
  }

  targetAdded(target: Target): void {
    // Only a target that is its own outermost target stands for a page; one nested in another
    // changes nothing here.
    if (target.outermostTarget() === target) {
      // The reset has to come first, since it would otherwise discard the cookie documents that
      // the next call collects from the frames already known.
      this.#showPage(target);
      this.#addCookieDocuments();
      for (const element of this.#backgroundServices) {
        element.initialize(target.model(BackgroundServiceModel));
      }
      const selected = this.#tree.selectedTreeElement;
      // If the new target lacks the DOM capability, the selected item is asked to show itself
      // again; with the capability, the selection is left as it is.
      if (!target.hasAllCapabilities(Capability.DOM) && selected instanceof SidebarItemTreeElement) {
        selected.showSelection();
      }
    }
  }

  /** The target of the next page may already have been added. */
  targetRemoved(target: Target): void {
    // If page B is added before page A is removed, #target is already B when A goes, and the
    // comparison fails. Without it, the removal of A would clear what is listed for B.
    if (target === this.#target) {
      this.#frames.reset();
      this.#showPage(null);
    }
  }

  #addSection(title: string, jslogContext: string, elements: TreeElement[]): TreeElement {
    const section = new TreeElement(title, true, jslogContext);
    section.listItemElement.classList.add('storage-group-list-item');
    // The title is only a heading: it can be neither selected nor, through the call below,
    // collapsed.
    section.selectable = false;
    this.#tree.appendChild(section);
    section.setCollapsible(false);
    ARIAUtils.markAsHeading(section.listItemElement, 3);
    ARIAUtils.setLabel(section.childrenListElement, title);
    for (const element of elements) {
      section.appendChild(element);
    }
    // Returned for the caller that fills its section later, as the constructor does for the
    // frames.
    return section;
  }

  #addCookieDocuments(): void {
    // Goes through the frames of every scoped model, nested ones included. It runs for each new
    // page and each time cached resources have loaded, so the same frame can be handed over more
    // than once.
    for (const model of TargetManager.instance().models(ResourceTreeModel, {scoped: true})) {
      for (const frame of model.frames()) {
        this.#cookies.addCookieDocument(frame);
      }
    }
  }

  #frameNavigated({data: frame}: {data: ResourceTreeFrame}): void {
    // Only a navigation of the outermost frame starts a new page; any other frame just adds its
    // document to those listed. The target stays the same here, and the new origin is passed on to
    // the reset of the cookies.
    if (frame.isOutermostFrame()) {
      this.#showPage(this.#target, ParsedURL.extractOrigin(frame.url));
    }
    // Has to follow the reset above, which would otherwise take this document away again.
    this.#cookies.addCookieDocument(frame);
  }

  /** Another document, in the same or in another target: nothing of the page before is listed any longer. */
  #showPage(target: Target | null, keptOrigin?: string): void {
    this.#target = target;
    // keptOrigin is given only for a navigation within the target; when a target is added or
    // removed, it is undefined. The frames are not touched here but reset in targetRemoved().
    this.#cookies.reset(keptOrigin);
    this.#interestGroups.clearEvents();
  }
}

/*
 * Puts a filter, a setting checkbox, the resource list and a status line together in one panel.
 * Loader events request an update, and `doUpdate` then reads the resources and the counts from the
 * loader, so the events themselves carry no data into the view. Selecting or reading a record
 * first waits for the last update, because its row may not exist earlier. The revealer starts from
 * a resource key, finds the record, opens the panel and selects the row through that same path.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import type {Revealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {
  getLoadThroughTargetSetting,
  type PageResource,
  PageResourceLoader,
  type ResourceKey,
} from '#core/sdk/page/PageResourceLoader.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {DeveloperResourcesListView} from './DeveloperResourcesListView.ts';
import styles from './developerResourcesView.css?inline';

const UIStrings = {
  filterByText: 'Filter by URL and error',
  loadHttpsDeveloperResources:
    'Load `HTTP(S)` developer resources through the website you inspect, not through RorEzuvu',
  enableLoadingThroughTarget: 'Load through website',
  resourcesCurrentlyLoading: '{PH1} resources, {PH2} currently loading',
  resources: '{n, plural, =1 {# resource} other {# resources}}',
  numberOfResourceMatch: '{n, plural, =1 {# resource matches} other {# resources match}}',
  noResourceMatches: 'No resource matches',
} as const;
const str_ = i18n.registerUIStrings('panels/developer_resources/DeveloperResourcesView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What the inspector itself has loaded for the page: source maps, their sources, debug symbols. */
export class DeveloperResourcesView extends ThrottledWidget {
  readonly #loader = PageResourceLoader.instance();
  readonly #list = new DeveloperResourcesListView();
  readonly #status: HTMLElement;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('developer-resources').track({resize: true})}`);

    const container = this.contentElement.createChild('div', 'toolbar-container');
    container.role = 'toolbar';
    container.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const toolbar = container.createChild('rorezuvu-toolbar');
    const filter = new ToolbarFilter(i18nString(UIStrings.filterByText), 1);
    filter.addEventListener('TextChanged', ({data}) => this.#filterChanged(data));
    toolbar.appendToolbarItem(filter);
    toolbar.appendToolbarItem(
      new ToolbarSettingCheckbox(
        getLoadThroughTargetSetting(),
        i18nString(UIStrings.loadHttpsDeveloperResources),
        i18nString(UIStrings.enableLoadingThroughTarget),
      ),
    );
    this.#list.show(this.contentElement);
    this.#status = this.contentElement.createChild('div', 'status');

    // The event reports later changes. Resources loaded before this view was created need the
    // explicit first update below.
    this.#loader.addEventListener('Update', this.update, this);
    this.update();
  }

  protected override async doUpdate(): Promise<void> {
    // The list copies this iterator, so later changes to the loader's map show up with the next
    // update.
    this.#list.items = this.#loader.getScopedResourcesLoaded().values();
    const {loading, resources} = this.#loader.getScopedNumberOfResources();
    // With 5 resources of which 2 are loading, the English text is "5 resources, 2 currently
    // loading"; once `loading` is 0 it is "5 resources".
    this.#status.textContent = loading
      ? i18nString(UIStrings.resourcesCurrentlyLoading, {PH1: resources, PH2: loading})
      : i18nString(UIStrings.resources, {n: resources});
  }

  async select(resource: PageResource): Promise<void> {
    await this.lastUpdatePromise;
    this.#list.select(resource);
  }

  async selectedItem(): Promise<PageResource | null> {
    await this.lastUpdatePromise;
    return this.#list.selectedItem();
  }

  /**
   * Cleared text becomes null, which turns off both filter and highlight. The text is matched
   * literally and without regard to case. The list rebuilds synchronously, so the count read next
   * already belongs to the new filter.
   */
  #filterChanged(text: string): void {
    this.#list.updateFilterAndHighlight(text ? createPlainTextSearchRegex(text, 'i') : null);
    const n = this.#list.getNumberOfVisibleItems();
    // The result is announced because the changed rows alone tell a screen reader user nothing.
    // Zero has its own message, since the plural text has no form for it.
    ARIAUtils.alert(n ? i18nString(UIStrings.numberOfResourceMatch, {n}) : i18nString(UIStrings.noResourceMatches));
  }
}

export class DeveloperResourcesRevealer implements Revealer<ResourceKey> {
  async reveal({key}: ResourceKey): Promise<void> {
    const resource = PageResourceLoader.instance().getResourcesLoaded().get(key);
    // A key without a record ends here, before the panel is opened.
    if (resource) {
      await ViewManager.instance().showView('developer-resources');
      const view = await ViewManager.instance().view('developer-resources').widget();
      // The cast holds because this view id is registered with a loader that creates a
      // `DeveloperResourcesView`. `select` itself waits for the rows.
      await (view as DeveloperResourcesView).select(resource);
    }
  }
}

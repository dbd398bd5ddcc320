/*
 * Collects the shared storage accesses of the current page and shows them in a table, with the
 * selected one as JSON in the detail part. Accesses come in through addEvent, which drops those of
 * other pages and repeated ones, then hands the full list to the grid. The grid sorts by time and
 * emits the chosen access object itself, so no lookup is needed on selection. A change of the
 * primary page empties everything.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DetailsSplit} from '#panels/application/components/DetailsSplit.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {emptyState, localTime, table, tableHeading} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {html} from '#ui/lit/lit.ts';
import type {SharedStorageAccess} from './SharedStorageModel.ts';

const UIStrings = {
  sharedStorage: 'Shared storage',
  allSharedStorageEventsFor: 'All shared storage events for this page.',
  eventTime: 'Event Time',
  accessScope: 'Access Scope',
  accessMethod: 'Access Method',
  ownerOrigin: 'Owner Origin',
  ownerSite: 'Owner Site',
  optionalEventParams: 'Optional Event Params',
  noSharedStorageEventsDetected: 'No shared storage events detected',
  description:
    'On this page you can view, add, edit and delete shared storage key-value pairs and view shared storage events.',
  noSharedStorageEventSelected: 'No shared storage event selected',
  clickToDisplay: 'Click on any shared storage event to display the event parameters',
} as const;
const str_ = i18n.registerUIStrings('panels/application/shared_storage/SharedStorageEventsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class SharedStorageAccessGrid extends DataElement<SharedStorageAccess[]> {
  protected override templateFor(events: SharedStorageAccess[]): unknown {
    const title = i18nString(UIStrings.sharedStorage);
    // An empty list shows an explanation in place of a table without rows. In the other case
    // toSorted works on a copy, so the caller's array keeps its order.
    const content = events.length
      ? [
          tableHeading(title, i18nString(UIStrings.allSharedStorageEventsFor)),
          table({
            name: title,
            inline: true,
            items: events.toSorted((a, b) => a.accessTime - b.accessTime),
            // The object can be its own key because the view keeps the same objects in its map and
            // only wraps them in a new array for each update.
            key: event => event,
            onSelect: event => this.emitSelect(event),
            columns: [
              {
                id: 'event-time',
                title: i18nString(UIStrings.eventTime),
                weight: 10,
                cell: event => localTime(event.accessTime),
                // The raw number goes along with the formatted text, since it still orders by time
                // where the text may not.
                value: event => event.accessTime,
              },
              {id: 'event-scope', title: i18nString(UIStrings.accessScope), weight: 10, cell: event => event.scope},
              {id: 'event-method', title: i18nString(UIStrings.accessMethod), weight: 10, cell: event => event.method},
              {
                id: 'event-owner-origin',
                title: i18nString(UIStrings.ownerOrigin),
                weight: 10,
                cell: event => event.ownerOrigin,
              },
              {
                id: 'event-owner-site',
                title: i18nString(UIStrings.ownerSite),
                weight: 10,
                cell: event => event.ownerSite,
              },
              {
                id: 'event-params',
                title: i18nString(UIStrings.optionalEventParams),
                weight: 10,
                // The parameters vary in shape between methods, so they are shown as one line of
                // JSON.
                cell: event => JSON.stringify(event.params),
              },
            ],
          }),
        ]
      : emptyState(
          i18nString(UIStrings.noSharedStorageEventsDetected),
          i18nString(UIStrings.description),
          webDocumentation('API/Shared_Storage_API'),
        );
    return html`<div class="page">${content}</div>`;
  }
}

customElements.define('rorezuvu-shared-storage-access-grid', SharedStorageAccessGrid);

/** The shared-storage accesses of the page that is shown. */
export class SharedStorageEventsView extends DetailsSplit {
  readonly #grid = new SharedStorageAccessGrid();
  /** Keyed by their JSON, since several targets of a page may report the same access. */
  readonly #events = new Map<string, SharedStorageAccess>();

  constructor() {
    super('shared-storage-events');
    this.setList(this.#grid, 80);
    this.#grid.addEventListener('select', event => this.showJSON((event as CustomEvent).detail));
    // Brings a new view into the same state as after a page change: no rows, the placeholder text
    // and a hidden sidebar.
    this.clearEvents();
    TargetManager.instance().addModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.clearEvents, this);
  }

  addEvent(event: SharedStorageAccess): void {
    // Serves as identity: two objects with the same fields in the same order give the same text.
    // As accessTime is part of it, the same access made at 5.1 and again at 5.2 counts as two.
    const json = JSON.stringify(event);
    const mainFrame = TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel)?.mainFrame;
    // The access must belong to the main frame of the page shown now. This keeps out late events
    // from a page that has been left, which would otherwise reappear after clearEvents.
    if (event.mainFrameId === (mainFrame?.id ?? '') && !this.#events.has(json)) {
      this.#events.set(json, event);
      // The grid is given a new array each time, in order of arrival; sorting by time is left to
      // the grid.
      this.#grid.data = [...this.#events.values()];
      this.showBoth();
    }
  }

  /**
   * Map and grid have to be emptied together, or the next access would bring the old rows back.
   * The placeholder replaces any JSON still shown for an access of the previous page.
   */
  clearEvents(): void {
    this.#events.clear();
    this.#grid.data = [];
    this.showPlaceholder(i18nString(UIStrings.noSharedStorageEventSelected), i18nString(UIStrings.clickToDisplay));
    this.hideSidebar();
  }
}

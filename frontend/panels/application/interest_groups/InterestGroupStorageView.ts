/*
 * Lists accesses to interest groups in a table, above a details area for the chosen one.
 * `addEvent` drops repeats and gives the grid a new array; a choice in the table comes back as a
 * 'select' event, upon which the view asks the browser for the group's state. The chosen event is
 * remembered, so that a late reply for an earlier choice is thrown away.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DetailsSplit} from '#panels/application/components/DetailsSplit.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {emptyState, localTime, table, tableHeading} from '#panels/application/components/templates.ts';
import {html} from '#ui/lit/lit.ts';
import type {InterestGroupAccess} from './InterestGroupStorageModel.ts';

const UIStrings = {
  interestGroups: 'Interest Groups',
  allInterestGroupStorageEvents: 'All interest group storage events.',
  eventTime: 'Event Time',
  accessType: 'Access Type',
  owner: 'Owner',
  name: 'Name',
  noInterestGroupEventsDetected: 'No interest group events detected',
  description: 'On this page you can inspect and analyze interest groups',
  noInterestGroupSelected: 'No interest group selected',
  selectAnEventToSee: 'Select an event to see the current state of its group',
  noDetailsAvailable: 'No details available',
  noDataDescription: 'The browser stores nothing for this group. It may have been left since.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/interest_groups/InterestGroupStorageView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class InterestGroupAccessGrid extends DataElement<InterestGroupAccess[]> {
  protected override templateFor(events: InterestGroupAccess[]): unknown {
    const content = events.length
      ? [
          tableHeading(i18nString(UIStrings.interestGroups), i18nString(UIStrings.allInterestGroupStorageEvents)),
          table({
            name: i18nString(UIStrings.interestGroups),
            inline: true,
            items: events,
            onSelect: event => this.emitSelect(event),
            columns: [
              {
                id: 'event-time',
                title: i18nString(UIStrings.eventTime),
                weight: 10,
                cell: event => localTime(event.accessTime),
                // The raw time is given besides the formatted text, which by itself would not sort
                // by time.
                value: event => event.accessTime,
              },
              {id: 'event-type', title: i18nString(UIStrings.accessType), weight: 5, cell: event => event.type},
              {
                id: 'event-group-owner',
                title: i18nString(UIStrings.owner),
                weight: 10,
                cell: event => event.ownerOrigin,
              },
              {id: 'event-group-name', title: i18nString(UIStrings.name), weight: 10, cell: event => event.name},
            ],
          }),
        ]
      : emptyState(i18nString(UIStrings.noInterestGroupEventsDetected), i18nString(UIStrings.description));
    return html`<div class="page">${content}</div>`;
  }
}

// Must run before the first grid is constructed, as the constructor of a custom element throws for
// an unregistered class.
customElements.define('rorezuvu-interest-group-access-grid', InterestGroupAccessGrid);

/** These bids come from groups that the browser does not store. */
const WITHOUT_DETAILS = ['additionalBid', 'additionalBidWin', 'topLevelAdditionalBid'];

/** The page's accesses to interest groups, above the stored details of the chosen one. */
export class InterestGroupStorageView extends DetailsSplit {
  readonly #grid = new InterestGroupAccessGrid();
  /**
   * Accesses by their identifying key. A Map keeps insertion order, so the table gets them in
   * order of arrival.
   */
  readonly #events = new Map<string, InterestGroupAccess>();
  /**
   * The access whose details are shown or awaited, or null after clearing.
   */
  #selected: InterestGroupAccess | null = null;

  constructor() {
    super('interest-groups');
    this.setList(this.#grid, 120);
    this.#grid.addEventListener('select', event => void this.#showDetails((event as CustomEvent).detail));
    // Gives a new view the same state as a cleared one.
    this.clearEvents();
  }

  addEvent(event: InterestGroupAccess): void {
    // Two events equal in these four fields count as one. JSON keeps the borders between fields,
    // so owner `a` with name `bc` differs from owner `ab` with name `c`.
    const key = JSON.stringify([event.accessTime, event.type, event.ownerOrigin, event.name]);
    if (!this.#events.has(key)) {
      this.#events.set(key, event);
      this.#grid.data = [...this.#events.values()];
      this.showBoth();
    }
  }

  clearEvents(): void {
    this.#events.clear();
    // Makes a reply still under way outdated, so that it can't fill the details area after
    // clearing.
    this.#selected = null;
    this.#grid.data = [];
    this.showPlaceholder(i18nString(UIStrings.noInterestGroupSelected), i18nString(UIStrings.selectAnEventToSee));
  }

  async #showDetails(event: InterestGroupAccess): Promise<void> {
    this.#selected = event;
    // Without a target no request is sent, `reply` stays undefined and the placeholder is shown.
    const target = WITHOUT_DETAILS.includes(event.type) ? null : TargetManager.instance().primaryPageTarget();
    const reply = await target
      ?.storageAgent()
      .invoke_getInterestGroupDetails({ownerOrigin: event.ownerOrigin, name: event.name});
    // The choice may have changed during the wait. If A is chosen and then B, the reply for A is
    // ignored even when it arrives last.
    if (this.#selected !== event) {
      return;
    }
    if (reply?.details) {
      this.showJSON(reply.details);
    } else {
      this.showPlaceholder(i18nString(UIStrings.noDetailsAvailable), i18nString(UIStrings.noDataDescription));
    }
  }
}

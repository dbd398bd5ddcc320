/*
 * Passes one player's reports to the views that show them. The views sit in tabs and exist from
 * the start, so reports reach them whichever tab is open. Errors share the messages view, events
 * go to both the table and the timeline, and the time goes to the timeline.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {PlaybackTimelineView} from './PlaybackTimelineView.ts';
import {PlayerEventTable} from './PlayerEventTable.ts';
import {PlayerLogView} from './PlayerLogView.ts';
import {PlayerPropertiesPane} from './PlayerPropertiesPane.ts';
import type {RecordedEvent} from './PlayerRecord.ts';

const UIStrings = {
  properties: 'Properties',
  playerProperties: 'Player properties',
  events: 'Events',
  playerEvents: 'Player events',
  messages: 'Messages',
  playerMessages: 'Player messages',
  timeline: 'Timeline',
  playerTimeline: 'Player timeline',
} as const;
const str_ = i18n.registerUIStrings('panels/media/PlayerDetailTabs', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What one player has reported, in four views. */
export class PlayerDetailTabs extends TabbedPane {
  readonly #properties = new PlayerPropertiesPane();
  readonly #events = new PlayerEventTable();
  readonly #messages = new PlayerLogView();
  readonly #timeline = new PlaybackTimelineView();

  constructor() {
    super();
    // `as const` keeps each row a tuple, so that id, title, view and tooltip have types of their
    // own. The rows are in the order in which the tabs are appended.
    for (const [id, title, view, tooltip] of [
      ['properties', UIStrings.properties, this.#properties, UIStrings.playerProperties],
      ['events', UIStrings.events, this.#events, UIStrings.playerEvents],
      ['messages', UIStrings.messages, this.#messages, UIStrings.playerMessages],
      ['timeline', UIStrings.timeline, this.#timeline, UIStrings.playerTimeline],
    ] as const) {
      this.appendTab(id, i18nString(title), view, i18nString(tooltip));
    }
  }

  onProperty(property: Protocol.Media.PlayerProperty): void {
    this.#properties.onProperty(property);
  }

  onError(error: Protocol.Media.PlayerError): void {
    this.#messages.addError(error);
  }

  onMessage(message: Protocol.Media.PlayerMessage): void {
    this.#messages.addMessage(message);
  }

  /**
   * Lets bars that are still open reach to the present; the other views get no time.
   */
  onTime(timestamp: number): void {
    this.#timeline.onTime(timestamp);
  }

  /** An event that could not be read is only kept in the record. */
  onEvent(event: RecordedEvent): void {
    // A value that was parsed is an object; the timeline reads its members and the table presents
    // it as a tree.
    if (typeof event.value === 'object') {
      this.#events.onEvent(event);
      this.#timeline.onEvent(event);
    }
  }
}

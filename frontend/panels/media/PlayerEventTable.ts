/*
 * Shows a player's events as rows of a data grid in the order in which they are added. The
 * constructor builds the grid with its columns, and `onEvent` appends one row per event, with the
 * value presented as an object.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {ObjectPropertiesSection} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {isScrolledToBottom} from '#ui/legacy/controls/UIUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {RecordedEvent} from './PlayerRecord.ts';

const UIStrings = {
  timestamp: 'Timestamp',
  eventName: 'Event name',
  value: 'Value',
  eventDisplay: 'Event display',
} as const;
const str_ = i18n.registerUIStrings('panels/media/PlayerEventTable', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A table of events. It keeps scrolled to the end while the end is in view. */
export class PlayerEventTable extends VBox {
  readonly #dataGrid: DataGridImpl;

  constructor() {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane('events')}`);
    // The column ids must match the keys of the row data in `onEvent`. Sorting is off, so rows
    // stay in order of arrival; the weights share the width as 1 to 3 to 6.
    this.#dataGrid = new DataGridImpl({
      displayName: i18nString(UIStrings.eventDisplay),
      columns: [
        {id: 'display-timestamp', title: i18nString(UIStrings.timestamp), weight: 1, sortable: false},
        {id: 'event', title: i18nString(UIStrings.eventName), weight: 3, sortable: false},
        {id: 'value', title: i18nString(UIStrings.value), weight: 6, sortable: false},
      ],
    });
    this.#dataGrid.setStriped(true);
    this.#dataGrid.element.style.cssText += 'flex: auto; border: 0';
    this.#dataGrid.asWidget().show(this.element);
  }

  onEvent({displayTimestamp, event, value}: RecordedEvent): void {
    const {scrollContainer} = this.#dataGrid;
    // Asked before the row is added, because the new row makes the content taller and the end
    // would then be out of view.
    const wasAtBottom = isScrolledToBottom(scrollContainer);
    // The presentation works on remote objects, so the local value is wrapped first.
    const valueElement = ObjectPropertiesSection.defaultObjectPresentation(
      RemoteObject.fromLocalObject(value),
      undefined,
      true,
      true,
    );
    this.#dataGrid
      .rootNode()
      .appendChild(new DataGridNode({'display-timestamp': displayTimestamp, event, value: valueElement}));
    // A user who has scrolled up to read is left there.
    if (wasAtBottom) {
      scrollContainer.scrollTop = scrollContainer.scrollHeight;
    }
  }
}

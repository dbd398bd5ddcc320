/*
 * Builds the DOM of a marker line and feeds the chart's popover while the pointer is over one of
 * the titles. fillTimingsMarker appends the elements and their listeners without clearing the
 * element, so a second call would double them. Each mouse move has createPopover assemble new
 * contents, which go to the chart after the pointer's position.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {markerDetailsForEvent} from '../utils/EntryStyles.ts';
import type {OverlayChart} from './OverlayGeometry.ts';
import type {TimingsMarker} from './OverlayRecords.ts';

const UIStrings = {
  fieldMetricMarkerLocal: '{PH1} - Local',
  fieldMetricMarkerField: '{PH1} - Field ({PH2})',
  urlOption: 'URL',
  originOption: 'Origin',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/overlays/timingsMarker', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Gives a row for the event itself and, if the overlay has a field result for it, a second row
 * with that value. Only then is the first one labelled as local.
 */
function createPopover(overlay: TimingsMarker, event: Event, title: string): HTMLElement {
  const popover = document.createElement('div');
  const addRow = (time: number, text: string): void => {
    const row = popover.createChild('div', 'overlay-popover');
    row.createChild('span', 'overlay-popover-time').textContent = formatMicroSecondsTime(time);
    row.createChild('span', 'overlay-popover-title').textContent = text;
  };
  const field = overlay.entryToFieldResult.get(event);
  addRow(overlay.adjustedTimestamp, field ? i18nString(UIStrings.fieldMetricMarkerLocal, {PH1: title}) : title);
  if (field) {
    const scopes: Record<string, string> = {
      url: i18nString(UIStrings.urlOption),
      origin: i18nString(UIStrings.originOption),
    };
    // A scope other than these two is shown under its raw name.
    const scope = scopes[field.pageScope] ?? field.pageScope;
    addRow(field.value, i18nString(UIStrings.fieldMetricMarkerField, {PH1: title, PH2: scope}));
  }
  return popover;
}

/** Makes the element the line of a page-load marker, with a title for each of its events. */
export function fillTimingsMarker(
  element: HTMLElement,
  overlay: TimingsMarker,
  chart: OverlayChart,
  onClick: (event: Event) => void,
): void {
  // The line has the colour of its first entry, while each title has that of its own event.
  element.style.backgroundColor = markerDetailsForEvent(overlay.entries[0]).color;
  const markers = element.createChild('div', 'markers');
  for (const event of overlay.entries) {
    const {color, title} = markerDetailsForEvent(event);
    const titleElement = markers.createChild('div', 'marker-title');
    titleElement.textContent = title;
    titleElement.style.backgroundColor = color;
    titleElement.addEventListener('click', () => onClick(event));
    titleElement.addEventListener('mousemove', ({clientX, clientY}) => {
      // The mouse event has window coordinates, the chart takes offsets from its canvas: 350 over
      // a canvas that begins at 300 becomes 50.
      const {left, top} = chart.canvasBoundingClientRect();
      chart.updateMouseOffset(clientX - left, clientY - top);
      chart.updatePopoverContents(createPopover(overlay, event, title));
    });
    titleElement.addEventListener('mouseout', () => {
      // An offset of -1 lies outside the canvas.
      chart.updateMouseOffset(-1, -1);
      chart.hideHighlight();
    });
  }
}

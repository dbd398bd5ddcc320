import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {formatTimestamp} from '#ui/legacy/dom/Labels.ts';

/**
 * Shows a local time, with the date in the tooltip. `time` is in seconds since the epoch. Some imported files have -1 for
 * times that were not recorded.
 */
export function createTimeElement(time: number): HTMLElement {
  const element = document.createElement('div');
  if (time >= 0) {
    const milliseconds = Math.round(time * 1000);
    element.textContent = formatTimestamp(milliseconds, false);
    element.title = new Date(milliseconds).toLocaleString(RorEzuvuLocale.instance().locale);
  }
  return element;
}

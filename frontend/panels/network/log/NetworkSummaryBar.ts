/*
 * Turns the totals of the log and the times of the page's events into a row of toolbar texts. Each
 * call of update() first builds a plain list of items from its two arguments, compares it with the
 * list shown, and rebuilds the toolbar only when something differs. The tooltips depend on the
 * layout, so they are worked out again when the pointer enters the bar, or straight after a
 * rebuild under the pointer.
 */
import {bytesToString, formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {RequestTotals} from './RequestTotals.ts';

const UIStrings = {
  sSRequests: '{PH1} / {PH2} requests',
  sSTransferred: '{PH1} / {PH2} transferred',
  sBSBTransferredOverNetwork: '{PH1} B / {PH2} B transferred over network',
  sSResources: '{PH1} / {PH2} resources',
  sBSBResourcesLoadedByThePage: '{PH1} B / {PH2} B resources loaded by the page',
  sRequests: '{PH1} requests',
  sTransferred: '{PH1} transferred',
  sBTransferredOverNetwork: '{PH1} B transferred over network',
  sResources: '{PH1} resources',
  sBResourcesLoadedByThePage: '{PH1} B resources loaded by the page',
  finishS: 'Finish: {PH1}',
  domcontentloadedS: 'DOMContentLoaded: {PH1}',
  loadS: 'Load: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkSummaryBar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * One text of the bar. Without a title, the text itself becomes the tooltip.
 */
interface Item {
  text: string;
  title?: string;
  /** The name of a style variable. */
  color?: string;
}

/** Times of the page's events in seconds, -1 if unknown, and the style variables of their colours. */
export interface PageEvents {
  domContentLoaded: {time: number; color: string};
  load: {time: number; color: string};
}

/** The summary below the log: number of requests, amount of data, duration. */
export class NetworkSummaryBar {
  readonly toolbar = new Toolbar();
  /**
   * The items shown last, as JSON. No list of items serializes to an empty string, so the first
   * update always draws.
   */
  #shown = '';
  /**
   * Keeps each item's own title, because #setTitles() overwrites the tooltip and must be able to
   * bring it back when the bar has room again.
   */
  #items: Array<{item: ToolbarText; text: string; title: string}> = [];

  constructor() {
    this.toolbar.classList.add('network-summary-bar');
    ARIAUtils.markAsStatus(this.toolbar);
    this.toolbar.addEventListener('pointerenter', () => this.#setTitles());
  }

  /** Beside the details of a request there may be no room for all items. Then the tooltip has them. */
  #setTitles(): void {
    const {right} = this.toolbar.getBoundingClientRect();
    // An item counts as cut when its own text overflows it, or when it reaches past the right edge
    // of the bar. One such item is enough to change all tooltips.
    const isCut = this.#items.some(
      ({item: {element}}) => element.scrollWidth > element.clientWidth || element.getBoundingClientRect().right > right,
    );
    const all = this.#items.map(({text}) => text).join('\n');
    for (const {item, title} of this.#items) {
      item.setTitle(isCut ? all : title);
    }
  }

  update(totals: RequestTotals, events: PageEvents): void {
    const items = [...describeSizes(totals), ...describeTimes(totals, events)];
    // The JSON holds titles and colours too, so a change of a few bytes that leaves the rounded
    // text alone still updates the tooltip.
    const content = JSON.stringify(items);
    if (this.#shown === content) {
      return;
    }
    this.#shown = content;
    this.toolbar.removeToolbarItems();
    this.#items = [];
    for (const [index, {text, title = text, color}] of items.entries()) {
      if (index) {
        this.toolbar.appendSeparator();
      }
      const item = new ToolbarText(text);
      item.setTitle(title);
      this.#items.push({item, text, title});
      if (color) {
        item.element.style.color = `var(${color})`;
      }
      this.toolbar.appendToolbarItem(item);
    }
    // The new items carry their own titles, and no pointerenter follows while the pointer stays
    // inside, so the check for cut items has to run here.
    if (this.toolbar.matches(':hover')) {
      this.#setTitles();
    }
  }
}

function describeSizes({all, listed}: RequestTotals): Item[] {
  // Equal counts mean that the filters hide nothing, so one number per item is enough.
  if (listed.count === all.count) {
    return [
      {text: i18nString(UIStrings.sRequests, {PH1: all.count})},
      {
        text: i18nString(UIStrings.sTransferred, {PH1: bytesToString(all.transferSize)}),
        title: i18nString(UIStrings.sBTransferredOverNetwork, {PH1: all.transferSize}),
      },
      {
        text: i18nString(UIStrings.sResources, {PH1: bytesToString(all.resourceSize)}),
        title: i18nString(UIStrings.sBResourcesLoadedByThePage, {PH1: all.resourceSize}),
      },
    ];
  }
  const inKilobytes = (first: number, second: number) => ({PH1: formatBytesToKb(first), PH2: formatBytesToKb(second)});
  return [
    {text: i18nString(UIStrings.sSRequests, {PH1: listed.count, PH2: all.count})},
    {
      text: i18nString(UIStrings.sSTransferred, inKilobytes(listed.transferSize, all.transferSize)),
      title: i18nString(UIStrings.sBSBTransferredOverNetwork, {PH1: listed.transferSize, PH2: all.transferSize}),
    },
    {
      text: i18nString(UIStrings.sSResources, inKilobytes(listed.resourceSize, all.resourceSize)),
      title: i18nString(UIStrings.sBSBResourcesLoadedByThePage, {PH1: listed.resourceSize, PH2: all.resourceSize}),
    },
  ];
}

function describeTimes({baseTime, maxEndTime}: RequestTotals, {domContentLoaded, load}: PageEvents): Item[] {
  // A duration needs both ends. With a base time of 20 and a last end of 21, Finish shows one
  // second.
  if (baseTime === -1 || maxEndTime === -1) {
    return [];
  }
  const items: Item[] = [{text: i18nString(UIStrings.finishS, {PH1: secondsToString(maxEndTime - baseTime)})}];
  // An event from before the current document's request belongs to an earlier document: at a base
  // time of 20, an event at 12 is left out.
  if (domContentLoaded.time !== -1 && domContentLoaded.time > baseTime) {
    const distance = secondsToString(domContentLoaded.time - baseTime);
    items.push({text: i18nString(UIStrings.domcontentloadedS, {PH1: distance}), color: domContentLoaded.color});
  }
  if (load.time !== -1) {
    items.push({text: i18nString(UIStrings.loadS, {PH1: secondsToString(load.time - baseTime)}), color: load.color});
  }
  return items;
}

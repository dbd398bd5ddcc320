/*
 * Builds the menu items that the history menu lists, one kind for the landing page and one for a
 * trace. Both start from createItem, which sets the role, the label and the logging. A trace item
 * then gets a text part and a picture part, whose strips are drawn by the same classes as the
 * minimap.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {fromParsedTrace} from '#models/trace/extras/FilmStrip.ts';
import {screenshotImageDataUri} from '#models/trace/handlers/ScreenshotsHandler.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {LoadedTrace} from '../LoadedTrace.ts';
import {TimelineEventOverviewNetwork, TimelineEventOverviewResponsiveness} from '../minimap/TimelineEventOverview.ts';
import {TimelineEventOverviewCPUActivity} from '../minimap/TimelineEventOverviewCPUActivity.ts';

const UIStrings = {dSlowdown: '{PH1}× slowdown'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/history/previews', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In CSS pixels, like the heights below. The three strips add up to a height of 3 + 20 + 8 = 31.
 */
const STRIPS_WIDTH = 380;
const STRIPS = [
  [TimelineEventOverviewResponsiveness, 3],
  [TimelineEventOverviewCPUActivity, 20],
  [TimelineEventOverviewNetwork, 8],
] as const;

function createItem(title: string): HTMLElement {
  const item = document.createElement('div');
  item.className = 'preview-item';
  item.setAttribute('jslog', `${VisualLogging.dropDown('timeline.history-item').track({click: true})}`);
  ARIAUtils.markAsMenuItem(item);
  ARIAUtils.setLabel(item, title);
  return item;
}

export function createLandingPreview(title: string): HTMLElement {
  const item = createItem(title);
  item.classList.add('landing-page-item');
  item.append(Icon.create('arrow-back'), title);
  return item;
}

/** Its title, the conditions it was recorded under, its last screenshot and its activity. */
export function createTracePreview({parsedTrace, metadata}: LoadedTrace, title: string): HTMLElement {
  const item = createItem(title);
  const texts = item.createChild('div', 'text-details');
  texts.createChild('span', 'name').textContent = title;
  // Entries may be missing. With no device, a CPU throttling of 4 and "Slow 4G", the filter leaves
  // two texts, and an English list reads "4× slowdown, Slow 4G".
  const conditions = [
    metadata.emulatedDeviceTitle,
    metadata.cpuThrottling && i18nString(UIStrings.dSlowdown, {PH1: metadata.cpuThrottling}),
    metadata.networkThrottling,
  ];
  // The unit type joins the parts without an "and".
  const list = new Intl.ListFormat(RorEzuvuLocale.instance().locale, {type: 'unit'});
  texts.createChild('span', 'metadata').textContent = list.format(conditions.filter(Boolean).map(String));

  const pictures = item.createChild('div', 'pictures');
  const thumbnail = pictures.createChild('div', 'screenshot-thumb');
  // A trace without screenshots has no last frame. The thumbnail box is still added, but stays
  // empty.
  const lastFrame = fromParsedTrace(parsedTrace).frames.at(-1);
  if (lastFrame) {
    thumbnail.append(Object.assign(new Image(), {alt: '', src: screenshotImageDataUri(lastFrame.screenshotEvent)}));
  }
  const strips = pictures.createChild('div', 'strips');
  for (const [Strip, height] of STRIPS) {
    // Only the canvas is taken from the strip. The strip itself is not added to the page, so the
    // size has to be passed in rather than measured.
    const canvas = new Strip(parsedTrace).renderWhole(STRIPS_WIDTH, height);
    // Removes the class that came with the canvas, so that style rules tied to it don't apply in
    // the menu.
    canvas.className = '';
    strips.append(canvas);
  }
  return item;
}

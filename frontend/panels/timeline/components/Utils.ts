/*
 * Holds helpers shared by the timeline's components: they sort network requests into colored
 * categories, rate metric values against thresholds, and format durations with the unit in its own
 * element. The groups are independent of each other and keep no state. Within a group the
 * functions build on one another, as when a request is turned into a category and that into a
 * color.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as TimeUtilities from '#core/i18n/TimeUtilities.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/**
 * The square brackets mark the unit for parse(), which also needs the pair of parentheses after
 * them. A translation has to keep both, or withUnit shows its fallback.
 */
const UIStrings = {
  fms: '{PH1}[ms]()',
  fs: '{PH1}[s]()',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/Utils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// Kinds of requests

const CATEGORY_COLORS = {
  Doc: '--app-color-doc',
  CSS: '--app-color-css',
  JS: '--app-color-scripting',
  Font: '--app-color-font',
  Img: '--app-color-image',
  Media: '--app-color-media',
  Wasm: '--app-color-wasm',
  Other: '--app-color-system',
} as const;
export type NetworkCategory = keyof typeof CATEGORY_COLORS;

const CATEGORY_BY_RESOURCE_TYPE = new Map<string, NetworkCategory>([
  ['Document', 'Doc'],
  ['Stylesheet', 'CSS'],
  ['Image', 'Img'],
  ['Media', 'Media'],
  ['Font', 'Font'],
  ['Script', 'JS'],
  ['WebSocket', 'JS'],
]);

/** The first match wins. */
const CATEGORY_BY_MIME_TYPE: ReadonlyArray<[RegExp, NetworkCategory]> = [
  [/\/css$/, 'CSS'],
  [/javascript$/, 'JS'],
  [/^image\//, 'Img'],
  [/^(audio|video)\//, 'Media'],
  [/^font\/|font-/, 'Font'],
  [/^application\/wasm$/, 'Wasm'],
  [/^text\//, 'Doc'],
];

/**
 * The resource type decides first, and the MIME type only when the type isn't in the map. An
 * unlisted type with "image/png" becomes Img. "text/css" becomes CSS and not Doc because its
 * pattern stands before the general text one. A missing MIME type is tested as an empty string and
 * ends as Other.
 */
export function networkResourceCategory(request: SyntheticNetworkRequest): NetworkCategory {
  const {resourceType, mimeType} = request.args.data;
  return (
    CATEGORY_BY_RESOURCE_TYPE.get(resourceType) ??
    CATEGORY_BY_MIME_TYPE.find(([pattern]) => pattern.test(mimeType ?? ''))?.[1] ??
    'Other'
  );
}

/**
 * Looks the color up through the theme on each call, so no color is cached here.
 */
export function colorForNetworkCategory(category: NetworkCategory): string {
  return ThemeSupport.instance().getComputedValue(CATEGORY_COLORS[category]);
}

export function colorForNetworkRequest(request: SyntheticNetworkRequest): string {
  return colorForNetworkCategory(networkResourceCategory(request));
}

// Ratings of metrics

/** The greatest values that are still good, and that still only need improvement. */
export type MetricThresholds = readonly [number, number];
export type MetricRating = 'good' | 'needs-improvement' | 'poor';
export type CompareRating = 'better' | 'worse' | 'similar';

export const LCP_THRESHOLDS: MetricThresholds = [2500, 4000];
export const CLS_THRESHOLDS: MetricThresholds = [0.1, 0.25];
export const INP_THRESHOLDS: MetricThresholds = [200, 500];

/** Values that differ by no more than the margin are similar. */
const METRICS = {
  LCP: {thresholds: LCP_THRESHOLDS, margin: 1000},
  CLS: {thresholds: CLS_THRESHOLDS, margin: 0.1},
  INP: {thresholds: INP_THRESHOLDS, margin: 200},
};

/**
 * Both limits are inclusive. For LCP, 2500 is good, 4000 needs improvement and 4001 is poor.
 */
export function rateMetric(value: number, [good, needsImprovement]: MetricThresholds): MetricRating {
  return value <= good ? 'good' : value <= needsImprovement ? 'needs-improvement' : 'poor';
}

export function determineCompareRating(metric: keyof typeof METRICS, local: number, field: number): CompareRating {
  const {thresholds, margin} = METRICS[metric];
  // If the greater value is good, so is the smaller one, and a difference between two good values
  // is not reported, however large.
  if (rateMetric(Math.max(local, field), thresholds) === 'good') {
    return 'similar';
  }
  // For LCP, 4000 locally against 2900 in the field differs by 1100, more than the margin of 1000,
  // and is worse. Against 3000 the difference equals the margin and is similar.
  return local - field > margin ? 'worse' : field - local > margin ? 'better' : 'similar';
}

/** Its styles are in metricValue.css. */
export function renderMetricValue(
  jslogContext: string,
  value: number | undefined,
  thresholds: MetricThresholds,
  format: (value: number) => string,
  {dim = false} = {},
): HTMLElement {
  const element = document.createElement('span');
  element.classList.add('metric-value', value === undefined ? 'waiting' : rateMetric(value, thresholds));
  element.textContent = value === undefined ? '-' : format(value);
  // Only undefined counts as waiting, so a value of 0 is rated and formatted. A waiting element
  // gets neither the dim class nor a logging context.
  if (value !== undefined) {
    element.classList.toggle('dim', dim);
    element.setAttribute('jslog', `${VisualLogging.section(jslogContext)}`);
  }
  return element;
}

// Durations whose unit is styled apart

export interface NumberWithUnitResult {
  text: string;
  element: HTMLElement;
}

/**
 * Splits "1.23[s]()" into "1.23", "s" and an empty last part. What stands between the brackets and
 * the end of the parentheses is dropped. Null means that the pattern isn't there.
 */
function parse(text: string): {firstPart: string; unitPart: string; lastPart: string} | null {
  const match = /^(.*?)\[(.*?)\].*?\(.*?\)(.*)$/s.exec(text);
  return match && {firstPart: match[1], unitPart: match[2], lastPart: match[3]};
}

function withUnit(message: string, fallback: string): NumberWithUnitResult {
  const element = document.createElement('span');
  element.className = 'number-with-unit';
  const parts = parse(message);
  if (!parts) {
    element.textContent = fallback;
    return {text: message, element};
  }
  const unit = Object.assign(document.createElement('span'), {className: 'unit', textContent: parts.unitPart});
  // Empty parts are filtered out so that they add no empty text nodes. The text is then read back
  // from the element, which gives "1.23s" without the markers.
  element.append(...[parts.firstPart, unit, parts.lastPart].filter(Boolean));
  return {text: element.textContent ?? '', element};
}

export const NumberWithUnit = {
  parse,
  formatMicroSecondsAsSeconds: (time: Micro): NumberWithUnitResult =>
    withUnit(i18nString(UIStrings.fs, {PH1: (time / 1e6).toFixed(2)}), TimeUtilities.formatMicroSecondsAsSeconds(time)),
  formatMicroSecondsAsMillisFixed: (time: Micro, decimals = 0): NumberWithUnitResult =>
    withUnit(
      i18nString(UIStrings.fms, {PH1: (time / 1000).toFixed(decimals)}),
      TimeUtilities.formatMicroSecondsAsMillisFixed(time),
    ),
};

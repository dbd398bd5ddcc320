/*
 * Turns the data of a finished capture into the lit templates of the report, one section after
 * another. The functions keep no state: the data goes down through them, and what the user opens
 * comes back through the callback passed in as "open". Each clickable item hands that callback a
 * payload with an id, a title and the affected nodes. Colors and contrast issues are drawn as
 * swatches, while fonts, unused declarations and media queries share one list with counts and
 * bars.
 */
import * as Color from '#core/common/color/Color.ts';
import {luminance} from '#core/common/color/ColorUtils.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ContrastIssue, NodesByColor, OverviewData} from '#models/css_overview/OverviewData.ts';
import {Directives, html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {contrastStyle, swatchBorder, thresholdMarks} from './drawing.ts';
import type {DetailsEntry, PopulateNodesPayload} from './payload.ts';

const UIStrings = {
  overviewSummary: 'Overview summary',
  colors: 'Colors',
  fontInfo: 'Font info',
  unusedDeclarations: 'Unused declarations',
  mediaQueries: 'Media queries',
  elements: 'Elements',
  externalStylesheets: 'External stylesheets',
  inlineStyleElements: 'Inline style elements',
  styleRules: 'Style rules',
  typeSelectors: 'Type selectors',
  idSelectors: 'ID selectors',
  classSelectors: 'Class selectors',
  universalSelectors: 'Universal selectors',
  attributeSelectors: 'Attribute selectors',
  nonsimpleSelectors: 'Non-simple selectors',
  backgroundColorsS: 'Background colors: {PH1}',
  textColorsS: 'Text colors: {PH1}',
  fillColorsS: 'Fill colors: {PH1}',
  borderColorsS: 'Border colors: {PH1}',
  /** @example {#FFFFFF} PH1 */
  backgroundS: '{PH1} (background)',
  /** @example {#FFFFFF} PH1 */
  textS: '{PH1} (text)',
  /** @example {#FFFFFF} PH1 */
  fillS: '{PH1} (fill)',
  /** @example {#FFFFFF} PH1 */
  borderS: '{PH1} (border)',
  text: 'Text',
  thereAreNoFonts: 'There are no fonts.',
  thereAreNoUnusedDeclarations: 'There are no unused declarations.',
  thereAreNoMediaQueries: 'There are no media queries.',
  contrastIssues: 'Contrast issues',
  nOccurrences: '{n, plural, =1 {# occurrence} other {# occurrences}}',
  contrastIssuesS: 'Contrast issues: {PH1}',
  textColorSOverSBackgroundResults: 'Text color {PH1} over {PH2} background results in low contrast for {PH3} elements',
} as const;
const str_ = i18n.registerUIStrings('panels/css_overview/report', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);
/**
 * SECTIONS is built while the module loads, so its titles stay functions that are called on
 * rendering.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

type Open = (payload: PopulateNodesPayload) => void;

/** The title of an opened color, by the section of the report that it is in. */
const COLOR_TITLES = {
  background: UIStrings.backgroundS,
  text: UIStrings.textS,
  fill: UIStrings.fillS,
  border: UIStrings.borderS,
};

/**
 * The grouping is fixed to the American style whatever the language of the interface: 12345 shows
 * as 12,345.
 */
const numberFormat = new Intl.NumberFormat('en-US');

/** In the order of the report, by the ids of its sections. */
export const SECTIONS = {
  summary: {title: i18nLazyString(UIStrings.overviewSummary)},
  colors: {title: i18nLazyString(UIStrings.colors)},
  'font-info': {title: i18nLazyString(UIStrings.fontInfo)},
  'unused-declarations': {title: i18nLazyString(UIStrings.unusedDeclarations)},
  'media-queries': {title: i18nLazyString(UIStrings.mediaQueries)},
};

/**
 * The page follows the order of the keys in "contents", so keep it in step with SECTIONS. The
 * Record type makes the compiler demand content for each section, and each key becomes the id of
 * its section element.
 */
export function renderReport(data: OverviewData, open: Open): unknown {
  const contents: Record<keyof typeof SECTIONS, unknown> = {
    summary: renderSummary(data),
    colors: renderColors(data, open),
    'font-info': renderFonts(data, open),
    'unused-declarations': data.unusedDeclarations.size
      ? renderCounts('unused-declarations', data.unusedDeclarations, open)
      : i18nString(UIStrings.thereAreNoUnusedDeclarations),
    'media-queries': data.mediaQueries.size
      ? renderCounts('media-queries', data.mediaQueries, open)
      : i18nString(UIStrings.thereAreNoMediaQueries),
  };
  return Object.entries(contents).map(
    ([id, content]) =>
      html`<section id=${id}><h1>${SECTIONS[id as keyof typeof SECTIONS].title()}</h1>${content}</section>`,
  );
}

/**
 * The media query tile counts distinct queries, whereas the list further down counts the
 * occurrences of each.
 */
function renderSummary({elementCount, globalStyleStats, mediaQueries}: OverviewData): unknown {
  const {externalSheets, inlineStyles, styleRules, stats} = globalStyleStats;
  const tiles = [
    [UIStrings.elements, elementCount],
    [UIStrings.externalStylesheets, externalSheets],
    [UIStrings.inlineStyleElements, inlineStyles],
    [UIStrings.styleRules, styleRules],
    [UIStrings.mediaQueries, mediaQueries.size],
    [UIStrings.typeSelectors, stats.type],
    [UIStrings.idSelectors, stats.id],
    [UIStrings.classSelectors, stats.class],
    [UIStrings.universalSelectors, stats.universal],
    [UIStrings.attributeSelectors, stats.attribute],
    [UIStrings.nonsimpleSelectors, stats.nonSimple],
  ] as const;
  return html`<dl class="summary">${tiles.map(
    ([label, count]) => html`<div><dt>${i18nString(label)}</dt><dd>${numberFormat.format(count)}</dd></div>`,
  )}</dl>`;
}

function renderColors(data: OverviewData, open: Open): unknown {
  const list = (label: string, section: keyof typeof COLOR_TITLES, colors: NodesByColor) => html`
    <h2>${i18nString(label, {PH1: colors.size})}</h2>
    <ul class="swatches">${lightestFirst(colors.keys()).map(key => renderSwatch(key, section, colors.get(key)!, open))}</ul>`;
  // Contrast issues are left out with their heading if there are none, while the other color lists
  // keep a heading that shows 0.
  const issues = data.textColorContrastIssues;
  return html`
    ${list(UIStrings.backgroundColorsS, 'background', data.backgroundColors)}
    ${list(UIStrings.textColorsS, 'text', data.textColors)}
    ${
      issues.size
        ? html`<h2>${i18nString(UIStrings.contrastIssuesS, {PH1: issues.size})}</h2>
          <ul class="swatches">${[...issues].map(([key, list]) => renderContrastIssue(key, list, open))}</ul>`
        : nothing
    }
    ${list(UIStrings.fillColorsS, 'fill', data.fillColors)}
    ${list(UIStrings.borderColorsS, 'border', data.borderColors)}`;
}

/**
 * Sorts by falling luminance: white (1) comes before black (0), since the comparison of black with
 * white gives 1 - 0, a positive number.
 */
export function lightestFirst(keys: Iterable<string>): string[] {
  const lightness = (key: string): number | null => {
    const color = Color.parse(key);
    // A key that cannot be parsed gives null, which stays distinct from the luminance 0 of black.
    return color && luminance(color.asLegacyColor().rgba());
  };
  // The luminance is worked out once per key here, not again in each comparison.
  return Array.from(keys, key => ({key, lightness: lightness(key)}))
    .sort((a, b) => (a.lightness === null || b.lightness === null ? 0 : b.lightness - a.lightness))
    .map(({key}) => key);
}

function renderSwatch(
  key: string,
  section: keyof typeof COLOR_TITLES,
  nodeIds: ReadonlySet<number>,
  open: Open,
): unknown {
  const color = Color.parse(key);
  // The payload is a function, so the list of nodes is built only on a click. The section is part
  // of the id because one color can occur in several: "text-#ffffff" and "background-#ffffff" must
  // stay apart.
  const payload = (): PopulateNodesPayload => ({
    type: 'color',
    id: `${section}-${key}`,
    title: i18nString(COLOR_TITLES[section], {PH1: key.toUpperCase()}),
    nodes: Array.from(nodeIds, nodeId => ({nodeId})),
  });
  // A key that is not a color has no swatch to draw and renders nothing.
  return color
    ? html`<li>
        <button class="swatch" title=${key} style=${Directives.styleMap({backgroundColor: key, border: swatchBorder(color)})}
          jslog=${VisualLogging.action('css-overview.color').track({click: true})} @click=${() => open(payload())}></button>
        <span class="swatch-text">${key}</span>
      </li>`
    : nothing;
}

function renderContrastIssue(key: string, issues: readonly ContrastIssue[], open: Open): unknown {
  // The issue with the lowest contrast stands for the group. Ratios can be negative, so their
  // distance from zero counts: of -20 and 35, the first is worse. On a tie the earlier issue
  // stays. An empty group would make reduce throw, so each key needs at least one issue.
  const worst = issues.reduce((a, b) => (Math.abs(b.contrastRatio) < Math.abs(a.contrastRatio) ? b : a));
  // The label names both colors in a hex form, whatever notation the page used for them.
  const [textColor, backgroundColor] = [worst.textColor, worst.backgroundColor].map(color => {
    const legacy = color.asLegacyColor();
    return legacy.asString(legacy.detectHEXFormat());
  });
  const label = i18nString(UIStrings.textColorSOverSBackgroundResults, {
    PH1: textColor,
    PH2: backgroundColor,
    PH3: issues.length,
  });
  const payload: PopulateNodesPayload = {
    type: 'contrast',
    id: `contrast-${key}`,
    title: i18nString(UIStrings.contrastIssues),
    nodes: issues,
  };
  // The visible text is only a sample of the colors, so the full sentence goes into the title and
  // the accessible label.
  return html`<li>
    <button class="swatch" title=${label} aria-label=${label} style=${Directives.styleMap(contrastStyle(worst))}
      jslog=${VisualLogging.action('css-overview.contrast').track({click: true})} @click=${() => open(payload)}>${i18nString(UIStrings.text)}</button>
    <span class="thresholds">${thresholdMarks(worst)}</span>
  </li>`;
}

/**
 * The font data is nested: family, then metric, then value, then the ids of the nodes that use it.
 */
function renderFonts({fontInfo}: OverviewData, open: Open): unknown {
  if (!fontInfo.size) {
    return i18nString(UIStrings.thereAreNoFonts);
  }
  // Node ids are wrapped as entries to fit the shared list. The same value can occur under several
  // fonts and metrics, so the name includes both: "16px (Arial, font-size)" differs from "16px
  // (Arial, line-height)". That name also serves as the payload's id.
  return Array.from(
    fontInfo,
    ([family, metrics]) => html`<section class="font">
      <h2>${family}</h2>
      ${Array.from(metrics, ([metric, values]) => {
        const lists = new Map(Array.from(values, ([value, nodeIds]) => [value, nodeIds.map(nodeId => ({nodeId}))]));
        const nameOf = (value: string): string => `${value} (${family}, ${metric})`;
        return html`<div><h3>${metric}</h3>${renderCounts('font-info', lists, open, nameOf)}</div>`;
      })}
    </section>`,
  );
}

/** The most frequent first. */
function renderCounts(
  type: PopulateNodesPayload['type'],
  lists: ReadonlyMap<string, readonly DetailsEntry[]>,
  open: Open,
  nameOf = (key: string): string => key,
): unknown {
  // The spread makes a copy, so sorting leaves the caller's map alone. Lists of equal length keep
  // the order of the map.
  const entries = [...lists].sort(([, a], [, b]) => b.length - a.length);
  // Each bar shows a share of all occurrences, not a share of the longest list: lists of 6, 3 and
  // 1 nodes give a total of 10 and bars of 60%, 30% and 10%.
  const total = entries.reduce((sum, [, nodes]) => sum + nodes.length, 0);
  // The button's own text is only the count, so its label repeats the key for screen readers.
  return html`<ul class="counts" aria-label=${type}>${entries.map(([key, nodes]) => {
    const occurrences = i18nString(UIStrings.nOccurrences, {n: nodes.length});
    const name = nameOf(key);
    return html`<li>
      <span class="count-title">${key}</span>
      <button aria-label="${key}: ${occurrences}" jslog=${VisualLogging.action(`css-overview.${type}`).track({click: true})}
        @click=${() => open({type, id: name, title: name, nodes})}>
        <span class="occurrences">${occurrences}</span>
        <span class="bar"><span style=${Directives.styleMap({width: `${(100 * nodes.length) / total}%`})}></span></span>
      </button>
    </li>`;
  })}</ul>`;
}

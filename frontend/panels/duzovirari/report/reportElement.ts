/*
 * Turns the data of a report into a tree of DOM elements. `createReportElement` builds the header
 * and one section for each category, which in turn builds its audits, and these their findings.
 * All of them go through `create`, which adds strings as text nodes, so markup within a report's
 * texts is shown and not parsed. No event listeners are attached, because they would be lost when
 * the tree is written to a file; what a listener elsewhere needs is kept in data attributes.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {
  type AuditCategory,
  type AuditReport,
  type AuditResult,
  type Finding,
  type Rating,
  ratingOf,
} from '#services/page_audits/AuditReport.ts';

const UIStrings = {
  navigation: 'Page load',
  timespan: 'Timespan',
  snapshot: 'Page state',
  mobile: 'Mobile',
  desktop: 'Desktop',
  simulatedThrottling: 'Simulated throttling',
  appliedThrottling: 'Applied throttling',
  passedAudits: 'Passed audits ({PH1})',
  scoreOf: '{PH1}: {PH2} of 100',
  notScored: '{PH1}: not scored',
  pass: 'Passed',
  average: 'Could be better',
  fail: 'Failed',
  informative: 'For your information',
  nothingToReport: 'Nothing in this category applies to the page.',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/report/reportElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_TEXT_LENGTH = 200;

/**
 * Null and undefined are allowed so that callers can write optional children inline.
 */
type Child = Node | string | null | undefined;

function create(tag: string, className = '', ...children: Child[]): HTMLElement {
  const element = document.createElement(tag);
  if (className) {
    element.className = className;
  }
  // Without the filter, `append` would turn null and undefined into the visible words "null" and
  // "undefined".
  element.append(...children.filter(child => child !== null && child !== undefined));
  return element;
}

/**
 * `URL.parse` gives null for an address that it can't parse, such as a relative one, and the empty
 * fallback then fails the test.
 */
const isWebAddress = (address: string) => /^https?:$/.test(URL.parse(address)?.protocol ?? '');

/** Links only to web addresses, because a report may come from an untrusted file. */
function webLink(address: string, text = address): HTMLElement {
  if (!isWebAddress(address)) {
    // The address of an image may be the whole image.
    return create('span', '', trimEndWithMaxLength(text, MAX_TEXT_LENGTH));
  }
  const link = create('a', 'lh-link', text) as HTMLAnchorElement;
  link.href = address;
  link.target = '_blank';
  link.rel = 'noopener noreferrer';
  return link;
}

/** Renders links and code of Markdown. Everything else stays text. */
function describe(text: string): HTMLElement {
  // The group in the pattern makes `split` keep the separators, so links and code become parts of
  // their own: "Use `defer` now" gives "Use ", "`defer`" and " now".
  const parts = text.split(/(\[[^\]]+\]\([^)\s]+\)|`[^`]+`)/).map(part => {
    // A part that isn't a link yields an empty array, which leaves `label` undefined.
    const [, label, address] = /^\[([^\]]+)\]\(([^)\s]+)\)$/.exec(part) ?? [];
    return label ? webLink(address, label) : /^`.+`$/.test(part) ? create('code', '', part.slice(1, -1)) : part;
  });
  return create('p', 'lh-audit-description', ...parts);
}

/**
 * Shows the snippet, or the label if the snippet is empty. Path and snippet stay on the element as
 * data attributes, which survive copying and saving.
 */
function nodeElement({path, snippet, label}: NonNullable<Finding['node']>): HTMLElement {
  const element = create('span', 'lh-node', create('code', 'lh-node-snippet', snippet || label));
  element.dataset.path = path;
  element.dataset.snippet = snippet;
  element.title = label;
  return element;
}

function sourceElement({url, line, column}: NonNullable<Finding['source']>): HTMLElement {
  const element = create('span', 'lh-source-location', `${url}:${line + 1}:${column + 1}`);
  Object.assign(element.dataset, {sourceUrl: url, sourceLine: line, sourceColumn: column});
  element.title = url;
  return element;
}

function findingElement({node, url, source, text, value}: Finding): HTMLElement {
  const subject = create(
    'td',
    '',
    node && nodeElement(node),
    url === undefined ? null : webLink(url),
    text ? create('div', 'lh-finding-text', text) : null,
    source && sourceElement(source),
  );
  // A finding without a value gets a row of one cell.
  return create('tr', '', subject, value === undefined ? null : create('td', 'lh-finding-value', value));
}

function auditElement({id, title, description, score, isMetric, displayValue, findings}: AuditResult): HTMLElement {
  // The rating picks both the class and the spoken label, so `UIStrings` needs an entry under the
  // name of each rating.
  const rating = ratingOf(score);
  const mark = create('span', 'lh-mark');
  mark.role = 'img';
  mark.ariaLabel = i18nString(UIStrings[rating]);
  const element = create(
    'details',
    `lh-audit${isMetric ? ' lh-metric' : ''} lh-audit--${rating}`,
    create(
      'summary',
      '',
      mark,
      create('span', 'lh-audit-title', title),
      displayValue ? create('span', 'lh-audit-value', displayValue) : null,
    ),
    describe(description),
    findings.length ? create('table', 'lh-findings', create('tbody', '', ...findings.map(findingElement))) : null,
  );
  element.id = id;
  return element;
}

function gauge({title, score}: AuditCategory): HTMLElement {
  // A score runs from 0 to 1, so 0.874 becomes 87 points. Null means not scored and must stay
  // distinct from 0: it shows a dash instead of "0", though both draw an empty gauge.
  const points = score === null ? null : Math.round(score * 100);
  const element = create('span', `lh-gauge lh-gauge--${ratingOf(score)}`, points === null ? '–' : String(points));
  element.style.setProperty('--score', `${points ?? 0}%`);
  element.role = 'img';
  element.ariaLabel =
    points === null
      ? i18nString(UIStrings.notScored, {PH1: title})
      : i18nString(UIStrings.scoreOf, {PH1: title, PH2: points});
  return element;
}

/**
 * The order in which open audits are listed. 'pass' is absent because passed audits go into a
 * group of their own.
 */
const ORDER: readonly Rating[] = ['fail', 'average', 'informative'];

/**
 * Splits the audits into metrics, open audits and passed ones, so that each appears once. Metrics
 * come first in their given order, whatever their rating; passed audits are folded away at the
 * end.
 */
function categoryElement(category: AuditCategory): HTMLElement {
  const {id, title, audits} = category;
  const metrics = audits.filter(({isMetric}) => isMetric);
  const others = audits.filter(({isMetric}) => !isMetric);
  const passed = others.filter(({score}) => ratingOf(score) === 'pass');
  // One pass for each rating keeps the given order within it: audits rated informative, fail,
  // average, fail come out as both fails, then average, then informative.
  const open = ORDER.flatMap(rating => others.filter(({score}) => ratingOf(score) === rating));
  const element = create(
    'section',
    'lh-category',
    create('h2', '', gauge(category), title),
    metrics.length ? create('div', 'lh-metrics', ...metrics.map(auditElement)) : null,
    ...open.map(auditElement),
    passed.length
      ? create(
          'details',
          'lh-passed',
          create('summary', '', i18nString(UIStrings.passedAudits, {PH1: passed.length})),
          ...passed.map(auditElement),
        )
      : null,
    audits.length ? null : create('p', '', i18nString(UIStrings.nothingToReport)),
  );
  // The score links in the header point to this id, so the prefix has to be the same in both
  // places. It also keeps a category apart from an audit with the same id.
  element.id = `lh-category-${id}`;
  return element;
}

/** The report as plain elements, which can be copied and written to a file. */
export function createReportElement(report: AuditReport): HTMLElement {
  const {gatherMode, formFactor, throttlingMethod, categories, warnings, finalDisplayedUrl, fetchTime} = report;
  const time = new Date(fetchTime);
  // Conditions that don't hold leave false or an empty string here, which the filter drops before
  // joining. A timespan with simulated throttling, for example, mentions no throttling at all. An
  // unreadable time is left out too.
  const facts = [
    i18nString(UIStrings[gatherMode]),
    i18nString(UIStrings[formFactor]),
    gatherMode === 'navigation' && throttlingMethod === 'simulate' && i18nString(UIStrings.simulatedThrottling),
    // Audits for desktop don't throttle the network.
    gatherMode !== 'snapshot' &&
      throttlingMethod !== 'simulate' &&
      formFactor === 'mobile' &&
      i18nString(UIStrings.appliedThrottling),
    Number.isNaN(time.getTime()) ? '' : time.toLocaleString(RorEzuvuLocale.instance().locale),
  ];
  const scores = categories.map(category => {
    const link = create('a', 'lh-score', gauge(category), category.title) as HTMLAnchorElement;
    link.href = `#lh-category-${category.id}`;
    return link;
  });
  return create(
    'article',
    'lh-container',
    create(
      'header',
      'lh-header',
      create('h1', '', webLink(finalDisplayedUrl)),
      create('p', 'lh-facts', facts.filter(Boolean).join(' · ')),
      create('nav', 'lh-scores', ...scores),
      warnings.length ? create('ul', 'lh-warnings', ...warnings.map(text => create('li', '', text))) : null,
    ),
    ...categories.map(categoryElement),
  );
}

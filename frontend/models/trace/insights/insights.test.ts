/*
 * Checks insights and the analyses behind them on small made-up input. `insightsOf` puts the given
 * events between the start of a page and an end event, runs the handlers over them and returns the
 * navigation's insight set with a getter for single insights. The later tests, on duplicated and
 * legacy code, need no trace and call the analyses directly with scripts built by hand.
 */
import {expect, test} from 'vitest';
import {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {detectLegacyJavaScript} from '#models/trace/extras/LegacyCode.ts';
import {computeScriptDuplication, normalizeDuplication} from '#models/trace/extras/ScriptDuplication.ts';
import type {Script} from '#models/trace/handlers/ScriptsHandler.ts';
import {Model} from '#models/trace/ModelImpl.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import {createSettings} from '#testing/settings.ts';
import {
  complete,
  instant,
  interaction,
  layoutShift,
  MAIN_FRAME,
  navigationStart,
  PAGE_URL,
  pageStart,
  request,
  samples,
} from '#testing/traces.ts';
import {calculateMetricWeightsForSorting, getInsight} from './Common.ts';
import type {InsightName} from './Types.ts';

/**
 * Serves as the navigation's id and thereby as the key of its insight set.
 */
const ID = `${PAGE_URL}@1000`;

async function insightsOf(events: Array<TraceEvent | TraceEvent[]>, metadata: MetaData = {}) {
  const model = Model.createWithAllHandlers();
  // Some builders return one event and others a list, so the whole is flattened by one level.
  await model.parse([pageStart(), navigationStart(ID, 900), ...events, instant('End', 9_000_000)].flat(), {metadata});
  const sets = model.traceInsights()!;
  return {set: sets.get(ID)!, get: <Name extends InsightName>(name: Name) => getInsight(name, sets, ID)!};
}

test.each([
  ['https://old.example/', ['https://old.example/', PAGE_URL]],
  ['about:blank', [PAGE_URL]],
])('when %s is left soon after the start, the insights are about %j', async (before, urls) => {
  const model = Model.createWithAllHandlers();
  await model.parse([...pageStart(1, before), navigationStart(ID, 200_000), instant('End', 9_000_000)]);
  // The stretch before the navigation has a set of its own if a real page was shown in it, but not
  // for `about:blank`.
  expect([...model.traceInsights()!.values()].map(({url}) => url.href)).toEqual(urls);
});

// The limit is tried from both sides: 600 ms pass without a saving, while 601 promise 501, which
// is the wait less 100 ms. The last row fails for its size alone, so its FCP saving stays 0.
test.each([
  [600, 2000, 'pass', 0, 0],
  [601, 2000, 'fail', 501, 0],
  [600, 3000, 'fail', 0, 2010],
])(
  'a document that waited %i ms and has %i bytes: %s',
  async (wait, decodedBodyLength, state, FCP, uncompressedResponseBytes) => {
    const {get} = await insightsOf([
      request(PAGE_URL, 1000, wait * 2000, {response: {mimeType: 'text/html'}, finish: {decodedBodyLength}}),
    ]);
    expect(get('DocumentLatency')).toMatchObject({state, metricSavings: {FCP}, data: {uncompressedResponseBytes}});
  },
);

// An empty list means that the script is not reported. No caching header at all counts as a
// lifetime of 0, a year is long enough, and `Expires` is measured from `Date`: one o'clock less
// midnight gives 3600 seconds. A date that cannot be read keeps the script off the list.
test.each([
  [{}, [0]],
  [{'Cache-Control': 'max-age=600'}, [600]],
  [{'Cache-Control': 'max-age=31536000'}, []],
  [{'Cache-Control': 'no-store'}, []],
  [{Date: 'Mon, 01 Jan 2001 00:00:00 GMT', Expires: 'Mon, 01 Jan 2001 01:00:00 GMT'}, [3600]],
  [{Expires: 'never'}, []],
])('a script with the headers %o is listed with the lifetimes %o', async (more, lifetimes) => {
  // `Server` is there in each row, so even the first has a header, just none about caching.
  const headers = Object.entries({Server: 'a', ...more}).map(([name, value]) => ({name, value}));
  const {get} = await insightsOf([
    request(`${PAGE_URL}a.js`, 2000, 100, {send: {resourceType: 'Script'}, response: {headers}}),
  ]);
  expect(get('Cache').requests.map(({ttl}) => ttl)).toEqual(lifetimes);
});

test.each([
  [500_000, ['Font request']],
  [500_001, []],
])('a font that ended %i µs before a shift', async (gap, culprits) => {
  const font = request(`${PAGE_URL}a.woff2`, 2000, 1000, {
    send: {resourceType: 'Font'},
    response: {mimeType: 'font/woff2'},
  });
  // The font ends at 2000 + 1000 = 3000, so the gap runs up to the `PrePaint` event and not to the
  // shift, which comes 5 µs later. Exactly 500,000 still counts.
  const {get} = await insightsOf([font, complete('PrePaint', 3000 + gap, 10), layoutShift(3005 + gap, 0.1)]);
  // The shift itself makes the insight fail, whether or not a culprit is found.
  expect(get('CLSCulprits').state).toBe('fail');
  expect([...get('CLSCulprits').topCulpritsByCluster.values()]).toEqual([culprits]);
});

test('what promises a gain comes first, and an insight that fails costs only itself', async () => {
  // A frame that is not mobile optimized makes `Viewport` promise 300 ms of INP, and the click of
  // 400 ms gives that saving a score to raise.
  const frame = instant('BeginCommitCompositorFrame', 5000, {frame: MAIN_FRAME, is_mobile_optimized: false});
  const {set, get} = await insightsOf([frame, interaction('click', 10_000, 400_000)]);
  // `Viewport` leads by its gain, although the fixed order has it far behind. An error gains 0 but
  // keeps its rank, so `LCPPhases` still comes third.
  expect(Object.keys(set.model).slice(0, 3)).toEqual(['Viewport', 'InteractionToNextPaint', 'LCPPhases']);
  // No paint was recorded for the frame, so the lookup of the largest paint throws. The error is
  // stored in the insight's place, and the getter turns it into null.
  expect(set.model.LCPPhases).toEqual(new Error('no frame metrics'));
  expect(get('LCPPhases')).toBeNull();
});

test('third parties are charged with their requests and their time on the main thread', async () => {
  const url = 'https://cdn.other.example/ad.js';
  const {get} = await insightsOf([
    request(PAGE_URL, 1000, 100),
    request(url, 2000, 100),
    complete('EvaluateScript', 5000, 7000, {data: {url}}),
  ]);
  const {summaries, firstPartyEntity} = get('ThirdParties');
  // The script's 7000 µs on the main thread come back as 7 ms.
  expect(summaries.filter(({entity}) => entity !== firstPartyEntity)).toMatchObject([
    {transferSize: 100, mainThreadTime: 7},
  ]);
});

test('the time that a third party spends in functions of the engine is its own', async () => {
  const url = 'https://ads.example/ad.js';
  const {get} = await insightsOf([
    ...samples(
      [
        [5000, 'show'],
        [6000, 'show (now)'],
        [9000, 'show'],
        [10_000, '(idle)'],
        [20_000, '(idle)'],
      ],
      url,
    ),
    complete('EvaluateScript', 4900, 5200),
  ]);
  const {summaries} = get('ThirdParties');
  // The samples run from 5000 to 10,000 µs before the thread goes idle, which makes 5 ms. Three of
  // them, from 6000 to 9000, were spent in `show (now)` and would be lacking if they were not
  // charged to the caller.
  expect(summaries.map(({entity, mainThreadTime}) => [entity.name, mainThreadTime])).toContainEqual(['ads.example', 5]);
});

test('a metric that is fine for real users does not weigh', async () => {
  // A 75th percentile of 0 must not be taken for a missing one. LCP then weighs nothing, and the
  // two metrics without field data share the weight equally.
  const record = {key: {url: PAGE_URL}, metrics: {largest_contentful_paint: {percentiles: {p75: 0}}}};
  const {set} = await insightsOf([]);
  expect(calculateMetricWeightsForSorting(set, {cruxFieldData: [{'url-ALL': {record}}]})).toEqual({
    lcp: 0,
    inp: 0.5,
    cls: 0.5,
  });
});

test.each([
  [[10_000, 900], undefined],
  [[2000, 10_000], 2000],
  [[600, 500], undefined],
])('copies of %o bytes waste %o', (sizes, wasted) => {
  const duplicates = sizes.map(attributedSize => ({script: {} as Script, attributedSize}));
  // The estimate starts at 0, so an expected undefined cannot come from an entry that was left
  // untouched.
  const duplication = new Map([['a.js', {estimatedDuplicateBytes: 0, duplicates}]]);
  normalizeDuplication(duplication);
  expect(duplication.get('a.js')?.estimatedDuplicateBytes).toBe(wasted);
});

// The same path with different texts is no duplicate, but of three bundles two with the text
// 'shop' are. Without texts the path decides, and for a package in `node_modules` even different
// versions count as copies. The bundler's runtime is left out although its texts are equal.
test.each([
  ['src/main.js', ['shop', 'blog'], undefined],
  ['src/main.js?', ['shop', 'blog'], undefined],
  ['src/main.js', ['shop', 'blog', 'shop'], 600],
  ['src/main.js', [null, null], 600],
  ['node_modules/teapot/index.js', ['version 1', 'version 2'], 600],
  ['webpack/runtime/load script', ['glue', 'glue'], undefined],
])('bundles with a %s whose texts are %j waste %o bytes', (source, texts, wasted) => {
  createSettings();
  const scripts = texts.map((text, index) => {
    const url = `${PAGE_URL}${index}.js`;
    const payload = {version: 3, sources: [`/${source}`], sourcesContent: [text], names: [], mappings: 'AAAA'};
    // With 600 characters in each script, one superfluous copy wastes 600 bytes.
    return {content: 'x'.repeat(600), sourceMap: new SourceMap(url, `${url}.map`, payload)} as Script;
  });
  // Without duplicates there is no first entry, hence the optional access below.
  const [entry] = computeScriptDuplication({scripts}).duplication.values();
  expect(entry?.estimatedDuplicateBytes).toBe(wasted);
});

test('legacy code is measured by its definitions, and the own methods of a page are left alone', () => {
  // The brace inside the string must not end the function, or the measured length would fall
  // short.
  const polyfill = 'Array.prototype.flat=function(){return "}"}';
  const helper = 'function n(){throw TypeError("Cannot call a class as a function")}';
  const content = `Array.prototype.shuffle=function(){};\n  ${polyfill};${helper};Object.keys===1`;
  expect(detectLegacyJavaScript({content} as Script)).toMatchObject({
    estimatedByteSavings: polyfill.length + helper.length,
    matches: [{name: 'Array.prototype.flat', line: 1, column: 2}, {name: 'Transpiled classes'}],
  });
});

// The first text of each row is what should be measured, and the second is the page's own code
// right behind it. In the fourth row the first is empty: a helper's message inside a large
// function is still a match, but saves 0 bytes.
test.each([
  [
    'a helper that asks for types',
    'function i(t,e){if("function"!=typeof e&&null!==e)throw TypeError("Super expression must either be null or a function")}',
    'var app={a:"{"};',
  ],
  ['a helper with a function inside', 'function i(){function n(){}throw"Class extends value "}', 'var app={};'],
  [
    'a helper with its message in a function inside',
    'function i(){function n(){throw"Generator is already running"}return function(){n()}}',
    'var app={};',
  ],
  ['a class that a helper was merged into', '', `function App(){throw"Class extends value ";${'run();'.repeat(200)}}`],
  [
    'a helper whose message has two lines',
    'function i(){throw`Invalid attempt to spread non-iterable\n`}',
    'var app=`{`;',
  ],
  ['a polyfill with strings in backticks', 'target:`Array`,proto:!0},{flat:function(){return`}`}}', ');var app={};'],
])('of %s, only what old browsers need is legacy code', (_, legacyCode, rest) => {
  const {estimatedByteSavings, matches} = detectLegacyJavaScript({content: legacyCode + rest} as Script);
  // Equal lengths show that the measuring stopped at the seam. Braces in strings, templates and
  // inner functions would shift that end if they were counted wrongly.
  expect([estimatedByteSavings, matches.length]).toEqual([legacyCode.length, 1]);
});

/*
 * Tests the timeline's helpers in a browser: names, styles and parties of entries, shortened URLs,
 * decoded screenshots, source maps and the ignore list. Most tests work on small made-up inputs.
 * The last one records a real page and follows one call through a late source map, an ignore rule,
 * a second parse of the same events and a reload, so its steps depend on their order.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {experiments} from '#core/root/Runtime.ts';
import {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import type {Entity} from '#models/trace/handlers/helpers.ts';
import {isProfileCall, type Screenshot} from '#models/trace/types/Events.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {recordTrace} from '#testing/recordTrace.ts';
import {
  asyncPair,
  complete,
  instant,
  interaction,
  layoutShift,
  mark,
  PAGE_URL,
  pageStart,
  parseTrace,
  request,
  samples,
} from '#testing/traces.ts';
import {vlq} from '#testing/vlq.ts';
import {recordingIsFresh, registerFreshRecording} from '../FreshRecording.ts';
import {testContentMatching} from '../TimelineUIUtils.ts';
import {EntityMapper} from './EntityMapper.ts';
import {nameForEntry} from './EntryName.ts';
import {getCategoryStyles, visibleTypes} from './EntryStyles.ts';
import {createUrlLabels, formatOriginWithEntity, shortenUrl} from './Helpers.ts';
import {getIgnoredReasonString, isIgnoreListedEntry} from './IgnoreList.ts';
import * as ImageCache from './ImageCache.ts';
import {SourceMapsResolver} from './SourceMapsResolver.ts';

beforeEach(() => {
  setUpPage();
  // Resolved locations are stored in one map for all traces, so those of an earlier test could
  // otherwise show up here.
  SourceMapsResolver.clearResolvedNodeNames();
  // This also undoes the true that the test of the parties sets halfway.
  vi.spyOn(experiments, 'isEnabled').mockReturnValue(false);
});

test('every category has a colour in the theme, and hidden events are not among the visible ones', () => {
  // Filtering for the colours that CSS rejects makes a failure show the styles concerned.
  expect(Object.values(getCategoryStyles()).filter(({color}) => !CSS.supports('color', color))).toEqual([]);
  expect(visibleTypes().filter(name => name.endsWith('LayoutShift'))).toEqual(['SyntheticLayoutShift']);
});

test('entries have names, by which an interaction is found too', async () => {
  const trace = await parseTrace([
    pageStart(),
    request(`${PAGE_URL}a/b.js`, 10, 10),
    request('', 30, 10),
    interaction('keyup', 1000, 8000),
    layoutShift(50, 1),
    asyncPair('Animation', 60, 5, {data: {displayName: 'spin'}}),
    instant('WebSocketCreate', 70, {data: {identifier: 1, frame: 'F', url: 'wss://shop.example/'}}),
  ]);
  const entries = [
    ...trace.NetworkRequests.byTime,
    trace.NetworkRequests.webSocket[0].syntheticConnection!,
    ...trace.UserInteractions.interactionEvents,
    ...trace.LayoutShifts.clusters[0].events,
    ...trace.Animations.animations,
    complete('EventDispatch', 1, 1, {data: {type: 'click'}}),
    complete('RunTask', 1, 1),
    mark('RunTask', 1),
    complete('constructor', 1, 1),
  ];
  // The names follow the order of the entries. RunTask is called Task only as a complete event,
  // not as a mark. Plain objects inherit a property called constructor, so that entry shows that a
  // lookup by event name doesn't pick it up.
  expect(entries.map(entry => nameForEntry(entry))).toEqual([
    'b.js (shop.example)',
    'Network request',
    'WebSocket connection',
    'Keyboard',
    'Layout shift',
    'spin',
    'Event: click',
    'Task',
    'RunTask',
    'constructor',
  ]);
  expect(testContentMatching(trace.UserInteractions.interactionEvents[0], /keyboard/i, trace)).toBe(true);
  expect(testContentMatching(trace.NetworkRequests.webSocket[0].syntheticConnection!, /socket connection/i)).toBe(true);
});

test('events belong to their party, which a source map or an extension can correct', async () => {
  const trace = await parseTrace([
    pageStart(),
    complete('FunctionCall', 100, 50),
    samples([[110, 'own bundled']]),
    request('some-extension://abc/x.js', 10, 10),
  ]);
  const [own, bundled] = trace.Renderer.allTraceEntries.filter(isProfileCall);
  const [extension] = trace.NetworkRequests.byTime;
  const mapper = new EntityMapper(trace);
  expect([extension, own].map(event => mapper.thirdPartyEvents().includes(event))).toEqual([true, false]);
  mapper.updateSourceMapEntities(bundled.callFrame, 'https://vendor.example/lib.js');
  mapper.updateExtensionEntitiesWithName(new Map([['some-extension://abc', 'Helper']]));
  expect([own, bundled, extension].map(event => mapper.entityForEvent(event)?.name)).toEqual([
    'shop.example',
    'vendor.example',
    'Helper',
  ]);
  // The source map has moved the bundled call to vendor.example, so only the own call is left to
  // the first party.
  expect(mapper.eventsForEntity(mapper.firstPartyEntity()!)).toEqual([own]);

  // The mock now answers true for whichever experiment is asked about, and mappers built from here
  // on give no entities.
  vi.mocked(experiments.isEnabled).mockReturnValue(true);
  expect([new EntityMapper(trace).entityForEvent(own), new EntityMapper(trace).firstPartyEntity()]).toEqual([
    null,
    null,
  ]);
});

// In the first case the third URL shows its host because it differs from the one before, and the
// value of 11 characters is cut to 8 with the ellipsis. A slash is dropped only at the very end of
// a label, and a lone one stays. In the second case a single http URL makes every label carry its
// scheme and host.
test.each([
  [
    ['https://a.example/', 'https://a.example/x/?key=elevenchars&bare', 'https://b.example/y/'],
    ['/', '/x/?key=elevenc…&bare', 'b.example/y'],
  ],
  [
    ['https://a.example/', 'http://a.example/x'],
    ['https://a.example', 'http://a.example/x'],
  ],
])('the labels of %j', (urls, labels) => {
  expect(createUrlLabels(urls.map(url => new URL(url)))).toEqual(labels);
});

test('URLs and origins are shortened', () => {
  const paths = ['/', '/a/b/c.js', '/a/a-folder-with-a-long-name/c.js', '/a-file-with-a-very-long-name.js'];
  // In the third path the long folder has 25 characters, which with the 4 of c.js exceeds 20. It
  // is skipped, but the shorter parts before it are still added, which gives /a/c.js. The last
  // file name is too long by itself, so its middle is cut.
  expect(paths.map(path => shortenUrl(new URL(path, PAGE_URL)))).toEqual([
    'shop.example',
    '/a/b/c.js',
    '/a/c.js',
    expect.stringMatching(/^a-file.*….*name\.js$/),
  ]);
  const entities = [{name: 'Shop'}, {name: 'shop.example', isUnrecognized: true}] as Entity[];
  expect(entities.map(entity => formatOriginWithEntity(new URL(PAGE_URL), entity, true))).toEqual([
    'shop.example (Shop)',
    'shop.example',
  ]);
});

test('a screenshot is decoded and announced once, even if it is broken', async () => {
  // A canvas is 300 pixels wide by default, which is the width expected below. AAAA is valid
  // Base64 but no image, so its load ends in the error handler.
  const png = document.createElement('canvas').toDataURL().split(',')[1];
  const [sound, broken] = [png, 'AAAA'].map(snapshot => instant('Screenshot', 1, {snapshot}) as Screenshot);
  const loaded = vi.fn();
  ImageCache.emitter.addEventListener('screenshot-loaded', loaded);
  expect([sound, sound, broken].map(ImageCache.getOrQueue)).toEqual([null, null, null]);
  // preload waits for the same loads that getOrQueue has started, so both screenshots are settled
  // after it.
  await ImageCache.preload([sound, broken]);
  expect([sound, broken].map(screenshot => ImageCache.getOrQueue(screenshot)?.width)).toEqual([300, undefined]);
  // There are two events for three requests, since the repeated one for the sound screenshot
  // starts nothing new. They can arrive slightly after preload is done, hence the wait.
  await vi.waitFor(() => expect(loaded).toHaveBeenCalledTimes(2));
});

test('the functions of a real page get their names from a source map that arrives late, and can be ignore-listed', async () => {
  registerModels();
  createBindings();
  // The loop keeps the function busy for 100 ms, which gives the sampler time to catch it.
  const code = 'function a(){for(const e=Date.now()+100;Date.now()<e;);}';
  // Each segment holds differences from the one before: the generated columns are 0, 9 and 12,
  // those in the source 0, 9 and 21. Column 9 is where the name a stands, and the fifth field
  // there points to addUpCart, the first of the names.
  const mappings = [vlq(0, 0, 0, 0), vlq(9, 0, 0, 9, 0), vlq(3, 0, 0, 12)].join();
  const map = {version: 3, sources: ['cart.ts'], names: ['addUpCart'], mappings};
  const {target, page} = await attachToPage({
    'index.html': '<script src="min.js"></script>',
    'min.js': code,
    'min.js.map': JSON.stringify(map),
  });
  const record = async () => {
    const events = await recordTrace(target, () =>
      page.evaluate('new Promise(resolve => setTimeout(() => resolve(a())))'),
    );
    const trace = await parseTrace(events);
    const call = trace.Renderer.allTraceEntries
      .filter(isProfileCall)
      .find(({callFrame}) => callFrame.functionName === 'a');
    return call && {events, trace, call};
  };
  // On a busy machine a recording this short can go without a sample of the function.
  const {events, trace, call} = await vi.waitUntil(record);
  // The resolver looks for live scripts through the targets of a fresh recording, so this has to
  // come before install.
  registerFreshRecording(trace);
  const resolver = new SourceMapsResolver(trace, new EntityMapper(trace));
  await resolver.install();
  expect([nameForEntry(call, trace), SourceMapsResolver.resolvedURLForEntry(trace, call)]).toEqual([
    'a',
    `${page.origin}/min.js`,
  ]);

  // The listener is added before the map is set, so the event can't be missed. It comes only after
  // the resolver's delay and a second pass.
  const updated = new Promise(resolve => resolver.addEventListener('sourcemappingsupdated', resolve));
  const debuggerModel = target.model(DebuggerModel)!;
  debuggerModel.setSourceMapURL(debuggerModel.scriptForId(call.callFrame.scriptId)!, 'min.js.map' as never);
  await updated;
  resolver.uninstall();
  // The source's name is found only when the trace is passed along; without it the recorded name
  // is given.
  expect([nameForEntry(call, trace), nameForEntry(call), SourceMapsResolver.resolvedURLForEntry(trace, call)]).toEqual([
    'addUpCart',
    'a',
    `${page.origin}/cart.ts`,
  ]);

  expect(isIgnoreListedEntry(call)).toBe(false);
  // The pattern fits cart.ts and not min.js, so it can match only through the resolved location.
  IgnoreListManager.instance().addRegexToIgnoreList('cart\\.ts$');
  expect([isIgnoreListedEntry(call), getIgnoredReasonString(call)]).toEqual([true, 'cart\\.ts$']);

  // A file with the same script ids, addresses and functions may come from another build.
  SourceMapsResolver.clearResolvedNodeNames();
  const loaded = await parseTrace(structuredClone(events));
  await new SourceMapsResolver(loaded).install();
  // The second parse isn't registered as fresh, so its resolver looks up no live scripts. With the
  // map cleared, the call is judged by its recorded URL again, which the pattern doesn't match.
  expect([nameForEntry(call, loaded), isIgnoreListedEntry(call)]).toEqual(['a', false]);

  // Once the page shows another document, the recording keeps the names that it has.
  const contextsBefore = target.model(RuntimeModel)!.executionContexts();
  await page.send('Page.reload', {});
  await vi.waitUntil(() => {
    const contexts = target.model(RuntimeModel)!.executionContexts();
    // The list of contexts can be empty during the reload, so a new first context is waited for,
    // and also the end of the recording's freshness.
    return contexts.length && contexts[0] !== contextsBefore[0] && !recordingIsFresh(trace);
  });
  await new SourceMapsResolver(trace).install();
  // The name comes back from the trace's own profile nodes, where the earlier pass had set it. The
  // place and the script weren't kept there, so both are null.
  expect([nameForEntry(call, trace), SourceMapsResolver.resolvedCodeLocationForEntry(call)]).toEqual([
    'addUpCart',
    {name: 'addUpCart', rorezuvuLocation: null, script: null},
  ]);
});

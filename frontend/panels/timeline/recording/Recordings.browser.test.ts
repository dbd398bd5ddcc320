/*
 * Checks how recordings start, stop and put things back, partly against a scripted protocol peer
 * and partly against a real page and a real Node program. createPage scripts a page at ADDRESS,
 * and single tests add refuse as the answer to the command that is to fail. Trace recordings look
 * up their targets in the shared TargetManager when they are constructed, so the page has to be
 * there first.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {CPUThrottlingManager, LowTierThrottlingOption} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {attachToNode, attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {BackgroundRecording, CPUProfileRecording, TraceRecording, untilTargetsAreThere} from './Recordings.ts';

const ADDRESS = 'https://shop.example/#cart';
/**
 * The recordings report progress to their client, which no test here looks at.
 */
const CLIENT = {recordingProgress() {}, loadingProgress() {}};
const OPTIONS = {enableJSSampling: true, capturePictures: false, captureFilmStrip: true, captureSelectorStats: false};

function refuse(): never {
  throw new ProtocolFailure('Not now');
}

async function createPage() {
  const {peer} = createTarget();
  const frame = (url: string) => ({id: 'main', loaderId: url, url, securityOrigin: '', mimeType: 'text/html'});
  peer
    .on('Page.getResourceTree', {frameTree: {frame: frame(ADDRESS), resources: []}})
    .on('Page.getNavigationHistory', {currentIndex: 0, entries: [{url: ADDRESS}]})
    .on('Page.navigate', ({url}: {url: string}) => void peer.emit('Page.frameNavigated', {frame: frame(url)}))
    .on('Tracing.getCategories', refuse);
  await peer.settled();
  return peer;
}

registerExperiments();
beforeEach(() => {
  createSettings();
  registerModels();
});

test('what records waits for the first target, which arrives after the page has opened', async () => {
  const manager = TargetManager.instance({forceNew: true});
  // Read at the moment the wait ends. The wait also gives up after a while, so its settling alone
  // would not prove that the target came.
  const isThere = untilTargetsAreThere(false).then(() => Boolean(manager.primaryPageTarget()));
  await Promise.resolve();
  await createPage();
  expect(await isThere).toBe(true);
});

test('a reload whose recording is refused leaves the page at its address and awake', async () => {
  const peer = (await createPage()).on('Tracing.start', refuse);
  // The callback makes this a reload: start() goes to the blank page before it asks for tracing,
  // so the refusal comes while the page is away.
  const recording = new TraceRecording(CLIENT, OPTIONS, () => {});
  await expect(recording.start()).rejects.toThrow('Not now');
  await recording.dispose();
  // dispose() doesn't wait for the way back, whose commands may still be under way.
  await peer.settled();
  // The fragment has to survive, and a third entry would mean that the way back was taken twice.
  expect(peer.sent('Page.navigate').map(({url}) => url)).toEqual(['about:blank', ADDRESS]);
  expect(TargetManager.instance().allTargetsSuspended()).toBe(false);
});

// The second column is the path where the page has to end up, the third is what interferes with
// the way back.
test.each([
  ['that is reloaded', '', 'reload'],
  ['that another window reloads', '', 'Page.reload'],
  ['that goes elsewhere by itself', 'frame.html', 'Page.navigate'],
])('a blank page %s on its way back ends where it would without the recording', async (_, path, command) => {
  const {target, page} = await attachToPage('basic');
  await page.send('Network.enable');
  // The latency slows the way back down, so that the interfering command can come before the page
  // has arrived.
  const conditions = {offline: false, latency: 300, downloadThroughput: -1, uploadThroughput: -1};
  await page.send('Network.emulateNetworkConditions', conditions);
  const recording = new TraceRecording(CLIENT, OPTIONS, () => {});
  await recording.start();
  const url = `${page.origin}/${path}`;
  await (command === 'reload' ? target.model(ResourceTreeModel)!.reloadPage() : page.send(command, {url}));
  await recording.dispose();
  // Evaluating can fail in the middle of a navigation; that counts as not there yet, and the poll
  // goes on.
  await expect.poll(() => page.evaluate('location.href').catch(() => '')).toBe(url);
});

test('a refused stop is a failure, after which throttling is back and the events so far can be had', async () => {
  const peer = (await createPage()).on('Tracing.end', refuse);
  const throttling = CPUThrottlingManager.instance({forceNew: true});
  // Chosen before the start, so that there is a setting to bring back.
  throttling.setCPUThrottlingOption(LowTierThrottlingOption);
  // Without a callback the page is recorded where it is, with no navigation.
  const recording = new TraceRecording(CLIENT, OPTIONS);
  await recording.start();
  peer.emit('Tracing.dataCollected', {value: [{name: 'early'}]});
  await expect(recording.stop()).rejects.toThrow('Not now');
  // No dispose() has run, so the failed stop itself must have restored the throttling.
  expect(throttling.cpuThrottlingOption()).toBe(LowTierThrottlingOption);
  expect(recording.eventsSoFar()).toEqual([{name: 'early'}]);
});

test('a profile of a paused program begins with its next statement, also if the program has a debugger session', async () => {
  // The program stops at its debugger statement with firstWork as the next thing to run. That
  // function stays busy for 20 ms, which gives the profiler time to take samples in it.
  const {target, node} = await attachToNode(`
    const session = new (require('node:inspector').Session)();
    session.connect();
    session.post('Debugger.enable');
    debugger;
    (function firstWork() { for (const end = Date.now() + 20; Date.now() < end; ); })();
    globalThis.isDone = true;
    setInterval(() => {}, 1000);`);
  const debuggerModel = target.model(DebuggerModel)!;
  // Subscribed before resuming, or the pause could be missed.
  const paused = debuggerModel.once('DebuggerPaused');
  debuggerModel.resume();
  await paused;
  const recording = new CPUProfileRecording();
  // This also lets the program go on, so firstWork would be missing if the profiler came later
  // than that.
  await recording.start();
  // The flag is set after firstWork has returned, so the profile is not stopped too early.
  await vi.waitUntil(() => node.evaluate('globalThis.isDone'));
  const {traceEvents} = await recording.stop();
  await recording.dispose();
  expect(JSON.stringify(traceEvents)).toContain('"firstWork"');
});

test('a trace captured in the background is handed over when it is complete', async () => {
  const peer = await createPage();
  // stop() only hands out the promise that the constructor has prepared, so it can be called
  // before any data has come.
  const trace = new BackgroundRecording(CLIENT).stop().then(({traceEvents}) => traceEvents.length);
  for (const name of ['first', 'second']) {
    peer.emit('Tracing.dataCollected', {value: [{name}]});
    // Each batch is dealt with before the next is sent; the trace must neither end with the first
    // nor lose it.
    await peer.settled();
  }
  peer.emit('Tracing.tracingComplete', {dataLossOccurred: false});
  expect(await trace).toBe(2);
});

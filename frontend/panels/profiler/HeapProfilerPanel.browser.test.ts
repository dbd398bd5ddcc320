/*
 * Runs the whole Memory panel in a browser against simulated targets that answer protocol calls
 * with small made-up snapshots. Tests create their targets, call show(), and then read the
 * rendered page, mostly by polling, since snapshots load asynchronously. The panel variable is
 * shared: show() fills it and the cleanup after each test detaches it.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Console} from '#core/common/events/Console.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {IsolateManager} from '#core/sdk/profiling/IsolateManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import {snapshotText} from '#testing/heapSnapshots.ts';
import {setUpPage} from '#testing/page.ts';
import {deepQuery} from '#testing/stylePanes.ts';
import {createTarget} from '#testing/targets.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as perfUI from '#ui/legacy/components/perf_ui/perf_ui-meta.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {HeapProfilerPanel} from './HeapProfilerPanel.ts';
import {register} from './profiler-meta.ts';

// Registrations are made once for the module, while beforeEach renews the settings, the action
// registry and the zoom manager. Experiments have to be known before a panel is built, because its
// constructor asks for one.
registerExperiments();
register();
perfUI.register();

let panel: HeapProfilerPanel;

beforeEach(() => {
  setUpPage({'search-as-you-type': true});
  registerModels();
  ActionRegistry.instance({forceNew: true});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
});
afterEach(() => {
  panel.detach();
  vi.restoreAllMocks();
});

/**
 * Calls the constructor instead of HeapProfilerPanel.instance(), which would hand the snapshots of
 * one test to the next. The fixed width also matters to the test that scrolls a long name.
 */
function show(): void {
  panel = new HeapProfilerPanel();
  panel.markAsRoot();
  panel.element.style.cssText = 'display: flex; width: 700px; height: 500px';
  panel.show(document.body);
}

/** Each VM numbers its objects from the start. */
function createVM(id: string, parentTarget?: Target): HeapProfilerModel {
  const {target, peer} = createTarget({id, parentTarget, type: Type.NODE});
  // The leak has id 5 in every VM made here, so an id alone can't tell whose object is meant.
  const text = snapshotText({root: {edges: ['leak']}, leak: {size: 1, id: 5}});
  peer
    .on('Runtime.getIsolateId', (_: never, {sessionId}) => ({id: `VM of ${sessionId}`}))
    .on('HeapProfiler.takeHeapSnapshot', async (_: never, {sessionId}) => {
      // The chunks come before the reply.
      await null;
      peer.emit('HeapProfiler.addHeapSnapshotChunk', {chunk: text}, sessionId);
      return {};
    });
  return target.model(HeapProfilerModel)!;
}

/**
 * Queries the page on each call, through the shadow roots of the sidebar trees, so that polling
 * sees new snapshots.
 */
const titles = () =>
  [...panel.element.querySelectorAll('.profiles-sidebar-tree-box')].flatMap(tree => [
    ...tree.shadowRoot!.querySelectorAll<HTMLElement>('.heap-snapshot-sidebar-tree-item .titles'),
  ]);

/** Completes when the snapshot is loaded, and therefore shows its size instead of its progress. */
async function takeSnapshot(model: HeapProfilerModel, number: number): Promise<void> {
  // The flavor comes first, as it determines which VM the recording is taken from. The number is
  // the position of the new snapshot in the sidebar, counted from 1.
  Context.instance().setFlavor(HeapProfilerModel, model);
  panel.toggleRecord();
  await expect.poll(() => titles()[number - 1]?.textContent).toMatch(/\(\d+\sB\)/);
}

test('an object is looked for in snapshots of its own VM only', async () => {
  const main = createVM('main');
  const worker = createVM('worker', main.target());
  show();
  await takeSnapshot(main, 1);

  const report = vi.spyOn(Console.instance(), 'error').mockImplementation(() => {});
  const selected = () => panel.element.querySelector('.heap-snapshot-view tr.selected')?.textContent;
  // The only snapshot does contain an object 5, but it belongs to the main VM. The worker's object
  // 5 must therefore be reported as missing instead of selecting the wrong one.
  panel.showObject('5', 'Summary', worker);
  expect(report.mock.calls).toEqual([[expect.stringContaining('No snapshot of this JavaScript VM')]]);
  panel.showObject('5', 'Summary', main);
  await expect.poll(selected).toContain('@5');
  // Still the one error from the worker's request, so the second search has reported nothing.
  expect(report).toHaveBeenCalledOnce();
});

test('the size of a heap is only shown if the target tells it', async () => {
  const isolates = IsolateManager.instance({forceNew: true});
  const {peer} = createTarget({type: Type.NODE});
  // The reply reads this variable each time it is asked, so assigning a new value is enough to
  // change the next update.
  let usedSize = 0;
  peer
    .on('Runtime.getIsolateId', () => ({id: 'VM'}))
    .on('Runtime.getHeapUsage', () => ({usedSize, totalSize: usedSize}));
  show();
  const sizes = () => deepQuery(panel.element, '.profile-memory-usage-item-size').map(cell => cell.textContent);
  const updated = () => isolates.once('MemoryChanged');
  await updated();
  // A size of 0 counts as not told and shows a dash. Later, 2,500,000 bytes become 2.5 MB, in
  // decimal units and with a no-break space.
  expect(sizes()).toEqual(['–', '–']);
  usedSize = 2_500_000;
  await updated();
  expect(sizes()).toEqual(['2.5\xa0MB', '2.5\xa0MB']);
});

test('snapshots outlive their VM, and are compared only with those of the same one', async () => {
  const main = createVM('main');
  const worker = createVM('worker', main.target());
  show();
  // Options that don't match give null, which becomes an empty array and vanishes in flatMap.
  const filters = () =>
    [...panel.element.querySelectorAll('option')].flatMap(({text}) => /^Objects allocated .*/.exec(text) ?? []);
  await takeSnapshot(main, 1);
  await takeSnapshot(worker, 2);
  // Snapshot 1 is of the other VM, so it is not offered for comparison with Snapshot 2.
  await expect.poll(filters).toEqual(['Objects allocated before Snapshot 2']);

  // So does a browser whose page goes to another site.
  main.resetProfiles();
  await takeSnapshot(main, 3);
  // After the reset, even Snapshot 1 of the same target is no longer comparable, yet the titles
  // below show that all three snapshots are still listed.
  await expect.poll(filters).toEqual(['Objects allocated before Snapshot 3']);
  expect(titles().map(({textContent}) => /Snapshot \d/.exec(textContent!)?.[0])).toEqual(
    [1, 2, 3].map(number => `Snapshot ${number}`),
  );
});

test('a long new name of a snapshot is shown from its start', async () => {
  show();
  await panel.loadFromFile(new File([snapshotText({root: {edges: ['leak']}, leak: {size: 1}})], 'one.heapsnapshot'));
  const [block] = titles();
  await userEvent.dblClick(block.querySelector('.title')!);
  // Twelve times twelve characters are far wider than the sidebar. The typed "!" then brings the
  // caret into view at the end, and the check that the block has scrolled makes sure that the
  // final 0 proves something.
  document.execCommand('insertText', false, 'a long name '.repeat(12));
  await userEvent.keyboard('!');
  expect(block.scrollLeft).toBeGreaterThan(0);
  await userEvent.keyboard('{Enter}');
  expect(block.scrollLeft).toBe(0);
});

test('for a target without documents, the list of detached elements says so', async () => {
  const model = createVM('main');
  show();
  Context.instance().setFlavor(HeapProfilerModel, model);
  const kind = await vi.waitUntil(() =>
    deepQuery(panel.element, 'label').find(({textContent}) => textContent?.includes('Detached elements')),
  );
  // Chooses this kind of profile before recording. The target is of type NODE, for which a message
  // is expected in place of a list.
  kind.click();
  panel.toggleRecord();
  await expect.poll(() => panel.element.deepTextContent()).toContain('The target has no documents');
});

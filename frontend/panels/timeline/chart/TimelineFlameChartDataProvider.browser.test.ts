/*
 * Browser tests of the main chart's data provider, run on small traces that are built in code and
 * then parsed. `createProvider` brings a provider into the state it has in the panel: bounds set
 * and the trace's modifications active before the model is handed over. Most checks read the
 * result back as titles per row through `rowsOf`, or from the groups of the timeline data. Some
 * act on an entry in between, and then read the rows again, because the indexes from before no
 * longer hold.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {AICallTree} from '#panels/timeline/forward/AICallTree.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {complete, instant, measure, PAGE_URL, pageStart, samples} from '#testing/traces.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {parseTrace} from '../LoadedTrace.ts';
import {TimelineFlameChartDataProvider} from './TimelineFlameChartDataProvider.ts';

/**
 * The three timings span 100 to 600, 300 to 800 and 700 to 800. So `after` overlaps only
 * `overlapping`, and fits into the row of `outer`.
 */
const EVENTS = [
  pageStart(),
  complete('RunTask', 100, 1000),
  complete('FunctionCall', 110, 980, {data: {}}),
  samples([
    [200, 'main render'],
    [900, 'main render'],
  ]),
  measure('outer', 100, 500),
  measure('overlapping', 300, 500),
  measure('after', 700, 100),
  measure('query', 100, 100, {rorezuvu: {track: 'Database'}}),
].flat();

async function createProvider(traceEvents = EVENTS): Promise<TimelineFlameChartDataProvider> {
  const trace = await parseTrace({traceEvents, metadata: {}}, {isFresh: false});
  BoundsManager.instance().resetWithNewBounds(trace.parsedTrace.Meta.traceBounds);
  // The provider finds the filter of hidden entries through the active modifications, so those of
  // this trace have to be active for `modifyTree` to reach them.
  trace.modifications.activate();
  const provider = new TimelineFlameChartDataProvider();
  provider.setModel(trace.parsedTrace, trace.entityMapper);
  return provider;
}

/** The titles in each row of the track whose name begins so. */
function rowsOf(provider: TimelineFlameChartDataProvider, track: string): string[] {
  const {entryLevels} = provider.timelineData()!;
  // A prefix is enough, as a track's name can go on after it, for instance with an id.
  const indexes = [...entryLevels.keys()].filter(index => provider.groupForEvent(index)?.name.startsWith(track));
  const rows = Map.groupBy(indexes, index => entryLevels[index]);
  // The map holds the rows in the order in which their first entry was appended, which need not be
  // the order of the levels.
  return [...rows].sort(([a], [b]) => a - b).map(([, row]) => row.map(index => provider.entryTitle(index)).join(', '));
}

registerExperiments();
beforeEach(() => {
  setUpPage({'annotations-hidden': false});
  createBindings();
});

test('calls nest under their task, and timings take the first row that is free', async () => {
  const provider = await createProvider();
  // Both samples have the same stack, so `main` and `render` show up once each, not once per
  // sample.
  expect(rowsOf(provider, 'Main')).toEqual(['Task', 'Function call', 'main', 'render']);
  expect(rowsOf(provider, 'Timings')).toEqual(['outer, after', 'overlapping']);
  expect(rowsOf(provider, 'Database')).toEqual(['query']);
});

test('the trace of another program opens at its first thread with events', async () => {
  const at = (pid: number, tid: number) => ({pid, tid});
  const {groups, selectedGroup} = (
    await createProvider([instant('mark', 1, {}, at(1, 1)), complete('work', 5, 50, {}, at(2, 2))])
  ).timelineData()!;
  expect(groups.filter(({expanded}) => expanded).map(({name}) => name)).toEqual(['Process (1)', 'Thread 1 (1)']);
  expect(selectedGroup?.name).toBe('Thread 1 (1)');
});

test('events without the ids of a process and a thread have a track', async () => {
  const {groups} = (
    await createProvider([complete('work', 5, 50, {}, {pid: undefined, tid: undefined})])
  ).timelineData()!;
  // Without ids the names carry no number, where the test above has `Process (1)`.
  expect(groups.map(({name}) => name)).toEqual(['Process', 'Thread']);
});

test('the children of a hidden entry move up, and it comes back when it is asked for', async () => {
  const provider = await createProvider();
  const index = [...provider.timelineData()!.entryLevels.keys()].find(each => provider.entryTitle(each) === 'main')!;
  // The event is kept rather than its index, since hiding it rebuilds the entries and shifts the
  // indexes.
  const main = provider.eventByIndex(index)!;
  provider.modifyTree('MERGE_FUNCTION', index);
  expect(rowsOf(provider, 'Main')).toEqual(['Task', 'Function call', 'render']);
  expect(provider.entryTitle(provider.revealedIndexForEvent(main)!)).toBe('main');
});

test('the calls of a script that is put on the ignore list become one entry', async () => {
  const provider = await createProvider();
  provider.timelineData();
  IgnoreListManager.instance().ignoreListURL(`${PAGE_URL}app.js`);
  // The rebuild waits for a microtask, so a listener that is added right after the change still
  // hears of it.
  await provider.once('DataChanged');
  // The first two rows are the task and the function call. `main` and `render` below them have
  // merged into a single row.
  expect(rowsOf(provider, 'Main').slice(2)).toEqual([expect.stringContaining('On ignore list')]);
});

test('the assistant can be asked about a call', async () => {
  const handleAction = vi.fn(() => true);
  registerActionExtension({
    actionId: 'morvish.performance-panel-context',
    category: 'GLOBAL',
    title: () => 'Ask AI',
    loadActionDelegate: async () => ({handleAction}),
  });
  ActionRegistry.instance({forceNew: true});
  const provider = await createProvider();
  const index = [...provider.timelineData()!.entryLevels.keys()].find(each => provider.entryTitle(each) === 'main')!;
  // No group has the index -1, so there are no actions for hiding calls and the menu holds just
  // the item of the assistant.
  const menu = provider.customizedContextMenu(new MouseEvent('contextmenu'), index, -1)!;
  const [item] = menu.buildDescriptor().subItems!;
  expect(item.label).toBe('Ask AI');
  menu.invokeHandler(item.id!);
  // The delegate is loaded asynchronously, so the handler runs some time after the click.
  await vi.waitFor(() => expect(handleAction).toHaveBeenCalled());
  expect(Context.instance().flavor(AICallTree)?.event).toBe(provider.eventByIndex(index));
});

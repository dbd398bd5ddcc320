/*
 * Checks how live locations follow a debugger position to its place in a file, and when their
 * update callbacks run and stop. Before each test the shared binding, model, peer, pool and files
 * are built anew, so positions and scripts can be made only inside a test. Apart from the first
 * test, a small source mapping leads from script ids to files. A test creates a location, which
 * calls its callback once, then asks the binding to update a script and compares the calls and the
 * resulting link text.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {createBindings} from '#testing/bindings.ts';
import type {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import type {DebuggerWorkspaceBinding} from './DebuggerWorkspaceBinding.ts';
import {type LiveLocation, LiveLocationPool} from './LiveLocation.ts';

let binding: DebuggerWorkspaceBinding;
let model: DebuggerModel;
let peer: ProtocolPeer;
let pool: LiveLocationPool;
let files: Record<string, UISourceCode>;

beforeEach(async () => {
  createSettings();
  registerModels();
  binding = createBindings().debuggerWorkspaceBinding;
  const created = createTarget();
  peer = created.peer;
  await peer.settled();
  model = created.target.model(DebuggerModel) as DebuggerModel;
  pool = new LiveLocationPool();
  const project = new MemoryProject();
  // The keys are script ids, so a script with any other id, such as 7, has no file here.
  files = Object.fromEntries(['1', '2', '3'].map(id => [id, project.add(`https://a.test/${id}.js`)]));
});

const at = (scriptId: string) => new RawLocation(model, scriptId, 4, 2);
const script = (scriptId: string) => ({debuggerModel: model, scriptId}) as Script;
/**
 * One way only: a script id picks the file and the line is kept, while the column is dropped. A
 * script without a file gives null.
 */
const map = () =>
  binding.addSourceMapping({
    uiLocationToRawLocations: () => [],
    uiLocationRangeToRawLocationRanges: () => null,
    rawLocationToUILocation: ({scriptId, lineNumber}) => files[scriptId]?.uiLocation(lineNumber) ?? null,
  });
/**
 * Gives null both for a missing location and for one that leads to no place.
 */
const shown = async (location: LiveLocation | null) => (await location?.uiLocation())?.linkText() ?? null;

test('there are no live locations for a removed debugger', async () => {
  // The target has to go first. A plain location is then refused with null, but the top frame of a
  // stack trace still yields an object, one without a place that counts as not ignored.
  model.target().dispose('closed');
  const update = vi.fn(async () => {});
  expect(await binding.createLiveLocation(at('1'), update, pool)).toBeNull();
  const top = await binding.createStackTraceTopFrameLiveLocation([at('1'), at('2')], update, pool);
  expect([await shown(top), await top.isIgnoreListed()]).toEqual([null, false]);
  expect(update).not.toHaveBeenCalled();
});

describe('a live location', () => {
  beforeEach(map);

  test('follows its script until it ends', async () => {
    const places: unknown[] = [];
    const update = async (location: LiveLocation) => void places.push(await shown(location));
    const location = await binding.createLiveLocation(at('1'), update, pool);
    // An unsaved change puts an asterisk before the name, so the second recorded place differs
    // from the first although the position is the same.
    files['1'].setWorkingCopy('');
    // The update of script 2 must not reach a location in script 1: one call from the creation and
    // one from script 1 make two places.
    await Promise.all([binding.updateLocations(script('1')), binding.updateLocations(script('2'))]);
    expect(places).toEqual(['1.js:5', '*1.js:5']);
    pool.disposeAll();
    await binding.updateLocations(script('1'));
    // Even a direct request does nothing once the pool has disposed the location.
    await location?.update();
    expect([places.length, location?.isDisposed()]).toEqual([2, true]);
  });

  test('is updated sequentially, once for each request', async () => {
    const steps: string[] = [];
    const update = async () => {
      steps.push('begin');
      await new Promise(resolve => setTimeout(resolve, 1));
      steps.push('end');
    };
    const location = await binding.createLiveLocation(at('1'), update, pool);
    const running = location?.update();
    // The requests overlap, as the first is not awaited before the others are made. The creation
    // and three requests give four runs, so eight steps, and strict alternation shows that no run
    // begins before the previous one has ended.
    await Promise.all([running, location?.update(), location?.update()]);
    expect(steps).toEqual(Array.from({length: 8}, (_, index) => (index % 2 ? 'end' : 'begin')));
  });

  test('of a call frame ends its updates with the pause', async () => {
    peer.emit('Debugger.scriptParsed', {
      scriptId: '1',
      url: 'https://a.test/1.js',
      startLine: 0,
      startColumn: 0,
      endLine: 9,
      endColumn: 0,
      executionContextId: 1,
      hash: '',
      buildId: '',
    });
    const [ofFrame, plain] = [vi.fn(async () => {}), vi.fn(async () => {})];
    // Script 7 was never parsed, so there is no location in a call frame for it.
    expect(await binding.createCallFrameLiveLocation(at('7'), ofFrame, pool)).toBeNull();
    const location = await binding.createCallFrameLiveLocation(at('1'), ofFrame, pool);
    await binding.createLiveLocation(at('1'), plain, pool);
    peer.emit('Debugger.resumed');
    await binding.updateLocations(script('1'));
    // Both callbacks ran once at creation. After the resume only the plain location still reacts
    // to its script, although the other one is not disposed.
    expect([ofFrame, plain].map(({mock}) => mock.calls.length)).toEqual([1, 2]);
    expect(location?.isDisposed()).toBe(false);
  });

  test('of a stack trace leads to the first frame that is not ignored', async () => {
    const update = vi.fn(async () => {});
    files['1'].markAsUnconditionallyIgnoreListed();
    const top = await binding.createStackTraceTopFrameLiveLocation(['1', '2', '3'].map(at), update, pool);
    expect(await shown(top)).toBe('2.js:5');
    expect(update).toHaveBeenCalledOnce();

    // With every frame ignored the location falls back to the first one, and reports that it is
    // ignored.
    files['2'].markAsUnconditionallyIgnoreListed();
    files['3'].markAsUnconditionallyIgnoreListed();
    await Promise.all(['1', '2', '3'].map(id => binding.updateLocations(script(id))));
    // Three scripts were updated, yet the callback is expected just once more. It may run after
    // the awaited updates, hence the wait.
    await vi.waitFor(() => expect(update).toHaveBeenCalledTimes(2));
    expect([await shown(top), await top.isIgnoreListed()]).toEqual(['1.js:5', true]);
    top.dispose();
    await binding.updateLocations(script('1'));
    expect(update).toHaveBeenCalledTimes(2);
  });
});

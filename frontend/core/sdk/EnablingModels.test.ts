/*
 * Tests three models that enable a protocol domain as soon as their target exists. Each test
 * registers one model, creates a target with a scripted peer, and then compares the methods that
 * the peer received. Events sent by the peer show what the model passes on to its listeners.
 * Registration has to come before the target, because autostarted models are created along with
 * it.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import {LogModel} from '#core/sdk/runtime/LogModel.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createTarget} from '#testing/targets.ts';
import {SDKModel} from './SDKModel.ts';

// The registry is shared by the whole module; a model left from an earlier test would start here
// too and add its own calls to the peer's list.
beforeEach(() => SDKModel.registeredModels.clear());

test('the log model enables, asks for violations and passes entries on', () => {
  SDKModel.register(LogModel, {capabilities: 0, autostart: true});
  const {target, peer} = createTarget();
  // Compares the whole list, so an extra call or another order fails as well.
  expect(peer.methods()).toEqual(['Log.enable', 'Log.startViolationsReport']);
  const entries: unknown[] = [];
  target.model(LogModel)?.addEventListener('EntryAdded', ({data}) => entries.push(data.entry));
  peer.emit('Log.entryAdded', {entry: {text: 'x'}});
  expect(entries).toEqual([{text: 'x'}]);
});

test('the issues model enables its domain once and has no target after it is disposed', async () => {
  SDKModel.register(IssuesModel, {capabilities: 0, autostart: true});
  const {target, peer} = createTarget();
  const model = target.model(IssuesModel) as IssuesModel;
  const issues = vi.fn();
  model.addEventListener('IssueAdded', issues);
  // The autostarted model has already enabled its domain; the single `Audits.enable` below shows
  // that asking again sends nothing.
  await model.ensureEnabled();
  peer.emit('Audits.issueAdded', {issue: {code: 'x'}});
  expect(peer.methods()).toEqual(['Audits.enable']);
  expect(issues).toHaveBeenCalledOnce();
  expect(model.getTargetIfNotDisposed()).toBe(target);
  target.dispose('');
  expect(model.getTargetIfNotDisposed()).toBeNull();
});

// Each row holds the peer's error, if any, and the arguments that the metrics call must then
// receive.
test.each([
  [undefined, [true, undefined]],
  ['no', [false, 'no']],
])('the app model reports how its start went (%s) and keeps the metadata', async (error, outcome) => {
  const finished = vi.spyOn(rnPerfMetrics, 'keldraSetClientMetadataFinished').mockImplementation(() => {});
  SDKModel.register(ReactNativeApplicationModel, {capabilities: 0, autostart: true, early: true});
  // The answer is prepared before the target exists, since the model starts together with it.
  const script = new ProtocolPeer().on('ReactNativeApplication.enable', () => {
    if (error) {
      throw new ProtocolFailure(error);
    }
    return {};
  });
  const {target, peer} = createTarget({peer: script});
  const model = target.model(ReactNativeApplicationModel) as ReactNativeApplicationModel;
  model.ensureEnabled();
  // Success or failure is known only after the peer has answered.
  await peer.settled();
  expect(peer.methods()).toEqual(['ReactNativeApplication.enable']);
  // Exactly one report, although the model was started by the target and asked again above.
  expect(finished.mock.calls).toEqual([outcome]);
  // Gives the next row a spy without recorded calls.
  finished.mockRestore();

  const seen: unknown[] = [];
  // Reads the cache inside the listener, which shows that it is filled before the event goes out.
  model.addEventListener('MetadataUpdated', () => seen.push(model.metadataCached));
  peer.emit('ReactNativeApplication.metadataUpdated', {appDisplayName: 'App'});
  expect(seen).toEqual([{appDisplayName: 'App'}]);
});

/*
 * Checks how the selector picks the current target and execution context as contexts appear,
 * vanish and are chosen by hand. Most tests drive it through a fake protocol peer: `announce`
 * emits the creation of a context, `choose` plays the developer, and `current` reads the result
 * from the shared `Context`. One test attaches to a real Node process instead. Every test starts
 * with fresh settings, a fresh `Context` and a fresh peer.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ExecutionContextSelector} from './ExecutionContextSelector.ts';

let context: Context;
let peer: ProtocolPeer;

const frame = (id: string) => ({id, loaderId: '', url: '', securityOrigin: '', mimeType: 'text/html'});

/**
 * A context counts as default exactly when a `frameId` is given. With a `sessionId` the event goes
 * to the child target of that session, without one to the root target.
 */
function announce(id: number, name: string, {frameId, sessionId}: {frameId?: string; sessionId?: string} = {}): void {
  peer.emit(
    'Runtime.executionContextCreated',
    {context: {id, name, origin: '', uniqueId: '', auxData: {isDefault: Boolean(frameId), frameId}}},
    sessionId,
  );
}
const current = () => context.flavor(ExecutionContext)?.name;
/**
 * Sets the flavor from outside the selector, which is what makes it count as the developer's
 * choice. A name that is not found sets null, which clears the current context.
 */
const choose = (target: Target, name: string) => {
  const contexts = TargetManager.instance()
    .targets()
    .flatMap(candidate => [...candidate.models().values()])
    .flatMap(model => ('executionContexts' in model ? (model.executionContexts as () => ExecutionContext[])() : []));
  context.setFlavor(ExecutionContext, contexts.find(one => one.target() === target && one.name === name) ?? null);
};

beforeEach(async () => {
  createSettings();
  registerModels();
  context = new Context();
  // The root session reports a frame `top` with a child frame `child`; a child session reports a
  // frame whose parent is `top`. Only `top` can therefore pass as an outermost frame.
  peer = new ProtocolPeer().on('Page.getResourceTree', (_params, {sessionId}) => ({
    frameTree: sessionId
      ? {frame: {...frame('inner'), parentId: 'top'}, resources: []}
      : {
          frame: frame('top'),
          childFrames: [{frame: {...frame('child'), parentId: 'top'}, resources: []}],
          resources: [],
        },
  }));
  // Nothing keeps the selector in a variable: it works through the listeners that its constructor
  // adds, and it has to exist before a test creates its targets.
  new ExecutionContextSelector(TargetManager.instance(), context);
});

test('the first target and its first context are current; the main frame takes over', async () => {
  const {target} = createTarget({peer, name: 'Main'});
  // Lets the resource tree arrive. Until it has, no frame can be looked up and `top` would not be
  // recognised as the main frame.
  await peer.settled();
  expect(context.flavor(Target)).toBe(target);
  announce(4, 'RorEzuvu Performance Metrics');
  // The inspector's own context is not offered, so nothing is selected although a context exists.
  expect(current()).toBeUndefined();
  announce(1, 'extension');
  expect(current()).toBe('extension');
  announce(2, 'main', {frameId: 'top'});
  announce(3, 'child', {frameId: 'child'});
  // `main` replaced `extension` because nobody had chosen by hand; `child` is a default context
  // too, but not of an outermost frame.
  expect(current()).toBe('main');
});

test('what the developer chose is chosen again after a reload, whatever comes first', async () => {
  const {target} = createTarget({peer, name: 'Main'});
  await peer.settled();
  announce(1, 'main', {frameId: 'top'});
  announce(2, 'child', {frameId: 'child'});
  choose(target, 'child');
  peer.emit('Runtime.executionContextsCleared');
  expect(current()).toBeUndefined();
  announce(3, 'main', {frameId: 'top'});
  expect(current()).toBe('main');
  announce(4, 'child anew', {frameId: 'child'});
  // The name of the context differs, but target name and frame id again give `Main:child`, and
  // that is what is compared.
  expect(current()).toBe('child anew');
});

test('once somebody has chosen, a worker is not taken by itself', async () => {
  const {target} = createTarget({peer, name: 'Main'});
  const worker = createTarget({parentTarget: target, type: Type.Worker}).target;
  await peer.settled();
  announce(1, 'main', {frameId: 'top'});
  announce(2, 'child', {frameId: 'child'});
  choose(target, 'child');
  peer.emit('Runtime.executionContextsCleared');
  announce(1, 'worker', {sessionId: `session-${worker.id()}`});
  // A remembered choice exists and a worker is not a page-like type, so its new context is not
  // even considered.
  expect(current()).toBeUndefined();
});

test('a worker that stands in for a frame that is gone gives way to the page', async () => {
  const {target} = createTarget({peer, name: 'Main'});
  const worker = createTarget({parentTarget: target, type: Type.ServiceWorker}).target;
  await peer.settled();
  announce(1, 'worker', {sessionId: `session-${worker.id()}`});
  announce(1, 'main', {frameId: 'top'});
  announce(2, 'child', {frameId: 'child'});
  choose(target, 'child');
  peer.emit('Runtime.executionContextsCleared');
  // Clearing the page's contexts destroys the current one, and the worker's is the only one left
  // to replace it.
  expect(current()).toBe('worker');
  announce(3, 'main', {frameId: 'top'});
  expect(current()).toBe('main');
});

test('in a Node process, only the program itself is chosen, not what it has made with "node:vm"', async () => {
  const program = `const page = require('node:vm').createContext({}, {name: 'jsdom'}); setInterval(() => page, 1000);`;
  const {target} = await attachToNode(program, {waits: false});
  // Waits for both contexts, the program's own and the one made with `node:vm`, so that the
  // selector has had the chance to take the wrong one.
  await vi.waitUntil(() => target.model(RuntimeModel)?.executionContexts().length === 2);
  expect(context.flavor(ExecutionContext)?.isDefault).toBe(true);
  choose(target, 'jsdom');
  expect(current()).toBe('jsdom');
});

test('current target and context follow each other, and what is gone is replaced', async () => {
  const {target} = createTarget({peer, name: 'Main'});
  const worker = createTarget({parentTarget: target, type: Type.Worker}).target;
  const silent = createTarget({parentTarget: target, type: Type.Worker}).target;
  await peer.settled();
  announce(1, 'main', {frameId: 'top'});
  announce(1, 'worker', {sessionId: `session-${worker.id()}`});
  context.setFlavor(Target, worker);
  expect(current()).toBe('worker');
  context.setFlavor(Target, silent);
  // `silent` has no context to switch to, so the target changes while the context stays where it
  // was.
  expect(current()).toBe('worker');
  choose(worker, 'worker');
  worker.dispose('closed');
  expect([current(), context.flavor(Target)]).toEqual(['main', target]);
});

/*
 * Tests how child targets are created, named, updated and ended. A simulated peer emits protocol
 * events, and the tests look at the resulting targets and at the requests that were sent. Each
 * test starts with an emptied model registry and a new root target. Where an answer or a promise
 * is involved, the test lets the peer settle before it checks the outcome.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createTarget} from '#testing/targets.ts';
import {ChildTargetManager} from './ChildTargetManager.ts';
import {type Target, Type} from './Target.ts';

/**
 * Has just what the manager needs from a resource tree: a main frame, and a spy that records page
 * changes. Event handling comes from the base class.
 */
class ResourceTreeModel extends SDKModel {
  static readonly modelName = 'ResourceTreeModel';
  readonly mainFrame = {id: 'frame'};
  readonly primaryPageChanged = vi.fn();
}

let target: Target;
let peer: ProtocolPeer;
let children: ChildTargetManager;

beforeEach(() => {
  // The registry is static, so models registered by an earlier test would otherwise carry over to
  // the next one.
  SDKModel.registeredModels.clear();
  SDKModel.register(ResourceTreeModel, {capabilities: 0, autostart: false});
  // Called without a callback, which also clears one that an earlier test has installed.
  ChildTargetManager.install();
  ({target, peer} = createTarget());
  children = target.model(ChildTargetManager) as ChildTargetManager;
});

const info = (targetId: string, type: string, url = '', title = '', subtype?: string) => {
  return {targetId, type, url, title, subtype, attached: true, canAccessOpener: false};
};
/**
 * The session id is what later ties a detachment to its child, so each test picks a different one
 * for each child.
 */
const attach = (targetInfo: object, sessionId: string, waitingForDebugger = false) =>
  peer.emit('Target.attachedToTarget', {sessionId, targetInfo, waitingForDebugger});

test('asks for related targets, and for others only from the top', () => {
  const location = {locations: [{host: 'localhost', port: 9229}]};
  const autoAttach = {autoAttach: true, waitForDebuggerOnStart: true, flatten: true};
  expect(peer.requests.map(({method, params}) => [method, params])).toEqual([
    ['Target.setAutoAttach', autoAttach],
    ['Target.setDiscoverTargets', {discover: true}],
    ['Target.setRemoteLocations', location],
  ]);
  // The parent of this child is a frame, so the child only asks for its own related targets, in
  // its own session. The first three requests are those of the root.
  attach(info('f', 'iframe'), 'F');
  expect(peer.requests.slice(3)).toEqual([{id: 4, sessionId: 'F', method: 'Target.setAutoAttach', params: autoAttach}]);
});

// The columns are protocol type, URL, title, expected name and expected type. A worker's title is
// used only if it differs from the URL, and a page's title isn't used at all. One of the browser's
// own pages counts as a frame in spite of its type "other".
test.each([
  ['worker', 'http://h/w.js', 'Reader', 'Reader', Type.Worker],
  ['worker', 'http://h/w.js', 'http://h/w.js', 'w.js', Type.Worker],
  ['page', 'http://h/p', 'Title', '', Type.FRAME],
  ['other', 'vavezo://print/', '', '', Type.FRAME],
  ['other', 'http://h/print/x', '', 'x', Type.BROWSER],
  ['service_worker', 'http://h/sw.js#1', '', 'sw.js#1', Type.ServiceWorker],
])('a %s at %s, titled "%s", is called "%s"', (protocolType, url, title, name, type) => {
  attach(info('c', protocolType, url, title), 'C');
  const [child] = children.childTargets();
  expect([child.name(), child.type(), child.parentTarget()]).toEqual([name, type, target]);
});

test('nameless targets are counted over all managers', () => {
  attach(info('a', 'other', 'no url'), 'A');
  attach(info('b', 'other', 'no url'), 'B');
  // The number follows the "#". The counter belongs to the module and isn't reset between tests,
  // so only the step from one name to the next can be checked.
  const [a, b] = children.childTargets().map(child => Number(child.name().slice(1)));
  expect(b).toBe(a + 1);
});

test('a child runs after the callback has finished, and ends with its session', async () => {
  // Replaced by the function that resolves the callback's promise, as soon as the callback has
  // been called.
  let goOn = () => {};
  ChildTargetManager.install(() => new Promise(resolve => (goOn = resolve)));
  attach(info('w', 'worker'), 'W', true);
  await peer.settled();
  // The callback's promise is still open, so the child must not have been told to run.
  expect(peer.methods()).not.toContain('Runtime.runIfWaitingForDebugger');
  goOn();
  await peer.settled();
  expect(peer.requests.at(-1)).toMatchObject({method: 'Runtime.runIfWaitingForDebugger', sessionId: 'W'});
  const [child] = children.childTargets();
  peer.emit('Target.detachedFromTarget', {sessionId: 'W'});
  // The session has already ended, so the second report finds no child and must change nothing.
  peer.emit('Target.detachedFromTarget', {sessionId: 'W'});
  expect(child.isDisposed()).toBe(true);
  expect(children.childTargets()).toEqual([]);
});

test('the end of the connection ends every target', () => {
  attach(info('f', 'iframe'), 'F');
  attach(info('w', 'worker'), 'W');
  peer.close();
  // The root is gone too, not only its children.
  expect(target.targetManager().targets()).toEqual([]);
});

test('known targets are announced, crashed ones marked', () => {
  const known: string[][] = [];
  target
    .targetManager()
    .addEventListener('AvailableTargetsChanged', ({data}) => known.push(data.map(({title}) => title)));
  attach(info('f', 'iframe'), 'F');
  const [child] = children.childTargets();
  peer.emit('Target.targetCreated', {targetInfo: info('f', 'iframe', '', 'one')});
  peer.emit('Target.targetCrashed', {targetId: 'f'});
  // No child has this id, so the report must be ignored without an error.
  peer.emit('Target.targetCrashed', {targetId: 'unknown'});
  expect(child.hasCrashed()).toBe(true);
  // New information also takes the crash mark away.
  peer.emit('Target.targetInfoChanged', {targetInfo: info('f', 'iframe', '', 'two')});
  expect([child.hasCrashed(), child.targetInfo()?.title]).toEqual([false, 'two']);
  peer.emit('Target.targetDestroyed', {targetId: 'f'});
  // There is one list each for the created, the changed and the destroyed target. Attaching and
  // crashing announce nothing.
  expect(known).toEqual([['one'], ['two'], []]);
});

test('a prepared page that is shown becomes the main one', () => {
  attach(info('p', 'page', 'http://h/', '', 'prerender'), 'P');
  const [child] = children.childTargets();
  peer.emit('Target.targetInfoChanged', {targetInfo: info('p', 'page', 'http://h/')});
  // The subtype is already gone by now, so this report must not count as a second activation. That
  // is why exactly one call is expected below.
  peer.emit('Target.targetInfoChanged', {targetInfo: info('p', 'page', 'http://h/')});
  expect(child.name()).toBe('Main');
  const tree = child.model(ResourceTreeModel);
  expect(tree?.primaryPageChanged.mock.calls).toEqual([[tree?.mainFrame, 'Activation']]);
});

test('a parallel session reaches the own target and leaves it alone when it ends', async () => {
  // The first answer gives the manager the id of its own target, by which it recognises the
  // parallel session later.
  peer
    .on('Target.getTargetInfo', {targetInfo: info('own', 'page')})
    .on('Target.attachToTarget', {sessionId: 'P'})
    .on('Page.enable', {});
  const messages: unknown[] = [];
  const {connection, sessionId} = await children.createParallelConnection(message => messages.push(message));
  // The browser reports a parallel session like any other attachment. The target id is the
  // manager's own, so no child may be created.
  attach(info('own', 'page'), 'P');
  expect(children.childTargets()).toEqual([]);

  // Drops whatever arrived earlier, so that only the answer to the command is compared.
  messages.length = 0;
  connection.sendRawMessage('{"id":1000,"method":"Page.enable"}');
  await peer.settled();
  expect(messages).toEqual([{id: 1000, sessionId, result: {}}]);
  await connection.disconnect();
  expect(peer.sent('Target.detachFromTarget')).toEqual([{sessionId: 'P'}]);
  // The session is listed as a parallel one, so its end must not end a target.
  peer.emit('Target.detachedFromTarget', {sessionId: 'P'});
  expect(target.isDisposed()).toBe(false);
});

test('a backend without sessions gives no parallel one', async () => {
  // Without target information the id stays empty, and the attempt to attach still goes ahead. Its
  // refusal is what the caller gets to see.
  for (const method of ['Target.getTargetInfo', 'Target.attachToTarget']) {
    peer.on(method, () => {
      throw new ProtocolFailure('not supported');
    });
  }
  await expect(children.createParallelConnection(() => {})).rejects.toThrow('not supported');
});

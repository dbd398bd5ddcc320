/*
 * Checks how the target manager announces targets and models, moves its scope, and suspends or
 * attaches targets. Before each test the model registry is refilled with two classes and the
 * manager is replaced, so no targets carry over. Several tests collect notifications in one log
 * and compare the whole of it, which makes their order part of the expectation. `log.splice(0)`
 * returns the entries and empties the log, so the next check sees only later calls.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {createTarget} from '#testing/targets.ts';
import {Capability, type Target, Type} from './Target.ts';
import {TargetManager} from './TargetManager.ts';

class Started extends SDKModel<{Changed: number}> {
  /**
   * The `string` annotation keeps this from having the literal type 'Started', which `nameOf`
   * would otherwise claim to return for every model.
   */
  static readonly modelName: string = 'Started';
}
class Asked extends SDKModel<{Changed: number}> {
  static readonly modelName = 'Asked';
}

let manager: TargetManager;
let log: string[];

/** Records its calls under this name. */
const observer = (name = '') => ({
  targetAdded: (target: Target) => log.push(`${name}+${target.id()}`),
  targetRemoved: (target: Target) => log.push(`${name}-${target.id()}`),
  modelAdded: (model: SDKModel) => log.push(`${name}+${model.target().id()}.${nameOf(model)}`),
  modelRemoved: (model: SDKModel) => log.push(`${name}-${model.target().id()}.${nameOf(model)}`),
});
const nameOf = (model: SDKModel) => (model.constructor as typeof Started).modelName;

beforeEach(() => {
  log = [];
  SDKModel.registeredModels.clear();
  // Started needs no capability, so every target gets it at creation. Asked needs DOM and doesn't
  // start by itself: it appears once it is requested, observed or listened to.
  SDKModel.register(Started, {capabilities: 0, autostart: true});
  SDKModel.register(Asked, {capabilities: Capability.DOM, autostart: false});
  manager = TargetManager.instance({forceNew: true});
});

test('a target comes before its models and goes after them', () => {
  const watch = observer();
  manager.observeTargets(watch);
  manager.observeModels(Started, watch);
  manager.observeModels(Asked, watch);
  expect(() => manager.observeTargets(watch)).toThrow('Observer can only be registered once');
  const {target} = createTarget();
  // Asked is here only because it was already observed when the target was created.
  expect(log.splice(0)).toEqual(['+main', '+main.Started', '+main.Asked']);
  target.dispose('');
  expect(log).toEqual(['-main.Started', '-main.Asked', '-main']);
  expect(manager.rootTarget()).toBeNull();
  // Removing the scope target doesn't reset the scope.
  expect(manager.scopeTarget()).toBe(target);
});

test('a later observer is notified of existing targets, and missing models are created', () => {
  const {target} = createTarget();
  createTarget({id: 'node', type: Type.NODE, parentTarget: target});
  const watch = observer();
  manager.observeTargets(watch);
  manager.observeModels(Asked, watch);
  // The Node target has only JS and NETWORK, so it gets no Asked model.
  expect(log.splice(0)).toEqual(['+main', '+node', '+main.Asked']);
  manager.unobserveTargets(watch);
  manager.unobserveModels(Asked, watch);
  const {target: later} = createTarget({parentTarget: target});
  expect(log).toEqual([]);
  // With its last observer gone, Asked no longer counts as observed, and a new target isn't given
  // one.
  expect(later.models().has('Asked')).toBe(false);
});

test('a model listener hears the models of all targets, or of the scope alone', () => {
  const {target: main} = createTarget();
  const heard: string[] = [];
  const all = ({data}: {data: number}) => heard.push(`all ${data}`);
  manager.addModelListener(Asked, 'Changed', all);
  manager.addModelListener(Asked, 'Changed', ({data}) => heard.push(`scoped ${data}`), null, {scoped: true});
  const {target: other} = createTarget({id: 'other'});
  main.model(Asked)?.dispatchEventToListeners('Changed', 1);
  other.model(Asked)?.dispatchEventToListeners('Changed', 2);
  // Event 2 comes from a second root page outside the scope, which is still main, so only the
  // unscoped listener hears it.
  expect(heard.splice(0)).toEqual(['all 1', 'scoped 1', 'all 2']);
  manager.removeModelListener(Asked, 'Changed', all);
  // The second removal finds no record and changes nothing.
  manager.removeModelListener(Asked, 'Changed', all);
  main.model(Asked)?.dispatchEventToListeners('Changed', 3);
  main.dispose('');
  main.model(Asked)?.dispatchEventToListeners('Changed', 4);
  // Event 4 is missing because disposing main took the remaining listener off its model.
  expect(heard).toEqual(['scoped 3']);
});

describe('the scope', () => {
  test('moves scoped observers from one tree of targets to the other', () => {
    const scoped = observer('s');
    manager.observeTargets(scoped, {scoped: true});
    manager.observeModels(Started, scoped, {scoped: true});
    manager.observeTargets(observer('all'));
    const {target: main} = createTarget();
    createTarget({id: 'worker', type: Type.Worker, parentTarget: main});
    // A second root page isn't the primary one, so the scope stays at main and only the unscoped
    // observer is told.
    const {target: second} = createTarget({id: 'second'});
    // The first target is announced before it becomes the scope.
    expect(log.splice(0)).toEqual([
      'all+main',
      's+main',
      's+main.Started',
      's+worker',
      'all+worker',
      's+worker.Started',
      'all+second',
    ]);
    manager.addScopeChangeListener(() => log.push('changed'));
    manager.setScopeTarget(second);
    // Setting the current scope again returns early; otherwise 'changed' would be logged twice.
    manager.setScopeTarget(second);
    expect(log.splice(0)).toEqual([
      's-main.Started',
      's-main',
      's-worker.Started',
      's-worker',
      's+second',
      's+second.Started',
      'changed',
    ]);
    main.dispose('');
    // Main had already left the scope, so the scoped observer isn't told of its removal.
    expect(log).toEqual(['all-main']);
    expect(manager.isInScope(null)).toBe(false);
  });

  test('is the primary page under a tab, not one that is only prepared', () => {
    const {target: tab} = createTarget({type: Type.TAB});
    expect(manager.scopeTarget()).toBeNull();
    createTarget({id: 'prepared', subtype: 'prerender', parentTarget: tab});
    expect(manager.scopeTarget()).toBeNull();
    const {target: page} = createTarget({id: 'page', parentTarget: tab});
    // This page would qualify too, but the first match in creation order wins.
    createTarget({id: 'later', parentTarget: tab});
    expect(manager.primaryPageTarget()).toBe(page);
    expect(manager.scopeTarget()).toBe(page);
  });

  test('tells the host which address is inspected', () => {
    const shown = vi.spyOn(InspectorFrontendHostInstance, 'inspectedURLChanged').mockImplementation(() => {});
    const {target} = createTarget();
    const {target: other} = createTarget({id: 'other'});
    other.setInspectedURL('http://other/');
    expect(shown).not.toHaveBeenCalled();
    target.setInspectedURL('http://main/');
    manager.setScopeTarget(other);
    // The second call comes from the scope change, because the other target already had an address
    // by then.
    expect(shown.mock.calls).toEqual([['http://main/'], ['http://other/']]);
    // This follows the root target, not the scope.
    expect(manager.inspectedURL()).toBe('http://main/');
  });
});

test('all targets are suspended and resumed once, later ones begin suspended', async () => {
  const {target} = createTarget();
  const changed = vi.fn();
  manager.addEventListener('SuspendStateChanged', changed);
  await manager.suspendAllTargets('why');
  await manager.suspendAllTargets('why');
  expect(changed).toHaveBeenCalledOnce();
  expect(target.suspended()).toBe(true);
  // A new target takes over the manager's suspended state when it is constructed.
  const {target: later} = createTarget({parentTarget: target});
  expect(later.suspended()).toBe(true);
  await manager.resumeAllTargets();
  expect([target.suspended(), later.suspended(), manager.allTargetsSuspended()]).toEqual([false, false, false]);
});

test('a connection to the browser attaches what the host names', async () => {
  const {peer} = createTarget();
  expect(await manager.maybeAttachInitialTarget()).toBe(false);
  expect(manager.browserTarget()).toBeNull();
  Runtime.setQueryParamForTesting('browserConnection', 'true');
  vi.spyOn(InspectorFrontendHostInstance, 'initialTargetId').mockResolvedValue('first');
  expect(await manager.maybeAttachInitialTarget()).toBe(true);
  Runtime.setQueryParamForTesting('browserConnection', '');
  expect(peer.sent('Target.autoAttachRelated')).toEqual([{targetId: 'first', waitForDebuggerOnStart: true}]);
  // The one target is that of `createTarget`; the browser target isn't in the manager's set.
  expect(manager.targets()).toHaveLength(1);
});

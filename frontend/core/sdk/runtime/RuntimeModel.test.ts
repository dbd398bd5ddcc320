/*
 * Tests the runtime model against a simulated backend. `peer.emit` plays events to the model,
 * `peer.on` sets the reply to a method, and `peer.sent` gives the parameters of the requests that
 * were made. The setup creates a new peer, target and model for each test, so contexts and
 * recorded requests don't carry over. The cases follow execution contexts from creation to
 * removal, then evaluation and release, requests made by the app, and the behaviour when a backend
 * refuses a method.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {RuntimeModel} from './RuntimeModel.ts';

let peer: ProtocolPeer;
let target: Target;
let runtimeModel: RuntimeModel;

/**
 * The unique id is empty by default, so evaluation has to fall back to the numeric id. Tests that
 * need another origin or unique id spread this result and replace the field.
 */
const context = (id: number, name = '', auxData?: object) => ({id, name, origin: '', uniqueId: '', auxData});
const create = (...contexts: Array<ReturnType<typeof context>>) => {
  for (const description of contexts) {
    peer.emit('Runtime.executionContextCreated', {context: description});
  }
};
const names = () => runtimeModel.executionContexts().map(({name}) => name);
/**
 * Used as a reply, this makes the backend refuse the method; "no" is the error text that callers
 * then see.
 */
const fail = () => {
  throw new ProtocolFailure('no');
};

beforeEach(() => {
  createSettings();
  registerModels();
  peer = new ProtocolPeer();
  ({target} = createTarget({peer}));
  runtimeModel = target.model(RuntimeModel) as RuntimeModel;
});

describe('execution contexts', () => {
  test('are sorted, with the default one first', () => {
    // Context 3 has no `auxData` at all and counts as the default one. Context 1 has it, but
    // without `isDefault`, and doesn't count, which is why no default remains once 3 is destroyed.
    create(context(1, 'b', {}), context(2, 'a', {isDefault: false}), context(3, 'main'));
    expect(names()).toEqual(['main', 'a', 'b']);
    expect(runtimeModel.defaultExecutionContext()?.id).toBe(3);
    peer.emit('Runtime.executionContextDestroyed', {executionContextId: 3});
    // An id that was never created must be ignored.
    peer.emit('Runtime.executionContextDestroyed', {executionContextId: 99});
    expect(runtimeModel.defaultExecutionContext()).toBeNull();
  });

  test('have readable names, also where the runtime spoils them', () => {
    // U+FFE4 is "ä" (U+00E4) with the upper byte filled with ones, and has to be repaired. The
    // other two names must stay as they are: one mixes a correct "ä" with Chinese, and "ﾀ" is
    // U+FF80, in the same range as spoilt characters, but is followed by U+FF7D and U+FF78, which
    // are below it.
    create(context(1, 'Z\uffe4hler'), context(2, '计数 ä'), context(3, 'ﾀｽｸ'));
    expect(names().sort()).toEqual(['Zähler', '计数 ä', 'ﾀｽｸ']);
  });

  test('of the page precede those of its frames, and these those of workers', () => {
    // Creates a child target with a runtime model of its own and adds the context by a direct
    // call. The context is named after the target's type, so the sorted names show the order of
    // the types.
    const contextOf = (type: Type) => {
      const child = createTarget({parentTarget: target, type}).target;
      const model = child.model(RuntimeModel) as RuntimeModel;
      model.executionContextCreated(context(1, type) as Protocol.Runtime.ExecutionContextDescription);
      return model.executionContexts()[0];
    };
    create(context(1, 'page'));
    // The contexts start in nearly the reverse of the expected order, so a comparator that did
    // nothing would fail.
    const contexts = [Type.Worker, Type.ServiceWorker, Type.FRAME].map(contextOf);
    contexts.push(runtimeModel.executionContexts()[0]);
    contexts.sort(runtimeModel.executionContextComparator());
    expect(contexts.map(({name}) => name)).toEqual(['page', 'frame', 'service-worker', 'worker']);
  });

  test('are all removed together, after the debugger was notified', () => {
    const log: string[] = [];
    create(context(1, 'b', {}), context(2, 'a', {}));
    target.model(DebuggerModel)?.addEventListener('GlobalObjectCleared', () => log.push('debugger'));
    runtimeModel.addEventListener('ExecutionContextDestroyed', ({data}) => log.push(data.name));
    peer.emit('Runtime.executionContextsCleared');
    // The debugger comes first, while the contexts follow in sorted order, not in the order of
    // creation, which was "b", "a".
    expect(log).toEqual(['debugger', 'a', 'b']);
    expect(names()).toEqual([]);
  });

  test('are labelled by name, URL or a custom text', () => {
    create(context(1, 'App'), {...context(2), origin: 'https://a.example/x/page.html#top'}, context(3));
    // The name wins. Without one, the last part of the URL is used, including the fragment, and
    // with neither the label is empty.
    expect([1, 2, 3].map(id => runtimeModel.executionContext(id)?.label())).toEqual(['App', 'page.html#top', '']);
    const changed = vi.fn();
    runtimeModel.addEventListener('ExecutionContextChanged', changed);
    runtimeModel.executionContext(3)?.setLabel('Third');
    expect(runtimeModel.executionContext(3)?.label()).toBe('Third');
    expect(changed).toHaveBeenCalledOnce();
  });
});

describe('evaluation', () => {
  test('identifies its context as precisely as the backend allows', async () => {
    // Just the first context has a unique id, so the two requests below show both ways to address
    // a context.
    create({...context(1), uniqueId: 'u1'}, context(2));
    const reply = {result: {type: 'number', value: 2}};
    peer.on('Runtime.evaluate', reply).on('Runtime.callFunctionOn', reply);
    const [unique, plain] = [1, 2].map(id => runtimeModel.executionContext(id)!);
    expect(await unique.evaluate({expression: ''}, true, false)).toMatchObject({object: {value: 2}});
    await plain.evaluate({expression: '1'}, false, false);
    const [first, second] = peer.sent('Runtime.evaluate');
    // The empty expression was sent as `this`. The second argument of `evaluate` arrives as
    // `userGesture`.
    expect(first).toMatchObject({expression: 'this', uniqueContextId: 'u1', userGesture: true});
    expect(second).toMatchObject({expression: '1', contextId: 2});
    await plain.callFunctionOn({functionDeclaration: '() => 1'});
    expect(peer.sent('Runtime.callFunctionOn')[0]).toMatchObject({executionContextId: 2});
  });

  test('returns an error if nothing ran, and distinguishes side effects from other exceptions', async () => {
    create(context(1));
    peer.on('Runtime.evaluate', fail);
    // Keeps the expected failure out of the test output if it is logged.
    const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(await runtimeModel.executionContext(1)!.evaluate({expression: 'x'}, false, false)).toEqual({error: 'no'});
    errors.mockRestore();
    const thrown = (description: string) => ({
      object: runtimeModel.createRemoteObjectFromPrimitiveValue(1),
      exceptionDetails: {exception: {type: 'object', description}} as Protocol.Runtime.ExceptionDetails,
    });
    const marker = 'EvalError: Possible side-effect in debug-evaluate';
    expect(RuntimeModel.isSideEffectFailure(thrown(marker))).toBe(true);
    // The marker has to be at the start of the description. An app's own error that merely quotes
    // it is an ordinary exception.
    expect(RuntimeModel.isSideEffectFailure(thrown(`Error: ${marker}`))).toBe(false);
    // A result with `error` means that nothing ran, so its text isn't examined.
    expect(RuntimeModel.isSideEffectFailure({error: marker})).toBe(false);
  });

  test('leaves nothing behind once its result is released', async () => {
    const object = runtimeModel.createRemoteObject({type: 'object', objectId: 'a'});
    const exception = {type: 'object', objectId: 'b'};
    runtimeModel.releaseEvaluationResult({object, exceptionDetails: {exception} as Protocol.Runtime.ExceptionDetails});
    // The thrown object holds a handle of its own and must be released in addition to the result.
    expect(peer.sent('Runtime.releaseObject')).toEqual([{objectId: 'a'}, {objectId: 'b'}]);
  });
});

describe('the app asks', () => {
  // 7 is the id of the context that asks; the query test expects it back in the event.
  const inspect = (object: object, hints: object) => runtimeModel.inspectRequested(object as never, hints, 7);

  test('to copy a value', async () => {
    registerSettingExtension({settingName: 'text-editor-indent', settingType: 'enum', defaultValue: '  '});
    moduleSetting('custom-formatters');
    const copyText = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue(undefined);
    const hints = {copyToClipboard: true};
    await inspect({type: 'string', value: 'text'}, hints);
    await inspect({type: 'object', subtype: 'null', value: null}, hints);
    await inspect({type: 'number', unserializableValue: 'NaN'}, hints);
    // Two copies for three requests: null is skipped, and NaN, which has no JSON form, is copied
    // as its text.
    expect(copyText.mock.calls).toEqual([['text'], ['NaN']]);
    copyText.mockRestore();
  });

  test('for the objects of a prototype', async () => {
    const found = vi.fn();
    runtimeModel.addEventListener('QueryObjectRequested', ({data}) =>
      found(data.objects.objectId, data.executionContextId),
    );
    peer.on('Runtime.queryObjects', {objects: {type: 'object', objectId: 'list'}});
    await inspect({type: 'object', objectId: 'proto'}, {queryObjects: true});
    expect(found).toHaveBeenCalledWith('list', 7);
    // The prototype is released once the query is done. The list isn't, because it was handed to
    // the listener.
    expect(peer.sent('Runtime.releaseObject')).toEqual([{objectId: 'proto'}]);

    // A new console instance, so that messages from elsewhere can't be among those compared.
    const messages = Console.instance({forceNew: true}).messages();
    // A primitive has no object id and can't serve as a prototype, so an error is logged instead
    // of a query being sent.
    await inspect({type: 'number', value: 1}, {queryObjects: true});
    expect(messages).toMatchObject([{text: 'Prototype should be an Object.', level: 'error'}]);
  });
});

test('custom formatters follow their setting while the target lives', async () => {
  const setting = moduleSetting<boolean>('custom-formatters');
  // While the setting is off, nothing is sent; the backend hears of it on a change.
  expect(peer.sent('Runtime.setCustomObjectFormatterEnabled')).toEqual([]);
  setting.set(true);
  setting.set(false);
  await peer.settled();
  target.dispose('');
  // This change comes after disposal and must not be sent, so the list below ends with the second
  // request.
  setting.set(true);
  expect(peer.sent('Runtime.setCustomObjectFormatterEnabled')).toEqual([{enabled: true}, {enabled: false}]);
});

test('a backend without isolates gives the id of the target', async () => {
  peer.on('Runtime.getIsolateId', {id: 'isolate'}).on('Runtime.getHeapUsage', fail);
  expect([await runtimeModel.isolateId(), await runtimeModel.heapUsage()]).toEqual(['isolate', null]);
  // Replaces the earlier reply. The isolate id then falls back to the target's id, whereas heap
  // usage has no substitute and gives null.
  peer.on('Runtime.getIsolateId', fail);
  expect(await runtimeModel.isolateId()).toBe('main');
});

test('an exception is told in one line', () => {
  const text = (description?: string) =>
    RuntimeModel.simpleTextFromException({
      text: 'Uncaught',
      ...(description && {exception: {type: 'object', description}}),
    } as Protocol.Runtime.ExceptionDetails);
  // Without an exception object, the text stands alone. Otherwise the first line of the
  // description is appended and the stack below it is dropped.
  expect([text(), text('Error: x\n  at a.js')]).toEqual(['Uncaught', 'Uncaught Error: x']);
});

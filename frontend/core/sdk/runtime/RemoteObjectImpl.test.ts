/*
 * Tests remote objects and their wrappers for arrays, buffers, functions and errors against a
 * simulated protocol connection. `peer.on()` sets the reply to a method, and a later call for the
 * same method replaces it; `peer.sent()` returns the parameters of the requests made so far. So
 * the tests can check the result as well as which requests led to it, and how many. The peer and
 * the runtime model are shared variables that are replaced before each test.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ProtocolFailure, ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {RemoteArray} from './RemoteArray.ts';
import {RemoteArrayBuffer} from './RemoteArrayBuffer.ts';
import {RemoteError} from './RemoteError.ts';
import {RemoteFunction} from './RemoteFunction.ts';
import {RemoteObject} from './RemoteObject.ts';
import {RuntimeModel} from './RuntimeModel.ts';

let peer: ProtocolPeer;
let runtimeModel: RuntimeModel;

/**
 * Fields in `payload` override the defaults, so `{objectId: undefined}` gives an object without an
 * id.
 */
const object = (payload: Partial<Protocol.Runtime.RemoteObject> = {}) =>
  runtimeModel.createRemoteObject({type: 'object', objectId: 'o1', ...payload});
/**
 * Returns a function, so the failure occurs when the peer answers a request and not while the test
 * is being set up.
 */
const fail = (message: string) => () => {
  throw new ProtocolFailure(message);
};

// A new peer for each test keeps replies and recorded requests from reaching the next one.
beforeEach(() => {
  createSettings();
  registerModels();
  peer = new ProtocolPeer();
  runtimeModel = createTarget({peer}).target.model(RuntimeModel) as RuntimeModel;
});

// These values need no further request. The text "many n" is no valid bigint, so it is kept as a
// string instead of failing. In the last case the description that came with the value wins over
// the text "false".
test.each([
  [{type: 'number', unserializableValue: '-0'}, -0, '-0'],
  [{type: 'bigint', unserializableValue: '12n'}, 12n, '12n'],
  [{type: 'bigint', unserializableValue: 'many n'}, 'many n', 'many n'],
  [{type: 'undefined'}, undefined, 'undefined'],
  [{type: 'object', subtype: 'null', value: null}, null, 'null'],
  [{type: 'boolean', value: false, description: 'no'}, false, 'no'],
] as Array<[Protocol.Runtime.RemoteObject, unknown, string]>)('%j is here whole', (payload, value, description) => {
  const primitive = runtimeModel.createRemoteObject(payload);
  expect(primitive.value).toBe(value);
  expect(primitive.description).toBe(description);
  expect(primitive.hasChildren).toBe(false);
});

// The symbol has the default id "o1" and still has no children, so the id alone doesn't decide.
test('only objects with an id have children, symbols excepted', () => {
  expect(object().hasChildren).toBe(true);
  expect(object({type: 'symbol'}).hasChildren).toBe(false);
  expect(object({subtype: 'node'}).isNode()).toBe(true);
});

// The reply has one entry for each kind: a plain value, an accessor, a symbol, a private property
// and two internal ones. Private properties come after the ordinary ones in the same list, while
// internal ones have a list to themselves.
test('properties come with accessors, private and internal ones', async () => {
  const text = (value: string) => ({type: 'string', value});
  peer.on('Runtime.getProperties', {
    result: [
      {name: 'a', value: text('A'), enumerable: true, writable: true, isOwn: true},
      {name: 'b', get: {type: 'function', objectId: 'g'}, set: {type: 'undefined'}},
      {name: 'Symbol(s)', symbol: {type: 'symbol', objectId: 's'}, value: text('S')},
    ],
    privateProperties: [{name: '#p', value: text('P')}],
    internalProperties: [{name: '[[X]]', value: text('X')}, {name: '[[Y]]'}],
  });
  const {properties, internalProperties} = await object().getOwnProperties(true);
  // The argument `true` asks for previews; the flag for non-indexed properties falls back to
  // false.
  expect(peer.sent('Runtime.getProperties')).toEqual([
    {
      objectId: 'o1',
      ownProperties: true,
      accessorPropertiesOnly: false,
      nonIndexedPropertiesOnly: false,
      generatePreview: true,
    },
  ]);
  const [a, b, s, p] = properties!;
  expect(a).toMatchObject({name: 'a', value: {value: 'A'}, writable: true, isOwn: true, enumerable: true});
  // A setter of type "undefined" is the protocol's way to say that there is none, so it must not
  // become an object.
  expect(b).toMatchObject({getter: {objectId: 'g'}, setter: undefined, enumerable: false, writable: false});
  expect(s.symbol?.objectId).toBe('s');
  expect(p).toMatchObject({name: '#p', private: true, isOwn: true});
  // `[[Y]]` has no value and is left out.
  expect(internalProperties).toHaveLength(1);
  expect(internalProperties![0]).toMatchObject({name: '[[X]]', synthetic: true, writable: false});
});

// Two kinds of failure lead to the same empty result. An exception while reading comes inside a
// normal reply and is also reported as an event, whereas a failed request has no details to
// report.
test('an error in the app while reading properties is shown as an exception', async () => {
  const thrown = vi.fn();
  runtimeModel.addEventListener('ExceptionThrown', ({data}) => thrown(data.details.text));
  peer.on('Runtime.getProperties', {result: [], exceptionDetails: {text: 'Uncaught'}});
  expect(await object().getOwnProperties(false)).toEqual({properties: null, internalProperties: null});
  expect(thrown).toHaveBeenCalledWith('Uncaught');
  peer.on('Runtime.getProperties', fail('gone'));
  // Both requests of this method fail here, and the missing lists must not be taken for empty
  // ones.
  expect(await RemoteObject.loadFromObjectPerProto(object(), false)).toEqual({
    properties: null,
    internalProperties: null,
  });
});

// The reply depends on the flag, as the method asks once for accessors and once for own
// properties. Of the accessors, the inherited `__proto__` is dropped and the symbol is set aside.
// The own value y then takes the place of the accessor y, z is added, and the own accessor x is
// skipped because it is in the first list. The symbol comes last.
test('own properties replace inherited accessors', async () => {
  const getter = (name: string, more = {}) => ({name, get: {type: 'function', objectId: `get ${name}`}, ...more});
  const number = (name: string, more = {}) => ({name, value: {type: 'number', value: 1}, isOwn: true, ...more});
  peer.on('Runtime.getProperties', ({accessorPropertiesOnly}: {accessorPropertiesOnly: boolean}) => ({
    result: accessorPropertiesOnly
      ? [getter('__proto__'), getter('x'), getter('y'), getter('s', {symbol: {type: 'symbol', objectId: 's'}})]
      : [number('y'), number('z'), getter('x', {isOwn: true})],
    internalProperties: [],
  }));
  const {properties} = await RemoteObject.loadFromObjectPerProto(object(), false);
  expect(properties?.map(({name, value}) => `${name}:${value ? 'value' : 'getter'}`)).toEqual([
    'x:getter',
    'y:value',
    'z:value',
    's:getter',
  ]);
});

// Takes three steps in the app: evaluate the expression, call a function that gets the name and
// the new value, and release the result of the evaluation.
test('a property is set to the value of an expression, which is then released', async () => {
  peer.on('Runtime.evaluate', {result: {type: 'object', objectId: 'new'}});
  expect(await object().setPropertyValue('a', '({})')).toBeUndefined();
  expect(peer.sent('Runtime.callFunctionOn')[0]).toMatchObject({
    objectId: 'o1',
    arguments: [{value: 'a'}, {objectId: 'new'}],
  });
  // Just the temporary object is released; "o1" still belongs to the caller.
  expect(peer.sent('Runtime.releaseObject')).toEqual([{objectId: 'new'}]);

  // For an exception, the message is the text of the thrown value; for a failed request, that of
  // the failure. An object without an id can't be changed at all.
  peer.on('Runtime.evaluate', {result: {type: 'string', value: 'thrown'}, exceptionDetails: {}});
  expect(await object().setPropertyValue('a', 'throw "thrown"')).toBe('thrown');
  peer.on('Runtime.evaluate', fail('gone'));
  expect(await object().setPropertyValue('a', '1')).toBe('gone');
  expect(await object({objectId: undefined}).setPropertyValue('a', '1')).toBe('Can’t set a property of non-object.');
});

// A call that succeeds but returns false means that the property is still there, so it needs a
// message too. The other messages come from the exception or the failed request.
test.each([
  [{result: {type: 'boolean', value: true}}, undefined],
  [{result: {type: 'boolean', value: false}}, 'Failed to delete property.'],
  [{result: {type: 'object', description: 'TypeError: frozen'}, exceptionDetails: {}}, 'TypeError: frozen'],
  [fail('gone'), 'gone'],
])('deleting a property, case %#', async (reply, outcome) => {
  peer.on('Runtime.callFunctionOn', reply);
  expect(await object().deleteProperty({value: 'a'})).toBe(outcome);
});

// A scope remembers its variables after the first request, so a successful write has to update the
// remembered value as well.
test('the variables of a scope are fetched once and written through the debugger', async () => {
  peer.on('Runtime.getProperties', {result: [{name: 'v', value: {type: 'number', value: 1}, writable: true}]});
  peer.on('Runtime.evaluate', {result: {type: 'number', value: 2}});
  const scope = runtimeModel.createScopeRemoteObject({type: 'object', objectId: 's'}, {number: 3, callFrameId: 'f'});
  const first = await scope.getAllProperties(false, false);
  expect(first.properties?.[0].writable).toBe(true);
  expect(await scope.setPropertyValue('v', '2')).toBeUndefined();
  // Variables are addressed by call frame, scope number and name, not by the id of the scope
  // object.
  expect(peer.sent('Debugger.setVariableValue')).toEqual([
    {scopeNumber: 3, variableName: 'v', newValue: {value: 2}, callFrameId: 'f'},
  ]);
  const second = await scope.getAllProperties(false, false);
  // Shows 2 although the peer would still answer 1, which proves that the value comes from memory.
  expect(second).toMatchObject({properties: [{name: 'v', value: {value: 2}}], internalProperties: null});
  expect(peer.sent('Runtime.getProperties')).toHaveLength(1);
});

// The peer returns ten times the index it was given, so each result tells which element was
// requested. "Array(3)" leads to the indexes 0, 1 and 2 and thus to 0, 10 and 20.
test('an array gives its elements in their order', async () => {
  peer.on(
    'Runtime.callFunctionOn',
    ({arguments: [index]}: Protocol.Runtime.CallFunctionOnRequest & {arguments: Protocol.Runtime.CallArgument[]}) => ({
      result: {type: 'number', value: (index.value as number) * 10},
    }),
  );
  const array = RemoteArray.objectAsArray(object({subtype: 'array', description: 'Array(3)'}));
  expect(await array.map(element => element.value)).toEqual([0, 10, 20]);
  // `at()` is asynchronous and rejects, whereas `objectAsArray()` throws directly and has to be
  // wrapped in a function.
  await expect(array.at(-1)).rejects.toThrow('Out of range');
  await expect(RemoteArray.createFromRemoteObjects([])).rejects.toThrow('Input array is empty');
  expect(() => RemoteArray.objectAsArray(object())).toThrow('Object is empty or not an array');
});

test('a buffer gives the bytes between two places', async () => {
  peer.on('Runtime.callFunctionOn', {result: {type: 'object', value: [1, 2]}});
  const buffer = new RemoteArrayBuffer(object({subtype: 'arraybuffer', description: 'ArrayBuffer(8)'}));
  expect(await buffer.bytes(2, 4)).toEqual([1, 2]);
  // The second argument is a count, not the end: from 2 to 4 there are 2 bytes. With other
  // numbers, such as 2 and 5, it would be 3.
  expect(peer.sent('Runtime.callFunctionOn')[0]['arguments']).toEqual([{value: 2}, {value: 2}]);
  // The start must lie below the length, so 8 is too large for 8 bytes.
  await expect(buffer.bytes(8)).rejects.toThrow(RangeError);
  await expect(buffer.bytes(3, 2)).rejects.toThrow('end is out of range');
  const empty = new RemoteArrayBuffer(object({subtype: 'arraybuffer', description: 'ArrayBuffer(0)'}));
  // In an empty buffer even the default start of 0 isn't below the length, so the call is
  // rejected.
  await expect(empty.bytes()).rejects.toThrow('start is out of range');
});

// The replaced method returns the object's id as the function name, so the name tells which object
// was asked about. For "bound" that is the target from the internal properties; "plain" has no
// target and is used itself.
test('a bound function leads to the one behind it', async () => {
  const detailsOf = vi
    .spyOn(DebuggerModel.prototype, 'functionDetailsPromise')
    .mockImplementation(async ({objectId = ''}) => ({location: null, functionName: objectId}));
  peer.on('Runtime.getProperties', ({objectId}: {objectId: string}) => ({
    result: [],
    internalProperties:
      objectId === 'bound' ? [{name: '[[TargetFunction]]', value: {type: 'function', objectId: 'real'}}] : [],
  }));
  const details = async (objectId: string) =>
    RemoteFunction.objectAsFunction(object({type: 'function', objectId})).targetFunctionDetails();
  expect(await details('bound')).toMatchObject({functionName: 'real'});
  expect(await details('plain')).toMatchObject({functionName: 'plain'});
  // The target was fetched just for the lookup and is released afterwards. The object passed in by
  // the caller is not.
  expect(peer.sent('Runtime.releaseObject')).toEqual([{objectId: 'real'}]);
  // The spy sits on the prototype, so it would affect other tests if it stayed.
  detailsOf.mockRestore();
});

// The cause is read twice but requested once, as the count of requests at the end shows.
test('an error knows its cause', async () => {
  const cause = {name: 'cause', value: {type: 'string', value: 'why'}};
  peer.on('Runtime.getProperties', {result: [cause]});
  peer.on('Runtime.getExceptionDetails', {exceptionDetails: {text: 'Uncaught'}});
  const error = RemoteError.objectAsError(object({subtype: 'error', description: 'Error: x\n  at a.js:1'}));
  expect(error.errorStack).toBe('Error: x\n  at a.js:1');
  expect([(await error.cause())?.value, (await error.cause())?.value]).toEqual(['why', 'why']);
  expect((await error.exceptionDetails())?.text).toBe('Uncaught');
  expect(peer.sent('Runtime.getProperties')).toHaveLength(1);
  expect(() => RemoteError.objectAsError(object({subtype: 'date'}))).toThrow('Object of type date is not an error');
});

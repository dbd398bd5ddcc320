/*
 * Tests the parts of `RemoteObject` and `RemoteObjectProperty` that need no connection to an app.
 * Most cases wrap plain values with `fromLocalObject()` and check their descriptions, properties
 * and function calls. The others cover the static helpers that build call arguments and read
 * lengths out of descriptions, and the rules for writing and filtering a property.
 */
import {describe, expect, test} from 'vitest';
import {RemoteObject} from './RemoteObject.ts';
import {RemoteObjectProperty} from './RemoteObjectProperty.ts';

/**
 * Can be used without its class because it doesn't refer to `this`.
 */
const local = RemoteObject.fromLocalObject;

// Names are quoted only if they are empty, have whitespace at an end or contain a line break, so
// `two words` stays bare. -0 becomes "0" because `String(-0)` drops the sign.
test.each([
  [{' ': 1, a: 'x\ny', 'two words': null, '': undefined}, '{" ": 1, a: "x↵y", two words: null, "": undefined}'],
  [['a', [1, 2], {b: {}}, -0], '["a", [1, 2], {b: {}}, 0]'],
  // With a 26th number, the text would be longer than 100 characters.
  [Array.from({length: 40}, (_, i) => i + 10), `[${Array.from({length: 25}, (_, i) => i + 10).join(', ')},…]`],
  [null, 'null'],
  [undefined, 'undefined'],
  ['text', 'text'],
])('a local value %j is described as %s', (value, description) => {
  expect(local(value).description).toBe(description);
});

// Level 51 is replaced by an ellipsis, so the value on level 1 has 50 brackets on either side of
// it, 101 characters. With the outer bracket that exceeds 100, and the result is `[,…]`.
test('a local value with very many levels has a short description', () => {
  const value = JSON.parse('['.repeat(20_000) + ']'.repeat(20_000));
  expect(local(value).description).toMatch(/^\[.{1,100}\]$/);
});

// The object is on level 50, the last one described in full. Its description is made and
// remembered while the outermost array is described. That text must still be good when the object
// is shown by itself: only `next`, which has children, is shortened, while the empty `tags` is
// not.
test('an object on a deep level, which has been described as a part of others, shows its simple values', async () => {
  let object = local(
    JSON.parse(`${'['.repeat(50)}{"name": "Ann", "age": 7, "tags": [], "next": {"a": 1}}${']'.repeat(50)}`),
  );
  expect(object.description).toContain('\u2026');
  // Each step goes to the first element; the children are remembered, so this arrives at the very
  // object that was described above.
  for (let level = 0; level < 50; level++) {
    object = (await object.getOwnProperties(false)).properties![0].value!;
  }
  expect(object.description).toBe('{name: "Ann", age: 7, tags: [], next: \u2026}');
});

test('a local value has properties but no accessors', async () => {
  const inner = local('inner');
  // An array with a named property tells indexes from other names. The value of `extra` is a
  // remote object already and must be passed on without another wrapper.
  const list = Object.assign(['a', 'b'], {extra: inner});
  const object = local(list);
  const {properties} = await object.getOwnProperties(false);
  expect(properties?.map(({name}) => name)).toEqual(['0', '1', 'extra']);
  expect(properties?.[2].value).toBe(inner);
  expect((await object.getOwnProperties(false, true)).properties?.map(({name}) => name)).toEqual(['extra']);
  expect((await object.getAllProperties(true, false)).properties).toEqual([]);
  expect([object.arrayLength(), object.subtype, local({}).hasChildren]).toEqual([2, 'array', false]);
  const join = function (this: string[], separator: string) {
    return this.join(separator);
  };
  expect(await object.callFunctionJSON(join, [{value: '-'}])).toBe('a-b');
  // The number 1 has no `join` method, so the call throws, which is reported in the result rather
  // than as a rejection.
  expect((await local(1).callFunction(join)).wasThrown).toBe(true);
});

// A value that JSON would lose, such as -0 or NaN, goes as text. Objects with an id are passed by
// reference, those without one by value.
test.each([
  [undefined, {}],
  [-0, {unserializableValue: '-0'}],
  [0, {value: 0}],
  [Number.NaN, {unserializableValue: 'NaN'}],
  [-12n, {unserializableValue: '-12n'}],
  ['', {value: ''}],
  [null, {value: null}],
  [local(12n), {unserializableValue: '12n'}],
  [local({a: 1}), {value: {a: 1}}],
  [{type: 'number', unserializableValue: 'Infinity'}, {unserializableValue: 'Infinity'}],
  [{type: 'object', objectId: '7'}, {objectId: '7'}],
])('%s goes into a call as %j', (value, argument) => {
  expect(RemoteObject.toCallArgument(value)).toEqual(argument);
});

// "Map(2)" has a number in parentheses too, but its subtype isn't that of a list, so the length is
// 0.
test.each([
  [{subtype: 'array', description: 'Array(12)'}, 12],
  [{subtype: 'typedarray', description: 'Uint8Array[3]'}, 3],
  [{subtype: 'map', description: 'Map(2)'}, 0],
  [{subtype: 'array'}, 0],
])('%j has %i elements', (object, length) => {
  expect(RemoteObject.arrayLength(object)).toBe(length);
});

test('the length is removed from the name of a list', () => {
  expect(['Array(3)', 'Float32Array[3]', 'Array'].map(RemoteObject.arrayNameFromDescription)).toEqual([
    'Array',
    'Float32Array',
    'Array',
  ]);
});

describe('a property', () => {
  test('is writable unless it is synthetic without a setter', async () => {
    // Returning null for an empty expression stands for a failed change; other expressions become
    // the new value.
    const set = async (expression: string) => (expression ? local(expression) : null);
    const plain = new RemoteObjectProperty('a', null);
    const synthetic = new RemoteObjectProperty('b', null, true, undefined, false, false, null, true);
    const settable = new RemoteObjectProperty('c', null, true, undefined, false, false, null, true, set);
    expect([plain.writable, synthetic.writable, settable.writable]).toEqual([true, false, true]);
    expect([await synthetic.setSyntheticValue('1'), await settable.setSyntheticValue('')]).toEqual([false, false]);
    expect(await settable.setSyntheticValue('1')).toBe(true);
    expect(settable.cloneWithNewName('d')).toMatchObject({name: 'd', synthetic: true, value: {value: '1'}});
  });

  test('matches by name or value, and can be left out if it is null or undefined', () => {
    const named = new RemoteObjectProperty('size', local('large'));
    const empty = new RemoteObjectProperty('nothing', local(null));
    const all = {includeNullOrUndefinedValues: true};
    expect(named.match({...all, regex: /larg/})).toBe(true);
    expect(named.match({...all, regex: /small/})).toBe(false);
    expect(empty.match({...all, regex: null})).toBe(true);
    expect(empty.match({includeNullOrUndefinedValues: false, regex: null})).toBe(false);
    // With a getter, the property counts as having something to show, even though its value is
    // still null.
    empty.getter = local(1);
    expect(empty.match({includeNullOrUndefinedValues: false, regex: null})).toBe(true);
  });
});

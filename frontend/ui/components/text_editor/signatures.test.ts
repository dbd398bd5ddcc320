/*
 * Checks which parameters are found for functions that live in the test's own process, and
 * separately how parameters are read from source text. Each callee is evaluated in an object
 * group, which keeps the remote function alive while its signatures are looked up.
 */
import {beforeAll, beforeEach, expect, it} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {selectOwnContext} from '#testing/OwnProcess.ts';
import {createSettings} from '#testing/settings.ts';
import {withObjectGroup} from './evaluateForEditor.ts';
import {parseParameters} from './parameters.ts';
import {findSignatures} from './signatures.ts';

let context: ExecutionContext;

// `price` has a source to read, made at run time. `dates.of` reaches `Date` under another name, so
// the class must be recognised by the receiver's value and not by the text of the call.
beforeAll(() => {
  Object.assign(globalThis, {
    list: ['a'],
    price: new Function('item', 'factor = 2', '...rest', ''),
    word: 'tea',
    dates: {of: Date},
  });
});

beforeEach(async () => {
  createSettings();
  registerModels();
  context = await selectOwnContext();
});

/**
 * The receiver is handed over as a callback and evaluated only when asked for. Without one the
 * callback gives null.
 */
const find = (callee: string, receiver?: string) =>
  withObjectGroup(context, 'test', async evaluate => {
    const calledFunction = await evaluate(callee);
    return findSignatures(context, calledFunction!, async () => (receiver ? evaluate(receiver) : null), callee);
  });

// Binding uses up parameters from the left but never the rest parameter. The last row gives null
// because `push` can't be told from its name alone.
it.each([
  ['price', undefined, ['item, factor, ...rest']],
  ['price.bind(null, 1)', undefined, ['factor, ...rest']],
  ['price.bind(null, 1, 2, 3, 4)', undefined, ['...rest']],
  ['list.push', 'list', ['...items']],
  ['list.push.bind(list, 1)', undefined, ['...items']],
  ['list.indexOf.bind(list, 1)', undefined, ['fromIndex?']],
  ['word.replace', 'word', ['searchValue, replaceValue', 'searchValue, replacer']],
  // Inherited
  ['word.hasOwnProperty', 'word', ['v']],
  ['list.hasOwnProperty', 'list', ['v']],
  ['dates.of.UTC', 'dates.of', ['year, monthIndex?, date?, hours?, minutes?, seconds?, ms?']],
  ['Math.max', 'Math', ['...values']],
  ['parseInt', undefined, ['string, radix?']],
  ['list.push', undefined, null],
])('finds the parameters of %s called on %s', async (callee, receiver, expected) => {
  const signatures = await find(callee, receiver);
  expect(signatures?.map(signature => signature.join(', ')) ?? null).toEqual(expected);
});

// Patterns have no name and are shown as `arr` and `obj`. For a class the constructor counts, and
// a class without one has no parameters.
it.each([
  ['function f(a, b = {c: 1}, ...rest) {}', 'a, b, ...rest'],
  ['function (a) {}', 'a'],
  ['async function* f(a) {}', 'a'],
  ['([first], {second}) => first', 'arr, obj'],
  ['(...[first]) => first', '...arr'],
  ['x => x', 'x'],
  ['method(a, b) {}', 'a, b'],
  ['async *[Symbol.iterator](a) {}', 'a'],
  ['set price(value) {}', 'value'],
  ['class A { x = 1; method(a) {} constructor(b, c) { super(); } }', 'b, c'],
  ['class extends B { method(a) {} }', ''],
  ['class {}', ''],
])('reads %s', (source, expected) => expect(parseParameters(source).join(', ')).toBe(expected));

// The text is a valid expression, but it gets the same refusal as text that doesn't parse.
it('refuses what is no function', () => {
  expect(() => parseParameters('1 + 1')).toThrow('Failed to parse for arguments list: 1 + 1');
});

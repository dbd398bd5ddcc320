/*
 * Checks completion, and whether an input can be sent, against a real runtime, which is the test's
 * own process. The values to complete are put on the global object once, while settings, models
 * and the execution context are set up before each test. A marked text becomes an editor state,
 * the completion source is asked at the mark, and each option is applied to the text, so
 * expectations can name the whole resulting line. The values are shared, so a test that changes
 * one changes it for those after it.
 */
import {CompletionContext} from '@codemirror/autocomplete';
import {javascriptLanguage} from '@codemirror/lang-javascript';
import {EditorState} from '@codemirror/state';
import {beforeAll, beforeEach, describe, expect, it, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {selectOwnContext} from '#testing/OwnProcess.ts';
import {createSettings} from '#testing/settings.ts';
import {completeInContext, isExpressionComplete, javascriptCompletionSource} from './javascript.ts';

/**
 * Counts evaluations that got through: the getter below calls it, and a test also names it
 * directly.
 */
const touched = vi.fn();

const shop = {
  cart: ['tea'],
  'my key': 1,
  "it's": 2,
  'back\\slash': 3,
  total: (prices: number[]) => prices.length,
  // Reading this has a side effect, so `shop.secret.` must offer nothing. If the getter ran,
  // `inner` would show up.
  get secret() {
    touched();
    return {inner: 1};
  },
};
/**
 * One key for each kind that has a literal, then a symbol and an object, which have none and must
 * be missing from the offers.
 */
const prices = new Map<unknown, number>([
  ['CNY', 1],
  ['a "b"', 2],
  [7, 3],
  [8n, 4],
  [true, 5],
  [null, 6],
  [Symbol('s'), 7],
  [{}, 8],
]);
/**
 * Two proxies lie around `shop`, so that looking through just one of them isn't enough to find
 * `cart`.
 */
const known = {shop, prices, touched, wrapped: new Proxy(new Proxy(shop, {}), {}), square: (n: number) => n * n};

let context: ExecutionContext;

// Evaluated expressions can't see this module's constants, but they do see properties of the
// global object.
beforeAll(() => {
  Object.assign(globalThis, known);
});

beforeEach(async () => {
  createSettings();
  registerModels();
  context = await selectOwnContext();
});

/** The cursor stands at "|". */
async function complete(marked: string, explicit = false) {
  // The first "|" is the cursor and the only one removed; a later one would stay in the text.
  const pos = marked.indexOf('|');
  const doc = marked.replace('|', '');
  const state = EditorState.create({doc, extensions: javascriptLanguage});
  const result = await javascriptCompletionSource(new CompletionContext(state, pos, explicit));
  // An option without `apply` inserts its label. For `shop['m|']` the replaced part starts at 5
  // and the cursor is at 7, so `shop[` + `'my key` + `']` gives `shop['my key']`.
  return (result?.options ?? []).map(({label, apply = label, boost, type}) => ({
    label,
    boost,
    type,
    text: doc.slice(0, result!.from) + apply + doc.slice(pos),
  }));
}
const labels = async (marked: string, explicit?: boolean) => (await complete(marked, explicit)).map(({label}) => label);

// The label shows the closing quote or parenthesis even where the text has it already. For
// `prices.get(|)` the label is `"CNY")`, but just `"CNY"` is inserted.
it.each([
  ['sho|', 'shop', 'shop'],
  ['retu|', 'return', 'return'],
  ['shop.|', 'cart', 'shop.cart'],
  ['shop.to|', 'total', 'shop.total'],
  ['shop?.cart.pu|', 'push', 'shop?.cart.push'],
  ['f(shop.|)', 'cart', 'f(shop.cart)'],
  ['wrapped.|', 'cart', 'wrapped.cart'],
  ['"tea".tr|', 'trim', '"tea".trim'],
  ['12..toF|', 'toFixed', '12..toFixed'],
  ['shop[|', "'my key'", "shop['my key']"],
  ['shop[|]', "'my key'", "shop['my key']"],
  ["shop['m|", "'my key'", "shop['my key']"],
  // The editor has closed the string itself.
  ["shop['m|']", "'my key'", "shop['my key']"],
  ["shop['|", "'it\\'s'", "shop['it\\'s']"],
  ['shop["|', '"it\'s"', 'shop["it\'s"]'],
  ['shop["|', '"back\\\\slash"', 'shop["back\\\\slash"]'],
  ['prices.get(|', '"CNY")', 'prices.get("CNY")'],
  ['prices.get(|)', '"CNY")', 'prices.get("CNY")'],
])('%s offers %s', async (marked, label, text) => {
  expect((await complete(marked)).find(option => option.label === label)?.text).toBe(text);
});

// In most of these the word is a new name, a key, or part of a comment, string or number.
// `nothing` can't be evaluated, and `arguments` is held back for functions.
it.each(['const sho|', '// sho|', '`sho|`', '"sho|"', 'f("sho|")', '({sho|: 1})', '12|', 'nothing.|', 'square.argu|'])(
  '%s offers nothing that is not meant',
  async marked => {
    expect(await labels(marked)).not.toEqual(expect.arrayContaining([expect.stringMatching(/shop|arguments/)]));
  },
);

// Without a word the query has no start, and then only an explicit request gets an answer.
it('opens without a word only when asked to', async () => {
  expect(await labels('1 + |')).toEqual([]);
  expect(await labels('1 + |', true)).toContain('shop');
});

// An own property adds 2 and an enumerable one adds 1, so `cart` gets 3 and the inherited
// `toString` 0. A map key gets its negated index. The first is -0, which `toEqual` tells apart
// from 0, and the symbol and object at 6 and 7 are absent.
it('ranks own and enumerable properties first, and keys in their order', async () => {
  const boosts = new Map((await complete('shop.|')).map(({label, boost}) => [label, boost]));
  expect([boosts.get('cart'), boosts.get('toString')]).toEqual([3, 0]);
  expect((await complete('prices.get(|')).map(({label, boost}) => [label, boost])).toEqual([
    ['"CNY")', -0],
    ['"a \\"b\\"")', -1],
    ['7)', -2],
    ['8n)', -3],
    ['true)', -4],
    ['null)', -5],
  ]);
});

// The inner scope has a function named `shop` and the global object has an object of that name.
// The one entry that remains must be the function.
it('offers the variables of the paused function before all others', async () => {
  const scopes = [{net: 1, shop: () => 0}, {rate: 2}].map(object => ({
    type: () => 'local',
    range: () => null,
    object: () => RemoteObject.fromLocalObject(object),
  }));
  // The faked call frame has nothing but a scope chain, so evaluation is sent to the global scope
  // instead.
  vi.spyOn(context.debuggerModel, 'selectedCallFrame').mockReturnValue({scopeChain: () => scopes} as never);
  vi.spyOn(context, 'evaluate').mockImplementation((...request) => context.evaluateGlobal(...request));
  const options = await complete('n|');
  expect(options.slice(0, 3)).toMatchObject([
    {label: 'net', type: 'variable'},
    {label: 'shop', type: 'function'},
    {label: 'rate'},
  ]);
  expect(options.filter(({label}) => label === 'shop')).toHaveLength(1);
  expect(options.map(({label}) => label)).toContain('return');
});

// Both expressions would call `touched`. The evaluation is refused, which leaves no object and so
// no properties.
it('changes nothing in the app', async () => {
  expect(await labels('shop.secret.|')).toEqual([]);
  expect(await labels('touched().|')).toEqual([]);
  expect(touched).not.toHaveBeenCalled();
});

// The first two ask about the same expression, `shop`, while its answer is still pending, so they
// share one evaluation and `prices` needs the second. The lists are equal because narrowing them
// to the typed `c` is left to the editor.
it('gives both of two questions their answers, and asks once for the same', async () => {
  const evaluate = vi.spyOn(context, 'evaluate');
  const [own, again, others] = await Promise.all([labels('shop.|'), labels('shop.c|'), labels('prices.|')]);
  expect(own).toContain('cart');
  expect(again).toEqual(own);
  expect(others).toContain('get');
  expect(evaluate).toHaveBeenCalledTimes(2);
});

// The second question is still answered from the cache, which knows no `coupon`. The event stands
// for a command that has run, and it empties the cache.
it('asks again once something has run', async () => {
  await labels('shop.|');
  Object.assign(shop, {coupon: 'SPRING'});
  expect(await labels('shop.|')).not.toContain('coupon');
  const {ConsoleModel} = await import('#core/sdk/runtime/ConsoleModel.ts');
  const console = context.target().model(ConsoleModel)!;
  console.dispatchEventToListeners('CommandEvaluated', {} as never);
  expect(await labels('shop.|')).toContain('coupon');
});

it('offers a Node process only names that it has', async () => {
  const names = (await complete('|', true)).filter(({type}) => type !== 'keyword').map(({label}) => label);
  expect(names).toEqual(expect.arrayContaining(['process', 'copy', '$_', 'setTimeout', 'Array']));
  // The names go back to the runtime as an array, and those whose evaluation throws a
  // ReferenceError are kept. The result must be empty. The command line API is needed here too, as
  // `copy` and `$_` exist only with it.
  const isUnknown = `${JSON.stringify(names)}.filter(name => {
    try { eval(name); } catch (error) { return error instanceof ReferenceError; }
  })`;
  const options = {expression: isUnknown, includeCommandLineAPI: true, returnByValue: true};
  expect(await context.evaluate(options, false, false)).toMatchObject({object: {value: []}});
});

// These prompts get a list that is already narrowed to the typed word, with the boost as priority.
// An empty text gives nothing unless completion is forced.
it('serves prompts that are no editors', async () => {
  expect(await completeInContext('shop.', 'ca')).toEqual([{text: 'cart', priority: 3}]);
  expect(await completeInContext('', '')).toEqual([]);
});

// Some of these are errors, but more lines wouldn't help: in `{a: 1, b: 2}` the parser fails at
// the second colon, well before the end of the text.
describe('an input', () => {
  it.each(['1 + 1', 'await fetch("/")', 'a b', 'x = )', '"open', 'foo.bar // done', '{a: 1, b: 2}', 'if (a) b', ''])(
    '%s can be sent',
    async text => expect(await isExpressionComplete(text)).toBe(true),
  );

  // Here the parser fails at the end of the text, or inside a template, a comment or a string
  // continued by a backslash.
  it.each(['1 +', 'if (a) {', 'f(', '`open', '/* open', '"goes on\\', 'a?.', 'x =>', '[1, // two'])(
    '%s goes on',
    async text => expect(await isExpressionComplete(text)).toBe(false),
  );
});

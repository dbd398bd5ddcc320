/*
 * Checks how typed text becomes an expression, and what the one-line preview of its result says.
 * The tests run against an engine made anew for each of them, with its first execution context
 * selected, because evaluateAndBuildPreview returns an empty result when none is. The last test
 * swaps the evaluation for a mock, to look at the expressions that would be sent.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {allVariablesInCallFrame} from '#models/source_map_scopes/NamesResolver.ts';
import {createEngine, type Engine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {JavaScriptREPL} from './JavaScriptREPL.ts';

// With spy the real functions stay in place, so just the test that sets its own answers changes
// what they do.
vi.mock('#models/source_map_scopes/NamesResolver.ts', {spy: true});

let engine: Engine;

beforeEach(() => {
  setUpPage();
  engine = createEngine();
  // The context has to be announced before the next line can pick it from the model.
  engine.peer.emit('Runtime.executionContextCreated', {context: {id: 1, uniqueId: '1', origin: '', name: 'app'}});
  Context.instance().setFlavor(ExecutionContext, engine.model.executionContexts()[0]);
});
// The selection lives in a singleton and would otherwise outlast the test.
afterEach(() => Context.instance().setFlavor(ExecutionContext, null));

// Null means that the text comes back as it was, including its white space. "{a}, {b}" ends in
// braces too, but they don't belong together.
it.each([
  ['{a: 1}', '({a: 1})'],
  [' \n{ a: 1, b: {} } ;\n', '({a: 1, b: {}})'],
  ['{}', '({})'],
  ['{let a = 1; a}', null],
  ['{a: 1,\nb: 2}', null],
  ['{a}, {b}', null],
  ['{', null],
  ['f({a: 1})', null],
])('%j is evaluated as %j', (text, wrapped) => {
  expect(JavaScriptREPL.wrapObjectLiteral(text)).toBe(wrapped ?? text);
});

// The long string is cut to 400 characters, the ellipsis included, hence 399 times x. Of the
// errors just a TypeError is shown, so "missing", a ReferenceError, leaves the preview empty.
it.each([
  ['{a: 1}', true, '{a: 1}'],
  ['"x".repeat(500)', true, `'${'x'.repeat(399)}…'`],
  ['globalThis.changed = 1', true, ''],
  ['document.createElement("b")', false, 'b'],
  ['null.x', false, /^Uncaught TypeError: /],
  ['missing', false, ''],
])('%s is previewed, with side effects forbidden: %s', async (text, throwOnSideEffect, expected) => {
  const {preview} = await JavaScriptREPL.evaluateAndBuildPreview(text, throwOnSideEffect, true, 500);
  expect(preview.textContent).toEqual(expected instanceof RegExp ? expect.stringMatching(expected) : expected);
});

it('shows any error where errors are wanted', async () => {
  const {preview} = await JavaScriptREPL.evaluateAndBuildPreview('missing', false, true, 500, true);
  expect(preview.textContent).toMatch(/^Uncaught ReferenceError: missing/);
});

it('evaluates nothing that is empty, or too long for a mere preview', async () => {
  // This is 2001 characters, one more than a mere preview may have. The limit counts only while
  // side effects are forbidden, so the last call does evaluate it.
  const long = `1${' '.repeat(2000)}`;
  expect((await JavaScriptREPL.evaluateAndBuildPreview('', false, true)).result).toBe(null);
  expect((await JavaScriptREPL.evaluateAndBuildPreview(long, true, true)).result).toBe(null);
  expect(engine.peer.sent('Runtime.evaluate')).toEqual([]);
  expect((await JavaScriptREPL.evaluateAndBuildPreview(long, false, true)).preview.textContent).toBe('1');
});

it('evaluates authored names as those of the running code, and the text as typed where that fails', async () => {
  const evaluate = vi.fn(async () => ({error: 'gone'}));
  // Both ways of evaluating in the call frame lead to the same mock, so it sees the expression
  // whichever is taken.
  vi.spyOn(DebuggerModel.prototype, 'selectedCallFrame').mockReturnValue({
    script: {isJavaScript: () => true},
    evaluate,
  } as never);
  vi.spyOn(DebuggerModel.prototype, 'evaluateOnSelectedCallFrame').mockImplementation(evaluate as never);
  vi.mocked(allVariablesInCallFrame).mockResolvedValue(new Map([['a', 'b']]));
  await JavaScriptREPL.evaluateAndBuildPreview('a + 1', false, true);
  await JavaScriptREPL.evaluateAndBuildPreview('a +', false, true);
  // substituteNames catches this rejection and goes on without names.
  vi.mocked(allVariablesInCallFrame).mockRejectedValue(new Error('no source map'));
  await JavaScriptREPL.evaluateAndBuildPreview('a', false, true);
  expect(evaluate.mock.calls.map(([options]: unknown[]) => (options as {expression: string}).expression)).toEqual([
    'b + 1',
    'a +',
    'a',
  ]);
  vi.restoreAllMocks();
});

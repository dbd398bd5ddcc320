/*
 * Checks the syntax-based parts of the debugger's editor on plain editor states, with neither a
 * view nor a running program. Most cases are code with "|" marks, which `parse` turns into a
 * document and offsets; the results are translated back into source text, so the tables can state
 * expectations as words.
 */
import {javascript} from '@codemirror/lang-javascript';
import {wast} from '@codemirror/lang-wast';
import {EditorState} from '@codemirror/state';
import {expect, test} from 'vitest';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {findContinueTargets} from './ContinueToLocations.ts';
import {computePopoverHighlightRange} from './ValuePopover.ts';
import {getVariableNamesByLine, getVariableValuesByLine} from './variableOccurrences.ts';

/** A "|" marks an offset. */
function parse(marked: string, language = javascript()) {
  const parts = marked.split('|');
  // Offsets refer to the text without marks: `a|b|c` becomes `abc` with the offsets 1 and 2.
  const offsets = parts.slice(1).map((_, index) => parts.slice(0, index + 1).join('').length);
  return {state: EditorState.create({doc: parts.join(''), extensions: language}), offsets};
}

test.each([
  ['a block that has ended', '{ let a = b; use(a); }', 'b use'],
  ['its second declarator and its pattern', '{ const c = 1, {a, b: d} = e; use(a, d); }', 'e use'],
  ['a variable that outlives its block', '{ var a = 1; }', 'a'],
  ['a loop that has ended', 'for (const a of list) { use(a); }', 'list use'],
  ['a catch clause', 'try {} catch (a) { use(a); }', 'use'],
  ['a callback', 'list.map(a => { var b = a + c; return b; });', 'list c'],
  ['an inner function', 'function inner(a) { return a; }', 'inner'],
  ['the loop that the program is in', 'for (let a = 0; ; ) { let b = a;', 'a b a'],
])('inline values leave out the variables that the runtime no longer has: %s', (_, code, names) => {
  // The first mark is where the function's scope starts, the second where the program is paused.
  // Names are collected up to the start of the paused line, so `here` and `now` don't appear. The
  // last brace is needed by the row that leaves its loop open.
  const {state, offsets} = parse(`function f|() {\n${code}\n|here(now); }}`);
  const [start, current] = offsets;
  const found = getVariableNamesByLine(state, start, current, current);
  expect(found.map(({id}) => id).join(' ')).toBe(names);
});

test('a variable that is not initialized yet does not show the value of the one that it hides', () => {
  const outer = RemoteObject.fromLocalObject(1);
  const scopes = [
    {scopeStart: 10, scopeEnd: 20, variableMap: new Map([['a', undefined]])},
    {scopeStart: 0, scopeEnd: 30, variableMap: new Map([['a', outer]])},
  ];
  const occurrences = [
    {line: 0, from: 5, id: 'a'},
    {line: 1, from: 15, id: 'a'},
  ];
  expect(getVariableValuesByLine(scopes, occurrences)).toEqual(new Map([[0, new Map([['a', outer]])]]));
});

test.each([
  ['text/javascript', 'order.li|nes.length', 'order.lines'],
  ['text/javascript', 'th|is.total', 'this'],
  ['text/javascript', 'const {to|tal} = order', 'total'],
  ['text/javascript', 'const {to|tal: sum} = order', null],
  ['text/javascript', 'ret|urn 1', null],
  ['text/x-c', 'to|tal = 1', 'total'],
  ['text/x-c', `a|${'a'.repeat(50)} = 1`, null],
  ['application/wasm', '(func block $la|bel end)', null],
  ['application/wasm', '(func br $la|bel)', null],
  ['application/wasm', '(func local.get $va|r0)', '$var0'],
])('in %s, a pointer in "%s" asks for %s', (mimeType, code, expression) => {
  // The C rows use the JavaScript parser, too. This suffices because for such types only the text
  // of the token counts.
  const {state, offsets} = parse(code, mimeType === 'application/wasm' ? wast() : javascript());
  const range = computePopoverHighlightRange(state, mimeType, offsets[0]);
  expect(range && state.sliceDoc(range.from, range.to)).toBe(expression);
});

test('a pointer beyond what was parsed so far sees whole expressions', () => {
  // The repeated line has 10 characters, so the pattern starts after a million of them. The key
  // must still be recognized as one, which takes the colon behind it.
  const {state, offsets} = parse(`${'before();\n'.repeat(100_000)}const {to|tal: sum} = order;`);
  expect(computePopoverHighlightRange(state, 'text/javascript', offsets[0])).toBe(null);
});

test.each([
  ['|first(); |second();', ['second', 'first']],
  ['|setTimeout(tick, 1);', ['setTimeout', 'async tick']],
  ['promise.|then(async function () {});', ['then', 'async function']],
  ['promise|.then(value => value);', ['then', 'async value']],
  ['|new Worker(address);', ['new', 'async address']],
  ['|then(callback);', ['then']],
])('the calls of "%s" are marked as %j', (code, marks) => {
  const {state, offsets} = parse(code);
  const places = offsets.map(offset => ({offset, isCall: true}));
  // All marks are passed as calls, in the order of the text, while the expected targets of the
  // first row come in reverse.
  const found = findContinueTargets(state, places);
  expect(found.map(({from, to, async}) => `${async ? 'async ' : ''}${state.sliceDoc(from, to)}`)).toEqual(marks);
});

/*
 * Checks which symbols the outline finds in small samples of several languages, and that a long
 * text arrives in growing parts. The samples run through real CodeMirror parsers, so a rule that
 * relies on a node name the grammar doesn't have fails here.
 */
import {cpp} from '@codemirror/lang-cpp';
import {css} from '@codemirror/lang-css';
import {javascript} from '@codemirror/lang-javascript';
import {wast} from '@codemirror/lang-wast';
import {EditorState, type Extension} from '@codemirror/state';
import {expect, test} from 'vitest';
import {outline} from './outline.ts';

const script = javascript({typescript: true});
/**
 * Keeps each outline that is yielded, not just the last, with titles and parameters joined as the
 * dialog shows them.
 */
async function outlinesOf(doc: string, extensions: Extension): Promise<string[][]> {
  const outlines = [];
  for await (const items of outline(EditorState.create({doc, extensions}))) {
    outlines.push(items.map(({title, subtitle = ''}) => title + subtitle));
  }
  return outlines;
}

// The samples also hold things that must not appear, such as a plain variable, a function without
// a name and a property with a number.
test.each([
  [script, 'async function* gen(a, [b], {c} = {}, ...d) {}', ['async *gen(a, [‥], {‥}, ...d)']],
  [script, 'a.b = function (x) {}; a.c = 1; let x; function after() {}', ['b(x)', 'after()']],
  [script, 'const n = 1, f: F = async y => { const g = () => {} }, K = class {};', ['async f(y)', 'g()', 'class K']],
  [script, 'class A { static async m(x: number) {} get #p() {} }', ['class A', 'static async m(x)', 'get #p()']],
  [script, 'x = {plain: 1, *g(y) {}, h: async z => 1, C: class {}}', ['*g(y)', 'async h(z)', 'class C']],
  [script, 'export default function () {}', []],
  [css(), 'a, .b > c { color: red } @media print { #d {} }', ['a', '.b > c', '#d']],
  [wast(), '(module $m (func $f (param $a i32) (param i32) (result i32) nop) (func))', ['$m', '$f($a, $1)']],
  [cpp(), 'struct P { int size(); }; class Q {}; int main() {}', ['struct P', 'size', 'class Q', 'main']],
])('the symbols of sample %#', async (language, doc, expected) => {
  // On a busy machine, an unfinished outline may come first.
  expect((await outlinesOf(doc, language)).at(-1)).toEqual(expected);
});

test('a long text is listed while it is still being parsed, once each symbol', async () => {
  const names = Array.from({length: 25_000}, (_, i) => `f${i}()`);
  // The text has a little over a million characters, more than twice the first stop at 500,000,
  // and a single function encloses all of it.
  const bundle = `(() => {\n${names.map(name => `function ${name} { return [1, {a: 2}]; }`).join('\n')}\n})();`;
  const outlines = await outlinesOf(bundle, script);
  expect(outlines.length).toBeGreaterThan(2);
  // The outline before the last has to be an exact beginning of the full list, so a symbol that is
  // repeated or skipped where parsing resumed would show.
  expect(outlines.at(-2)).toEqual(names.slice(0, outlines.at(-2)!.length));
  expect(outlines.at(-1)).toEqual(names);
});

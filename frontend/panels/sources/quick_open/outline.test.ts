import {cpp} from '@codemirror/lang-cpp';
import {css} from '@codemirror/lang-css';
import {javascript} from '@codemirror/lang-javascript';
import {wast} from '@codemirror/lang-wast';
import {EditorState} from '@codemirror/state';
import {expect, test} from 'vitest';
import {outline} from './outline.ts';

const script = javascript({typescript: true});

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
])('the symbols of sample %#', (language, doc, expected) => {
  const items = outline(EditorState.create({doc, extensions: language}));
  expect(items.map(({title, subtitle = ''}) => title + subtitle)).toEqual(expected);
});

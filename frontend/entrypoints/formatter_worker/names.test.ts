/*
 * Pins down how small JavaScript texts are turned into scope trees, named functions, renamed
 * expressions and evaluatable fragments. The first two tables go through `parseScopes` and flatten
 * the exported tree, so that a whole tree can be compared with one short literal. The later ones
 * compare plain strings, where an offset or a renamed variable shows up directly in the result.
 */
import {expect, it, vi} from 'vitest';
import type {ScopeTreeNode} from '#models/formatter/FormatterActions.ts';
import {evaluatableJavaScriptSubstring} from './evaluatableJavaScriptSubstring.ts';
import {parseScopes} from './ScopeParser.ts';
import {substituteExpression} from './Substitute.ts';

/** A scope as its text, its variables as "name:kind@offsets". */
function describe({start, end, variables, children}: ScopeTreeNode, text: string): unknown[] {
  const names = variables.map(({name, kind, offsets}) => `${name}:${kind}@${offsets}`).join(' ');
  return [text.slice(start, end), names, ...children.map(child => describe(child, text))];
}

// The offsets list the declaration as well as the uses: in the first text `a` is declared at 11
// and read at 20. `this` and `arguments` are listed even if unused, at the start of their
// function, while arrow functions have neither.
it.each([
  [
    'function f(a){var b=a;{let c=b}}',
    [
      'function f(a){var b=a;{let c=b}}',
      'f:2@9',
      ['(a){var b=a;{let c=b}}', 'this:3@0 arguments:3@0 a:1@11,20 b:2@18,29', ['{let c=b}', 'c:1@27']],
    ],
  ],
  // A `var` in a block is the parameter of the same name, or that of the catch clause.
  [
    'x=(a=>{for(var a;;);})',
    ['x=(a=>{for(var a;;);})', 'x:0@0', ['a=>{for(var a;;);}', 'a:2@3,15', ['for(var a;;);', '']]],
  ],
  [
    'function f(a){{var a}}',
    ['function f(a){{var a}}', 'f:2@9', ['(a){{var a}}', 'this:3@0 arguments:3@0 a:1@11,19', ['{var a}', '']]],
  ],
  ['({a=b,...c}=d)', ['({a=b,...c}=d)', 'a:0@2 b:0@4 c:1@9 d:0@12']],
  [
    'x=class a{b(){a}}',
    ['x=class a{b(){a}}', 'x:0@0', ['{b(){a}}', 'a:1@8,14', ['(){a}', 'this:3@11 arguments:3@11']]],
  ],
  ['this.a[b].c;d:e', ['this.a[b].c;d:e', 'this:0@0 b:0@7 e:0@14']],
])('finds the scopes of %j', (text, expected) => {
  expect(describe(parseScopes(text)!.export(), text)).toEqual(expected);
});

// A dash stands for a scope without a name offset. A constructor is found under the name of its
// class. In the third text the dash before `b` is the scope that a named class expression has for
// itself.
it.each([
  ['function a(){}b=()=>1;c.d=function(){};e(()=>{});[f]=[async()=>{}]', 'a b(1) d - -'],
  ['class a{constructor(){}b(){}get c(){}#d=()=>{};[e](){}}', 'a b c #d -'],
  ['a=class{constructor(){}};(class b{constructor(){}});c={d(){},"e":()=>{}};(f=()=>{})=>{}', 'a - b d "e" - f'],
])('finds the names of the functions in %j', (text, expected) => {
  const describeName = ({nameOffset, returnsAtEnd, children}: ScopeTreeNode): string[] => {
    // Reads the name from the text at the offset, with a leading `#` or quote, so an offset that
    // is off by one changes the result.
    const [name] = nameOffset === undefined ? ['-'] : /^["#]?\w+"?/.exec(text.slice(nameOffset))!;
    return [returnsAtEnd ? `${name}(1)` : name, ...children.flatMap(describeName)];
  };
  expect(parseScopes(text)!.export().children.flatMap(describeName).join(' ')).toBe(expected);
});

it('reads modules only as such', () => {
  expect(parseScopes('import a from "b"')).toBe(null);
  expect(parseScopes('import a from "b"', 'module')?.export().variables).toEqual([]);
  // `toMatchObject` ignores properties not given here but compares array lengths, so the class
  // must not add a second child.
  expect(parseScopes('export function a(b){}export default class c{}', 'module')?.export()).toMatchObject({
    variables: [{name: 'a'}, {name: 'c'}],
    children: [{variables: [{name: 'this'}, {name: 'arguments'}, {name: 'b'}]}],
  });
  expect(parseScopes('a +')).toBe(null);
});

// Replacements apply at once, so `a` and `b` can swap. A local variable that would capture a new
// name gets the first free suffix: `x_2` where `x_1` is taken. A name mapped to null has no
// replacement, yet must give way when another name takes its place.
it.each<[string, Record<string, string | null>, string]>([
  ['({a})', {a: 'b'}, '({a: b})'],
  ['({a=1}=c)', {a: 'b'}, '({a: b=1}=c)'],
  ['a.a+b', {a: 'b', b: 'a'}, 'b.a+a'],
  ['(()=>{let x=1;return a+x})()', {a: 'x'}, '(()=>{let x_1=1;return x+x_1})()'],
  ['(()=>{let x=1,x_1;return a+a+b})()', {a: 'x', b: 'x'}, '(()=>{let x_2=1,x_1;return x+x+x})()'],
  ['a=>a', {a: 'b', c: null}, 'a=>a'],
  ['typeof a+b', {a: null, b: 'c'}, 'typeof a+c'],
  ['[{a},b]', {a: null, b: 'a'}, '[{a: a_1},a]'],
  ['(function t(n){return n?n+t(n-1):count})(3)', {count: 't', t: 'x'}, '(function t_1(n){return n?n+t_1(n-1):t})(3)'],
  ['[class t extends a{b(){return t}},t]', {a: 't', t: 'x'}, '[class t_1 extends t{b(){return t_1}},x]'],
  ['import(a),class{static{let b=a}}', {a: 'b'}, 'import(b),class{static{let b_1=b}}'],
])('renames in %j by %j', (text, names, expected) => {
  expect(substituteExpression(text, new Map(Object.entries(names)))).toBe(expected);
});

it('refuses what it cannot rename', () => {
  const substitute = (text: string, target: string) => () => substituteExpression(text, new Map([['a', target]]));
  // `arguments` is bound by the function itself, so unlike a declared variable it cannot be
  // renamed out of the way.
  expect(substitute('function f(){return a}', 'arguments')).toThrow("Cannot avoid capture of 'arguments'");
  expect(substitute('a +', 'b')).toThrow(SyntaxError);
});

it.each([
  ['a.b[c[0]].d + 1', 'a.b[c[0]].d'],
  ['!this.a', 'this.a'],
  ['a.#b["c"]()', 'a.#b["c"]'],
  ['a[1', 'a'],
  ['new a.b', 'new'],
  [')', ''],
  ['"a', ''],
])('of %j evaluates %j', (text, expected) => {
  // Keeps whatever is logged for the unparsable texts out of the test output.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  expect(evaluatableJavaScriptSubstring(text)).toBe(expected);
  log.mockRestore();
});

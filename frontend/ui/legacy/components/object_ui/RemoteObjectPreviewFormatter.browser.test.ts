/*
 * Checks the one-line previews as text in a real DOM. The table evaluates an expression in a fresh
 * engine, hands the preview it gets to the formatter and compares the text of the resulting
 * element. The other two tests use previews written by hand, for states such as an overflowing
 * array with gaps or a collected weak reference. One formatter serves all cases, as it keeps no
 * state between calls.
 */
import {beforeEach, expect, it} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {createEngine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {RemoteObjectPreviewFormatter} from './RemoteObjectPreviewFormatter.ts';

const formatter = new RemoteObjectPreviewFormatter();

beforeEach(() => setUpPage());

/**
 * `isEntry` is false here, because true would reduce every preview to its short description.
 */
function render(preview: Protocol.Runtime.ObjectPreview): HTMLElement {
  const element = document.createElement('span');
  formatter.appendObjectPreview(element, preview, false);
  return element;
}

// In the first row the getter `g` is missing from the text, as accessors are left out of objects,
// and `f` comes last because functions rank behind data.
it.each([
  [`{a: 1, b: 'it\\'s', ' c': null, get g() { return 1 }, f() {}}`, `{a: 1, b: "it's", " c": null, f: ƒ}`],
  ['{}', '{}'],
  ['{a: 1, b: 2, c: 3, d: 4, e: 5, f: 6}', '{a: 1, b: 2, c: 3, d: 4, e: 5,\u00A0…}'],
  ['[1, , 3]', '(3)\u00A0[1, empty, 3]'],
  ['new Array(5)', '(5)\u00A0[empty × 5]'],
  ['[{x: 1}]', '[{…}]'],
  ['new Uint8Array(1)', /^Uint8Array\u00A0\[0, /],
  ['Object.assign([1], {extra: true})', '[1, extra: true]'],
  ['new Map([["a", {b: 1}], [1, [2]]])', "Map(2)\u00A0{'a' => {…}, 1 => Array(1)}"],
  ['new Set([1, "b"])', "Set(2)\u00A0{1, 'b'}"],
  ['Promise.resolve(42)', 'Promise\u00A0{<fulfilled>: 42}'],
  ['new Promise(() => {})', 'Promise\u00A0{<pending>}'],
  ['new WeakRef(globalThis.kept = {a: 1})', 'WeakRef\u00A0{{…}}'],
  ['new Number(7)', 'Number\u00A0{7}'],
  ['(function* counter() {})()', 'counter\u00A0{<suspended>}'],
  ['/a+/g', '/a+/g'],
  ['new (class Cart { #secret = 1; total = 2 })', 'Cart\u00A0{total: 2, #secret: 1}'],
])('%s reads %s', async (expression, text) => {
  const {preview} = await createEngine().value(expression);
  const element = render(preview as Protocol.Runtime.ObjectPreview);
  if (text instanceof RegExp) {
    expect(element.textContent).toMatch(text);
  } else {
    expect(element.textContent).toBe(text);
  }
});

it('names the places of elements where others were left out, and keeps a line short', () => {
  const element = render({
    type: 'object',
    subtype: 'array',
    description: 'Array(900)',
    overflow: true,
    properties: [
      {name: '0', type: 'accessor'},
      {name: '7', type: 'string', value: 'x'.repeat(100_000)},
    ],
  });
  // Index 0 is at position 0 and stays unnamed, while 7 is at position 1 and gets its name. No
  // "empty" may appear between them, since overflow leaves the gap unexplained.
  expect(element.textContent).toMatch(/^\(900\)\u00A0\[\(\.\.\.\), 7: 'x+…x+',\u00A0…\]$/);
  expect(element.textContent!.length).toBeLessThan(130);
  expect(element.querySelector<HTMLElement>('.object-value-accessor')!.title).toBe(
    'The property is computed with a getter',
  );
});

it('shows a collected target, a long class name and the parts of a node', () => {
  const weak = {type: 'object', subtype: 'weakref', description: 'WeakRef', overflow: false} as const;
  const properties = [{name: '[[WeakRefTarget]]', type: 'undefined', value: 'undefined'}] as const;
  expect(render({...weak, properties: [...properties]} as never).textContent).toBe('WeakRef\u00A0{<cleared>}');
  // Parts of up to three characters stay whole, so only "example" is shortened; the title keeps
  // the full name.
  const named = formatter.renderPropertyPreview('object', undefined, null, 'com.example.app.Main');
  expect([named.textContent, named.title]).toEqual(['com.e…e.app.Main', 'com.example.app.Main']);
  const node = formatter.renderPropertyPreview('object', 'node', null, 'div#main.wide.dark');
  expect([...node.children].map(({className, textContent}) => [className, textContent])).toEqual([
    ['webkit-html-tag-name', 'div'],
    ['webkit-html-attribute-value', '#main'],
    ['webkit-html-attribute-name', '.wide.dark'],
  ]);
});

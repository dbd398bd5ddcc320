/*
 * Checks how template literals become DOM trees: where values land in texts, attributes and
 * callbacks, how often a template is parsed, and what the root is for one, several or no top-level
 * nodes.
 */
import {expect, it, vi} from 'vitest';
import {Fragment, html} from './Fragment.ts';

it('puts values into texts and attributes, and never reads them as markup', () => {
  const link = document.createElement('a');
  const built = Fragment.build`
    <div class="row ${'selected'} ${'last'}" title=${'a b'} ${'hidden'} ${''}>
      <b $="name">${'<i>'}</b> and ${['x', link, Fragment.build`<u>${1}</u>`]}
      <span></span>
    </div>
  `;
  const element = built.element();
  // The attribute whose name is '' is left out, and the blank texts between tags are gone, while
  // the spaces around "and" remain.
  expect(element.outerHTML.replace(/\s+/g, ' ')).toBe(
    '<div class="row selected last" title="a b" hidden=""><b>&lt;i&gt;</b> and x<a></a><u>1</u><span></span></div>',
  );
  expect([built.$('name'), built.$('other')]).toEqual([element.firstElementChild, undefined]);
  expect(element.contains(link)).toBe(true);
});

it('hands an element to a callback, anew for each rendering', () => {
  // The spy still calls the real method and only counts: both renderings come from one literal and
  // so share one parse.
  const parse = vi.spyOn(Fragment, 'template');
  const callback = vi.fn();
  const render = (): Element => html`<p ${callback}>text</p>`;
  const [first, second] = [render(), render()];
  expect(callback.mock.calls).toEqual([[first], [second]]);
  expect([parse.mock.calls.length, first === second, first.outerHTML]).toEqual([1, false, '<p>text</p>']);
});

it('has the only element, all of several, or nothing as its root', () => {
  expect(Fragment.build`<a></a><b></b>`.element().childNodes).toHaveLength(2);
  expect(Fragment.build``.element()).toBeUndefined();
});

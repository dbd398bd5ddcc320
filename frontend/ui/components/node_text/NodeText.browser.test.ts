/*
 * Checks the text that a node label renders and how many of its parts are marked as belonging
 * together.
 */
import {expect, it} from 'vitest';
import {NodeText, type NodeTextData} from './NodeText.ts';

// The marks number 2 only where both id and classes are given.
it.each<[NodeTextData, string, number]>([
  [{nodeTitle: 'div'}, 'div', 0],
  [{nodeTitle: 'div', nodeId: '1a'}, 'div#\\31 a', 0],
  [{nodeTitle: 'div', nodeId: 'main', nodeClasses: ['wide', 'w 1/2']}, 'div#main.wide.w\\ 1\\/2', 2],
])('%j', (data, text, descriptors) => {
  const element = new NodeText();
  element.data = data;
  const root = element.shadowRoot!;
  expect([root.textContent, root.querySelectorAll('.node-multiple-descriptors').length]).toEqual([text, descriptors]);
});

/*
 * Checks how text offsets become ranges, and how a manager adds and removes them. The walker cases
 * write a range as text and offset of its start, then of its end: 'ab:1 cd:1' runs from behind the
 * a to behind the c.
 */
import {expect, it} from 'vitest';
import {HIGHLIGHT_REGISTRY, HighlightManager} from './HighlightManager.ts';
import {RangeWalker} from './RangeWalker.ts';

/**
 * Gives each part its own text node. An empty part becomes an empty text node directly under the
 * root, which the walker has to step over.
 */
function textOf(...parts: string[]): HTMLElement {
  const root = document.createElement('div');
  for (const part of parts) {
    root.append(part ? Object.assign(document.createElement('b'), {textContent: part}) : '');
  }
  document.body.replaceChildren(root);
  return root;
}

it.each<[string, string[], Array<[number, number]>, Array<string | null>]>([
  ['spans text nodes', ['ab', 'cd'], [[1, 2]], ['ab:1 cd:1']],
  ['leaves a border to the node before it', ['ab', 'cd'], [[2, 2]], ['ab:2 cd:2']],
  [
    'goes on from node to node',
    ['ab', '', 'cd', 'ef'],
    [
      [0, 1],
      [2, 2],
      [5, 1],
    ],
    ['ab:0 ab:1', 'ab:2 cd:2', 'ef:1 ef:2'],
  ],
  [
    'finds nothing behind the text',
    ['ab'],
    [
      [1, 2],
      [0, 1],
    ],
    [null, null],
  ],
  [
    'finds nothing in a node that it left',
    ['ab', 'cd'],
    [
      [3, 1],
      [0, 1],
      [2, 1],
    ],
    ['cd:1 cd:2', null, 'cd:0 cd:1'],
  ],
  ['finds nothing without a text', [], [[0, 1]], [null]],
  ['finds nothing of no length', ['ab'], [[1, 0]], [null]],
])('%s', (_title, parts, asked, expected) => {
  // One walker serves all requests of a case, so earlier ones decide what later ones can find.
  // With 'ab', the request [1, 2] moves past the only node and its position becomes 2, so [0, 1]
  // is refused as well.
  const walker = new RangeWalker(textOf(...parts));
  const found = asked.map(([start, length]) => {
    const range = walker.nextRange(start, length);
    return (
      range &&
      `${range.startContainer.textContent}:${range.startOffset} ${range.endContainer.textContent}:${range.endOffset}`
    );
  });
  expect(found).toEqual(expected);
});

it('highlights what it can find, until that is removed', () => {
  // A new manager registers its own empty Highlight, so the registry must be read after this line.
  const manager = HighlightManager.instance({forceNew: true});
  const highlight = CSS.highlights.get(HIGHLIGHT_REGISTRY)!;
  // The text is 'a needle in hay' in two nodes, 15 characters long. Offset 2 with length 6 gives
  // 'needle' and 12 with 3 gives 'hay'; the request without length and the one at 90 give no
  // range.
  const ranges = manager.highlightOrderedTextRanges(textOf('a needle', ' in hay'), [
    {offset: 2, length: 6},
    {offset: 9, length: 0},
    {offset: 12, length: 3},
    {offset: 90, length: 1},
  ]);
  expect(ranges.map(String)).toEqual(['needle', 'hay']);
  expect([...highlight]).toEqual(ranges);
  manager.removeHighlights(ranges);
  expect(highlight.size).toBe(0);
});

/*
 * Runs highlightNode on real elements, once through to the resulting markup and once with the text
 * replaced while it waits.
 */
import {expect, it} from 'vitest';
import {highlightNode} from './CodeHighlighter.ts';

it('highlights an element in place, but never over a newer text', async () => {
  const element = document.createElement('code');
  element.innerHTML = 'let <i>a</i> = "&lt;b>"';
  await highlightNode(element, 'text/javascript');
  expect(element.innerHTML).toBe(
    '<span class="token-keyword">let</span> <span class="token-definition">a</span> = ' +
      '<span class="token-string">"&lt;b&gt;"</span>',
  );
  element.textContent = 'x';
  const highlighted = highlightNode(element, 'text/x-python');
  // Comes before highlightNode goes on, as that waits for create at least once.
  element.textContent = 'newer';
  await highlighted;
  expect(element.textContent).toBe('newer');
});

/*
 * Checks in a real browser which lines `editableText` makes of blocks, breaks, collapsible spaces
 * and hidden content.
 */
import {expect, test} from 'vitest';
import {editableText} from './editableText.ts';

test.each([
  ['<p>Black</p><p><br></p><p>green <b>tea</b></p>', 'Black\n\ngreen tea'],
  ['\n  <div>one</div>\n  <div>two<br></div>\n', 'one\ntwo'],
  ['first<div>second</div>', 'first\nsecond'],
  ['a<br>b<br>', 'a\nb'],
  ['<p>\ufeff<br></p><p style="white-space: pre">  x  = 1</p><p hidden>y</p>', '\n  x  = 1'],
  ['<p>a</p><p>&nbsp;b</p>', 'a\n\u00a0b'],
  ['', ''],
])('the text of the editor %j has a line for each block', (content, text) => {
  // It has to be in the page: detached elements have no computed `display`, so even the `<b>`
  // would count as a block.
  const editor = document.body.appendChild(document.createElement('div'));
  editor.innerHTML = content;
  expect(editableText(editor)).toBe(text);
  editor.remove();
});

/*
 * Checks in a browser that hiding comments removes just their rows, and that showing them again
 * brings back the same list, with nested rows still open.
 */
import {expect, test} from 'vitest';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {ElementsTreeOutline} from './ElementsTreeOutline.ts';
import {showCommentsSetting} from './shownNodes.ts';

test('comments come and go without closing what is open', async () => {
  setUpPage();
  registerModels();
  // One comment is a child of the document and the other lies inside the paragraph, so both top
  // rows and nested rows are covered.
  const {target} = await attachToPage({
    'index.html': '<!--1--><div><p><b id="b"></b><!--2--></div>',
  });
  const outline = new ElementsTreeOutline(true, true);
  document.body.append(outline.element);
  outline.setVisible(true);
  const node = await nodeOf(target, 'b');
  outline.rootDOMNode = target.model(DOMModel)!.existingDocument();
  outline.selectDOMNode(node);
  const rows = (): string[] =>
    [...outline.contentElement.querySelectorAll('li')].map(row => row.textContent.replaceAll('\u200B', '').trim());
  await expect.poll(rows).toContain('<!--2-->');
  // Taken only after the nested comment has appeared, since both later comparisons build on this
  // list.
  const before = rows();
  showCommentsSetting().set(false);
  outline.updateShownNodes();
  await expect.poll(rows).toEqual(before.filter(text => !text.startsWith('<!--')));
  showCommentsSetting().set(true);
  outline.updateShownNodes();
  await expect.poll(rows).toEqual(before);
  outline.element.remove();
});

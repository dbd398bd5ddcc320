/*
 * Runs the hiding toggle against a real page with a strict content security policy, for an
 * element, its child and a paragraph in a shadow tree, and compares the computed visibility after
 * each step.
 */
import {expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {toggleHideElement} from './nodeActions.ts';

test('an element is hidden and shown again, also where the page allows no inline styles', async () => {
  createSettings();
  registerModels();
  const {target, page} = await attachToPage({
    'index.html': `<meta http-equiv="Content-Security-Policy" content="default-src 'self'"><script src="page.js"></script>
      <p id="a">a <b style="visibility: visible">b</b></p><div><template shadowrootmode="open"><p>c</p></template></div>`,
    'page.js': `reports = []; addEventListener('securitypolicyviolation', ({violatedDirective}) => reports.push(violatedDirective));
      state = () => [a, a.firstElementChild, document.querySelector('div').shadowRoot.querySelector('p')]
        .map(element => getComputedStyle(element).visibility);`,
  });
  const node = await nodeOf(target, 'a');
  const [root] = node.nextSibling!.shadowRoots();
  const [inShadow] = (await root.getChildNodesPromise())!;
  // The page's own markup has an inline style that the policy may already have reported, so only
  // later reports count.
  const before = await page.evaluate('reports.length');
  // Hiding a second time shows that the style sheet of the first time is used again: the document
  // ends up with one, not two.
  for (const state of ['hidden', 'visible', 'hidden']) {
    await toggleHideElement(node);
    await toggleHideElement(inShadow);
    expect(await page.evaluate('state()')).toEqual([state, state, state]);
  }
  expect(await page.evaluate('[reports.length, document.adoptedStyleSheets.length]')).toEqual([before, 1]);
});

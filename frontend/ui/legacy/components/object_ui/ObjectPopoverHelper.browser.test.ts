/*
 * Builds popovers for real values of the engine and compares the title and the first property row
 * with what is expected; a null property means that there is no tree.
 */
import {beforeEach, expect, it} from 'vitest';
import {createEngine, type Engine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {PopoverHelper} from '#ui/legacy/overlays/PopoverHelper.ts';
import {ObjectPopoverHelper} from './ObjectPopoverHelper.ts';

let engine: Engine;

beforeEach(() => {
  setUpPage();
  engine = createEngine();
});

// The second text is cut to 10,000 characters, which are 9999 times x and the ellipsis, and gets
// its quotes afterwards.
it.each([
  ['"  two  words"', '"  two  words"', null],
  ['"x".repeat(10001)', `"${'x'.repeat(9999)}…"`, null],
  ['12', '12', null],
  ['{a: 1}', 'Object', 'a: 1'],
  ['Object.assign(function add(a) {}, {extra: 1})', 'ƒ add(a)', 'extra: 1'],
])('%s is shown by its text, with its properties below', async (expression, title, firstProperty) => {
  const popover = PopoverHelper.createPopover();
  const helper = await ObjectPopoverHelper.buildObjectPopover(await engine.value(expression), popover);
  popover.show(document);
  // The properties are fetched from the engine, so the tree can't be read before the answers are
  // in.
  await engine.peer.settled();
  const {contentElement} = popover;
  expect(contentElement.querySelector('.object-popover-title, .object-popover-value')?.textContent).toBe(title);
  const tree = contentElement.querySelector('.object-popover-tree')?.shadowRoot;
  expect(tree?.querySelector('.name-and-value')?.textContent ?? null).toBe(firstProperty);
  popover.hide();
  helper.dispose();
});

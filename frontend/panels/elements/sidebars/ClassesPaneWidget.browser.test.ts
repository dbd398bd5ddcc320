/*
 * Types into the classes pane in a real browser and polls the class attribute of the inspected
 * element until it has the expected value. The tests cover how previews, Enter, Escape and undo
 * work together, also when a rule edit or the page itself comes in between.
 */
import {expect, onTestFinished, test} from 'vitest';
import {userEvent} from 'vitest/browser';
import {openStylePanes} from '#testing/stylePanes.ts';
import {ClassesPaneWidget} from './ClassesPaneWidget.ts';

/**
 * The classes start unsorted as "z a", whereas the pane writes them sorted. So "z a" at the end
 * shows that the old attribute value came back, not just the same set of classes.
 */
async function openPane(css = '') {
  const panes = await openStylePanes(css, '<p id="t" class="z a">text</p>');
  const pane = new ClassesPaneWidget(() => {});
  pane.markAsRoot();
  pane.show(document.body);
  onTestFinished(() => pane.detach());
  pane.focus();
  const expectClasses = (text: string) => expect.poll(() => panes.page.evaluate('t.className')).toBe(text);
  return {...panes, pane, expectClasses};
}

test('typed classes apply at once; Enter adds them in one step to undo, and Escape leaves none', async () => {
  const {undo, expectClasses} = await openPane();
  await userEvent.keyboard('one');
  await expectClasses('a one z');
  await userEvent.keyboard(' two{Enter}');
  await expectClasses('a one two z');
  await userEvent.keyboard('three');
  await expectClasses('a one three two z');
  await userEvent.keyboard('{Escape}');
  await expectClasses('a one two z');
  await undo();
  await expectClasses('z a');
});

// Once the page has added "own", Escape has to keep it, so the result is the sorted "a own z" and
// not the old "z a". The wait for three boxes (a, own, z) makes sure that the pane has read the
// page's change before Escape is pressed; "two" gets no box while it is only typed.
test('a class that is only typed goes with Escape, also if a rule was edited or the page has set classes meanwhile', async () => {
  const {page, pane, row, undo, expectSheet, expectClasses} = await openPane('p {order: 1;}');
  await userEvent.keyboard('one');
  await expectClasses('a one z');
  row('order').listItemElement.querySelector('input')!.click();
  await expectSheet('p {/* order: 1; */}');
  await undo();
  await expectSheet('p {order: 1;}');
  await expectClasses('a one z');
  pane.focus();
  await userEvent.keyboard('{Escape}');
  await expectClasses('z a');

  await userEvent.keyboard('two');
  await expectClasses('a two z');
  await page.evaluate('t.classList.add("own")');
  await expect.poll(() => pane.contentElement.lastElementChild!.childElementCount).toBe(3);
  await userEvent.keyboard('{Escape}');
  await expectClasses('a own z');
});

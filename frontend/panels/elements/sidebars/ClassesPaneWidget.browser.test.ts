import {expect, test} from 'vitest';
import {userEvent} from 'vitest/browser';
import {openStylePanes} from '#testing/stylePanes.ts';
import {ClassesPaneWidget} from './ClassesPaneWidget.ts';

test('typed classes apply at once; Enter adds them in one step to undo, and Escape leaves none', async () => {
  const {page, undo} = await openStylePanes('', '<p id="t" class="z a">text</p>');
  const pane = new ClassesPaneWidget(() => {});
  pane.markAsRoot();
  pane.show(document.body);
  const expectClasses = (text: string) => expect.poll(() => page.evaluate('t.className')).toBe(text);
  pane.focus();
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
  pane.detach();
});

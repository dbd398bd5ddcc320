/*
 * Checks the label in a real browser, because focus, typed keys and measured text decide the
 * results. Each test puts a new label on the page through one helper and takes it away at the end.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {hostConfig} from '#core/root/Runtime.ts';
import {setUpPage} from '#testing/page.ts';
import {EmptyEntryLabelRemoveEvent, EntryLabelOverlay} from './EntryLabelOverlay.ts';

function showLabel(text = '') {
  setUpPage({'ai-annotations-enabled': true});
  const overlay = document.body.appendChild(new EntryLabelOverlay(text));
  onTestFinished(() => overlay.remove());
  // The first height gives an empty label the focus, so keys typed afterwards land in its field.
  overlay.entryLabelVisibleHeight = 17;
  return overlay;
}

test('a label that is left empty asks to be removed, once', async () => {
  const onRemove = vi.fn();
  showLabel().addEventListener(EmptyEntryLabelRemoveEvent.eventName, onRemove);
  // The space is trimmed away, so the label still counts as empty.
  await userEvent.keyboard(' {Enter}');
  // Enter also takes the focus away, which is looked at a frame later; a second request would have
  // come by then.
  await new Promise(requestAnimationFrame);
  expect(onRemove).toHaveBeenCalledOnce();
});

// The chart spans 100 to 500, and undefined stands for an edge that may lie anywhere.
test.each([
  [-20, 100, undefined],
  [100, 100, undefined],
  [480, undefined, 500],
])('the text of a label at %i is moved into the chart', (x, left, right) => {
  const overlay = showLabel('a rather long label');
  overlay.style.cssText = `position: absolute; left: ${x}px; width: 10px`;
  overlay.keepTextWithin({left: 100, right: 500});
  // Repeated, since the second call has to allow for the shift that the first one left.
  overlay.keepTextWithin({left: 100, right: 500});
  const text = overlay.shadowRoot!.querySelector('.input-field')!.getBoundingClientRect();
  expect([text.left, text.right]).toEqual([left ?? expect.any(Number), right ?? expect.any(Number)]);
});

test('Escape ends the edit and does nothing else', async () => {
  const overlay = showLabel();
  const onKeyDown = vi.fn();
  document.addEventListener('keydown', onKeyDown);
  onTestFinished(() => document.removeEventListener('keydown', onKeyDown));
  await userEvent.keyboard('{Escape}');
  expect([overlay.dataset.userEditingLabel, onKeyDown.mock.calls]).toEqual([undefined, []]);
});

// Shift changes no text, so the label is still empty when the answer comes.
test.each([
  ['{Shift}', 'generated'],
  ['mine', 'mine'],
])('with %s typed while a label is generated, it reads "%s"', async (keys, expected) => {
  Object.assign(hostConfig, {rorEzuvuAiGeneratedTimelineLabels: {enabled: true}});
  const overlay = showLabel();
  const answer = Promise.withResolvers<string>();
  overlay.labelGenerator = () => answer.promise;
  overlay.shadowRoot!.querySelector<HTMLElement>('.ai-label-button')!.click();
  await userEvent.keyboard(keys);
  answer.resolve('generated');
  await answer.promise;
  expect(overlay.shadowRoot!.querySelector('.input-field')!.textContent).toBe(expected);
});

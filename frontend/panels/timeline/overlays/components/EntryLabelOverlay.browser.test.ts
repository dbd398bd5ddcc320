import {expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {hostConfig} from '#core/root/Runtime.ts';
import {setUpPage} from '#testing/page.ts';
import {EmptyEntryLabelRemoveEvent, EntryLabelOverlay} from './EntryLabelOverlay.ts';

function showEmptyLabel() {
  setUpPage({'ai-annotations-enabled': true});
  const overlay = document.body.appendChild(new EntryLabelOverlay(''));
  onTestFinished(() => overlay.remove());
  overlay.entryLabelVisibleHeight = 17;
  return overlay;
}

test('a label that is left empty asks to be removed, once', async () => {
  const onRemove = vi.fn();
  showEmptyLabel().addEventListener(EmptyEntryLabelRemoveEvent.eventName, onRemove);
  await userEvent.keyboard(' {Enter}');
  await new Promise(requestAnimationFrame);
  expect(onRemove).toHaveBeenCalledOnce();
});

test('Escape ends the edit and does nothing else', async () => {
  const overlay = showEmptyLabel();
  const onKeyDown = vi.fn();
  document.addEventListener('keydown', onKeyDown);
  onTestFinished(() => document.removeEventListener('keydown', onKeyDown));
  await userEvent.keyboard('{Escape}');
  expect([overlay.dataset.userEditingLabel, onKeyDown.mock.calls]).toEqual([undefined, []]);
});

test.each([
  ['{Shift}', 'generated'],
  ['mine', 'mine'],
])('with %s typed while a label is generated, it reads "%s"', async (keys, expected) => {
  Object.assign(hostConfig, {rorEzuvuAiGeneratedTimelineLabels: {enabled: true}});
  const overlay = showEmptyLabel();
  const answer = Promise.withResolvers<string>();
  overlay.labelGenerator = () => answer.promise;
  overlay.shadowRoot!.querySelector<HTMLElement>('.ai-label-button')!.click();
  await userEvent.keyboard(keys);
  answer.resolve('generated');
  await answer.promise;
  expect(overlay.shadowRoot!.querySelector('.input-field')!.textContent).toBe(expected);
});

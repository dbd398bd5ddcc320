/*
 * Drives the ignore list dialog with real input and checks what is stored after each way of
 * leaving the text field: blur, Enter and the checkbox.
 */
import {expect, onTestFinished, test} from 'vitest';
import {userEvent} from 'vitest/browser';
import {type RegExpSetting, Settings} from '#core/common/settings/Settings.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {IgnoreListSetting} from './IgnoreListSetting.ts';

test('a pattern counts once it is finished, however the dialog is left before', async () => {
  setUpPage();
  createBindings();
  const element = document.body.appendChild(new IgnoreListSetting());
  onTestFinished(() => element.remove());
  const find = (selector: string) => element.shadowRoot!.querySelector<HTMLInputElement>(selector);
  const patterns = () =>
    (Settings.instance().moduleSetting('skip-stack-frames-pattern') as RegExpSetting)
      .getAsArray()
      .map(({pattern}) => pattern);
  await expect.poll(() => find('rorezuvu-button-dialog')?.shadowRoot?.querySelector('rorezuvu-button')).toBeTruthy();
  find('rorezuvu-button-dialog')!.shadowRoot!.querySelector('rorezuvu-button')!.click();
  await expect.poll(() => find('[type=text]')!.checkVisibility()).toBe(true);
  await userEvent.click(find('[type=text]')!);
  await userEvent.keyboard('f');
  // Leaving the field keeps its 'f' but stores nothing.
  find('[type=text]')!.blur();
  expect(patterns()).toEqual([]);
  await userEvent.click(find('[type=text]')!);
  // These keys continue the 'f' left in the field. Enter stores 'foo' and empties the field, so
  // 'bar' starts a new pattern.
  await userEvent.keyboard('oo{Enter}bar');
  expect(patterns()).toEqual(['foo']);
  await userEvent.click(find('[title$="the new pattern"]')!);
  expect(patterns()).toEqual(['foo', 'bar']);
  // The checkbox is reset by a scheduled render, so its state is polled for.
  await expect
    .poll(() => [find('[type=text]')!.value, find('[title$="the new pattern"]')!.checked])
    .toEqual(['', false]);
});

/*
 * Drives the ignore list tab through real clicks and keys and compares what the setting holds
 * afterwards. The steps build on each other, so each expectation counts on the rules left by the
 * ones before.
 */
import {expect, onTestFinished, test} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {moduleSetting, type RegExpSetting} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {FrameworkIgnoreListSettingsTab} from './FrameworkIgnoreListSettingsTab.ts';

test('rules are checked, stored trimmed, switched, edited and removed', async () => {
  setUpPage();
  const setting = moduleSetting('skip-stack-frames-pattern') as RegExpSetting;
  setting.setAsArray([{pattern: 'old', disabled: true, disabledForUrl: 'https://a.test/old.js'}]);
  const tab = new FrameworkIgnoreListSettingsTab();
  tab.markAsRoot();
  tab.element.style.cssText = 'position: fixed; inset: 0';
  tab.show(document.body);
  onTestFinished(() => tab.detach());

  await page.getByRole('button', {name: 'Add a regular expression rule'}).click();
  // Trimmed, the first text is empty and the second equals the stored 'old'. Both are refused, and
  // the editor stays open for the next text.
  for (const [text, refusal] of [
    ['  ', "Rule can't be empty"],
    [' old ', 'Rule already exists'],
  ]) {
    await page.getByRole('textbox').fill(text);
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByText(refusal)).toBeVisible();
  }
  await page.getByRole('textbox').fill(' new ');
  await userEvent.keyboard('{Enter}');
  await page.getByRole('checkbox', {name: "match 'old'"}).click();
  // Switching 'old' on has also dropped its disabledForUrl.
  expect(setting.getAsArray()).toEqual([
    {pattern: 'old', disabled: false},
    {pattern: 'new', disabled: false},
  ]);
  // The key reaches the checkbox of 'old' only if the focus returned to it after the rows were
  // rebuilt. With 'old' off again, just 'new' is left in the text.
  await userEvent.keyboard(' ');
  expect(setting.get()).toBe('new');

  await page.getByRole('button', {name: 'Edit'}).last().click();
  // An unchanged rule must not count as a duplicate of itself.
  await expect.element(page.getByRole('button', {name: 'Save'})).toBeEnabled();
  await page.getByRole('textbox').fill('newer');
  await userEvent.keyboard('{Enter}');
  await page.getByRole('button', {name: 'Remove'}).first().click();
  expect(setting.getAsArray()).toEqual([{pattern: 'newer', disabled: false}]);
});

/*
 * Drives the recorder panel of a workbench page through its buttons and fields, while a second
 * page plays the site being recorded. Input to the site is sent as raw protocol events by the two
 * helpers, so the browser treats it like a user's mouse and keys. What the panel keeps is in
 * localStorage under one key, which the tests read to see what has been saved, or write to act as
 * another window. The workbench is started once and shared, and each test opens its own pages.
 */
import {readFile} from 'node:fs/promises';
import {expect, test, vi} from 'vitest';
import type {RealPage} from '#testing/real/launch.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/**
 * Presses and releases at the centre of the element's box: one at x 10 that is 80 wide is hit at x
 * 50. The expression is pasted into code for the page and must yield an element, since null would
 * throw.
 */
async function click(page: RealPage, expression: string): Promise<void> {
  const {x, y} = await page.evaluate(`(() => {
    const {x, y, width, height} = (${expression}).getBoundingClientRect();
    return {x: x + width / 2, y: y + height / 2};
  })()`);
  const place = {x, y, button: 'left', clickCount: 1};
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed'});
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased'});
}

async function typeKeys(page: RealPage, text: string): Promise<void> {
  for (const key of text) {
    // The key code of a letter is the character code of its capital, so "ada" gives 65, 68, 65.
    // This doesn't hold for punctuation.
    const codes = {key, windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0)};
    await page.send('Input.dispatchKeyEvent', {type: 'keyDown', text: key, ...codes});
    await page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...codes});
  }
}

test('a recording is made, edited, replayed past a breakpoint, exported and imported in the panel', async () => {
  const site = await workbench.openSite('order');
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {
    settings: {'disable-recorder-import-warning': true},
  });
  await showView('vavezo-recorder');
  const entries = page.locator('rorezuvu-step-view');
  const titles = async () => (await entries.locator('.main-title').allTextContents()).map(title => title.trim());

  // Playwright won't click a locator that matches several elements, so last() settles on one.
  await page.getByRole('button', {name: 'Create recording'}).last().click();
  await page.keyboard.type('Tea #1');
  await page.keyboard.press('Enter');
  await page.getByText('End recording').waitFor();
  await click(site, 'document.querySelector("[name=name]")');
  // The recording goes on while the user looks at something else.
  await showView('console');
  await typeKeys(site, 'ada');
  await click(site, 'document.querySelector("form > button:last-child")');
  const stored = () => page.evaluate(() => localStorage['recorder-recordings-ng']);
  // The console covers the panel now, so storage shows that the step has arrived. The next click
  // needs an element of the page that the form leads to.
  await expect.poll(stored).toContain('"Thanks"');
  await click(site, 'document.querySelector("p + button")');
  await showView('vavezo-recorder');
  await expect.poll(titles).toContain('Thanks');
  await page.getByText('End recording').click();
  await page.getByRole('button', {name: 'Replay', exact: true}).waitFor();
  const all = ['Current page', 'Set viewport', 'Navigate', 'Order', 'Click', 'Change', 'Click', 'Thanks', 'Click'];
  expect(await titles()).toEqual(all);

  // Counted from 0, entry 5 is the Change step that holds "ada", and entry 6 the click that sends
  // the form.
  await entries.nth(5).locator('.action').click();
  await entries.nth(5).locator('[data-attribute=value] rorezuvu-suggestion-input').click();
  await page.keyboard.type('王 & co');
  await page.keyboard.press('Tab');

  await entries.nth(6).locator('.breakpoint').click();
  await page.getByRole('button', {name: 'Replay', exact: true}).click();
  await entries.nth(6).locator('.is-stopped').waitFor();
  // The new value is in the field while the form is still unsent, so the replay stopped before the
  // step with the breakpoint.
  expect(await site.evaluate('document.querySelector("[name=name]").value')).toBe('王 & co');
  await page.getByTitle('Continue').click();
  await page.locator('.was-successful').waitFor();
  expect(await site.evaluate('document.title + new URLSearchParams(location.search).get("name")')).toBe('Rated王 & co');

  await page.getByTitle('Export', {exact: true}).click();
  // The wait for the event has to begin before the click, or a quick download could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.getByText('JSON', {exact: true}).click()]);
  expect(download.suggestedFilename()).toBe('Tea -1.json');
  const file = await download.path();
  const exported = JSON.parse(await readFile(file, 'utf8'));
  await page.getByTitle('Delete recording').click();
  await page.getByText('Nothing recorded yet').waitFor();
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.getByTitle('Import recording').click()]);
  await chooser.setFiles(file);
  await expect.poll(titles).toEqual(all);
  // Polled, because the list may show the recording before it is stored. The stored flow must
  // equal the file, so export and import lose nothing.
  await vi.waitFor(async () => expect(JSON.parse(await stored())[0].flow).toEqual(exported));
  expect(problems).toEqual([]);
});

test('a recording that another window deletes while it is made comes back with the next step', async () => {
  const site = await workbench.openSite('order');
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('vavezo-recorder');
  await page.getByRole('button', {name: 'Create recording'}).last().click();
  await page.keyboard.type('Tea\n');
  await page.getByText('End recording').waitFor();
  await page.evaluate(() => {
    localStorage['recorder-recordings-ng'] = '[]';
  });
  await click(site, 'document.querySelector("[name=name]")');
  const stored = () => page.evaluate(() => JSON.parse(localStorage['recorder-recordings-ng']));
  // toMatchObject also compares the length of arrays, so there must be exactly one recording.
  await expect.poll(stored).toMatchObject([{flow: {title: 'Tea'}}]);
  await page.getByText('End recording').click();
  await page.getByRole('button', {name: 'Replay', exact: true}).waitFor();
  expect((await stored())[0].flow.steps.at(-1).type).toBe('click');
  expect(problems).toEqual([]);
});

test('the panel lists what another window has recorded before the panel is opened here', async () => {
  const {page, showView} = await workbench.open('rorezuvu_app', '/cdp/welcome');
  // Written once the page is loaded but before the panel is shown, so the panel can't rely on what
  // was stored at page load.
  await page.evaluate(() => {
    localStorage['recorder-recordings-ng'] = '[{"storageName": "a", "flow": {"title": "Tea", "steps": []}}]';
  });
  await showView('vavezo-recorder');
  await page.getByRole('button', {name: 'Open recording: Tea'}).waitFor();
});

test('a replay that fails names the step and its fault, and the panel stays usable', async () => {
  const site = await workbench.openSite('order');
  // No element matches this selector, so the step can't succeed.
  const steps = [{type: 'click', selectors: ['#nowhere'], offsetX: 1, offsetY: 1}];
  const {page, showView} = await workbench.open('rorezuvu_app', site, {
    settings: {'recorder-recordings-ng': [{storageName: 'a', flow: {title: 'Lost', steps}}]},
  });
  await showView('vavezo-recorder');
  await page.getByTitle('Play recording').click();
  const error = page.locator('rorezuvu-step-view .is-error .error');
  await error.waitFor();
  expect(await error.textContent()).toContain('#nowhere');
  expect(await page.getByRole('button', {name: 'Replay', exact: true}).isEnabled()).toBe(true);
});

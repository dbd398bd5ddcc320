/*
 * Drives the workbench in a browser through its tools and settings, with one `workbench` shared by
 * the tests. Each test opens its own page and ends by expecting `problems` to be empty, so an
 * error reported along the way fails it even if the visible result was right.
 */
import {readFile} from 'node:fs/promises';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('the protocol monitor sends a typed command, and sends it again as edited in its form', async () => {
  const site = await workbench.openSite({'index.html': ''});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {experiments: ['protocol-monitor']});
  await showView('protocol-monitor');
  await page.getByLabel('Send a raw CDP command').click();
  await page.keyboard.insertText('{"method": "Runtime.evaluate", "params": {"expression": "window.n = 6 * 7"}}');
  await page.keyboard.press('Enter');
  const row = (text: string) => page.locator('.data-grid-data-grid-node', {hasText: text});
  await row('"value":42').click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Edit and resend'}).click();
  await page.locator('[data-name=expression] .value').click();
  // The page keeps `n` at 42 from the first command, so the edited one must yield 84, in the grid
  // as well as in the page.
  await page.keyboard.type('n *= 2');
  await page.keyboard.press('Control+Enter');
  await row('"value":84').waitFor();
  expect(await site.evaluate('n')).toBe(84);

  // The wait starts before the click, since a download that began in between would be missed.
  const download = page.waitForEvent('download');
  await page.getByRole('button', {name: 'Save', exact: true}).click();
  const saved: Array<{method: string}> = JSON.parse(await readFile(await (await download).path(), 'utf8'));
  // Joining the keys checks their order too. A missing entry gives an empty string and a readable
  // failure.
  expect(Object.keys(saved.findLast(({method}) => method === 'Runtime.evaluate') ?? {}).join()).toBe(
    'method,params,id,sessionId,target,requestTime,result,elapsedTime',
  );
  expect(problems).toEqual([]);
});

test.each([
  [76, true, 1, '77'],
  [76, false, 0, '76'],
  [0, true, 0, '77'],
])('after version %i, with the setting at %s, the release note opens %i times', async (seen, shows, count, stored) => {
  const settings = {releaseNoteVersionSeen: seen, 'help.show-release-note': shows};
  const {page, problems} = await workbench.open('rorezuvu_app', await workbench.openSite({'index.html': ''}), {
    settings,
  });
  // Without this wait, an expected count of 0 would pass before the module had loaded.
  await page.waitForFunction("performance.getEntriesByType('resource').some(({name}) => name.includes('WhatsNew'))");
  await expect.poll(() => page.evaluate('localStorage.releaseNoteVersionSeen')).toBe(stored);
  await expect.poll(() => page.getByText('Find a cookie').count()).toBe(count);
  expect(problems).toEqual([]);
});

test('both component panels say why an app without a dispatcher cannot be spoken to', async () => {
  const {page, problems, showView} = await workbench.open('rn_keldra', '/cdp/welcome');
  for (const view of ['react-rorezuvu-components', 'react-rorezuvu-profiler']) {
    await showView(view);
    await page.getByText('returned value is undefined').filter({visible: true}).waitFor();
  }
  expect(problems).toEqual([]);
});

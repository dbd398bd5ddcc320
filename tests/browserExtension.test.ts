/*
 * Loads a small extension into the browser and checks that the inspector shows what it stored and
 * can hide what it requested. The extension is written to a temporary folder before the browser
 * starts, because the start arguments name that folder. Its background script fills the storage
 * and its content script makes the request, so the test only has to open and reload a page.
 */
import {mkdtemp, rm, writeFile} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {afterAll, expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const folder = await mkdtemp(join(tmpdir(), 'browser-extension-'));
/**
 * The content script fetches notes.json from within a web page, which is why the manifest lists
 * that file as web accessible.
 */
const files = {
  'manifest.json': JSON.stringify({
    manifest_version: 3,
    name: 'Notes',
    version: '1',
    permissions: ['storage'],
    background: {service_worker: 'background.js'},
    content_scripts: [{matches: ['<all_urls>'], js: ['content.js']}],
    web_accessible_resources: [{resources: ['notes.json'], matches: ['<all_urls>']}],
  }),
  'background.js': "browser.storage.local.set({drink: 'green tea'})",
  'content.js': "fetch(browser.runtime.getURL('notes.json'))",
  'notes.json': '{}',
};
await Promise.all(Object.entries(files).map(([name, text]) => writeFile(join(folder, name), text)));
afterAll(() => rm(folder, {recursive: true}));

/**
 * The first argument keeps other extensions out and the second loads this one. The third turns off
 * a feature that would make the browser ignore the second.
 */
const workbench = await workbenchForTests({
  browserArgs: [
    `--disable-extensions-except=${folder}`,
    `--load-extension=${folder}`,
    '--disable-features=DisableLoadExtensionCommandLineSwitch',
  ],
});

test('the storage of a browser extension is shown, and its requests can be hidden', async () => {
  // An extension loaded by an argument belongs to the default profile, so a page in a separate
  // context would not get its content script.
  const site = await workbench.openSite({'index.html': '<title>Shop</title>'}, {defaultProfile: true});
  const {page, showView} = await workbench.open('rorezuvu_app', site, {panel: 'resources'});
  const item = (name: string) => page.locator('.resources-sidebar').getByRole('treeitem', {name, exact: true});
  await item('Extension storage').click();
  // The right arrow opens the selected tree item, which brings the next one into view.
  await page.keyboard.press('ArrowRight');
  await item('Notes').click();
  await page.keyboard.press('ArrowRight');
  await item('Local').click();
  await page.locator('.data-grid-data-grid-node', {hasText: 'green tea'}).waitFor();

  await showView('network');
  // The content script runs again on a reload, so its request is made while the network view is
  // open.
  await site.send('Page.reload');
  const request = page.locator('.network-log-grid .data-grid-data-grid-node', {hasText: 'notes.json'});
  await request.waitFor();
  await page.getByText('More filters').click();
  await page.getByText('Hide extension URLs').click();
  await request.waitFor({state: 'detached'});
  // The page's own request must remain, or a list that lost everything would pass as well.
  expect(await page.getByText('127.0.0.1').count()).toBeGreaterThan(0);
});

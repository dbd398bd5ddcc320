/*
 * Checks in a browser that the workbench can be used in small windows, without motion and in
 * forced colours, and that closing things does not lose the focus. Each test opens a site and a
 * workbench on it, with the browser context set to the condition in question where it needs one.
 * It then measures what the page has laid out or computed: boxes and hit tests, contrast, the
 * focused element or colours. One workbench, made before the tests, serves them all.
 */
import {readFileSync} from 'node:fs';
import type {Locator, Page} from 'playwright';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/** Whether the user can scroll the whole element into the window. */
async function canBeReached(element: Locator): Promise<boolean> {
  await element.scrollIntoViewIfNeeded();
  return element.evaluate(node => {
    const {left, right, top, bottom} = node.getBoundingClientRect();
    // The element's own root is asked, since the document would only name the host of a shadow
    // tree. A hit on a child counts, but something that covers the centre gives false.
    const hit = (node.getRootNode() as ShadowRoot).elementFromPoint((left + right) / 2, (top + bottom) / 2);
    // The centre alone is not enough: in a window 427 px wide, a box from 400 to 430 is hit at 415
    // and still cut off.
    return left >= 0 && right <= innerWidth && top >= 0 && bottom <= innerHeight && node.contains(hit);
  });
}

const open = async (width: number, height: number) => {
  const site = await workbench.openSite('basic');
  return {site, ...(await workbench.open('rorezuvu_app', site, {context: {viewport: {width, height}}}))};
};

test('a window at 300 % zoom has every filter and every request', async () => {
  // About a window of 1280 × 800 divided by three.
  const {page, site, showView} = await open(427, 267);
  await showView('network');
  await site.evaluate("void fetch('stock.json')");
  const filters = page.locator('.filter-bitset-filter span');
  const names = await filters.allTextContents();
  // Also keeps the loop below from passing over an empty list.
  expect(names).toContain('Other');
  for (let index = 0; index < names.length; ++index) {
    expect(await canBeReached(filters.nth(index)), names[index]).toBe(true);
  }
  expect(await canBeReached(page.locator('.data-grid').getByText('stock.json').first())).toBe(true);
});

test('a window of 400 px cuts off neither the settings nor the hints of the empty editor', async () => {
  const {page, showView} = await open(400, 600);
  await showView('sources');
  const hints = page.locator('.shortcut-line > *');
  // `all()` does not wait, so without this the loop could run before there are any hints.
  await expect.poll(() => hints.count()).toBeGreaterThan(2);
  for (const hint of await hints.all()) {
    expect(await canBeReached(hint), await hint.innerText()).toBe(true);
  }
  await showView('preferences');
  expect(await canBeReached(page.getByText('Theme:'))).toBe(true);
});

/**
 * Gives the HTML of each element with too little contrast, so an empty list is a pass. The script
 * is a string because `axe` exists only in the page, where axe.min.js must have been evaluated
 * before.
 */
const contrastFaults = (page: Page) =>
  page.evaluate(
    `axe.run(document, {runOnly: ['color-contrast']}).then(({violations}) =>
      violations.flatMap(({nodes}) => nodes.map(({html}) => html)))`,
  );

test('the selected tab is readable under the pointer, and its line stands still for who wants no motion', async () => {
  const site = await workbench.openSite('basic');
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'console', context: {reducedMotion: 'reduce'}});
  await page.evaluate(readFileSync('node_modules/axe-core/axe.min.js', 'utf8'));
  // The pointer stays on the tab, so that the contrast is measured with the colours for hovering.
  await page.locator('#tab-console').hover();
  expect(await contrastFaults(page)).toEqual([]);
  const slider = page.locator('.tabbed-pane-tab-slider').first();
  expect(await slider.evaluate(element => getComputedStyle(element).transitionDuration)).toBe('0s');
});

test('closing a tool of the drawer, or the drawer, keeps the focus in the window', async () => {
  const {page, showView} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {panel: 'elements'});
  const focused = () =>
    page.evaluate(() => {
      let element = document.activeElement;
      // For focus inside a shadow tree, `activeElement` names only the host, so this goes down
      // until no deeper root has a focused element.
      while (element?.shadowRoot?.activeElement) {
        element = element.shadowRoot.activeElement;
      }
      return element?.tagName === 'BODY' ? 'nothing' : element?.textContent;
    });
  const tree = page.getByRole('tree').first();
  await tree.getByRole('treeitem').first().click();
  const before = await focused();
  await page.keyboard.press('ControlOrMeta+Shift+F');
  const searchField = page.getByRole('searchbox').or(page.locator('.search-toolbar-input'));
  // The focus must have left the tree first, or finding it there after the closing would prove
  // nothing.
  await expect.poll(() => searchField.first().evaluate(field => field.matches(':focus'))).toBe(true);
  await page.getByRole('button', {name: 'Close drawer'}).click();
  await expect.poll(focused).toBe(before);

  for (const id of ['animations', 'rendering', 'coverage', 'sensors', 'issues-pane']) {
    await showView(id);
    await page.locator(`#tab-${id} .close-button`).click();
    await expect.poll(() => page.locator(`#tab-${id}`).count()).toBe(0);
    // Where the focus goes is left open here. It only must not fall back to the body, from where
    // the keyboard reaches no tool.
    expect(await focused(), id).not.toBe('nothing');
  }
});

test('in forced colours, a highlighted menu entry has one background', async () => {
  const site = await workbench.openSite('basic');
  const {page} = await workbench.open('rorezuvu_app', site, {context: {forcedColors: 'active'}});
  await page
    .getByRole('button', {name: /^Customize/})
    .first()
    .click();
  // An entry with a shortcut has a further part beside its label that could paint a background of
  // its own.
  const entry = page.locator('.soft-context-menu-item', {has: page.locator('.soft-context-menu-shortcut:not(:empty)')});
  await entry.first().hover();
  const backgrounds = await entry
    .first()
    .evaluate(item => [item, ...item.children].map(part => getComputedStyle(part).backgroundColor));
  // The first colour is the entry's own and may be anything. Its parts must all be transparent,
  // which leaves a set of one value; an entry without parts would give an empty set and fail.
  expect(new Set(backgrounds.slice(1))).toEqual(new Set(['rgba(0, 0, 0, 0)']));
});

test('in forced colours, the number of a repeated message can be read', async () => {
  const site = await workbench.openSite('basic');
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'console', context: {forcedColors: 'active'}});
  // Three equal messages in a row are shown as one with a number.
  await site.evaluate('for (let i = 0; i < 3; i++) console.log("again")');
  const number = page.locator('dt-small-bubble div');
  // The browser lays the page's ground behind each text.
  const colors = await number.evaluate(element => [
    getComputedStyle(element).color,
    getComputedStyle(document.body).backgroundColor,
  ]);
  expect(colors[0]).not.toBe(colors[1]);
});

test('in forced colours, the selected request and the one under the pointer can be read, also failed ones', async () => {
  const site = await workbench.openSite('basic');
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'network', context: {forcedColors: 'active'}});
  await site.evaluate("void Promise.all([fetch('gone'), fetch('lost')])");
  const names = page.locator('td.name-column:visible');
  await names.getByText('gone').click();
  await page.keyboard.press('Escape');
  // The selected row is to be measured while the grid has the focus.
  await page.locator('.network-log-grid:focus').waitFor();
  // Hovering does not select, so one measurement covers both the selected row and the one under
  // the pointer.
  await names.getByText('lost').hover();
  await page.evaluate(readFileSync('node_modules/axe-core/axe.min.js', 'utf8'));
  expect(await contrastFaults(page)).toEqual([]);
});

import type {Locator} from 'playwright';
import {expect} from 'vitest';
import type {workbenchForTests} from './workbenchForTests.ts';

type Workbench = Awaited<ReturnType<typeof workbenchForTests>>;

/** The Application panel on the site "application", after the page has run `prepare`. */
export async function openApplicationPanel(
  workbench: Workbench,
  prepare = '',
  options: Parameters<Workbench['open']>[2] = {},
) {
  const site = await workbench.openSite('application');
  await site.evaluate(prepare);
  const opened = await workbench.open('rorezuvu_app', site, {panel: 'resources', ...options});
  const {page} = opened;
  const sidebar = page.locator('.resources-sidebar');
  const item = (title: string, scope: Locator = sidebar) =>
    scope.locator(`li[aria-label=${JSON.stringify(title)}]`).first();
  const row = (text: string) => page.locator('.data-grid-data-grid-node', {hasText: text}).first();
  return {
    ...opened,
    site,
    item,
    row,
    /** Selects an element by the titles that lead to it, opening them by keyboard. */
    async select(...titles: string[]): Promise<Locator> {
      let scope = sidebar;
      let element = sidebar;
      for (const [depth, title] of titles.entries()) {
        element = item(title, scope);
        await element.click();
        if (depth < titles.length - 1) {
          await expect.poll(() => element.getAttribute('aria-expanded')).not.toBeNull();
          if ((await element.getAttribute('aria-expanded')) === 'false') {
            await element.press('ArrowRight');
          }
          scope = element.locator('xpath=following-sibling::ol[1]');
        }
      }
      return element;
    },
    /** Replaces the text of a cell. */
    async edit(cell: Locator, text: string, key = 'Enter'): Promise<void> {
      await cell.dblclick();
      await page.keyboard.insertText(text);
      await page.keyboard.press(key);
    },
    press: (name: string) => page.getByRole('button', {name, exact: true}).first().click(),
    sees: (text: string | RegExp) => page.getByText(text).locator('visible=true').first().waitFor(),
    inPage: (expression: string) => expect.poll(() => site.evaluate(expression)),
  };
}

import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('a page audit names the scripts that contain the same module twice, or polyfills that no browser needs', async () => {
  const site = await workbench.openSite('slow', {path: '/faulty'});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {});
  await showView('duzovirari');
  await page.locator('.duzovirari-start-button-container').getByRole('button').click();
  await page.locator('.lh-container').waitFor({timeout: 90_000});
  const accused = async (id: string) => {
    const entry = page.locator(`.lh-audit--fail#${id}`);
    await entry.locator('summary').click();
    return (await entry.innerText()).match(/\w+\.js\b/g)?.sort();
  };
  expect(await accused('duplicated-java-script-insight')).toEqual(['first.js', 'second.js']);
  expect(await accused('legacy-java-script-insight')).toEqual(['polyfills.js']);
  expect(problems).toEqual([]);
});

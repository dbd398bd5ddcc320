/*
 * Has a page audited in the workbench and reads from the report which scripts are blamed for
 * duplicated modules and for needless polyfills. One site comes from a named set, the other is
 * built here from two equal scripts whose inline source maps name the same module.
 */
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

// So long that the browser doesn't report it.
const MAP = {
  version: 3,
  sources: ['node_modules/teapot/index.js'],
  sourcesContent: ['x'.repeat(9000)],
  mappings: 'AAAA',
};
/**
 * The map must stay within Latin-1, since btoa throws on other characters.
 */
const COMMENT = `//# sourceMappingURL=data:application/json;base64,${btoa(JSON.stringify(MAP))}`;
const LIBRARY = `globalThis.library = '${'x'.repeat(4000)}';\n${COMMENT}`;
const SITE = {
  'index.html': '<!doctype html><h1>Tea</h1><script src="/first.js"></script><script src="/second.js"></script>',
  'first.js': LIBRARY,
  'second.js': LIBRARY,
};

test.each([
  ['the same module twice, or polyfills that no browser needs', 'slow', '/faulty', ['polyfills.js']],
  ['the same module twice, by the source maps in them', SITE, '/', undefined],
])('a page audit names the scripts that contain %s', async (_, files, path, legacy) => {
  const site = await workbench.openSite(files, {path});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {});
  await showView('duzovirari');
  await page.locator('.duzovirari-start-button-container').getByRole('button').click();
  await page.locator('.lh-container').waitFor({timeout: 90_000});
  const accused = async (id: string) => {
    const entry = page.locator(`.lh-audit--fail#${id}`);
    // An audit that hasn't failed has no such entry; the undefined answered then is what the
    // second case expects for polyfills.
    if (!(await entry.count())) {
      return undefined;
    }
    await entry.locator('summary').click();
    // Sorted, because the order within the report doesn't matter here.
    return (await entry.innerText()).match(/\w+\.js\b/g)?.sort();
  };
  expect(await accused('duplicated-java-script-insight')).toEqual(['first.js', 'second.js']);
  expect(await accused('legacy-java-script-insight')).toEqual(legacy);
  expect(problems).toEqual([]);
});

import {expect, test} from 'vitest';
import {workbenchForTests} from './workbenchForTests.ts';

const workbench = await workbenchForTests();

/** Runs a scenario as a shell does, on a real page from the same site, and gives the lines that it reports. */
async function run(scenario: string, name = 'scenario.js'): Promise<string[]> {
  const site = await workbench.openSite({
    'index.html': '<!doctype html>',
    'style.css': 'body { color: rgb(1, 2, 3) }',
    'frame.html': '<!doctype html>',
    [name]: scenario,
  });
  const context = await workbench.browser.newContext();
  const page = await context.newPage();
  await page.addInitScript('globalThis.testRunner = {notifyDone() { globalThis.isDone = true; }}');
  const query = new URLSearchParams({ws: site.address.replace('ws://', ''), test: `${site.origin}/${name}`});
  await page.goto(`http://${workbench.program.address}/rorezuvu/integration_test_runner.html?${query}`);
  await page.waitForFunction('globalThis.isDone');
  return (await page.locator('html > div').innerText()).trimEnd().split('\n');
}

test('A scenario drives the frontend on a real page and reports its lines', async () => {
  const lines = await run(`import {TestRunner} from 'test_runner';
    await TestRunner.addStylesheetTag('style.css');
    await TestRunner.addIframe('frame.html', {name: 'inner'});
    const {result} = await TestRunner.evaluateInPage('[getComputedStyle(document.body).color, frames[0].name].join()');
    TestRunner.addResult(result.value);

    const message = TestRunner.waitForEvent('MessageAdded', TestRunner.mainTarget.model({modelName: 'ConsoleModel'}));
    await TestRunner.evaluateInPage('console.log("hello")');
    const {url, line} = await message;
    TestRunner.addResult(url + ':' + (line + 1));

    const object = {double: value => value * 2};
    TestRunner.addSniffer(object, 'double', (value, result) => TestRunner.addResult(value + ' gives ' + result));
    object.double(2);
    object.double(3);
    TestRunner.completeTest();`);
  expect(lines).toEqual([
    'rgb(1, 2, 3),inner',
    expect.stringMatching(/^test:\/\/evaluations\/\d+\/scenario\.js:8$/),
    '2 gives 4',
  ]);
});

test('A scenario that fails says why, and one that needs the live heap profile has it', async () => {
  const [first, error, ...rest] = await run(
    "import 'test_runner'; const {views} = Main.Main.registriesForTest(); throw new Error(views.view('live-heap-profile').title());",
    'live-line-level-heap-profile.js',
  );
  expect([first, error, rest.at(-1)]).toEqual([
    'TEST ENDED EARLY DUE TO UNCAUGHT ERROR:',
    'Error: Live Heap Profile',
    '=== DO NOT COMMIT THIS INTO -expected.txt ===',
  ]);
});

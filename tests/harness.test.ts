import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

/** Runs a scenario as a shell does, on a real page from the same site, and gives the lines that it reports. */
async function run(scenario: string, name = 'scenario.js', files: Record<string, string> = {}): Promise<string[]> {
  const site = await workbench.openSite({
    'index.html': '<!doctype html>',
    'style.css': 'body { color: rgb(1, 2, 3) }',
    'frame.html': '<!doctype html>',
    [name]: scenario,
    ...files,
  });
  const context = await workbench.browser.newContext();
  const page = await context.newPage();
  await page.addInitScript('globalThis.testRunner = {notifyDone() { globalThis.isDone = true; }}');
  const query = new URLSearchParams({ws: site.address.replace('ws://', ''), test: `${site.origin}/${name}`});
  await page.goto(`http://${workbench.program.address}/rorezuvu/integration_test_runner.html?${query}`, {
    waitUntil: 'commit',
  });
  await page.waitForFunction('globalThis.isDone', null, {timeout: 0});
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

const AREAS = `
  import {TestRunner} from 'test_runner';
  import {AccessibilityTestRunner} from 'accessibility_test_runner';
  import {ApplicationTestRunner} from 'application_test_runner';
  import {AxeCoreTestRunner} from 'axe_core_test_runner';
  import {BindingsTestRunner} from 'bindings_test_runner';
  import {ConsoleTestRunner} from 'console_test_runner';
  import {CoverageTestRunner} from 'coverage_test_runner';
  import {CPUProfilerTestRunner} from 'cpu_profiler_test_runner';
  import {DataGridTestRunner} from 'data_grid_test_runner';
  import {DeviceModeTestRunner} from 'device_mode_test_runner';
  import {ElementsTestRunner} from 'elements_test_runner';
  import {ExtensionsTestRunner} from 'extensions_test_runner';
  import {HeapProfilerTestRunner} from 'heap_profiler_test_runner';
  import {LayersTestRunner} from 'layers_test_runner';
  import {NetworkTestRunner} from 'network_test_runner';
  import {PerformanceTestRunner} from 'performance_test_runner';
  import {SDKTestRunner} from 'sdk_test_runner';
  import {SecurityTestRunner} from 'security_test_runner';
  import {SourcesTestRunner} from 'sources_test_runner';
  import {TargetManager} from 'rorezuvu/core/sdk/target/TargetManager.js';
  import {DataGridImpl} from 'rorezuvu/ui/legacy/components/data_grid/DataGrid.js';
  import {DataGridNode} from 'rorezuvu/ui/legacy/components/data_grid/DataGridNode.js';
  import {ToolbarButton} from 'rorezuvu/ui/legacy/Toolbar.js';

  const report = (area, fact) => TestRunner.addResult(area + ' ' + JSON.stringify(fact));
  report('the very modules of the page', TargetManager.instance().primaryPageTarget() === TestRunner.mainTarget);
  report('a module by its path without the subfolder', new ToolbarButton('Buy').element.title);
  await TestRunner.loadHTML('<title>Shop</title><style>button { color: red }</style><button disabled>Buy</button>');
  report('accessibility', (await AccessibilityTestRunner.describe('button'))[0]);
  await TestRunner.evaluateInPage('document.cookie = "a=1"; localStorage.b = "2"');
  report('application', [...await ApplicationTestRunner.cookies(), ...await ApplicationTestRunner.localStorage()]);
  const image = document.body.appendChild(document.createElement('img'));
  report('axe_core', await AxeCoreTestRunner.violations(image, {runOnly: ['image-alt']}));
  report('console', [await ConsoleTestRunner.evaluate('console.warn("low"), 6 * 7'), ConsoleTestRunner.messages().at(-2)]);
  const loaded = NetworkTestRunner.waitForRequest('shop.js');
  await TestRunner.evaluateInPageAsync('import("./shop.js").then(shop => { globalThis.shop = shop; })');
  report('network', [(await loaded).statusCode, NetworkTestRunner.requests().some(text => text.endsWith('shop.js 200'))]);
  report('bindings', BindingsTestRunner.files().filter(text => /^network: .*shop.js$/.test(text)).length);
  report('sdk', [SDKTestRunner.targets().length, SDKTestRunner.scripts().filter(url => url.endsWith('shop.js')).length]);
  report('coverage', (await CoverageTestRunner.usedWhile('shop.busy()')).some(text => /shop.js: [1-9]/.test(text)));
  report('cpu_profiler', (await CPUProfilerTestRunner.functionsDuring('shop.busy()')).includes('busy'));
  const grid = new DataGridImpl({displayName: 'Stock', columns: [{id: 'name', title: 'Name'}, {id: 'count', title: 'Count'}]});
  grid.rootNode().appendChild(new DataGridNode({name: 'apples', count: 3}));
  report('data_grid', DataGridTestRunner.rows(grid));
  await DeviceModeTestRunner.emulate(321, 400);
  report('device_mode', (await TestRunner.evaluateInPage('innerWidth')).result.value);
  await DeviceModeTestRunner.reset();
  report('elements', [(await ElementsTestRunner.select('button')).nodeName(), (await ElementsTestRunner.declarations('button'))[0]]);
  report('extensions', [ExtensionsTestRunner.add('index.html'), await ExtensionsTestRunner.evaluate(new URL(TestRunner.url()).origin, 'shop.count')]);
  report('heap_profiler', await HeapProfilerTestRunner.countObjects('Basket'));
  report('layers', (await LayersTestRunner.sizes()).length > 0);
  report('performance', (await PerformanceTestRunner.recordTrace('performance.mark("sold")')).some(({name}) => name === 'sold'));
  report('security', await SecurityTestRunner.state());
  await SourcesTestRunner.setBreakpoint('shop.js', 1);
  void TestRunner.evaluateInPage('shop.busy()');
  report('sources', (await SourcesTestRunner.waitUntilPaused())[0].replace(/http.*\\//, ''));
  SourcesTestRunner.resume();
  TestRunner.completeTest();`;

test('Each area of the inspector has a module that tells a scenario of it', async () => {
  const shop = `export const count = 3; class Basket {} export const baskets = [new Basket(), new Basket()]; export function busy() {
    for (const end = performance.now() + 50; performance.now() < end; );
  }`;
  expect(await run(AREAS, 'areas.js', {'shop.js': shop})).toEqual([
    'the very modules of the page true',
    'a module by its path without the subfolder "Buy"',
    'accessibility "button \\"Buy\\""',
    'application ["a=1","b=2"]',
    'axe_core ["image-alt: <img>"]',
    'console ["42","warning: low"]',
    'network [200,true]',
    'bindings 1',
    'sdk [1,1]',
    'coverage true',
    'cpu_profiler true',
    'data_grid ["apples | 3"]',
    'device_mode 321',
    'elements ["BUTTON","color: red"]',
    'extensions [true,3]',
    'heap_profiler 2',
    'layers true',
    'performance true',
    'security "neutral"',
    'sources "busy shop.js:2"',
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

/*
 * Checks against real pages, workers and Node programs what links to scripts and style sheets say
 * and where a click on them leads. Each test attaches to a target, waits until its models know the
 * sheets or messages in question, and then makes links with a `Linkifier`. Link texts and classes
 * may settle later, so several expectations poll or wait for pending location changes first. A
 * mocked revealer, shared by the tests, records what clicks reveal.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {RevealerRegistry, registerRevealer} from '#core/common/registration/Revealer.ts';
import {moduleSetting, type RegExpSetting} from '#core/common/settings/Settings.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {ConsoleModel, CSSModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {BreakpointLocation} from '#models/breakpoints/BreakpointManager.ts';
import {type Bindings, createBindings} from '#testing/bindings.ts';
import {rightClick} from '#testing/menus.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToNode, attachToPage, childTarget} from '#testing/realTargets.ts';
import {buildStackTraceRows, type StackTraceFrameRow} from './JSPresentationUtils.ts';
import {Linkifier} from './Linkifier.ts';

let bindings: Bindings;
/**
 * Stands in for the panels: its first call tells which object a click has revealed.
 */
const reveal = vi.fn(async (_revealable: object) => {});

// The old registry must go before the revealer is registered, or the new registration would be
// dropped with it. The mock is cleared because the tests read its first call.
beforeEach(() => {
  setUpPage();
  registerModels();
  bindings = createBindings();
  RevealerRegistry.removeInstance();
  reveal.mockClear();
  registerRevealer<object>({
    // Just these two types can be revealed by the mock: the owner of a style sheet in the first
    // test and the logpoint's location in the second.
    contextTypes: () => [DeferredDOMNode, BreakpointLocation],
    loadRevealer: async () => ({reveal}),
  });
});

test('a link to a rule names its file, or leads to the element of a sheet that has none', async () => {
  const {target} = await attachToPage({
    'index.html': `<link rel="stylesheet" href="shop.css">
      <script>document.head.appendChild(document.createElement('style')).append('b{}')</script>`,
    'shop.css': '\nbody {\n  top: 0;\n}',
  });
  const model = target.model(CSSModel)!;
  // One sheet comes from the link and one from the script, and they may arrive at different times.
  await vi.waitUntil(() => model.styleSheetHeaders().length === 2);
  const headers = model.allStyleSheets();
  const linkifier = new Linkifier();
  const links = headers.map(header =>
    document.body.appendChild(linkifier.linkifyCSSLocation(new CSSLocation(header, 1))),
  );
  await expect.poll(() => links.map(link => link.textContent)).toEqual(['<style>', 'shop.css:2']);
  links[0].click();
  await expect.poll(() => reveal.mock.calls[0]?.[0]).toBe(headers[0].ownerNode);

  const dom = model.domModel();
  const body = await dom.querySelector((await dom.requestDocument())!.id, 'body');
  const properties = (await model.getMatchedStyles(body!))!.nodeStyles().flatMap(style => style.allProperties());
  // Finds where a property's name or its value stands. In "  top: 0;", the third line, the name
  // starts at column 2 and the value at column 7, shown as 3:3 and 3:8. The `display` of the body
  // comes from the browser's own rules, so it has no place in a file.
  const placeOf = (name: string, forName: boolean) =>
    bindings.cssWorkspaceBinding
      .propertyUILocation(properties.find(property => property.name === name)!, forName)
      ?.linkText(true, true);
  expect([placeOf('top', true), placeOf('top', false), placeOf('display', true)]).toEqual([
    'shop.css:3:3',
    'shop.css:3:8',
    undefined,
  ]);
});

test('the frame of a logpoint leads to the logpoint, and its menu changes the ignore list', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<script src="shop.js"></script>',
    'shop.js': 'function buy() {\n  return 1;\n}',
  });
  const file = await vi.waitUntil(() => bindings.workspace.uiSourceCodeForURL(`${page.origin}/shop.js`));
  const logpoint = await bindings.breakpointManager.setBreakpoint(
    file,
    1,
    undefined,
    "'bought'",
    true,
    true,
    'USER_ACTION',
  );
  // Awaited before `buy` is called, so that the logpoint is in place when its line runs.
  await logpoint?.updateBreakpoint();
  await page.evaluate('buy()');
  const {stackTrace} = await vi.waitUntil(() =>
    target
      .model(ConsoleModel)!
      .messages()
      .find(({messageText}) => messageText === 'bought'),
  );
  const links = (buildStackTraceRows(stackTrace!, target, new Linkifier()) as StackTraceFrameRow[]).map(({link}) =>
    document.body.appendChild(link!),
  );
  // Looks at the top two frames: the first starts out ignore-listed, and the second is the line in
  // `buy` that carries the logpoint.
  const isIgnored = () => links.slice(0, 2).map(link => link.classList.contains('ignore-list-link'));
  await expect.poll(isIgnored).toEqual([true, false]);
  links[1].click();
  await expect.poll(() => (reveal.mock.calls[0]?.[0] as BreakpointLocation)?.breakpoint).toBe(logpoint);

  // The menu offers the opposite of the current state, so the second link is ignored and then
  // restored, while the first stays ignored throughout.
  rightClick(links[1]).choose('Add script to ignore list');
  await expect.poll(isIgnored).toEqual([true, true]);
  rightClick(links[1]).choose('Remove from ignore list');
  await expect.poll(isIgnored).toEqual([true, false]);
});

// The callback runs inside `storage.run`, which puts a function of Node between two frames of the
// logger. The link has to pass over both kinds to reach the second line of main.js. The interval
// keeps logging, so that some message arrives after the connection.
test('a log of a Node program leads to the program, also if Node has called the logger', async () => {
  (moduleSetting('skip-stack-frames-pattern') as RegExpSetting).setAsArray([{pattern: 'logger'}]);
  const {target} = await attachToNode(
    {
      'main.js': 'const {log} = require("logger");\nsetInterval(() => log("tea"), 50);',
      'node_modules/logger/index.js': `const storage = new (require('node:async_hooks').AsyncLocalStorage)();
        exports.log = text => storage.run(1, () => console.log(text));`,
    },
    {waits: false},
  );
  // What was logged before the connection has only its top frame.
  const isWhole = ({stackTrace}: ConsoleMessage) => stackTrace!.callFrames.length > 1;
  const {stackTrace} = await vi.waitUntil(() => target.model(ConsoleModel)!.messages().find(isWhole));
  const link = document.body.appendChild(new Linkifier().linkifyStackTraceTopFrame(target, stackTrace!));
  await expect.poll(() => link.textContent).toBe('main.js:2');
});

test('links to the scripts of a worker name its file, also if they are made when it has ended', async () => {
  const {target, page} = await attachToPage({'index.html': '', 'jobs/sort.js': 'console.log("sorted")'});
  await page.evaluate('void (globalThis.worker = new Worker("jobs/sort.js"))');
  const worker = await childTarget(target, Type.Worker);
  const {stackTrace} = await vi.waitUntil(() => worker.model(ConsoleModel)!.messages()[0]);
  const [frame] = stackTrace!.callFrames;
  const linkifier = new Linkifier();
  const box = document.body.appendChild(document.createElement('div'));
  // Makes one link from the frame and one from the whole trace, so two rounds give the four equal
  // texts expected at the end.
  const make = () =>
    box.append(
      linkifier.maybeLinkifyConsoleCallFrame(worker.idScope(), frame)!,
      linkifier.linkifyStackTraceTopFrame(worker.idScope(), stackTrace!),
    );
  make();
  await page.evaluate('worker.terminate()');
  // The second round must not start before the worker's target is gone, or it would repeat the
  // first case.
  await vi.waitUntil(() => !TargetManager.instance().targets().includes(worker));
  make();
  expect(Array.from(box.children, ({textContent}) => textContent)).toEqual(Array(4).fill('sort.js:1'));
});

test('links to the scripts of a frame go on naming its file when it is removed, also those made later', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<iframe src="ad.html?slot=1"></iframe>',
    'ad.html': '<p>\n<script>console.log("inline")</script><script src="js/ad.js?v=2"></script>',
    'js/ad.js': '\nconsole.log("loaded")',
  });
  // Yields the list itself once both scripts have logged, and false until then, which keeps the
  // wait going.
  const messages = await vi.waitUntil(() => {
    const all = target.model(ConsoleModel)!.messages();
    return all.length === 2 && all;
  });
  const linkifier = new Linkifier();
  const box = document.body.appendChild(document.createElement('div'));
  const make = () =>
    box.append(
      ...messages.flatMap(({stackTrace}) => [
        linkifier.maybeLinkifyConsoleCallFrame(target.idScope(), stackTrace!.callFrames[0])!,
        linkifier.linkifyStackTraceTopFrame(target.idScope(), stackTrace!),
      ]),
    );
  const texts = () => Array.from(box.children, ({textContent}) => textContent);
  // Both scripts log from their second line, and the queries of the addresses stay part of the
  // names.
  const names = ['ad.html?slot=1:2', 'ad.html?slot=1:2', 'ad.js?v=2:2', 'ad.js?v=2:2'];
  make();
  await bindings.debuggerWorkspaceBinding.pendingLiveLocationChangesPromise();
  expect(texts()).toEqual(names);
  await page.evaluate('document.querySelector("iframe").remove()');
  // The file's removal from the workspace shows that the frame's scripts are gone; links made
  // after this can't find it there.
  await vi.waitUntil(() => !bindings.workspace.uiSourceCodeForURL(`${page.origin}/js/ad.js?v=2`));
  make();
  await bindings.debuggerWorkspaceBinding.pendingLiveLocationChangesPromise();
  // The four old links must have kept their names, and the four new ones must say the same.
  expect(texts()).toEqual([...names, ...names]);
});

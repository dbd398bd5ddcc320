/*
 * Runs the debugger's models against Node processes and pages, and checks where breakpoints are
 * stored, shown and hit, and which names a paused frame offers. A test starts a program through
 * one of the attach helpers and hands the result to `use`, which fills the shared `target` and
 * `model` that `nextPause`, `logged` and others read. `bindings` is made anew before each test,
 * and again by `restartWorkbench`, after which `use` has to be called again. Lines passed to
 * `setBreakpoint` and those in texts such as `shop.ts:10` count from one, while the models
 * underneath count from zero. Much is settled asynchronously, so expectations that depend on a new
 * script or map are polled with `vi.waitFor` or `vi.waitUntil`.
 */
import {afterEach, beforeAll, beforeEach, describe, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {ConsoleModel, DebuggerModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {PageResourceLoader} from '#core/sdk/page/PageResourceLoader.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import * as NamesResolver from '#models/source_map_scopes/NamesResolver.ts';
import {ScopeChainModel} from '#models/source_map_scopes/ScopeChainModel.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {type Bindings, createBindings} from '#testing/bindings.ts';
import {bundle, shopSources} from '#testing/bundle.ts';
import {canEditScripts} from '#testing/canEditScripts.ts';
import {runFormatterInThread} from '#testing/formatterInThread.ts';
import {attach, attachToNode, attachToPage, startNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';

/**
 * Built once and only read by the tests. It maps file names to their contents, so it can be passed
 * on as a program or taken apart for the script and its map.
 */
let built: Awaited<ReturnType<typeof bundle>>;
/** The bundle with an embedded source map. */
let program: string;
/**
 * The helpers read these three when they are called, not when they are defined. After a second
 * `use` they speak of the new target, and frames kept from before belong to the old one.
 */
let bindings: Bindings;
let model: DebuggerModel;
let target: Target;

beforeAll(async () => {
  built = await bundle(shopSources);
  // The map travels within the script, so the program also works where no file lies beside it, as
  // in an inline script or in `runInThisContext`. `btoa` throws on characters beyond Latin-1, so
  // the map must have none.
  program = built['bundle.js'].replace(
    '=bundle.js.map',
    `=data:application/json;base64,${btoa(built['bundle.js.map'])}`,
  );
  // Without this check, the tests for authored names could pass merely because the bundle had kept
  // the names.
  expect(built['bundle.js']).not.toMatch(/gross|factor/);
});

// New settings keep the breakpoints stored by one test out of the next. `restartWorkbench` leaves
// this step out, which is how stored breakpoints outlive it.
beforeEach(() => {
  createSettings();
  registerModels();
  runFormatterInThread();
  PageResourceLoader.removeInstance();
  bindings = createBindings();
});

// Stands here and not at the end of the test that enables it, so that the experiment is also
// switched off when that test fails halfway.
afterEach(() => experiments.disableForTest('instrumentation-breakpoints'));

/**
 * Returns its argument unchanged, so that a caller can register the target and take `node` or
 * `page` from the result in one statement.
 */
function use<T extends {target: Target}>(attached: T): T {
  target = attached.target;
  model = target.model(DebuggerModel)!;
  return attached;
}

/** Simulates a new page of the workbench with the same settings. */
function restartWorkbench(): void {
  // `target` and `model` still refer to the disposed target after this. Call `use` before any
  // helper that reads them.
  target.dispose('closed');
  TargetManager.removeInstance();
  bindings = createBindings();
}

/**
 * Looks the file up anew with each call and waits until there is one. A new script can replace the
 * file object for the same source, so a test that needs the present one calls this again instead
 * of keeping the old result.
 */
const file = (name: string): Promise<UISourceCode> =>
  vi.waitUntil(() => bindings.workspace.uiSourceCodesForProjectType('network').find(file => file.name() === name));

/**
 * Takes the line as an editor shows it, hence `line - 1` for the manager. It returns only after
 * `updateBreakpoint` has settled, so that a test can run the program right away without racing the
 * breakpoint. The assertions on the result mean that a place where no breakpoint can be set fails
 * the test.
 */
async function setBreakpoint(where: UISourceCode, line: number, condition = '', isLogpoint = false) {
  const {breakpointManager} = bindings;
  const breakpoint = await breakpointManager.setBreakpoint(
    where,
    line - 1,
    undefined,
    condition,
    true,
    isLogpoint,
    'USER_ACTION',
  );
  await breakpoint!.updateBreakpoint();
  return breakpoint!;
}

/**
 * Resolves with the top frame of the next pause. The default action needs a program that is paused
 * now; for a running one, pass an action that makes it reach a breakpoint.
 */
async function nextPause(act: () => unknown = () => model.resume()): Promise<CallFrame> {
  // Listens before acting, as the pause may follow at once. The result of `act` is deliberately
  // not awaited: an evaluation that itself runs into a breakpoint doesn't return before the
  // program is resumed.
  const paused = model.once('DebuggerPaused');
  act();
  await paused;
  const [frame] = model.callFrames!;
  // Until the map is there, the frame's location can only be given in the compiled script, and
  // `placeOf` would depend on timing.
  await model.sourceMapManager().sourceMapForClientPromise(frame.script);
  return frame;
}

/**
 * Gives the place that the workbench would link to, which is the compiled script if the location
 * has no authored counterpart, or undefined if there is none at all.
 */
const placeOf = async (frame: CallFrame) =>
  (await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(frame.location()))?.linkText();
/**
 * Has one entry per location and not per breakpoint, so the same text can occur twice when a
 * breakpoint is shown in two files of the same name.
 */
const shown = () => bindings.breakpointManager.allBreakpointLocations().map(({uiLocation}) => uiLocation.linkText());
/**
 * Joins the parameters of a message as the console would show simple values: `'priced', item.name,
 * gross` becomes `priced tea 4`.
 */
const logged = () =>
  target
    .model(ConsoleModel)!
    .messages()
    .map(({parameters = []}) => parameters.map(value => (value as RemoteObject).value).join(' '));

/**
 * Gives primitives by value and objects by type, since a remote object has no value here. As `??`
 * passes over only null and undefined, a `total` of 0 stays 0 and doesn't turn into `number`.
 */
async function variables(object: RemoteObject): Promise<Record<string, unknown>> {
  const {properties} = await object.getAllProperties(false, false);
  return Object.fromEntries(properties!.map(({name, value}) => [name, value?.value ?? value?.type]));
}

describe('in a bundled, minified program of Node', () => {
  test('a breakpoint in the authored file stops there, with the authored names in scope', async () => {
    use(await attachToNode(built));
    const shop = await file('shop.ts');
    const breakpoint = await setBreakpoint(shop, 10);
    expect([breakpoint.bound(), shown()]).toEqual([true, ['shop.ts:10']]);
    const frame = await nextPause();
    expect(await placeOf(frame)).toBe('shop.ts:10');

    // The chain is resolved asynchronously from the source map, so the test waits for the model's
    // event before it reads the scopes.
    const {scopeChain} = await new ScopeChainModel(frame).once('ScopeChainUpdated');
    const local = scopeChain[0].object();
    expect(await variables(local)).toEqual({item: 'object', factor: 2, gross: 4});
    // The counterpart to the line above: the frame's own scope has the bundle's names, so `gross`
    // can only have come from the map.
    expect(await variables(frame.scopeChain()[0].object())).not.toHaveProperty('gross');
    expect(scopeChain[0].extraProperties()[0].name).toBe('this');
    expect(await NamesResolver.resolveDebuggerFrameFunctionName(frame)).toBe('priceOf');

    await local.setPropertyValue('gross', '7');
    const hovered = await NamesResolver.resolveExpression(frame, 'gross', shop, 9, 6, 11);
    expect(await frame.evaluate({expression: hovered!})).toMatchObject({object: {value: 7}});
    // Frame 1 is the caller. Its `total` is still 0 because the first item is being priced.
    const closure = (await NamesResolver.resolveScopeChain(model.callFrames![1])).find(
      scope => scope.type() === 'closure',
    );
    expect(await variables(closure!.object())).toEqual({items: 'object', total: 0});

    const possible = await bindings.breakpointManager.possibleBreakpoints(shop, new TextRange(18, 0, 19, 0));
    expect(new Set(possible.map(({lineNumber}) => lineNumber))).toEqual(new Set([18]));
    const mappedLines = await bindings.debuggerWorkspaceBinding.getMappedLines(shop);
    expect([3, 8].map(line => mappedLines?.has(line))).toEqual([false, true]);
  });

  test('scripts that React makes to name the lines of a component get neither breakpoints nor a file', async () => {
    const {node} = use(await attachToNode(built));
    const shop = await file('shop.ts');
    const column = built['bundle.js'].indexOf('Math.sign');
    const frame = `({"priceOf":_=>${' '.repeat(column - 15)}_()})
/* This module was rendered by a Server Component. Turn on Source Maps to see the server source. */
//# sourceURL=about://React/Server/${node.url}?0
//# ${'sourceMappingURL'}=${node.url}.map`;
    await node.evaluate(`globalThis.frame = (0, eval)(${JSON.stringify(frame)})`);
    const script = await vi.waitUntil(() => model.scripts().find(script => script.isStackFrameOfReact));
    await model.sourceMapManager().sourceMapForClientPromise(script);
    const {debuggerWorkspaceBinding: binding} = bindings;
    expect((await binding.rawLocationToUILocation(model.createRawLocation(script, 0, column)))?.linkText()).toBe(
      'shop.ts:13',
    );

    // The file has been replaced by now, so a breakpoint must go to the present object. Only the
    // bundle may count as its script, or the breakpoint would also be set in the made-up one.
    const current = await file('shop.ts');
    expect(current).not.toBe(shop);
    await setBreakpoint(current, 10);
    expect(shown()).toEqual(['shop.ts:10']);
    expect(binding.scriptsForUISourceCode(current).map(({sourceURL}) => sourceURL)).toEqual([node.url]);
    expect(bindings.workspace.uiSourceCodeForURL(script.sourceURL)).toBeNull();
  });

  test('conditions and logpoints can use the original names', async () => {
    use(await attachToNode(built));
    const shop = await file('shop.ts');
    await setBreakpoint(shop, 10, "'priced', item.name, gross", true);
    // Before the first item `total` is 0, so this one passes. It stops in the next round, before
    // the second item is priced, which is why only the line about tea has been logged so far.
    await setBreakpoint(shop, 19, 'total > 0');
    const frame = await nextPause();
    expect(await placeOf(frame)).toBe('shop.ts:19');
    expect(logged()).toEqual(['priced tea 4']);
    model.resume();
    await vi.waitFor(() => expect(logged()).toEqual(['priced tea 4', 'priced pot 60']));
  });

  test.each([false, true])(
    'they hold when it starts again (instrumented: %s), before its map is there',
    async isInstrumented => {
      // The comment gives the script the same URL in every run. It runs as soon as it is compiled.
      const named = `${program}\n//# sourceURL=file:///shop/bundle.js`;
      const main = `debugger;\nrequire('node:vm').runInThisContext(${JSON.stringify(named)});`;
      use(await attachToNode(main));
      model.resume();
      // The condition tells the two items apart: tea comes to 4 and passes, the pot comes to 60
      // and pauses. The second run must therefore have kept the condition as well as the line.
      await setBreakpoint(await file('shop.ts'), 10, 'gross > 10');
      restartWorkbench();

      if (isInstrumented) {
        experiments.enableForTest('instrumentation-breakpoints');
      }
      use(await attachToNode(main));
      // The breakpoint is hit during the script's first and only run. If it were set only after
      // the map had been loaded, there would be no pause to wait for.
      const frame = await nextPause();
      expect(await placeOf(frame)).toBe('shop.ts:10');
      const [local] = await NamesResolver.resolveScopeChain(frame);
      expect(await variables(local.object())).toMatchObject({gross: 60});
      await vi.waitFor(() => expect(shown()).toEqual(['shop.ts:10']));
    },
  );

  test.each([
    [false, 'library.ts:2'],
    [true, 'shop.ts:19'],
  ])('with the library ignore-listed: %s, a step into it ends at %s', async (isIgnored, place) => {
    use(await attachToNode(built));
    const {ignoreListManager} = bindings;
    const library = await file('library.ts');
    if (isIgnored) {
      // The listener is added first, so the change can't be missed. The step must not start before
      // the list has taken effect.
      await new Promise<void>(resolve => {
        ignoreListManager.addChangeListener(resolve);
        ignoreListManager.ignoreListUISourceCode(library);
      });
    }
    await setBreakpoint(await file('shop.ts'), 18);
    await nextPause();
    expect(await placeOf(await nextPause(() => model.stepInto()))).toBe(place);
  });

  test('disabling source maps moves a breakpoint to the bundle, where it still pauses', async () => {
    use(await attachToNode(built));
    await setBreakpoint(await file('shop.ts'), 10);
    moduleSetting('js-source-maps-enabled').set(false);
    await vi.waitFor(() => expect(shown()).toEqual(['bundle.js:1']));
    expect(await placeOf(await nextPause())).toBe('bundle.js:1');
  });
});

test('a new build that moves one breakpoint to the old place of another keeps both, and so does a suspension', async () => {
  const source = 'globalThis.step = 1;\nstep = 2;\nstep = 3;\n';
  // The map gets as many empty lines in front as `build` puts before the source, so both builds
  // have the same authored text at different compiled lines.
  const map = (shift: number) => ({
    version: 3,
    sources: ['steps.ts'],
    sourcesContent: [source],
    names: [],
    mappings: `${';'.repeat(shift + 1)}AAAA;AACA;AACA`,
  });
  const build = (shift: number) =>
    `globalThis.run = () => {${'\n'.repeat(shift + 1)}${source}};
//# sourceURL=file:///app/steps.js
//# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(map(shift)))}`;
  const {node} = use(await attachToNode('setInterval(() => {}, 1000);', {waits: false}));
  await node.evaluate(build(0));
  const old = await file('steps.ts');
  const breakpoints = [await setBreakpoint(old, 2), await setBreakpoint(old, 3, 'step === 2')];
  // Lets pending updates of both breakpoints finish before it reads what is shown; a reading in
  // between might lack one.
  const settled = async () => {
    await Promise.all(breakpoints.map(breakpoint => breakpoint.updateBreakpoint()));
    return shown().sort();
  };

  await target.suspend();
  await target.resume();
  await vi.waitFor(async () => expect(await settled()).toEqual(['steps.ts:2', 'steps.ts:3']));
  expect(await placeOf(await nextPause(() => node.evaluate('setTimeout(run), 0')))).toBe('steps.ts:2');
  restartWorkbench();

  const {node: next} = use(await attachToNode('setInterval(() => {}, 1000);', {waits: false}));
  await next.evaluate(build(1));
  await file('steps.ts');
  const {breakpoints: stored} = bindings.breakpointManager.storage;
  await vi.waitUntil(() => [...stored.values()].some(({resolvedState}) => resolvedState?.[0].lineNumber === 4));
  await Promise.all(
    bindings.breakpointManager.allBreakpointLocations().map(({breakpoint}) => breakpoint.updateBreakpoint()),
  );
  expect(shown().sort()).toEqual(['steps.ts:2', 'steps.ts:3']);
  expect(await placeOf(await nextPause(() => next.evaluate('setTimeout(run), 0')))).toBe('steps.ts:2');
  expect(await placeOf(await nextPause())).toBe('steps.ts:3');
});

describe('after a hot update', () => {
  const CART = `const rate = 2;

function add(first, second) {
  const alpha = first * rate;
  const bravo = second * rate;
  return alpha + bravo;
}
globalThis.first ??= add;
globalThis.add = add;
`;
  /** The text as a module of a development server: each version has an address of its own. */
  function moduleOf(text: string, version: number, address = `cart.js?t=${version}`): string {
    // The leading semicolon skips the wrapper's first line. A text must end with a newline: the
    // nine lines of `CART` split into ten parts, and 10 - 2 repetitions after the first segment
    // make nine mapped lines. An authored line counted from one therefore equals its compiled line
    // counted from zero.
    const mappings = `;AAAA${';AACA'.repeat(text.split('\n').length - 2)}`;
    const map = {version: 3, sources: ['https://a.test/cart.ts'], sourcesContent: [text], names: [], mappings};
    return `(() => {\n${text}})();
//# sourceURL=https://a.test/${address}
//# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(map))}`;
  }
  // Reads what is stored, not what is shown. Tests compare both, since a breakpoint may be
  // displayed at its new line while its record still has the old one.
  const storedLines = () => [...bindings.breakpointManager.storage.breakpoints.values()].map(at => at.lineNumber + 1);
  const start = async () => {
    const {node} = use(await attachToNode('setInterval(() => {}, 1000);', {waits: false}));
    await node.evaluate(moduleOf(CART, 0));
    return {node, cart: await file('cart.ts')};
  };

  test('a function of the older script stops at breakpoints, and shows where its lines are now', async () => {
    const {node, cart} = await start();
    await setBreakpoint(cart, 6);
    const updated = CART.replace('const rate = 2;', '// The new rate\nconst rate = 3;');
    await node.evaluate(moduleOf(updated, 1));
    await vi.waitFor(() => expect(shown()).toEqual(['cart.ts:7']));

    const frame = await nextPause(() => node.evaluate('setTimeout(first, 0, 1, 2), 0'));
    expect(frame.script.sourceURL).toBe('https://a.test/cart.js?t=0');
    expect(await placeOf(frame)).toBe('cart.ts:7');
    const [local] = await NamesResolver.resolveScopeChain(frame);
    // With 1 and 2 as arguments, the old rate of 2 gives 2 and 4; the new rate would give 3 and 6.
    // So it is the old code that runs.
    expect(await variables(local.object())).toMatchObject({alpha: 2, bravo: 4});
    const changedLine = model.createRawLocation(frame.script, 1);
    expect((await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(changedLine))?.linkText()).toBe(
      'cart.js?t=0:2',
    );
    expect((await nextPause(() => model.stepOver())).script).not.toBe(frame.script);
  });

  const withLinesAbove = CART.replace('function', '// one\n// two\nfunction');
  // The number is the line where the breakpoint must end up. In the second case it goes from 6 to
  // 8, to 9 and back to 7. In the last one the texts are unrelated, so there is nothing to follow
  // and the line keeps its number. The false lets the versions arrive without waiting for each to
  // be processed.
  test.each<[string, string[], number, boolean?]>([
    ['lines above it are added', [withLinesAbove], 8],
    ['several versions follow at once', [withLinesAbove, `// zero\n${withLinesAbove}`, `// zero\n${CART}`], 7, false],
    ['its line is changed', [CART.replace('alpha + bravo', 'bravo')], 6],
    ['its line is deleted, and comes back', [CART.replace('  return alpha + bravo;\n', ''), CART], 6],
    ['another program has a source with that address', ['globalThis.other = 1;\n'.repeat(20)], 6],
  ])('a breakpoint is on its code if %s', async (_, versions, line, pause = true) => {
    const {node, cart} = await start();
    await setBreakpoint(cart, 6, 'second > 1');
    // The addresses differ by version, so the resolved URL tells which script the breakpoint has
    // reached. It needs a stored record at all times: `vi.waitUntil` doesn't try again after an
    // exception.
    const isSetIn = (version: number) => {
      const [{resolvedState}] = bindings.breakpointManager.storage.breakpoints.values();
      return resolvedState?.[0].url === `https://a.test/cart.js?t=${version}`;
    };
    for (const [index, text] of versions.entries()) {
      await node.evaluate(moduleOf(text, index + 1));
      // Without a pause this awaits `false`, which goes on at once. The wait after the loop then
      // covers the last version.
      await (pause && vi.waitUntil(() => isSetIn(index + 1)));
    }
    await vi.waitUntil(() => isSetIn(versions.length));
    await vi.waitFor(() => expect([storedLines(), shown()]).toEqual([[line], [`cart.ts:${line}`]]));
  });

  test.each([
    [/ *const alpha.*\n *const bravo.*\n/, '4 second > 1'],
    [/ *const bravo.*\n/, '4 ,5 second > 1'],
  ])('of breakpoints whose lines are deleted, none is lost when the lines come back: %s', async (lines, remaining) => {
    const {node, cart} = await start();
    await setBreakpoint(cart, 4);
    // Set between the other two, so that neither the first nor the last one set would win by its
    // order alone.
    await setBreakpoint(cart, 6, 'second > 1');
    await setBreakpoint(cart, 5, 'first > 1');
    // Gives the records and the shown places as two sorted strings. A breakpoint without a
    // condition appears as its number and a space, hence `4 ,5 second > 1`.
    const state = () => {
      const records = [...bindings.breakpointManager.storage.breakpoints.values()];
      return [records.map(({lineNumber, condition}) => `${lineNumber + 1} ${condition}`), shown()].map(
        list => `${list.sort()}`,
      );
    };
    await node.evaluate(moduleOf(CART.replace(lines, ''), 1));
    // Derives the expected places from the expected records: `4 ,5 second > 1` turns into
    // `cart.ts:4,cart.ts:5`.
    await vi.waitFor(() => expect(state()).toEqual([remaining, remaining.replaceAll(/(\d) [^,]*/g, 'cart.ts:$1')]));
    // The text equals the one before the last change, so `compare` finds the earlier records: the
    // remaining breakpoint takes back its own, and the others that shared its place are returned.
    await node.evaluate(moduleOf(CART, 2));
    await vi.waitFor(() => expect(state()).toEqual(['4 ,5 first > 1,6 second > 1', 'cart.ts:4,cart.ts:5,cart.ts:6']));
  });

  // Either of the two has the condition once, so that having one can't be what decides which
  // breakpoint remains.
  test.each([
    ['1', ''],
    ['', 'item > 1'],
  ])(
    'a deleted function leaves the breakpoints of the next one alone, and gets its own back with an undo: %s, %s',
    async (first, second) => {
      const {node} = use(await attachToNode('setInterval(() => {}, 1000);', {waits: false}));
      const deleted = 'function first(item) {\n  return item;\n}\nglobalThis.first = first;\n';
      const rest =
        'function second(item) {\n  const result = item;\n  return result;\n}\nglobalThis.second = second;\n';
      await node.evaluate(moduleOf(deleted + rest, 0));
      const cart = await file('cart.ts');
      await setBreakpoint(cart, 2, first);
      await setBreakpoint(cart, 6, second);
      const state = () => {
        const records = [...bindings.breakpointManager.storage.breakpoints.values()];
        return [records.map(({lineNumber, condition}) => `${lineNumber + 1} ${condition}`).sort(), shown().sort()];
      };
      await node.evaluate(moduleOf(rest, 1));
      await vi.waitFor(() => expect(state()).toEqual([[`2 ${second}`], ['cart.ts:2']]));
      await node.evaluate(moduleOf(deleted + rest, 2));
      await vi.waitFor(() =>
        expect(state()).toEqual([
          [`2 ${first}`, `6 ${second}`],
          ['cart.ts:2', 'cart.ts:6'],
        ]),
      );
    },
  );

  test('it stays there when the inspector is opened again and finds all versions', async () => {
    const {node, cart} = await start();
    await setBreakpoint(cart, 6);
    await node.evaluate(moduleOf(withLinesAbove, 1));
    await vi.waitFor(() => expect(shown()).toEqual(['cart.ts:8']));
    // Only the connection ends here; the process goes on with both versions of the script, and the
    // next `attach` finds them together.
    await target.router()?.connection().disconnect();
    restartWorkbench();
    use({target: attach(node.address, Type.NODE)});
    await vi.waitUntil(() => bindings.breakpointManager.allBreakpointLocations()[0]?.breakpoint.bound());
    await vi.waitFor(() => expect([shown(), storedLines()]).toEqual([['cart.ts:8'], [8]]));
    // `add` belongs to the newest version, so the pause shows that the breakpoint is set there and
    // not just displayed.
    expect(await placeOf(await nextPause(() => node.evaluate('setTimeout(add, 0, 1, 2), 0')))).toBe('cart.ts:8');
  });

  test('it moves with its code if a process was started again, and runs before the inspector is connected', async () => {
    const {cart} = await start();
    await setBreakpoint(cart, 6);
    // The bindings stay, and with them the remembered text. The old target has to be gone: for a
    // script that was found on connecting, `isLater` accepts a new text only if the remembered
    // target no longer exists and the address has a single script.
    target.dispose('ended');
    const node = await startNode(`setInterval(() => {}, 1000); ${moduleOf(withLinesAbove, 0)}`, {waits: false});
    // Makes sure the script has run before the debugger attaches, so it is found and not seen as
    // it is compiled.
    await vi.waitUntil(() => node.evaluate('typeof add === "function"'));
    use({target: attach(node.address, Type.NODE, 'next')});
    await vi.waitFor(() => expect([shown(), storedLines()]).toEqual([['cart.ts:8'], [8]]));
  });

  test('a process that is started again with another text only stops where its breakpoints are now', async () => {
    const {cart} = await start();
    await setBreakpoint(cart, 5);
    await setBreakpoint(cart, 6);
    target.dispose('ended');
    // The last place of the first one has other code now, and that of the second one belongs to the first.
    const run = moduleOf(`globalThis.isOther = true;\n${CART}add(1, 2);\n`, 0);
    use(
      await attachToNode(`require('node:vm').runInThisContext(${JSON.stringify(run)}); setInterval(() => {}, 1000);`),
    );
    // The elements are evaluated in order, so the second wait starts only after the first place
    // has been read.
    const places = [await placeOf(await nextPause()), await placeOf(await nextPause())];
    expect(places).toEqual(['cart.ts:6', 'cart.ts:7']);
  });

  test('what React makes with the old text leaves the file and its breakpoint alone', async () => {
    const {node, cart} = await start();
    await setBreakpoint(cart, 6);
    await node.evaluate(moduleOf(withLinesAbove, 1));
    await vi.waitFor(() => expect(shown()).toEqual(['cart.ts:8']));
    await node.evaluate(moduleOf(CART, 0).replace('sourceURL=', 'sourceURL=about://React/Server/'));
    const script = await vi.waitUntil(() => model.scripts().find(script => script.isStackFrameOfReact));
    // Once the map has been processed, a wrong move would have had its occasion; checking earlier
    // would prove little.
    await model.sourceMapManager().sourceMapForClientPromise(script);
    expect([shown(), storedLines()]).toEqual([['cart.ts:8'], [8]]);
  });

  test('none is lost if an older script has got the source map of the newer one', async () => {
    const {node, cart} = await start();
    const other = `${'//\n'.repeat(8)}globalThis.other = 1;\n`;
    await node.evaluate(moduleOf(CART, 1).replace(CART, other));
    // The new script brings another file object. Setting breakpoints before the old one is gone
    // could put them into that.
    await vi.waitUntil(() => !cart.isPresent());
    for (const line of [4, 5, 6]) {
      await setBreakpoint(await file('cart.ts'), line);
    }
    expect(storedLines()).toEqual([4, 5, 6]);
  });

  test('it shows and stops only there if the versions share an address, even before their maps are there', async () => {
    const {node, cart} = await start();
    await setBreakpoint(cart, 5);
    // The version is always 0 here, so the scripts can't be told apart by address as in the tests
    // above.
    const update = async (text: string) => void (await node.evaluate(moduleOf(text, 0)));
    const isSetAt = async (line: number) => {
      const {storage} = bindings.breakpointManager;
      // The resolved line counts from zero in the compiled script, where the wrapper adds one
      // line. That is why it equals the authored line as shown.
      await vi.waitUntil(() => [...storage.breakpoints.values()][0]?.resolvedState?.[0].lineNumber === line);
      await bindings.breakpointManager.allBreakpointLocations()[0].breakpoint.updateBreakpoint();
      expect(shown()).toEqual([`cart.ts:${line}`]);
    };
    await update(withLinesAbove);
    await isSetAt(7);
    await Promise.race([model.once('DebuggerPaused'), update(`// zero\n${withLinesAbove}add(1, 2);\n`)]);
    expect(model.isPaused()).toBe(false);
    await isSetAt(8);
    const scripts = [];
    // `first` is the function of the oldest script and `add` that of the newest. Both must stop at
    // the same authored line, although their compiled lines differ.
    for (const name of ['first', 'add']) {
      const frame = await nextPause(() => node.evaluate(`setTimeout(${name}, 0, 1, 2), 0`));
      expect(await placeOf(frame)).toBe('cart.ts:8');
      scripts.push(frame.script);
      model.resume();
    }
    // Relies on the list having the newest script first. The skipped one in the middle is the
    // second version.
    const [newest, , oldest] = model.scriptsForSourceURL(scripts[0].sourceURL);
    expect(scripts.map(({scriptId}) => scriptId)).toEqual([oldest.scriptId, newest.scriptId]);
  });
});

test('a compiled script whose source is missing keeps its breakpoints and its pauses', async () => {
  // The map names a source but has no `sourcesContent`, and no such file is provided, so the
  // authored text can't be had.
  const map = {version: 3, sources: ['../src/server.ts'], names: [], mappings: 'AAIA;AACA;AACA;AACA'};
  const program = `setInterval(() => {\n  globalThis.step = 1;\n  step = 2;\n}, 50);\n`;
  const {node} = use(
    await attachToNode(
      {
        'dist/server.js': `${program}//# ${'sourceMappingURL'}=server.js.map`,
        'dist/server.js.map': JSON.stringify(map),
      },
      {waits: false},
    ),
  );
  // The authored file appears once the map has been read. Only from then on could it draw the
  // breakpoint away from the compiled script.
  await file('server.ts');
  await setBreakpoint(await file('server.js'), 2);
  expect(shown()).toEqual(['server.js:2']);
  // The interval reaches the breakpoint by itself, perhaps before a listener could be added. So
  // this asks for the state and doesn't wait for the event.
  await vi.waitUntil(() => model.isPaused());
  expect(await placeOf(model.callFrames![0])).toBe('server.js:2');
  expect(await placeOf(await nextPause(() => model.stepOver()))).toBe('server.js:3');

  await target.router()?.connection().disconnect();
  restartWorkbench();
  use({target: attach(node.address, Type.NODE)});
  await file('server.ts');
  await vi.waitFor(() => expect(shown()).toEqual(['server.js:2']));
});

test('files that a test runner runs in a context of their own are debugged like any other', async () => {
  const main = `const {runInNewContext} = require('node:vm');
runInNewContext('debugger;', {}, {filename: __dirname + '/shop.test.js'});`;
  use(await attachToNode(main));
  // Not every version of Node knows the command behind it.
  const ignore = vi.spyOn(model, 'setBlackboxExecutionContexts');
  const frame = await nextPause();
  expect(await file('shop.test.js')).toBe(
    (await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(frame.location()))?.uiSourceCode,
  );
  expect(ignore).not.toHaveBeenCalled();
});

test('a text for which Node would end the connection is not sent', async () => {
  use(await attachToNode('setInterval(() => {}, 1000);', {waits: false}));
  const main = await file('main.js');
  // Starts listening before the text is saved, so that a warning given at once isn't missed.
  const warning = Console.instance().once('messageAdded');
  // Each of these characters takes three bytes in UTF-8, so 50,000 of them make 150,000 bytes. A
  // check by the length of the string would see only a third of that.
  main.addRevision(`setInterval(() => {}, 1000);\n//${'茶'.repeat(50_000)}`);
  expect((await warning).text).toMatch(/^Not sent/);
  expect(await bindings.debuggerWorkspaceBinding.scriptFile(main, model)!.takesSavedText()).toBe(false);
});

test('a live edit reaches the running script, and a refused one leaves the file diverged', async () => {
  const source =
    'globalThis.answer = function () {\n  return 1;\n};\nglobalThis.ask = () => answer() + 10;\nsetInterval(() => {}, 1000);\n';
  const {node} = use(await attachToNode(source, {waits: false}));
  const main = await file('main.js');
  const scriptFile = bindings.debuggerWorkspaceBinding.scriptFile(main, model)!;
  const place = async () =>
    (
      await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(model.createRawLocation(scriptFile.script, 1))
    )?.linkText();
  await vi.waitFor(async () => expect(await node.evaluate('answer()')).toBe(1));

  // The syntax error is in the working copy only and nothing is saved yet. Unsaved typing is
  // enough for the file to diverge.
  main.setWorkingCopy(source.replace('1;', '(;'));
  await scriptFile.once('DidDivergeFromVM');
  expect(await place()).toMatch(/^VM\d+ main\.js:2$/);
  // If Node can't edit scripts, a saved text changes nothing in the process: `answer` still gives
  // 1. Only saving the original text brings file and script together again, and the rest of the
  // test doesn't apply.
  if (!(await canEditScripts(node))) {
    main.addRevision(source.replace('1;', '2;'));
    expect(await scriptFile.takesSavedText()).toBe(false);
    expect([await node.evaluate('answer()'), await place()]).toEqual([1, expect.stringMatching(/^VM\d+ main\.js:2$/)]);
    main.addRevision(source);
    await scriptFile.once('DidMergeToVM');
    expect(await place()).toBe('main.js:2');
    return;
  }
  main.commitWorkingCopy();
  const message = await main.once('MessageAdded');
  expect([message.text(), message.lineNumber()]).toEqual([
    expect.stringMatching(/^LiveEdit compile failed: .*Unexpected/),
    1,
  ]);
  expect(scriptFile.hasDivergedFromVM()).toBe(true);

  main.addRevision(source.replace('1;', '2;'));
  await scriptFile.once('DidMergeToVM');
  expect([await node.evaluate('answer()'), await place()]).toEqual([2, 'main.js:2']);

  const breakpoint = await setBreakpoint(main, 2);
  // Pauses inside `answer`, which `ask` has called, so `ask` is on the stack. The edit below
  // changes `ask`, and V8 refuses to replace a function that is being executed.
  await nextPause(() => node.evaluate('setTimeout(ask), 0'));
  // Takes away the breakpoint but doesn't resume; the pause must last for the refusal.
  await breakpoint.remove(false);
  main.addRevision(source.replace('1;', '2;').replace('+ 10', '+ 20'));
  const warning = await Console.instance().once('messageAdded');
  expect([warning.text, scriptFile.hasDivergedFromVM()]).toEqual([
    expect.stringMatching(/^LiveEdit failed: Functions that/),
    true,
  ]);
});

describe('in a page', () => {
  const reload = () => target.model(ResourceTreeModel)!.reloadPage();

  test('a breakpoint in an inline script stops there, also after a reload', async () => {
    const html = `<!doctype html>
<title>Shop</title>
<img src="logo.svg">
<script>let count = 0;
function add(step) {
  count += step;
}
add(1);
</script>`;
    const {page} = use(
      await attachToPage(
        {'index.html': html, 'logo.svg': '<svg xmlns="http://www.w3.org/2000/svg"/>'},
        {path: '/index.html'},
      ),
    );
    const document = await file('index.html');
    expect(NetworkProject.framesForUISourceCode(await file('logo.svg'))).toEqual([
      target.model(ResourceTreeModel)!.mainFrame,
    ]);
    // A breakpoint in the document can only resolve once its inline script is known, and the file
    // may be there earlier.
    await vi.waitUntil(() => model.scriptsForSourceURL(page.url).length);
    await setBreakpoint(document, 6, 'step === 1');
    await setBreakpoint(document, 8, "'starting at', count", true);
    expect(shown()).toEqual(['index.html:6', 'index.html:8']);
    // Loading has left `count` at 1. `add(2)` doesn't meet the condition and makes it 3, and then
    // the delayed `add(1)` pauses before it adds anything. So the 3 below shows that the condition
    // was evaluated.
    expect(await placeOf(await nextPause(() => page.evaluate('add(2), setTimeout(add, 0, 1), 0')))).toBe(
      'index.html:6',
    );
    expect(await model.evaluateOnSelectedCallFrame({expression: 'count'})).toMatchObject({object: {value: 3}});
    model.resume();

    const frame = await nextPause(reload);
    expect(logged()).toEqual(['starting at 0']);
    // The document has no file until it has loaded, and the pause may delay that.
    expect(await placeOf(frame)).toMatch(/^(index\.html:6|VM\d+ index\.html:3)$/);
    model.resume();
    await vi.waitFor(() => expect(shown().sort()).toEqual(['index.html:6', 'index.html:8']));
    // The reloaded script has another file name of its own, but the records go by the document's
    // address, so the two are found again and not stored a second time.
    expect(bindings.breakpointManager.storage.breakpoints.size).toBe(2);
  });

  // The two maps differ only in their last segment, so the page and the worker don't agree on the
  // place in the return line.
  test('one click sets a single breakpoint for a page and its worker, though each has compiled the file differently', async () => {
    const source = 'globalThis.pick = item => {\n  return item;\n};\n';
    const compiled = (mappings: string) => {
      const map = {version: 3, sources: ['pick.ts'], sourcesContent: [source], names: [], mappings};
      return `${source}//# ${'sourceMappingURL'}=data:application/json;base64,${btoa(JSON.stringify(map))}`;
    };
    const {page} = use(
      await attachToPage({
        'index.html': '<script src="page.js"></script><script>globalThis.worker = new Worker("worker.js")</script>',
        'page.js': compiled('AAAA;AACE'),
        'worker.js': compiled('AAAA;AACS'),
      }),
    );
    // Waits for both files, as the worker starts later than the page. The callback gives false
    // until there are two, and then the array itself.
    const files = await vi.waitUntil(() => {
      const all = bindings.workspace.uiSourceCodesForProjectType('network').filter(file => file.name() === 'pick.ts');
      return all.length === 2 && all;
    });
    const breakpoint = await setBreakpoint(files[0], 2);
    // Set in one file, the breakpoint is shown in both. Removing it must clear both as well.
    expect(shown()).toEqual(['pick.ts:2', 'pick.ts:2']);
    await nextPause(() => page.evaluate('setTimeout(pick), 0'));
    await breakpoint.remove(false);
    model.resume();
    await model.once('DebuggerResumed');
    expect(shown()).toEqual([]);
    // If the breakpoint were still set, `pick()` would pause and the evaluation would not return;
    // the race ends the wait in either case.
    await Promise.race([model.once('DebuggerPaused'), page.evaluate('pick()')]);
    expect(model.isPaused()).toBe(false);
  });

  test('an inline script with a source map has its authored places, names and ignored sources', async () => {
    const {page} = use(await attachToPage({'index.html': `<!doctype html>\n<p>Shop</p>\n<script>${program}</script>`}));
    bindings.ignoreListManager.ignoreListUISourceCode(await file('library.ts'));
    // The call below passes a single item, which meets the condition.
    await setBreakpoint(await file('shop.ts'), 18, 'items.length === 1');
    await nextPause(() => page.evaluate('setTimeout(checkOut, 0, [{net: 1}]), 0'));
    // The step passes through the ignored library and ends at the next authored line, as it does
    // in Node, although here the positions also have to be converted from the document to the
    // inline script.
    const frame = await nextPause(() => model.stepInto());
    expect(await placeOf(frame)).toBe('shop.ts:19');
    expect([...(await NamesResolver.allVariablesInCallFrame(frame)).keys()]).toEqual(
      expect.arrayContaining(['item', 'total', 'priceOf']),
    );
  });
});

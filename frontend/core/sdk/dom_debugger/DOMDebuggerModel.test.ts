/*
 * Checks the debugger model and the two breakpoint managers against targets attached to a served
 * page. Pauses go through `pauseOf`, which evaluates an expression, reads the details of the pause
 * and resumes. Breakpoints are restored in the background without a promise to await, so the tests
 * poll the list until it has the expected content.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DebuggerModel, ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attach, attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {DOMDebuggerManager} from './DOMDebuggerManager.ts';
import {DOMDebuggerModel} from './DOMDebuggerModel.ts';
import {EventBreakpointsManager} from './EventBreakpointsManager.ts';

// Models and managers read the settings while they are constructed, so the settings must be
// created first.
beforeEach(() => {
  createSettings();
  registerModels();
});

/** Runs the expression until it pauses, then resumes. */
async function pauseOf(target: Target, expression: string) {
  const debuggerModel = target.model(DebuggerModel)!;
  // Not awaited yet: the evaluation can't finish while the page is paused, so waiting here would
  // block the `resume` below.
  const done = target.runtimeAgent().invoke_evaluate({expression});
  const {reason, auxData} = await vi.waitUntil(() => debuggerModel.debuggerPausedDetails());
  debuggerModel.resume();
  await done;
  // Otherwise the next call could pick up the details of this pause.
  await vi.waitUntil(() => !debuggerModel.isPaused());
  return {reason, auxData: auxData as never};
}

test('DOM breakpoints pause the page, survive reloads and suspensions, and are removed with their node', async () => {
  const {target, page} = await attachToPage({'index.html': '<div id="a"><p id="b"></p></div>'});
  const model = target.model(DOMDebuggerModel)!;
  const [a, b] = [await nodeOf(target, 'a'), await nodeOf(target, 'b')];
  model.setDOMBreakpoint(a, 'subtree-modified');
  model.toggleDOMBreakpoint(model.setDOMBreakpoint(b, 'attribute-modified'), false);
  // The disabled breakpoint on `b` leaves no marker, although it is in the list.
  expect([a, b].map(node => node.marker('breakpoint-marker'))).toEqual([true, null]);
  // The change happens in `b`, but the breakpoint is on its parent `a`. So `a` is the node and `b`
  // the target node.
  const {auxData} = await pauseOf(target, 'b.append("x")');
  const details = model.resolveDOMBreakpointData(auxData);
  expect([details?.type, details?.node.id, details?.targetNode?.id, details?.insertion]).toEqual([
    'subtree-modified',
    a.id,
    b.id,
    true,
  ]);

  // The text starts with `false` if a breakpoint still refers to one of the old node objects. The
  // expected ids therefore also prove that the nodes are new ones.
  const listed = () =>
    model
      .domBreakpoints()
      .map(({node, type, enabled}) => `${node !== a && node !== b && node.getAttribute('id')} ${type} ${enabled}`);
  target.model(ResourceTreeModel)!.reloadPage();
  await expect.poll(listed).toEqual(['a subtree-modified true', 'b attribute-modified false']);
  expect((await pauseOf(target, 'a.append("x")')).reason).toBe('DOM');

  // The nodes with breakpoints must be registered again after the suspension, and the page must
  // still pause.
  await target.suspend();
  await target.resume();
  await expect.poll(() => model.domBreakpoints().map(({node}) => node.isRegistered())).toEqual([true, true]);
  expect(model.resolveDOMBreakpointData((await pauseOf(target, 'a.append("x")')).auxData)).not.toBeNull();
  // This also drops the disabled breakpoint on `b`, whose parent is the removed node.
  await page.evaluate('a.remove()');
  await expect.poll(listed).toEqual([]);
});

test('saved DOM breakpoints apply although nobody asks for the document, at the start and after a suspension', async () => {
  const {target, page} = await attachToPage({'index.html': '<p id="a"></p>', 'other.html': ''});
  target.model(DOMDebuggerModel)!.setDOMBreakpoint(await nodeOf(target, 'a'), 'subtree-modified');
  // A second target for the same page. Nothing here requests its document, so the saved entry
  // alone must make the model load it.
  const later = attach(page.address, Type.FRAME, 'later');
  const listed = () =>
    later
      .model(DOMDebuggerModel)!
      .domBreakpoints()
      .map(({node}) => node.getAttribute('id'));
  await expect.poll(listed).toEqual(['a']);

  const open = async (path: string) => {
    await page.send('Page.navigate', {url: new URL(path, page.url).href});
    await vi.waitUntil(() => page.evaluate(`location.pathname === '${path}' && document.readyState === 'complete'`));
  };
  await open('/other.html');
  // The entry was saved for another URL, so it doesn't apply to this page.
  await expect.poll(listed).toEqual([]);
  await later.suspend();
  // The page changes while the model is suspended, so the breakpoint can only come back through
  // the resumption.
  await open('/');
  await later.resume();
  await expect.poll(listed).toEqual(['a']);
});

test('breakpoints on listeners, timers and requests apply to later pages, and their pauses name the breakpoint', async () => {
  const manager = DOMDebuggerManager.instance({forceNew: true});
  const instrumentation = EventBreakpointsManager.instance({forceNew: true});
  const click = manager.resolveEventListenerBreakpoint({eventName: 'listener:click'})!;
  const timer = instrumentation.eventListenerBreakpoints().find(({name}) => name === 'setTimeout')!;
  click.setEnabled(true);
  timer.setEnabled(true);
  manager.addXHRBreakpoint('wanted', true);
  // Attaching comes after enabling, so the managers have to pass the breakpoints on to a target
  // that appears later.
  const {target} = await attachToPage({'index.html': '<p id="a" onclick="0"></p>'});

  expect(manager.resolveEventListenerBreakpoint((await pauseOf(target, 'a.click()')).auxData)).toBe(click);
  expect(instrumentation.resolveEventListenerBreakpoint((await pauseOf(target, 'setTimeout(() => {})')).auxData)).toBe(
    timer,
  );
  expect((await pauseOf(target, 'fetch("wanted")')).reason).toBe('XHR');
  manager.toggleXHRBreakpoint('wanted', false);
  // This would never complete if the request still paused the page.
  await target.runtimeAgent().invoke_evaluate({expression: 'fetch("wanted")'});
  // A new manager reads the settings again, which shows that a disabled breakpoint stays saved
  // with its state.
  expect([...DOMDebuggerManager.instance({forceNew: true}).xhrBreakpoints()]).toEqual([['wanted', false]]);

  // Covers a match by target name, a fallback to `*`, and a specific target that wins over the `*`
  // row for `resize`.
  const categoryOf = (name: string, targetName: string) =>
    manager.resolveEventListenerBreakpoint({eventName: `listener:${name}`, targetName})?.category();
  expect([
    categoryOf('load', 'XMLHttpRequest'),
    categoryOf('load', 'Window'),
    categoryOf('resize', 'PictureInPictureWindow'),
  ]).toEqual(['xhr', 'load', 'picture-in-picture']);
});

test('a listener can be made passive and removed, and its neighbours stay', async () => {
  const {target} = await attachToPage({
    'index.html': '<p id="a" onwheel="0"></p><script>a.addEventListener("wheel", () => {}, {once: true})</script>',
  });
  const object = target
    .model(RuntimeModel)!
    .createRemoteObject(
      (await target.runtimeAgent().invoke_evaluate({expression: 'a', objectGroup: 'listeners'})).result,
    );
  const listeners = () => target.model(DOMDebuggerModel)!.eventListeners(object);
  const listed = async () => (await listeners()).map(listener => [listener.once(), listener.passive()]);
  // Index 1 is the listener added by the script; index 0 is the one from the attribute. Its `once`
  // flag must survive the change.
  await (await listeners())[1].togglePassive();
  expect(await listed()).toEqual([
    [false, false],
    [true, true],
  ]);
  // The listeners are fetched anew before each step, since the previous one changed them.
  await (await listeners())[1].remove();
  expect(await listed()).toEqual([[false, false]]);
  await (await listeners())[0].remove();
  expect(await listed()).toEqual([]);
});

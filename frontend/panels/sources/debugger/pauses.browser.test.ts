/*
 * Runs real scripts in a page, pauses them and checks what the debugger's panes and the paused
 * message make of it. Most tests start with pauseIn, which attaches to a fresh page, makes
 * optional preparations and returns the details of the pause. Those about editing go through
 * typePrice, which also shows the scope pane and leaves a value half typed. Singletons are renewed
 * before every test, so breakpoints and flavors don't pass from one to the next.
 */
import {beforeEach, expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {registerLinkifier} from '#core/common/registration/Linkifier.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMDebuggerManager} from '#core/sdk/dom_debugger/DOMDebuggerManager.ts';
import {EventBreakpointsManager} from '#core/sdk/dom_debugger/EventBreakpointsManager.ts';
import {DebuggerModel, DOMDebuggerModel, DOMModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {ScopeChainModel} from '#models/source_map_scopes/ScopeChainModel.ts';
import {deepElements} from '#testing/appearance.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ObjectPropertyTreeElement} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import {BreakpointsSidebarController} from './breakpoints/BreakpointsSidebarController.ts';
import {DebuggerPausedMessage} from './DebuggerPausedMessage.ts';
import {CallStackSidebarPane} from './panes/CallStackSidebarPane.ts';
import {ScopeChainSidebarPane} from './panes/ScopeChainSidebarPane.ts';

registerLinkifier({
  contextTypes: () => [DOMNode],
  loadLinkifier: async () => ({linkify: node => new Text((node as DOMNode).localName())}),
});

beforeEach(() => {
  setUpPage();
  registerModels();
  createBindings();
  Context.instance({forceNew: true});
  DOMDebuggerManager.instance({forceNew: true});
  EventBreakpointsManager.instance({forceNew: true});
});

type Preparation = (target: Target) => unknown;

async function pauseIn(code: string, prepare?: Preparation): Promise<DebuggerPausedDetails> {
  const {target, page} = await attachToPage({'index.html': '<body><ul></ul><button></button>'});
  const model = target.model(DebuggerModel)!;
  await prepare?.(target);
  // Listening starts before the code runs, so the pause can't be missed. The evaluation itself is
  // not awaited: it answers only once the script has run on, and the script is about to stop.
  const paused = model.once('DebuggerPaused');
  // On the same connection, so that the breakpoints are set by then.
  void target.runtimeAgent().invoke_evaluate({expression: code});
  await paused;
  // Ends the script that is still paused. A failure is ignored, since the page may be gone by
  // then.
  onTestFinished(() => void page.send('Runtime.terminateExecution').catch(() => {}));
  return model.debuggerPausedDetails()!;
}

const watchBody: Preparation = async target => {
  const document = await target.model(DOMModel)!.requestDocument();
  // Loads the nodes first, so that the body and its children are known to the model when the
  // breakpoint is set and when the message names them.
  await document!.getSubtree(5, true);
  target.model(DOMDebuggerModel)!.setDOMBreakpoint(document!.body!, 'subtree-modified');
};
/**
 * Returns a function, so the manager's instance is looked up when the test runs. The table below
 * is built on loading, before beforeEach has replaced the instances.
 */
const enable = (manager: typeof DOMDebuggerManager | typeof EventBreakpointsManager, wanted: string) => () =>
  [...manager.instance().eventListenerBreakpoints()].find(({name}) => name === wanted)!.setEnabled(true);
/**
 * The state "all" also covers exceptions that the script catches.
 */
const pauseOnAll: Preparation = target => target.debuggerAgent().invoke_setPauseOnExceptions({state: 'all'});

// The columns are the code to run, the preparation, the title of the message and the end of its
// detail text. Text of neighbouring elements is joined without a space, hence "bodyChild".
test.each<[string, Preparation, string, string]>([
  ["document.body.append('text')", watchBody, 'Paused on subtree modifications', 'bodyChild added to body'],
  [
    "document.querySelector('ul').append(document.createElement('li'))",
    watchBody,
    'Paused on subtree modifications',
    'bodyDescendant added to ul',
  ],
  ["document.querySelector('ul').remove()", watchBody, 'Paused on subtree modifications', ' removed'],
  [
    "const button = document.querySelector('button'); button.onclick = () => 1; button.click()",
    enable(DOMDebuggerManager, 'click'),
    'Paused on event listener',
    'BUTTON.click',
  ],
  [
    'setTimeout(() => {})',
    enable(EventBreakpointsManager, 'setTimeout'),
    'Paused on event listener',
    'setTimeout called',
  ],
  [
    "fetch('/cart')",
    () => DOMDebuggerManager.instance().addXHRBreakpoint('cart', true),
    'Paused on XHR or fetch',
    '/cart',
  ],
  ["throw 'sold out'", pauseOnAll, 'Paused on exception', 'sold out'],
  ["Promise.reject(new Error('two\\nlines'))", pauseOnAll, 'Paused on promise rejection', 'Error: two\nlines'],
])('a pause in `%s` names its cause', async (code, prepare, title, detail) => {
  const message = new DebuggerPausedMessage();
  await message.render(await pauseIn(code, prepare), DebuggerWorkspaceBinding.instance(), BreakpointManager.instance());
  const textOf = (selector: string) => message.element.shadowRoot!.querySelector(selector)!.textContent;
  // Only as many characters as expected are compared, from the end: for "/cart" the last 5, which
  // leaves out the page's varying address in front of it. Comparing both texts as a pair shows
  // both if the test fails.
  expect([textOf('.status-main'), textOf('.status-sub').slice(-detail.length)]).toEqual([title, detail]);
});

// The mock lets the program resume in the middle of building the stack: on being asked for a
// location, it clears the flavor and informs the pane. What the pane then does with its finished
// stack must not set a CallFrame.
test('a stack that is ready only after the program has resumed selects no frame', async () => {
  const details = await pauseIn('debugger');
  const context = Context.instance();
  const chosen = vi.fn();
  context.addFlavorChangeListener(CallFrame, chosen);
  const pane = CallStackSidebarPane.instance({forceNew: true});
  const resumed = new Promise<void>(resolve => {
    vi.spyOn(DebuggerWorkspaceBinding.instance(), 'createCallFrameLiveLocation').mockImplementation(async () => {
      context.setFlavor(DebuggerPausedDetails, null);
      pane.flavorChanged();
      // Resolves in a later task, so the pane's pending promise steps can run before the check.
      // Without the delay, the test could pass before a frame would have been chosen.
      setTimeout(resolve);
      return null;
    });
  });
  context.setFlavor(DebuggerPausedDetails, details);
  pane.flavorChanged();
  await resumed;
  expect(chosen).not.toHaveBeenCalled();
});

/** Starts to type "20" as the new value of the variable `price`, which is 1. */
async function typePrice() {
  const details = await pauseIn('(price => { debugger; })(1)');
  const [frame] = details.callFrames;
  // Set before the pane is created, because its constructor reads the flavor.
  Context.instance().setFlavor(CallFrame, frame);
  const pane = ScopeChainSidebarPane.instance({forceNew: true});
  pane.markAsRoot();
  pane.show(document.body);
  onTestFinished(() => pane.detach());
  // Searches anew on each call, since the pane replaces its elements when it redraws. The variable
  // is a parameter, so it is in the local scope, whose section is opened from the start.
  const shownValue = () =>
    [...deepElements(pane.element)]
      .find(element => element.matches('.name-and-value') && element.textContent.startsWith('price: '))
      ?.querySelector('.value');
  await userEvent.dblClick(await vi.waitUntil(shownValue));
  await userEvent.keyboard('20');
  return {details, frame, pane, shownValue};
}

test('a value that is typed while more becomes known about the script is assigned as a whole', async () => {
  const {details, frame, shownValue} = await typePrice();
  // As when a source map arrives.
  details.debuggerModel.dispatchEventToListeners('ScopesInvalidated', details.debuggerModel);
  // A second model of the same frame serves as a signal: once it has reported, the scopes have
  // been worked out again and the typing can go on.
  await new ScopeChainModel(frame).once('ScopeChainUpdated');
  // Together with the "20" typed before, this makes 2024. Had the new scopes redrawn the tree in
  // between, the field would be gone and the number cut in two.
  await userEvent.keyboard('24{Enter}');
  await vi.waitFor(async () => {
    // Asks the paused frame itself, as the pane could show a value that was never assigned.
    const result = await frame.evaluate({expression: 'price'});
    expect('object' in result && result.object.value).toBe(2024);
  });
  // The pane has to catch up as well, after the edit it was waiting for has ended.
  await vi.waitFor(() => expect(shownValue()?.textContent).toBe('2024'));
});

test('a value that is half typed when the user steps on is assigned nowhere', async () => {
  const {pane} = await typePrice();
  const assign = vi.spyOn(ObjectPropertyTreeElement.prototype, 'applyExpression');
  // Imitates a step: the frame goes away and the pane is told so directly. The spy is set on the
  // prototype since the row being edited is not at hand.
  Context.instance().setFlavor(CallFrame, null);
  pane.flavorChanged();
  expect(assign).not.toHaveBeenCalled();
});

test('the Breakpoints pane goes on after an update that failed', async () => {
  const controller = BreakpointsSidebarController.instance({forceNew: true});
  const shown = vi.fn();
  controller.addEventListener('DataChanged', shown);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Only the first call throws; the second update reaches the real method. The failed update sends
  // no DataChanged and the next one does, which makes exactly one.
  vi.spyOn(BreakpointManager.instance(), 'allBreakpointLocations').mockImplementationOnce(() => {
    throw new Error('broken');
  });
  await controller.update();
  await controller.update();
  expect(shown).toHaveBeenCalledOnce();
});

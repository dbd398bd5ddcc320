/*
 * Assembles the API for scenarios and runs the scenario once a main page appears. The operations
 * exist from the start, while agents and models are copied onto the same object for each main page
 * target that is added. The first of these gets an empty document before the scenario's script is
 * imported; later ones only replace the shortcuts. Loading this module publishes the API as a
 * global and then starts to observe targets.
 */
import {
  CPUProfilerModel,
  CSSModel,
  DebuggerModel,
  DOMDebuggerModel,
  DOMModel,
  NetworkManager,
  OverlayModel,
  ResourceTreeModel,
  RuntimeModel,
  SecurityOriginManager,
  StorageKeyManager,
} from '#core/sdk/ids.ts';
import {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TracingManager} from '#models/trace/TracingManager.ts';
import {isScrolledToBottom} from '#ui/legacy/controls/UIUtils.ts';
import {InspectedPage, testPath, url} from './inspectedPage.ts';
import {
  dumpDeepInnerHTML,
  selectTextInTextNode,
  textContentWithLineBreaks,
  textContentWithoutStyles,
} from './interfaceText.ts';
import {addResult, addResults, completeTest, errorText, hasShell, safeWrap, setInDebugMode} from './results.ts';
import {addSniffer, addSnifferPromise} from './sniffers.ts';
import {waitForEvent, waitForTarget, waitForUISourceCode} from './waits.ts';

/** The main page's agents and models. A model that it lacks is null. */
function shortcutsTo(target: Target) {
  return {
    BrowserAgent: target.browserAgent(),
    CSSAgent: target.cssAgent(),
    DeviceOrientationAgent: target.deviceOrientationAgent(),
    DOMAgent: target.domAgent(),
    DOMDebuggerAgent: target.domdebuggerAgent(),
    DebuggerAgent: target.debuggerAgent(),
    EmulationAgent: target.emulationAgent(),
    HeapProfilerAgent: target.heapProfilerAgent(),
    InputAgent: target.inputAgent(),
    InspectorAgent: target.inspectorAgent(),
    NetworkAgent: target.networkAgent(),
    OverlayAgent: target.overlayAgent(),
    PageAgent: target.pageAgent(),
    ProfilerAgent: target.profilerAgent(),
    RuntimeAgent: target.runtimeAgent(),
    TargetAgent: target.targetAgent(),
    networkManager: target.model(NetworkManager),
    securityOriginManager: target.model(SecurityOriginManager),
    storageKeyManager: target.model(StorageKeyManager),
    resourceTreeModel: target.model(ResourceTreeModel),
    debuggerModel: target.model(DebuggerModel),
    runtimeModel: target.model(RuntimeModel),
    domModel: target.model(DOMModel),
    domDebuggerModel: target.model(DOMDebuggerModel),
    cssModel: target.model(CSSModel),
    cpuProfilerModel: target.model(CPUProfilerModel),
    overlayModel: target.model(OverlayModel),
    serviceWorkerManager: target.model(ServiceWorkerManager),
    tracingManager: TracingManager.forTarget(target),
    mainTarget: target,
  };
}

/**
 * The agent is looked up anew for each evaluation, because `RuntimeAgent` doesn't exist yet at
 * this point and is replaced when another main page is added.
 */
const page = new InspectedPage(() => TestRunner.RuntimeAgent);

const operations = {
  addResult,
  addResults,
  completeTest,
  safeWrap,
  testPath,
  url,
  evaluateInPage: (code: string) => page.evaluate(code),
  /** Waits for the promise that the code gives. */
  evaluateInPageAsync: (code: string) => page.evaluate(code, true),
  loadHTML: (html: string) => page.loadHTML(html),
  addStylesheetTag: (path: string) => page.addStylesheetTag(path),
  addIframe: (path: string, options?: {id?: string; name?: string}) => page.addIframe(path, options),
  addSniffer,
  addSnifferPromise,
  waitForEvent,
  waitForTarget,
  waitForUISourceCode,
  textContentWithoutStyles,
  textContentWithLineBreaks,
  dumpDeepInnerHTML,
  selectTextInTextNode,
  isScrolledToBottom,
};

/** The API for scenarios. The shortcuts exist once there is an inspected page. */
export const TestRunner = operations as typeof operations & ReturnType<typeof shortcutsTo>;

/**
 * A frame target counts if its id is 'main', or if its parent is a tab and it has no subtype. A
 * frame below another frame therefore counts only with that id.
 */
function isMainPage(target: Target): boolean {
  return (
    target.type() === Type.FRAME &&
    (target.id() === 'main' || (target.parentTarget()?.type() === Type.TAB && !target.targetInfo()?.subtype))
  );
}

export class _TestObserver implements Observer {
  #hasStarted = false;

  targetAdded(target: Target): void {
    if (!isMainPage(target)) {
      return;
    }
    // Has to precede `loadHTML`, which evaluates code through `RuntimeAgent`. Code that kept a
    // model from an earlier page still holds the one of the old target.
    Object.assign(TestRunner, shortcutsTo(target));
    if (!this.#hasStarted) {
      // Set before the asynchronous load, so that a second main page arriving in the meantime
      // can't start the scenario again.
      this.#hasStarted = true;
      void page.loadHTML('').then(_executeTestScript);
    }
  }

  targetRemoved(): void {}
}

/** Importing the scenario runs it. Without a shell it waits until somebody calls `test()`. */
export async function _executeTestScript(): Promise<void> {
  // Wrapped in a function so that nothing is imported yet. A module is evaluated once, so a second
  // `test()` after a successful one doesn't repeat the scenario.
  const importScenario = () => import(/* @vite-ignore */ testPath());
  if (!hasShell()) {
    setInDebugMode();
    Object.assign(globalThis, {test: importScenario});
    return;
  }
  try {
    // Waits for the scenario's top-level awaits too, and catches what they throw. Nothing is
    // completed here on success, so the scenario has to call `completeTest` itself.
    await importScenario();
  } catch (error) {
    addResults([
      'TEST ENDED EARLY DUE TO UNCAUGHT ERROR:',
      errorText(error),
      '=== DO NOT COMMIT THIS INTO -expected.txt ===',
    ]);
    // Comes after the lines are added, because it moves those collected so far into the page. If
    // the scenario had already completed, these lines no longer appear.
    completeTest();
  }
}

Object.assign(globalThis, {TestRunner});
TargetManager.instance().observeTargets(new _TestObserver());

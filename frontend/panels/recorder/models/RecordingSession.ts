import {Mutex} from '#core/common/async/Mutex.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {formatAsJSLiteral} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {AccessibilityModel, ChildTargetManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {KeyboardShortcut, Modifiers} from '#ui/legacy/dom/KeyboardShortcut.ts';
import type {StepMessage, StopShortcut} from '../injected/messages.ts';
import {TimeLimit} from '../replay/TimeLimit.ts';
import {accessibilityFunctions} from '../util/accessibilityFunctions.ts';
import {InjectedClient} from '../util/InjectedClient.ts';
import {InjectedScript} from '../util/InjectedScript.ts';
import {isDebugBuild} from '../util/isDebugBuild.ts';
import {navigateStep, RecordedFlow} from './RecordedFlow.ts';
import {requireBrowserPage} from './requireBrowserPage.ts';
import type {Selector, SelectorType, Step, UserFlow} from './Schema.ts';
import {createEmulateNetworkConditionsStep, createViewportStep} from './SchemaUtils.ts';
import {frameOfBindingCall, getTargetFrameContext, isFrameTargetInfo} from './SDKUtils.ts';
import {whileResponsive} from './whileResponsive.ts';

type TargetInfo = Protocol.Target.TargetInfo;

export interface RecordingSessionOptions {
  title: string;
  /** May be empty. */
  selectorAttribute?: string;
  selectorTypesToRecord: SelectorType[];
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  RecordingUpdated: 'recordingupdated',
  RecordingStopped: 'recordingstopped',
});

export interface EventTypes {
  recordingupdated: UserFlow;
  /** The user pressed the stop shortcut in the page. The session itself goes on until `stop`. */
  recordingstopped: UserFlow;
}

/** A page, popup or remote frame that is being recorded. */
interface RecordedTarget {
  target: Target;
  /** Not a frame of another one. */
  isPage: boolean;
  client: InjectedClient;
  listeners: EventDescriptor[];
  isReady: Promise<void>;
  lastHistoryEntry?: number;
  historyEntries: number[];
  /** The frame below the main one that unloaded last. */
  leavingFrame?: ResourceTreeFrame;
  /** The main frame's document when a frame unloaded last. If that only began a download, it stays. */
  leavingDocument?: string;
}

const UPDATE_DELAY = 100;
const CONTENT_PATIENCE = 500;
/** Time for the pages to answer when a recording starts and when it ends, in milliseconds. */
const START_PATIENCE = 10_000;
const STOP_PATIENCE = 30_000;

/** Transition types of navigations that no recorded step has caused. */
const userTransitions: ReadonlySet<string> = new Set([
  'typed',
  'address_bar',
  'auto_bookmark',
  'auto_subframe',
  'generated',
  'auto_toplevel',
  'reload',
  'keyword',
  'keyword_generated',
] satisfies Protocol.Page.TransitionType[]);

/** Records what the user does in a page, in its frames and in the popups that it opens. Starts and stops once. */
export class RecordingSession extends ObjectWrapper<EventTypes> {
  readonly #pageTarget: Target;
  readonly #resourceTree: ResourceTreeModel;
  readonly #networkManager = MultitargetNetworkManager.instance();
  readonly #options: RecordingSessionOptions;
  readonly #flow: RecordedFlow;
  /** By the ids that the browser gives them. */
  readonly #targets = new Map<string, RecordedTarget>();
  /** Targets are attached to one after another, before any later event about them is handled. */
  readonly #eventLock = new Mutex();
  #state: 'new' | 'started' | 'stopped' = 'new';
  #source = '';
  #updateTimer: ReturnType<typeof setTimeout> | undefined;
  #waitingForUpdate: Array<() => void> = [];

  constructor(target: Target, options: RecordingSessionOptions) {
    super();
    const resourceTree = target.model(ResourceTreeModel);
    if (!resourceTree) {
      throw new Error(`ResourceTreeModel is missing for the target: ${target.id()}`);
    }
    this.#pageTarget = target;
    this.#resourceTree = resourceTree;
    this.#options = options;
    const {title, selectorAttribute} = options;
    this.#flow = new RecordedFlow({title, selectorAttribute, steps: []}, () => void this.#scheduleUpdate());
  }

  cloneUserFlow(): UserFlow {
    return this.#flow.clone();
  }

  /** After the user has edited the recording: further steps are appended to the edited ones. */
  overwriteUserFlow(flow: Readonly<UserFlow>): void {
    this.#flow.overwrite(flow);
  }

  /** Rejects when the page can't answer. */
  async start(): Promise<void> {
    if (this.#state !== 'new') {
      throw new Error('The session has started');
    }
    this.#state = 'started';
    const limit = new TimeLimit(START_PATIENCE);
    const inTime = <T>(work: Promise<T>) => whileResponsive(this.#pageTarget, work, limit);
    await inTime(requireBrowserPage(this.#pageTarget));
    const client = await InjectedScript.get();
    this.#source = `${client};RorEzuvuRecorder.startRecording(${accessibilityFunctions}, ${this.#clientOptions()});`;
    const targetId = await this.#pageTarget.model(ChildTargetManager)?.getParentTargetId();
    this.#networkManager.addEventListener('ConditionsChanged', this.#appendNetworkStep, this);
    const history = await inTime(this.#appendFirstSteps());
    await this.#pageTarget.pageAgent().invoke_bringToFront();
    const recorded = this.#record(targetId || this.#pageTarget.id(), this.#pageTarget);
    Object.assign(recorded, history);
    await inTime(recorded.isReady);
    TargetManager.instance().observeTargets(this);
    await inTime(Promise.all([...this.#targets.values()].map(({isReady}) => isReady)));
  }

  #clientOptions(): string {
    const {selectorTypesToRecord, selectorAttribute} = this.#options;
    return `{
      debug: ${isDebugBuild},
      allowUntrustedEvents: ${Settings.instance().moduleSettings.has('untrusted-recorder-events')},
      selectorTypesToRecord: ${JSON.stringify(selectorTypesToRecord)},
      selectorAttribute: ${selectorAttribute ? formatAsJSLiteral(selectorAttribute) : undefined},
      stopShortcuts: ${JSON.stringify(stopShortcuts())},
    }`;
  }

  async #appendFirstSteps(): Promise<Pick<RecordedTarget, 'lastHistoryEntry' | 'historyEntries'>> {
    const {mainFrame} = this.#resourceTree;
    if (!mainFrame) {
      throw new Error('Could not find mainFrame.');
    }
    if (this.#networkManager.isThrottling()) {
      this.#appendNetworkStep();
    }
    const {cssLayoutViewport} = await this.#pageTarget.pageAgent().invoke_getLayoutMetrics();
    this.#flow.append(createViewportStep(cssLayoutViewport));
    const history = await this.#resourceTree.navigationHistory();
    const entry = history?.entries[history.currentIndex];
    this.#flow.append(navigateStep(entry?.url ?? mainFrame.url, entry?.title ?? (await titleOf(this.#pageTarget))));
    return {lastHistoryEntry: entry?.id, historyEntries: history?.entries.map(({id}) => id) ?? []};
  }

  #appendNetworkStep(): void {
    this.#flow.append(createEmulateNetworkConditionsStep(this.#networkManager.networkConditions()));
  }

  // ---- Targets

  #record(id: string, target: Target): RecordedTarget {
    const client = new InjectedClient(target, ['addStep', 'stopShortcut'], event => this.#onBindingCalled(id, event));
    void target.model(AccessibilityModel)?.resumeModel();
    const recorded: RecordedTarget = {
      target,
      isPage: target === this.#pageTarget || target.targetInfo()?.type === 'page',
      client,
      isReady: client.install(this.#source),
      historyEntries: [],
      listeners: [
        target.model(ResourceTreeModel)?.addEventListener('FrameNavigated', ({data}) => this.#onFrame(id, data)),
        target.model(ResourceTreeModel)?.addEventListener('DOMContentLoaded', () => {
          this.#handleInTurn('contentLoaded', () => this.#onContentLoaded(id, recorded));
        }),
        target.model(ChildTargetManager)?.addEventListener('TargetCreated', ({data}) => {
          this.#handleInTurn('targetCreated', () => this.#onTargetCreated(data));
        }),
        target.model(ChildTargetManager)?.addEventListener('TargetInfoChanged', ({data}) => {
          this.#handleInTurn('targetInfoChanged', () => this.#onTargetInfoChanged(data));
        }),
        target.model(ChildTargetManager)?.addEventListener('TargetDestroyed', ({data}) => {
          this.#handleInTurn('targetClosed', () => this.#flow.cancelNavigation(data));
        }),
      ].filter(listener => listener !== undefined),
    };
    this.#targets.set(id, recorded);
    return recorded;
  }

  /** Frames with a target of their own and the popups that this session attaches to. */
  targetAdded(target: Target): void {
    const parent = target.parentTarget();
    const isOfPage = [...this.#targets.values()].some(recorded => recorded.target === parent);
    if (target.type() === Type.FRAME && isOfPage && !this.#targets.has(target.id())) {
      void this.#record(target.id(), target).isReady.then(() =>
        window.dispatchEvent(new Event('recorderAttachedToTarget')),
      );
    }
  }

  targetRemoved(target: Target): void {
    const recorded = this.#targets.get(target.id());
    if (recorded?.target === target) {
      removeEventListeners(recorded.listeners);
      this.#targets.delete(target.id());
    }
  }

  #handleInTurn(event: string, handle: () => void | Promise<void>): void {
    void this.#eventLock.run(async () => {
      if (this.#state === 'stopped') {
        return;
      }
      const start = performance.now();
      try {
        await handle();
      } catch (error) {
        const {message, stack} = error as Error;
        console.error('Error happened while processing recording events: ', message, stack);
      }
      if (isDebugBuild) {
        console.log(`Processing ${event}: ${performance.now() - start} ms`);
      }
    });
  }

  /** The browser announces every page that anybody opens, and attaches to frames by itself. */
  async #onTargetCreated({type, targetId, openerId}: TargetInfo): Promise<void> {
    if (type === 'page' && openerId && this.#targets.has(openerId) && !this.#targets.has(targetId)) {
      await this.#pageTarget.targetAgent().invoke_attachToTarget({targetId, flatten: true});
      const recorded = this.#targets.get(targetId);
      if (!recorded) {
        throw new Error('Could not find target.');
      }
      await recorded.isReady;
    }
  }

  async #onTargetInfoChanged(info: TargetInfo): Promise<void> {
    const {targetId, type, url} = info;
    const recorded = this.#targets.get(targetId);
    if (!recorded || !isFrameTargetInfo(info)) {
      return;
    }
    const {target} = recorded;
    if (type === 'page') {
      if (await this.#followHistory(targetId, recorded)) {
        return;
      }
      await contentLoaded(target);
    }
    this.#flow.completeNavigation(targetId, url, await titleOf(target));
  }

  /** Reads navigations from the page's history. False if the page has none. */
  async #followHistory(targetId: string, recorded: RecordedTarget): Promise<boolean> {
    const history = await recorded.target.model(ResourceTreeModel)?.navigationHistory();
    const entry = history?.entries[history.currentIndex];
    if (!entry) {
      return false;
    }
    const {id, url, title, transitionType} = entry;
    if (id === recorded.lastHistoryEntry) {
      return true;
    }
    const isKnown = recorded.historyEntries.includes(id);
    recorded.lastHistoryEntry = id;
    recorded.historyEntries = history.entries.map(({id}) => id);
    if (isKnown || userTransitions.has(transitionType)) {
      this.#flow.addNavigation(targetId, url, title);
    } else if (documentOf(recorded) !== recorded.leavingDocument) {
      this.#flow.completeNavigation(targetId, url, title || (await titleOf(recorded.target)));
    }
    return true;
  }

  /** The browser doesn't announce late titles, or a new page with the same address. */
  async #onContentLoaded(targetId: string, recorded: RecordedTarget): Promise<void> {
    const {target, isPage} = recorded;
    if (isPage) {
      await this.#followHistory(targetId, recorded);
    }
    this.#flow.completeTitle(targetId, target.inspectedURL(), await titleOf(target));
  }

  /** The history doesn't include navigations of child frames. */
  #onFrame(targetId: string, frame: ResourceTreeFrame): void {
    const recorded = this.#targets.get(targetId);
    if (recorded?.leavingFrame === frame) {
      this.#flow.completeNavigation(targetId, frame.url, '');
    }
  }

  // ---- Messages from the page

  #onBindingCalled(targetId: string, event: Protocol.Runtime.BindingCalledEvent): void {
    if (this.#state === 'stopped') {
      return;
    }
    if (event.name === 'stopShortcut') {
      // The client has reported the keys that were pressed before the last one.
      this.#flow.removeLast(Number(event.payload) - 1);
      this.dispatchEventToListeners('recordingstopped', this.cloneUserFlow());
      return;
    }
    const recorded = this.#targets.get(targetId);
    if (!recorded) {
      return;
    }
    const frame = frameOfBindingCall(recorded.target, event);
    if (!frame) {
      throw new Error('Could not find frame.');
    }
    const context = getTargetFrameContext(recorded.target, frame);
    const message: StepMessage = JSON.parse(event.payload);
    if (message.type === 'beforeUnload') {
      recorded.leavingFrame = frame.isMainFrame() ? undefined : frame;
      recorded.leavingDocument = documentOf(recorded);
      this.#flow.expectNavigation(targetId, context);
    } else {
      this.#flow.add(stepOf(message, context.target, context.frame.length ? context.frame : undefined));
    }
  }

  // ---- Updates and end

  /** Resolves after the update event. */
  #scheduleUpdate(): Promise<void> {
    clearTimeout(this.#updateTimer);
    this.#updateTimer = setTimeout(() => {
      this.dispatchEventToListeners('recordingupdated', this.cloneUserFlow());
      for (const resolve of this.#waitingForUpdate.splice(0)) {
        resolve();
      }
    }, UPDATE_DELAY);
    return new Promise(resolve => this.#waitingForUpdate.push(resolve));
  }

  /**
   * Resolves once recording has stopped in all frames and the last update is out. A busy page reports the user's last
   * actions late, but before it confirms the end. A page that shows a dialog has nothing to report, and stops later.
   */
  async stop(): Promise<void> {
    this.#networkManager.removeEventListener('ConditionsChanged', this.#appendNetworkStep, this);
    TargetManager.instance().unobserveTargets(this);
    try {
      const limit = new TimeLimit(STOP_PATIENCE);
      const removals = [...this.#targets.values()].map(({target, client}) =>
        whileResponsive(target, client.remove('RorEzuvuRecorder.stopRecording()'), limit),
      );
      for (const removal of await Promise.allSettled(removals)) {
        if (removal.status === 'rejected') {
          console.warn('The recording ended before the page did', removal.reason);
        }
      }
    } finally {
      this.#state = 'stopped';
      for (const {listeners} of this.#targets.values()) {
        removeEventListeners(listeners);
      }
      this.#flow.finish();
      await this.#scheduleUpdate();
    }
  }
}

const documentOf = ({target}: RecordedTarget) => target.model(ResourceTreeModel)?.mainFrame?.loaderId;

/** Fields without a value are left out. */
function stepOf(message: Exclude<StepMessage, {type: 'beforeUnload'}>, target: string, frame?: number[]): Step {
  const {type} = message;
  let step: Step;
  switch (type) {
    case 'change':
      step = {type, value: message.value, selectors: selectorsOf(message), frame, target};
      break;
    case 'doubleClick':
    case 'click': {
      const {offsetX, offsetY, duration, deviceType, button} = message;
      const place = {target, selectors: selectorsOf(message), offsetY, offsetX, frame};
      step = type === 'click' ? {type, ...place, duration, deviceType, button} : {type, ...place, deviceType, button};
      break;
    }
    case 'keyUp':
      step = {type, key: message.key, frame, target};
      break;
    case 'keyDown':
      step = {type, frame, target, key: message.key};
      break;
    default:
      throw new Error('Unhandled client event');
  }
  return JSON.parse(JSON.stringify(step));
}

/** The client has no selectors for the page itself, as for a click below its content. */
const selectorsOf = ({selectors}: {selectors: Selector[]}): Selector[] => (selectors.length ? selectors : [['html']]);

async function titleOf(target: Target): Promise<string> {
  const {result} = await target.runtimeAgent().invoke_evaluate({expression: 'document.title'});
  return String(result?.value ?? '');
}

async function contentLoaded(target: Target): Promise<void> {
  const loaded = target.model(ResourceTreeModel)?.once('DOMContentLoaded');
  await Promise.race([loaded, new Promise(resolve => setTimeout(resolve, CONTENT_PATIENCE))]);
}

/** The keys that start and stop a recording, for the client in the page to recognise. */
function stopShortcuts(): StopShortcut[] {
  return ShortcutRegistry.instance()
    .shortcutsForAction('vavezo-recorder.start-recording')
    .flatMap(({descriptors}) => descriptors)
    .map(({key}) => {
      const {keyCode, modifiers} = KeyboardShortcut.keyCodeAndModifiersFromKey(key);
      const has = ({value}: {value: number}) => Boolean(modifiers & value);
      return {
        ctrl: has(Modifiers.Ctrl),
        meta: has(Modifiers.Meta),
        shift: has(Modifiers.Shift),
        alt: has(Modifiers.Alt),
        keyCode,
      };
    });
}

/*
 * Collects LCP, CLS, INP, interactions and layout shifts of the primary page and hands them out as
 * snapshots. `enable` installs a script in an isolated world of the page; the script calls a
 * binding with JSON messages, which are handled one after another, change the state and are
 * announced as a 'status' event. A 'reset' from the main frame picks the context that is listened
 * to and clears what the previous document left. Elements travel as indexes and are looked up in
 * the page only when `nodeOf` is called. Installing and removing share one mutex, the messages use
 * another, so each kind keeps its order.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {DescribedDOMNode} from '#core/sdk/dom/DescribedDOMNode.ts';
import {DOMModel, ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import {
  EVENT_BINDING_NAME,
  type INPPhaseTimes,
  INTERNAL_KILL_SWITCH,
  type InteractionEntryMessage,
  type LCPPhaseTimes,
  LOAF_LIMIT,
  type LongFrame,
  type ReporterMessage,
  SAME_FRAME,
  SCRIPTS_PER_LOAF_LIMIT,
} from '#models/live_metrics/web_vitals_injected/spec.ts';

const UIStrings = {
  lcpEmulationWarning:
    'Simulating a new device after the page loads can affect LCP. Reload the page after simulating a new device for accurate LCP data.',
  lcpVisibilityWarning: 'LCP value may be inflated because the page started loading in the background.',
} as const;
const str_ = i18n.registerUIStrings('models/live_metrics/LiveMetrics', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A paint this many milliseconds after a change of device mode may be its result. */
const EMULATION_SETTLES = 500;
/**
 * The binding, the injected script and the search for running reporters find each other by this
 * name, so all three must use the same one.
 */
const WORLD_NAME = 'RorEzuvu Performance Metrics';

/** An element that the reporter in the context has reported. `nodeOf` gets it. */
export interface NodeRef {
  /**
   * The index means nothing outside this context, as each reporter numbers its own nodes.
   */
  context: ExecutionContext;
  index: number;
}

export interface LiveInteraction {
  interactionId: string;
  interactionType: string;
  /**
   * Like the phases and the long frames, this comes from the first entry reported. Later entries
   * of the same interaction only add event names and may replace the node.
   */
  duration: number;
  eventNames: string[];
  phases: INPPhaseTimes;
  startTime: number;
  nextPaintTime: number;
  longAnimationFrameTimings: LongFrame[];
  nodeRef?: NodeRef;
}

export interface LiveLayoutShift {
  score: number;
  uniqueLayoutShiftId: string;
  /**
   * Sources without a node are left out, so this can be empty.
   */
  affectedNodeRefs: NodeRef[];
}

/** Times are milliseconds. */
export interface LiveStatus {
  lcp?: {value: number; phases: LCPPhaseTimes; warnings: string[]; nodeRef?: NodeRef};
  /**
   * The ids are those of entries in `layoutShifts`, but `clearLayoutShifts` may have removed these
   * entries.
   */
  cls?: {value: number; clusterShiftIds: string[]};
  inp?: {value: number; phases: INPPhaseTimes; interactionId: string};
  interactions: ReadonlyMap<string, LiveInteraction>;
  layoutShifts: readonly LiveLayoutShift[];
}

/**
 * The start time is needed because one group can hold several interactions that different frames
 * answered: group 7 with starts at 1200 and 1450 gives `interaction-7-1200` and
 * `interaction-7-1450`.
 */
const interactionIdOf = ({entryGroupId, startTime}: {entryGroupId: number; startTime: number}): string =>
  `interaction-${entryGroupId}-${startTime}`;

let instance: LiveMetrics | undefined;

/** Measures the primary page while it is used, through a reporter in an isolated world of each of its documents. */
export class LiveMetrics extends ObjectWrapper<{status: LiveStatus}> {
  #target?: Target;
  /** Where the reporter is installed. */
  #installed?: {target: Target; identifier: string};
  /** Only the reporter of this context is heard. */
  #contextId?: number;
  #metrics: Pick<LiveStatus, 'lcp' | 'cls' | 'inp'> = {};
  readonly #interactions = new Map<string, LiveInteraction>();
  /**
   * Not emptied by `clearInteractions`, so that a later INP message still finds the id under which
   * its interaction was logged.
   */
  readonly #interactionsByGroup = new Map<number, LiveInteraction[]>();
  #layoutShifts: LiveLayoutShift[] = [];
  /**
   * Keyed by the reference object itself, so two references to the same index are asked for
   * separately. An answer can go once nobody holds its reference.
   */
  #nodes = new WeakMap<NodeRef, Promise<DescribedDOMNode | null>>();
  readonly #switching = new Mutex();
  #messages = new Mutex();
  /**
   * Minus infinity puts the last change infinitely far back, so no LCP gets the warning before
   * there has been one.
   */
  #lastEmulationChange = -Infinity;

  static instance({forceNew = false} = {}): LiveMetrics {
    if (!instance || forceNew) {
      instance = new LiveMetrics();
    }
    return instance;
  }

  private constructor() {
    super();
    DeviceModeModel.tryInstance()?.addEventListener('Updated', () => (this.#lastEmulationChange = Date.now()));
    TargetManager.instance().observeTargets(this);
  }

  /** A snapshot. */
  status(): LiveStatus {
    // The collections are copied, so a listener can keep a status while later messages arrive. The
    // entries in them are shared, and an interaction can still gain event names or a node.
    return {...this.#metrics, interactions: new Map(this.#interactions), layoutShifts: [...this.#layoutShifts]};
  }

  #announce(): void {
    this.dispatchEventToListeners('status', this.status());
  }

  /**
   * The metrics stay, so `inp` may name an interaction that the map no longer has.
   */
  clearInteractions(): void {
    this.#interactions.clear();
    this.#announce();
  }

  clearLayoutShifts(): void {
    this.#layoutShifts = [];
    this.#announce();
  }

  targetAdded(target: Target): void {
    if (target === TargetManager.instance().primaryPageTarget()) {
      // Set before `enable` is queued, since that reads the field when its turn comes.
      this.#target = target;
      void this.enable();
    }
  }

  targetRemoved(target: Target): void {
    if (target === this.#target) {
      this.#target = TargetManager.instance().primaryPageTarget() ?? undefined;
      // A message of the old page may wait for a frame that will never come.
      this.#messages = new Mutex();
      // Until the next accepted reset sets it again, all other messages are dropped.
      this.#contextId = undefined;
      // Both are queued in this order. As long as `#installed` is set for the old target, `enable`
      // would return without doing anything for the new one.
      void this.disable();
      void this.enable();
    }
  }

  /** Calls of this and of `disable` take effect in their order. */
  enable(): Promise<void> {
    return this.#switching.run(async () => {
      // Read inside the queued step, so it is the target at the time of the step, not of the call.
      const target = this.#target;
      const runtime = target?.model(RuntimeModel);
      const dom = target?.model(DOMModel);
      // A repeated call ends here; a second script would send another reset and report everything
      // again.
      if (isUnderTest() || this.#installed || target?.type() !== Type.FRAME || !runtime || !dom) {
        return;
      }
      const {default: source} = await import('virtual:live-metrics-reporter');
      // The listeners come first because `runImmediately` starts the reporter in the existing
      // document at once. If its opening reset were missed, nothing after it would be heard.
      dom.addEventListener('DocumentUpdated', this.#onDocumentUpdated, this);
      runtime.addEventListener('BindingCalled', this.#onBindingCalled, this);
      // The reporter's first act is to send through this binding, so it has to exist before the
      // script is added.
      await runtime.addBinding({name: EVENT_BINDING_NAME, executionContextName: WORLD_NAME});
      // Ends reporters that still run in worlds of this name, which would otherwise report beside
      // the new one.
      await this.#killReporters(target);
      const {identifier} = await target.pageAgent().invoke_addScriptToEvaluateOnNewDocument({
        source: asInspectorScript(source),
        worldName: WORLD_NAME,
        runImmediately: true,
      });
      this.#installed = {target, identifier};
    });
  }

  /** Keeps what was measured so far. */
  disable(): Promise<void> {
    return this.#switching.run(async () => {
      if (!this.#installed) {
        return;
      }
      const {target, identifier} = this.#installed;
      this.#installed = undefined;
      target.model(RuntimeModel)?.removeEventListener('BindingCalled', this.#onBindingCalled, this);
      target.model(DOMModel)?.removeEventListener('DocumentUpdated', this.#onDocumentUpdated, this);
      // After `targetRemoved` the field holds another target or none. Then only the listeners are
      // taken off, and no commands go to the old target.
      if (target === this.#target) {
        await Promise.all([
          identifier && target.pageAgent().invoke_removeScriptToEvaluateOnNewDocument({identifier}),
          this.#killReporters(target),
          target.model(RuntimeModel)?.removeBinding({name: EVENT_BINDING_NAME}),
        ]);
      }
    });
  }

  /**
   * Calls the kill switch in each isolated world of this name. The `?.` in the expression lets a
   * world without a reporter answer undefined instead of throwing.
   */
  async #killReporters(target: Target): Promise<void> {
    const worlds =
      target
        .model(RuntimeModel)
        ?.executionContexts()
        .filter(({name, isDefault}) => name === WORLD_NAME && !isDefault) ?? [];
    await Promise.all(
      worlds.map(({id}) =>
        target.runtimeAgent().invoke_evaluate({expression: `globalThis.${INTERNAL_KILL_SWITCH}?.()`, contextId: id}),
      ),
    );
  }

  #onBindingCalled({data: {name, payload, executionContextId}}: {data: Protocol.Runtime.BindingCalledEvent}): void {
    if (name !== EVENT_BINDING_NAME) {
      return;
    }
    // Runs in the queue because checking a reset may have to wait for a frame. The messages behind
    // it must not be judged by the old context meanwhile.
    const handle = async (): Promise<void> => {
      const message: ReporterMessage = JSON.parse(payload);
      // Subframes send resets too. With context 5 heard, a reset from the main frame's new context
      // 9 moves the listening to 9; one from a subframe's context 8 leaves it at 5 and is dropped
      // by the next check.
      if (message.name === 'reset' && (await this.#isOfPrimaryFrame(executionContextId))) {
        this.#contextId = executionContextId;
      }
      if (executionContextId === this.#contextId) {
        this.#handle(message);
        this.#announce();
      }
    };
    this.#messages.run(handle).catch(error => console.error(error));
  }

  /**
   * A context that is gone or has no frame gives false without waiting. Otherwise the known main
   * frame decides by its id, and only while there is none does this wait for the frame to be
   * announced.
   */
  async #isOfPrimaryFrame(contextId: number): Promise<boolean> {
    const frameId = this.#target?.model(RuntimeModel)?.executionContext(contextId)?.frameId;
    // Once the main frame is known, an unknown one is a subframe, which may be gone before it is ever announced.
    const mainFrame = this.#target?.model(ResourceTreeModel)?.mainFrame;
    return (
      Boolean(frameId) &&
      (mainFrame
        ? mainFrame.id === frameId
        : (await FrameManager.instance().getOrWaitForFrame(frameId!)).isPrimaryFrame())
    );
  }

  /**
   * Only changes the state; the caller has checked the context and announces the result.
   */
  #handle(message: ReporterMessage): void {
    switch (message.name) {
      case 'reset':
        this.#metrics = {};
        this.#interactions.clear();
        // The next document counts its interactions and its time anew.
        this.#interactionsByGroup.clear();
        this.#layoutShifts = [];
        break;
      case 'LCP': {
        const {value, phases, startedHidden, nodeIndex} = message;
        // Worked out anew for each LCP message. A device change 300 ms earlier adds the first
        // warning, one 500 ms earlier doesn't.
        const warnings = [
          ...(Date.now() - this.#lastEmulationChange < EMULATION_SETTLES
            ? [i18nString(UIStrings.lcpEmulationWarning)]
            : []),
          ...(startedHidden ? [i18nString(UIStrings.lcpVisibilityWarning)] : []),
        ];
        this.#metrics.lcp = {value, phases, nodeRef: this.#refTo(nodeIndex), warnings};
        break;
      }
      case 'CLS':
        this.#metrics.cls = {value: message.value, clusterShiftIds: message.clusterShiftIds};
        break;
      case 'INP': {
        // The metric's first entry need not be the one that the interaction was logged under.
        const logged = this.#interactionsByGroup
          .get(message.entryGroupId)
          ?.find(({duration}) => Math.abs(duration - message.value) <= SAME_FRAME);
        // An INP of 208 matches a logged duration of 200 or 216, but not 192. Without a match the
        // id is made from the message, which fits if the entry with that start is logged later.
        this.#metrics.inp = {
          value: message.value,
          phases: message.phases,
          interactionId: logged?.interactionId ?? interactionIdOf(message),
        };
        break;
      }
      case 'InteractionEntry':
        this.#addInteractionEntry(message);
        break;
      case 'LayoutShift': {
        const {score, uniqueLayoutShiftId, affectedNodeIndices} = message;
        const affectedNodeRefs = affectedNodeIndices.flatMap(index => this.#refTo(index) ?? []);
        this.#layoutShifts.push({score, uniqueLayoutShiftId, affectedNodeRefs});
        break;
      }
    }
  }

  /**
   * Joins entries of a group whose paints are less than 8 ms apart. With a paint at 1000 known,
   * one at 1004 belongs to the same interaction, while one at 1008 starts another. This matters
   * because a press and its release share a group but may be answered by different frames.
   */
  #addInteractionEntry(message: InteractionEntryMessage): void {
    const {interactionType, duration, phases, startTime, nextPaintTime, eventName} = message;
    const group = getWithDefault(this.#interactionsByGroup, message.entryGroupId, () => []);
    let interaction = group.find(known => Math.abs(known.nextPaintTime - nextPaintTime) < SAME_FRAME);
    if (!interaction) {
      interaction = {
        interactionId: interactionIdOf(message),
        interactionType,
        duration,
        phases,
        startTime,
        nextPaintTime,
        eventNames: [],
        longAnimationFrameTimings: message.longAnimationFrameEntries,
      };
      group.push(interaction);
      this.#interactions.set(interaction.interactionId, interaction);
    }
    if (!interaction.eventNames.includes(eventName)) {
      interaction.eventNames.push(eventName);
    }
    // The latest node wins, but an entry without one doesn't erase what is known.
    interaction.nodeRef = this.#refTo(message.nodeIndex) ?? interaction.nodeRef;
  }

  /**
   * Called while a message of `#contextId` is handled, so that is set. There is no reference if
   * the context has gone or the message names no node. Index 0 is valid, hence the test for an
   * integer rather than for truth.
   */
  #refTo(index: number | undefined): NodeRef | undefined {
    const context = this.#target?.model(RuntimeModel)?.executionContext(this.#contextId!);
    return context && Number.isInteger(index) ? {context, index: index!} : undefined;
  }

  /**
   * Null if the page has removed the element. It isn't loaded, because the browser would report every change around it,
   * which makes the page slow. Returns the same promise until the mirror is replaced.
   */
  nodeOf(ref: NodeRef): Promise<DescribedDOMNode | null> {
    return getWithDefault(this.#nodes, ref, () => this.#askForNode(ref));
  }

  async #askForNode({context, index}: NodeRef): Promise<DescribedDOMNode | null> {
    const {runtimeModel} = context;
    if (runtimeModel.executionContext(context.id) !== context) {
      // The page has another document by now.
      return null;
    }
    // The reporter defines this function in its own world, which is why a reference carries its
    // context. `silent` keeps an exception from being reported or pausing the page.
    const options = {expression: `getNodeForIndex(${index})`, silent: true};
    const result = await context.evaluateGlobal(options, false, false);
    if ('error' in result) {
      return null;
    }
    const {object} = result;
    const target = runtimeModel.target();
    // A removed element comes back as undefined, which is no node, so the result is null.
    // `describeNode` takes the handle and doesn't start tracking the element.
    const answer = object.isNode() ? await target.domAgent().invoke_describeNode({objectId: object.objectId}) : null;
    // Released only after the description, which needs the handle. If it were kept, it would hold
    // the element in the page's memory.
    object.release();
    return answer?.node ? new DescribedDOMNode(target, answer.node) : null;
  }

  #onDocumentUpdated({data: dom}: {data: DOMModel}): void {
    // Elements may have gone. Also dispatched when the new mirror is there, which is no reason to ask again.
    if (!dom.existingDocument()) {
      // With an empty map, `nodeOf` asks the page again even for references it has answered, and
      // the event gives listeners the occasion to call it.
      this.#nodes = new WeakMap();
      this.#announce();
    }
  }

  /** Writes the scripts that held the interaction up to the page's console. Returns whether that worked. */
  async logInteractionScripts({
    startTime,
    duration,
    interactionType,
    longAnimationFrameTimings: frames,
  }: LiveInteraction): Promise<boolean> {
    if (!this.#target || this.#contextId === undefined) {
      return false;
    }
    // Scripts that ended before the interaction began are left out. One that ran from 900 to 1100
    // counts with 100 ms for a start at 1000, because the time before the start held nothing up.
    const rows = frames
      .flatMap(frame => frame.scripts)
      .filter(script => script.startTime + script.duration >= startTime)
      .map(script => ({
        'Blocking duration': Math.round(script.startTime + script.duration - Math.max(startTime, script.startTime)),
        'Invoker type': script.invokerType || null,
        Invoker: script.invoker || null,
        Function: script.sourceFunctionName || null,
        Source: script.sourceURL || null,
        'Char position': script.sourceCharPosition || null,
      }));
    // Each row is a console method followed by its arguments. `groupEnd` has to come last, or the
    // page's later messages would land in the group. Fifty rows, five frames of ten scripts, are
    // the most there can be, so the heading then mentions the limit.
    const calls = [
      ['group', `[RorEzuvu] Long animation frames for ${duration}ms ${interactionType} interaction`],
      ['log', `Scripts${rows.length === LOAF_LIMIT * SCRIPTS_PER_LOAF_LIMIT ? ` (limited to ${rows.length})` : ''}:`],
      ['table', rows],
      [
        'log',
        `Intersecting long animation frame events${frames.length === LOAF_LIMIT ? ` (limited to last ${LOAF_LIMIT})` : ''}:`,
        frames,
      ],
      ['groupEnd'],
    ];
    // What comes from the page enters the script as JSON only.
    const expression = `for (const [method, ...values] of ${JSON.stringify(calls)}) console[method](...values);`;
    const response = await this.#target.runtimeAgent().invoke_evaluate({expression, contextId: this.#contextId});
    // A refused command and an exception in the page both count as failure.
    return !response.getError() && !response.exceptionDetails;
  }
}

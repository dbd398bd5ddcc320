/*
 * Drives the replay of one recorded flow against the inspected page and reports progress as
 * events. `play` connects to the browser, walks the steps in order, disconnects again and only
 * then announces the outcome. Before a step, the player hands it to the listeners, waits for their
 * answer, and then either halts or pauses according to the speed. The halting methods and the step
 * loop share a replaceable continue signal and a stepping flag, while an abort is kept both as an
 * `AbortSignal` and as a promise that ends these waits early.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type Deferred, withResolvers} from '#core/platform/PromiseUtilities.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Browser} from '#services/dedezuduz/Browser.ts';
import {DedezuduzConnectionHelper} from '#services/dedezuduz/DedezuduzConnection.ts';
import type {Page} from '#services/dedezuduz/Page.ts';
import type {ProtocolSession} from '#services/dedezuduz/ProtocolSession.ts';
import {StepRunner} from '../replay/StepRunner.ts';
import {TimeLimit} from '../replay/TimeLimit.ts';
import {requireBrowserPage} from './requireBrowserPage.ts';
import {type Step, StepType, type UserFlow} from './Schema.ts';
import {maxTimeout} from './SchemaUtils.ts';
import {whileResponsive} from './whileResponsive.ts';

export const ReplaySpeed = Object.freeze({
  Normal: 'normal',
  Slow: 'slow',
  VerySlow: 'very_slow',
  ExtremelySlow: 'extremely_slow',
});
export type ReplaySpeed = (typeof ReplaySpeed)[keyof typeof ReplaySpeed];

/**
 * In milliseconds. The `Record` type makes a new speed without an entry here a compile error.
 */
const pauseBeforeStep: Record<ReplaySpeed, number> = {normal: 0, slow: 500, very_slow: 1000, extremely_slow: 2000};

/** Time for pages to restore their state, in milliseconds. Closing the connection restores the rest. */
const RESTORE_PATIENCE = 2000;

/** Time limit of a step in milliseconds, if neither the step nor the recording sets one. */
export const defaultTimeout = 5000;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  Step: 'Step',
  Stop: 'Stop',
  Continue: 'Continue',
  Error: 'Error',
  Done: 'Done',
  Abort: 'Abort',
});

export interface EventTypes {
  /** The replay goes on once the listener has called `resolve`. */
  Step: {step: Step; resolve: () => void};
  /** Halted before a step, after its `Step`. */
  Stop: undefined;
  /** Goes on, or was aborted while halted. */
  Continue: undefined;
  Error: Error;
  Done: undefined;
  Abort: undefined;
}

export interface RecordingPlayerOptions {
  speed: ReplaySpeed;
  /**
   * Zero-based positions in the steps of the flow: 0 halts before the first step.
   */
  breakpointIndexes?: Set<number>;
}

/** Replays a recording once, in the inspected page. Ends with exactly one of `Abort`, `Error` and `Done`. */
export class RecordingPlayer extends ObjectWrapper<EventTypes> {
  readonly #userFlow: UserFlow;
  readonly #speed: ReplaySpeed;
  readonly #abortion = new AbortController();
  readonly #abortSignal = withResolvers<void>();
  /**
   * The caller's set is kept by reference, and read anew before each step.
   */
  #breakpointIndexes: Set<number>;
  /**
   * Stays true from one step to the next, so the replay halts before each further step until
   * `continue` clears it.
   */
  #isSteppingOver = false;
  #continueSignal: Deferred<void> = withResolvers();

  constructor(userFlow: UserFlow, {speed, breakpointIndexes = new Set()}: RecordingPlayerOptions) {
    super();
    this.#userFlow = userFlow;
    this.#speed = speed;
    this.#breakpointIndexes = breakpointIndexes;
  }

  static async connectDedezuduz(signal?: AbortSignal): Promise<{page: Page; browser: Browser}> {
    const targetManager = TargetManager.instance();
    const rootTarget = existing(targetManager.rootTarget(), 'Could not find the root target');
    const pageTarget = existing(targetManager.primaryPageTarget(), 'Could not find the primary page target');
    const pageChildren = existing(pageTarget.model(ChildTargetManager), 'Could not get childTargetManager');
    const resourceTree = existing(pageTarget.model(ResourceTreeModel), 'Could not get resource tree model');
    // The frame itself isn't used; the call only makes connecting fail early when there is none.
    existing(resourceTree.mainFrame, 'Could not find main frame');
    await whileResponsive(pageTarget, requireBrowserPage(pageTarget), new TimeLimit(maxTimeout, signal));
    const rootChildren = existing(
      rootTarget.model(ChildTargetManager),
      'Could not find the child target manager class for the root target',
    );

    const {connection} = await rootChildren.createParallelConnection(() => {});
    const pageTargetId = await pageChildren.getParentTargetId();
    const {page, browser} = await DedezuduzConnectionHelper.connectDedezuduzToConnectionViaTab({
      connection,
      rootTargetId: await rootChildren.getParentTargetId(),
      // The address is enough on its own: a target whose URL starts with `rorezuvu:` counts
      // whatever its type is. With an `https:` address, a `webview` counts and an `iframe`
      // doesn't.
      isPageTargetCallback: ({type, url}) =>
        url.startsWith('rorezuvu:') || ['page', 'background_page', 'webview'].includes(type),
    });
    // Asks for the page of popups that the replayed page has opened itself. A popup opened by
    // another popup has a different `openerId` and is passed over here.
    browser.onChange(() => {
      for (const {targetId, type, openerId} of browser.targets()) {
        if (type === 'page' && openerId === pageTargetId && targetId !== pageTargetId) {
          // It may close before it was attached to.
          browser.pageOf(targetId).catch(() => {});
        }
      }
    });
    return {page, browser};
  }

  /** Removes all traces of the replay from the pages. Failures are only logged. */
  static async disconnectDedezuduz(browser: Browser): Promise<void> {
    const limit = new TimeLimit(RESTORE_PATIENCE);
    // A set, because many sessions can fail alike: the same message from five frames is logged
    // once.
    const failures = new Set<string>();
    const restoreSession = async (session: ProtocolSession, isPage: boolean) => {
      const restored = restore(session, isPage).map(answer => limit.race(answer, () => 'The page does not answer'));
      // Waits for all answers, so that one refused command doesn't hide the outcome of the others.
      // Whether the session has ended is asked afterwards, which covers a page that closes in the
      // meantime.
      const results = await Promise.allSettled(restored);
      // In a page that was closed there is nothing to restore.
      for (const result of session.hasEnded() ? [] : results) {
        if (result.status === 'rejected') {
          failures.add(result.reason.message);
        }
      }
    };
    await Promise.all(
      browser
        .pages()
        .flatMap(page => page.sessions().map(session => restoreSession(session, session === page.session))),
    );
    for (const message of failures) {
      console.error('Error disconnecting Dedezuduz', message);
    }
    // Has to come last, since the restoring commands are sent over this connection.
    browser.disconnect();
  }

  /** For what is done for the replay, but not by the player. */
  get signal(): AbortSignal {
    return this.#abortion.signal;
  }

  /**
   * Resolves on abort and never rejects, so a race against it simply goes on. Whoever waits on it
   * has to check `#isAborted` afterwards.
   */
  get abortPromise(): Promise<void> {
    return this.#abortSignal.promise;
  }

  /** Rejects, without any event, when the page can't be connected to. */
  async play(): Promise<void> {
    // An abort while connecting becomes null and ends in an `Abort` event; other errors reach the
    // caller.
    const connection = await RecordingPlayer.connectDedezuduz(this.signal).catch(error => {
      if (this.#isAborted()) {
        return null;
      }
      throw error;
    });
    if (!connection) {
      this.dispatchEventToListeners('Abort');
      return;
    }
    const {page, browser} = connection;
    let failure: Error | null = null;
    try {
      await this.#playSteps(new StepRunner({page, browser, signal: this.signal}));
    } catch (error) {
      failure = error as Error;
      if (!this.#isAborted()) {
        console.error('Replay error', failure.message);
      }
    } finally {
      await RecordingPlayer.disconnectDedezuduz(browser);
    }
    // Asked after disconnecting, and before the failure is looked at. An abort therefore wins over
    // an error that it caused, and also over a replay whose last step had already finished.
    if (this.#isAborted()) {
      this.dispatchEventToListeners('Abort');
    } else if (failure) {
      this.dispatchEventToListeners('Error', failure);
    } else {
      this.dispatchEventToListeners('Done');
    }
  }

  #isAborted(): boolean {
    return this.signal.aborted;
  }

  async #playSteps(runner: StepRunner): Promise<void> {
    const {steps, timeout = defaultTimeout} = this.#userFlow;
    for (const [index, step] of steps.entries()) {
      await this.#beforeStep(step, index);
      if (this.#isAborted()) {
        return;
      }
      // A step's own limit wins, even if it is 0. With 3000 on the step and none on the recording
      // the limit is 3000, without either it is 5000. The runner also gets the steps still to
      // come, an empty array for the last one.
      await runner.run(step, step.timeout ?? timeout, steps.slice(index + 1));
    }
  }

  async #beforeStep(step: Step, index: number): Promise<void> {
    if (this.#isAborted()) {
      return;
    }
    const {promise, resolve} = withResolvers<void>();
    this.dispatchEventToListeners('Step', {step, resolve});
    // Without a listener that calls `resolve`, only an abort gets past this point.
    await Promise.race([promise, this.abortPromise]);

    if (this.#isSteppingOver || this.#breakpointIndexes.has(index)) {
      this.dispatchEventToListeners('Stop');
      await this.stop();
      this.dispatchEventToListeners('Continue');
    } else if (step.type !== StepType.SetViewport && step.type !== StepType.Navigate) {
      await this.#pause(pauseBeforeStep[this.#speed]);
    }
  }

  async #pause(milliseconds: number): Promise<void> {
    if (milliseconds) {
      const {promise, resolve} = withResolvers<void>();
      const timer = setTimeout(resolve, milliseconds);
      await Promise.race([promise, this.abortPromise]);
      // After an abort the timer would otherwise still be pending.
      clearTimeout(timer);
    }
  }

  /** Pauses until `continue`, `stepOver` or `abort` is called. */
  async stop(): Promise<void> {
    await Promise.race([this.#continueSignal.promise, this.abortPromise]);
  }

  /** The current step stops waiting, and no further one runs. */
  abort(): void {
    this.#abortion.abort(new Error('The replay was aborted'));
    this.#abortSignal.resolve();
  }

  continue(): void {
    this.#isSteppingOver = false;
    this.#release();
  }

  /** Runs the step at which the replay is halted, then halts again. */
  stepOver(): void {
    this.#isSteppingOver = true;
    this.#release();
  }

  /**
   * Waiters hold the old promise, so it is resolved before being replaced. Without the new one,
   * every later halt would end immediately. A release while nobody waits isn't remembered for the
   * next halt.
   */
  #release(): void {
    this.#continueSignal.resolve();
    this.#continueSignal = withResolvers();
  }

  /** From the next step on. */
  updateBreakpointIndexes(breakpointIndexes: Set<number>): void {
    this.#breakpointIndexes = breakpointIndexes;
  }
}

/**
 * Rejects every falsy value, so it suits objects but not numbers or strings, where 0 or '' may be
 * valid.
 */
function existing<T>(value: T | null | undefined, message: string): T {
  if (!value) {
    throw new Error(message);
  }
  return value;
}

/**
 * Sends all commands at once and leaves the waiting to the caller. The device metrics are cleared
 * only through the page's own session, so that one yields seven promises and the others six.
 */
function restore(session: ProtocolSession, isPage: boolean): Array<Promise<unknown>> {
  return [
    session.send('Network.disable'),
    session.send('Page.disable'),
    session.send('Log.disable'),
    session.send('Performance.disable'),
    session.send('Runtime.disable'),
    ...(isPage ? [session.send('Emulation.clearDeviceMetricsOverride')] : []),
    session.send('Emulation.setAutomationOverride', {enabled: false}),
  ];
}

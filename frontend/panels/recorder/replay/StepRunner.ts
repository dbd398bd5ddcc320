import {isExtensionScheme} from '#core/common/resources/extensionAddress.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Browser} from '#services/dedezuduz/Browser.ts';
import type {MouseButton, Point} from '#services/dedezuduz/Input.ts';
import type {Page} from '#services/dedezuduz/Page.ts';
import type {ProtocolSession} from '#services/dedezuduz/ProtocolSession.ts';
import type {Obstacle} from '../injected/aim.ts';
import type {Readiness} from '../injected/replay.ts';
import {StepError} from '../models/replayErrors.ts';
import {
  type ClickStep,
  type DoubleClickStep,
  type HoverStep,
  type KeyDownStep,
  type KeyUpStep,
  type PointerButton,
  type Selector,
  type SetViewportStep,
  type Step,
  StepType,
  type WaitForExpressionStep,
} from '../models/Schema.ts';
import {maxTimeout, PAUSE_BETWEEN_CLICKS} from '../models/SchemaUtils.ts';
import {ActingFrame, type Handle, loadReplayClient} from './ActingFrame.ts';
import {dialogText, failureText, notFound, notReached, tookTooLong} from './failureTexts.ts';
import {Navigations} from './Navigations.ts';
import {type Reason, TimeLimit} from './TimeLimit.ts';

type TargetInfo = Protocol.Target.TargetInfo;

const PAUSE_AFTER_KEY = 100;
/** Time that is left for the page to report what it didn't find, in milliseconds. */
const TIME_TO_ANSWER = 200;

const mouseButtons: Record<PointerButton, MouseButton> = {
  primary: 'left',
  auxiliary: 'middle',
  secondary: 'right',
  back: 'back',
  forward: 'forward',
};

/** Addresses where a recording's scripts and clicks can't harm the browser itself. */
const allowedSchemes = new Set(['http', 'https', 'file', 'data', 'blob', 'about']);

function isAllowed(url: string): boolean {
  const scheme = URL.parse(url)?.protocol.slice(0, -1);
  return scheme === undefined || allowedSchemes.has(scheme) || isExtensionScheme(scheme);
}

export interface ReplayedPage {
  page: Page;
  browser: Browser;
  /** Ends whatever a step waits for. */
  signal: AbortSignal;
}

/** The page or remote frame that a step names, by the session that runs its scripts. */
interface StepTarget {
  page: Page;
  session: ProtocolSession;
}

/** Where a step acts. A key is released in the scene in which it was pressed. */
interface Scene {
  frame: ActingFrame;
  /** Those of the frame since the scene began. */
  navigations: Navigations;
  /** How many of them the steps have expected so far. */
  expected: number;
}

/** Runs the steps of a recording with real input events, in the page and in the popups that it opens. */
export class StepRunner {
  readonly #page: Page;
  readonly #browser: Browser;
  readonly #signal: AbortSignal;
  readonly #prepared = new WeakSet<Page>();
  /** Popups of earlier replays may show the same address. */
  readonly #oldPopups: Set<string>;
  /** Where the pressed keys went down. A key may lead to another page before it is released. */
  readonly #presses = new Map<string, Scene>();
  /** Time for the page to show what a step was recorded on, while something similar is there. In milliseconds. */
  #patience = 3000;
  #lastSelectors = '';

  constructor({page, browser, signal}: ReplayedPage) {
    this.#page = page;
    this.#browser = browser;
    this.#signal = signal;
    this.#oldPopups = new Set(browser.targets().flatMap(({openerId, targetId}) => (openerId ? [targetId] : [])));
  }

  /** Resolves once the step is done and its recorded navigations have happened. `later` are the steps after it. */
  async run(step: Step, timeout: number, later: Step[]): Promise<void> {
    const isInspector = this.#page.url().startsWith('rorezuvu:');
    if (isInspector && (step.type === StepType.SetViewport || step.type === StepType.Navigate)) {
      return;
    }
    if (step.type === StepType.Navigate && !isAllowed(step.url)) {
      throw new StepError(failureText('notAllowed'));
    }
    for (const {type} of step.assertedEvents ?? []) {
      if (type !== 'navigation') {
        throw new StepError(`Event type ${type} is not supported`);
      }
    }
    const press = isKeyStep(step) ? JSON.stringify([step.target ?? 'main', step.key]) : '';
    const held = step.type === StepType.KeyUp ? this.#presses.get(press) : undefined;
    this.#presses.delete(press);
    const target: StepTarget = held?.frame ?? (await this.#findTarget(step, new TimeLimit(timeout, this.#signal)));
    try {
      if (!held) {
        await this.#prepare(target.page);
      }
      // The time limit starts here, so that preparations on a busy computer don't count.
      const limit = new TimeLimit(timeout, this.#signal);
      if (!isKeyStep(step)) {
        await limit.race(releaseLostKeys(target.page, later), () => tookTooLong(step, limit));
      }
      const scene = held ?? (await this.#enter(target, step, limit));
      if (step.type === StepType.KeyDown) {
        this.#presses.set(press, scene);
      }
      await this.#play(step, scene, limit);
      this.#lastSelectors = 'selectors' in step ? JSON.stringify(step.selectors) : '';
    } catch (error) {
      // A page does nothing else meanwhile, whatever the step was waiting for.
      const {openDialog} = target.page;
      throw openDialog && error instanceof StepError ? new StepError(dialogText(openDialog)) : error;
    }
  }

  async #play(step: Step, scene: Scene, limit: TimeLimit): Promise<void> {
    const {navigations} = scene;
    const expected = Math.max(step.assertedEvents?.length ?? 0, step.type === StepType.Navigate ? 1 : 0);
    scene.expected += expected;
    try {
      await limit.race(navigations.ready(), () => tookTooLong(step, limit));
      await this.#act(step, scene, limit);
      await navigations.happened(expected && scene.expected, limit);
    } finally {
      if (![...this.#presses.values()].includes(scene)) {
        navigations.dispose();
      }
    }
  }

  #findTarget(step: Step, limit: TimeLimit): Promise<StepTarget> {
    const {target = 'main'} = step;
    if (target === 'main') {
      return Promise.resolve({page: this.#page, session: this.#page.session});
    }
    return limit.persist(
      async () => {
        for (const {targetId} of this.#targetsWith(target)) {
          const page = await this.#browser.pageOf(targetId);
          const remoteFrame = this.#browser.pages().find(({remoteFrames}) => remoteFrames.has(targetId));
          if (page) {
            return {page, session: page.session};
          }
          if (remoteFrame) {
            return {page: remoteFrame, session: remoteFrame.remoteFrames.get(targetId)!.session};
          }
        }
        return null;
      },
      () => failureText('targetNotFound', {step: JSON.stringify(step)}),
    );
  }

  /** New popups first. An old one counts only if the page has used it again, as it does with popups that have a name. */
  #targetsWith(address: string): TargetInfo[] {
    const found = this.#browser.targets().filter(({url}) => url === address);
    return [
      ...found.filter(({targetId}) => !this.#oldPopups.has(targetId)),
      ...found.filter(({targetId}) => this.#oldPopups.has(targetId) && this.#browser.hasNavigated(targetId)),
    ];
  }

  /** The page behaves as if the user had it in front, also while the inspector has the focus. */
  async #prepare(page: Page): Promise<void> {
    const {session} = page;
    const limit = new TimeLimit(maxTimeout, this.#signal);
    const message = () => failureText('noAnswer', {time: limit.milliseconds});
    await limit.race(session.send('Page.bringToFront'), message);
    if (!this.#prepared.has(page)) {
      this.#prepared.add(page);
      const settings = [
        session.send('Emulation.setAutomationOverride', {enabled: true}),
        session.send('Emulation.setFocusEmulationEnabled', {enabled: true}),
        loadReplayClient(),
      ];
      await limit.race(Promise.allSettled(settings), message);
    }
  }

  async #enter({page, session}: StepTarget, step: Step, limit: TimeLimit): Promise<Scene> {
    const isKey = isKeyStep(step);
    const path = (!isKey && 'frame' in step && step.frame) || [];
    const frame = new ActingFrame(page, session, path);
    const frameId = await this.#within(
      frame,
      limit,
      async () => (isKey ? frame.focusedFrameId() : frame.frameId),
      () => (path.length ? failureText('frameNotFound', {path: path.join(', ')}) : tookTooLong(step, limit)),
    );
    return {frame, navigations: new Navigations(page, frameId), expected: 0};
  }

  /** Repeats the attempt until it returns something, each time in the frame's current document. */
  #within<T>(
    frame: ActingFrame,
    limit: TimeLimit,
    attempt: () => Promise<T | null | false>,
    message: Reason,
  ): Promise<T> {
    return limit.persist(async () => ((await frame.locate()) && (await attempt())) || null, message);
  }

  async #act(step: Step, scene: Scene, limit: TimeLimit): Promise<void> {
    const {frame, navigations} = scene;
    const {page} = frame;
    const isOfPage = frame.session === page.session;
    const inTime = <T>(action: Promise<T>) => limit.race(action, () => tookTooLong(step, limit));
    // A document that goes meanwhile may never confirm the key.
    const press = (sent: Promise<void>) =>
      inTime(Promise.race([sent, navigations.left])).catch(error => {
        // The key may close the popup in which it is pressed.
        if (!page.session.hasEnded() || !this.#browser.isConnected()) {
          throw error;
        }
      });
    switch (step.type) {
      case StepType.Click:
      case StepType.DoubleClick:
        return this.#click(step, scene, limit);
      case StepType.Hover:
        await this.#aimAt(step, 'visible', frame, limit);
        return;
      case StepType.Change: {
        const result = await this.#withElement(step.selectors, 'enabled', frame, limit, async element => {
          // What is filled in under a veil may be lost when that goes. But some fields are covered all the time.
          if (limit.elapsed() < limit.milliseconds / 2 && (await frame.isVeiled(element))) {
            return null;
          }
          const result = await frame.fill(element, step.value, limit.remaining() - TIME_TO_ANSWER);
          if (result === 'no-option') {
            throw new StepError(failureText('noOption', {value: step.value}));
          }
          return result === 'unready' ? null : result;
        });
        // Some pages read the field only when a key is released.
        return result === 'typed' ? press(page.input.pressUnnamedKey()) : undefined;
      }
      case StepType.Scroll: {
        const {selectors, x = 0, y = 0} = step;
        const scroll = async (element: Handle | null) => {
          await frame.scroll(element, x, y);
          return true;
        };
        await (selectors
          ? this.#withElement(selectors, 'attached', frame, limit, scroll)
          : this.#within(
              frame,
              limit,
              () => scroll(null),
              () => tookTooLong(step, limit),
            ));
        return;
      }
      case StepType.Navigate: {
        const {errorText} = await inTime(frame.session.send('Page.navigate', {url: step.url, frameId: frame.frameId}));
        if (errorText) {
          throw new StepError(failureText('navigationFailed', {url: step.url, error: errorText}));
        }
        return;
      }
      case StepType.KeyDown:
      case StepType.KeyUp: {
        const {input} = page;
        await press(step.type === StepType.KeyDown ? input.keyDown(step.key) : input.keyUp(step.key));
        return inTime(new Promise(resolve => setTimeout(resolve, PAUSE_AFTER_KEY)));
      }
      case StepType.SetViewport:
        return isOfPage ? inTime(setViewport(page, step)) : undefined;
      case StepType.Close:
        await (isOfPage && inTime(page.close()));
        return;
      case StepType.EmulateNetworkConditions: {
        const {download, upload, latency} = step;
        await inTime(this.#page.session.send('Network.enable', {}));
        await inTime(
          this.#page.session.send('Network.emulateNetworkConditions', {
            offline: !download && !upload,
            latency,
            downloadThroughput: download,
            uploadThroughput: upload,
          }),
        );
        return;
      }
      case StepType.WaitForElement: {
        const message = () => failureText('elementsNotAsExpected');
        await this.#within(frame, limit, () => frame.waitForElements(step, limit.remaining()), message);
        return;
      }
      case StepType.WaitForExpression:
        return this.#waitForExpression(step, frame, limit);
      case StepType.CustomStep:
        return;
      default:
        throw new StepError(`Unknown step: ${JSON.stringify(step satisfies never)}`);
    }
  }

  /** The expression may throw until the page has defined what it uses. */
  async #waitForExpression({expression}: WaitForExpressionStep, frame: ActingFrame, limit: TimeLimit): Promise<void> {
    let lastError = '';
    const attempt = async () => {
      try {
        return await frame.isTrue(expression);
      } catch (error) {
        if (!(error instanceof StepError) || error.message.startsWith('SyntaxError')) {
          throw error;
        }
        lastError = ` ${error.message}`;
        return false;
      }
    };
    const message = () => failureText('expressionNotTrue', {time: limit.milliseconds}) + lastError;
    await this.#within(frame, limit, attempt, message);
  }

  /** If the page puts something over the element at the last moment, the click is repeated once that has gone. */
  async #click(step: ClickStep | DoubleClickStep, {frame, navigations}: Scene, limit: TimeLimit): Promise<void> {
    const {offsetX, offsetY, button = 'primary', duration} = step;
    const offset = {x: offsetX, y: offsetY};
    const {input} = frame.page;
    const inTime = <T>(action: Promise<T>) => limit.race(action, () => tookTooLong(step, limit));
    let hasReached = false;
    while (!hasReached) {
      const {point, element} = await this.#aimAt(step, 'enabled', frame, limit, offset);
      // The page may just have replaced its document.
      if (!(await inTime(frame.guardClick(element).catch(() => false)))) {
        continue;
      }
      await inTime(input.click(point, mouseButtons[button], 1, duration));
      if (step.type === StepType.DoubleClick) {
        const pause = new Promise(resolve => setTimeout(() => resolve(true), PAUSE_BETWEEN_CLICKS));
        if (await inTime(Promise.race([pause, navigations.left]))) {
          await inTime(input.click(point, mouseButtons[button], 2, duration));
        }
      }
      // The click may have led to another page, where there is nothing left to ask.
      hasReached = !(await inTime(frame.endGuard().catch(() => '')));
    }
  }

  /** Moves the mouse to the element, and waits until a click would reach it. */
  async #aimAt(
    step: ClickStep | DoubleClickStep | HoverStep,
    readiness: Readiness,
    frame: ActingFrame,
    limit: TimeLimit,
    offset?: Point,
  ): Promise<{point: Point; element: Handle}> {
    const {selectors} = step;
    let isFound = false;
    let obstacle: Obstacle | null = null;
    const attempt = async (element: Handle) => {
      isFound = true;
      const aim = await frame.aimAt(element, offset);
      if ('obstacle' in aim) {
        obstacle = aim.obstacle;
        return null;
      }
      return {point: aim, element};
    };
    const message = () =>
      obstacle
        ? notReached(obstacle, selectors, limit)
        : isFound
          ? tookTooLong(step, limit)
          : notFound(selectors, limit);
    return this.#withElement(selectors, readiness, frame, limit, attempt, message);
  }

  /** If the page replaces the element before the action is done, it is searched again. */
  #withElement<T>(
    selectors: Selector[],
    readiness: Readiness,
    frame: ActingFrame,
    limit: TimeLimit,
    action: (element: Handle) => Promise<T | null>,
    message: Reason = () => notFound(selectors, limit),
  ): Promise<T> {
    const attempt = async () => {
      // Older recordings name a button that was clicked again as it was called the first time, such as “Count 0”.
      const isSame = JSON.stringify(selectors) === this.#lastSelectors;
      const patience = isSame ? 0 : Math.min(this.#patience, limit.milliseconds / 2) - limit.elapsed();
      let element = patience > 0 ? await frame.findElement(selectors, readiness, patience, true) : null;
      if (!element) {
        element = await frame.findElement(selectors, readiness, patience > 0 ? 0 : limit.remaining());
        if (element && patience > 0) {
          // The page has changed since the recording, so this may happen at many steps.
          this.#patience /= 4;
        }
      }
      return element && action(element);
    };
    return this.#within(frame, limit, attempt, message);
  }
}

const isKeyStep = (step: Step): step is KeyDownStep | KeyUpStep =>
  step.type === StepType.KeyDown || step.type === StepType.KeyUp;

/**
 * A page doesn't learn that a key is released while it loads, shows a dialog or is in the background. Without a step for
 * that, the key would change all later clicks.
 */
async function releaseLostKeys({input}: Page, later: Step[]): Promise<void> {
  for (const key of input.pressedKeys()) {
    const next = later.find(step => isKeyStep(step) && step.key === key);
    if (next?.type !== StepType.KeyUp) {
      await input.keyUp(key);
    }
  }
}

async function setViewport({session}: Page, step: SetViewportStep): Promise<void> {
  const {width, height, deviceScaleFactor, isMobile, hasTouch, isLandscape} = step;
  await session.send('Emulation.setDeviceMetricsOverride', {
    width,
    height,
    deviceScaleFactor,
    mobile: isMobile,
    screenOrientation: isLandscape ? {type: 'landscapePrimary', angle: 90} : {type: 'portraitPrimary', angle: 0},
  });
  await session.send('Emulation.setTouchEmulationEnabled', {enabled: hasTouch});
}

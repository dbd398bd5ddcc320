import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Point} from '#services/dedezuduz/Input.ts';
import type {Page} from '#services/dedezuduz/Page.ts';
import type {ProtocolSession} from '#services/dedezuduz/ProtocolSession.ts';
import type {Aim, Obstacle} from '../injected/aim.ts';
import {describeElement} from '../injected/describeElement.ts';
import type {FillResult, ReplayClient} from '../injected/replay.ts';
import {StepError} from '../models/replayErrors.ts';
import {accessibilityFunctions} from '../util/accessibilityFunctions.ts';

const WORLD_NAME = 'rorezuvu_replay';
/** A text with more differences is another one. Typing each by itself would take too long. */
const MAX_SINGLE_EDITS = 10;

type ClientMethod = keyof ReplayClient;
/** An object in the page. */
export type Handle = Required<Pick<Protocol.Runtime.RemoteObject, 'objectId'>>;

const focusedElement = `(() => {
  let {activeElement} = document;
  while (activeElement?.shadowRoot?.activeElement) {
    ({activeElement} = activeElement.shadowRoot);
  }
  return activeElement;
})()`;

/** To be called before the time of a step runs. Loading it may take longer on a busy computer than the step may. */
export const loadReplayClient = () => import('virtual:replay-client');

/** For each session, the ids of the frames' main execution contexts, by frame id. */
const mainWorlds = new WeakMap<ProtocolSession, Promise<Map<string, number>>>();

async function followMainWorlds(session: ProtocolSession): Promise<Map<string, number>> {
  const worlds = new Map<string, number>();
  session.on('Runtime.executionContextCreated', ({context}: Protocol.Runtime.ExecutionContextCreatedEvent) => {
    const {frameId, isDefault} = (context.auxData ?? {}) as {frameId?: string; isDefault?: boolean};
    if (frameId && isDefault) {
      worlds.set(frameId, context.id);
    }
  });
  await session.send('Runtime.enable');
  return worlds;
}

function unwrap({
  result,
  exceptionDetails,
}: Pick<Protocol.Runtime.EvaluateResponse, 'result' | 'exceptionDetails'>): Protocol.Runtime.RemoteObject {
  if (exceptionDetails) {
    const {exception, text} = exceptionDetails;
    // Only the first line; the rest is the stack of our own script.
    throw new StepError((exception?.description ?? text).split('\n')[0]);
  }
  return result;
}

/** The frame in which a step acts. */
export class ActingFrame {
  readonly page: Page;
  readonly session: ProtocolSession;
  readonly #path: readonly number[];
  #frameId = '';
  /** The frame and all frames in it, as far as they belong to the session. */
  #frameIds = new Set<string>();
  #client: Promise<Handle> | undefined;

  /** `path` starts at the main frame of the session, which may itself be a remote frame of the page. */
  constructor(page: Page, session: ProtocolSession, path: readonly number[]) {
    this.page = page;
    this.session = session;
    this.#path = path;
  }

  get frameId(): string {
    return this.#frameId;
  }

  /** Finds the frame's current document. False if there is no such frame. */
  async locate(): Promise<boolean> {
    let {frameTree} = await this.session.send('Page.getFrameTree');
    for (const index of this.#path) {
      const child = frameTree.childFrames?.[index];
      if (!child) {
        return false;
      }
      frameTree = child;
    }
    this.#frameId = frameTree.frame.id;
    this.#frameIds = new Set(framesOf(frameTree));
    this.#client = undefined;
    return true;
  }

  /** This frame, or the one below it to which keys go. */
  async focusedFrameId(): Promise<string> {
    for (let frameId = this.#frameId; ; ) {
      const contextId = await this.#isolatedWorld(frameId);
      const response = await this.session.send('Runtime.evaluate', {expression: focusedElement, contextId});
      const {objectId} = unwrap(response);
      const owned = objectId && (await this.session.send('DOM.describeNode', {objectId})).node.frameId;
      if (!owned || owned === frameId || !this.#frameIds.has(owned)) {
        return frameId;
      }
      frameId = owned;
    }
  }

  async #mainWorld(): Promise<number> {
    const worlds = mainWorlds.get(this.session) ?? followMainWorlds(this.session);
    mainWorlds.set(this.session, worlds);
    const contextId = (await worlds).get(this.#frameId);
    if (contextId === undefined) {
      throw new Error('The frame has no scripts yet');
    }
    return contextId;
  }

  async #isolatedWorld(frameId: string): Promise<number> {
    const world = {frameId, worldName: WORLD_NAME};
    return (await this.session.send('Page.createIsolatedWorld', world)).executionContextId;
  }

  /** Whether the expression is truthy in the page's own world. */
  async isTrue(expression: string): Promise<boolean> {
    const contextId = await this.#mainWorld();
    const response = await this.session.send('Runtime.evaluate', {expression, contextId, awaitPromise: true});
    const {value, objectId, unserializableValue} = unwrap(response);
    return Boolean(value || objectId || (unserializableValue && !/^(-0|NaN|-?0n)$/.test(unserializableValue)));
  }

  async #makeClient(inMainWorld: boolean): Promise<Handle> {
    const [{default: source}, contextId] = await Promise.all([
      loadReplayClient(),
      inMainWorld ? this.#mainWorld() : this.#isolatedWorld(this.#frameId),
    ]);
    const expression = `(${source})(${accessibilityFunctions})`;
    return unwrap(
      await this.session.send('Runtime.evaluate', {expression, contextId, includeCommandLineAPI: true}),
    ) as Handle;
  }

  async #call(method: ClientMethod, args: Protocol.Runtime.CallArgument[], returnByValue: boolean) {
    this.#client ??= this.#makeClient(false);
    const {objectId} = await this.#client;
    return this.#callOn(objectId, method, args, returnByValue);
  }

  async #callOn(objectId: string, method: ClientMethod, args: Protocol.Runtime.CallArgument[], returnByValue: boolean) {
    const response = await this.session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: `function(...args) { return this.${method}(...args); }`,
      arguments: args,
      awaitPromise: true,
      returnByValue,
    });
    return unwrap(response);
  }

  /** Null when none is ready in time. */
  async findElement(...args: Parameters<ReplayClient['findElement']>): Promise<Handle | null> {
    const values = args.map(value => ({value}));
    const {objectId} = await this.#call('findElement', values, false);
    return objectId ? {objectId} : null;
  }

  /** Runs in the page's own world, because the properties may exist only there. */
  async waitForElements(...args: Parameters<ReplayClient['waitForElements']>): Promise<boolean> {
    const {objectId} = await this.#makeClient(Boolean(args[0].properties));
    const values = args.map(value => ({value}));
    return Boolean((await this.#callOn(objectId, 'waitForElements', values, true)).value);
  }

  async fill(field: Handle, value: string, timeout: number): Promise<Extract<FillResult, string>> {
    // Typing one must leave fewer, or else the page changes what is typed.
    for (let mostOthers = MAX_SINGLE_EDITS; ; ) {
      const args = [field, {value}, {value: timeout}, {value: mostOthers}];
      const result = (await this.#call('fill', args, true)).value as FillResult;
      if (typeof result === 'string') {
        return result;
      }
      await this.page.input.insertText(result.typing);
      if (!result.others) {
        return 'typed';
      }
      mostOthers = result.others - 1;
    }
  }

  async scroll(element: Handle | null, x: number, y: number): Promise<void> {
    await this.#call('scroll', [element ?? {value: null}, {value: x}, {value: y}], true);
  }

  async isVeiled(field: Handle): Promise<boolean> {
    return Boolean((await this.#call('isVeiled', [field], true)).value);
  }

  /**
   * Moves the mouse to the point of the element and returns its coordinates in the page, or why a click there would
   * reach something else. Without an offset, it is the middle.
   */
  async aimAt(element: Handle, offset?: Point): Promise<Point | {obstacle: Obstacle}> {
    const rect = offset && {...offset, width: 1, height: 1};
    await this.session.send('DOM.scrollIntoViewIfNeeded', {...element, rect});
    const aim = (await this.#call('aimAt', [element, {value: offset ?? null}], true)).value as Aim;
    if (aim.obstacle) {
      return {obstacle: aim.obstacle};
    }
    const {objectId} = await this.#call('measurable', [element], false);
    const {model} = await this.session.send('DOM.getBoxModel', {objectId});
    const xs = model.border.filter((_, index) => index % 2 === 0);
    const ys = model.border.filter((_, index) => index % 2 === 1);
    const point = {x: Math.min(...xs) + aim.x, y: Math.min(...ys) + aim.y};
    const cover = await this.#coverOfFrame(point);
    if (cover) {
      return {obstacle: {type: 'frameCovered', cover}};
    }
    const pointOfPage = await this.page.pointFrom(this.session, point);
    const hasArrived = await this.#moveMouse(element, pointOfPage);
    return hasArrived || aim.isFrame ? pointOfPage : {obstacle: {type: 'mouseElsewhere'}};
  }

  /**
   * The browser sends the mouse to the frame that was at the point when it last drew the page. This may be another one
   * for a moment after the page was scrolled, and a click would go there, too.
   */
  async #moveMouse(element: Handle, point: Point): Promise<boolean> {
    await this.#call('expectMouse', [element], true);
    await this.page.input.moveMouse(point);
    return Boolean((await this.#call('hasMouse', [], true)).value);
  }

  /** What lies over the frame at a point in the view of its session, in any document around it. Null if nothing does. */
  async #coverOfFrame(point: Point): Promise<string | null> {
    let {session} = this;
    if (this.#path.length) {
      const hit = await nodeAt(session, point);
      if (!this.#frameIds.has(hit.frameId)) {
        return describe(session, hit);
      }
    }
    for (let owner = await this.page.ownerOf(session); owner; owner = await this.page.ownerOf(session)) {
      const {parent, backendNodeId} = owner;
      const {model} = await parent.send('DOM.getBoxModel', {backendNodeId});
      point = {x: point.x + model.content[0], y: point.y + model.content[1]};
      const hit = await nodeAt(parent, point);
      if (hit.backendNodeId !== backendNodeId) {
        return describe(parent, hit);
      }
      session = parent;
    }
    return null;
  }

  /** Until `endGuard`, a click only reaches the element. */
  async guardClick(element: Handle): Promise<boolean> {
    await this.#call('guardClick', [element], true);
    return true;
  }

  /** Why the click has not reached the element; empty if it has. */
  async endGuard(): Promise<string> {
    return String((await this.#call('endGuard', [], true)).value);
  }
}

function* framesOf({frame, childFrames = []}: Protocol.Page.FrameTree): Generator<string> {
  yield frame.id;
  for (const child of childFrames) {
    yield* framesOf(child);
  }
}

/** The topmost node at a point of the session's view, also in its frames. */
async function nodeAt(session: ProtocolSession, {x, y}: Point) {
  const {cssLayoutViewport} = await session.send('Page.getLayoutMetrics');
  const {pageX, pageY} = cssLayoutViewport;
  return session.send('DOM.getNodeForLocation', {x: Math.round(x + pageX), y: Math.round(y + pageY)});
}

async function describe(
  session: ProtocolSession,
  {backendNodeId}: {backendNodeId: Protocol.DOM.BackendNodeId},
): Promise<string> {
  const {object} = await session.send('DOM.resolveNode', {backendNodeId});
  const functionDeclaration = `function() { return (${describeElement})(this); }`;
  const {result} = await session.send('Runtime.callFunctionOn', {objectId: object.objectId, functionDeclaration});
  return String(result.value);
}

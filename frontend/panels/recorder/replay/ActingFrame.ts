import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Page} from '#services/dedezuduz/Page.ts';
import type {ProtocolSession} from '#services/dedezuduz/ProtocolSession.ts';
import type {ReplayClient} from '../injected/replay.ts';
import {accessibilityFunctions} from '../util/accessibilityFunctions.ts';
import {StepError} from './TimeLimit.ts';

const WORLD_NAME = 'rorezuvu_replay';

type ClientMethod = keyof ReplayClient;
/** An object in the page. */
export type Handle = Required<Pick<Protocol.Runtime.RemoteObject, 'objectId'>>;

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
    this.#client = undefined;
    return true;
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

  async #isolatedWorld(): Promise<number> {
    const world = {frameId: this.#frameId, worldName: WORLD_NAME};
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
      import('virtual:replay-client'),
      inMainWorld ? this.#mainWorld() : this.#isolatedWorld(),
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

  async actOn(
    method: 'fill' | 'scroll' | 'waitForRest',
    element: Handle | null,
    ...values: Array<string | number>
  ): Promise<void> {
    await this.#call(method, [element ?? {value: null}, ...values.map(value => ({value}))], true);
  }

  /** Scrolls to the point of the element and returns its coordinates in the page. */
  async pointOf(element: Handle, offset?: {x: number; y: number}): Promise<{x: number; y: number}> {
    const rect = offset && {...offset, width: 1, height: 1};
    await this.session.send('DOM.scrollIntoViewIfNeeded', {...element, rect});
    await this.actOn('waitForRest', element);
    const {model} = await this.session.send('DOM.getBoxModel', element);
    const xs = model.border.filter((_, index) => index % 2 === 0);
    const ys = model.border.filter((_, index) => index % 2 === 1);
    const {x, y} = offset ?? {x: (Math.max(...xs) - Math.min(...xs)) / 2, y: (Math.max(...ys) - Math.min(...ys)) / 2};
    return this.page.pointFrom(this.session, {x: Math.min(...xs) + x, y: Math.min(...ys) + y});
  }
}

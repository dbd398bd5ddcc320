import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Session} from '#services/dedezuduz/Session.ts';
import {revealProperties, SECOND_NAME} from './revealProperties.ts';

const sleep = (time: number) => new Promise<false>(resolve => setTimeout(() => resolve(false), time));

/** The frames in the session's process, outermost first. */
export async function framesOf(session: Session): Promise<Protocol.Page.Frame[]> {
  const list = ({frame, childFrames = []}: Protocol.Page.FrameTree): Protocol.Page.Frame[] => [
    frame,
    ...childFrames.flatMap(list),
  ];
  return list((await session.send('Page.getFrameTree')).frameTree);
}

/** The addresses of the outermost frame's vector images. */
export async function vectorImagesOf(session: Session): Promise<string[]> {
  const {resources} = (await session.send('Page.getResourceTree')).frameTree;
  return resources.filter(({mimeType}) => mimeType === 'image/svg+xml').map(({url}) => url);
}

export async function evaluate(session: Session, expression: string, contextId?: number): Promise<unknown> {
  const {result, exceptionDetails} = await session.send('Runtime.evaluate', {
    expression,
    contextId,
    awaitPromise: true,
    returnByValue: true,
    includeCommandLineAPI: contextId === undefined,
  });
  if (exceptionDetails) {
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }
  return result.value;
}

/**
 * An isolated world in a frame. It shares the page's DOM but not its variables, and its scripts read the DOM's own
 * properties, whatever the page calls its form fields.
 */
export class World {
  readonly frameId: string;
  readonly #session: Session;
  readonly #contextId: number;
  readonly #revealed: RegExp | null;

  private constructor(session: Session, frameId: string, contextId: number, hidden: string[]) {
    this.frameId = frameId;
    this.#session = session;
    this.#contextId = contextId;
    // Only where a member is read, and not after a spread.
    this.#revealed = hidden.length
      ? new RegExp(`(?<=[\\w$)\\]]\\s*\\??\\.\\s*)(?=(?:${hidden.join('|')})\\b)`, 'g')
      : null;
  }

  /** In the outermost frame by default. */
  static async open(session: Session, wantedFrame?: string): Promise<World> {
    const frameId = wantedFrame ?? (await framesOf(session))[0].id;
    const world = {frameId, worldName: 'Duzovirari'};
    const {executionContextId} = await session.send('Page.createIsolatedWorld', world);
    const hidden = await evaluate(session, `(${revealProperties})('${SECOND_NAME}')`, executionContextId);
    return new World(session, frameId, executionContextId, hidden as string[]);
  }

  #reveal(code: string): string {
    return this.#revealed ? code.replace(this.#revealed, SECOND_NAME) : code;
  }

  async run(code: string): Promise<unknown> {
    return await evaluate(this.#session, this.#reveal(code), this.#contextId);
  }

  /** Calls a function in the page. It can only use its parameters: other functions, names in the page, and JSON. */
  async call<Result>(
    // biome-ignore lint/suspicious/noExplicitAny: the parameters are texts here and values there
    callee: (...parameters: any[]) => Result,
    ...parameters: unknown[]
  ): Promise<Awaited<Result>> {
    const sources = parameters.map(each => (typeof each === 'function' ? this.#reveal(String(each)) : each));
    const call = `(${this.#reveal(String(callee))})(${sources.join()})`;
    return (await evaluate(this.#session, call, this.#contextId)) as Awaited<Result>;
  }
}

/** Waits for work in the page. Ends its script, so that the work fails, if the page doesn't respond for `limit` ms. */
export async function endIfStuck<Result>(session: Session, work: Promise<Result>, limit = 60_000): Promise<Result> {
  const settled = work.then(
    () => true,
    () => true,
  );
  while (!(await Promise.race([settled, sleep(Math.min(limit, 1000))]))) {
    const response = session.send('Runtime.evaluate', {expression: '0'}).then(
      () => true,
      () => true,
    );
    if (!(await Promise.race([settled, response, sleep(limit)]))) {
      await session.send('Runtime.terminateExecution');
      break;
    }
  }
  return await work;
}

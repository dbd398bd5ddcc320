import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Session} from '#services/dedezuduz/Session.ts';

/** Ids of the frames in the session's process, outermost first. */
export async function frameIdsOf(session: Session): Promise<string[]> {
  const idsOf = ({frame, childFrames = []}: Protocol.Page.FrameTree): string[] => [
    frame.id,
    ...childFrames.flatMap(idsOf),
  ];
  return idsOf((await session.send('Page.getFrameTree')).frameTree);
}

/** Creates an isolated world in a frame, by default the outermost. It shares the page's DOM but not its variables. */
export async function createWorld(
  session: Session,
  wantedFrame?: string,
): Promise<{frameId: string; contextId: number}> {
  const frameId = wantedFrame ?? (await frameIdsOf(session))[0];
  const {executionContextId} = await session.send('Page.createIsolatedWorld', {frameId, worldName: 'Duzovirari'});
  return {frameId, contextId: executionContextId};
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

/** Calls a function in the page. It can only use its parameters, which are passed as source text. */
export async function callInPage<Result>(
  session: Session,
  contextId: number,
  // biome-ignore lint/suspicious/noExplicitAny: the parameters are texts here and values there
  callee: (...parameters: any[]) => Result,
  ...parameters: unknown[]
): Promise<Awaited<Result>> {
  return (await evaluate(session, `(${callee})(${parameters.join()})`, contextId)) as Awaited<Result>;
}

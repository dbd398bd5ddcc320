import type {Session} from '#services/dedezuduz/Session.ts';

/** A world of our own in the page's main frame: it sees the page's elements, but none of its scripts' changes. */
export async function createWorld(session: Session): Promise<{frameId: string; contextId: number}> {
  const {frameTree} = await session.send('Page.getFrameTree');
  const frameId = frameTree.frame.id;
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

/** The function runs in the page, so it may use nothing but its parameters, which are given as source text. */
export async function callInPage<Result>(
  session: Session,
  contextId: number,
  // biome-ignore lint/suspicious/noExplicitAny: the parameters are texts here and values there
  callee: (...parameters: any[]) => Result,
  ...parameters: unknown[]
): Promise<Awaited<Result>> {
  return (await evaluate(session, `(${callee})(${parameters.join()})`, contextId)) as Awaited<Result>;
}

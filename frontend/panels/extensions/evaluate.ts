/*
 * Runs an extension's expression in one execution context of the inspected page. The frame is
 * found first, then a context within it, and mayAccess is asked about both before anything is
 * evaluated. Whatever stops the search comes back as a refusal, while an error of the evaluation
 * itself is passed on as it is.
 */
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ExtensionStatus, type StatusRecord} from '#models/extensions/ExtensionStatus.ts';
import type {EvaluateOptions} from '#models/extensions/protocol.ts';
import type {MayAccess} from './commands/CommandHandler.ts';

/** The result, or the reason why nothing was evaluated. */
export type Evaluation = {object: RemoteObject; wasThrown: boolean} | {error: string} | {refusal: StatusRecord};

export interface EvaluationRequest {
  expression: string;
  returnByValue: boolean;
  options?: EvaluateOptions;
  extensionOrigin: string;
}

/** Evaluates the expression in the requested frame and world, if the extension may access them. */
export async function evaluate(
  {expression, returnByValue, options = {}, extensionOrigin}: EvaluationRequest,
  mayAccess: MayAccess,
): Promise<Evaluation> {
  const context = findContext(options, extensionOrigin, mayAccess);
  // The code property tells a status record from an execution context.
  if ('code' in context) {
    return {refusal: context};
  }
  // A paused debugger may stand in a frame that the extension must not touch.
  const result = await context.evaluateGlobal(
    {
      expression,
      objectGroup: 'extension',
      includeCommandLineAPI: true,
      silent: true,
      returnByValue,
      generatePreview: false,
    },
    false,
    false,
  );
  // An expression that throws still gives an object, with wasThrown set. Only a result without an
  // object takes the error form.
  return 'error' in result ? result : {object: result.object, wasThrown: Boolean(result.exceptionDetails)};
}

function findContext(
  {frameURL, useContentScriptContext, scriptExecutionContext}: EvaluateOptions,
  extensionOrigin: string,
  mayAccess: MayAccess,
): ExecutionContext | StatusRecord {
  // An empty frameURL counts as none and means the main frame. If several frames have the URL, the
  // first one is taken.
  const frame = frameURL
    ? ResourceTreeModel.frames().find(({url}) => url === frameURL)
    : TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel)?.mainFrame;
  if (!frame) {
    console.warn(
      frameURL ? `evaluate: there is no frame with URL ${frameURL}` : 'evaluate: the main frame is not yet available',
    );
    return ExtensionStatus.E_NOTFOUND(frameURL || '<top>');
  }
  if (!mayAccess(frame)) {
    return ExtensionStatus.E_FAILED('Permission denied');
  }
  // The extension's own origin wins if both options are set. With neither, origin stays empty and
  // the frame's default context is wanted.
  const origin = useContentScriptContext ? extensionOrigin : scriptExecutionContext;
  const contexts = frame.resourceTreeModel().target().model(RuntimeModel)?.executionContexts() ?? [];
  // The search runs from the end, so the last match in the list wins. A requested origin never
  // selects the default context, even if the page itself has that origin.
  const context = contexts.findLast(
    candidate =>
      candidate.frameId === frame.id &&
      (origin ? candidate.origin === origin && !candidate.isDefault : candidate.isDefault),
  );
  if (!context) {
    if (!origin) {
      return ExtensionStatus.E_FAILED(`${frame.url} has no execution context`);
    }
    console.warn(`The JavaScript context ${origin} was not found in the frame ${frame.url}`);
    return ExtensionStatus.E_NOTFOUND(origin);
  }
  // Access to the frame is not enough, because a context in it can have another origin than the
  // document.
  return mayAccess(context) ? context : ExtensionStatus.E_FAILED('Permission denied');
}

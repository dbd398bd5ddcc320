import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {Context} from '#ui/legacy/actions/Context.ts';

/** Returns the value of an expression. Null when it has none, or when evaluating it would change the app. */
export type Evaluate = (expression: string) => Promise<RemoteObject | null>;

/** In milliseconds. Evaluations while the user types must not block the app. */
const TIMEOUT = 500;

/** How many tasks use an object group, by model and name. */
const groupsInUse = new WeakMap<RuntimeModel, Map<string, number>>();

/** Where code that is typed would run. */
export function selectedExecutionContext(): ExecutionContext | null {
  return Context.instance().flavor(ExecutionContext);
}

/** Runs the task with a way to evaluate. Its objects are released when no other task uses their group any more. */
export async function withObjectGroup<T>(
  context: ExecutionContext,
  objectGroup: string,
  task: (evaluate: Evaluate) => Promise<T>,
): Promise<T> {
  const {runtimeModel} = context;
  const counts = groupsInUse.get(runtimeModel) ?? new Map<string, number>();
  groupsInUse.set(runtimeModel, counts);
  counts.set(objectGroup, (counts.get(objectGroup) ?? 0) + 1);
  try {
    return await task(expression => evaluate(context, expression, objectGroup));
  } finally {
    const others = counts.get(objectGroup)! - 1;
    counts.set(objectGroup, others);
    if (!others) {
      runtimeModel.releaseObjectGroup(objectGroup);
    }
  }
}

async function evaluate(
  context: ExecutionContext,
  expression: string,
  objectGroup: string,
): Promise<RemoteObject | null> {
  const result = await context.evaluate(
    {
      expression,
      objectGroup,
      includeCommandLineAPI: true,
      silent: true,
      returnByValue: false,
      generatePreview: false,
      throwOnSideEffect: true,
      timeout: TIMEOUT,
    },
    false,
    false,
  );
  return 'error' in result || result.exceptionDetails ? null : result.object;
}

import {ConsoleModel} from '#core/sdk/ids.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

const model = (): ConsoleModel => TestRunner.mainTarget.model(ConsoleModel)!;

export const ConsoleTestRunner = {
  /** Runs the code as if typed at the prompt, and gives its result as text. */
  async evaluate(code: string): Promise<string | undefined> {
    const context = Context.instance().flavor(ExecutionContext)!;
    const evaluated = TestRunner.waitForEvent('CommandEvaluated', model());
    await model().evaluateCommandInConsole(context, model().addCommandMessage(context, code), code, true);
    const {result} = await evaluated;
    return result?.description ?? String(result?.value);
  },

  /** All messages as "level: text", in the order of the Console. */
  messages(): string[] {
    return model()
      .messages()
      .map(({level, messageText}: ConsoleMessage) => `${level}: ${messageText}`);
  },
};

import type {EvaluateOptions, ExtensionDescription} from '#models/extensions/protocol.ts';
import {ExtensionServer} from '#panels/extensions/ExtensionServer.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const ExtensionsTestRunner = {
  /** Adds the extension whose start page lies beside the scenario. Nothing when it may not run against the page. */
  add: (startPage: string, description: Partial<ExtensionDescription> = {}): boolean | undefined =>
    ExtensionServer.instance().addExtension({startPage: TestRunner.url(startPage), ...description}),

  /** Runs code in the inspected page as far as the extensions of that origin may, and gives its value or the refusal. */
  async evaluate(extensionOrigin: string, expression: string, options?: EvaluateOptions): Promise<unknown> {
    const request = {expression, extensionOrigin, options, returnByValue: true};
    const outcome = await ExtensionServer.instance().evaluate(request);
    return 'object' in outcome ? outcome.object.value : 'error' in outcome ? outcome.error : outcome.refusal.details[0];
  },
};

import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const SDKTestRunner = {
  /** All targets as "type URL". */
  targets: (): string[] =>
    TargetManager.instance()
      .targets()
      .map(target => `${target.type()} ${target.inspectedURL()}`),

  /** The URLs of the page's scripts, in the order in which it ran them. Scripts without one are left out. */
  scripts: (): string[] =>
    TestRunner.debuggerModel!.scripts()
      .map(({sourceURL}) => sourceURL)
      .filter(Boolean),
};

import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const SourcesTestRunner = {
  /** The line counts from 0. Code that runs afterwards pauses there. */
  async setBreakpoint(urlSuffix: string, lineNumber: number, condition = ''): Promise<void> {
    const file = await TestRunner.waitForUISourceCode(urlSuffix);
    const breakpoint = await BreakpointManager.instance().setBreakpoint(
      file,
      lineNumber,
      undefined,
      condition,
      true,
      false,
      'USER_ACTION',
    );
    await breakpoint?.updateBreakpoint();
  },

  /** Gives the call stack of the page's next pause, or of the present one, as "function URL:line". Lines count from 1. */
  async waitUntilPaused(): Promise<string[]> {
    const model = TestRunner.debuggerModel!;
    if (!model.isPaused()) {
      await TestRunner.waitForEvent('DebuggerPaused', model);
    }
    return (model.callFrames ?? []).map(
      frame => `${frame.functionName} ${frame.script.sourceURL}:${frame.location().lineNumber + 1}`,
    );
  },

  resume: (): void => TestRunner.debuggerModel!.resume(),
};

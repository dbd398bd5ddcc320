import {CoverageModel} from '#panels/coverage/CoverageModel.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

export const CoverageTestRunner = {
  /** How much of each file the page uses while the code runs in it, as "URL: used of all bytes". */
  async usedWhile(code: string): Promise<string[]> {
    const model = CoverageModel.forTarget(TestRunner.mainTarget)!;
    await model.start(true);
    await TestRunner.evaluateInPageAsync(code);
    await model.stop();
    return model.entries().map(entry => `${entry.url()}: ${entry.usedSize()} of ${entry.size()}`);
  },
};

import {TestRunner} from '../test_runner/test_runner.ts';

export const CPUProfilerTestRunner = {
  /** The names of the functions that the profiler meets while the code runs in the page. */
  async functionsDuring(code: string): Promise<string[]> {
    const model = TestRunner.cpuProfilerModel!;
    await model.startRecording();
    await TestRunner.evaluateInPageAsync(code);
    const profile = await model.stopRecording();
    return [...new Set(profile?.nodes.map(({callFrame}) => callFrame.functionName))];
  },
};

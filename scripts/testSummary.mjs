/** Ends a test run's report with the tests that passed only at a further try, and with one line that counts all. */
export default class TestSummary {
  /** @param {ReadonlyArray<import('vitest/node').TestModule>} modules */
  onTestRunEnd(modules) {
    const tests = modules.flatMap(module => [...module.children.allTests()]);
    const flaky = tests.filter(test => test.diagnostic()?.flaky);
    if (flaky.length) {
      console.log('Passed only at a further try:');
      for (const test of flaky) {
        console.log(`  ${test.module.relativeModuleId} > ${test.fullName}`);
      }
    }
    /** @param {import('vitest/node').TestResult['state']} state */
    const count = state => tests.filter(test => test.result().state === state).length;
    const skipped = count('skipped');
    console.log(`${count('passed')} passed, ${count('failed')} failed${skipped ? `, ${skipped} skipped` : ''}`);
  }
}

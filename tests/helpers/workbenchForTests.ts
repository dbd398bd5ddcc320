import {afterAll, afterEach} from 'vitest';
import {startWorkbench} from './workbench.mjs';

/** For all the tests of a file, at whose top it is called. The pages and targets that a test opens end with that test. */
export async function workbenchForTests(...options: Parameters<typeof startWorkbench>) {
  const workbench = await startWorkbench(...options);
  afterEach(() => workbench.closeAll());
  afterAll(() => workbench.stop());
  return workbench;
}

import {hostname} from 'node:os';
import {chromium} from 'playwright';
import {afterAll} from 'vitest';
import {findBrowser} from '../../scripts/browser.mjs';
import {startProgram} from './program.mjs';

/** For all the tests of a file, at whose top it is called; both end with the last of them. */
export async function startProgramAndBrowser(env?: Record<string, string>) {
  const program = await startProgram(env);
  // The machine's own name may lead nowhere.
  const args = [`--host-resolver-rules=MAP ${hostname()} 127.0.0.1`];
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined, args}).catch(async error => {
    await program.stop();
    throw error;
  });
  afterAll(async () => {
    await browser.close();
    await program.stop();
  });
  return {program, browser};
}

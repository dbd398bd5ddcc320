/*
 * Runs three levels of processes, a runner, its script and a sleep, which share one output pipe,
 * then ends the runner and expects that pipe to close.
 */
import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {expect, test} from 'vitest';

const MODULE = JSON.stringify(new URL('processGroup.mjs', import.meta.url));
const SCRIPT = ['--input-type=module', '--eval'];

test.skipIf(process.platform === 'win32').for(['SIGINT', 'SIGTERM', 'SIGKILL'] as const)(
  'a runner that gets %s takes along what its script has started',
  async signal => {
    const script = `
      import {spawn} from 'node:child_process';
      import {endGroupWithParent} from ${MODULE};
      endGroupWithParent();
      spawn('sleep', ['100'], {stdio: 'inherit'}).once('spawn', () => console.log('started'));`;
    const runner = spawn(process.execPath, [
      ...SCRIPT,
      `import {runGroup} from ${MODULE}; await runGroup(${JSON.stringify([...SCRIPT, script])});`,
    ]);
    expect(String(await once(runner.stdout, 'data'))).toBe('started\n');
    // SIGKILL gives the runner no chance to pass anything on, so there the script itself has to
    // notice, at a poll every 500 ms, that its parent has changed.
    runner.kill(signal);
    // Comes when the last process has ended that could still write.
    await once(runner, 'close');
  },
);

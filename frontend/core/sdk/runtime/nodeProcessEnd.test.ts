/*
 * Runs real Node processes to their end and checks whether `announceEndOfProcess()` lets them go
 * or keeps them. `startServer()` starts a server in a folder of its own and attaches to it; the
 * tests then make it crash, finish or restart, and look at the callback, the warning and the
 * process itself.
 */
import {spawn} from 'node:child_process';
import {appendFileSync, mkdtempSync, rmSync, writeFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {beforeEach, expect, onTestFinished, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {attach} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {announceEndOfProcess} from './nodeProcessEnd.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

/**
 * Port 0 makes the system choose a free one, so that processes don't compete for it.
 */
const INSPECT = '--inspect=127.0.0.1:0';
/**
 * Reading a property of null throws, so SIGTERM makes the server crash instead of ending it
 * quietly. The interval keeps it running until then.
 */
const SERVER = `process.on('SIGTERM', () => null.stock);
globalThis.timer = setInterval(() => {}, 1000);`;
/**
 * `fork` opens a channel between the processes, so `process.connected` is true in the server.
 */
const PARENT = `require('node:child_process').fork('server.js', {execArgv: ['${INSPECT}']});`;

/** Runs Node with a server that crashes when it is told to end. */
async function startServer(args: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'ending-node-'));
  const file = join(folder, 'server.js');
  writeFileSync(file, SERVER);
  writeFileSync(join(folder, 'parent.js'), PARENT);
  // `detached` gives the child its own process group. The negative id used for the clean-up then
  // also reaches servers that a watcher, test runner or parent has started.
  const child = spawn(process.execPath, args, {cwd: folder, detached: true});
  let said = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.on('data', data => (said += data));
  }
  onTestFinished(() => {
    if (child.exitCode === null && child.signalCode === null) {
      process.kill(-child.pid!, 'SIGKILL');
    }
    rmSync(folder, {recursive: true, force: true, maxRetries: 10});
  });
  // The address is only known from what Node prints, so the output is searched until it is there.
  const target = attach(await vi.waitUntil(() => /(ws:\S+)\s/.exec(said)?.[1]), Type.NODE);
  const evaluate = async (expression: string) =>
    (await target.runtimeAgent().invoke_evaluate({expression})).result?.value;
  // Waits until the server's code has run, as the inspector answers earlier. The id is that of the
  // inspected process, which needn't be the child started above.
  const pid = Number(await vi.waitUntil(() => evaluate('globalThis.timer && process.pid')));
  return {target, evaluate, pid, save: () => appendFileSync(file, '\n')};
}

async function endsWithSignal(pid: number): Promise<void> {
  // Sends SIGTERM. Signal 0 then only asks whether the process exists and throws `ESRCH` once it
  // has gone.
  process.kill(pid);
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
}

test.each([
  {args: [INSPECT, 'server.js'], letGo: false},
  {args: ['--watch', INSPECT, 'server.js'], letGo: false},
  {args: [INSPECT, '--test', 'server.js'], letGo: true},
  {args: ['parent.js'], letGo: true},
])('a crashed process stays until the next signal, unless its parent only waits: $args', async ({args, letGo}) => {
  const {target, evaluate, pid} = await startServer(args);
  const onEnd = vi.fn();
  announceEndOfProcess(target, onEnd);
  // The timer makes the exception an uncaught one; thrown in the evaluation itself, it would only
  // be reported as its result.
  await evaluate('void setTimeout(() => null.stock)');
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledExactlyOnceWith(letGo));
  if (!letGo) {
    expect(await evaluate('typeof timer')).toBe('object');
    await endsWithSignal(pid);
  }
});

test('a crashed process stays that no signal can have reached, although a file has changed', async () => {
  const {target, evaluate, save} = await startServer([INSPECT, 'server.js']);
  const onEnd = vi.fn();
  announceEndOfProcess(target, onEnd);
  save();
  // SIGWINCH alone doesn't count as listening for signals, so the changed file isn't even
  // considered and the process stays.
  await evaluate("process.removeAllListeners('SIGTERM').on('SIGWINCH', () => {}); void setTimeout(() => null.stock)");
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledExactlyOnceWith(false));
});

test('a process is let go that crashes because a watcher has told it to end', async () => {
  const {target, save} = await startServer(['--watch', INSPECT, 'server.js']);
  const onEnd = vi.fn();
  announceEndOfProcess(target, onEnd);
  // The watcher may not watch the file yet, and waits until no more changes follow.
  const saveAgain = () => {
    save();
    expect(onEnd).toHaveBeenCalledExactlyOnceWith(true);
  };
  // Saves again each second until the watcher's signal has made the server crash and `onEnd` has
  // been called.
  await vi.waitFor(saveAgain, {interval: 1000});
});

test.each(['clearInterval(timer)', 'setTimeout(() => process.exit())'])(
  'where no process is let go, one stays until the next signal after %s',
  async end => {
    const {target, evaluate, pid} = await startServer([INSPECT, 'server.js']);
    const warn = vi.spyOn(Console.instance(), 'warn').mockClear();
    // Without a callback the process stays even if it hasn't crashed, and the warning is the only
    // sign of it.
    announceEndOfProcess(target);
    await evaluate(end);
    await vi.waitFor(() => expect(warn).toHaveBeenCalledOnce());
    expect(process.kill(pid, 0)).toBe(true);
    await endsWithSignal(pid);
  },
);

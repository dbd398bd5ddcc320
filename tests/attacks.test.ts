/*
 * Starts the program on an address that requires pairing, connects one app and one inspector, and
 * then lets a child process load the server in the way a table row names. Meanwhile the app logs a
 * timestamp every 10 ms, and the inspector's side turns each into a delay. Afterwards the delays,
 * peak memory, open files and the child's own count must stay within limits.
 */
import {execFile} from 'node:child_process';
import {readdirSync, readFileSync} from 'node:fs';
import {join} from 'node:path';
import {promisify} from 'node:util';
import {describe, expect, onTestFinished, test, vi} from 'vitest';
import {connectApp, Inspector} from './helpers/peers.ts';
import {startProgram} from './helpers/program.mjs';

const run = promisify(execFile);

describe.skipIf(process.platform !== 'linux')('peers without the token leave the program and its apps alone', () => {
  // A loopback address for which pairing is required.
  const host = '127.0.0.2';

  async function start() {
    const program = await startProgram({NVRA_ROREZUVU_HOST: host});
    onTestFinished(() => void program.stop());
    // These readings come from /proc, which ties the suite to Linux. The fd folder has one entry
    // per open descriptor. VmHWM is the peak resident size in kB, so 350000 becomes 350.
    const folder = `/proc/${program.child.pid}`;
    return {
      program,
      openFiles: () => readdirSync(`${folder}/fd`).length,
      peakMegabytes: () => Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`${folder}/status`, 'utf8'))![1]) / 1000,
    };
  }

  test.each([
    ['files', 'a thousand files on each of twenty connections'],
    ['codes', 'twelve thousand QR codes'],
    ['states', 'as many states'],
    ['pieces', 'messages in pieces of one byte'],
    ['rubbish', 'long messages that are no hello'],
    ['hellos', 'two thousand hellos'],
    ['tokens', 'one token after another'],
  ])('%s: %s', async attack => {
    const {program, openFiles, peakMegabytes} = await start();
    const app = await connectApp(program, 'app', {token: '870592'});
    const inspector = await new Inspector(program).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    // Counted once both peers are connected, so their own sockets are part of the baseline.
    const before = openFiles();

    const delays: number[] = [];
    // The message carries its sending time, and both ends live in this process, so one clock
    // serves for both.
    inspector.socket.on('message', data => delays.push(Date.now() - JSON.parse(String(data)).params.args[0].value));
    let sent = 0;
    const steady = setInterval(() => {
      sent++;
      app.log(Date.now());
    }, 10);
    const {stdout} = await run(process.execPath, [
      join(import.meta.dirname, 'helpers/attacks.mjs'),
      attack,
      host,
      String(program.port),
    ]);
    clearInterval(steady);
    // No log may be lost, however late it arrives.
    await vi.waitFor(() => expect(delays).toHaveLength(sent));
    // Without a comparator the numbers would be sorted as text, with 100 before 20. For 301
    // delays, sent >> 1 picks index 150, the middle one.
    delays.sort((a, b) => a - b);
    // The median, because a busy machine also holds up the test itself. Without the server's limits, messages take over 600 ms.
    expect(delays[sent >> 1]).toBeLessThan(400);
    expect(peakMegabytes()).toBeLessThan(400);
    // Sockets may close a little after the child has ended, so this waits for the count to fall
    // back.
    await vi.waitFor(() => expect(openFiles()).toBeLessThanOrEqual(before));
    // So many hellos were accepted, or so many tokens tried.
    expect(Number(stdout)).toBeLessThan(30);
  });
});

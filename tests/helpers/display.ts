import {execFile, spawn} from 'node:child_process';
import {once} from 'node:events';
import {existsSync} from 'node:fs';
import type {Readable} from 'node:stream';
import {promisify} from 'node:util';

const run = promisify(execFile);

/** Whether windows can be opened where nobody sees them. */
export const hasDisplay = ['Xvfb', 'openbox', 'xdotool'].every(name => existsSync(`/usr/bin/${name}`));

/** A screen of its own for a test, with a window manager, a mouse and a keyboard. */
export async function startDisplay() {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1100x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const [number] = await once(server.stdio[3] as Readable, 'data');
  const name = `:${String(number).trim()}`;
  const env = {...process.env, DISPLAY: name};
  const manager = spawn('openbox', ['--sm-disable'], {env, stdio: 'ignore'});
  return {
    name,
    /** What a person does, in the words of `xdotool`. */
    async act(...args: (string | number)[]): Promise<string> {
      return (await run('xdotool', args.map(String), {env})).stdout.trim();
    },
    async stop(): Promise<void> {
      manager.kill();
      server.kill();
      await once(server, 'exit');
    },
  };
}

export type Display = Awaited<ReturnType<typeof startDisplay>>;

import {spawn} from 'node:child_process';
import {once} from 'node:events';

const POLL_MS = 500;

/**
 * Calls back once when the process that started this one has ended.
 * @param {() => void} callback
 */
export function onParentEnd(callback) {
  const {ppid} = process;
  const timer = setInterval(() => {
    if (process.ppid !== ppid) {
      clearInterval(timer);
      callback();
    }
  }, POLL_MS).unref();
}

/**
 * Runs a Node script in a process group of its own, passes signals on to the whole group, and returns the script's status.
 * If this process is killed, a script that has called `endGroupWithParent` ends the group.
 * @param {string[]} args
 */
export async function runGroup(args) {
  const child = spawn(process.execPath, args, {stdio: 'inherit', detached: true});
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, () => process.kill(-Number(child.pid), signal));
  }
  const [status] = await once(child, 'exit');
  return status ?? 1;
}

export const endGroupWithParent = () => onParentEnd(() => process.kill(0, 'SIGTERM'));

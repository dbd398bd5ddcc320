import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {mkdtempSync, rmSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {fileURLToPath} from 'node:url';

/**
 * Starts the built program as a user does, with a user's folder of its own and reachable on this machine only. It opens no
 * window unless a browser is named in WORKBENCH_BROWSER. Completes when apps can connect.
 * @param {Record<string, string>} [env]
 */
export async function startProgram(env = {}) {
  const home = mkdtempSync(join(tmpdir(), 'workbench-user-'));
  const child = spawn(process.execPath, [fileURLToPath(new URL('../../app/dist/main.js', import.meta.url))], {
    env: {
      ...process.env,
      XDG_CONFIG_HOME: home,
      APPDATA: home,
      ...(process.platform === 'darwin' && {HOME: home}),
      NVRA_ROREZUVU_HOST: '127.0.0.1',
      NVRA_ROREZUVU_PORT: '0',
      WORKBENCH_BROWSER: 'none',
      ...env,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = once(child, 'exit').then(([status]) => {
    // The browser's helpers may still write for a moment.
    rmSync(home, {recursive: true, force: true, maxRetries: 10});
    return status;
  });
  const said = await Promise.race([once(child.stdout, 'data'), ended]);
  const [, address = ''] = /http:\/\/([^/]+)/.exec(String(said)) ?? [];
  return {
    home,
    /** Where it listens; empty if it has ended at once. */
    address,
    port: Number(address.split(':')[1]),
    child,
    /** The status with which it ends. */
    ended,
    stop() {
      child.kill();
      return ended;
    },
  };
}

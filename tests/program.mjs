import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {mkdtempSync, rmSync} from 'node:fs';
import {createServer} from 'node:net';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {fileURLToPath} from 'node:url';

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const {port} = /** @type {import('node:net').AddressInfo} */ (server.address());
  server.close();
  await once(server, 'close');
  return port;
}

/**
 * Starts the built program as a user does, with a user's folder of its own and reachable on this machine only. It opens no
 * window unless a browser is named in WORKBENCH_BROWSER. Completes when apps can connect.
 * @param {Record<string, string>} [env]
 */
export async function startProgram(env = {}) {
  const home = mkdtempSync(join(tmpdir(), 'workbench-user-'));
  const port = await freePort();
  const child = spawn(process.execPath, [fileURLToPath(new URL('../app/dist/main.js', import.meta.url))], {
    env: {
      ...process.env,
      XDG_CONFIG_HOME: home,
      APPDATA: home,
      ...(process.platform === 'darwin' && {HOME: home}),
      NVRA_ROREZUVU_HOST: '127.0.0.1',
      NVRA_ROREZUVU_PORT: String(port),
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
  await Promise.race([once(child.stdout, 'data'), ended]);
  return {
    home,
    port,
    address: `${env['NVRA_ROREZUVU_HOST'] ?? '127.0.0.1'}:${port}`,
    child,
    /** The status with which it ends. */
    ended,
    stop() {
      child.kill();
      return ended;
    },
  };
}

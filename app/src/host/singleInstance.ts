import {createHash} from 'node:crypto';
import {mkdirSync, rmSync} from 'node:fs';
import {connect, createServer} from 'node:net';
import {isAbsolute, join} from 'node:path';

/**
 * Tries to lock the folder and resolves to whether that worked. The owner of the lock is told of every later try. The
 * lock ends with the process, also after a crash.
 */
export async function lockFolder(folder: string, onSecondInstance: () => void): Promise<boolean> {
  const address = lockAddress(folder);
  for (;;) {
    if (await listen(address, onSecondInstance)) {
      return true;
    }
    if (await knock(address)) {
      return false;
    }
    if (isAbsolute(address) && process.platform !== 'win32') {
      // A killed process leaves its socket file behind.
      rmSync(address, {force: true});
    }
  }
}

function lockAddress(folder: string): string {
  const name = `tavrin-workbench-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  switch (process.platform) {
    case 'win32':
      return `\\\\.\\pipe\\${name}`;
    case 'linux':
      return `\0${name}`;
    default:
      mkdirSync(folder, {recursive: true});
      return join(folder, 'lock');
  }
}

function listen(address: string, onSecondInstance: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer(socket => {
      socket.on('error', () => {});
      socket.end();
      onSecondInstance();
    });
    server.unref();
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') {
        resolve(false);
      } else {
        reject(error);
      }
    });
    server.listen(address, () => resolve(true));
  });
}

/** Whether a process listens on the address. */
function knock(address: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(address, () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

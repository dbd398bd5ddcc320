import {createHash} from 'node:crypto';
import {mkdirSync, rmSync} from 'node:fs';
import {connect, createServer, type Server} from 'node:net';
import {isAbsolute, join} from 'node:path';

/** What the owner of a lock tells another process if it stays. */
const STAYS = 'stays';

/**
 * Tries to lock the folder. Resolves to a function that unlocks it again, or to null if that didn't work. The owner of
 * the lock is told of every later try, and answers whether it stays. If it doesn't, the other process waits for its end
 * and then gets the lock. The lock ends with the process, also after a crash.
 */
export async function lockFolder(
  folder: string,
  onSecondInstance: () => Promise<boolean>,
): Promise<(() => void) | null> {
  const address = lockAddress(folder);
  for (;;) {
    const lock = await listen(address, onSecondInstance);
    if (lock) {
      return () => void lock.close();
    }
    const owner = await knock(address);
    if (owner === 'stays') {
      return null;
    }
    if (owner === 'gone' && isAbsolute(address) && process.platform !== 'win32') {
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

function listen(address: string, onSecondInstance: () => Promise<boolean>): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer(async socket => {
      socket.on('error', () => {}).unref();
      if (await onSecondInstance()) {
        socket.end(STAYS);
      } // Otherwise it stays open until this process has ended.
    });
    server.unref();
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') {
        resolve(null);
      } else {
        reject(error);
      }
    });
    server.listen(address, () => resolve(server));
  });
}

/** Asks the owner of the lock whether it stays. If it doesn't, this resolves when it has ended. */
function knock(address: string): Promise<'stays' | 'ended' | 'gone'> {
  return new Promise(resolve => {
    let answer = '';
    const socket = connect(address).setEncoding('utf8');
    socket.on('data', text => {
      answer += text;
    });
    socket.on('end', () => socket.destroy());
    socket.on('error', (error: NodeJS.ErrnoException) => resolve(error.syscall === 'connect' ? 'gone' : 'ended'));
    socket.on('close', () => resolve(answer === STAYS ? 'stays' : 'ended'));
  });
}

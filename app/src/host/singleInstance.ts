import {createHash} from 'node:crypto';
import {mkdirSync, rmSync} from 'node:fs';
import {connect, createServer, type Server} from 'node:net';
import {isAbsolute, join} from 'node:path';

/** How the owner of a lock begins its answer to another process if it stays. */
const STAYS = 'stays';

/**
 * Tries to lock the folder. Resolves to a function that unlocks it again, or to what the owner of the lock has to say. The
 * owner is told of every later try, and answers with a text if it stays. If it doesn't, the other process waits for its
 * end and then gets the lock. The lock ends with the process, also after a crash.
 */
export async function lockFolder(
  folder: string,
  onSecondInstance: () => Promise<string | null>,
): Promise<(() => void) | string> {
  const address = lockAddress(folder);
  for (;;) {
    const lock = await listen(address, onSecondInstance);
    if (lock) {
      return () => void lock.close();
    }
    const answer = await knock(address);
    if (answer?.startsWith(STAYS)) {
      return answer.slice(STAYS.length);
    }
    if (answer === null && isAbsolute(address) && process.platform !== 'win32') {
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

function listen(address: string, onSecondInstance: () => Promise<string | null>): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer(async socket => {
      socket.on('error', () => {}).unref();
      const text = await onSecondInstance();
      if (text !== null) {
        socket.end(STAYS + text);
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

/**
 * Resolves to the answer of the lock's owner. If it doesn't stay, this resolves to an empty text when it has ended; if
 * there is none, to null.
 */
function knock(address: string): Promise<string | null> {
  return new Promise(resolve => {
    let answer = '';
    const socket = connect(address).setEncoding('utf8');
    socket.on('data', text => {
      answer += text;
    });
    socket.on('end', () => socket.destroy());
    socket.on('error', (error: NodeJS.ErrnoException) => resolve(error.syscall === 'connect' ? null : ''));
    socket.on('close', () => resolve(answer));
  });
}

import type {Server} from 'node:http';
import type {Socket} from 'node:net';

const END_OF_REQUEST = '\r\n\r\n';
/** Clients rarely send a request ahead of an answer, and never so many. */
const MAX_REQUESTS = 32;

/**
 * Ends connections that send very many requests at once. The HTTP parser would create several objects for each of them
 * before anybody could refuse them, and everybody else would have to wait.
 */
export function refuseFloods(http: Server): void {
  http.on('connection', socket => socket.prependListener('data', checkRequests));
  http.prependListener('upgrade', (_request, socket) => socket.off('data', checkRequests));
}

function checkRequests(this: Socket, chunk: Buffer): void {
  let end = -1;
  for (let count = 0; count <= MAX_REQUESTS; count++) {
    end = chunk.indexOf(END_OF_REQUEST, end + 1);
    if (end < 0) {
      return;
    }
  }
  this.destroy();
  // The parser still gets this chunk, and now stops at its first byte.
  chunk.fill(0);
}

import type {IncomingMessage, RequestListener, ServerResponse} from 'node:http';
import type {Socket} from 'node:net';

/** Far more requests than any client sends ahead of their answers. */
const MAX_WAITING = 32;

/**
 * Makes a listener that answers the requests of a connection one after another, each when the client has taken the
 * answer before it. So a client that asks without reading occupies a single answer. An answer that fails closes the
 * connection.
 */
export function answerInTurn(
  answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
): RequestListener {
  /** Requests behind the one that is being answered. Without an entry, none is. */
  const queues = new WeakMap<Socket, [IncomingMessage, ServerResponse][]>();

  const begin = (request: IncomingMessage, response: ServerResponse) => {
    response.once('close', () => {
      const {socket} = request;
      const next = socket.destroyed ? undefined : queues.get(socket)?.shift();
      if (next) {
        begin(...next);
      } else {
        queues.delete(socket);
      }
    });
    answer(request, response).catch(() => response.destroy());
  };

  return (request, response) => {
    const {socket} = request;
    const queue = queues.get(socket);
    if (!queue) {
      queues.set(socket, []);
      begin(request, response);
    } else if (queue.length < MAX_WAITING) {
      queue.push([request, response]);
    } else {
      socket.destroy();
    }
  };
}

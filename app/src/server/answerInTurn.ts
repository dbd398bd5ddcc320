import type {IncomingMessage, RequestListener, ServerResponse} from 'node:http';
import type {Socket} from 'node:net';

/** Far more requests than any client sends ahead of their answers. */
const MAX_WAITING = 32;
/** Far more answers than browsers read at the same time. */
const MAX_UNREAD = 100;

type Exchange = [request: IncomingMessage, response: ServerResponse];

/**
 * Makes a listener that keeps clients from piling up answers which they don't read. A connection gets its next answer
 * when it has taken the one before, and when very many connections leave theirs unread, the oldest ones are closed. At
 * most one answer begins in each turn of the event loop, so that apps are heard in between. An answer that fails closes
 * its connection.
 */
export function answerInTurn(
  answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
): RequestListener {
  /** Requests behind the one whose answer is due. Without an entry, none is. */
  const queues = new WeakMap<Socket, Exchange[]>();
  const due: Exchange[] = [];
  const unread = new Set<ServerResponse>();

  const schedule = (exchange: Exchange) => {
    const [{socket}, response] = exchange;
    response.once('close', () => {
      unread.delete(response);
      const next = socket.destroyed ? undefined : queues.get(socket)?.shift();
      if (next) {
        schedule(next);
      } else {
        queues.delete(socket);
      }
    });
    if (due.push(exchange) === 1) {
      setImmediate(beginNext);
    }
  };

  const beginNext = () => {
    const [request, response] = due.shift()!;
    if (due.length > 0) {
      setImmediate(beginNext);
    }
    if (response.destroyed) {
      return;
    }
    if (unread.size === MAX_UNREAD) {
      const [oldest] = unread;
      oldest.destroy();
    }
    unread.add(response);
    answer(request, response).catch(() => response.destroy());
  };

  return (request, response) => {
    const {socket} = request;
    const queue = queues.get(socket);
    if (!queue) {
      queues.set(socket, []);
      schedule([request, response]);
    } else if (queue.length < MAX_WAITING) {
      queue.push([request, response]);
    } else {
      socket.destroy();
    }
  };
}

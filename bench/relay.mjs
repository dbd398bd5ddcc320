// A minimal relay, to compare the server with: it forwards messages of one WebSocket unread to the others.
// It also stores the messages of the path /keep and sends all of them to clients that ask.
import {WebSocketServer} from 'ws';

/** @type {string[]} */
const kept = [];
const server = new WebSocketServer({host: '127.0.0.1', port: 0});
server.on('connection', (socket, {url}) => {
  socket.on('message', (data, isBinary) => {
    if (url === '/keep') {
      kept.push(String(data));
    } else if (url !== '/reporter') {
      for (const text of kept) {
        socket.send(text);
      }
    } else {
      for (const other of server.clients) {
        if (other !== socket) {
          other.send(data, {binary: isBinary});
        }
      }
    }
  });
});
server.on('listening', () => process.send?.(/** @type {import('node:net').AddressInfo} */ (server.address()).port));
process.on('disconnect', () => process.exit());

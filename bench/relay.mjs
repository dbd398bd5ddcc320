// A bare relay: what comes in on one WebSocket goes out unread on the others. It is what the server is measured against.
import {WebSocketServer} from 'ws';

const server = new WebSocketServer({host: '127.0.0.1', port: 0});
server.on('connection', socket => {
  socket.on('message', (data, isBinary) => {
    for (const other of server.clients) {
      if (other !== socket) {
        other.send(data, {binary: isBinary});
      }
    }
  });
});
server.on('listening', () => process.send?.(/** @type {import('node:net').AddressInfo} */ (server.address()).port));

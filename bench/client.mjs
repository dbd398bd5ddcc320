// A minimal inspector that only counts messages and reports when it has received enough.
import {WebSocket} from 'ws';

const [url, mode] = process.argv.slice(2);
const socket = new WebSocket(url, {skipUTF8Validation: true, perMessageDeflate: false});
const finished = Buffer.from('{"method":"Network.loadingFinished","params":{"requestId":"');
let wanted = 0;
socket.on('message', data => {
  const bytes = /** @type {Buffer} */ (data);
  // Comparing the first bytes avoids parsing each message. A match is not counted itself, but asks
  // for the body, whose answer is.
  if (mode === 'bodies' && bytes.subarray(0, finished.length).equals(finished)) {
    const requestId = bytes.toString('latin1', finished.length, bytes.indexOf('"', finished.length));
    socket.send(`{"id":1,"method":"Network.getResponseBody","params":{"requestId":"${requestId}"}}`);
  } else if (--wanted === 0) {
    process.send?.('done');
  }
});
process.on('message', message => {
  // The count must be set before `ready` is sent. With 3, the third counted message reports
  // `done`; later ones take the count below zero and report nothing.
  if (typeof message === 'number') {
    wanted = message;
    process.send?.('ready');
  } else {
    socket.send(String(message));
  }
});
socket.on('open', () => process.send?.('open'));
process.on('disconnect', () => process.exit());

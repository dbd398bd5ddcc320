import type {BodyMessage, BodyRequest} from '#core/sdk/network/loadLongBody.ts';

/** The page takes in so much, in characters, without being held up. */
const PIECE = 500_000;

const reply = (message: BodyMessage): void => self.postMessage(message);

/** Fetches one body over a connection of its own and hands it on in pieces. */
self.onmessage = ({data: {address, requestId}}: MessageEvent<BodyRequest>) => {
  const socket = new WebSocket(address);
  socket.onopen = () => socket.send(JSON.stringify({id: 1, method: 'Network.getResponseBody', params: {requestId}}));
  socket.onclose = () => reply({isFound: false});
  socket.onmessage = event => {
    const {id, result} = JSON.parse(event.data);
    if (id !== 1) {
      return;
    }
    socket.onclose = null;
    socket.close();
    if (typeof result?.body !== 'string') {
      reply({isFound: false});
      return;
    }
    for (let from = 0; from < result.body.length; from += PIECE) {
      reply({piece: result.body.slice(from, from + PIECE)});
    }
    reply({isFound: true, isBase64: Boolean(result.base64Encoded), isCut: Boolean(result.truncated)});
  };
};

self.postMessage('workerReady');

import {crc32, deflateSync} from 'node:zlib';
import {WebSocketServer} from 'ws';

/** Noise, because an image of one colour doesn't count as content. */
export function noisePNG(/** @type {number} */ width, /** @type {number} */ height) {
  const chunk = (/** @type {string} */ type, /** @type {Buffer} */ data) => {
    const bytes = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)]);
    bytes.writeUInt32BE(data.length);
    bytes.writeUInt32BE(crc32(bytes.subarray(4, -4)), bytes.length - 4);
    return bytes;
  };
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 0, 0, 0, 0]);
  header.writeUInt32BE(width);
  header.writeUInt32BE(height, 4);
  const rows = Buffer.alloc((width + 1) * height).map((_, i) => (i % (width + 1) ? Math.random() * 256 : 0));
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** @type {(...args: Parameters<import('node:http').RequestListener>) => boolean} */
export function handle(request, response) {
  if (request.url === '/moved') {
    response.writeHead(302, {location: '/data.json'}).end();
  } else if (request.url === '/hero.png') {
    response.writeHead(200, {'content-type': 'image/png'}).end(noisePNG(200, 120));
  }
  return response.writableEnded;
}

const echo = new WebSocketServer({noServer: true});

/** @type {(request: import('node:http').IncomingMessage, socket: import('node:stream').Duplex, head: Buffer) => void} */
export function upgrade(request, socket, head) {
  echo.handleUpgrade(request, socket, head, peer => peer.on('message', data => peer.send(data)));
}

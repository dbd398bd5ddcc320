// What a hostile peer does to a server, in a process of its own, so that the test's own clock isn't disturbed:
// `node attacks.mjs NAME HOST PORT`.
import {randomBytes} from 'node:crypto';
import {once} from 'node:events';
import {connect} from 'node:net';
import {setTimeout as sleep} from 'node:timers/promises';
import {WebSocket} from 'ws';

const [, , name, host, port] = process.argv;
const DURATION_MS = 2000;
const end = Date.now() + DURATION_MS;

function open() {
  return connect({host, port: Number(port)}).on('error', () => {});
}

/**
 * Asks for the same thing again and again and reads none of the answers.
 * @param {string} path
 * @param {number} connections
 * @param {number} requests
 */
async function askWithoutReading(path, connections, requests) {
  const sockets = Array.from({length: connections}, open);
  for (const socket of sockets) {
    socket.pause();
    socket.write(`GET ${path} HTTP/1.1\r\nHost: x\r\n\r\n`.repeat(requests));
  }
  await sleep(DURATION_MS);
  for (const socket of sockets) {
    socket.destroy();
  }
}

/**
 * A masked WebSocket frame; the mask of zeros leaves the text as it is.
 * @param {number} opcode
 * @param {boolean} isLast
 * @param {string} text
 */
function frame(opcode, isLast, text) {
  const length = Buffer.byteLength(text);
  const head = Buffer.alloc(length < 126 ? 6 : 14);
  head[0] = opcode | (isLast ? 0x80 : 0);
  head[1] = 0x80 | (length < 126 ? length : 127);
  if (length >= 126) {
    head.writeBigUInt64BE(BigInt(length), 2);
  }
  return Buffer.concat([head, Buffer.from(text)]);
}

async function openReporter() {
  const socket = open();
  socket.write(
    `GET /reporter HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\nSec-WebSocket-Key: ${randomBytes(16).toString('base64')}\r\n\r\n`,
  );
  await Promise.race([once(socket, 'data'), once(socket, 'close')]);
  return socket;
}

/**
 * @param {import('node:net').Socket} socket
 * @param {Buffer} chunk
 * @param {number} count
 */
async function sendUntilClosed(socket, chunk, count) {
  for (let i = 0; i < count && !socket.destroyed && Date.now() < end; i++) {
    if (!socket.write(chunk)) {
      await Promise.race([once(socket, 'drain'), once(socket, 'close'), sleep(end - Date.now())]);
    }
  }
}

/** @type {Record<string, () => Promise<void>>} */
const attacks = {
  files: () => askWithoutReading('/rorezuvu/core/i18n/locales/zh.json', 20, 1000),
  codes: () => askWithoutReading('/pairing.svg', 12, 1000),
  states: () => askWithoutReading('/state', 20, 1000),

  async pieces() {
    const piece = Buffer.alloc(7 * 10_000, frame(0, false, 'x'));
    await Promise.all(
      Array.from({length: 10}, async () => {
        const socket = await openReporter();
        socket.write(frame(1, false, '"'));
        await sendUntilClosed(socket, piece, 50);
        await sleep(Math.max(0, end - Date.now()));
        socket.destroy();
      }),
    );
  },

  async rubbish() {
    const message = frame(1, true, `[${'{},'.repeat(340_000)}0]`);
    await Promise.all(
      Array.from({length: 10}, async () => {
        while (Date.now() < end) {
          const socket = await openReporter();
          await sendUntilClosed(socket, message, 20);
          socket.destroy();
        }
      }),
    );
  },

  /** Prints how many hellos were accepted. */
  async hellos() {
    const socket = new WebSocket(`ws://${host}:${port}/reporter`).on('error', () => {});
    let accepted = 0;
    socket.on('message', () => accepted++);
    await once(socket, 'open');
    for (let i = 0; i < 2000; i++) {
      const runtimeId = `flood${i}`;
      const payload = {runtimeId, appName: 'Flood', token: '870592', deviceName: 'x'.repeat(50)};
      socket.send(JSON.stringify({protocolVersion: 1, type: 'runtime.hello', runtimeId, payload}));
    }
    await sleep(DURATION_MS);
    socket.terminate();
    console.log(accepted);
  },

  /** Prints how many tokens it could try. */
  async tokens() {
    let tried = 0;
    let next = 0;
    await Promise.all(
      Array.from({length: 20}, async () => {
        while (Date.now() < end) {
          const socket = new WebSocket(`ws://${host}:${port}/reporter`).on('error', () => {});
          const closed = new Promise(resolve => socket.on('close', (_, reason) => resolve(String(reason))));
          socket.on('open', () => {
            const token = String(next++).padStart(6, '0');
            const payload = {runtimeId: 'guess', appName: 'Guess', token};
            socket.send(JSON.stringify({protocolVersion: 1, type: 'runtime.hello', runtimeId: 'guess', payload}));
          });
          const reason = await Promise.race([closed, sleep(end - Date.now())]);
          tried += reason === 'Invalid pairing token' ? 1 : 0;
          socket.terminate();
        }
      }),
    );
    console.log(tried);
  },
};

await attacks[name]();
process.exit();

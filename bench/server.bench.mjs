import {fork} from 'node:child_process';
import {once} from 'node:events';
import * as ws from 'ws';

const ROUNDS = 7;

/** @param {string} file @param {string[]} args */
const start = (file, ...args) => fork(new URL(file, import.meta.url), args);

let sequence = 0;
/** @param {string} type @param {object} payload */
const message = (type, payload) =>
  JSON.stringify({
    protocolVersion: 1,
    id: `bench-${sequence}`,
    type,
    timestamp: 1_700_000_000_000 + sequence,
    runtimeId: 'bench',
    sequence: sequence++,
    payload,
  });

const hello = message('runtime.hello', {runtimeId: 'bench', appName: 'bench'});

/** Console entries of 500 bytes, as apps write them: a text, a number and a small object. */
function consoleEntry() {
  const entry = (/** @type {string} */ fill) =>
    message('console.entry', {
      level: 'log',
      arguments: [
        'cart updated',
        sequence,
        {items: 3, total: 268.5, currency: 'CNY', coupon: null, lines: [{id: 1, name: 'Lamp'}], note: fill},
      ],
    });
  const length = Buffer.byteLength(entry(''));
  sequence--;
  return entry('x'.repeat(500 - length));
}

/** A JSON response of 100 kB, then the end of its request, on which the inspector reads it. */
function body() {
  const items = [];
  for (let i = 0; i < 990; i++) {
    items.push({
      id: i,
      name: `Product ${i}`,
      price: (i * 7919) % 500,
      tags: ['new', 'sale'],
      stock: {north: i % 7, south: i % 5},
    });
  }
  const requestId = `r${sequence}`;
  return [
    message('http.response.body', {requestId, body: JSON.stringify({items}).slice(0, 89_000), truncated: false}),
    message('http.request.completed', {requestId, duration: 20, size: 100_000}),
  ];
}

/** The texts as the masked frames that a client sends, in one piece. @param {string[]} texts */
function frames(texts) {
  const {Sender} = /** @type {any} */ (ws);
  return Buffer.concat(
    texts.flatMap(text => Sender.frame(Buffer.from(text), {fin: true, opcode: 1, mask: true, readOnly: false})),
  );
}

/** A server with one reporter and one inspector that follows it. @param {'server' | 'relay'} kind @param {string} mode */
async function road(kind, mode) {
  const server = start(`./${kind}.mjs`);
  const [port] = await once(server, 'message');
  const client = start('./client.mjs', `ws://127.0.0.1:${port}/cdp/bench`, kind === 'server' ? mode : '');
  await once(client, 'message');
  const reporter = new ws.WebSocket(`ws://127.0.0.1:${port}/reporter`);
  await once(reporter, 'open');
  if (kind === 'server') {
    reporter.send(hello);
    await once(reporter, 'message');
    client.send('{"id":1,"method":"Runtime.enable"}');
    client.send('{"id":2,"method":"Network.enable"}');
    await new Promise(resolve => setTimeout(resolve, 200));
  }
  const connection = /** @type {any} */ (reporter)._socket;
  return {
    /** How long the inspector waits for so many messages. @param {Buffer} data @param {number} count */
    async send(data, count) {
      client.send(count);
      await once(client, 'message');
      const begin = process.hrtime.bigint();
      connection.write(data);
      await once(client, 'message');
      return Number(process.hrtime.bigint() - begin);
    },
    end() {
      reporter.terminate();
      client.kill();
      server.kill();
    },
  };
}

/**
 * The server's rate as a ratio to the relay's. Both take turns, and the best round of each counts: what else the machine
 * does can only slow them.
 * @param {string} mode @param {string[]} texts @param {number} serverCount messages that reach the inspector
 */
async function compare(mode, texts, serverCount) {
  const data = frames(texts);
  const server = await road('server', mode);
  const relay = await road('relay', mode);
  let [serverTime, relayTime] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < ROUNDS; round++) {
    serverTime = Math.min(serverTime, await server.send(data, serverCount));
    relayTime = Math.min(relayTime, await relay.send(data, texts.length));
  }
  server.end();
  relay.end();
  const rate = (/** @type {number} */ time) => `${Math.round((serverCount / time) * 1e9).toLocaleString('en')}/s`;
  return {ratio: relayTime / serverTime, detail: `${rate(serverTime)}, a bare relay ${rate(relayTime)}`};
}

export default async () => [
  {
    name: 'console entries of 500 bytes from app to inspector',
    atLeast: 0.4,
    ...(await compare('console', Array.from({length: 40_000}, consoleEntry), 40_000)),
  },
  {
    name: 'response bodies of 100 kB from app to inspector',
    atLeast: 0.7,
    ...(await compare('bodies', Array.from({length: 500}, body).flat(), 500)),
  },
];

import {fork} from 'node:child_process';
import {once} from 'node:events';
import * as ws from 'ws';

const ROUNDS = 40;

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

const sentence = 'Warm, light and easy to care for; made for long days outside and for the way home. ';
const products = Array.from({length: 250}, (_, id) => ({
  id,
  name: `Product ${id}`,
  price: (id * 7919) % 500,
  tags: ['new', 'sale'],
  stock: {north: id % 7, south: id % 5},
  description: sentence.repeat(3),
}));
/** What apps receive: a list of records, a page and an image, each of some 100 kB. */
const responses = [
  JSON.stringify(products),
  products.map(({id}) => `<section class="product" id="p${id}"><p>${sentence.repeat(4)}</p></section>\n`).join(''),
  Buffer.from(Uint8Array.from({length: 72_000}, (_, i) => (i * i) >> 7)).toString('base64'),
];

/** A response body, then the end of its request, on which the inspector reads it. */
function body() {
  const requestId = `r${sequence}`;
  return [
    message('http.response.body', {requestId, body: responses[((sequence / 2) % 3) | 0], truncated: false}),
    message('http.request.completed', {requestId, duration: 20, size: 100_000}),
  ];
}

/** All texts as masked WebSocket frames in one buffer. @param {string[]} texts */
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
  /** The time until the inspector has received `count` messages. @param {number} count @param {() => void} cause */
  async function time(count, cause) {
    client.send(count);
    await once(client, 'message');
    const begin = process.hrtime.bigint();
    cause();
    await once(client, 'message');
    return Number(process.hrtime.bigint() - begin);
  }
  return {
    port,
    /** Sends the reporter's frames. @param {Buffer} data @param {number} count */
    send: (data, count) => time(count, () => connection.write(data)),
    /** Sends the inspector's command. @param {string} command @param {number} count */
    ask: (command, count) => time(count, () => client.send(command)),
    end() {
      reporter.terminate();
      client.kill();
      server.kill();
    },
  };
}

/**
 * The best time of either side. They take turns, and the best round of each counts: what else the machine does can only
 * slow them.
 * @param {() => Promise<number>} server @param {() => Promise<number>} bare
 */
async function compare(server, bare) {
  let [serverTime, bareTime] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < ROUNDS; round++) {
    serverTime = Math.min(serverTime, await server());
    bareTime = Math.min(bareTime, await bare());
  }
  return [serverTime, bareTime];
}

/**
 * The rate of messages from app to inspector as a ratio to that of a bare relay.
 * @param {string} mode @param {string[]} texts @param {number} count how many of them the inspector waits for
 */
async function compareRates(mode, texts, count) {
  const data = frames(texts);
  const [server, relay] = [await road('server', mode), await road('relay', mode)];
  const [serverTime, relayTime] = await compare(
    () => server.send(data, count),
    () => relay.send(data, texts.length),
  );
  server.end();
  relay.end();
  const rate = (/** @type {number} */ time) => `${Math.round((count / time) * 1e9).toLocaleString('en')}/s`;
  return {ratio: relayTime / serverTime, detail: `${rate(serverTime)}, a bare relay ${rate(relayTime)}`};
}

/** The time of a replay as a ratio to the plain sending of the same messages. */
async function compareReplay() {
  const [server, relay] = [await road('server', ''), await road('relay', '')];
  await server.send(frames(Array.from({length: 5000}, consoleEntry)), 5000);
  const enable = '{"id":1,"method":"Runtime.enable"}';
  const count = 5002; // With the reply and the execution context.

  const inspector = new ws.WebSocket(`ws://127.0.0.1:${server.port}/cdp/bench`);
  const keeper = new ws.WebSocket(`ws://127.0.0.1:${relay.port}/keep`);
  await Promise.all([once(inspector, 'open'), once(keeper, 'open')]);
  inspector.send(enable);
  await new Promise(resolve => {
    let received = 0;
    inspector.on('message', data => {
      keeper.send(String(data));
      if (++received === count) {
        resolve(undefined);
      }
    });
  });
  keeper.close();
  await once(keeper, 'close');

  const [replay, plain] = await compare(
    () => server.ask(enable, count),
    () => relay.ask('again', count),
  );
  inspector.terminate();
  server.end();
  relay.end();
  const milliseconds = (/** @type {number} */ time) => `${(time / 1e6).toFixed(1)} ms`;
  return {ratio: replay / plain, detail: `${milliseconds(replay)}, plain sending ${milliseconds(plain)}`};
}

export default async () => [
  {
    name: 'console entries of 500 bytes from app to inspector',
    atLeast: 0.4,
    ...(await compareRates('console', Array.from({length: 10_000}, consoleEntry), 10_000)),
  },
  {
    name: 'response bodies of 100 kB from app to inspector',
    atLeast: 0.95,
    ...(await compareRates('bodies', Array.from({length: 200}, body).flat(), 200)),
  },
  {name: 'replay of 5,000 messages', atMost: 3, ...(await compareReplay())},
];

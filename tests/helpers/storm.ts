import {connect} from 'node:net';
import {WebSocket} from 'ws';

/** Reproducible random choices. */
function random(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  return {below, pick: <T>(list: readonly T[]): T => list[below(list.length)]};
}

const types = `runtime.heartbeat console.entry console.entry http.request.started http.response.received
  http.response.body http.request.completed http.request.failed websocket.created websocket.opened websocket.frameSent
  websocket.frameReceived websocket.closed constructor`.split(/\s+/);
const keys = `runtimeId appName token reporter packageName version level arguments requestId socketId url method headers
  body status size error message data timestamp __proto__ constructor toString valueOf toJSON length 0 then`.split(
  /\s+/,
);
const methods =
  `Runtime.enable Network.enable Runtime.disable Network.disable Runtime.getProperties Runtime.releaseObject
  Network.getResponseBody Runtime.evaluate Page.getResourceTree hasOwnProperty`.split(/\s+/);

/** Values that throw when they are made into a text or an address. */
const NOT_TEXTS = ['{"toString":0}', '[{"toString":0}]', '"\\ud83d"'];
/** A payload that suits every type of message. */
const SOUND = {
  requestId: 'r',
  socketId: 's',
  level: 'log',
  arguments: ['%s', {a: 1}],
  url: 'https://a.test/',
  method: 'GET',
  headers: {a: '1'},
  body: '{}',
  status: 200,
  statusText: 'OK',
  mimeType: 'application/json',
  size: 2,
  error: {message: 'no'},
  data: 'ping',
};

/**
 * Connections that do to a server whatever comes to their mind: half-sensible messages with fields of every kind, broken
 * JSON, binary frames, endless nesting, sudden ends, inspectors that ask nonsense or stop reading. The apps are
 * called "storm0", "storm1" and so on.
 */
export async function storm(port: number, milliseconds: number, seed = 1, apps = 10): Promise<void> {
  const {below, pick} = random(seed);

  /** JSON text, since not every value here can be made from an object. */
  const value = (depth = 0): string => {
    const list = () => Array.from({length: below(8)}, () => value(depth + 1));
    switch (below(depth > 4 ? 6 : 9)) {
      case 0:
        return pick(['null', 'true', 'false', '0', '-0', '1e999', '-1.5e-9', '""', ...NOT_TEXTS]);
      case 1:
        return JSON.stringify('\ud83d é"\\\u0000'.repeat(below(4) && below(20)));
      case 2:
        return below(50) ? `"r${below(20)}"` : JSON.stringify('long '.repeat(below(200_000)));
      case 3:
        return String(below(1e9));
      case 4:
        return below(300) ? '[]' : '['.repeat(100_000) + ']'.repeat(100_000);
      case 5:
        return `"${pick(keys)}"`;
      case 6:
        return `[${list()}]`;
      default:
        return `{${list().map(item => `"${pick(keys)}":${item}`)}}`;
    }
  };
  const payload = () => `{${Array.from({length: below(9)}, () => `"${pick(keys)}":${value(1)}`)}}`;
  /** The record as JSON, with now and then another value in the place of one of its own. */
  const spoil = (record: object): string =>
    `{${Object.entries(record).map(([key, sound]) => {
      const kept = sound.constructor === Object ? spoil(sound) : JSON.stringify(sound);
      return `"${key}":${below(8) ? kept : below(2) ? pick(NOT_TEXTS) : value(3)}`;
    })}}`;
  const hello = () => {
    const id = below(20) ? `"storm${below(apps)}"` : value(5);
    const about = spoil({appName: 'App', platform: 'ios', reporter: {packageName: 'plugin', version: '0.1.4'}});
    return `{"protocolVersion":1,"type":"runtime.hello","runtimeId":${id},"payload":{"runtimeId":${id},${about.slice(1)}}`;
  };
  const message = () => {
    const fields = below(9) ? (below(2) ? payload() : spoil({...SOUND, requestId: `r${below(20)}`})) : value();
    // What ends the connection is rare, or little else would get through.
    const type = below(2000) ? pick(types) : 'runtime.hello';
    const text = `{"type":"${type}","timestamp":${below(9) ? below(1e9) : value()},"payload":${fields}}`;
    return below(2000) ? text : text.slice(0, below(text.length));
  };
  const command = () =>
    below(500)
      ? `{"id":${below(20) ? below(1e6) : value()},"method":"${pick(methods)}","params":{"requestId":"r${below(20)}","objectId":"nvra:storm${below(apps)}:${below(1e5)}"}}`
      : value();

  const end = Date.now() + milliseconds;
  const actor = async (kind: 'reporter' | 'inspector') => {
    while (Date.now() < end) {
      const path = kind === 'reporter' ? 'reporter' : `cdp/storm${below(apps)}`;
      const socket = new WebSocket(`ws://127.0.0.1:${port}/${path}`, {skipUTF8Validation: true});
      const closed = new Promise(resolve => socket.on('close', resolve));
      socket.on('error', () => {});
      await new Promise(resolve => socket.on('open', resolve).on('close', resolve));
      if (kind === 'reporter' && below(20)) {
        socket.send(hello());
      }
      for (let turns = below(100); turns > 0 && socket.readyState === WebSocket.OPEN && Date.now() < end; turns--) {
        for (let i = below(kind === 'reporter' ? 200 : 5); i > 0; i--) {
          const text = kind === 'reporter' ? message() : command();
          socket.send(below(1000) ? text : Buffer.from(text, pick(['utf8', 'latin1'])), {binary: below(50) === 0});
        }
        if (kind === 'inspector' && !below(50)) {
          socket.pause();
        }
        await new Promise(resolve => setTimeout(resolve, below(20)));
      }
      if (below(2)) {
        socket.close();
      }
      socket.terminate();
      await closed;
    }
  };
  const vandal = async () => {
    while (Date.now() < end) {
      const socket = connect(port, '127.0.0.1').on('error', () => {});
      socket.write(
        pick([
          'GET /reporter HTTP/1.1\r\n',
          'GET /cdp/x HTTP/1.1\r\nUpgrade: websocket\r\nConnection: upgrade\r\n\r\n',
          '\0',
        ]),
      );
      await new Promise(resolve => setTimeout(resolve, 20));
      socket.resetAndDestroy();
    }
  };
  await Promise.all([
    ...Array.from({length: 6}, () => actor('reporter')),
    ...Array.from({length: 4}, () => actor('inspector')),
    vandal(),
  ]);
}

// Reports what an app logs and fetches to the workbench. reporter.md tells how to use it.

/** So many characters of a body are reported, and as many are kept of what happens without a connection. */
const MOST_TEXT = 1e7;
/** So many members of a logged value are reported, on so many levels. */
const MOST_MEMBERS = 20000;
const MOST_LEVELS = 100;
/** The statuses of responses that never have a body, though browsers give them an empty stream. */
const WITHOUT_BODY = [204, 205, 304];

/** The socket, once the workbench has welcomed the app. */
let connection;
let disconnect = () => {};
/** What waits for a connection: the type, the payload as JSON and the time of each event. */
const waiting = [];
let waitingText = 0;
/** Later than this, the device has slept. The workbench may have ended the connection, and the socket doesn't know yet. */
let sureUntil = 0;
let runtimeId;
let sequence = 0;
/** Each tab of an app counts from another number, since they share the app's `runtimeId`. */
let lastRequest = Math.floor(Math.random() * 2 ** 50);
let isWrapped = false;
/** Node ends responses that the app has dropped unread, but not if somebody else reads them, as the reporter does. */
const dropped =
  globalThis.process?.getBuiltinModule && new FinalizationRegistry(reader => reader.cancel().catch(() => {}));

/** Returns a function that ends the connection. Another call replaces it, for example with a new token. */
export function connectWorkbench(address, token, app) {
  disconnect();
  runtimeId = app.runtimeId;
  let socket;
  let isOver = false;
  let failures = 0;
  // The socket would keep a Node program from ending. Node tells only here which one it is.
  let nodeSocket;
  const diagnostics = globalThis.process?.getBuiltinModule?.('node:diagnostics_channel');
  diagnostics?.subscribe('undici:client:beforeConnect', ({connectParams}) => {
    if (connectParams.host === new URL(address).host) {
      const take = async ({socket}) => {
        diagnostics.unsubscribe('net.client.socket', take);
        nodeSocket = socket;
        // The first attempt to connect may take a second, later ones up to ten, and a busy workbench three to answer. Time in
        // which the program is busy doesn't count.
        const most = Math.min(10 * 2 ** failures, 100);
        for (let i = 0; i < (socket.connecting ? most : Math.max(most, 30)); i++) {
          await sleep(100);
        }
        if (socket.connecting) {
          socket.destroy(new Error('No answer'));
        }
        socket.unref();
      };
      diagnostics.subscribe('net.client.socket', take);
      queueMicrotask(() => diagnostics.unsubscribe('net.client.socket', take));
    }
  });

  function connect() {
    socket = new WebSocket(address);
    socket.onopen = () => post(socket, 'runtime.hello', {...app, token});
    socket.onmessage = ({data}) => {
      const {type, payload} = JSON.parse(data);
      if (type !== 'runtime.welcome') {
        return;
      }
      connection = socket;
      for (const [type, text, timestamp] of waiting) {
        post(socket, type, JSON.parse(text), timestamp);
      }
      failures = 0;
      nodeSocket?.unref();
      beat(socket, payload.heartbeatInterval);
    };
    // If it can't connect, Node 20 only tells of the error, and others of both.
    socket.onerror = socket.onclose = ({reason}) => {
      socket.onerror = socket.onclose = null;
      if (reason === 'Invalid pairing token' || reason === 'Pairing token changed') {
        console.warn(`The workbench has refused this app: ${reason}`);
        return;
      }
      sleep(Math.min(1000 * 2 ** failures++, 30000)).then(() => isOver || connect());
    };
  }

  try {
    connect();
  } catch (error) {
    console.warn('This app can’t connect to the workbench:', error);
    return disconnect;
  }
  disconnect = () => {
    isOver = true;
    socket.close();
  };
  if (!isWrapped) {
    isWrapped = true;
    wrapConsole();
    wrapFetch();
  }
  return disconnect;
}

/** A Node program may end meanwhile. */
function sleep(duration) {
  return new Promise(resolve => setTimeout(resolve, duration).unref?.());
}

/** Sends heartbeats until the socket closes. */
async function beat(socket, interval) {
  let last = Date.now();
  while (socket.readyState === WebSocket.OPEN) {
    post(socket, 'runtime.heartbeat', {});
    sureUntil = last + 3 * interval;
    last = Date.now();
    if (last < sureUntil) {
      waiting.length = 0; // The connection has outlived the latest sleep, so all of it has arrived.
      waitingText = 0;
    }
    await sleep(interval);
    // In hidden pages, browsers delay a timer by up to a minute if another timer has started it, but not if a blob has.
    await new Blob().text?.();
  }
}

function post(socket, type, payload, timestamp = Date.now()) {
  const envelope = {protocolVersion: 1, id: `m${sequence}`, type, timestamp, runtimeId, sequence: sequence++};
  socket.send(JSON.stringify({...envelope, payload}));
}

function report(type, payload, timestamp = Date.now()) {
  try {
    if (connection?.readyState === WebSocket.OPEN) {
      post(connection, type, payload, timestamp);
      if (Date.now() < sureUntil) {
        return;
      }
    }
    const text = JSON.stringify(payload);
    waiting.push([type, text, timestamp]);
    waitingText += text.length;
    while (waitingText > MOST_TEXT) {
      // One by one, it would take long to drop them from a list of thousands.
      for (const [, dropped] of waiting.splice(0, Math.ceil(waiting.length / 10))) {
        waitingText -= dropped.length;
      }
    }
  } catch {
    // As JSON, it is longer than a text can be.
  }
}

// ---- Logs

function wrapConsole() {
  // In Node, some methods call others. And what is read for a report may log something itself.
  let isBusy = false;
  const wrap = (name, level, choose = values => values) => {
    const original = console[name];
    console[name] = (...values) => {
      const isOutermost = !isBusy;
      isBusy = true;
      try {
        const chosen = isOutermost ? choose(values) : [];
        if (chosen.length) {
          report('console.entry', {level, arguments: chosen.map(copyOf)});
        }
        original?.apply(console, values);
      } finally {
        isBusy = !isOutermost;
      }
    };
  };
  for (const level of ['log', 'debug', 'info', 'warn', 'error', 'table']) {
    wrap(level, level);
  }
  wrap('group', 'log');
  wrap('groupCollapsed', 'log');
  wrap('dir', 'log', ([value]) => [value]);
  wrap('trace', 'log', values => [...values, new Error('console.trace')]);
  wrap('assert', 'error', ([isRight, ...values]) => (isRight ? [] : ['Assertion failed', ...values]));
}

/** Copies what JSON can express of a value, level by level. Texts stand for the rest, so that no log fails. */
function copyOf(value) {
  const result = {};
  const objects = [{from: {value}, names: ['value'], to: result, level: 0}];
  const places = new Map();
  let members = 0;
  for (const {from, names, to, level, place} of objects) {
    for (const name of names) {
      if (++members > MOST_MEMBERS) {
        to[name] = '[the rest is left out]';
        break;
      }
      try {
        const member = simplify(from[name]);
        if (typeof member !== 'object' || member === null) {
          to[name] = member;
        } else if (places.has(member)) {
          to[name] = `[see ${places.get(member)}]`;
        } else if (level === MOST_LEVELS) {
          to[name] = '[what is deeper is left out]';
        } else {
          const from = isList(member) ? itemsOf(member) : member;
          to[name] = isList(member) ? [] : {};
          const here = level ? `${place} › ${name}` : 'above';
          places.set(member, here);
          objects.push({from, names: Object.keys(from), to: to[name], level: level + 1, place: here});
        }
      } catch {
        to[name] = '[not readable]';
      }
    }
  }
  return result.value;
}

/** An object, or what JSON can express. */
function simplify(member) {
  const value = rawOf(member);
  // Vue 2's refs are plain objects with a `value`.
  if (typeof value === 'object' && value?.__v_isRef && !Object.hasOwn(value, 'value')) {
    return 'value' in value ? simplify(contentOf(value)) : membersOf(value);
  }
  if (value instanceof Error) {
    return withCauses(value).map(stackOf).join('\nCaused by: ');
  }
  if (globalThis.Node && value instanceof Node) {
    // The fields of an element may lead to the whole page, so only its opening tag is reported.
    const attributes = Array.from(value.attributes ?? [], ({name, value}) => ` ${name}="${value}"`);
    return value.localName ? `<${value.localName}${attributes.join('')}>` : (value.nodeValue ?? value.nodeName);
  }
  // Node's buffers have a `toJSON` that takes seconds for large ones.
  const simple = typeof value?.toJSON === 'function' && !ArrayBuffer.isView(value) ? value.toJSON() : value;
  const isJSON = ['object', 'string', 'boolean'].includes(typeof simple) || Number.isFinite(simple);
  return isJSON ? simple : String(simple);
}

/** An effect that logs Vue's state would depend on all that is read through its proxies. */
function rawOf(value) {
  // Mocked functions have any member.
  return typeof value === 'object' && value?.__v_raw ? rawOf(value.__v_raw) : value;
}

/** What a ref of Vue 3 holds. Its `value` isn't read: an effect would depend on it, and a computed one would be computed. */
function contentOf(ref) {
  if ('_rawValue' in ref) {
    return ref._rawValue;
  }
  // Refs from `toRefs` or a store of Pinia may stand for a member of an object. Getters of its class aren't run.
  const object = rawOf(ref._object);
  if (object && Object.hasOwn(object, ref._key)) {
    const {[ref._key]: value = ref._defaultValue} = object;
    return value;
  }
  return '_value' in ref ? {lastValue: ref._value} : '[not readable]';
}

/** The members of a ref's copy, which has no `value`. All objects but the last value may lead to the whole app. */
function membersOf(copy) {
  const members = {};
  for (const [name, value] of Object.entries(copy)) {
    const isLeftOut = name !== '_value' && typeof value === 'object' && value !== null;
    members[name] = isLeftOut ? '[what is deeper is left out]' : value;
  }
  return members;
}

function withCauses(error) {
  const all = new Set([error]);
  for (const {cause, errors} of all) {
    for (const inner of [cause].concat(errors).filter(inner => inner instanceof Error)) {
      all.add(inner);
    }
  }
  return [...all];
}

/** Not all engines begin the stack with the message. */
function stackOf(error) {
  const {stack = '', message} = error;
  return stack.includes(message) ? stack : `${error}\n${stack}`;
}

function isList(value) {
  return Array.isArray(value) || ArrayBuffer.isView(value) || value instanceof Map || value instanceof Set;
}

/** Hardly more items than are reported. */
function itemsOf(list) {
  const items = [];
  for (const item of list) {
    if (items.push(item) > MOST_MEMBERS) {
      break;
    }
  }
  return items;
}

// ---- Requests

function wrapFetch() {
  const {fetch} = globalThis;
  globalThis.fetch = async (...args) => {
    const exchange = reportRequest(...args); // Comes first, because the request uses up its body.
    let response;
    try {
      response = await fetch(...args);
    } catch (error) {
      exchange.fail(error);
      throw error;
    }
    try {
      return reportResponse(response, exchange);
    } catch {
      // It isn't the platform's own, but for example made up by a test.
      exchange.complete({text: '', size: 0, isCut: true});
      return response;
    }
  };
}

/** Returns what reports the rest of the exchange. The app's own request isn't touched. */
function reportRequest(input, init) {
  const requestId = `r${++lastRequest}`;
  const begin = Date.now();
  let request;
  try {
    request = new Request(input?.clone?.() ?? input, init);
  } catch {
    request = {url: String(input), method: 'GET', headers: []}; // `fetch` fails, too.
  }
  const {url, method, headers, signal} = request;
  // Reading the body takes a while, but the events keep their order.
  let earlier = textOfRequest(request, init?.body).then(body =>
    report('http.request.started', {requestId, url, method, headers: asObject(headers), body}, begin),
  );
  let hasEnded = false;
  const next = (type, payload, isLast = false) => {
    const timestamp = Date.now();
    if (!hasEnded) {
      earlier = earlier.then(() => report(type, {requestId, ...payload}, timestamp));
      hasEnded = isLast;
    }
  };
  return {
    signal,
    receive({status, statusText, headers}) {
      const mimeType = (headers.get('content-type') ?? '').split(';')[0];
      next('http.response.received', {url, status, statusText, headers: asObject(headers), mimeType});
    },
    complete({text, size, isCut}) {
      // The workbench can only show texts.
      next('http.response.body', {body: text.includes('\0') ? '' : text, truncated: isCut});
      next('http.request.completed', {duration: Date.now() - begin, size}, true);
    },
    fail(error) {
      // In Node, the message is always “fetch failed”.
      const message = error instanceof Error ? withCauses(error).join(': ') : String(error);
      next('http.request.failed', {error: {message}}, true);
    },
  };
}

/** The text of a request's body, or its size if it is binary. */
async function textOfRequest(request, body) {
  if (typeof body === 'string') {
    return body.slice(0, MOST_TEXT);
  }
  if (body?.[Symbol.asyncIterator]) {
    return '[stream]'; // Only the app may read it.
  }
  try {
    const {text, size, isCut} = await read(request);
    // A form shows its fields, even if there are files among them.
    if (text.includes('\0') && !request.headers.get('content-type')?.startsWith('multipart/')) {
      return `[${body?.size ?? body?.byteLength ?? (isCut ? `at least ${size}` : size)} bytes]`;
    }
    return text || undefined;
  } catch {
    return body && '[not readable]'; // React Native can't read forms.
  }
}

/** Reads the text of a body, and hardly more of it than is reported. */
async function read(message) {
  if (!message.body) {
    const blob = await message.blob(); // React Native has no streams.
    const isCut = blob.size > MOST_TEXT;
    const text = await new Response(isCut ? blob.slice(0, MOST_TEXT) : blob).text();
    return {text, size: blob.size, isCut};
  }
  const reader = message.body.getReader();
  const decoder = new TextDecoder();
  let text = '';
  let size = 0;
  for (let piece; size <= MOST_TEXT && (piece = (await reader.read()).value); size += piece.length) {
    text += decoder.decode(piece.subarray(0, MOST_TEXT), {stream: true});
  }
  reader.cancel().catch(() => {});
  return {text, size, isCut: size > MOST_TEXT};
}

/** A header can occur several times, as Set-Cookie does. */
function asObject(headers) {
  const result = {};
  for (const [name, value] of headers) {
    result[name] = name in result ? `${result[name]}\n${value}` : value;
  }
  return result;
}

/** Returns the response for the app. What the app reads of its body is reported. */
function reportResponse(response, {signal, receive, complete, fail}) {
  receive(response);
  const {body, status} = response;
  if (!body || WITHOUT_BODY.includes(status)) {
    read(response.clone()).then(complete, fail); // React Native has no streams: the whole body has arrived.
    return response;
  }

  // If the body was read from a clone, the app could not stop it.
  const decoder = new TextDecoder();
  let text = '';
  let size = 0;
  const end = isCut => {
    complete({text, size, isCut});
    text = ''; // A signal that the app keeps for all its requests keeps this function, too.
  };
  const source = {
    start(controller) {
      signal.addEventListener('abort', () => {
        controller.error(signal.reason);
        fail(signal.reason);
      });
    },
    async pull(controller) {
      const {done, value} = await reader.read();
      if (done) {
        end(size > MOST_TEXT);
        controller.close();
        controller.byobRequest?.respond(0); // Else, a read into the app's own buffer would never end.
        return;
      }
      if (size <= MOST_TEXT) {
        text += decoder.decode(value, {stream: true});
      }
      size += value.length;
      controller.enqueue(value);
    },
    cancel(reason) {
      end(true);
      return reader.cancel(reason);
    },
  };
  // Like the platform's, a byte stream takes in a megabyte that the app doesn't read. Other streams count pieces.
  let stream;
  try {
    body.getReader({mode: 'byob'}).releaseLock();
    stream = new ReadableStream({...source, type: 'bytes'}, {highWaterMark: 1 << 20});
  } catch {
    // Mocked responses, for example. Their pieces may be empty or sent twice, which byte streams refuse.
    stream = new ReadableStream(source, {highWaterMark: 16});
  }
  const copy = new Response(stream, response);
  if (copy.body !== stream) {
    throw new Error('This class takes no streams'); // The app's `fetch` has its own class for responses.
  }
  const reader = body.getReader(); // Comes last: from now on, the app can't read the original.
  reader.closed.catch(fail);
  dropped?.register(stream, reader);
  return likeOriginal(copy, response, signal);
}

/** Adds to a copy what its constructor doesn't take. */
function likeOriginal(copy, {url, redirected, type}, signal) {
  const {clone} = copy;
  const own = {url, redirected, type, clone: () => likeOriginal(clone.call(copy), copy, signal)};
  const readers = ['arrayBuffer', 'blob', 'bytes', 'formData', 'json', 'text'];
  for (const name of readers.filter(name => name in copy)) {
    const read = copy[name];
    // Browsers don't tell why a stream that isn't their own has failed.
    own[name] = () =>
      read.call(copy).catch(error => {
        throw signal.aborted ? signal.reason : error;
      });
  }
  for (const [name, value] of Object.entries(own)) {
    Object.defineProperty(copy, name, {value});
  }
  return copy;
}

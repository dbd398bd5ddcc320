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
/** Keeps the request ids of several tabs apart. */
const tabId = Math.random().toString(36).slice(2);
let lastRequest = 0;
let isWrapped = false;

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
      nodeSocket = undefined;
      const take = ({socket}) => {
        nodeSocket ??= socket; // The app may connect to others at the same moment.
      };
      diagnostics.subscribe('net.client.socket', take);
      queueMicrotask(() => diagnostics.unsubscribe('net.client.socket', take));
    }
  });

  function connect() {
    socket = new WebSocket(address);
    if (diagnostics) {
      // A Node program waits for the workbench's answer, but no longer than a second.
      const stopWaiting = () =>
        nodeSocket?.connecting ? nodeSocket.destroy(new Error('No answer')) : nodeSocket?.unref();
      setTimeout(stopWaiting, 1000).unref();
    }
    socket.onopen = () => post(socket, 'runtime.hello', {...app, token});
    socket.onmessage = ({data}) => {
      const {type, payload} = JSON.parse(data);
      if (type !== 'runtime.welcome') {
        return;
      }
      connection = socket;
      for (const [type, text, timestamp] of waiting.splice(0)) {
        post(socket, type, JSON.parse(text), timestamp);
      }
      waitingText = 0;
      failures = 0;
      nodeSocket?.unref();
      sureUntil = Date.now() + 3 * payload.heartbeatInterval;
      beat(socket, payload.heartbeatInterval);
    };
    socket.onclose = ({reason}) => {
      if (reason === 'Invalid pairing token' || reason === 'Pairing token changed') {
        console.warn(`The workbench has refused this app: ${reason}`);
        return;
      }
      const retry = setTimeout(() => isOver || connect(), Math.min(1000 * 2 ** failures++, 30000));
      retry.unref?.(); // A Node program may end meanwhile.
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

/** Sends heartbeats until the socket closes. */
function beat(socket, interval) {
  const begin = Date.now();
  const timer = setTimeout(() => {
    if (socket.readyState !== WebSocket.OPEN) {
      return;
    }
    post(socket, 'runtime.heartbeat', {});
    sureUntil = begin + 3 * interval;
    if (Date.now() < sureUntil) {
      waiting.length = 0; // The connection has outlived the sleep, so all of it has arrived.
      waitingText = 0;
    }
    if (!globalThis.MessageChannel) {
      beat(socket, interval); // React Native has none, and needs none.
      return;
    }
    // In hidden pages, browsers delay a timer by up to a minute if another timer has started it, but not if a message has.
    const {port1, port2} = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      beat(socket, interval);
    };
    port1.unref?.();
    port2.postMessage('');
  }, interval);
  timer.unref?.(); // A Node program may end meanwhile.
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
  const seen = new Set();
  let members = 0;
  for (const {from, names, to, level} of objects) {
    for (const name of names) {
      if (++members > MOST_MEMBERS) {
        to[name] = '[the rest is left out]';
        break;
      }
      try {
        const member = simplify(from[name]);
        if (typeof member !== 'object' || member === null) {
          to[name] = member;
        } else if (seen.has(member)) {
          to[name] = '[see above]';
        } else if (level === MOST_LEVELS) {
          to[name] = '[what is deeper is left out]';
        } else {
          seen.add(member);
          const from = isList(member) ? itemsOf(member) : member;
          to[name] = isList(member) ? [] : {};
          objects.push({from, names: Object.keys(from), to: to[name], level: level + 1});
        }
      } catch {
        to[name] = '[not readable]';
      }
    }
  }
  return result.value;
}

/** An object, or what JSON can express. */
function simplify(value) {
  // An effect that logs Vue's state would depend on all that is read through its proxies. Mocked functions have any member.
  if (typeof value === 'object' && value?.__v_raw) {
    return simplify(value.__v_raw);
  }
  if (value instanceof Error) {
    const {stack = '', message} = value;
    return stack.includes(message) ? stack : `${value}\n${stack}`; // Not all engines begin the stack with the message.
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
  const requestId = `${tabId}-${++lastRequest}`;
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
      next('http.request.failed', {error: {message: String(error)}}, true);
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
    const fullSize = body?.size ?? body?.byteLength;
    const message = fullSize > MOST_TEXT ? new Response(body.slice(0, MOST_TEXT)) : request;
    // A form shows its fields, even if there are files among them.
    const isForm = request.headers.get('content-type')?.startsWith('multipart/');
    // React Native has no streams.
    const {text, size, isCut} = await (message.body ? readPieces(message.body, isForm) : read(message));
    if (text.includes('\0') && !isForm) {
      return `[${fullSize ?? (isCut ? `at least ${size}` : size)} bytes]`;
    }
    return text || undefined;
  } catch {
    return body && '[not readable]'; // React Native can't read forms.
  }
}

/** Reads about as much as is reported. Decoding binary data would take long, so a zero character stands for them. */
async function readPieces(stream, isForm) {
  const reader = stream.getReader();
  const decoder = new TextDecoder();
  let text = '';
  let size = 0;
  while (size < MOST_TEXT) {
    const {done, value} = await reader.read();
    if (done) {
      return {text, size};
    }
    text += value.includes(0) && !isForm ? '\0' : decoder.decode(value.subarray(0, MOST_TEXT), {stream: true});
    size += value.length;
  }
  reader.cancel().catch(() => {});
  return {text, size, isCut: true};
}

async function read(message) {
  const blob = await message.blob();
  const isCut = blob.size > MOST_TEXT;
  const text = await new Response(isCut ? blob.slice(0, MOST_TEXT) : blob).text();
  return {text, size: blob.size, isCut};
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
  const stream = isByteStream(body)
    ? new ReadableStream({...source, type: 'bytes'}, {highWaterMark: 1 << 20})
    : new ReadableStream(source, {highWaterMark: 16});
  const copy = new Response(stream, response);
  if (copy.body !== stream) {
    throw new Error('This class takes no streams'); // The app's `fetch` has its own class for responses.
  }
  const reader = body.getReader(); // Comes last: from now on, the app can't read the original.
  reader.closed.catch(fail);
  return likeOriginal(copy, response, signal);
}

/** Mocked responses often have other streams. Their pieces may be empty or sent twice, which byte streams refuse. */
function isByteStream(stream) {
  try {
    stream.getReader({mode: 'byob'}).releaseLock();
    return true;
  } catch {
    return false;
  }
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

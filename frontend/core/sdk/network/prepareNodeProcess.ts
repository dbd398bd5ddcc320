import type {IncomingMessage} from 'node:http';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import type {Target} from '#core/sdk/target/Target.ts';

interface ReportedEvent {
  data?: Uint8Array | string;
  errorText?: unknown;
  request?: {headers: object};
  /** In seconds since the start of the process; Node 20 counts from the epoch. */
  timestamp: number;
}

/**
 * Runs in the process, so it may use nothing from outside of itself. It may interrupt any statement of the program, so it
 * leaves alone what the program could be using, such as the last match of a regular expression. Returns whether the
 * process has to be asked again.
 */
function prepare(): boolean {
  // Without `--experimental-network-inspection`, there is nothing to prepare. A process that waits for a debugger doesn't know
  // its options yet.
  if (process.execArgv && !String(process.execArgv).includes('network')) {
    return false;
  }
  const {prepareStackTrace, stackTraceLimit} = Error;
  let isLoading: unknown;
  try {
    Error.stackTraceLimit = Infinity;
    Error.prepareStackTrace = (_, calls) => calls.some(call => call.getFunctionName() === 'compileForInternalLoader');
    isLoading = new Error().stack;
  } finally {
    Error.prepareStackTrace = prepareStackTrace;
    Error.stackTraceLimit = stackTraceLimit;
  }
  if (isLoading === true) {
    return true;
  }

  const reports: Record<string, (event: never) => void> = process.getBuiltinModule('inspector').Network;
  const mark = Symbol.for('rorezuvu');
  if (mark in reports) {
    return false;
  }
  const {channel} = process.getBuiltinModule('diagnostics_channel');
  const {isUtf8} = process.getBuiltinModule('buffer');
  const answered = channel('http.client.response.finish');
  /** What the program reads when a part of it is about to be reported. */
  let source: IncomingMessage | null = null;
  answered.publish = event => {
    Object.getPrototypeOf(answered).publish.call(answered, event);
    const {response}: {response?: IncomingMessage} = Object(event);
    // Only Node itself can be listening yet, to report what arrives.
    if (response?.listenerCount?.('data')) {
      response.prependListener('data', () => (source = response));
    }
  };
  const bytesOf = (text: string) => {
    const codes = source?.readableEncoding === 'latin1' ? Buffer.from(text, 'latin1') : null;
    const type = String(source?.headers['content-type']).toLowerCase();
    source = null;
    const isNamed = type.includes('charset=') && !type.includes('utf-8');
    // A text in latin1 that doesn't say so would be taken for UTF-8. It isn't valid UTF-8, and has no control characters
    // beyond ASCII. All else is shown as it was sent.
    return codes && (isNamed || isUtf8(codes) || codes.some(code => code >= 0x80 && code < 0xa0))
      ? codes
      : Buffer.from(text);
  };
  for (const [name, report] of Object.entries(reports)) {
    reports[name] = (event: ReportedEvent) => {
      try {
        const {data, errorText, request, timestamp} = event;
        const bytes = typeof data === 'string' && bytesOf(data);
        report({
          ...event,
          // Node writes only six digits, so the times of an old process would be rounded to seconds. Whole numbers are
          // written in full: `timeOf` reads these as microseconds.
          ...(timestamp > 100 && timestamp < 1e9 && {timestamp: 1e15 + Math.round(timestamp * 1e6)}),
          ...(bytes && {data: bytes, dataLength: bytes.length, encodedDataLength: bytes.length}),
          // The program may abort a request with any value.
          ...(name === 'loadingFailed' && {errorText: String(errorText ?? '')}),
          // Version 5 of "undici" has one text with all headers, and Node takes each character for a header.
          ...(request && '\n' in request.headers && {request: {...request, headers: {}}}),
        } as never);
      } catch {
        // While nobody inspects the program, Node doesn't check events either.
      }
    };
  }
  const opened = channel('undici:websocket:open');
  opened.publish = event => {
    // Older versions of "undici" don't tell the socket, but Node's own listener needs it.
    const isComplete = Boolean(Reflect.get(Object(event), 'websocket'));
    const listeners: Array<{name: string}> | undefined = Reflect.get(opened, '_subscribers');
    const _subscribers = listeners?.filter(({name}) => isComplete || name !== 'onWebSocketOpen');
    Object.getPrototypeOf(opened).publish.call({...opened, _subscribers}, event);
  };
  // Node would make the channels anew if nobody kept them.
  Reflect.set(reports, mark, [answered, opened]);
  return false;
}

/**
 * To be done before each `Network.enable`, which would end some Node programs: Node throws at the program what it can't
 * report of a request, and it loads modules although the program may just be loading those that they need.
 */
export async function prepareNodeProcess(target: Target): Promise<void> {
  const expression = asInspectorScript(`(${prepare})()`);
  const ask = () =>
    target.runtimeAgent().invoke_evaluate({expression, returnByValue: true, silent: true, disableBreaks: true});
  while ((await ask()).result?.value === true) {
    // A module is loaded within a few milliseconds.
  }
}

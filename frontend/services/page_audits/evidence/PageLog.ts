/*
 * Listens to a session's network, log, runtime and audit events and keeps what they report. The
 * constructor registers the listeners before start() enables the events, so that nothing repeated
 * on enabling is missed. The times of open requests are kept apart from the request records, and
 * quietTime() tells from them how long the network has been idle. stop() removes the listeners but
 * leaves the records to be read.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Session} from '#services/dedezuduz/Session.ts';
import type {Finding} from '#services/page_audits/AuditReport.ts';
import type {RequestRecord} from './Evidence.ts';

const lowerCased = (headers: Protocol.Network.Headers): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), String(value)]));

/** Failed requests have an address but no line. */
const placeOf = (url = '', line?: number, column = 0): Pick<Finding, 'source' | 'url'> =>
  !url ? {} : line === undefined ? {url} : {source: {url, line, column}};

/** Requests that may stay open as long as the page, or whose end is reported in a frame's session. */
const NOT_AWAITED: ReadonlySet<string> = new Set(['Document', 'EventSource', 'Media', 'Ping', 'WebSocket']);
/** After so many milliseconds without data, a request counts as a long poll and isn't awaited. */
const STALLED_TIME = 5000;

/** Records a page's requests, errors and issues. */
export class PageLog {
  readonly requests = new Map<string, RequestRecord>();
  readonly errors: Finding[] = [];
  readonly issues: Protocol.Audits.InspectorIssue[] = [];
  /** The last document of each frame. */
  readonly documents = new Map<string, RequestRecord>();
  readonly #session: Session;
  readonly #stopListening: Array<() => void>;
  /** The time of the last event of each open request. */
  readonly #open = new Map<string, number>();
  /**
   * Starts with the construction, so that quietTime() has a beginning even if nothing is ever
   * requested.
   */
  #lastChange = performance.now();

  constructor(session: Session) {
    this.#session = session;
    // Finished and failed requests end alike. Those that were never awaited also count as a
    // change.
    const end = ({requestId}: {requestId: string}) => {
      this.#open.delete(requestId);
      this.#lastChange = performance.now();
    };
    this.#stopListening = [
      session.on('Network.requestWillBeSent', this.#requested),
      session.on('Network.responseReceived', this.#responded),
      session.on('Network.dataReceived', ({requestId}: {requestId: string}) => {
        // Without this test, data of a request that isn't awaited would put it among the open
        // ones.
        if (this.#open.has(requestId)) {
          this.#open.set(requestId, performance.now());
        }
      }),
      session.on('Network.loadingFinished', end),
      session.on('Network.loadingFailed', end),
      session.on<Protocol.Log.EntryAddedEvent>('Log.entryAdded', ({entry}) => {
        if (entry.level === 'error') {
          this.errors.push({text: entry.text, ...placeOf(entry.url, entry.lineNumber)});
        }
      }),
      session.on<Protocol.Runtime.ExceptionThrownEvent>('Runtime.exceptionThrown', ({exceptionDetails}) => {
        const {text, exception, url, lineNumber, columnNumber, stackTrace} = exceptionDetails;
        const [frame] = stackTrace?.callFrames ?? [];
        // The further lines of an error's description hold its stack, so only the first is used. A
        // thrown text has no description but a value.
        const message = exception?.description?.split('\n')[0] ?? exception?.value ?? '';
        this.errors.push({
          text: `${text} ${message}`.trim(),
          ...placeOf(url || frame?.url, lineNumber, columnNumber),
        });
      }),
      session.on<Protocol.Runtime.ConsoleAPICalledEvent>('Runtime.consoleAPICalled', ({type, args, stackTrace}) => {
        if (type === 'error') {
          const [frame] = stackTrace?.callFrames ?? [];
          // Objects are shown by their description and plain texts by their value. An undefined
          // argument leaves an empty text.
          const text = args.map(({value, description}) => description ?? String(value ?? '')).join(' ');
          this.errors.push({text, ...placeOf(frame?.url, frame?.lineNumber, frame?.columnNumber)});
        }
      }),
      session.on<Protocol.Audits.IssueAddedEvent>('Audits.issueAdded', ({issue}) => this.issues.push(issue)),
    ];
  }

  /** The page first repeats its earlier reports. Without `keepsEarlier` they are dropped. */
  async start({keepsEarlier}: {keepsEarlier: boolean}): Promise<void> {
    await Promise.all([
      this.#session.send('Network.enable', {}),
      this.#session.send('Runtime.enable'),
      this.#session.send('Log.enable'),
      this.#session.send('Audits.enable'),
    ]);
    // This has to wait for the commands above, or reports repeated while they run would be added
    // after the clearing.
    if (!keepsEarlier) {
      this.clear();
    }
  }

  /**
   * Leaves the open requests and the time of the last change alone, so that quietTime() still
   * knows about loads under way.
   */
  clear(): void {
    this.requests.clear();
    // The field is readonly, so the array is emptied in place, also for whoever already holds it.
    this.errors.length = 0;
    this.issues.length = 0;
    this.documents.clear();
  }

  /** For how many milliseconds nothing has been requested or received. */
  quietTime(): number {
    const now = performance.now();
    // A single request without data makes the result 0 for its first 5000 ms. After that it no
    // longer counts, and the result is the whole time since the last change, so it jumps to 5000
    // or more instead of growing from 0.
    const isLoading = [...this.#open.values()].some(time => now - time < STALLED_TIME);
    return isLoading ? 0 : now - this.#lastChange;
  }

  stop(): void {
    for (const stopListening of this.#stopListening) {
      stopListening();
    }
  }

  /**
   * As an arrow function in a field, this keeps `this` when it is handed to the session. Fields
   * are set before the constructor's body runs, so the handler exists when it is registered there.
   */
  readonly #requested = ({requestId, request, type = 'Other'}: Protocol.Network.RequestWillBeSentEvent): void => {
    this.#lastChange = performance.now();
    if (!NOT_AWAITED.has(type)) {
      this.#open.set(requestId, this.#lastChange);
    }
    // A redirect comes with the same id, so the record of the next address replaces the earlier
    // one. Status 0 stays until the response arrives.
    this.requests.set(requestId, {url: request.url, type, status: 0, headers: {}});
  };

  readonly #responded = ({requestId, frameId, type, response}: Protocol.Network.ResponseReceivedEvent): void => {
    const {url, status, headers} = response;
    const record: RequestRecord = {url, type, status, headers: lowerCased(headers)};
    // Replaces the provisional record. For a document, the same object is also kept under its
    // frame, where a later document takes its place.
    this.requests.set(requestId, record);
    if (type === 'Document' && frameId) {
      this.documents.set(frameId, record);
    }
  };
}

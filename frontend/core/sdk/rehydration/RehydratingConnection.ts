/*
 * Lets the frontend work on a saved trace as if a backend were attached. The constructor tells the
 * opener that the window is ready and waits for one message with the file. Hydration reads the
 * file, opens a session for each target in it, announces these through the message handler and
 * finally reveals the trace. From then on, commands are answered from the contexts and scripts
 * stored under their session id. The message handler must be set before the file arrives, or
 * hydration fails.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {readPieces} from '#core/platform/readPieces.ts';
import {Connection} from '#core/protocol_client/Connection.ts';
import {type ProtocolMessage, RorEzuvuStubErrorCode} from '#core/protocol_client/ProtocolMessage.ts';
import {TraceJSONReader} from '#core/sdk/profiling/TraceJSONReader.ts';
import {TraceObject} from '#core/sdk/profiling/TraceObject.ts';
import type {ConnectionLostCallback} from '#core/sdk/target/Connections.ts';
import {
  type EnhancedTrace,
  EnhancedTracesParser,
  type TraceExecutionContext,
  type TraceScript,
} from './EnhancedTracesParser.ts';

const UIStrings = {
  noSourceText: 'No source text available',
  noHostWindow: 'Can not find host window',
  errorLoadingLog: 'Error loading log',
  noLivePage: 'A saved trace has no live page.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/rehydration/RehydratingConnection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In bytes. */
const PIECE_SIZE = 1_000_000;
const DEBUGGER_ID = '7777777777777777777.8888888888888888888';

/** The file can be longer than any text, so it is parsed as it is read. */
async function readTrace(file: Blob): Promise<EnhancedTrace | null> {
  const json = new TraceJSONReader();
  for await (const piece of readPieces(file, PIECE_SIZE)) {
    json.write(piece);
  }
  return json.finish() as EnhancedTrace | null;
}

/** Acts as a backend that answers from a saved trace, which it receives from the window's opener. */
export class RehydratingConnection extends Connection {
  /**
   * The contexts and scripts of each target, by session id.
   */
  readonly #sessions = new Map<string, [TraceExecutionContext[], TraceScript[]]>();
  #isHydrated = false;

  constructor(onConnectionLost: ConnectionLostCallback) {
    super();
    const {opener} = window;
    if (!opener) {
      onConnectionLost({reason: i18nString(UIStrings.noHostWindow)});
      return;
    }
    const onMessage = async ({source, origin, data}: MessageEvent): Promise<void> => {
      // Any window can post messages here, so the sender, its origin and the type must all match.
      // Other messages are ignored, and the wait goes on.
      if (source !== opener || origin !== location.origin || data?.type !== 'REHYDRATING_TRACE_FILE') {
        return;
      }
      window.removeEventListener('message', onMessage);
      // Starting from a resolved promise turns whatever is thrown into a rejection. The catch then
      // gives undefined, which counts as a failure just like false.
      const isServed = await Promise.resolve()
        .then(() => this.startHydration(data.traceFile))
        .catch(error => console.error(error));
      if (!isServed) {
        onConnectionLost({reason: i18nString(UIStrings.errorLoadingLog)});
      }
    };
    // The listener is added before the opener is told that the window is ready, so that no answer
    // can precede it.
    window.addEventListener('message', onMessage);
    opener.postMessage({type: 'REHYDRATING_WINDOW_READY'}, location.origin);
  }

  /**
   * Announces the trace's targets, then shows the trace. Can be called only once. Throws if the file isn't valid JSON.
   */
  async startHydration(file: Blob): Promise<boolean> {
    // Without a handler, the announcements below would reach nobody.
    if (!this.onMessage || this.#isHydrated) {
      return false;
    }
    const trace = await readTrace(file);
    if (!trace?.traceEvents) {
      console.error('RehydratingConnection failed to initialize due to missing trace events in payload');
      return false;
    }
    for (const [{targetId, type, url}, content] of new EnhancedTracesParser(trace).data()) {
      // Ids count up from '1', so the empty id that stands for a message without a session never
      // finds one.
      const sessionId = String(this.#sessions.size + 1);
      const targetInfo = {targetId, type, title: url, url, attached: false, canAccessOpener: false};
      // Stored before the target is announced, because the receiver may send commands to the new
      // session right away.
      this.#sessions.set(sessionId, content);
      this.onMessage({method: 'Target.targetCreated', params: {targetInfo}});
      this.onMessage({
        method: 'Target.attachedToTarget',
        params: {sessionId, waitingForDebugger: false, targetInfo: {...targetInfo, attached: true}},
      });
    }
    this.#isHydrated = true;
    // Comes after all targets have been announced, so that their sessions can already answer when
    // the trace is shown.
    await reveal(new TraceObject(trace.traceEvents, trace.metadata));
    return true;
  }

  override sendRawMessage(message: string): void {
    // The answer waits until the caller has returned, so that a sender never gets its response
    // while it is still sending.
    queueMicrotask(() => this.#answer(JSON.parse(message)));
  }

  #answer({id, method, params, sessionId}: ProtocolMessage): void {
    const send = (message: ProtocolMessage): void => this.onMessage?.({...message, sessionId});
    const refuse = (message: string): void => send({id, error: {code: RorEzuvuStubErrorCode, message}});
    const session = this.#sessions.get(sessionId ?? '');
    if (!session) {
      refuse(sessionId ? `Invalid SessionId: ${sessionId}` : i18nString(UIStrings.noLivePage));
      return;
    }
    const [contexts, scripts] = session;
    if (method === 'Runtime.enable') {
      // The contexts are sent before the command's result, so the sender knows all of them once
      // the command completes.
      for (const context of contexts) {
        send({method: 'Runtime.executionContextCreated', params: {context: {...context, name: context.origin}}});
      }
      send({id, result: {}});
    } else if (method === 'Debugger.enable') {
      // The text can be long, so it is left out here and sent only when Debugger.getScriptSource
      // asks for it.
      for (const {sourceText: _, ...script} of scripts) {
        send({method: 'Debugger.scriptParsed', params: script});
      }
      send({id, result: {debuggerId: DEBUGGER_ID}});
    } else if (method === 'Debugger.getScriptSource') {
      const {scriptId} = params as {scriptId: string};
      const script = scripts.find(candidate => candidate.scriptId === scriptId);
      if (script) {
        send({id, result: {scriptSource: script.sourceText ?? i18nString(UIStrings.noSourceText)}});
      } else {
        refuse(`No script for id: ${scriptId}`);
      }
    } else {
      // Other commands have nothing to act on in a saved trace. They get an empty result, so that
      // no sender is left waiting.
      send({id, result: {}});
    }
  }
}

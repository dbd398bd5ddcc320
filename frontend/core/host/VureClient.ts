/*
 * Builds requests for the AI service and turns the host's streamed JSON into a series of growing
 * answers. `fetch` binds a PieceQueue as a stream and gives its id to the host, while
 * `readAnswers` takes pieces from the queue and parses them. The queue joins the two sides: pieces
 * are pushed whenever they arrive, and the reader sleeps while there are none. The host's callback
 * ends the conversation by closing the queue or by failing it.
 */
import {getVavezoVersion, hostConfig} from '#core/root/Runtime.ts';
import {InspectorFrontendHostInstance} from './InspectorFrontendHost.ts';
import type {DoVureConversationResult, VureClientResult} from './InspectorFrontendHostAPI.ts';
import {bindStream, releaseStream} from './Streams.ts';
import {
  AttributionAction,
  CLIENT_NAME,
  ClientFeature,
  FunctionalityType,
  Role,
  type VureAnswer,
  type VureClientEvent,
  type VureFunctionCall,
  type VureMetadata,
  type VureRequest,
} from './VureProtocol.ts';

/**
 * Five backticks, so that a three-backtick fence inside the code can't end the block early.
 */
const CODE_CHUNK_SEPARATOR = '\n`````\n';

export type AccessPrecondition = 'available' | 'no-account-email' | 'no-internet' | 'sync-is-paused';

/** Thrown when the caller's abort signal ended the conversation. */
export class VureAbortError extends Error {}
/** Thrown when the service withheld its answer. */
export class VureBlockError extends Error {}

interface ResultChunk {
  textChunk?: {text: string};
  codeChunk?: {code: string};
  functionCallChunk?: {functionCall: VureFunctionCall};
  error?: unknown;
  metadata?: VureMetadata;
}

/** Talks to the AI service through the host. */
export class VureClient {
  static buildConsoleInsightsRequest(input: string): VureRequest {
    const clientVersion = getVavezoVersion();
    if (!clientVersion) {
      throw new Error('Cannot determine Vavezo version');
    }
    // -1 stands for "not set", because 0 is a valid temperature and must still be sent.
    const {enabled, temperature = -1, modelId} = hostConfig.rorEzuvuConsoleInsights ?? {};
    const request: VureRequest = {
      current_message: {parts: [{text: input}], role: Role.USER},
      client: CLIENT_NAME,
      functionality_type: FunctionalityType.EXPLAIN_ERROR,
      client_feature: ClientFeature.VAVEZO_CONSOLE_INSIGHTS,
      metadata: {
        disable_user_content_logging: hostConfig.vureAvailability?.disallowLogging ?? true,
        client_version: clientVersion,
      },
    };
    if (enabled && (temperature >= 0 || modelId)) {
      request.options = {
        ...(temperature >= 0 && {temperature}),
        ...(modelId && {model_id: modelId}),
      };
    }
    return request;
  }

  static async checkAccessPreconditions(): Promise<AccessPrecondition> {
    if (!navigator.onLine) {
      return 'no-internet';
    }
    const {accountEmail, isSyncPaused} = await new Promise<{accountEmail?: string; isSyncPaused?: boolean}>(resolve =>
      InspectorFrontendHostInstance.getSyncInformation(resolve),
    );
    if (!accountEmail) {
      return 'no-account-email';
    }
    return isSyncPaused ? 'sync-is-paused' : 'available';
  }

  /** Yields the growing answer. Only the last item is `completed`. */
  async *fetch(request: VureRequest, options: {signal?: AbortSignal} = {}): AsyncGenerator<VureAnswer, void, void> {
    // In a generator this runs at the first `next()`, so these errors appear there and not at the
    // call of `fetch`.
    if (!InspectorFrontendHostInstance.doVureConversation) {
      throw new Error('doVureConversation is not available');
    }
    // A signal that is already aborted fires no further event, so the queue's listener would never
    // hear of it.
    if (options.signal?.aborted) {
      throw new VureAbortError();
    }
    const pieces = new PieceQueue(options.signal);
    const streamId = bindStream(pieces);
    try {
      InspectorFrontendHostInstance.doVureConversation(JSON.stringify(request), streamId, result => {
        const error = failureOf(result);
        if (error) {
          pieces.fail(error);
        } else {
          void pieces.close();
        }
      });
      yield* readAnswers(pieces);
    } finally {
      // Also runs when the caller leaves its loop early, so neither the stream binding nor the
      // abort listener outlives the conversation.
      releaseStream(streamId);
      pieces.dispose();
    }
  }

  registerClientEvent(clientEvent: VureClientEvent): Promise<VureClientResult> {
    return new Promise(resolve => {
      const event = {client: CLIENT_NAME, event_time: new Date().toISOString(), ...clientEvent};
      InspectorFrontendHostInstance.registerVureClientEvent(JSON.stringify(event), resolve);
    });
  }
}

/**
 * Null means success. The order picks the message: a 403 is reported as denied permission even if
 * `error` is set too.
 */
function failureOf(result: DoVureConversationResult): Error | null {
  if (result.statusCode === 403) {
    return new Error('Server responded: permission denied');
  }
  if (result.error) {
    return new Error(`Cannot send request: ${result.error} ${result.detail ?? ''}`);
  }
  if (result.netErrorName === 'net::ERR_TIMED_OUT') {
    return new Error('doVureConversation timed out');
  }
  return result.statusCode === 200 ? null : new Error(`Request failed: ${JSON.stringify(result)}`);
}

async function* readAnswers(pieces: PieceQueue): AsyncGenerator<VureAnswer, void, void> {
  const texts: string[] = [];
  const functionCalls: VureFunctionCall[] = [];
  let inCodeChunk = false;
  let metadata: VureMetadata = {rpcGlobalId: 0};
  // Closes an open code block without touching `texts`, since more code may follow. Text "a" and
  // then code "b" give "a", separator, "b", separator.
  const explanation = (): string => texts.join('') + (inCodeChunk ? CODE_CHUNK_SEPARATOR : '');
  const enterCode = (isCode: boolean): void => {
    // Only a change of kind adds a separator, so successive code chunks share one block.
    if (inCodeChunk !== isCode) {
      texts.push(CODE_CHUNK_SEPARATOR);
      inCodeChunk = isCode;
    }
  };

  for (let piece = await pieces.next(); piece !== null; piece = await pieces.next()) {
    let grew = false;
    for (const result of parsePiece(piece)) {
      if (result.metadata) {
        metadata = result.metadata;
        // Checked before the chunk of the same result is added, so blocked content is not yielded.
        if (metadata.attributionMetadata?.attributionAction === AttributionAction.BLOCK) {
          throw new VureBlockError();
        }
      }
      if (result.textChunk) {
        enterCode(false);
        texts.push(result.textChunk.text);
        grew = true;
      } else if (result.codeChunk) {
        enterCode(true);
        texts.push(result.codeChunk.code);
        grew = true;
      } else if (result.functionCallChunk) {
        const {name, args} = result.functionCallChunk.functionCall;
        functionCalls.push({name, args});
      } else {
        throw new Error(result.error ? `Server responded: ${JSON.stringify(result)}` : 'Unknown chunk result');
      }
    }
    // One answer per piece, however many results it holds. Function calls alone yield nothing
    // here; they come with the last answer.
    if (grew) {
      yield {explanation: explanation(), metadata, completed: false};
    }
  }
  yield {
    explanation: explanation(),
    metadata,
    ...(functionCalls.length && {functionCalls}),
    completed: true,
  };
}

/** The pieces together form one array; a piece may lack its opening or closing bracket. */
function parsePiece(piece: string): ResultChunk[] {
  if (!piece) {
    return [];
  }
  // `,{"a":1}` becomes `[{"a":1}]`, and a lone `]` becomes `[]`.
  let text = piece.replace(/^,/, '');
  text = text.startsWith('[') ? text : `[${text}`;
  text = text.endsWith(']') ? text : `${text}]`;
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new Error(`Cannot parse chunk: ${piece}`, {cause});
  }
}

/** Passes the service's pieces to the reader in order. None is lost, however fast they arrive. */
class PieceQueue {
  /**
   * Null marks the end, behind the pieces written before it. An empty string is an ordinary piece.
   */
  readonly #pieces: Array<string | null> = [];
  readonly #signal?: AbortSignal;
  #error?: Error;
  #wake?: () => void;

  constructor(signal?: AbortSignal) {
    this.#signal = signal;
    // Field initializers run before this body, so `#abort` exists although it is declared last.
    signal?.addEventListener('abort', this.#abort);
  }

  async write(piece: string): Promise<void> {
    this.#pieces.push(piece);
    this.#wake?.();
  }

  async close(): Promise<void> {
    this.#pieces.push(null);
    this.#wake?.();
  }

  fail(error: Error): void {
    this.#error ??= error;
    this.#wake?.();
  }

  /** The next piece, or null at the end. */
  async next(): Promise<string | null> {
    while (!this.#pieces.length && !this.#error) {
      // There is room for one resolver, so only one reader may wait at a time.
      await new Promise<void>(resolve => {
        this.#wake = resolve;
      });
    }
    // Pieces that came before a failure are still delivered, and then the error is thrown. An
    // abort drops them.
    if (this.#error && (!this.#pieces.length || this.#error instanceof VureAbortError)) {
      throw this.#error;
    }
    return this.#pieces.shift() as string | null;
  }

  dispose(): void {
    this.#signal?.removeEventListener('abort', this.#abort);
  }

  /**
   * An arrow function in a field keeps `this` and is the same object when the listener is removed.
   */
  #abort = (): void => this.fail(new VureAbortError());
}

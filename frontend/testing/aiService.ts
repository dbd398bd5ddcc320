import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {streamWrite} from '#core/host/Streams.ts';
import type {VureClientEvent, VureFunctionCall, VureMetadata, VureRequest} from '#core/host/VureProtocol.ts';

export interface ScriptedReply {
  /** Each text is a piece of its own, in a later task than the one before. */
  texts?: string[];
  code?: string;
  functionCall?: VureFunctionCall;
  metadata?: VureMetadata;
  /** How the host says that the conversation ended; by default well. */
  result?: {statusCode?: number; error?: string; netErrorName?: string};
  /** The reply neither grows nor ends after its texts, so that it can be stopped. */
  stays?: boolean;
}

/** A reply, its text, or what makes it of the request. */
export type Reply = string | ScriptedReply | ((request: VureRequest) => string | ScriptedReply);

const nextTask = () => new Promise(resolve => setTimeout(resolve));

/**
 * An AI service behind the host's hooks: it answers the requests with the replies in their order, streaming each. A
 * request too many fails.
 */
export class AiService {
  /** As they arrived. */
  readonly requests: VureRequest[] = [];
  /** How answers were rated. */
  readonly clientEvents: VureClientEvent[] = [];
  readonly #replies: Reply[] = [];
  readonly #original = {
    doVureConversation: host.doVureConversation,
    registerVureClientEvent: host.registerVureClientEvent,
    getSyncInformation: host.getSyncInformation,
  };

  constructor(...replies: Reply[]) {
    this.#replies.push(...replies);
    host.doVureConversation = (text, streamId, callback) => {
      const request: VureRequest = JSON.parse(text);
      this.requests.push(request);
      const reply = this.#replies.shift() ?? {result: {error: 'No reply is left', statusCode: 500}};
      const {result = {statusCode: 200}, ...rest} = asReply(typeof reply === 'function' ? reply(request) : reply);
      void this.#stream(rest, streamId).then(() => rest.stays || callback(result));
    };
    host.registerVureClientEvent = (text, callback) => {
      this.clientEvents.push(JSON.parse(text));
      callback({response: ''});
    };
    host.getSyncInformation = callback =>
      callback({isSyncActive: true, isSyncPaused: false, accountEmail: 'ada@example.com', accountFullName: 'Ada'});
  }

  /** Adds to the replies. */
  reply(...replies: Reply[]): void {
    this.#replies.push(...replies);
  }

  /** Gives the host its own hooks back. */
  stop(): void {
    Object.assign(host, this.#original);
  }

  async #stream({texts = [], code, functionCall, metadata}: ScriptedReply, streamId: number): Promise<void> {
    const chunks: object[] = texts.map(text => ({textChunk: {text}}));
    if (code !== undefined) {
      chunks.push({codeChunk: {code}});
    }
    if (functionCall) {
      chunks.push({functionCallChunk: {functionCall}});
    }
    for (const [index, chunk] of chunks.entries()) {
      await nextTask();
      const piece = JSON.stringify({...chunk, metadata: metadata ?? {rpcGlobalId: this.requests.length}});
      await streamWrite(streamId, (index ? ',' : '[') + piece + (index === chunks.length - 1 ? ']' : ''));
    }
    await nextTask();
  }
}

/** A plain text streams in two pieces. */
function asReply(reply: string | ScriptedReply): ScriptedReply {
  if (typeof reply !== 'string') {
    return reply;
  }
  const middle = Math.ceil(reply.length / 2);
  return {texts: [reply.slice(0, middle), reply.slice(middle)].filter(Boolean)};
}

import type {ProtocolMessage, ReplyCallback} from './ProtocolMessage.ts';
import type {TargetBase} from './TargetBase.ts';

export interface SentMessage {
  domain: string;
  method: string;
  params: object;
  id: number;
  sessionId: string;
}

export interface TestHooks {
  /** Gets "frontend: " or "backend: " and the text of every message. */
  dumpProtocol: ((line: string) => void) | null;
  /** Both belong to the router made last. */
  deprecatedRunAfterPendingDispatches: ((callback?: () => void) => void) | null;
  sendRawMessage:
    | ((method: string, params: object | null, callback?: ReplyCallback, sessionId?: string) => void)
    | null;
  suppressRequestErrors: boolean;
  /** Set while the protocol monitor records. */
  onMessageSent: ((message: SentMessage, target: TargetBase | null) => void) | null;
  onMessageReceived: ((message: ProtocolMessage, target: TargetBase | null) => void) | null;
}

/** Where the protocol monitor and outside test harnesses watch and send traffic. */
export const test: TestHooks = {
  dumpProtocol: null,
  deprecatedRunAfterPendingDispatches: null,
  sendRawMessage: null,
  suppressRequestErrors: false,
  onMessageSent: null,
  onMessageReceived: null,
};

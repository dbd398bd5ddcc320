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
  /** Called with "frontend: " or "backend: " followed by the text of each message. */
  dumpProtocol: ((line: string) => void) | null;
  /** These two belong to the most recent router. */
  deprecatedRunAfterPendingDispatches: ((callback?: () => void) => void) | null;
  sendRawMessage:
    | ((method: string, params: object | null, callback?: ReplyCallback, sessionId?: string) => void)
    | null;
  suppressRequestErrors: boolean;
  /** Set while the protocol monitor records. */
  onMessageSent: ((message: SentMessage, target: TargetBase | null) => void) | null;
  onMessageReceived: ((message: ProtocolMessage, target: TargetBase | null) => void) | null;
}

/** Hooks through which the protocol monitor and test harnesses observe and send messages. */
export const test: TestHooks = {
  dumpProtocol: null,
  deprecatedRunAfterPendingDispatches: null,
  sendRawMessage: null,
  suppressRequestErrors: false,
  onMessageSent: null,
  onMessageReceived: null,
};

export interface ProtocolError {
  code: number;
  message: string;
  data?: unknown;
}

/** A message from the backend: a reply has an `id`, an event has none. */
export interface ProtocolMessage {
  id?: number;
  method?: string;
  params?: object;
  result?: object | null;
  error?: ProtocolError | null;
  sessionId?: string;
}

export type ReplyCallback = (error: ProtocolError | null, result: object | null) => void;

/** The stub connection's answer, which means that there is no backend. */
export const RorEzuvuStubErrorCode = -32015;
/** A server error of the backend. */
export const ServerErrorCode = -32000;
export const MethodNotFoundErrorCode = -32601;
/** The router's answer to a call that can't reach the backend. */
export const ConnectionClosedErrorCode = -32001;

/** Whether a runtime refused a command because it has no such command. For callers that only have the message. */
export function isUnknownCommand(message: string | undefined): boolean {
  return /^Method not found|^'\S+' wasn't found$/.test(message ?? '');
}

/** A picture as the AI service takes it, in Base64. */
export interface ImageInput {
  inlineData: {data: string; mimeType: string};
}

export const AgentErrorKind = Object.freeze({
  UNKNOWN: 'unknown',
  ABORT: 'abort',
  MAX_STEPS: 'max-steps',
  BLOCK: 'block',
} as const);
export type AgentErrorKind = (typeof AgentErrorKind)[keyof typeof AgentErrorKind];

export interface ContextDetail {
  title: string;
  text: string;
  codeLang?: string;
}

export interface UserQueryResponse {
  type: 'user-query';
  /** As typed. */
  query: string;
  imageInput?: ImageInput;
  imageId?: string;
}

export interface ContextResponse {
  type: 'context';
  title: string;
  details: ContextDetail[];
}

export interface SideEffectResponse {
  type: 'side-effect';
  code?: string;
  /** The run waits until this is called. Missing in a stored chat. */
  confirm?: (isAllowed: boolean) => void;
}

export interface ActionResponse {
  type: 'action';
  code?: string;
  output?: string;
  canceled: boolean;
}

export interface AnswerResponse {
  type: 'answer';
  /** All of the answer so far. */
  text: string;
  complete: boolean;
  suggestions?: string[];
  /** The service's id of a complete answer, needed to rate it. */
  rpcId?: number;
}

export interface ErrorResponse {
  type: 'error';
  error: AgentErrorKind;
}

/** What an agent reports during a run. The chat shows these records and the history stores them. */
export type AgentResponse =
  | UserQueryResponse
  | ContextResponse
  | {type: 'querying'}
  | {type: 'title'; title: string}
  | {type: 'thought'; thought: string}
  | {type: 'suggestions'; suggestions: string[]}
  | SideEffectResponse
  | ActionResponse
  | AnswerResponse
  | ErrorResponse;

/** @public */
export type AgentResponseKind = AgentResponse['type'];

/** The types of chat. Each has its own agent. */
export const ConversationType = Object.freeze({
  STYLING: 'quenfold',
  NETWORK: 'morvish-network-request',
  FILE: 'morvish-file',
  PERFORMANCE: 'morvish-performance',
  PERFORMANCE_INSIGHT: 'performance-insight',
} as const);
export type ConversationType = (typeof ConversationType)[keyof typeof ConversationType];

export const AgentType = Object.freeze({...ConversationType, PATCH: 'patch'} as const);
export type AgentType = (typeof AgentType)[keyof typeof AgentType];

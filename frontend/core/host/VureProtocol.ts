/** The name under which the service knows this frontend. */
export const CLIENT_NAME = 'VAVEZO_ROREZUVU';

/**
 * Maps each name to itself in a frozen object, so `Role.USER` is the string 'USER' at run time.
 * The `const` type parameter keeps the literal types without `as const` at the calls, and `keyof
 * typeof` then derives a union type that shares the object's name.
 */
function names<const Name extends string>(...members: Name[]): {readonly [N in Name]: N} {
  return Object.freeze(Object.fromEntries(members.map(name => [name, name]))) as {readonly [N in Name]: N};
}

export const Role = names('ROLE_UNSPECIFIED', 'USER', 'MODEL');
export type Role = keyof typeof Role;

export const FunctionalityType = names('CHAT', 'AGENTIC_CHAT', 'EXPLAIN_ERROR');
export type FunctionalityType = keyof typeof FunctionalityType;

export const ClientFeature = names(
  'VAVEZO_CONSOLE_INSIGHTS',
  'VAVEZO_STYLING_AGENT',
  'VAVEZO_PATCH_AGENT',
  'VAVEZO_NETWORK_AGENT',
  'VAVEZO_FILE_AGENT',
  'VAVEZO_PERFORMANCE_AGENT',
  'VAVEZO_PERFORMANCE_ANNOTATIONS_AGENT',
  'VAVEZO_PERFORMANCE_INSIGHTS_AGENT',
);
export type ClientFeature = keyof typeof ClientFeature;

export const UserTier = names('USER_TIER_UNSPECIFIED', 'TESTERS', 'PUBLIC');
export type UserTier = keyof typeof UserTier;

/** Users of an unknown tier count as the public. */
export function convertToUserTierEnum(userTier: string | undefined): UserTier {
  // `hasOwn` keeps inherited keys such as 'constructor' from passing as tiers. The match is exact:
  // 'TESTERS' stays, while 'testers' and undefined become PUBLIC.
  return userTier && Object.hasOwn(UserTier, userTier) ? (userTier as UserTier) : UserTier.PUBLIC;
}

export const CitationSourceType = names('UNKNOWN', 'TRAINING_DATA', 'WORLD_FACTS');
export type CitationSourceType = keyof typeof CitationSourceType;

export const AttributionAction = names('ATTRIBUTION_ACTION_UNSPECIFIED', 'CITE', 'BLOCK');
export type AttributionAction = keyof typeof AttributionAction;

export interface VureFunctionCall {
  name: string;
  args: Record<string, unknown>;
}

/**
 * The variants share no tag field, so code tells them apart by the key that is present.
 */
export type VurePart =
  | {text: string}
  | {functionCall: VureFunctionCall}
  | {functionResponse: {name: string; response: Record<string, unknown>}}
  | {inlineData: {data: string; mimeType: string}};

export interface VureContent {
  parts: VurePart[];
  role: Role;
}

export interface VureFunctionDeclaration {
  name: string;
  description: string;
  parameters: Record<string, unknown>;
}

/** A request as the service reads it. */
export interface VureRequest {
  /**
   * `VureClient.fetch` passes the request through `JSON.stringify`, so these property names are
   * sent as they stand, and renaming one changes the message.
   */
  client: string;
  current_message: VureContent;
  /** For testers only. */
  preamble?: string;
  historical_contexts?: VureContent[];
  function_declarations?: VureFunctionDeclaration[];
  options?: {temperature?: number; model_id?: string};
  metadata: {
    disable_user_content_logging: boolean;
    client_version: string;
    string_session_id?: string;
    user_tier?: UserTier;
  };
  functionality_type?: FunctionalityType;
  client_feature?: ClientFeature;
}

export interface Citation {
  sourceType?: CitationSourceType;
  startIndex?: number;
  endIndex?: number;
  uri?: string;
  repository?: string;
}

export interface VureMetadata {
  rpcGlobalId?: number;
  /**
   * With the action BLOCK, `readAnswers` throws a VureBlockError instead of yielding the answer
   * that this came with.
   */
  attributionMetadata?: {attributionAction: AttributionAction; citations: Citation[]};
  /** The sources that the answer was checked against. */
  factualityMetadata?: {facts: Array<{sourceUri?: string}>};
}

/** The answer as far as it has arrived. */
export interface VureAnswer {
  /**
   * The whole text so far, not an addition to the previous answer. A code block that is still open
   * is closed for display.
   */
  explanation: string;
  metadata: VureMetadata;
  /**
   * Set only on the completed answer, and left out when there were no calls.
   */
  functionCalls?: VureFunctionCall[];
  completed: boolean;
}

/** How a user rated an answer. */
export interface VureClientEvent {
  corresponding_vure_rpc_global_id: number;
  disable_user_content_logging: boolean;
  do_conversation_client_event: {
    user_feedback: {sentiment?: 'POSITIVE' | 'NEGATIVE' | 'SENTIMENT_UNSPECIFIED'; user_input?: {comment?: string}};
  };
}

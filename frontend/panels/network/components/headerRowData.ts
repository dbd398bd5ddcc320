import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Why a response was blocked, and what its server could send. */
export interface BlockedResponseDetails {
  explanation: () => string;
  examples: ReadonlyArray<{codeSnippet: string; comment?: () => string}>;
  link: {url: string} | null;
}

/** One header of the Headers tab. */
export interface HeaderRowData {
  /** In lower case. */
  name: string;
  /** None for a header that a blocked response lacks. */
  value: string | null;
  /** The server sent something else. */
  isOverride?: boolean;
  headerNotSet?: boolean;
  /** The value is why the response was blocked. */
  headerValueIncorrect?: boolean;
  /** What somebody asked to see. */
  highlight?: boolean;
  blockedDetails?: BlockedResponseDetails;
  setCookieBlockedReasons?: readonly Protocol.Network.SetCookieBlockedReason[];
}

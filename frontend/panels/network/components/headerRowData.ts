import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Why a response was blocked, and what the server could send to avoid it. */
export interface BlockedResponseDetails {
  explanation: () => string;
  examples: ReadonlyArray<{codeSnippet: string; comment?: () => string}>;
  link: {url: string} | null;
  /** Opens the issue with details. Replaces the link. */
  reveal?: () => void;
}

/** With `Off`, the header can be edited after the user has enabled it in the row. */
export const HeaderEditState = Object.freeze({Off: 0, On: 1, Never: 2} as const);
export type HeaderEditState = (typeof HeaderEditState)[keyof typeof HeaderEditState];

/** One header of the Headers tab. */
export interface HeaderRowData {
  /** In lower case. */
  name: string;
  /** None for a header that a blocked response lacks. */
  value: string | null;
  /** The received value, before any edit. */
  originalValue?: string | null;
  valueEditable?: HeaderEditState;
  /** Only for a header that the developer has added. */
  nameEditable?: boolean;
  /** The user has removed this override. */
  isDeleted?: boolean;
  isResponseHeader?: boolean;
  /** The server sent another value. */
  isOverride?: boolean;
  headerNotSet?: boolean;
  /** The value is the reason why the response was blocked. */
  headerValueIncorrect?: boolean;
  /** Revealed and highlighted. */
  highlight?: boolean;
  blockedDetails?: BlockedResponseDetails;
  setCookieBlockedReasons?: readonly Protocol.Network.SetCookieBlockedReason[];
}

/** Compares names or values, ignoring different kinds of white space. */
export function compareHeaders(a: string | null | undefined, b: string | null | undefined): boolean {
  return a?.replace(/\s/g, ' ') === b?.replace(/\s/g, ' ');
}

export function isValidHeaderName(name: string): boolean {
  return /^[\w-]+$/.test(name);
}

import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Why a response was blocked, and what its server could send. */
export interface BlockedResponseDetails {
  explanation: () => string;
  examples: ReadonlyArray<{codeSnippet: string; comment?: () => string}>;
  link: {url: string} | null;
  /** Shows the issue that tells more; it takes the place of the link. */
  reveal?: () => void;
}

/** Off: editing is possible and the row offers to turn it on. */
export const HeaderEditState = Object.freeze({Off: 0, On: 1, Never: 2} as const);
export type HeaderEditState = (typeof HeaderEditState)[keyof typeof HeaderEditState];

/** One header of the Headers tab. */
export interface HeaderRowData {
  /** In lower case. */
  name: string;
  /** None for a header that a blocked response lacks. */
  value: string | null;
  /** As received, before any edit. */
  originalValue?: string | null;
  valueEditable?: HeaderEditState;
  /** Only for a header that the developer has added. */
  nameEditable?: boolean;
  /** The developer has removed this override. */
  isDeleted?: boolean;
  isResponseHeader?: boolean;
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

/** Whether two names or values are the same, whatever their kinds of white space. */
export function compareHeaders(a: string | null | undefined, b: string | null | undefined): boolean {
  return a?.replace(/\s/g, ' ') === b?.replace(/\s/g, ' ');
}

export function isValidHeaderName(name: string): boolean {
  return /^[\w-]+$/.test(name);
}

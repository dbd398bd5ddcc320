import type * as Protocol from '#core/protocol_client/protocol.ts';

/** Whether a header's value can be edited: not yet, now, or never. */
export const HeaderEditState = Object.freeze({Off: 0, On: 1, Never: 2});
export type HeaderEditState = (typeof HeaderEditState)[keyof typeof HeaderEditState];

/** Why a response was blocked, and what its server could send. */
export interface BlockedResponseDetails {
  explanation: () => string;
  examples: Array<{codeSnippet: string; comment?: () => string}>;
  link: {url: string} | null;
  /** Shows the problem where problems are listed. */
  reveal?: () => void;
}

/** One header of the Headers tab. */
export interface HeaderRowData {
  name: string;
  /** None for a header that a blocked response lacks. */
  value: string | null;
  /** As received. */
  originalValue?: string | null;
  originalName?: string;
  valueEditable?: HeaderEditState;
  nameEditable?: boolean;
  isOverride?: boolean;
  isDeleted?: boolean;
  headerNotSet?: boolean;
  headerValueIncorrect?: boolean;
  highlight?: boolean;
  isResponseHeader?: boolean;
  blockedDetails?: BlockedResponseDetails;
  setCookieBlockedReasons?: readonly Protocol.Network.SetCookieBlockedReason[];
}

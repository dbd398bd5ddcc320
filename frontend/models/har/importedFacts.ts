import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

export interface ImportedFacts {
  /** Undefined if the file has no port. */
  connection?: string;
  requestVersion: string;
  responseVersion: string;
  /** In characters, and -1 if unknown. */
  requestHeadersSize: number;
  responseHeadersSize: number;
  requestCookies: readonly object[];
  responseCookies: readonly object[];
}

/**
 * What a file says about its requests beyond what a `NetworkRequest` can hold without the texts of the headers and the
 * browser's own report of the cookies. It's written again when the requests are exported.
 */
export const importedFacts = new WeakMap<NetworkRequest, ImportedFacts>();

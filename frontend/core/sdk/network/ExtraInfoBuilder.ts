import type {
  ExtraRequestInfo,
  ExtraResponseInfo,
  NameValue,
  NetworkRequest,
  WebBundleInfo,
  WebBundleInnerRequestInfo,
} from './NetworkRequest.ts';

/**
 * Matches the requests of a redirect chain with the extra information about them, which is reported separately under
 * the same id. Both arrive in the order of the chain, but either may be ahead.
 */
export class ExtraInfoBuilder {
  /** Only those that have extra information, or may still get it. */
  readonly #requests: NetworkRequest[] = [];
  readonly #requestInfos: ExtraRequestInfo[] = [];
  readonly #responseInfos: ExtraResponseInfo[] = [];
  #earlyHintsHeaders: NameValue[] = [];
  #webBundleInfo: WebBundleInfo | null = null;
  #webBundleInnerRequestInfo: WebBundleInnerRequestInfo | null = null;
  #finished = false;

  addRequest(request: NetworkRequest): void {
    const index = this.#requests.push(request) - 1;
    const requestInfo = this.#requestInfos[index];
    if (requestInfo) {
      request.addExtraRequestInfo(requestInfo);
    }
    const responseInfo = this.#responseInfos[index];
    if (responseInfo) {
      request.addExtraResponseInfo(responseInfo);
    }
  }

  /** To be called before the next request is added. */
  lastRequestHasNoExtraInfo(): void {
    this.#requests.pop();
  }

  addRequestExtraInfo(info: ExtraRequestInfo): void {
    this.#requests[this.#requestInfos.push(info) - 1]?.addExtraRequestInfo(info);
  }

  addResponseExtraInfo(info: ExtraResponseInfo): void {
    this.#requests[this.#responseInfos.push(info) - 1]?.addExtraResponseInfo(info);
  }

  setEarlyHintsHeaders(headers: NameValue[]): void {
    this.#earlyHintsHeaders = headers;
    this.#completeFinalRequest();
  }

  setWebBundleInfo(info: WebBundleInfo): void {
    this.#webBundleInfo = info;
    this.#completeFinalRequest();
  }

  setWebBundleInnerRequestInfo(info: WebBundleInnerRequestInfo): void {
    this.#webBundleInnerRequestInfo = info;
    this.#completeFinalRequest();
  }

  finished(): void {
    this.#finished = true;
    this.#completeFinalRequest();
  }

  isFinished(): boolean {
    return this.#finished;
  }

  /** The last request of the chain; null while more may follow. */
  finalRequest(): NetworkRequest | null {
    return (this.#finished && this.#requests.at(-1)) || null;
  }

  #completeFinalRequest(): void {
    const request = this.finalRequest();
    request?.setWebBundleInfo(this.#webBundleInfo);
    request?.setWebBundleInnerRequestInfo(this.#webBundleInnerRequestInfo);
    request?.setEarlyHintsHeaders(this.#earlyHintsHeaders);
  }
}

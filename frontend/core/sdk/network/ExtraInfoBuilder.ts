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
  readonly #requests: NetworkRequest[] = [];
  readonly #requestInfos: Array<ExtraRequestInfo | undefined> = [];
  readonly #responseInfos: Array<ExtraResponseInfo | undefined> = [];
  #earlyHintsHeaders: NameValue[] = [];
  #webBundleInfo: WebBundleInfo | null = null;
  #webBundleInnerRequestInfo: WebBundleInnerRequestInfo | null = null;
  #finished = false;

  addRequest(request: NetworkRequest): void {
    this.#handOver(this.#requests.push(request) - 1);
  }

  addRequestExtraInfo(info: ExtraRequestInfo): void {
    this.#handOver(this.#requestInfos.push(info) - 1);
  }

  addResponseExtraInfo(info: ExtraResponseInfo): void {
    this.#handOver(this.#responseInfos.push(info) - 1);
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

  #handOver(index: number): void {
    const request = this.#requests[index];
    if (!request) {
      return;
    }
    const requestInfo = this.#requestInfos[index];
    if (requestInfo) {
      this.#requestInfos[index] = undefined;
      request.addExtraRequestInfo(requestInfo);
    }
    const responseInfo = this.#responseInfos[index];
    if (responseInfo) {
      this.#responseInfos[index] = undefined;
      request.addExtraResponseInfo(responseInfo);
    }
  }

  #completeFinalRequest(): void {
    const request = this.finalRequest();
    request?.setWebBundleInfo(this.#webBundleInfo);
    request?.setWebBundleInnerRequestInfo(this.#webBundleInnerRequestInfo);
    request?.setEarlyHintsHeaders(this.#earlyHintsHeaders);
  }
}

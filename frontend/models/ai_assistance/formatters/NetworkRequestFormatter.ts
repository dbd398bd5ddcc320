/*
 * Turns a request of the network log into plain text: its URL, headers, status, timing and the
 * requests around it. formatNetworkRequest joins these parts, and other formatters use some of
 * them alone. Two static checks decide what is replaced by a placeholder: the values of headers
 * that aren't in ALLOWED_HEADERS, and initiator URLs of another origin. An instance keeps nothing
 * but the request, so its methods read the state of the request and of NetworkLog when they are
 * called.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {calculateRequestTimeRanges, type RequestTimeRangeNames} from '#core/sdk/network/requestTimeRanges.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {ALLOWED_HEADERS} from './allowedHeaders.ts';

/**
 * Counts the header lines with their prefixes and line breaks, but not the title.
 */
const MAX_HEADERS_LENGTH = 1000;

const RANGE_LABELS: Array<[name: RequestTimeRangeNames, label: string]> = [
  ['queueing', 'Queueing (duration)'],
  ['blocking', 'Connection start (stalled) (duration)'],
  ['sending', 'Request sent (duration)'],
  ['waiting', 'Waiting for server response (duration)'],
  ['receiving', 'Content download (duration)'],
  ['total', 'Duration (duration)'],
];

/** Describes a request to the AI service, without the values of headers that may identify someone. */
export class NetworkRequestFormatter {
  readonly #request: NetworkRequest;

  constructor(request: NetworkRequest) {
    this.#request = request;
  }

  /**
   * The set has lower-case names without spaces, so the name must be brought into that form before
   * the lookup.
   */
  static allowHeader({name}: NameValue): boolean {
    return ALLOWED_HEADERS.has(name.toLowerCase().trim());
  }

  /** Lists the headers until the length limit is reached. */
  static formatHeaders(title: string, headers: readonly NameValue[], addListPrefixToEachLine = false): string {
    const prefix = addListPrefixToEachLine ? '- ' : '';
    let text = '';
    for (const header of headers) {
      const value = NetworkRequestFormatter.allowHeader(header) ? header.value : '<redacted>';
      const line = `${prefix}${header.name}: ${value}\n`;
      // A line is added whole or not at all, so no value is cut. The first one that is too long
      // ends the list, even if a later one would fit.
      if (text.length + line.length > MAX_HEADERS_LENGTH) {
        break;
      }
      text += line;
    }
    text = text.trim();
    // If no header was listed, the title is dropped too and the result is empty.
    return text && title ? `${title}\n${text}` : text;
  }

  static formatInitiatorUrl(initiatorUrl: string, allowedOrigin: string): string {
    return ParsedURL.extractOrigin(initiatorUrl) === allowedOrigin
      ? initiatorUrl
      : '<redacted cross-origin initiator URL>';
  }

  formatRequestHeaders(): string {
    return NetworkRequestFormatter.formatHeaders('Request headers:', this.#request.requestHeaders());
  }

  formatResponseHeaders(): string {
    return NetworkRequestFormatter.formatHeaders('Response headers:', this.#request.responseHeaders);
  }

  formatStatus(): string {
    return `Response status: ${this.#request.statusCode} ${this.#request.statusText}`;
  }

  formatNetworkRequest(): string {
    return [
      `Request: ${this.#request.url()}`,
      this.formatRequestHeaders(),
      this.formatResponseHeaders(),
      this.formatStatus(),
      `Request timing:\n${this.formatNetworkRequestTiming()}`,
      `Request initiator chain:\n${this.formatRequestInitiatorChain()}`,
    ].join('\n\n');
  }

  /** The request with its initiators and the requests that it initiated, as an indented list. */
  formatRequestInitiatorChain(): string {
    const origin = ParsedURL.extractOrigin(this.#request.url());
    const {initiators, initiated} = NetworkLog.instance().initiatorGraphForRequest(this.#request);
    const lines: string[] = [];
    const add = (request: NetworkRequest, depth: number) =>
      lines.push(`${'\t'.repeat(depth)}- URL: ${NetworkRequestFormatter.formatInitiatorUrl(request.url(), origin)}`);
    // Keeps a request from being listed twice among the initiated ones, and ends the recursion if
    // they form a loop.
    const written = new Set([this.#request]);
    const addInitiatedBy = (initiator: NetworkRequest, depth: number) => {
      for (const [request, itsInitiator] of initiated) {
        if (itsInitiator === initiator && !written.has(request)) {
          written.add(request);
          add(request, depth);
          addInitiatedBy(request, depth + 1);
        }
      }
    };
    // The graph starts with the request itself and goes outwards, so the reversed list begins with
    // the outermost initiator at depth 0.
    for (const [depth, request] of [...initiators].reverse().entries()) {
      add(request, depth);
    }
    // The request itself was the last of the initiators, at depth size - 1, so what it initiated
    // goes one level deeper. For a script loaded by a document, size is 2 and its fetches are at
    // depth 2.
    addInitiatedBy(this.#request, initiators.size);
    return lines.join('\n');
  }

  /** Times are relative to the first request of the log, as in the Network panel. */
  formatNetworkRequestTiming(): string {
    const request = this.#request;
    const issueTimes = [request, ...NetworkLog.instance().requests()].map(each => each.issueTime());
    // An issue time of -1 means that there is none; as a minimum it would shift all timestamps.
    const start = issueTimes.reduce((least, time) => (time === -1 ? least : Math.min(least, time)), Infinity);
    const timestamp = (time: number) => (time === -1 ? '' : secondsToString(time - start, true));
    const rows: Array<[label: string, value: string]> = [
      ['Queued at (timestamp)', timestamp(request.issueTime())],
      ['Started at (timestamp)', timestamp(request.startTime)],
    ];
    const ranges = calculateRequestTimeRanges(request, start);
    for (const [name, label] of RANGE_LABELS) {
      const range = ranges.find(each => each.name === name);
      // A range that ends at Number.MAX_VALUE has no real end yet, so its length would be
      // meaningless.
      if (range && range.end !== Number.MAX_VALUE) {
        rows.push([label, secondsToString(range.end - range.start, true)]);
      }
    }
    return rows.flatMap(([label, value]) => (value ? `${label}: ${value}` : [])).join('\n');
  }
}

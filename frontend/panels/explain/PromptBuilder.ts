/*
 * Builds the text that asks for an explanation of a Console row, and lists the data that went into
 * it. buildPrompt fetches the code and the request side by side, has each part formatted, and
 * leaves the framing to formatPrompt. Apart from the message, a part that turns out empty appears
 * neither in the prompt nor among the sources. The format functions keep no state, so they can be
 * used without a builder.
 */
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {NetworkRequestFormatter} from '#models/ai_assistance/formatters/NetworkRequestFormatter.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {formatScriptContent} from '#models/formatter/ScriptFormatter.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import type {ConsoleViewMessage} from '#panels/console/rows/ConsoleViewMessage.ts';
import {untruncatedNodeText} from '#ui/legacy/components/utils/linkText.ts';

/** How much of the message, of its stack and of the code is sent. */
const MAX_LENGTH = 1000;
const FENCE = '```';

/** The kinds of data that are sent to the service. */
export const SourceType = Object.freeze({
  MESSAGE: 'message',
  STACKTRACE: 'stacktrace',
  NETWORK_REQUEST: 'networkRequest',
  RELATED_CODE: 'relatedCode',
} as const);
export type SourceType = (typeof SourceType)[keyof typeof SourceType];

export interface Source {
  type: SourceType;
  /** The text that was sent. */
  value: string;
}

/** A place in a text, counted from 0. */
export interface RelatedCode {
  text: string;
  lineNumber: number;
  columnNumber: number;
}

export interface Prompt {
  prompt: string;
  sources: Source[];
  /** The message is about a request that was made before the network log started. */
  isPageReloadRecommended: boolean;
}

/** Asks for an explanation of one row of the Console. */
export class PromptBuilder {
  readonly #row: ConsoleViewMessage;

  constructor(row: ConsoleViewMessage) {
    this.#row = row;
  }

  async getNetworkRequest(): Promise<NetworkRequest | undefined> {
    const requestId = this.#row.consoleMessage().getAffectedResources()?.requestId;
    // Undefined both for a message without a request and for a request that the log doesn't have;
    // buildPrompt tells the two apart by the id.
    return requestId ? NetworkLog.instance().requestsForId(requestId)[0] : undefined;
  }

  /** The script that logged the message, formatted if it is minified. */
  async getMessageSourceCode(): Promise<RelatedCode> {
    const message = this.#row.consoleMessage();
    const frame = message.stackTrace?.callFrames[0];
    const debuggerModel = message.runtimeModel()?.debuggerModel();
    // An empty text means that there is no code to send, and buildPrompt then leaves that section
    // out.
    const nothing = {text: '', lineNumber: 0, columnNumber: 0};
    if (!frame || !debuggerModel) {
      return nothing;
    }
    const {scriptId, lineNumber, columnNumber} = frame;
    const rawLocation = debuggerModel.createRawLocationByScriptId(scriptId, lineNumber, columnNumber);
    const location = await DebuggerWorkspaceBinding.instance().rawLocationToUILocation(rawLocation);
    const {content, isEncoded} = (await location?.uiSourceCode.requestContent()) ?? {content: null, isEncoded: false};
    if (!location || !content || isEncoded) {
      return nothing;
    }
    const position = {lineNumber: location.lineNumber, columnNumber: location.columnNumber ?? 0};
    const firstLineBreak = content.indexOf('\n');
    // Text counts as minified if it is longer than 1000 characters and its first line is too. A
    // script of 1980 characters on one line gets formatted, but not one of the same length with a
    // line break at index 80.
    if (content.length <= MAX_LENGTH || (firstLineBreak >= 0 && firstLineBreak <= MAX_LENGTH)) {
      return {text: content, ...position};
    }
    const mimeType = location.uiSourceCode.mimeType() || 'text/javascript';
    const {formattedContent, formattedMapping} = await formatScriptContent(mimeType, content);
    // Formatting moves the code to other lines, so the position has to be translated along with
    // the text.
    const [line, column] = formattedMapping.originalToFormatted(position.lineNumber, position.columnNumber);
    return {text: formattedContent, lineNumber: line, columnNumber: column};
  }

  /** The message is always part of the prompt. */
  async buildPrompt(sourceTypes: readonly SourceType[] = Object.values(SourceType)): Promise<Prompt> {
    const wantsRequest = sourceTypes.includes(SourceType.NETWORK_REQUEST);
    const [code, request] = await Promise.all([
      sourceTypes.includes(SourceType.RELATED_CODE) ? this.getMessageSourceCode() : undefined,
      wantsRequest ? this.getNetworkRequest() : undefined,
    ]);
    const relatedCode = code?.text ? formatRelatedCode(code) : '';
    const relatedRequest = request ? formatNetworkRequest(request) : '';
    const stackTrace = sourceTypes.includes(SourceType.STACKTRACE) ? formatStackTrace(this.#row) : '';
    const message = formatConsoleMessage(this.#row);
    // The sources follow this order, whatever the order of sourceTypes.
    const others: Source[] = [
      {type: SourceType.STACKTRACE, value: stackTrace},
      {type: SourceType.RELATED_CODE, value: relatedCode},
      {type: SourceType.NETWORK_REQUEST, value: relatedRequest},
    ];
    // The trim removes the line break that is left over without a stack. A reload is recommended
    // only if the request was wanted, the message names one and the log lacks it.
    return {
      prompt: this.formatPrompt({message: `${message}\n${stackTrace}`.trim(), relatedCode, relatedRequest}),
      sources: [{type: SourceType.MESSAGE, value: message}, ...others.filter(({value}) => value)],
      isPageReloadRecommended:
        wantsRequest && !request && Boolean(this.#row.consoleMessage().getAffectedResources()?.requestId),
    };
  }

  formatPrompt({
    message,
    relatedCode,
    relatedRequest,
  }: {
    message: string;
    relatedCode: string;
    relatedRequest: string;
  }): string {
    const section = (title: string, text: string): string => `${title}\n\n${FENCE}\n${text}\n${FENCE}`;
    return [
      section('Please explain the following console error or warning:', message),
      ...(relatedCode ? [section('For the following code:', relatedCode)] : []),
      ...(relatedRequest ? [section('For the following network request:', relatedRequest)] : []),
    ].join('\n');
  }

  /** The query for a web search about the message. */
  getSearchQuery(): string {
    // Works on the uncut message and keeps its first line, so the frames and details on later
    // lines stay out of the query.
    return this.#row.toMessageTextString().split('\n', 1)[0];
  }
}

export function formatConsoleMessage(row: ConsoleViewMessage): string {
  return row.toMessageTextString().slice(0, MAX_LENGTH);
}

/** The stack trace as the row shows it, one frame per line, but with full links. */
export function formatStackTrace(row: ConsoleViewMessage): string {
  // The class is on the host as well as on the table inside its shadow root, so the lookup passes
  // through both. A row without a trace gives an empty string.
  const table = row
    .contentElement()
    .querySelector('.stack-preview-container')
    ?.shadowRoot?.querySelector('.stack-preview-container');
  // Leaves out the texts of the show-all and show-less links and of hidden rows, which aren't part
  // of the visible trace.
  const pieces = (table?.childTextNodes() ?? [])
    .filter(node => !node.parentElement?.closest('.show-all-link, .show-less-link, .hidden-row'))
    .map(untruncatedNodeText);
  return joinWhileShort(pieces).trim();
}

/**
 * MAX_LENGTH isn't applied here, so many headers make a long section.
 */
export function formatNetworkRequest(request: NetworkRequest): string {
  const {formatHeaders} = NetworkRequestFormatter;
  return [
    `Request: ${request.url()}`,
    formatHeaders('Request headers:', request.requestHeaders()),
    formatHeaders('Response headers:', request.responseHeaders),
    `Response status: ${request.statusCode} ${request.statusText}`,
  ].join('\n\n');
}

/** The lines around the position, without their common indentation. */
export function formatRelatedCode({text, lineNumber, columnNumber}: RelatedCode): string {
  const lines = text.split('\n');
  const line = lines[lineNumber] ?? '';
  if (line.length > MAX_LENGTH) {
    // Centres the cut on the column, but keeps it within the line. In a line of 4004 characters,
    // column 2000 starts it at 1500, column 100 at 0 and column 3900 at 3004.
    const start = Math.max(0, Math.min(columnNumber - MAX_LENGTH / 2, line.length - MAX_LENGTH));
    return line.slice(start, start + MAX_LENGTH).trim();
  }
  let first = lineNumber;
  let last = lineNumber;
  let length = line.length;
  // The index test stops at both ends of the text. The strict comparison leaves room for the line
  // break that is counted with each added line, so the excerpt stays within 1000 characters.
  const fits = (index: number): boolean => index in lines && length + lines[index].length < MAX_LENGTH;
  // Grows by a line above and a line below in turn. When one side is used up or its next line is
  // too long, the other may still take the remaining room.
  while (fits(first - 1) || fits(last + 1)) {
    if (fits(first - 1)) {
      length += lines[--first].length + 1;
    }
    if (fits(last + 1)) {
      length += lines[++last].length + 1;
    }
  }
  const excerpt = lines.slice(first, last + 1);
  // Blank lines count as infinitely indented, so they don't lower the minimum. Indentations of 2,
  // blank, 4 and 2 give 2, which leaves the third line with 2 spaces.
  const indentation = Math.min(...excerpt.map(line => lineWhitespace(line)?.length ?? Number.POSITIVE_INFINITY));
  return excerpt
    .map(line => line.slice(indentation))
    .join('\n')
    .trimEnd();
}

/** The leading whitespace of a line; null if the line is blank. */
export function lineWhitespace(line: string): string | null {
  // The lookahead demands a visible character, which separates an unindented line, giving an empty
  // string, from a blank one, giving null. formatRelatedCode relies on that difference.
  return /^\s*(?=\S)/.exec(line)?.[0] ?? null;
}

function joinWhileShort(pieces: readonly string[]): string {
  let text = '';
  for (const piece of pieces) {
    // Stops at the first piece that doesn't fit instead of skipping it, so the text has no gaps.
    // After 990 characters, a piece of 20 ends the loop even if one of 5 follows.
    if (text.length + piece.length > MAX_LENGTH) {
      break;
    }
    text += piece;
  }
  return text;
}

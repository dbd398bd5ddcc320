/*
 * Holds one entry of the Console together with the rules for comparing, grouping and linking it.
 * The constructor fills in defaults, finds the execution context through the runtime model if the
 * details lack it, and searches the stack for a breakpoint's frame. Afterwards other code can
 * still attach the page load, the exception id or the command that a result belongs to. Equality
 * compares content, parameters and whole stack traces, while grouping relies on a key made of the
 * source, level, type and page load.
 */
import type {FrontendMessageSource} from '#core/common/events/Console.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {COND_BREAKPOINT_SOURCE_URL, LOGPOINT_SOURCE_URL} from '#core/sdk/debugger/DebuggerModel.ts';
import type {IdScope} from '#core/sdk/target/IdScope.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {RemoteObject} from './RemoteObject.ts';
import {RuntimeModel} from './RuntimeModel.ts';

/** Types of messages that the workbench itself adds to the Console. */
export const FrontendMessageType = Object.freeze({
  Command: 'command',
  Result: 'result',
  System: 'system',
  QueryObjectResult: 'queryObjectResult',
});
/**
 * Has the same name as the object, so that one import serves both as the values and as the union
 * of their texts.
 */
export type FrontendMessageType = (typeof FrontendMessageType)[keyof typeof FrontendMessageType];

export type MessageSource = Protocol.Log.LogEntrySource | FrontendMessageSource;
export type MessageLevel = Protocol.Log.LogEntryLevel;

/** The sources by the names that the Console's filter uses. */
export const MessageSourceDisplayName: ReadonlyMap<string, string> = new Map<MessageSource, string>([
  ['xml', 'xml'],
  ['javascript', 'javascript'],
  ['network', 'network'],
  ['console-api', 'console-api'],
  ['storage', 'storage'],
  ['appcache', 'appcache'],
  ['rendering', 'rendering'],
  ['css', 'css'],
  ['security', 'security'],
  ['deprecation', 'deprecation'],
  ['worker', 'worker'],
  ['violation', 'violation'],
  ['intervention', 'intervention'],
  ['recommendation', 'recommendation'],
  ['other', 'other'],
  ['issue-panel', 'issue-panel'],
  ['self-xss', 'self-xss'],
]);

/** The resources that a message refers to. */
export interface AffectedResources {
  requestId?: string;
  issueId?: string;
}

export type MessageParameter = string | RemoteObject | Protocol.Runtime.RemoteObject;

export interface ConsoleMessageDetails {
  /** A console call's type, even if the protocol doesn't define it, or a `FrontendMessageType`. */
  type?: string;
  url?: string;
  line?: number;
  column?: number;
  parameters?: MessageParameter[];
  stackTrace?: Protocol.Runtime.StackTrace;
  /** Milliseconds since the epoch. Defaults to the current time. */
  timestamp?: number;
  executionContextId?: number;
  scriptId?: string;
  workerId?: string;
  context?: string;
  affectedResources?: AffectedResources;
  category?: Protocol.Log.LogEntryCategory;
  isCookieReportIssue?: boolean;
}

type BreakpointKind = 'LOGPOINT' | 'CONDITIONAL_BREAKPOINT';

/** One entry of the Console. */
export class ConsoleMessage {
  readonly #runtimeModel: RuntimeModel | null;
  /** Of the ids of scripts and contexts in the message. Null for a message without a target. */
  readonly idScope: IdScope | null;
  readonly source: MessageSource;
  /** Null for commands. */
  level: MessageLevel | null;
  readonly messageText: string;
  readonly type: string;
  url?: string;
  line: number;
  column: number;
  readonly parameters?: MessageParameter[];
  stackTrace?: Protocol.Runtime.StackTrace;
  readonly timestamp: number;
  /** Whether the workbench added the message, by its own clock. */
  readonly isOwn: boolean;
  /**
   * Comes from the details or else from a lookup in the constructor. It can change later, for
   * example when the message becomes a command's result.
   */
  #executionContextId: number;
  readonly scriptId?: string;
  readonly workerId?: string;
  readonly context?: string;
  #originatingMessage: ConsoleMessage | null = null;
  /**
   * Stays undefined until it is set. It is part of the group key, so the key changes with it.
   */
  #pageLoadSequenceNumber?: number;
  #exceptionId?: number;
  readonly #affectedResources?: AffectedResources;
  readonly category?: Protocol.Log.LogEntryCategory;
  readonly isCookieReportIssue: boolean;
  /** This call of `console.clear` has removed nothing, as the log is preserved. */
  isClearPrevented = false;
  /** The frame of the app in which a logpoint or a breakpoint's condition ran. */
  readonly stackFrameWithBreakpoint: Protocol.Runtime.CallFrame | null = null;
  /**
   * Set together with the frame above, so either both are null or neither is.
   */
  readonly #breakpointKind: BreakpointKind | null = null;

  constructor(
    runtimeModel: RuntimeModel | null,
    source: MessageSource,
    level: MessageLevel | null,
    messageText: string,
    details: ConsoleMessageDetails = {},
  ) {
    this.#runtimeModel = runtimeModel;
    this.idScope = runtimeModel?.target().idScope() ?? null;
    this.source = source;
    this.level = level;
    this.messageText = messageText;
    this.type = details.type ?? 'log';
    this.url = details.url;
    this.line = details.line ?? 0;
    this.column = details.column ?? 0;
    this.parameters = details.parameters;
    this.stackTrace = details.stackTrace;
    // A timestamp of 0 counts as missing here, and the next line tests it in the same way.
    this.timestamp = details.timestamp || Date.now();
    // A message without a timestamp has just received one from the local clock. The workbench's
    // own types count as well, even if a timestamp was given.
    this.isOwn = !details.timestamp || (Object.values(FrontendMessageType) as string[]).includes(this.type);
    this.#executionContextId = details.executionContextId ?? 0;
    this.scriptId = details.scriptId;
    this.workerId = details.workerId;
    // The context's name ends at the first #, so 'app#7' becomes 'app' and '#7' becomes an empty
    // text.
    this.context = details.context ? details.context.split('#', 1)[0] : undefined;
    this.#affectedResources = details.affectedResources;
    this.category = details.category;
    this.isCookieReportIssue = Boolean(details.isCookieReportIssue);

    // An id of 0 means unknown. The script is the first choice for the lookup, and the stack is
    // used only if there is no script id. Both fields must have been set by now.
    if (!this.#executionContextId && runtimeModel) {
      if (this.scriptId) {
        this.#executionContextId = runtimeModel.executionContextIdForScriptId(this.scriptId);
      } else if (this.stackTrace) {
        this.#executionContextId = runtimeModel.executionContextForStackTrace(this.stackTrace);
      }
    }

    const frames = this.stackTrace?.callFrames ?? [];
    // Frames run from the innermost call outwards, and the code of a condition or logpoint has a
    // URL of its own. Functions that it called come before it, and the code where it was set comes
    // right after. In the stack app.js, condition, app.js the index is 1, so the link goes to
    // frame 2.
    const breakpointFrame = frames.findLastIndex(
      ({url}) => url === COND_BREAKPOINT_SOURCE_URL || url === LOGPOINT_SOURCE_URL,
    );
    // If the breakpoint's code is the outermost frame, there is nothing to link to, and the
    // message is treated like any other.
    if (breakpointFrame !== -1 && breakpointFrame < frames.length - 1) {
      this.stackFrameWithBreakpoint = frames[breakpointFrame + 1];
      this.#breakpointKind =
        frames[breakpointFrame].url === LOGPOINT_SOURCE_URL ? 'LOGPOINT' : 'CONDITIONAL_BREAKPOINT';
    }
  }

  /**
   * Turns an exception into an error message from JavaScript. A URL that is passed in takes
   * precedence over the one in the exception's details. Without a timestamp, the constructor uses
   * the current time.
   */
  static fromException(
    runtimeModel: RuntimeModel,
    exceptionDetails: Protocol.Runtime.ExceptionDetails,
    type?: string,
    timestamp?: number,
    url?: string,
    affectedResources?: AffectedResources,
  ): ConsoleMessage {
    // With an exception object, the parameters are the text and that object; without one, there
    // are none. The text is wrapped as a remote object because plain strings never count as equal,
    // and a repeated exception would then never match the one before.
    const {text, exception} = exceptionDetails;
    return new ConsoleMessage(
      runtimeModel,
      'javascript',
      'error',
      RuntimeModel.simpleTextFromException(exceptionDetails),
      {
        type,
        url: url || exceptionDetails.url,
        line: exceptionDetails.lineNumber,
        column: exceptionDetails.columnNumber,
        parameters: exception && [RemoteObject.fromLocalObject(text), exception],
        stackTrace: exceptionDetails.stackTrace,
        timestamp,
        executionContextId: exceptionDetails.executionContextId,
        scriptId: exceptionDetails.scriptId,
        affectedResources,
      },
    );
  }

  runtimeModel(): RuntimeModel | null {
    return this.#runtimeModel;
  }

  target(): Target | null {
    return this.#runtimeModel?.target() ?? null;
  }

  getAffectedResources(): AffectedResources | undefined {
    return this.#affectedResources;
  }

  /** Used by the console model, which counts the page loads. */
  setPageLoadSequenceNumber(pageLoadSequenceNumber: number): void {
    this.#pageLoadSequenceNumber = pageLoadSequenceNumber;
  }

  /** Marks this message as the result of a command. */
  setOriginatingMessage(message: ConsoleMessage): void {
    this.#originatingMessage = message;
    // The id is copied only now, so the command must already have its final one. Later changes to
    // the command don't reach its result.
    this.#executionContextId = message.#executionContextId;
  }

  originatingMessage(): ConsoleMessage | null {
    return this.#originatingMessage;
  }

  setExecutionContextId(executionContextId: number): void {
    this.#executionContextId = executionContextId;
  }

  /** 0 if unknown. */
  getExecutionContextId(): number {
    return this.#executionContextId;
  }

  setExceptionId(exceptionId: number): void {
    this.#exceptionId = exceptionId;
  }

  getExceptionId(): number | undefined {
    return this.#exceptionId;
  }

  isGroupMessage(): boolean {
    return this.isGroupStartMessage() || this.type === 'endGroup';
  }

  isGroupStartMessage(): boolean {
    return this.type === 'startGroup' || this.type === 'startGroupCollapsed';
  }

  isErrorOrWarning(): boolean {
    return this.level === 'warning' || this.level === 'error';
  }

  /** Whether the Console may group this message with similar ones. */
  isGroupable(): boolean {
    // Only errors from these two sources stay ungrouped. An error from another source, such as
    // security, can be grouped, and so can a network warning.
    const isPlainError = this.level === 'error' && (this.source === 'javascript' || this.source === 'network');
    return (
      this.source !== 'console-api' &&
      this.type !== FrontendMessageType.Command &&
      this.type !== FrontendMessageType.Result &&
      this.type !== FrontendMessageType.System &&
      !isPlainError
    );
  }

  groupCategoryKey(): string {
    // Missing values become empty: a network warning has the key 'network:warning:log:' before its
    // page load is set, and 'network:warning:log:0' in load 0. Messages of different page loads
    // therefore never share a group.
    return [this.source, this.level, this.type, this.#pageLoadSequenceNumber].join(':');
  }

  /**
   * Whether the other message has the same text, origin and arguments, so that the Console can show just one of them.
   */
  isEqual(other: ConsoleMessage | null | undefined): boolean {
    // The column and the timestamp aren't compared here. Two calls in the same line can thus be
    // equal, but only if their stack traces also agree, and those do include columns.
    return (
      Boolean(other) &&
      this.messageText === other!.messageText &&
      this.#runtimeModel === other!.#runtimeModel &&
      this.source === other!.source &&
      this.type === other!.type &&
      this.level === other!.level &&
      this.line === other!.line &&
      this.url === other!.url &&
      this.scriptId === other!.scriptId &&
      this.#executionContextId === other!.#executionContextId &&
      this.#affectedResources?.requestId === other!.#affectedResources?.requestId &&
      this.#hasEqualParameters(other!) &&
      equalStackTraces(this.stackTrace, other!.stackTrace)
    );
  }

  #hasEqualParameters(other: ConsoleMessage): boolean {
    if (!this.parameters) {
      return true;
    }
    // If the other message has no parameters, its length is undefined and differs from any number,
    // so the code below can rely on both lists having the same length.
    if (this.parameters.length !== other.parameters?.length) {
      return false;
    }
    return this.parameters.every((mine, index) => {
      const theirs = other.parameters![index];
      // Plain strings have no type or description to compare, so they count as different even if
      // their text is the same.
      if (typeof mine === 'string' || typeof theirs === 'string') {
        return false;
      }
      // Errors are exempt from the check of ids and times. Two errors with the ids '1' and '2' are
      // equal if their type, value and description agree, so an error that is thrown repeatedly
      // can still be recognized.
      if (theirs.type === 'object' && theirs.subtype !== 'error') {
        // The object may have changed between the two messages.
        if (!theirs.objectId || theirs.objectId !== mine.objectId || other.timestamp !== this.timestamp) {
          return false;
        }
      }
      // This decides for primitive values, such as two texts 'a', and for errors. Other objects
      // get here only if they have passed the check above.
      return mine.type === theirs.type && mine.value === theirs.value && mine.description === theirs.description;
    });
  }

  get originatesFromLogpoint(): boolean {
    return this.#breakpointKind === 'LOGPOINT';
  }

  get originatesFromConditionalBreakpoint(): boolean {
    return this.#breakpointKind === 'CONDITIONAL_BREAKPOINT';
  }
}

/**
 * Compares the frames and then, through the parents, the asynchronous calls that led to them.
 * Traces with the same frames but another cause are different.
 */
function equalStackTraces(
  a: Protocol.Runtime.StackTrace | undefined,
  b: Protocol.Runtime.StackTrace | undefined,
): boolean {
  // Two missing traces are equal, but a missing one never equals an existing one. This also ends
  // the recursion, once a chain of parents runs out.
  if (!a || !b) {
    return !a && !b;
  }
  // The lengths must be compared first, so that each index in the loop also exists in the other
  // trace.
  return (
    a.callFrames.length === b.callFrames.length &&
    a.callFrames.every((frame, index) => {
      const other = b.callFrames[index];
      return (
        frame.scriptId === other.scriptId &&
        frame.functionName === other.functionName &&
        frame.lineNumber === other.lineNumber &&
        frame.columnNumber === other.columnNumber
      );
    }) &&
    equalStackTraces(a.parent, b.parent)
  );
}

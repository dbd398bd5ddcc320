import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import {urlOfPath} from '#core/protocol_client/NodeURL.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The location of a frame, with the text before and after it. */
export interface ParsedErrorFrameLink {
  url: string;
  prefix: string;
  suffix: string;
  enclosedInBraces: boolean;
  lineNumber?: number;
  columnNumber?: number;
  scriptId?: string;
}

/** One line of an error's text, or several lines without locations. */
export interface ParsedErrorFrame {
  line: string;
  isCallFrame?: boolean;
  link?: ParsedErrorFrameLink;
}

const ERROR_START = /^[\w.]*Error\b/;
const FRAME_START = /^\s*at\s(?:async\s)?/;
const SKIPPED_FRAMES = /^\s*.{3} skipping \d+ frames$/;
const EVAL_START = 'eval at ';
/** Frames of "Promise.all" and similar functions have this in place of a URL. */
const PROMISE_INDEX = /^index \d+$/;

/** Thrown for a frame without a readable location; the text then counts as no error stack. */
class UnreadableFrame extends Error {}

/** Whether the text may be an error with its stack. */
export function isErrorText(text: string): boolean {
  return ERROR_START.test(text);
}

/** Returns null if the text is no error stack or has an unreadable frame. */
export function parseSourcePositionsFromErrorStack(
  runtimeModel: RuntimeModel,
  stack: string,
): ParsedErrorFrame[] | null {
  if (!isErrorText(stack)) {
    return null;
  }
  const target = runtimeModel.target();
  const frames: ParsedErrorFrame[] = [];
  const specialFrameTypes = new Set<string>();

  const addWithoutLink = (line: string): void => {
    const last = frames.at(-1);
    if (last?.isCallFrame && !last.link) {
      last.line += `\n${line}`;
    } else {
      frames.push({line, isCallFrame: true});
    }
  };

  for (const line of stack.split('\n')) {
    try {
      const start = FRAME_START.exec(line)?.[0].length;
      const last = frames.at(-1);
      if (start !== undefined) {
        const {from, to, enclosedInBraces} = findLocation(line, start);
        const {url, lineNumber, columnNumber} = ParsedURL.splitLineAndColumn(line.slice(from, to));
        const specialType = specialFrameType(url);
        if (specialType) {
          specialFrameTypes.add(specialType);
        }
        if (specialType || url === '<anonymous>' || PROMISE_INDEX.test(url)) {
          addWithoutLink(line);
          continue;
        }
        const link = {
          url: resolveURL(target, ParsedURL.removeWasmFunctionInfoFromURL(url)),
          prefix: line.slice(0, from),
          suffix: line.slice(to),
          enclosedInBraces,
          lineNumber,
          columnNumber,
        };
        frames.push({line, isCallFrame: true, link});
      } else if (!last?.isCallFrame) {
        frames.push({line});
      } else if (SKIPPED_FRAMES.test(line)) {
        specialFrameTypes.add('skipping x frames');
        if (last.link) {
          frames.push({line});
        } else {
          last.line += `\n${line}`;
        }
      } else {
        throw new UnreadableFrame('"at (url)" not found');
      }
    } catch (error) {
      if (!(error instanceof UnreadableFrame)) {
        throw error;
      }
      rnPerfMetrics.stackTraceSymbolicationFailed(stack, line, error.message);
      return null;
    }
  }
  rnPerfMetrics.stackTraceSymbolicationSucceeded([...specialFrameTypes]);
  return frames;
}

/** The range of "url:line:column". Evaluated code has the location of the call that evaluated it. */
function findLocation(line: string, start: number): {from: number; to: number; enclosedInBraces: boolean} {
  let from = start;
  let to = line.length;
  let enclosedInBraces = false;
  while (line[to - 1] === ')') {
    to--;
    enclosedInBraces = true;
    for (;;) {
      const brace = line.indexOf(' (', from);
      if (brace === -1) {
        throw new UnreadableFrame('left "(" not found');
      }
      from = brace + 2;
      if (!line.startsWith(EVAL_START, from)) {
        break;
      }
      from += EVAL_START.length;
      const comma = line.lastIndexOf(', ', to - 1);
      if (comma < from) {
        throw new UnreadableFrame('right "(" not found');
      }
      to = comma - 1;
    }
  }
  return {from, to, enclosedInBraces};
}

function specialFrameType(url: string): string | undefined {
  if (url === 'native' || url === 'eval') {
    return url;
  }
  if (!url) {
    return 'empty url';
  }
  return url.startsWith('address at ') ? 'address at' : undefined;
}

function resolveURL(target: Target, text: string): string {
  const debuggerModel = target.model(DebuggerModel);
  // With --enable-source-maps, Node names the original files, which are no scripts.
  const url = target.getNeedsNodeJSPatching() ? urlOfPath(text) : text;
  const known = (text: string): string | null => {
    if (ParsedURL.isValidUrlString(text)) {
      return text;
    }
    if (debuggerModel?.scriptsForSourceURL(text).length) {
      return text;
    }
    const fileURL = URL.parse(text, 'file://')?.href;
    return fileURL && debuggerModel?.scriptsForSourceURL(fileURL).length ? fileURL : null;
  };
  let resolved = known(url);
  if (!resolved && ParsedURL.isRelativeURL(url)) {
    const completed = ParsedURL.completeURL(target.inspectedURL(), url);
    resolved = completed && known(completed);
  }
  if (!resolved) {
    throw new UnreadableFrame('url parsing failed');
  }
  return resolved;
}

/** Adds script ids, which distinguish scripts with the same URL. */
export function augmentErrorStackWithScriptIds(
  frames: readonly ParsedErrorFrame[],
  {callFrames}: Protocol.Runtime.StackTrace,
): void {
  for (const {link} of frames) {
    const callFrame =
      link &&
      callFrames.find(
        ({url, lineNumber, columnNumber}) =>
          url === link.url && lineNumber === link.lineNumber && columnNumber === link.columnNumber,
      );
    if (callFrame) {
      link.scriptId = callFrame.scriptId;
    }
  }
}

/** Appends the summary to the error's first line. */
export function concatErrorDescriptionAndIssueSummary(description: string, issueSummary: string): string {
  const end = description.indexOf('\n');
  const message = end === -1 ? description : description.slice(0, end);
  return `${message}. ${issueSummary}${description.slice(message.length)}`;
}

import {Utils} from '#models/text_utils/TextUtils.ts';

export type TokenType = 'url' | 'time' | 'event' | 'milestone' | 'autofill';

/** A part of a message. Parts without a type are plain text. */
export interface MessageToken {
  text: string;
  type?: TokenType;
}

/** The parts that differ between similar messages. */
const VARIABLE_PARTS: Array<[TokenType, RegExp]> = [
  ['time', /took \d+ms/],
  ['event', /'\w+' event/],
  ['milestone', /\sM[6-7]\d/],
  ['autofill', /\(suggested: "[\w-]+"\)/],
];
const VARIABLE_PART_PATTERNS = VARIABLE_PARTS.map(([, pattern]) => pattern);

type Range = [start: number, end: number];

/**
 * Splits a message into URLs, other variable parts and plain text. Runs in linear time, because apps may log long and
 * arbitrary texts.
 */
export function tokenizeMessageText(text: string): MessageToken[] {
  const tokens: MessageToken[] = [];
  for (const piece of splitAtRanges(text, findURLs(text))) {
    for (const part of piece.type ? [piece] : splitAtRanges(piece.text, findPaths(piece.text))) {
      if (part.type) {
        tokens.push(part);
        continue;
      }
      for (const {value, regexIndex} of Utils.splitStringByRegexes(part.text, VARIABLE_PART_PATTERNS)) {
        tokens.push(regexIndex === -1 ? {text: value} : {text: value, type: VARIABLE_PARTS[regexIndex][0]});
      }
    }
  }
  return tokens;
}

function* splitAtRanges(text: string, ranges: Iterable<Range>): Generator<MessageToken> {
  let position = 0;
  for (const [start, end] of ranges) {
    if (start > position) {
      yield {text: text.slice(position, start)};
    }
    yield {text: text.slice(start, end), type: 'url'};
    position = end;
  }
  if (position < text.length) {
    yield {text: text.slice(position)};
  }
}

/** The characters that a URL can consist of. */
const URL_RUN = /[^\s\p{Cc}"]+/gu;
const CLOSING_PUNCTUATION = "')}],:;.!?";
const SCHEME_CHARACTER = /[a-z\d+.-]/i;
const MINIMUM_LENGTH = 3;

function* findURLs(text: string): Generator<Range> {
  for (const {0: run, index} of text.matchAll(URL_RUN)) {
    let end = run.length;
    while (end > 0 && CLOSING_PUNCTUATION.includes(run[end - 1])) {
      end--;
    }
    const starts = [schemeStart(run, end), run.indexOf('data:'), run.indexOf('www.')].filter(
      (start, kind) => start !== -1 && (kind === 0 || start + (kind === 1 ? 5 : 4) + MINIMUM_LENGTH <= end),
    );
    if (starts.length) {
      yield [index + Math.min(...starts), index + end];
    }
  }
}

/** Returns the start of the first "scheme://" that is followed by an address. */
function schemeStart(run: string, end: number): number {
  let from = 0;
  for (let colon = run.indexOf('://'); colon !== -1; colon = run.indexOf('://', colon + 1)) {
    if (colon + 3 + MINIMUM_LENGTH > end) {
      return -1;
    }
    let start = colon;
    while (start > from && SCHEME_CHARACTER.test(run[start - 1])) {
      start--;
    }
    while (start < colon && !/[a-z]/i.test(run[start])) {
      start++;
    }
    if (colon - start >= 3) {
      return run.endsWith('blob:', start) ? start - 5 : start;
    }
    from = colon + 1;
  }
  return -1;
}

const PATH_CHARACTER = /[\w./-]/;

/** Finds paths with a line number, such as "/src/app.ts:12". */
function* findPaths(text: string): Generator<Range> {
  let from = 0;
  for (const {0: line, index} of text.matchAll(/:\d+/g)) {
    let start = -1;
    for (let i = index - 1; i >= from && PATH_CHARACTER.test(text[i]); i--) {
      if (text[i] === '/') {
        start = i;
      }
    }
    const end = index + line.length;
    if (start !== -1) {
      yield [start, end];
    }
    from = end;
  }
}

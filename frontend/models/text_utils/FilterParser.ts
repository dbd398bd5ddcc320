/*
 * Turns the text of a filter box into a list of filters. The query is split by three patterns, and
 * the index of the one that matched decides whether a term becomes a key with a value, a regular
 * expression or plain text.
 */
import {Utils} from './TextUtils.ts';

export interface ParsedFilter {
  key?: string;
  text?: string;
  regex?: RegExp;
  negative: boolean;
}

const KEY_TERM = /(?:^|\s)(-)?([\w-]+):([^\s]+)/;
/**
 * A backslash takes the next character with it, so `/a\/b/` is one term with the pattern `a\/b`.
 */
const REGEX_TERM = /(?:^|\s)(-)?\/([^/\\]+(\\.[^/\\]*)*)\//;
const WORD_TERM = /(?:^|\s)(-)?([^\s]+)/;

/**
 * Parses the text of a filter box, which may contain `key:value`, `/pattern/` and words. A "-" in front excludes
 * matches.
 */
export class FilterParser {
  readonly keys: readonly string[];

  constructor(keys: readonly string[]) {
    this.keys = keys;
  }

  static cloneFilter({key, text, regex, negative}: ParsedFilter): ParsedFilter {
    return {key, text, regex, negative};
  }

  parse(query: string): ParsedFilter[] {
    const filters: ParsedFilter[] = [];
    for (const {regexIndex, captureGroups} of Utils.splitStringByRegexes(query, [KEY_TERM, REGEX_TERM, WORD_TERM])) {
      const negative = Boolean(captureGroups[0]);
      const term = captureGroups[1] ?? '';
      if (regexIndex === 0) {
        const value = captureGroups[2] ?? '';
        // An unknown key is no error: without "foo" among the keys, `foo:bar` is searched for as
        // the text "foo:bar".
        filters.push(
          this.keys.includes(term) ? {key: term, text: value, negative} : {text: `${term}:${value}`, negative},
        );
      } else if (regexIndex === 1) {
        filters.push({...compile(term), negative});
      } else if (regexIndex === 2) {
        filters.push({text: term, negative});
      }
    }
    return filters;
  }
}

/** Invalid patterns are searched for as plain text. */
function compile(pattern: string): {regex: RegExp} | {text: string} {
  try {
    return {regex: new RegExp(pattern, 'im')};
  } catch {
    // The slashes are put back, so `/(/` looks for exactly what was typed.
    return {text: `/${pattern}/`};
  }
}

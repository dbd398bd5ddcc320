/*
 * Searches several texts in turn and gathers the matches with the path of the text they are in.
 * Once the limit is exceeded, an error takes the place of a partial list.
 */
import {Text} from './Text.ts';
import {performSearchInContent} from './TextUtils.ts';

export interface TextMatch {
  filepath: string;
  lineNumber: number;
  columnNumber: number;
  matchLength: number;
}

export interface TextSearch {
  /** By file path. */
  texts: ReadonlyMap<string, string>;
  query: string;
  caseSensitive: boolean;
  isRegex: boolean;
  maxMatches?: number;
}

/** The matches in the order of the texts, or why there is no answer. */
export type TextSearchResult = {matches: TextMatch[]} | {error: string};

export function searchTexts({
  texts,
  query,
  caseSensitive,
  isRegex,
  maxMatches = Infinity,
}: TextSearch): TextSearchResult {
  const matches: TextMatch[] = [];
  for (const [filepath, text] of texts) {
    const found = query ? performSearchInContent(new Text(text), query, caseSensitive, isRegex) : [];
    // Tested before the matches of this text are added. With a limit of 10 and 8 matches so far, 2
    // more pass and 3 more give the error.
    if (matches.length + found.length > maxMatches) {
      return {error: `There are more than ${maxMatches} matches. Search for something longer.`};
    }
    for (const {lineNumber, columnNumber, matchLength} of found) {
      matches.push({filepath, lineNumber, columnNumber, matchLength});
    }
  }
  return {matches};
}

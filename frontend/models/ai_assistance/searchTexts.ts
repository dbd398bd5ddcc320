import {Text} from '#models/text_utils/Text.ts';
import {performSearchInContent} from '#models/text_utils/TextUtils.ts';

export interface AgentSearchMatch {
  filepath: string;
  lineNumber: number;
  columnNumber: number;
  matchLength: number;
}

export interface AgentSearch {
  /** By file path. */
  texts: ReadonlyMap<string, string>;
  query: string;
  caseSensitive: boolean;
  isRegex: boolean;
}

/** More would not fit into a question to the service. */
const MAX_MATCHES = 5000;

/** The matches in the order of the texts, or why there is no answer. */
export type AgentSearchResult = {matches: AgentSearchMatch[]} | {error: string};

export function searchTexts({texts, query, caseSensitive, isRegex}: AgentSearch): AgentSearchResult {
  const matches: AgentSearchMatch[] = [];
  for (const [filepath, text] of texts) {
    const found = query ? performSearchInContent(new Text(text), query, caseSensitive, isRegex) : [];
    if (matches.length + found.length > MAX_MATCHES) {
      return {error: `There are more than ${MAX_MATCHES} matches. Search for something longer.`};
    }
    for (const {lineNumber, columnNumber, matchLength} of found) {
      matches.push({filepath, lineNumber, columnNumber, matchLength});
    }
  }
  return {matches};
}

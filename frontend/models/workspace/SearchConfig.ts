import {escapeForRegExp} from '#core/platform/StringUtilities.ts';

export interface PlainSearchConfig {
  query: string;
  ignoreCase: boolean;
  isRegex: boolean;
}

interface FileFilter {
  regex: RegExp;
  shouldMatch: boolean;
}

// It begins after a blank. Behind other characters, as in "profile: true", it is a part of the text.
const FILTER_START = String.raw`(?<!\S|\\ )-?f(?:ile)?:(?=\S)`;
// A file filter, a quoted text, or the words up to the next file filter. A backslash escapes the next character.
const PIECES = new RegExp(
  String.raw`\s*${FILTER_START}(?:[^\\ ]|\\.)+\s*|"(?:[^\\"]|\\.)+"|(?:\s*(?:(?!${FILTER_START})[^\\ ]|\\.))+`,
  'g',
);
const FILE_FILTER = /^\s*(-)?f(?:ile)?:((?:[^\\ ]|\\.)+)/;

/** A search in all files. It consists of texts and of filters for file names, as in `useState -file:*.min.js`. */
export class SearchConfig {
  readonly #query: string;
  readonly #ignoreCase: boolean;
  readonly #isRegex: boolean;
  readonly #queries: string[] = [];
  readonly #fileFilters: FileFilter[] = [];

  constructor(query: string, ignoreCase: boolean, isRegex: boolean) {
    this.#query = query;
    this.#ignoreCase = ignoreCase;
    this.#isRegex = isRegex;
    for (const piece of query.match(PIECES) ?? []) {
      const filter = piece.match(FILE_FILTER);
      if (filter) {
        const [, minus, pattern] = filter;
        this.#fileFilters.push({regex: fileRegex(pattern, ignoreCase), shouldMatch: !minus});
      } else {
        this.#queries.push(isRegex ? piece : textOf(piece));
      }
    }
  }

  static fromPlainObject({query, ignoreCase, isRegex}: PlainSearchConfig): SearchConfig {
    return new SearchConfig(query, ignoreCase, isRegex);
  }

  toPlainObject(): PlainSearchConfig {
    return {query: this.#query, ignoreCase: this.#ignoreCase, isRegex: this.#isRegex};
  }

  query(): string {
    return this.#query;
  }

  ignoreCase(): boolean {
    return this.#ignoreCase;
  }

  isRegex(): boolean {
    return this.#isRegex;
  }

  /** The texts that a file must contain, in the order of the query. */
  queries(): string[] {
    return this.#queries;
  }

  filePathMatchesFileQuery(filePath: string): boolean {
    return this.#fileFilters.every(({regex, shouldMatch}) => regex.test(filePath) === shouldMatch);
  }
}

function textOf(piece: string): string {
  const isQuoted = piece.length > 1 && piece.startsWith('"') && piece.endsWith('"');
  return (isQuoted ? piece.slice(1, -1) : piece).replace(/\\(.)/g, '$1');
}

/** "*" matches anything. After a backslash, only a space has an effect. */
function fileRegex(pattern: string, ignoreCase: boolean): RegExp {
  const source = pattern.replace(/\\(.)|[^\\]/g, (character, escaped?: string) => {
    if (escaped !== undefined) {
      return escaped === ' ' ? ' ' : '';
    }
    return character === '*' ? '.*' : escapeForRegExp(character);
  });
  return new RegExp(source, ignoreCase ? 'i' : '');
}

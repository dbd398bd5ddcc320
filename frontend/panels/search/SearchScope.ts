import type {Progress} from '#core/common/async/Progress.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';

/** One file, request or the like with its matches, which are asked for by their index. */
export interface SearchResult {
  /** A short name. */
  label(): string;
  /** A path or an address. */
  description(): string;
  matchesCount(): number;
  /** The whole line. */
  matchLineContent(index: number): string;
  /** What the revealers show when the match is chosen. */
  matchRevealable(index: number): object;
  /** Shown before the line, such as its number. */
  matchLabel(index: number): string | number;
  /** Without a column and a length, the queries are looked for in the line. */
  matchColumn(index: number): number | undefined;
  matchLength(index: number): number | undefined;
}

/** What a search view searches. It is made anew for each search. */
export interface SearchScope {
  /** Prepares the content for a search. */
  performIndexing(progress: Progress): void;
  /** May also report results without matches. `finishedCallback` gets whether the search was completed. */
  performSearch(
    searchConfig: SearchConfig,
    progress: Progress,
    resultCallback: (result: SearchResult) => void,
    finishedCallback: (completed: boolean) => void,
  ): void | Promise<void>;
  /** The caller ignores what is reported afterwards. */
  stopSearch(): void;
}

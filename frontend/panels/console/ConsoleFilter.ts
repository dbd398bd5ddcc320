/*
 * Keeps the criteria of a filter together: its name, parsed text filters, execution context and
 * levels. The static methods make the level masks, while the check for a row consults none of the
 * criteria.
 */
import type {ExecutionContext} from '#core/sdk/ExecutionContext.ts';
import type {ParsedFilter} from '#models/text_utils/FilterParser.ts';
import type {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** Which levels are shown; one that is absent is hidden. */
export type LevelsMask = Record<string, boolean>;

/** STOPGAP: shows every row. */
export class ConsoleFilter {
  name: string;
  parsedFilters: ParsedFilter[];
  executionContext: ExecutionContext | null;
  levelsMask: LevelsMask;

  /**
   * The default mask is created anew for each call, so filters that omit it don't share one
   * object.
   */
  constructor(
    name: string,
    parsedFilters: ParsedFilter[],
    executionContext: ExecutionContext | null,
    levelsMask: LevelsMask = ConsoleFilter.defaultLevelsFilterValue(),
  ) {
    this.name = name;
    this.parsedFilters = parsedFilters;
    this.executionContext = executionContext;
    this.levelsMask = levelsMask;
  }

  /**
   * Returns a fresh object, so a caller may change it without affecting others.
   */
  static allLevelsFilterValue(): LevelsMask {
    return {verbose: true, info: true, warning: true, error: true};
  }

  /**
   * Differs from the full mask only in hiding "verbose".
   */
  static defaultLevelsFilterValue(): LevelsMask {
    return {verbose: false, info: true, warning: true, error: true};
  }

  shouldBeVisible(_row: ConsoleViewMessage): boolean {
    return true;
  }
}

/*
 * Decides for one row at a time whether it is shown, testing the cheap properties of its message
 * before the text. `shouldBeVisible` is the entry point: it checks the execution context, the type
 * and the level, and then asks `applyFilter` about the row and its enclosing groups. Each parsed
 * filter is judged by `passes`, which treats named fields apart from free text. Nothing is cached,
 * so changed properties take effect at the next call.
 */
import {FrontendMessageType, MessageSourceDisplayName} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {FilterParser, type ParsedFilter} from '#models/text_utils/FilterParser.ts';
import type {ConsoleGroupViewMessage} from '../rows/ConsoleGroupViewMessage.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';

/** The shown levels. A missing level is hidden. */
export type LevelsMask = Record<string, boolean>;

/** The fields that a filter text can name, as in `url:cart.ts`. */
export const FilterType = Object.freeze({
  Context: 'context',
  Source: 'source',
  Url: 'url',
} as const);
export type FilterType = (typeof FilterType)[keyof typeof FilterType];

/** Decides which rows are shown, by execution context, level and text. */
export class ConsoleFilter {
  name: string;
  /** A row must match all of them. */
  parsedFilters: ParsedFilter[];
  /**
   * Null admits the messages of all contexts.
   */
  executionContext: ExecutionContext | null;
  levelsMask: LevelsMask;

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

  static allLevelsFilterValue(): LevelsMask {
    return {verbose: true, info: true, warning: true, error: true};
  }

  static defaultLevelsFilterValue(): LevelsMask {
    return {verbose: false, info: true, warning: true, error: true};
  }

  /**
   * Names a single level, which hides the others, because a level without an entry counts as
   * hidden.
   */
  static singleLevelMask(level: string): LevelsMask {
    return {[level]: true};
  }

  /**
   * The parsed filters and the mask are copied, so changing them leaves this filter alone. The
   * execution context is shared.
   */
  clone(): ConsoleFilter {
    return new ConsoleFilter(this.name, this.parsedFilters.map(FilterParser.cloneFilter), this.executionContext, {
      ...this.levelsMask,
    });
  }

  shouldBeVisible(row: ConsoleViewMessage): boolean {
    const message = row.consoleMessage();
    const context = this.executionContext;
    // The id alone is not enough, because two targets can use the same one. This test comes first,
    // so it hides even commands and results.
    if (
      context &&
      (context.runtimeModel.target().idScope() !== message.idScope || context.id !== message.getExecutionContextId())
    ) {
      return false;
    }
    const {type, level} = message;
    // These skip the level and the text, so an answer of level error stays visible while errors
    // are switched off.
    if (type === FrontendMessageType.Command || type === FrontendMessageType.Result || type === 'endGroup') {
      return true;
    }
    // A message without a level is not subject to the mask.
    if (level && !this.levelsMask[level]) {
      return false;
    }
    return this.applyFilter(row) || this.parentGroupHasMatch(row.consoleGroup());
  }

  /** Whether the title of the group or of an enclosing one matches. */
  parentGroupHasMatch(group: ConsoleGroupViewMessage | null): boolean {
    // Climbs until a title matches or no group is left. Only the filters are applied to a group,
    // so its children can be shown even if its own level is hidden.
    return group !== null && (this.applyFilter(group) || this.parentGroupHasMatch(group.consoleGroup()));
  }

  applyFilter(row: ConsoleViewMessage): boolean {
    // Without filters this is true, so an empty text shows everything that got this far.
    return this.parsedFilters.every(filter => passes(row, filter));
  }
}

function passes(row: ConsoleViewMessage, {key, text, regex, negative}: ParsedFilter): boolean {
  const {context, source, url} = row.consoleMessage();
  switch (key) {
    case FilterType.Context:
      return passesByField(context, text, negative, (field, part) => field.includes(part));
    case FilterType.Source:
      // The name must match as a whole, unlike the other two fields. A source without a display
      // name is treated as an empty field.
      return passesByField(MessageSourceDisplayName.get(source), text, negative, (field, whole) => field === whole);
    case FilterType.Url:
      return passesByField(url, text, negative, (field, part) => field.includes(part));
  }
  if (regex) {
    // The comparison turns the result around for a negated filter: a match gives true !== true,
    // which hides the row.
    return row.matchesFilterRegex(regex) !== negative;
  }
  return !text || row.matchesFilterText(text) !== negative;
}

/** An empty text matches messages whose field is empty. */
function passesByField(
  field: string | null | undefined,
  text: string | undefined,
  negative: boolean,
  matches: (field: string, text: string) => boolean,
): boolean {
  const isMatch = field && text ? matches(field.toLowerCase(), text.toLowerCase()) : !field && !text;
  return isMatch !== negative;
}

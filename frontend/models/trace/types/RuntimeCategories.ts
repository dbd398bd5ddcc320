import {getWithDefault} from '#core/platform/MapUtilities.ts';

// One family of trace categories ("….timeline", "disabled-by-default-….screenshot") starts with a word that each
// runtime chooses for itself. Our code always writes our own word; this module translates.

export const OWN_WORD = 'rorezuvu';

const WORD = '([a-z0-9_]+)';
const OFF = 'disabled-by-default-';

/** The categories that the handlers need from every trace, for `Tracing.start`. */
export const BASIC_CATEGORIES: readonly string[] = [
  '-*',
  'blink.console',
  'blink.user_timing',
  'loading',
  'rorezuvu.timeline',
  'v8',
  'v8.execute',
  ...['timeline', 'timeline.frame', 'timeline.stack'].map(name => `${OFF}${OWN_WORD}.${name}`),
];

const FRAME_CATEGORY = new RegExp(`^${OFF}${WORD}\\.timeline\\.frame$`);
const TIMELINE_CATEGORY = new RegExp(`(?:^|,)(?:${OFF})?${WORD}\\.timeline(?:[.,]|$)`);
const OWN_CATEGORY = new RegExp(`(^|,|-)${OWN_WORD}(?=\\.)`, 'g');

/** The word of the runtime that offers these categories for recording, or null if none of them tells. */
export function wordOfOfferedCategories(offered: readonly string[]): string | null {
  return offered.map(category => FRAME_CATEGORY.exec(category)?.[1]).find(Boolean) ?? null;
}

/** The word of the runtime that recorded an event with this `cat`, if it is a timeline event. */
export function wordOfRecordedCategories(cat: string): string | null {
  return TIMELINE_CATEGORY.exec(cat)?.[1] ?? null;
}

/** Rewrites a comma-separated list of categories for the runtime with this word. */
export function inRuntimeWords(categories: string, word: string): string {
  return categories.replace(OWN_CATEGORY, (_, before) => before + word);
}

const patterns = new Map<string, RegExp>();

function patternFor(category: string): RegExp {
  const escaped = category.replace(/[^\w-]/g, '\\$&');
  return new RegExp(`(?:^|,)${escaped.replace(`${OWN_WORD}\\.`, `${WORD}\\.`)}(?:,|$)`);
}

/** Whether a comma-separated list holds the category. A category with our word matches that of any runtime. */
export function includesCategory(cat: string | undefined, category: string): boolean {
  return cat !== undefined && getWithDefault(patterns, category, patternFor).test(cat);
}

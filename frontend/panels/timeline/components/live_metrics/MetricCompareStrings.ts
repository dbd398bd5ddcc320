/*
 * Picks the sentence that rates a local metric value, either by itself or against what real users
 * get. Both functions build the name of a text from the ratings they receive, look it up in one
 * table and pass it to the i18n template with the caller's placeholder values. The detailed
 * function falls back to the short one when there is no field rating. The names are built as
 * literal types, so the type checker can compare them with the table.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {CompareRating, MetricRating} from '#panels/timeline/components/Utils.ts';
import {i18nTemplate, type TemplateResult} from '#ui/lit/lit.ts';

/**
 * The names are part of the logic: the local rating in camel case, then the comparison or the
 * field rating with a capital, then the suffix. Renaming an entry breaks the lookups below. PH3
 * and PH4 occur only in the detailed texts.
 */
const UIStrings = {
  goodSummarized: 'Your local {PH1} value of {PH2} is good.',
  goodBetterCompare: 'Your local {PH1} value of {PH2} is good, and is much better than what your users get.',
  goodWorseCompare: 'Your local {PH1} value of {PH2} is good, and is much worse than what your users get.',
  goodSimilarCompare: 'Your local {PH1} value of {PH2} is good, and is close to what your users get.',
  goodGoodDetailedCompare:
    'Your local {PH1} value of {PH2} is good, as it is for {PH4} of real users. Their 75th percentile of {PH3} is good.',
  goodNeedsImprovementDetailedCompare:
    'Your local {PH1} value of {PH2} is good, as it is for {PH4} of real users. Their 75th percentile of {PH3} needs improvement.',
  goodPoorDetailedCompare:
    'Your local {PH1} value of {PH2} is good, as it is for {PH4} of real users. Their 75th percentile of {PH3} is poor.',
  needsImprovementSummarized: 'Your local {PH1} value of {PH2} needs improvement.',
  needsImprovementBetterCompare:
    'Your local {PH1} value of {PH2} needs improvement, and is much better than what your users get.',
  needsImprovementWorseCompare:
    'Your local {PH1} value of {PH2} needs improvement, and is much worse than what your users get.',
  needsImprovementSimilarCompare:
    'Your local {PH1} value of {PH2} needs improvement, and is close to what your users get.',
  needsImprovementGoodDetailedCompare:
    'Your local {PH1} value of {PH2} needs improvement, as it does for {PH4} of real users. Their 75th percentile of {PH3} is good.',
  needsImprovementNeedsImprovementDetailedCompare:
    'Your local {PH1} value of {PH2} needs improvement, as it does for {PH4} of real users. Their 75th percentile of {PH3} needs improvement.',
  needsImprovementPoorDetailedCompare:
    'Your local {PH1} value of {PH2} needs improvement, as it does for {PH4} of real users. Their 75th percentile of {PH3} is poor.',
  poorSummarized: 'Your local {PH1} value of {PH2} is poor.',
  poorBetterCompare: 'Your local {PH1} value of {PH2} is poor, and is much better than what your users get.',
  poorWorseCompare: 'Your local {PH1} value of {PH2} is poor, and is much worse than what your users get.',
  poorSimilarCompare: 'Your local {PH1} value of {PH2} is poor, and is close to what your users get.',
  poorGoodDetailedCompare:
    'Your local {PH1} value of {PH2} is poor, as it is for {PH4} of real users. Their 75th percentile of {PH3} is good.',
  poorNeedsImprovementDetailedCompare:
    'Your local {PH1} value of {PH2} is poor, as it is for {PH4} of real users. Their 75th percentile of {PH3} needs improvement.',
  poorPoorDetailedCompare:
    'Your local {PH1} value of {PH2} is poor, as it is for {PH4} of real users. Their 75th percentile of {PH3} is poor.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/MetricCompareStrings', UIStrings);

/**
 * Turns a rating into the form used in the names of the texts, where a hyphen would not fit:
 * 'needs-improvement' becomes 'needsImprovement'.
 */
const WORDS = {good: 'good', 'needs-improvement': 'needsImprovement', poor: 'poor'} as const;

/**
 * The cast is needed because joining strings yields a plain string, which could not index the
 * table. The word must not be empty, since its first character is read unconditionally.
 */
const capitalized = <Word extends string>(word: Word) => (word[0].toUpperCase() + word.slice(1)) as Capitalize<Word>;

/** In the texts, PH1 is the metric and PH2 its local value. */
export function compareText(
  local: MetricRating,
  compared: CompareRating | undefined,
  values: Record<string, unknown>,
): TemplateResult {
  // With a local 'needs-improvement', a comparison of 'better' gives
  // needsImprovementBetterCompare, and undefined gives needsImprovementSummarized.
  const key = compared
    ? (`${WORDS[local]}${capitalized(compared)}Compare` as const)
    : (`${WORDS[local]}Summarized` as const);
  return i18nTemplate(str_, UIStrings[key], values);
}

/** PH3 is the field value too, and PH4 the share of real users with the local rating. */
export function detailedCompareText(
  local: MetricRating,
  field: MetricRating | undefined,
  values: Record<string, unknown>,
): TemplateResult {
  // For a local 'good' and a field 'needs-improvement' the name is
  // goodNeedsImprovementDetailedCompare. No `as const` is needed, since a template written
  // directly as an index keeps its literal type.
  return field
    ? i18nTemplate(str_, UIStrings[`${WORDS[local]}${capitalized(WORDS[field])}DetailedCompare`], values)
    : compareText(local, undefined, values);
}

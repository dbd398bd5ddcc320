/*
 * Scores the number of elements in the page and points out the deepest element and the one with
 * the most children where they exceed a limit.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {logLogisticScore} from '#models/trace/insights/Statistics.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'The document has a reasonable size',
  failed: 'The document is very large',
  description: 'Each element takes memory, and time whenever styles or the layout change.',
  depth: 'Depth',
  children: 'Children',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/elementCount', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A depth of 32 is still accepted, 33 gives a finding.
 */
const MAX_DEPTH = 32;
/**
 * Likewise, 60 children are accepted and 61 are not.
 */
const MAX_CHILDREN = 60;

export const elementCount = defineCheck(
  'dom-size',
  UIStrings,
  i18nString,
  ({page: {elements}}) => {
    // Only the count enters the score, between the bounds 800 and 1400. Depth and children merely
    // add findings, and only if the element itself is known, since a finding has to point to it.
    const {count, depth, deepest, mostChildren, widest} = elements;
    return {
      score: logLogisticScore(count, 800, 1400),
      displayValue: String(count),
      findings: [
        ...(deepest && depth > MAX_DEPTH
          ? [{node: deepest, text: i18nString(UIStrings.depth), value: String(depth)}]
          : []),
        ...(widest && mostChildren > MAX_CHILDREN
          ? [{node: widest, text: i18nString(UIStrings.children), value: String(mostChildren)}]
          : []),
      ],
    };
  },
  {modes: ['snapshot']},
);

/*
 * Scores the delay of interactions between the bounds 200 and 500 milliseconds.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {metricVerdict} from './metricVerdict.ts';

const UIStrings = {
  passed: 'Interaction to Next Paint',
  failed: 'Interaction to Next Paint',
  description: 'How long the slowest answer to a click, tap or key took.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/interactionToNextPaint', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Runs in "timespan" only, where someone can use the page during the recording. If there was no
 * measured interaction, the value is undefined and gives no verdict.
 */
export const interactionToNextPaint = defineCheck(
  'interaction-to-next-paint',
  UIStrings,
  i18nString,
  ({trace}) => metricVerdict(trace?.interactionToNextPaint, 200, 500),
  {modes: ['timespan'], weight: 30, isMetric: true},
);

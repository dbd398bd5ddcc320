/*
 * Scores the layout shift of the trace between the bounds 0.1 and 0.25.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {metricVerdict} from './metricVerdict.ts';

const UIStrings = {
  passed: 'Cumulative Layout Shift',
  failed: 'Cumulative Layout Shift',
  description: 'How far content moved that was already on the screen.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/cumulativeLayoutShift', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The value has no unit, so it needs a format of its own in place of the default for milliseconds:
 * 0.1 is shown as "0.100". Without a trace there is no verdict.
 */
export const cumulativeLayoutShift = defineCheck(
  'cumulative-layout-shift',
  UIStrings,
  i18nString,
  ({trace}) => metricVerdict(trace?.cumulativeLayoutShift, 0.1, 0.25, value => value.toFixed(3)),
  {modes: ['navigation', 'timespan'], weight: 25, isMetric: true},
);

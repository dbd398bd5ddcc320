/*
 * Scores the blocking time of the trace between the bounds 200 and 600 milliseconds.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {metricVerdict} from './metricVerdict.ts';

const UIStrings = {
  passed: 'Total Blocking Time',
  failed: 'Total Blocking Time',
  description: 'How long tasks kept the page from answering, beyond 50 ms each.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/totalBlockingTime', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Runs in navigation and "timespan", unlike the paint metrics, which need a load. A value of 0 is
 * a measurement and gets a score, and only undefined gives no verdict.
 */
export const totalBlockingTime = defineCheck(
  'total-blocking-time',
  UIStrings,
  i18nString,
  ({trace}) => metricVerdict(trace?.totalBlockingTime, 200, 600),
  {modes: ['navigation', 'timespan'], weight: 30, isMetric: true},
);

/*
 * Scores the time of the largest paint with content between the bounds 2500 and 4000 milliseconds.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {metricVerdict} from './metricVerdict.ts';

const UIStrings = {
  passed: 'Largest Contentful Paint',
  failed: 'Largest Contentful Paint',
  description: 'When the largest text or image is painted.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/largestContentfulPaint', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In navigation mode the weights of the metrics add up to 100: 30 here, 30 for blocking time, 25
 * for layout shift and 15 for the first paint.
 */
export const largestContentfulPaint = defineCheck(
  'largest-contentful-paint',
  UIStrings,
  i18nString,
  ({trace}) => metricVerdict(trace?.largestContentfulPaint, 2500, 4000),
  {modes: ['navigation'], weight: 30, isMetric: true},
);

/*
 * Scores the time of the first paint with content between the bounds 1800 and 3000 milliseconds.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {metricVerdict} from './metricVerdict.ts';

const UIStrings = {
  passed: 'First Contentful Paint',
  failed: 'First Contentful Paint',
  description: 'When the first text or image is painted.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/firstContentfulPaint', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Runs in navigation only, as the time is counted from the start of a load. Without a trace or a
 * value, metricVerdict returns null instead of a score.
 */
export const firstContentfulPaint = defineCheck(
  'first-contentful-paint',
  UIStrings,
  i18nString,
  ({trace}) => metricVerdict(trace?.firstContentfulPaint, 1800, 3000),
  {modes: ['navigation'], weight: 15, isMetric: true},
);

import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {logLogisticScore} from '#models/trace/insights/Statistics.ts';
import type {Verdict} from '#services/page_audits/Check.ts';

/** Scores a value against the bounds of its ratings. Null where nothing was measured. */
export function metricVerdict(
  value: number | undefined,
  good: number,
  poor: number,
  format: (value: number) => string = millisToString,
): Verdict | null {
  return value === undefined ? null : {score: logLogisticScore(value, good, poor), displayValue: format(value)};
}

/*
 * Gives the insights a common shape for what they find and how they judge it. A generator's
 * findings are the optional part, to which the model adds its key, texts, category and state. The
 * types at the end derive names and results from `Models`, so a lookup by name can be typed with
 * that insight's own fields.
 */
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {Models} from './Models.ts';

export const InsightCategory = Object.freeze({ALL: 'All', LCP: 'LCP', INP: 'INP', CLS: 'CLS'});
/**
 * Shares its name with the object above, so one import serves as value and type.
 */
export type InsightCategory = (typeof InsightCategory)[keyof typeof InsightCategory];

/** Why an insight has no verdict. */
export const InsightWarning = Object.freeze({
  NO_FP: 'NO_FP',
  NO_LCP: 'NO_LCP',
  NO_DOCUMENT_REQUEST: 'NO_DOCUMENT_REQUEST',
  NO_LAYOUT: 'NO_LAYOUT',
});
export type InsightWarning = (typeof InsightWarning)[keyof typeof InsightWarning];

export type InsightState = 'pass' | 'fail' | 'informative';

/** What mending the problem would gain. */
export interface MetricSavings {
  FCP?: Milli;
  LCP?: Milli;
  INP?: Milli;
  /**
   * A score without a unit, unlike the milliseconds of the other three.
   */
  CLS?: number;
}

export type Checklist<Key extends string = string> = Record<Key, {label: string; value: boolean}>;

export interface Findings {
  /** As a map, with messages about each event. */
  relatedEvents?: readonly TraceEvent[] | ReadonlyMap<TraceEvent, string[]>;
  metricSavings?: MetricSavings;
  warnings?: InsightWarning[];
}

export interface InsightModel extends Findings {
  insightKey: string;
  strings: Readonly<Record<string, string>>;
  title: string;
  /** In Markdown. */
  description: string;
  category: InsightCategory;
  state: InsightState;
  frameId?: string;
  navigationId?: string;
}

export type InsightName = keyof typeof Models;
export type ModelOf<Name extends InsightName> = ReturnType<(typeof Models)[Name]['generateInsight']>;

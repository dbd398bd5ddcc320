import {type AuditMode, type AuditResult, type Finding, ratingOf} from './AuditReport.ts';
import type {Evidence} from './evidence/Evidence.ts';

export interface Verdict {
  /** From 0 to 1. Null if the check only informs. */
  score: number | null;
  displayValue?: string;
  findings?: Finding[];
}

/** Whether the page passes, or the findings for which it fails, or a verdict. Null if the check doesn't apply. */
export type Judgement = boolean | Finding[] | Verdict | null;

/** One check of a page. It only uses the gathered evidence and never asks the page itself. */
export interface Check {
  readonly id: string;
  readonly modes: readonly AuditMode[];
  run(evidence: Evidence): AuditResult | null;
}

export interface CheckTexts {
  passed: string;
  failed: string;
  description: string;
}

export interface CheckOptions {
  /** All modes by default. */
  modes?: readonly AuditMode[];
  /** 1 by default. */
  weight?: number;
  isMetric?: boolean;
}

function verdictOf(judgement: boolean | Finding[] | Verdict): Verdict {
  if (typeof judgement === 'boolean') {
    return {score: Number(judgement)};
  }
  return Array.isArray(judgement) ? {score: judgement.length ? 0 : 1, findings: judgement} : judgement;
}

/** `localize` looks up the check's own texts. */
export function defineCheck(
  id: string,
  texts: CheckTexts,
  localize: (text: string) => string,
  judge: (evidence: Evidence) => Judgement,
  {modes = ['navigation', 'timespan', 'snapshot'], weight = 1, isMetric}: CheckOptions = {},
): Check {
  return {
    id,
    modes,
    run(evidence) {
      const judgement = judge(evidence);
      if (judgement === null) {
        return null;
      }
      const {score, displayValue, findings = []} = verdictOf(judgement);
      const passes = score === null ? !findings.length : ratingOf(score) === 'pass';
      return {
        id,
        title: localize(passes ? texts.passed : texts.failed),
        description: localize(texts.description),
        score,
        weight,
        isMetric,
        displayValue,
        findings,
      };
    },
  };
}

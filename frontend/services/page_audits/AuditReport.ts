export const MODES = ['navigation', 'timespan', 'snapshot'] as const;
export type AuditMode = (typeof MODES)[number];

/** The current phase of an audit. The progress dialog has a text for each. */
export type AuditPhase = 'loading' | 'gathering' | 'auditing';

/** One row of an audit's findings. Its texts are untrusted: they come from the page or from an opened file. */
export interface Finding {
  node?: {
    /** As `DOM.pushNodeByPathToFrontend` takes it. */
    path: string;
    snippet: string;
    /** A short text that identifies the element for the user. */
    label: string;
  };
  url?: string;
  /** From 0. */
  source?: {url: string; line: number; column: number};
  text?: string;
  /** As "12 kB", in the report's language. */
  value?: string;
}

export interface AuditResult {
  id: string;
  title: string;
  /** May hold links in Markdown. */
  description: string;
  /** From 0 to 1. Null if the audit only informs. */
  score: number | null;
  /** The weight in its category's score. */
  weight: number;
  /** Metrics come first and show their value. */
  isMetric?: boolean;
  displayValue?: string;
  findings: Finding[];
}

export interface AuditCategory {
  id: string;
  title: string;
  /** Null when nothing could be scored. */
  score: number | null;
  audits: AuditResult[];
}

/** The data of a report, as saved to a file. */
export interface AuditReport {
  /** Identifies saved reports. */
  duzovirariVersion: string;
  gatherMode: AuditMode;
  /** ISO 8601. */
  fetchTime: string;
  requestedUrl: string;
  /** Where the request ended after redirects. */
  finalUrl: string;
  /** The page's URL at the end of the audit, which scripts may have changed. */
  finalDisplayedUrl: string;
  userAgent: string;
  formFactor: 'mobile' | 'desktop';
  throttlingMethod: string;
  /** What may have distorted the result. */
  warnings: string[];
  categories: AuditCategory[];
}

export interface AuditArtifacts {
  traces?: {defaultPass: {traceEvents: object[]}};
}

export interface AuditRun {
  lhr: AuditReport;
  artifacts: AuditArtifacts;
}

export type Rating = 'pass' | 'average' | 'fail' | 'informative';

export function ratingOf(score: number | null): Rating {
  if (score === null) {
    return 'informative';
  }
  return score >= 0.9 ? 'pass' : score >= 0.5 ? 'average' : 'fail';
}

type JSONRecord = Record<string, unknown>;

const recordOf = (value: unknown): JSONRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JSONRecord) : {};
const listOf = (value: unknown): JSONRecord[] => (Array.isArray(value) ? value.map(recordOf) : []);
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const numberOf = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0);
const scoreOf = (value: unknown): number | null =>
  Number.isFinite(value) ? Math.min(1, Math.max(0, value as number)) : null;
const oneOf = <T extends string>(values: readonly T[], value: unknown): T => values.find(v => v === value) ?? values[0];

function readFinding({node, url, source, text, value}: JSONRecord): Finding {
  const finding: Finding = {};
  if (node) {
    const {path, snippet, label} = recordOf(node);
    finding.node = {path: textOf(path), snippet: textOf(snippet), label: textOf(label)};
  }
  if (source) {
    const place = recordOf(source);
    finding.source = {url: textOf(place.url), line: numberOf(place.line), column: numberOf(place.column)};
  }
  for (const [key, content] of Object.entries({url, text, value})) {
    if (typeof content === 'string') {
      finding[key as 'url' | 'text' | 'value'] = content;
    }
  }
  return finding;
}

/** Returns the report if all its members have the right types, or null for any other JSON. */
export function readReport(json: unknown): AuditReport | null {
  const report = recordOf(json);
  if (!report.duzovirariVersion) {
    return null;
  }
  return {
    duzovirariVersion: String(report.duzovirariVersion),
    gatherMode: oneOf(MODES, report.gatherMode),
    fetchTime: textOf(report.fetchTime),
    requestedUrl: textOf(report.requestedUrl),
    finalUrl: textOf(report.finalUrl),
    finalDisplayedUrl: textOf(report.finalDisplayedUrl),
    userAgent: textOf(report.userAgent),
    formFactor: oneOf(['mobile', 'desktop'], report.formFactor),
    throttlingMethod: textOf(report.throttlingMethod),
    warnings: Array.isArray(report.warnings) ? report.warnings.map(textOf) : [],
    categories: listOf(report.categories).map(({id, title, score, audits}) => ({
      id: textOf(id),
      title: textOf(title),
      score: scoreOf(score),
      audits: listOf(audits).map(audit => ({
        id: textOf(audit.id),
        title: textOf(audit.title),
        description: textOf(audit.description),
        score: scoreOf(audit.score),
        weight: numberOf(audit.weight),
        isMetric: audit.isMetric === true,
        displayValue: textOf(audit.displayValue),
        findings: listOf(audit.findings).map(readFinding),
      })),
    })),
  };
}

import type {AuditResult} from './AuditReport.ts';
import type {Evidence} from './evidence/Evidence.ts';

/** Weights by the guideline level of a rule. Other rules are only recommendations. */
const WEIGHTS: Array<[RegExp, number]> = [
  [/^wcag\d*a$/, 10],
  [/^wcag\d*aa$/, 7],
];
const WEIGHT_OF_ADVICE = 2;

/** One audit for each rule that applies to the page. */
export function accessibilityAudits({accessibility}: Evidence): AuditResult[] {
  return accessibility.map(({id, title, description, helpUrl, tags, passes, nodes}) => ({
    id,
    title,
    description: `[${description}](${helpUrl})`,
    score: passes === null ? null : Number(passes),
    weight: WEIGHTS.find(([level]) => tags.some(tag => level.test(tag)))?.[1] ?? WEIGHT_OF_ADVICE,
    findings: nodes.map(({node, problem}) => ({node, text: problem})),
  }));
}

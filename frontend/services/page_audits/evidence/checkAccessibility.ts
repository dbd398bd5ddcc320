import type axe from 'axe-core';
import type {NodeFinding} from './describeElement.ts';

export interface AccessibilityRule {
  id: string;
  title: string;
  description: string;
  helpUrl: string;
  tags: string[];
  /** Null if the rule needs a manual check. */
  passes: boolean | null;
  nodes: Array<{node: NodeFinding; problem: string}>;
}

/** Runs inside one frame of the page, where the rule engine has been loaded. */
export async function checkAccessibility(
  describe: (element: Element) => NodeFinding,
  engine: typeof axe,
  locale: axe.Locale | null,
  isMainFrame: boolean,
): Promise<AccessibilityRule[]> {
  const MAX_ROWS = 50;
  const OF_WHOLE_PAGES = [
    'aria-hidden-body',
    'bypass',
    'document-title',
    'html-has-lang',
    'landmark-one-main',
    'meta-viewport',
    'meta-viewport-large',
    'page-has-heading-one',
    'region',
  ];
  // Skip tracking pixels and other invisible frames.
  if (innerWidth < 2 || innerHeight < 2) {
    return [];
  }
  if (locale) {
    engine.configure({locale});
  }
  // Timers never fire where scripts are forbidden, as in many sandboxed frames. The engine uses them to pause between its
  // rules, and to stop waiting for styles and media, so it must not wait for these there.
  const hasTimers = !matchMedia('(scripting: none)').matches;
  if (!hasTimers) {
    Object.assign(globalThis, {setTimeout: queueMicrotask});
  }
  const {violations, incomplete, passes} = await engine.run(document, {
    iframes: false,
    elementRef: true,
    preload: hasTimers,
    rules: Object.fromEntries(
      // Each frame is tested by a call of its own.
      ['frame-tested', ...(isMainFrame ? [] : OF_WHOLE_PAGES)].map(id => [id, {enabled: false}]),
    ),
    resultTypes: ['violations', 'incomplete'],
  });
  const failed = new Set(violations.map(({id}) => id));
  const read = (results: axe.Result[], verdict: boolean | null): AccessibilityRule[] =>
    results.map(({id, help, description, helpUrl, tags, nodes}) => ({
      id,
      title: help,
      description,
      helpUrl,
      tags,
      passes: verdict,
      nodes: verdict
        ? []
        : nodes
            .slice(0, MAX_ROWS)
            .flatMap(({element, any, all, none}) =>
              element ? {node: describe(element), problem: [...any, ...all, ...none][0]?.message ?? ''} : [],
            ),
    }));
  // A rule may be in several lists, with different elements in each.
  const undecided = incomplete.filter(({id}) => !failed.has(id));
  const open = new Set(undecided.map(({id}) => id));
  return [
    ...read(violations, false),
    ...read(undecided, null),
    ...read(
      passes.filter(({id}) => !failed.has(id) && !open.has(id)),
      true,
    ),
  ];
}

/** Merges the results of all frames. Each rule gets its worst verdict, with the elements that caused it. */
export function mergeFrames(frames: readonly AccessibilityRule[][]): AccessibilityRule[] {
  const merged = new Map<string, AccessibilityRule>();
  const severityOf = ({passes}: AccessibilityRule) => [true, null, false].indexOf(passes);
  for (const rule of frames.flat()) {
    const known = merged.get(rule.id);
    if (!known || severityOf(rule) > severityOf(known)) {
      merged.set(rule.id, rule);
    } else if (severityOf(rule) === severityOf(known)) {
      merged.set(rule.id, {...known, nodes: [...known.nodes, ...rule.nodes]});
    }
  }
  return [...merged.values()];
}

import type axe from 'axe-core';
import type {NodeFinding} from './describeElement.ts';

export interface AccessibilityRule {
  id: string;
  title: string;
  description: string;
  helpUrl: string;
  tags: string[];
  /** Null when a human has to decide. */
  passes: boolean | null;
  nodes: Array<{node: NodeFinding; problem: string}>;
}

/** Runs inside the page, beside the engine of the rules. Frames are left out. */
export async function checkAccessibility(
  describe: (element: Element) => NodeFinding,
  engine: typeof axe,
  locale: axe.Locale | null,
): Promise<AccessibilityRule[]> {
  const MAX_ROWS = 50;
  if (locale) {
    engine.configure({locale});
  }
  const {violations, incomplete, passes} = await engine.run(document, {
    iframes: false,
    elementRef: true,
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
  // A rule may stand in several lists, each time with other elements.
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

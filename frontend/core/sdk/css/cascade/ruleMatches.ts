import type * as Protocol from '#core/protocol_client/protocol.ts';

type RuleMatch = Protocol.CSS.RuleMatch;

function withMatchingSelectorsOnly({rule, matchingSelectors}: RuleMatch): RuleMatch {
  const selectors = rule.selectorList.selectors.filter((_, index) => matchingSelectors.includes(index));
  const selectorList = {selectors, text: selectors.map(({text}) => text).join(', ')};
  return {rule: {...rule, selectorList}, matchingSelectors: selectors.map((_, index) => index)};
}

/** Merges by name, in the order of first appearance. Later values win. */
function union<T extends {name: string}>(earlier: T[], later: T[]): T[] {
  return [...new Map([...earlier, ...later].map(entry => [entry.name, entry])).values()];
}

/**
 * The engine's own rules list dozens of selectors each. Keeps only those that match, and joins rules that are then
 * alike.
 */
export function compactUserAgentMatches(matches: RuleMatch[]): RuleMatch[] {
  const keyOf = ({rule}: RuleMatch) =>
    rule.origin === 'user-agent' && JSON.stringify([rule.selectorList.text, rule.media?.map(({text}) => text) ?? []]);
  const result: RuleMatch[] = [];
  for (const reported of matches) {
    const match = keyOf(reported) && reported.matchingSelectors.length ? withMatchingSelectorsOnly(reported) : reported;
    const previous = result.at(-1);
    if (previous && keyOf(match) && keyOf(match) === keyOf(previous)) {
      const [earlier, later] = [previous.rule.style, match.rule.style];
      const style = {
        ...earlier,
        shorthandEntries: union(earlier.shorthandEntries, later.shorthandEntries),
        cssProperties: union(earlier.cssProperties, later.cssProperties),
      };
      result[result.length - 1] = {...previous, rule: {...previous.rule, style}};
    } else {
      result.push(match);
    }
  }
  return result;
}

/** The names of custom highlights in a rule's matching selectors, each with the indices of these selectors. */
export function highlightNamesToSelectorIndices({rule, matchingSelectors}: RuleMatch): Map<string, number[]> {
  const nameOf = (index: number) =>
    /::highlight\(\s*(.*?)\s*\)/.exec(rule.selectorList.selectors[index].text)?.[1] ?? '';
  const indices = Map.groupBy(matchingSelectors, nameOf);
  indices.delete('');
  return indices;
}

import {highlightRangesWithStyleClass} from '#ui/legacy/dom/Highlighting.ts';

/** Wraps the pattern's first match in the element's text with the class "filter-highlight". */
export function highlightFilterMatch<T extends Element>(element: T, pattern: RegExp | null): T {
  const match = pattern?.exec(element.textContent ?? '');
  if (match?.[0]) {
    for (const span of highlightRangesWithStyleClass(
      element,
      [{offset: match.index, length: match[0].length}],
      'filter-highlight',
    )) {
      (span as HTMLElement).style.fontWeight = 'bold';
    }
  }
  return element;
}

/** A URL for a narrow cell: its folders are cut before its file name is. It brings its own layout into any grid. */
export function createSplitURL(url: string, highlight: RegExp | null): HTMLElement {
  const outer = document.createElement('div');
  outer.className = 'url-outer';
  outer.style.cssText = 'display: inline-flex; width: 100%; min-width: 0';
  const slash = url.includes('/') ? url.lastIndexOf('/') : url.length;
  const prefix = outer.createChild('div', 'url-prefix');
  prefix.style.cssText = 'overflow: hidden; text-overflow: ellipsis';
  prefix.textContent = url.slice(0, slash);
  const suffix = outer.createChild('div', 'url-suffix');
  suffix.style.flex = 'none';
  suffix.textContent = url.slice(slash);
  return highlightFilterMatch(outer, highlight);
}

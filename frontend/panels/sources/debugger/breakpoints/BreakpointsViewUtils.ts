import {ParsedURL} from '#core/common/resources/ParsedURL.ts';

/** The visible elements that the arrow keys move the focus between, from top to bottom. */
export function focusStops(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>('[role=checkbox], summary, details[open] > .breakpoint-item')];
}

/**
 * The element that an arrow key moves the focus to. Null when the focus stays, as when the key opens or closes a group.
 */
export async function findNextNodeForKeyboardNavigation(
  element: HTMLElement,
  key: string,
  setGroupExpanded: (group: HTMLDetailsElement, expanded: boolean) => Promise<unknown>,
): Promise<HTMLElement | null> {
  const group = element.parentElement instanceof HTMLDetailsElement ? element.parentElement : null;
  if (!group && element.role !== 'checkbox') {
    throw new Error('The selected nodes should be direct children of an HTMLDetails element.');
  }
  const stops = focusStops(element.getRootNode() as ParentNode);
  const neighbour = (distance: number) => stops[stops.indexOf(element) + distance] ?? null;
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    return neighbour(key === 'ArrowUp' ? -1 : 1);
  }
  if (!group) {
    return null;
  }
  const header = group.querySelector('summary');
  if (element !== header) {
    return key === 'ArrowLeft' ? header : null;
  }
  const opens = key === 'ArrowRight';
  if (group.open !== opens) {
    await setGroupExpanded(group, opens);
    return null;
  }
  return opens ? neighbour(1) : null;
}

/** For files with the same name, the nearest folders that tell them apart, such as "src/" or "lib/…/", by URL. */
export function getDifferentiatingPathMap(files: ReadonlyArray<{name: string; url: string}>): Map<string, string> {
  const result = new Map<string, string>();
  for (const namesakes of Map.groupBy(files, ({name}) => name).values()) {
    if (namesakes.length < 2) {
      continue;
    }
    const paths = namesakes.map(({url}) => foldersNearestFirst(url));
    let common = 0;
    while (common < paths[0].length && paths.every(path => path[common] === paths[0][common])) {
      common++;
    }
    const texts = paths.map(path => {
      let others = paths.filter(other => other !== path);
      let end = common;
      for (; end < path.length && others.length; end++) {
        others = others.filter(other => other[end] === path[end]);
      }
      return path.slice(common, end).reverse().join('/') + (common ? '/…/' : '/');
    });
    console.assert(new Set(texts).size === texts.length, 'Differentiators should be unique.');
    for (const [index, {url}] of namesakes.entries()) {
      result.set(url, texts[index]);
    }
  }
  return result;
}

function foldersNearestFirst(url: string): string[] {
  return (ParsedURL.fromString(url)?.folderPathComponents ?? '').replace(/^\//, '').split('/').reverse();
}

/*
 * Both functions take one step from an element to its neighbour in the order parent, children,
 * next sibling. A caller repeats them to walk the tree, until null ends the walk.
 */
import type {TreeElement} from './TreeElement.ts';

// Walks over a tree in document order, by the links between its elements.

export interface TraverseInfo {
  /** How many levels the step went down (positive) or up (negative). */
  depthChange: number;
}

export function nextTreeElement(
  start: TreeElement,
  skipUnrevealed: boolean,
  stayWithin?: TreeElement | null,
  info: TraverseInfo = {depthChange: 0},
): TreeElement | null {
  const first = start.firstChild();
  if (first && (!skipUnrevealed || (start.expanded && start.revealed()))) {
    info.depthChange = 1;
    return first;
  }
  info.depthChange = 0;
  for (let element: TreeElement | null = start; element && !element.root; element = element.parent) {
    // Checked before the sibling, so a walk may enter the children of stayWithin but not go past
    // it.
    if (element === stayWithin) {
      break;
    }
    if (element.nextSibling && (!skipUnrevealed || element.revealed())) {
      return element.nextSibling;
    }
    // Each climb counts one level: from a grandchild to the sibling of its grandparent it gives
    // -2.
    info.depthChange--;
  }
  return null;
}

export function previousTreeElement(start: TreeElement, skipUnrevealed: boolean): TreeElement | null {
  let element = skipUnrevealed && !start.revealed() ? null : start.previousSibling;
  for (let last = element?.lastChild(); element && last; last = element.lastChild()) {
    if (skipUnrevealed && !(element.expanded && element.revealed())) {
      break;
    }
    element = last;
  }
  return element ?? (start.parent?.root ? null : start.parent);
}

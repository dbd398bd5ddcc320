import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';

/** A part of a row that the keyboard can reach: a link or an object tree. */
export interface SelectablePart {
  readonly element: HTMLElement;
  forceSelect(): void;
}

/** Called when an object tree inside a row has changed its size. */
export type ResizeListener = (event: EventTargetEvent<TreeElement>) => void;

/** The links and object trees inside one row, in the order of creation. */
export class SelectableParts {
  readonly #parts: SelectablePart[] = [];
  readonly #onResize: ResizeListener;

  constructor(onResize: ResizeListener) {
    this.#onResize = onResize;
  }

  get length(): number {
    return this.#parts.length;
  }

  /** Removes the link from the tab order, since it is reached from its row. */
  addLink<T extends HTMLElement>(element: T): T {
    element.tabIndex = -1;
    this.#parts.push({element, forceSelect: () => element.focus()});
    return element;
  }

  addPart(part: SelectablePart): void {
    this.#parts.push(part);
  }

  removeLink(element: HTMLElement): void {
    const index = this.#parts.findIndex(part => part.element === element);
    if (index !== -1) {
      this.#parts.splice(index, 1);
    }
  }

  addTree(tree: TreeOutline): void {
    this.#parts.push(tree);
    this.listenToTree(tree);
  }

  /** For a tree that belongs to a part which is already there. */
  listenToTree(tree: TreeOutline): void {
    tree.addEventListener('ElementAttached', this.#onResize);
    tree.addEventListener('ElementExpanded', this.#onResize);
    tree.addEventListener('ElementCollapsed', this.#onResize);
  }

  /** -1 when none of them has the focus. */
  focusedIndex(): number {
    return this.#parts.findIndex(({element}) => element.hasFocus());
  }

  /** The first visible part from this index on. */
  nearestVisible(fromIndex: number, backwards = false): SelectablePart | null {
    const step = backwards ? -1 : 1;
    for (let index = fromIndex; index >= 0 && index < this.#parts.length; index += step) {
      // Hidden elements have no offset parent.
      if (this.#parts[index].element.offsetParent) {
        return this.#parts[index];
      }
    }
    return null;
  }

  /** Returns whether there was one. */
  selectNearestVisible(fromIndex: number, backwards = false): boolean {
    const part = this.nearestVisible(fromIndex, backwards);
    part?.forceSelect();
    return Boolean(part);
  }
}

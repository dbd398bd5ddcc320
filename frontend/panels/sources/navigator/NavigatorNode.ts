import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {NavigatorFileNode} from './NavigatorFileNode.ts';
import type {NavigatorFolderNode, NavigatorGroupNode} from './NavigatorFolderNode.ts';
import {NavigatorItem} from './NavigatorItem.ts';

/** The values are part of the items' class names. */
export const NavigatorNodeType = Object.freeze({
  Root: 'root',
  Authored: 'authored',
  Deployed: 'deployed',
  Domain: 'domain',
  FileSystemFolder: 'fs-folder',
  NetworkFolder: 'nw-folder',
  File: 'file',
  Frame: 'frame',
  Worker: 'worker',
  FileSystem: 'fs',
});
export type NavigatorNodeType = (typeof NavigatorNodeType)[keyof typeof NavigatorNodeType];

const TRAITS = ['sourceMapped', 'ignored', 'contentScript', 'thirdParty'] as const;
export type Trait = (typeof TRAITS)[number];

/** What the nodes and their items need of the view. */
export interface NavigatorHost {
  sourceSelected(uiSourceCode: UISourceCode, focusSource: boolean): void;
  rename(node: NavigatorFileNode, isNew: boolean): void;
  handleFileContextMenu(event: Event, node: NavigatorFileNode): void;
  handleFolderContextMenu(event: Event, node: NavigatorFolderNode | NavigatorGroupNode): void;
}

/** The model of the navigator. A node gets its tree item only once its parent is populated, so closed folders are cheap. */
export abstract class NavigatorNode {
  readonly type: NavigatorNodeType;
  /** Unique among its siblings. */
  id: string;
  parent: NavigatorNode | null = null;
  protected isPopulated = false;
  readonly #children = new Map<string, NavigatorNode>();
  /**
   * For each trait, how many files at or below this node lack it and how many have it. Counting keeps a change
   * independent of the number of siblings.
   */
  readonly #counts = new Int32Array(TRAITS.length * 2);

  constructor(id: string, type: NavigatorNodeType) {
    this.id = id;
    this.type = type;
  }

  abstract treeNode(): TreeElement;

  /** Renews the title and the marks of the item, if there is one. */
  updateTitle(): void {}

  updateTitleRecursive(): void {
    for (const child of this.children()) {
      child.updateTitleRecursive();
    }
    this.updateTitle();
  }

  updateTitleBubbleUp(): void {
    this.updateTitle();
    this.parent?.updateTitleBubbleUp();
  }

  /** Whether some file below has the trait and none lacks it. */
  isExclusively(trait: Trait): boolean {
    const index = TRAITS.indexOf(trait) * 2;
    return this.#counts[index] === 0 && this.#counts[index + 1] > 0;
  }

  /** For files. A trait that was never set says nothing about the folder. */
  protected setTrait(trait: Trait, value: boolean | null): void {
    const index = TRAITS.indexOf(trait) * 2;
    const lacks = Number(value === false) - this.#counts[index];
    const has = Number(value === true) - this.#counts[index + 1];
    for (let node: NavigatorNode | null = this; node && (lacks || has); node = node.parent) {
      node.#counts[index] += lacks;
      node.#counts[index + 1] += has;
    }
  }

  #count(child: NavigatorNode, sign: 1 | -1): void {
    for (let node: NavigatorNode | null = this; node; node = node.parent) {
      for (let i = 0; i < node.#counts.length; i++) {
        node.#counts[i] += sign * child.#counts[i];
      }
    }
  }

  children(): NavigatorNode[] {
    return [...this.#children.values()];
  }

  childCount(): number {
    return this.#children.size;
  }

  /** The one that was added first. */
  firstChild(): NavigatorNode | undefined {
    return this.#children.values().next().value;
  }

  child(id: string): NavigatorNode | undefined {
    return this.#children.get(id);
  }

  appendChild(child: NavigatorNode): void {
    this.#children.set(child.id, child);
    child.parent = this;
    this.#count(child, 1);
    this.didAddChild(child);
  }

  removeChild(child: NavigatorNode): void {
    if (this.isPopulated && child.treeNode() !== this.treeNode()) {
      this.treeNode().removeChild(child.treeNode());
    }
    this.#children.delete(child.id);
    this.#count(child, -1);
    child.parent = null;
  }

  protected updateId(id: string): void {
    if (this.parent && id !== this.id) {
      this.parent.#children.delete(this.id);
      this.parent.#children.set(id, this);
    }
    this.id = id;
  }

  /** Gives the children their items. */
  populate(): void {
    if (this.isPopulated) {
      return;
    }
    this.parent?.populate();
    this.isPopulated = true;
    // Add the rows in sorted order: the tree renders long lists in blocks, and only appended rows fill these.
    const compare = (a: NavigatorNode, b: NavigatorNode) => NavigatorItem.compare(a.treeNode(), b.treeNode());
    for (const child of this.children().sort(compare)) {
      this.#showChild(child);
    }
  }

  protected didAddChild(child: NavigatorNode): void {
    if (this.isPopulated) {
      this.#showChild(child);
    }
  }

  /** A folder that is merged into this one shares its item. */
  #showChild(child: NavigatorNode): void {
    if (child.treeNode() !== this.treeNode()) {
      this.treeNode().appendChild(child.treeNode());
    }
  }
}

export class NavigatorRootNode extends NavigatorNode {
  readonly #item: TreeElement;

  constructor(item: TreeElement) {
    super('', NavigatorNodeType.Root);
    this.#item = item;
    this.populate();
  }

  treeNode(): TreeElement {
    return this.#item;
  }
}

import type {ProfileNode} from './ProfileNode.ts';

/** A profile as a call tree. Subclasses build the tree and pass its root to `initialize`. */
export class ProfileTreeModel {
  root!: ProfileNode;
  /** The time or memory used by the whole profile. */
  total = 0;
  /** The depth of the deepest call. */
  maxDepth = 0;

  /** Links the nodes to their parents and computes the totals. */
  initialize(root: ProfileNode): void {
    root.depth = -1;
    root.parent = null;
    const nodes = [root];
    // Uses a growing list, because calls may be nested too deeply for a recursive function.
    for (const node of nodes) {
      node.total = node.self;
      this.maxDepth = Math.max(this.maxDepth, node.depth);
      for (const child of node.children) {
        child.parent = node;
        child.depth = node.depth + 1;
        nodes.push(child);
      }
    }
    for (const node of nodes.reverse()) {
      if (node.parent) {
        node.parent.total += node.total;
      }
    }
    this.root = root;
    this.total = root.total;
  }
}

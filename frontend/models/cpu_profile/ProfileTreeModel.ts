import type {ProfileNode} from './ProfileNode.ts';

/** A profile as a tree of calls. Subclasses build the tree and hand its root to `initialize`. */
export class ProfileTreeModel {
  root!: ProfileNode;
  /** What the whole profile has spent. */
  total = 0;
  /** Of the deepest call. */
  maxDepth = 0;

  /** Ties the nodes to their parents and sums up what they spent. */
  initialize(root: ProfileNode): void {
    root.depth = -1;
    root.parent = null;
    const nodes = [root];
    // The list grows while it is walked; calls can nest deeper than the stack allows to recurse.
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

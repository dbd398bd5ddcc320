import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {
  type MatchCounter,
  ProfileDataGridNode,
  ProfileDataGridTree,
  type ProfileNodeFormatter,
} from './ProfileDataGrid.ts';

/** One node of the profile on its way up through its callers. */
interface NodeInfo {
  /** The caller that a row is to be built for. */
  ancestor: ProfileNode;
  /** The node whose values that row receives. */
  focusNode: ProfileNode;
  /** The node is a recursive call, so its total is part of that of an outer call. */
  totalAccountedFor: boolean;
}

class BottomUpProfileDataGridNode extends ProfileDataGridNode {
  #callerInfos: NodeInfo[] = [];

  /** One row for each function among the ancestors. Outer calls must come before recursive ones. */
  static createRows(infos: readonly NodeInfo[], tree: ProfileDataGridTree): ProfileDataGridNode[] {
    const rows = new Map<string, BottomUpProfileDataGridNode>();
    for (const info of infos) {
      const {ancestor, focusNode} = info;
      let row = rows.get(ancestor.callUID);
      if (row) {
        row.self += focusNode.self;
        row.total += info.totalAccountedFor ? 0 : focusNode.total;
      } else {
        row = new BottomUpProfileDataGridNode(ancestor, tree, false);
        row.self = focusNode.self;
        row.total = focusNode.total;
        rows.set(ancestor.callUID, row);
      }
      // The root of the profile is no caller.
      if (ancestor.parent?.parent) {
        info.ancestor = ancestor.parent;
        row.#callerInfos.push(info);
        row.setHasChildren(true);
      }
    }
    return [...rows.values()];
  }

  protected override populateChildren(): void {
    this.setChildren(BottomUpProfileDataGridNode.createRows(this.#callerInfos, this.tree));
    this.#callerInfos = [];
  }

  /** A caller's values are a part of this row's own, so nothing is to be added. */
  protected override absorb(): void {}
}

function isRecursiveCall(node: ProfileNode): boolean {
  for (let caller = node.parent; caller?.parent; caller = caller.parent) {
    if (caller.callUID === node.callUID) {
      return true;
    }
  }
  return false;
}

/** One row for each function, wherever it was called. Below a function stand its callers. */
export class BottomUpProfileDataGridTree extends ProfileDataGridTree {
  protected override readonly deepSearch = false;

  constructor(formatter: ProfileNodeFormatter, searchableView: MatchCounter, root: ProfileNode, total: number) {
    super(formatter, searchableView, total);
    const breadthFirst = [...root.children];
    for (const node of breadthFirst) {
      for (const child of node.children) {
        breadthFirst.push(child);
      }
    }
    const infos = breadthFirst.map(node => ({
      ancestor: node,
      focusNode: node,
      totalAccountedFor: isRecursiveCall(node),
    }));
    this.children = BottomUpProfileDataGridNode.createRows(infos, this);
  }

  /** Keeps only the path from a top row down to this one. */
  override focus(row: ProfileDataGridNode): void {
    const {self, total} = row;
    let current = row;
    this.save(row);
    while (current.parent && !this.children.includes(current)) {
      const {parent} = current;
      this.save(parent);
      parent.self = self;
      parent.total = total;
      parent.setChildren([current]);
      current = parent;
    }
    this.children = [current];
    this.total = total;
  }

  override exclude({callUID}: ProfileDataGridNode): void {
    this.save();
    this.children = this.children.filter(child => child.callUID !== callUID);
    for (const child of this.children) {
      child.exclude(callUID);
    }
    this.sort(this.lastComparator, true);
  }
}

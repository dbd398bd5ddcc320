/*
 * Lays out the profile grid from callers to callees. A row makes the rows of its callees when it
 * is asked to populate itself. Focusing and excluding work on the tree's top rows, and both call
 * save before they replace them.
 */
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {
  type MatchCounter,
  mergeRows,
  ProfileDataGridNode,
  ProfileDataGridTree,
  type ProfileNodeFormatter,
} from './ProfileDataGrid.ts';

class TopDownProfileDataGridNode extends ProfileDataGridNode {
  constructor(profileNode: ProfileNode, tree: ProfileDataGridTree) {
    super(profileNode, tree, profileNode.children.length > 0);
  }

  protected override populateChildren(): void {
    this.setChildren(this.profileNode.children.map(child => new TopDownProfileDataGridNode(child, this.tree)));
  }
}

/** The calls as they happened: below a function stands what it called. */
export class TopDownProfileDataGridTree extends ProfileDataGridTree {
  protected override readonly deepSearch = true;

  constructor(formatter: ProfileNodeFormatter, searchableView: MatchCounter, root: ProfileNode, total: number) {
    super(formatter, searchableView, total);
    // The root gets no row of its own: its children are the top rows.
    this.children = root.children.map(child => new TopDownProfileDataGridNode(child, this));
  }

  override focus(row: ProfileDataGridNode): void {
    // The view makes this row a top row, which removes it from its parent.
    this.save(this.children.includes(row) ? undefined : (row.parent ?? undefined));
    this.children = [row];
    this.total = row.total;
  }

  override exclude({callUID}: ProfileDataGridNode): void {
    this.save();
    for (const child of this.children) {
      child.exclude(callUID);
    }
    // The loop above deals with the levels below the top rows. Here the excluded top row itself
    // goes, and its callees are merged into the rows that remain. This relies on one top row at
    // most per callUID.
    const excluded = this.children.find(child => child.callUID === callUID);
    this.children = mergeRows(
      this.children.filter(child => child !== excluded),
      excluded?.children ?? [],
    );
    this.sort(this.lastComparator, true);
  }
}

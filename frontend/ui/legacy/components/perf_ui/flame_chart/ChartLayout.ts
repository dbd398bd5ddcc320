/*
 * Computes the vertical place of every level and group header once, in the constructor, by walking
 * the group tree from top to bottom with a running offset. Hidden and collapsed parts are walked
 * too: they get offsets but add no height. Header heights need the offset of the following group,
 * so they are filled in after the walk. The result is in content coordinates, and the queries
 * afterwards only read it.
 */
import type {FlameChartGroup} from '../FlameChartTypes.ts';
import {type GroupTreeNode, nodesInOrder} from './GroupTree.ts';

export interface LayoutOptions {
  top: number;
  barHeight: number;
  /** In the track configuration mode only the headers take room. */
  isConfiguring: boolean;
}

export interface ShownGroup {
  index: number;
  group: FlameChartGroup;
  offset: number;
  /** Up to the header of the next group on the screen. */
  height: number;
  isFirstSibling: boolean;
}

/** Where each level and each group header stands, before scrolling. */
export class ChartLayout {
  /**
   * One longer than the number of levels: the last item is the total height, so the end of the
   * last level can be read like that of the others. The group offsets are built the same way.
   */
  readonly levelOffsets: Uint32Array;
  readonly levelHeights: Uint32Array;
  readonly visibleLevels: Uint8Array;
  readonly groupOffsets: Uint32Array;
  readonly totalHeight: number;
  /** From top to bottom. */
  readonly shownGroups: ShownGroup[] = [];
  readonly #groups: readonly FlameChartGroup[];
  readonly #depth: number;
  readonly #options: LayoutOptions;

  constructor(groups: readonly FlameChartGroup[], root: GroupTreeNode, depth: number, options: LayoutOptions) {
    this.#groups = groups;
    this.#depth = depth;
    this.#options = options;
    this.levelOffsets = new Uint32Array(depth + 1);
    this.levelHeights = new Uint32Array(depth);
    this.visibleLevels = new Uint8Array(depth);
    this.groupOffsets = new Uint32Array(groups.length + 1);

    this.totalHeight = this.#layOut(root, options.top, true, true);
    this.levelOffsets[depth] = this.totalHeight;
    this.groupOffsets[groups.length] = this.totalHeight;
    const order = nodesInOrder(root).map(({index}) => index);
    for (const shown of this.shownGroups) {
      // The last group has no successor and falls back to the closing item. With headers at 10 and
      // 60 and a total of 200, the heights are 50 and 140.
      shown.height = this.groupOffsets[order[order.indexOf(shown.index) + 1] ?? groups.length] - shown.offset;
    }
  }

  isGroupCollapsible(index: number): boolean {
    const group = this.#groups[index];
    if (!group) {
      return false;
    }
    const {style} = group;
    // With a header line of its own, a group is collapsible just as its style says; the checks
    // below are for groups that share the line with their first level.
    if (!style.shareHeaderLine || !style.collapsible) {
      return Boolean(style.collapsible);
    }
    // A single level on the header's own line has nothing to hide.
    const next = this.#groups[index + 1];
    return (
      (next !== undefined && next.style.nestingLevel > style.nestingLevel) ||
      (next?.startLevel ?? this.#depth) !== group.startLevel + 1 ||
      style.height !== style.itemsHeight
    );
  }

  isGroupCollapsed(index: number): boolean {
    return this.isGroupCollapsible(index) && !this.#groups[index].expanded;
  }

  /** The visible level whose row holds the offset, or -1. */
  levelAt(y: number): number {
    return this.visibleLevels.findIndex(
      (isVisible, level) =>
        isVisible === 1 && y >= this.levelOffsets[level] && y < this.levelOffsets[level] + this.levelHeights[level],
    );
  }

  /** Returns the offset below the node. */
  #layOut(node: GroupTreeNode, top: number, isParentShown: boolean, isFirstSibling: boolean): number {
    const {barHeight, isConfiguring} = this.#options;
    // Undefined for the root, which has no group: it counts as shown and expanded, and takes no
    // header.
    const group: FlameChartGroup | undefined = this.#groups[node.index];
    const isShown = isParentShown && !group?.hidden;
    const isCollapsed = this.isGroupCollapsed(node.index);
    const showsChildren = isShown && !isCollapsed;
    let y = top;
    if (group) {
      this.groupOffsets[node.index] = y;
      // While configuring, hidden groups keep their header too, since that is where they can be
      // shown again.
      const hasHeader = isConfiguring ? Boolean(group.name) : isShown;
      if (hasHeader) {
        this.shownGroups.push({index: node.index, group, offset: y, height: 0, isFirstSibling});
      }
      // A shared header takes no height here; the first level adds it further down.
      if (hasHeader && (isConfiguring || !group.style.shareHeaderLine)) {
        y += group.style.height;
      }
    }

    for (let level = node.startLevel; level < node.endLevel; level++) {
      if (level >= this.#depth) {
        console.warn(
          'The data from the group tree is outdated. Please make sure the flamechart is reset after data change in the data provider',
        );
        return y;
      }
      this.levelOffsets[level] = y;
      // The level keeps its offset, but stays invisible and without height from the zero fill of
      // the arrays.
      if (isConfiguring) {
        continue;
      }
      const isFirst = level === node.startLevel;
      // A collapsed group may still show its first level as a summary of its content.
      const isVisible = showsChildren || (isShown && isFirst && Boolean(group?.style.useFirstLineForOverview));
      let height = barHeight;
      if (group) {
        const {style} = group;
        // The header's height applies to the first level under a header of its own and to a
        // collapsed group; other levels take the item height of the style, or else the bar height.
        height = (isFirst && !style.shareHeaderLine) || isCollapsed ? style.height : (style.itemsHeight ?? barHeight);
      }
      this.visibleLevels[level] = Number(isVisible);
      this.levelHeights[level] = height;
      // A collapsed group that shares its header line needs room for it even if no level is
      // visible. With three levels and a height of 17, just the first moves the offset, by 17.
      if (isVisible || (isShown && isFirst && group?.style.shareHeaderLine)) {
        y += height;
      }
    }

    for (const [position, child] of node.children.entries()) {
      const {name, hidden, style} = this.#groups[child.index];
      // Padding separates siblings, so the first child gets none; while configuring, every named
      // child does.
      if (isConfiguring ? name : showsChildren && !hidden && position > 0) {
        y += style.padding ?? 0;
      }
      // Children of a hidden or collapsed group are walked as well, as their offsets are read
      // later and their headers may be needed while configuring.
      y = this.#layOut(child, y, showsChildren, position === 0);
    }
    return y;
  }
}

/*
 * Shows a single path through a trace tree as a flat grid, with the selected node marked. The
 * owner passes a node to setNode(), which works out the path and replaces all rows. Selection and
 * hovering in the grid go back to the owner as events that carry trace nodes instead of grid rows.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import {ViewportDataGrid} from '#ui/legacy/components/data_grid/ViewportDataGrid.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ProfileGridNode, type RowOwner} from './ProfileGridNode.ts';

const UIStrings = {
  heaviestStack: 'Heaviest stack',
  timelineStack: 'Timeline stack',
  totalTime: 'Total time',
  activity: 'Activity',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/HeaviestStackView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** From the top of the tree to the node, and on through the child that took longest; the later one on a tie. */
function heaviestStack(node: TraceTreeNode): TraceTreeNode[] {
  const stack: TraceTreeNode[] = [];
  // Stops at the node without a parent, so the root itself is left out. With A above the selected
  // B, and C and D below B at 5 ms each, this collects B, A; after the reversal and the descent
  // the stack is A, B, D.
  for (let current = node; current.parent; current = current.parent) {
    stack.push(current);
  }
  stack.reverse();
  // The push runs after the body, so the starting node isn't added twice. The size check also
  // keeps reduce() from an empty array, on which it would throw.
  for (let current = node; current.children().size; stack.push(current)) {
    current = [...current.children().values()].reduce((a, b) => (a.totalTime > b.totalTime ? a : b));
  }
  return stack;
}

export interface EventTypes {
  SelectionChanged: TraceTreeNode;
  TreeRowHovered: TraceTreeNode | null;
}

export class HeaviestStackView extends eventMixin<EventTypes, typeof VBox>(VBox) {
  readonly #owner: RowOwner;
  readonly #grid = new ViewportDataGrid<ProfileGridNode>({
    displayName: i18nString(UIStrings.timelineStack),
    columns: [
      {id: 'total', title: i18nString(UIStrings.totalTime), fixedWidth: true, width: '110px'},
      {id: 'activity', title: i18nString(UIStrings.activity)},
    ],
  });

  constructor(owner: RowOwner) {
    super();
    this.#owner = owner;
    this.element.createChild('div', 'timeline-stack-view-header').textContent = i18nString(UIStrings.heaviestStack);
    const grid = this.#grid;
    grid.setResizeMethod('last');
    grid.addEventListener('SelectedNode', ({data}) =>
      this.dispatchEventToListeners('SelectionChanged', data.profileNode),
    );
    // Places without a row, such as the header, give null, which ends the hover.
    grid.element.addEventListener('mouseover', ({target}) =>
      this.dispatchEventToListeners('TreeRowHovered', grid.dataGridNodeFromNode(target as Node)?.profileNode ?? null),
    );
    grid.element.addEventListener('mouseleave', () => this.dispatchEventToListeners('TreeRowHovered', null));
    grid.asWidget().show(this.element);
  }

  /** Null empties the view. */
  setNode(selected: TraceTreeNode | null): void {
    const root = this.#grid.rootNode();
    // Done while the row is still in the grid, so that no removed row remains selected.
    this.#grid.selectedNode?.deselect(true);
    root.removeChildren();
    const stack = selected ? heaviestStack(selected) : [];
    // The largest total in the stack counts as 100 %: totals of 40, 30 and 10 ms show as 100.0,
    // 75.0 and 25.0 %. An empty stack gives 0.
    const time = stack.reduce((largest, {totalTime}) => Math.max(largest, totalTime), 0);
    for (const node of stack) {
      const row = new ProfileGridNode(node, {grandTotalTime: time, maxSelfTime: time, maxTotalTime: time}, this.#owner);
      root.appendChild(row);
      if (node === selected) {
        // Selected silently. An event here would reach the owner as a new choice by the user and
        // select the same node again.
        row.select(true);
      }
    }
    this.#grid.updateInstantly();
    this.#grid.selectedNode?.reveal();
  }
}

/*
 * Shows details of the row selected in a snapshot grid: its retainers and, optionally, its
 * allocation stack. The constructor makes the widgets, createPane places them in a sidebar, and
 * show then fills or empties them directly as the selection changes. Whether there is a stack pane
 * is settled at construction, and the other methods follow from that.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {AllocationStackPane} from './AllocationStackPane.ts';
import {RetainersDataGrid} from './ContainmentTreeDataGrid.ts';
import {HeapObjectDataGridNode} from './HeapObjectDataGridNode.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {GridOwner} from './SnapshotDataGrid.ts';
import type {SnapshotRow} from './SnapshotDataGridNode.ts';
import {createTitledPane} from './SnapshotPerspective.ts';

const UIStrings = {
  retainers: 'Retainers',
  allocationStack: 'Allocation stack',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/ObjectDetails', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What keeps the selected object alive and, if that was recorded, the code that allocated it. */
export class ObjectDetails {
  readonly retainersGrid: RetainersDataGrid;
  readonly #allocationStackPane: AllocationStackPane | null;

  constructor(owner: GridOwner, hasAllocationStacks: boolean) {
    this.retainersGrid = new RetainersDataGrid(owner);
    this.retainersGrid.asWidget().element.classList.add('retaining-paths-view');
    this.#allocationStackPane = hasAllocationStacks ? new AllocationStackPane(owner) : null;
  }

  /** For the sidebar of the split, which its title bar resizes. */
  createPane(split: SplitWidget): Widget {
    const retainers = this.retainersGrid.asWidget();
    // Without allocation stacks a single titled pane is enough, and tabs would offer no choice.
    if (!this.#allocationStackPane) {
      const pane = createTitledPane(i18nString(UIStrings.retainers), split);
      retainers.show(pane.element);
      return pane;
    }
    const tabs = new TabbedPane();
    tabs.appendTab('retainers', i18nString(UIStrings.retainers), retainers);
    tabs.appendTab('allocation-stack', i18nString(UIStrings.allocationStack), this.#allocationStackPane);
    // The tab header takes over as the handle for dragging, in place of the split's own resizer.
    split.hideDefaultResizer();
    split.installResizer(tabs.headerElement());
    return tabs;
  }

  /** Empty for a row that is no object. */
  show(row: SnapshotRow | null | undefined): void {
    // The check also fails for null and undefined, so a cleared selection empties both views.
    if (row instanceof HeapObjectDataGridNode) {
      // Neither request is awaited, so the two views fill independently. A WorkerCallError from
      // either is dropped, while other errors surface as unhandled rejections.
      inBackground(this.retainersGrid.showRetainersOf(row.snapshot, row.node.nodeIndex));
      if (this.#allocationStackPane) {
        inBackground(this.#allocationStackPane.setAllocatedObject(row.snapshot, row.node.nodeIndex));
      }
    } else {
      this.retainersGrid.reset();
      this.#allocationStackPane?.clear();
    }
  }

  dispose(): void {
    this.#allocationStackPane?.dispose();
  }
}

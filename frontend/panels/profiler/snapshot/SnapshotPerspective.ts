/*
 * Switches the view of a heap snapshot between several arrangements of grids and widgets.
 * activate() shows the perspective's toolbar items and then calls showWidgets(), which subclasses
 * extend or replace to lay out their widgets in the stage's container; deactivate() takes both
 * away again. The stage and its split widget are shared, so the active perspective has to be
 * deactivated before the next is activated. In the other order, the old one would detach the split
 * widget that the new one has just shown.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import type {HeapTrackingOverview} from '../HeapTrackingOverview.ts';
import type {AllocationTraceDataGrid, AllocationTraceDataGridNode} from './AllocationTraceDataGrid.ts';
import type {ClassSummaryDataGrid} from './ClassSummaryDataGrid.ts';
import type {SnapshotDataGrid} from './SnapshotDataGrid.ts';

const UIStrings = {
  summary: 'Summary',
  comparison: 'Comparison',
  containment: 'Containment',
  allocation: 'Allocation',
  statistics: 'Statistics',
  liveObjects: 'Live objects',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/SnapshotPerspective', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const summaryTitle = (): string => i18nString(UIStrings.summary);

/** A pane under a title bar. Dragging the bar resizes the split, whose sidebar the pane is to be. */
export function createTitledPane(title: string, split: SplitWidget): VBox {
  const pane = new VBox();
  const bar = pane.element.createChild('div', 'heap-snapshot-view-resizer');
  bar.createChild('div', 'title').textContent = title;
  bar.append(Icon.create('dots-horizontal', 'verticalResizerIcon'));
  split.hideDefaultResizer();
  split.installResizer(bar);
  return pane;
}

/** The parts of the view that perspectives share. */
export interface Stage {
  container: HTMLElement;
  /** A grid above the retainers. */
  splitWidget: SplitWidget;
}

/** One way of looking at a snapshot: which grid leads, what fills the view, and which toolbar items apply. */
export abstract class SnapshotPerspective {
  /**
   * Subclasses set this in a field initializer, which runs after this class's constructor, so the
   * constructor can't read it yet.
   */
  abstract readonly title: string;
  /**
   * Null in StatisticsPerspective, which fills the view with a widget instead of a grid.
   */
  readonly masterGrid: SnapshotDataGrid | null;
  readonly supportsSearch: boolean = false;
  protected readonly stage: Stage;
  readonly #toolbarItems: readonly ToolbarItem[];

  constructor(stage: Stage, masterGrid: SnapshotDataGrid | null, toolbarItems: readonly ToolbarItem[] = []) {
    this.stage = stage;
    this.masterGrid = masterGrid;
    this.#toolbarItems = toolbarItems;
  }

  activate(): void {
    for (const item of this.#toolbarItems) {
      item.setVisible(true);
    }
    this.showWidgets();
  }

  protected showWidgets(): void {
    this.stage.splitWidget.setMainWidget(this.masterGrid?.asWidget() ?? null);
    this.stage.splitWidget.show(this.stage.container);
  }

  deactivate(): void {
    for (const item of this.#toolbarItems) {
      item.setVisible(false);
    }
    // Frees the split widget for the next perspective, which may show it in another parent, as
    // AllocationPerspective does.
    this.stage.splitWidget.detach();
  }
}

export class SummaryPerspective extends SnapshotPerspective {
  override readonly title = summaryTitle();
  override readonly supportsSearch = true;
  readonly #overview: HeapTrackingOverview | null;

  constructor(
    stage: Stage,
    grid: SnapshotDataGrid,
    toolbarItems: readonly ToolbarItem[],
    overview: HeapTrackingOverview | null,
  ) {
    super(stage, grid, toolbarItems);
    this.#overview = overview;
  }

  protected override showWidgets(): void {
    super.showWidgets();
    // The overview goes in front of the split widget's element, so the inherited method must have
    // put that element into the container first.
    this.#overview?.show(this.stage.container, this.stage.splitWidget.element);
    this.#overview?.updateGrid();
  }

  override deactivate(): void {
    this.#overview?.detach();
    super.deactivate();
  }
}

export class ComparisonPerspective extends SnapshotPerspective {
  override readonly title = i18nString(UIStrings.comparison);
  override readonly supportsSearch = true;
}

export class ContainmentPerspective extends SnapshotPerspective {
  override readonly title = i18nString(UIStrings.containment);
}

/** The allocating functions on top; below them the live objects of the selected one, and their retainers. */
export class AllocationPerspective extends SnapshotPerspective {
  override readonly title = i18nString(UIStrings.allocation);
  /** Its sidebar holds the retainers too, which take 200 pixels of it. */
  readonly #split = new SplitWidget(false, true, 'heap-snapshot-allocation-split-view-state', 400, 400);
  /**
   * The order of the fields matters: the pane's title bar becomes the resizer of #split, which
   * must exist by now.
   */
  readonly #liveObjectsPane = createTitledPane(i18nString(UIStrings.liveObjects), this.#split);
  readonly #liveObjects: ClassSummaryDataGrid;

  constructor(stage: Stage, functions: AllocationTraceDataGrid, liveObjects: ClassSummaryDataGrid) {
    super(stage, functions);
    this.#liveObjects = liveObjects;
    this.#split.setMainWidget(functions.asWidget());
    this.#split.setSidebarWidget(this.#liveObjectsPane);
    functions.addEventListener('SelectedNode', () => this.#showLiveObjects());
  }

  #showLiveObjects(): void {
    const row = this.masterGrid?.selectedNode as AllocationTraceDataGridNode | null;
    // The grid is emptied first, so that it stays empty when no function is selected, instead of
    // keeping the objects of the one before.
    this.#liveObjects.clear();
    if (row) {
      this.#liveObjects.setNodeFilter({allocationNodeId: row.allocationNode.id});
    }
  }

  protected override showWidgets(): void {
    // Replaces the inherited arrangement. The stage's split widget, with the live objects as its
    // main part, moves into the lower pane, and the outer split fills the container. The grid of
    // functions already sits in the outer split since the constructor ran.
    this.stage.splitWidget.setMainWidget(this.#liveObjects.asWidget());
    this.stage.splitWidget.show(this.#liveObjectsPane.element);
    this.#split.show(this.stage.container);
    // deactivate() has dropped the filter, so on a return it must be set again from the row that
    // is still selected.
    this.#showLiveObjects();
  }

  override deactivate(): void {
    this.#split.detach();
    // Lifts the restriction to one allocation node, which would otherwise stay on the grid after
    // this perspective is left.
    this.#liveObjects.setNodeFilter({});
    super.deactivate();
  }
}

export class StatisticsPerspective extends SnapshotPerspective {
  override readonly title = i18nString(UIStrings.statistics);
  readonly #view: Widget;

  constructor(stage: Stage, view: Widget) {
    super(stage, null);
    this.#view = view;
  }

  /**
   * The inherited method isn't called, because without a leading grid the stage's split widget has
   * nothing to show.
   */
  protected override showWidgets(): void {
    this.#view.show(this.stage.container);
  }

  override deactivate(): void {
    this.#view.detach();
    super.deactivate();
  }
}

/*
 * Puts a grid's element into a widget and hands the widget's showing, hiding and resizing on to
 * the grid. The base class acts first when the widget is shown or resized, and last when it is
 * hidden.
 */
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {DataGridImpl} from './DataGrid.ts';
import type {DataGridNode} from './DataGridNode.ts';
import dataGridStyles from './dataGrid.css?inline';

/** Makes a grid a widget. */
export class DataGridWidget<Row extends DataGridNode = DataGridNode> extends VBox {
  readonly dataGrid: DataGridImpl<Row>;

  constructor(dataGrid: DataGridImpl<Row>, element?: HTMLElement) {
    super(undefined, undefined, element);
    this.dataGrid = dataGrid;
    this.element.appendChild(dataGrid.element);
    this.setDefaultFocusedElement(dataGrid.element);
    this.registerRequiredCSS(dataGridStyles);
  }

  override wasShown(): void {
    super.wasShown();
    this.dataGrid.wasShown();
  }

  override willHide(): void {
    this.dataGrid.willHide();
    super.willHide();
  }

  override onResize(): void {
    super.onResize();
    this.dataGrid.onResize();
  }

  /**
   * Read at each call, since setScrollContainer can exchange the container.
   */
  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.dataGrid.scrollContainer];
  }
}

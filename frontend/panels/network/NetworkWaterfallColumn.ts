import {VBox} from '#ui/legacy/Widget.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';
import type {NetworkTimeCalculator} from './NetworkTimeCalculator.ts';

/** Times in seconds, by the colour value of their lines. */
export type EventDividers = ReadonlyMap<string, readonly number[]>;

/** The requests of the grid's rows as bars on a time axis, beside the grid. */
export class NetworkWaterfallColumn extends VBox {
  constructor(_calculator: NetworkTimeCalculator) {
    super(false);
  }

  getNodeFromPoint(_x: number, _y: number): NetworkNode | null {
    return null;
  }

  scheduleDraw(): void {}

  update(_scrollTop?: number, _eventDividers?: EventDividers, _nodes?: readonly NetworkNode[]): void {}

  setRowHeight(_height: number): void {}

  setHeaderHeight(_height: number): void {}

  setRightPadding(_padding: number): void {}

  setCalculator(_calculator: NetworkTimeCalculator): void {}
}

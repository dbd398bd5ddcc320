import {eventMixin} from '#core/common/ObjectWrapper.ts';
import {VBox} from '#ui/legacy/Widget.ts';
import type {Calculator} from './TimelineGrid.ts';

export const Events = Object.freeze({
  OVERVIEW_PANE_WINDOW_CHANGED: 'OverviewPaneWindowChanged',
  OVERVIEW_PANE_BREADCRUMB_ADDED: 'OverviewPaneBreadcrumbAdded',
  OVERVIEW_PANE_MOUSE_MOVE: 'OverviewPaneMouseMove',
  OVERVIEW_PANE_MOUSE_LEAVE: 'OverviewPaneMouseLeave',
});

/** In milliseconds; 0 and infinity stand for the bounds. */
export interface OverviewPaneWindow {
  startTime: number;
  endTime: number;
}

export interface EventTypes {
  OverviewPaneWindowChanged: OverviewPaneWindow;
  OverviewPaneBreadcrumbAdded: OverviewPaneWindow;
  OverviewPaneMouseMove: {timeInMicroSeconds: number};
  OverviewPaneMouseLeave: undefined;
}

export class TimelineOverviewPane extends eventMixin<EventTypes, typeof VBox>(VBox) {
  declare setOverviewControls: (strips: TimelineOverviewBase[]) => void;
  declare setBounds: (minimum: number, maximum: number) => void;
  declare setWindowTimes: (start: number, end: number) => void;
  declare scheduleUpdate: (start?: number, end?: number) => void;
  declare reset: () => void;

  constructor(_prefix: string) {
    super();
  }
}

export class TimelineOverviewBase extends VBox {
  declare calculator: () => (Calculator & {setBounds(minimum: number, maximum: number): void}) | null;
}

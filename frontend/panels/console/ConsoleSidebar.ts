/*
 * Supplies a sidebar widget that can announce a change of filter, but takes no account of added
 * messages and hides no row.
 */
import {eventMixin} from '#core/common/ObjectWrapper.ts';
import {VBox} from '#ui/legacy/Widget.ts';
import type {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/**
 * The event carries no data, so a listener has to ask `shouldBeVisible` about each row.
 */
export interface ConsoleSidebarEvents {
  FilterSelected: undefined;
}

/** STOPGAP: without its categories. */
export class ConsoleSidebar extends eventMixin<ConsoleSidebarEvents, typeof VBox>(VBox) {
  constructor() {
    super(true);
    // At least 125 wide, with no minimum height.
    this.setMinimumSize(125, 0);
  }

  onMessageAdded(_row: ConsoleViewMessage): void {}

  shouldBeVisible(_row: ConsoleViewMessage): boolean {
    return true;
  }

  clear(): void {}
}

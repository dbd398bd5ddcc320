/*
 * Answers whether a console row passes by asking a single ConsoleFilter, which is never replaced.
 * Its owner changes that filter in place, and the next question follows the change.
 */
import {type Setting, Settings} from '#core/common/Settings.ts';
import type {ConsoleMessage} from '#core/sdk/ConsoleMessage.ts';
import {type ToolbarItem, ToolbarText} from '#ui/legacy/Toolbar.ts';
import {ConsoleFilter, type LevelsMask} from './ConsoleFilter.ts';
import type {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** STOPGAP: the controls that filter, without their work. */
export class ConsoleViewFilter {
  readonly textFilterUI: ToolbarItem = new ToolbarText();
  readonly levelMenuButton: ToolbarItem = new ToolbarText();
  /**
   * Starts with all levels allowed. The stored level setting takes effect only when its value is
   * written to `levelsMask`, as ConsoleView.onFilterChanged() does while the sidebar is closed.
   */
  readonly currentFilter: ConsoleFilter = new ConsoleFilter('', [], null, ConsoleFilter.allLevelsFilterValue());

  readonly filterChanged: () => void;

  constructor(filterChanged: () => void) {
    this.filterChanged = filterChanged;
  }

  static levelFilterSetting(): Setting<LevelsMask> {
    return Settings.instance().createSetting('message-level-filters', ConsoleFilter.defaultLevelsFilterValue());
  }

  onMessageAdded(_message: ConsoleMessage): void {}

  setLevelMenuOverridden(_overridden: boolean): void {}

  addMessageURLFilter(_url: string): void {}

  shouldBeVisible(row: ConsoleViewMessage): boolean {
    return this.currentFilter.shouldBeVisible(row);
  }

  /** Forgets what was collected for suggestions. */
  clear(): void {}

  reset(): void {}
}

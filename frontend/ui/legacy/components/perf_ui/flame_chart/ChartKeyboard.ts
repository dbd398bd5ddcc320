/*
 * Turns key presses on a chart into selection, expansion and menus. A press is first checked for a
 * menu request, then offered to the provider, and at last handled as a move between entries or
 * between groups, depending on whether an entry is selected. The handlers return whether they used
 * the key, and only then is the event consumed, so unused keys stay free for the surroundings.
 * Entry moves are mostly announced as events, leaving the selection itself to the listeners.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import type {FlameChart} from '../FlameChart.ts';
import {KEYBOARD_MENU_DETAIL} from './ChartPointer.ts';
import type {Scene} from './Scene.ts';

const UIStrings = {
  eventSelectedFromGroup: 'Selected a {PH1} event within {PH2}. Press Enter to focus this event.',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/flame_chart/ChartKeyboard', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In milliseconds: Enter on a group prefers an entry that can be seen. */
const MIN_FIRST_ENTRY_DURATION = 1;

/** Walks over the entries while one is selected, and over the groups otherwise. */
export class ChartKeyboard {
  readonly #chart: FlameChart;

  constructor(chart: FlameChart) {
    this.#chart = chart;
  }

  onKeyDown(scene: Scene, event: KeyboardEvent): void {
    const entry = this.#chart.getSelectedEntryIndex();
    const hasEntry = scene.hasEntry(entry);
    const isPlain = KeyboardShortcut.hasNoModifiers(event);
    // Shift+F10, or the space or menu key without modifiers.
    const asksForMenu = event.shiftKey ? event.key === 'F10' : isPlain && [' ', 'ContextMenu'].includes(event.key);
    if (hasEntry && asksForMenu) {
      event.consume(true);
      this.#openContextMenu(scene, entry);
      return;
    }
    if (!isPlain) {
      return;
    }
    if (hasEntry) {
      const groupIndex = scene.groupIndexOfLevel(scene.data.entryLevels[entry]);
      // The provider comes first; by preventing the default it keeps the key from moving the
      // selection.
      scene.provider.handleFlameChartTransformKeyboardEvent?.(event, entry, groupIndex);
      if (event.defaultPrevented) {
        return;
      }
    }
    const isHandled = hasEntry
      ? this.#handleSelectionNavigation(scene, entry, event)
      : this.#handleKeyboardGroupNavigation(scene, event);
    if (isHandled) {
      event.consume(true);
    }
  }

  #openContextMenu(scene: Scene, entry: number): void {
    const canvas = this.#chart.getCanvas();
    const {left, top} = canvas.getBoundingClientRect();
    // The menu is opened through the same event as with the mouse, placed at the bar on the
    // screen. The detail set below tells the handler to take the selected entry and not the one at
    // these coordinates.
    const event = new MouseEvent('contextmenu', {
      clientX: left + scene.barX(entry),
      clientY: top + scene.barY(entry) - scene.viewport.scrollOffset(),
      bubbles: true,
      cancelable: true,
    });
    // The constructor takes no negative detail everywhere.
    Object.defineProperty(event, 'detail', {value: KEYBOARD_MENU_DETAIL});
    canvas.dispatchEvent(event);
  }

  #handleSelectionNavigation(scene: Scene, entry: number, event: KeyboardEvent): boolean {
    const chart = this.#chart;
    const levelIndex = scene.data.entryLevels[entry];
    if (event.key === 'Enter') {
      chart.dispatchEventToListeners('EntryInvoked', entry);
      chart.dispatchEventToListeners('EntryLabelAnnotationAdded', {entryIndex: entry, withLinkCreationButton: true});
      return true;
    }
    if (event.code === 'ArrowLeft' || event.code === 'ArrowRight') {
      const {entries} = scene.index.levels[levelIndex];
      // The entries of a level are in ascending order, so the lower bound is the entry's own
      // position. At either end there is no neighbour: the selection stays, yet the key counts as
      // used.
      const neighbour = entries[lowerBound(entries, entry) + (event.code === 'ArrowLeft' ? -1 : 1)];
      if (neighbour !== undefined) {
        chart.dispatchEventToListeners('EntrySelected', neighbour);
      }
      return true;
    }
    if (event.code !== 'ArrowUp' && event.code !== 'ArrowDown') {
      return false;
    }
    const nextLevel = levelIndex + (event.code === 'ArrowUp' ? -1 : 1);
    const isBeyond = nextLevel < 0 || nextLevel >= scene.depth;
    const next = isBeyond ? undefined : this.#overlappingEntry(scene, entry, nextLevel);
    // Leaving the chart at the top or bottom, or finding nothing above, drops the selection, and
    // the next arrow key walks over groups. Finding nothing on an existing level below leaves the
    // key unused.
    if (next !== undefined) {
      chart.dispatchEventToListeners('EntrySelected', next);
    } else if (isBeyond || event.code === 'ArrowUp') {
      chart.deselectAllEntries();
    } else {
      return false;
    }
    return true;
  }

  #overlappingEntry(scene: Scene, entry: number, levelIndex: number): number | undefined {
    const {entryStartTimes: starts, entryTotalTimes: durations} = scene.data;
    const level = scene.index.levels[levelIndex];
    // Starts from the middle of the entry and looks at two candidates: the last one that starts by
    // then, and its successor. For an entry from 10 to 20 the middle is 15; with 2 to 8 and 18 to
    // 19 on the other level, the first does not overlap and the second is taken. Entries that
    // merely touch do not count.
    const position = level.lastAtOrBefore(starts[entry] + durations[entry] / 2);
    return level.entries
      .subarray(Math.max(position, 0), position + 2)
      .find(
        other => starts[other] < starts[entry] + durations[entry] && starts[entry] < starts[other] + durations[other],
      );
  }

  #handleKeyboardGroupNavigation(scene: Scene, event: KeyboardEvent): boolean {
    const chart = this.#chart;
    const {groups} = scene.data;
    const focused = chart.keyboardFocusedGroup();
    if (event.code === 'ArrowUp' || event.code === 'ArrowDown') {
      // With no group in that direction this is -1, which is still passed on to selectGroup, while
      // the key stays unused.
      const next = this.#getGroupIndexToSelect(scene, event.code === 'ArrowUp' ? -1 : 1);
      chart.selectGroup(next);
      return next !== -1;
    }
    if (!groups[focused]) {
      return false;
    }
    if (event.code === 'ArrowLeft') {
      chart.expandGroup(focused, false);
      return true;
    }
    if (event.code === 'ArrowRight') {
      chart.expandGroup(focused, true);
      // Groups are listed with children right after their parent, so the next one is the first
      // child if it is nested deeper. Right thus opens a group and steps into it with one press.
      const child = groups[focused + 1];
      if (child?.name && !child.hidden && child.style.nestingLevel > groups[focused].style.nestingLevel) {
        chart.selectGroup(focused + 1);
      }
      return true;
    }
    return event.key === 'Enter' && this.#selectFirstEntryInCurrentGroup(scene, focused);
  }

  /** The nearest named group on the screen that is not nested deeper than the focused one, or -1. */
  #getGroupIndexToSelect(scene: Scene, step: number): number {
    const focused = this.#chart.keyboardFocusedGroup();
    const {shownGroups} = scene.layout;
    const nestingLevel = scene.data.groups[focused]?.style.nestingLevel ?? 0;
    // Without a focused group this is -1: Down then begins at the first shown group, and Up finds
    // nothing.
    const start = shownGroups.findIndex(({index}) => index === focused);
    for (let position = start + step; shownGroups[position]; position += step) {
      const {group, index} = shownGroups[position];
      if (group.name && group.style.nestingLevel <= nestingLevel) {
        return index;
      }
    }
    return -1;
  }

  #selectFirstEntryInCurrentGroup(scene: Scene, groupIndex: number): boolean {
    const {groups, entryTotalTimes} = scene.data;
    const {startLevel, name} = groups[groupIndex];
    const entries = scene.index.levels[startLevel]?.entries;
    // If the next group starts at the same level, this one has no level of its own, and the
    // entries found would belong to the other.
    if (!entries?.length || groups[groupIndex + 1]?.startLevel === startLevel) {
      return false;
    }
    const entry = entries.find(index => entryTotalTimes[index] >= MIN_FIRST_ENTRY_DURATION) ?? entries[0];
    // Expanded before the selection is set, so that the entry's level is not hidden in a collapsed
    // group.
    this.#chart.expandGroup(groupIndex, true);
    const title = scene.provider.entryTitle(entry);
    if (title) {
      ARIAUtils.alert(i18nString(UIStrings.eventSelectedFromGroup, {PH1: title, PH2: name}));
    }
    this.#chart.setSelectedEntry(entry);
    this.#chart.dispatchEventToListeners('EntrySelected', entry);
    return true;
  }
}

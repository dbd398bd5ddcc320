/*
 * Connects mouse events on the canvas with the chart, its popover and its menus. A move looks up
 * what lies below the pointer and updates cursor, highlight and popover; a click or menu looks it
 * up again from its own coordinates. The last pointer place is kept, because the highlight also
 * has to be renewed when the chart changes under a resting mouse. Two more pieces of state cross
 * over between handlers: the length of the last drag, by which a click can tell that it merely
 * ends one, and a pinned entry, which holds the popover until the mouse moves.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ChartViewport} from '../ChartViewport.ts';
import type {FlameChart} from '../FlameChart.ts';
import type {ChartPopover} from './ChartPopover.ts';
import {type GroupHit, isOverRevealArrow} from './hitTesting.ts';
import {updateElementPosition} from './placeOverEntry.ts';
import type {Scene} from './Scene.ts';

const UIStrings = {
  moveTrackUp: 'Move {PH1} track up',
  moveTrackDown: 'Move {PH1} track down',
  hideTrack: 'Hide {PH1} track',
  showTrack: 'Show {PH1} track',
  cannotHideLastTrack: 'Can not hide the last top level track',
  enterTrackConfigurationMode: 'Configure tracks',
  exitTrackConfigurationMode: 'Finish configuring tracks',
  labelEntry: 'Label entry',
  linkEntries: 'Link entries',
  deleteAnnotations: 'Delete annotations',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/perf_ui/flame_chart/ChartPointer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In pixels. A press that moves further is a drag, and the click at its end is ignored.
 */
const MAX_CLICK_DRAG = 5;
const MAX_NAME_LENGTH = 20;
/** The `detail` of a context menu event that comes from the keyboard. */
export const KEYBOARD_MENU_DETAIL = -1;

/**
 * Also serves as the test for a button: other hover types have no text here.
 */
const BUTTON_TEXTS: Partial<Record<GroupHit['hoverType'], string>> = {
  TRACK_CONFIG_UP_BUTTON: UIStrings.moveTrackUp,
  TRACK_CONFIG_DOWN_BUTTON: UIStrings.moveTrackDown,
  TRACK_CONFIG_HIDE_BUTTON: UIStrings.hideTrack,
  TRACK_CONFIG_SHOW_BUTTON: UIStrings.showTrack,
};

export interface PointerHost {
  chart: FlameChart;
  viewport: ChartViewport;
  popover: ChartPopover;
  /**
   * Asked anew by each handler and not stored, since the scene can be replaced between events.
   * Null means there is nothing to point at.
   */
  scene(): Scene | null;
  containingElement(): Element | undefined;
}

function textPopover(text: string): HTMLElement {
  const element = document.createElement('div');
  element.createChild('span', 'popoverinfo-title').textContent = text;
  return element;
}

/** What the mouse does on a chart: highlight and popover, clicks, menus. Zooming and panning are the viewport's. */
export class ChartPointer {
  readonly #host: PointerHost;
  readonly #highlightElement: HTMLElement;
  readonly #arrowHighlightElement: HTMLElement;
  /**
   * Relative to the canvas; -1 for both once the mouse has left it.
   */
  #x = -1;
  #y = -1;
  /**
   * The furthest distance from the start of the last press. It is reset by the next press and not
   * by the release, as the click event comes after the release.
   */
  #dragDistance = 0;
  #highlightedEntry = -1;
  /** The search result whose popover stays until the pointer moves. */
  #pinnedEntry = -1;

  constructor(host: PointerHost) {
    this.#host = host;
    const {viewportElement} = host.viewport;
    this.#highlightElement = viewportElement.createChild('div', 'flame-chart-highlight-element hidden');
    this.#arrowHighlightElement = viewportElement.createChild(
      'div',
      'reveal-descendants-arrow-highlight-element hidden',
    );

    const canvas = host.chart.getCanvas();
    canvas.addEventListener('mousemove', event => this.#onMouseMove(event));
    canvas.addEventListener('mouseout', () => {
      this.updateMouseOffset(-1, -1);
      this.hideHighlight();
    });
    canvas.addEventListener('click', event => this.#onClick(event));
    canvas.addEventListener('dblclick', event => this.#onDoubleClick(event));
    canvas.addEventListener('contextmenu', event => this.#onContextMenu(event));

    let dragStart = {x: 0, y: 0};
    installDragHandle(
      viewportElement,
      ({pageX, pageY}) => {
        dragStart = {x: pageX, y: pageY};
        this.#dragDistance = 0;
        return true;
      },
      ({pageX, pageY}) => {
        // The maximum, not the present distance: a drag 40 pixels out and back to its start must
        // not count as a click.
        this.#dragDistance = Math.max(this.#dragDistance, Math.hypot(pageX - dragStart.x, pageY - dragStart.y));
        if (this.#dragDistance > MAX_CLICK_DRAG) {
          this.hideHighlight();
        }
      },
      null,
      null,
    );
  }

  updateMouseOffset(x: number, y: number): void {
    this.#x = x;
    this.#y = y;
  }

  /**
   * Judged by the stored pointer place, so that has to be updated before asking about a new event.
   */
  isOverRevealArrow(entry: number): boolean {
    const scene = this.#host.scene();
    return scene !== null && isOverRevealArrow(scene, entry, this.#x, this.#y);
  }

  reset(): void {
    // Cleared first, because hiding the highlight spares the popover of a pinned entry.
    this.#pinnedEntry = -1;
    this.hideHighlight();
  }

  /** After each draw. */
  updateElements(): void {
    // Scrolling and zooming move the bars, so the elements laid over them must follow, and so must
    // a pinned popover.
    const scene = this.#host.scene();
    const entry = this.#highlightedEntry;
    updateElementPosition(scene, this.#highlightElement, entry);
    updateElementPosition(scene, this.#arrowHighlightElement, this.isOverRevealArrow(entry) ? entry : -1, true);
    if (this.#pinnedEntry !== -1) {
      this.updatePopoverOffset();
    }
  }

  // Highlight and popover

  highlightEntry(entry: number): void {
    // Listeners hear of changes only, not of every mouse move within the same bar. They get -1
    // when the highlight ends.
    if (entry !== this.#highlightedEntry) {
      this.#highlightedEntry = entry;
      updateElementPosition(this.#host.scene(), this.#highlightElement, entry);
      this.#host.chart.dispatchEventToListeners('EntryHovered', entry);
    }
  }

  hideHighlight(): void {
    // A search result is shown without the mouse, so losing the highlight must not close its
    // popover.
    if (this.#pinnedEntry === -1) {
      this.#host.popover.hide();
    }
    this.#arrowHighlightElement.classList.add('hidden');
    this.highlightEntry(-1);
  }

  showPopoverForSearchResult(entry: number): void {
    // Set before showing, because the placing of the popover depends on it. With -1 the pin is
    // released.
    this.#pinnedEntry = entry;
    if (entry === -1) {
      this.#host.popover.hide();
    } else {
      this.#showEntryPopover(entry, false);
    }
  }

  updatePopoverOffset(): void {
    const {popover, viewport} = this.#host;
    const scene = this.#host.scene();
    const entry = this.#pinnedEntry;
    // A pinned entry has its popover at the lower edge of its bar: a bar at 500 with a height of
    // 17, scrolled by 400, gives 117. Without a pin it goes to the pointer.
    if (scene?.hasEntry(entry)) {
      popover.placeAt(scene.barX(entry), scene.barY(entry) + scene.barHeight(entry) - viewport.scrollOffset());
    } else {
      popover.placeAt(this.#x, this.#y);
    }
  }

  updateHighlight(): void {
    const {chart, viewport, popover} = this.#host;
    const scene = this.#host.scene();
    // While the chart is dragged, the bars pass under the pointer and would each light up.
    if (!scene || viewport.isDragging()) {
      return;
    }
    const entry = chart.coordinatesToEntryIndex(this.#x, this.#y);
    const isOverArrow = this.isOverRevealArrow(entry);
    // Passing -1 takes the arrow's highlight away as soon as the pointer is beside it, even on the
    // same entry.
    updateElementPosition(scene, this.#arrowHighlightElement, isOverArrow ? entry : -1, true);
    if (entry !== -1) {
      this.#showEntryPopover(entry, isOverArrow);
      this.#setCursor(scene.provider.canJumpToEntry(entry));
      this.highlightEntry(entry);
      return;
    }
    // Comes before the description of a group is shown, since it hides the popover.
    this.hideHighlight();
    const {groupIndex, hoverType} = chart.coordinatesToGroupIndexAndHoverType(this.#x, this.#y);
    const group = scene.data.groups[groupIndex];
    if (hoverType === 'INSIDE_TRACK_HEADER' && group.description) {
      popover.setContent(textPopover(group.description));
      this.updatePopoverOffset();
    }
    this.#setCursor(Boolean(group?.selectable));
  }

  #showEntryPopover(entry: number, isOverArrow: boolean): void {
    const scene = this.#host.scene();
    if (!scene?.hasEntry(entry)) {
      return;
    }
    const {provider, data} = scene;
    // The key holds both the entry and the arrow, as one entry has two different contents: moving
    // from the bar to its arrow has to build the popover again.
    this.#host.popover.show(`${entry}:${isOverArrow}`, () =>
      isOverArrow && data.groups.length
        ? provider.preparePopoverForCollapsedArrow?.(entry)
        : provider.preparePopoverElement(entry),
    );
    this.updatePopoverOffset();
  }

  #setCursor(isPointer: boolean): void {
    this.#host.viewport.viewportElement.style.cursor = isPointer ? 'pointer' : 'default';
  }

  // Events

  #onMouseMove(event: MouseEvent): void {
    const {chart, viewport, popover} = this.#host;
    const scene = this.#host.scene();
    // Done before the early return below, so that a move during a drag releases the pin as well.
    this.#pinnedEntry = -1;
    this.updateMouseOffset(event.offsetX, event.offsetY);
    if (!scene?.index.entryCount || viewport.isDragging()) {
      return;
    }
    chart.dispatchEventToListeners('MouseMove', {
      mouseEvent: event,
      timeInMicroSeconds: viewport.pixelToTime(event.offsetX) * 1000,
    });
    const {groupIndex, hoverType} = chart.coordinatesToGroupIndexAndHoverType(event.offsetX, event.offsetY);
    const buttonText = BUTTON_TEXTS[hoverType];
    if (buttonText) {
      // The button of the last visible top level track does not promise to hide it; the popover
      // says why instead.
      const isRefused = hoverType === 'TRACK_CONFIG_HIDE_BUTTON' && scene.isLastVisibleTopLevelGroup(groupIndex);
      const name = trimMiddle(scene.data.groups[groupIndex].name, MAX_NAME_LENGTH);
      // Removes the popover and highlight of a bar first, then the button's own text is shown.
      this.hideHighlight();
      this.#setCursor(true);
      popover.setContent(
        textPopover(isRefused ? i18nString(UIStrings.cannotHideLastTrack) : i18nString(buttonText, {PH1: name})),
      );
      this.updatePopoverOffset();
    } else if (hoverType !== 'ERROR') {
      this.updateHighlight();
      // Set after the highlight update, which chooses the cursor by whether the group is
      // selectable. A click on a header expands or collapses the group in any case.
      if (hoverType === 'INSIDE_TRACK_HEADER') {
        this.#setCursor(true);
      }
    }
  }

  #onClick(event: MouseEvent): void {
    const {chart, viewport} = this.#host;
    const scene = this.#host.scene();
    // The browser sends a click after a drag too, if it ends on the canvas. It must neither select
    // nor toggle anything.
    const endsDrag = this.#dragDistance > MAX_CLICK_DRAG;
    // A range that has just been drawn keeps the focus, for its label.
    if (!endsDrag || !event.shiftKey) {
      chart.focus();
    }
    if (!scene || endsDrag) {
      return;
    }
    // The test for the arrow further down reads the stored place, which must be that of this
    // click.
    this.updateMouseOffset(event.offsetX, event.offsetY);
    const {groupIndex, hoverType} = chart.coordinatesToGroupIndexAndHoverType(event.offsetX, event.offsetY);
    switch (hoverType) {
      case 'TRACK_CONFIG_UP_BUTTON':
        chart.moveGroupUp(groupIndex);
        break;
      case 'TRACK_CONFIG_DOWN_BUTTON':
        chart.moveGroupDown(groupIndex);
        break;
      case 'TRACK_CONFIG_HIDE_BUTTON':
        chart.hideGroup(groupIndex);
        break;
      case 'TRACK_CONFIG_SHOW_BUTTON':
        chart.showGroup(groupIndex);
        break;
      case 'INSIDE_TRACK_HEADER':
        chart.selectGroup(groupIndex);
        // In configuration mode too, the header beside the buttons takes this path.
        chart.toggleGroupExpand(groupIndex);
        break;
      case 'INSIDE_TRACK':
      case 'OUTSIDE_TRACKS': {
        // Taken before anything else: selecting a group may scroll.
        const entry = chart.coordinatesToEntryIndex(event.offsetX, event.offsetY);
        chart.selectGroup(groupIndex, false);
        // Shift and a click on an entry mark its time span as a range; an entry without a duration
        // gives an empty range at its start.
        if (event.shiftKey && entry !== -1) {
          const start = scene.data.entryStartTimes[entry];
          viewport.setRangeSelection(start, start + (scene.data.entryTotalTimes[entry] || 0));
        } else {
          viewport.onClick(event);
          // Read before the event goes out, so that nothing the listeners do to the chart can
          // change the answer.
          const isOnArrow = this.isOverRevealArrow(entry);
          // Sent for empty space as well, with -1, which lets listeners drop their selection.
          chart.dispatchEventToListeners('EntryInvoked', entry);
          if (isOnArrow) {
            // The arrow stands for hidden descendants; a click on it asks the provider to bring
            // them back.
            scene.provider.modifyTree?.('RESET_CHILDREN', entry);
          }
        }
        break;
      }
      case 'ERROR':
        break;
    }
  }

  #onDoubleClick(event: MouseEvent): void {
    const {chart} = this.#host;
    chart.focus();
    const entryIndex = chart.coordinatesToEntryIndex(event.offsetX, event.offsetY);
    // Empty space takes the focus but gets no label.
    if (entryIndex === -1) {
      return;
    }
    chart.selectGroup(chart.coordinatesToGroupIndexAndHoverType(event.offsetX, event.offsetY).groupIndex, false);
    chart.dispatchEventToListeners('EntryLabelAnnotationAdded', {entryIndex, withLinkCreationButton: true});
    const container = this.#host.containingElement();
    // Logged by hand, and only if the chart is told which element contains it.
    if (container) {
      VisualLogging.logClick(container, event, {doubleClick: true});
    }
  }

  #onContextMenu(event: MouseEvent): void {
    const {chart} = this.#host;
    const scene = this.#host.scene();
    if (!scene) {
      return;
    }
    const isFromKeyboard = event.detail === KEYBOARD_MENU_DETAIL;
    const {hoverType} = chart.coordinatesToGroupIndexAndHoverType(event.offsetX, event.offsetY);
    // An event from the keyboard carries the place of a bar, which may lie under a header after
    // scrolling, so its coordinates are not used to choose the menu.
    const isOnHeader = !isFromKeyboard && hoverType === 'INSIDE_TRACK_HEADER';
    // While configuring, the menu to finish appears wherever the click was; otherwise a click on a
    // header offers to begin, if the provider has such a mode.
    if (scene.metrics.isConfiguring || (isOnHeader && scene.provider.hasTrackConfigurationMode())) {
      this.#showConfigurationMenu(event, scene.metrics.isConfiguring);
      return;
    }

    const entry = isFromKeyboard
      ? chart.getSelectedEntryIndex()
      : chart.coordinatesToEntryIndex(event.offsetX, event.offsetY);
    if (entry === -1) {
      return;
    }
    const groupIndex = scene.groupIndexOfLevel(scene.data.entryLevels[entry]);
    // With the mouse, the entry below the pointer becomes the selected one first, so menu and
    // selection speak of the same entry. From the keyboard it is selected already.
    if (!isFromKeyboard) {
      chart.dispatchEventToListeners('EntryInvoked', entry);
      chart.setSelectedEntry(entry);
      chart.selectGroup(groupIndex, false);
    }
    const {provider} = scene;
    // The provider may bring a menu with items of its own; the annotation items are then added to
    // that one.
    const menu = provider.customizedContextMenu?.(event, entry, groupIndex) ?? new ContextMenu(event);
    // Without a listener for labels nobody could carry out these items, so the section is left
    // out.
    if (chart.hasEventListeners('EntryLabelAnnotationAdded')) {
      const section = menu.annotationSection();
      section.appendItem(
        i18nString(UIStrings.labelEntry),
        () =>
          chart.dispatchEventToListeners('EntryLabelAnnotationAdded', {
            entryIndex: entry,
            withLinkCreationButton: false,
          }),
        {jslogContext: 'timeline.annotations.create-entry-label'},
      );
      section.appendItem(
        i18nString(UIStrings.linkEntries),
        () => chart.dispatchEventToListeners('EntriesLinkAnnotationCreated', {entryFromIndex: entry}),
        {jslogContext: 'timeline.annotations.create-entries-link'},
      );
      section.appendItem(i18nString(UIStrings.deleteAnnotations), () => provider.deleteAnnotationsForEntry?.(entry), {
        disabled: !provider.entryHasAnnotations?.(entry),
        jslogContext: 'timeline.annotations.delete-entry-annotations',
      });
    }
    void menu.show();
  }

  #showConfigurationMenu(event: MouseEvent, isConfiguring: boolean): void {
    // One item that switches the mode over, named after what it will do and not after the present
    // state.
    const menu = new ContextMenu(event);
    menu
      .defaultSection()
      .appendItem(
        i18nString(isConfiguring ? UIStrings.exitTrackConfigurationMode : UIStrings.enterTrackConfigurationMode),
        () => this.#host.chart.setTrackConfigurationMode(!isConfiguring),
        {jslogContext: isConfiguring ? 'track-configuration-exit' : 'track-configuration-enter'},
      );
    void menu.show();
  }
}

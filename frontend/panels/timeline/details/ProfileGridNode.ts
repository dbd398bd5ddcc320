/*
 * Draws the rows of the timeline tables, turning one trace node into cells for its name, times or
 * bytes. Rows hold no data of their own: createCell() reads the node, takes the reference values
 * from a shared scale, and asks the owner for group names, percentages and extra cell content. The
 * expandable variant hands the same scale and owner down to its children, so bars and percentages
 * compare across all levels.
 */
import {formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import type {TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {linkifyTopCallFrame} from '../shortDetails.ts';
import {scriptTargetForEvent} from '../TargetForEvent.ts';
import {eventColor, eventStyle, eventTitle} from '../TimelineUIUtils.ts';

const UIStrings = {
  percentPlaceholder: '{PH1} %',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/ProfileGridNode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface GroupDisplayInfo {
  name: string;
  color?: string;
}

/** What rows need from their table. */
export interface RowOwner {
  readonly linkifier: Linkifier;
  parsedTrace(): ParsedTrace | null;
  exposePercentages(): boolean;
  displayInfoForGroupNode(node: TraceTreeNode): GroupDisplayInfo;
  /** Adds content to a cell that only this table has. */
  decorateCell(content: HTMLElement, columnId: string, node: TraceTreeNode): void;
  /**
   * Called at the end of the row's constructor, before the row has a place in the grid, so the
   * owner can still change its settings.
   */
  rowCreated(row: ProfileTreeGridNode): void;
}

/** What the percentages and the bars of a table are relative to. */
export interface RowScale {
  /**
   * The whole for the percentages in the text; the two maxima below set the length of the bars.
   */
  grandTotalTime: Milli;
  maxSelfTime: Milli;
  maxTotalTime: Milli;
}

/** Shows one node of a trace tree, without its children. */
export class ProfileGridNode extends SortableDataGridNode {
  readonly profileNode: TraceTreeNode;
  /** Links to the row's code. Null until the row has been shown. */
  linkElement: HTMLElement | null = null;
  protected readonly scale: RowScale;
  protected readonly owner: RowOwner;

  constructor(profileNode: TraceTreeNode, scale: RowScale, owner: RowOwner) {
    // No data object is passed, since createCell() takes everything from the trace node.
    super(null, false);
    this.profileNode = profileNode;
    this.scale = scale;
    this.owner = owner;
  }

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    const isName = columnId === 'activity' || columnId === 'site';
    cell.classList.toggle('numeric-column', !isName);
    const content = cell.createChild('div', isName ? 'name-container' : 'value-container');
    if (isName) {
      this.#fillName(content);
    } else {
      this.#fillValue(content, columnId);
    }
    // Runs last, so that the owner's additions follow the standard content. Group rows get them as
    // well, as the early return in #fillName() only leaves that method.
    this.owner.decorateCell(content, columnId, this.profileNode);
    return cell;
  }

  #fillName(content: HTMLElement): void {
    const icon = content.createChild('div', 'activity-icon');
    const name = content.createChild('div', 'activity-name');
    if (this.profileNode.isGroupNode()) {
      const info = this.owner.displayInfoForGroupNode(this.profileNode);
      name.textContent = info.name;
      icon.style.backgroundColor = info.color ?? '';
      // A group has no code of its own to link to, so linkElement stays null even after the row
      // has been shown.
      return;
    }
    const {event} = this.profileNode;
    const trace = this.owner.parsedTrace();
    name.textContent = eventTitle(event);
    icon.role = 'img';
    ARIAUtils.setLabel(icon, eventStyle(event).category.title);
    icon.style.backgroundColor = eventColor(event);
    const target = trace && scriptTargetForEvent(trace, event);
    // Without a trace there is no link, and the name stands alone.
    this.linkElement = trace && linkifyTopCallFrame(event, target, this.owner.linkifier, target !== null);
    if (this.linkElement) {
      content.createChild('div', 'activity-link').append(this.linkElement);
    }
  }

  #fillValue(content: HTMLElement, columnId: string): void {
    const {event, selfTime, totalTime, transferSize} = this.profileNode;
    const text = content.createChild('span');
    const showTime = (time: Milli): void => {
      // One decimal in the cell, four in the tooltip.
      text.textContent = preciseMillisToString(time, 1);
      text.title = preciseMillisToString(time, 4);
    };
    if (columnId === 'transfer-size') {
      text.textContent = text.title = formatBytesToKb(transferSize);
      return;
    }
    if (columnId === 'start-time') {
      // Timestamps are in microseconds: with the trace starting at 5,000,000, an event at
      // 5,250,000 shows as 250 ms. Returning here leaves out percentage and bar, which make no
      // sense for a point in time.
      showTime((event.ts - (this.owner.parsedTrace()?.Meta.traceBounds.min ?? 0)) / 1000);
      return;
    }
    const {grandTotalTime, maxSelfTime, maxTotalTime} = this.scale;
    // Any column other than "self" that gets this far shows the total time.
    const [time, largest] = columnId === 'self' ? [selfTime, maxSelfTime] : [totalTime, maxTotalTime];
    // With 3 ms of a grand total of 12 the text says 25.0, and with a largest value of 6 the bar
    // is 50.0 % wide. A whole of zero gives 0.0 instead of dividing by it.
    const percentOf = (whole: Milli): string => (whole ? (time / whole) * 100 : 0).toFixed(1);
    showTime(time);
    if (this.owner.exposePercentages()) {
      content.createChild('span', 'percent-column').textContent = i18nString(UIStrings.percentPlaceholder, {
        PH1: percentOf(grandTotalTime),
      });
    }
    if (largest) {
      content.classList.add('background-bar-text');
      const bar = content.createChild('div', 'background-bar-container').createChild('div', 'background-bar');
      bar.style.width = `${percentOf(largest)}%`;
    }
  }
}

/** Makes the rows of its children when it is first expanded. */
export class ProfileTreeGridNode extends ProfileGridNode {
  constructor(profileNode: TraceTreeNode, scale: RowScale, owner: RowOwner) {
    super(profileNode, scale, owner);
    // Lets the row be expanded although no child rows exist yet; populate() makes them when
    // needed.
    this.setHasChildren(profileNode.hasChildren());
    // Has to follow setHasChildren(), because an owner may overrule it, as ThirdPartyTreeView
    // does.
    owner.rowCreated(this);
  }

  override populate(): void {
    // Keeps a second call from adding the same children again.
    if (!this.children.length) {
      for (const child of this.profileNode.children().values()) {
        // Inserted by the grid's current sort order, not in the order of the map.
        this.insertChildOrdered(new ProfileTreeGridNode(child, this.scale, this.owner));
      }
    }
  }
}

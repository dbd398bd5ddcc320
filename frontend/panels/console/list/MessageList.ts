import {upperBound} from '#core/platform/ArrayUtilities.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {ConsoleMessage, FrontendMessageType} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ConsoleGroupViewMessage} from '../rows/ConsoleGroupViewMessage.ts';
import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';

/** The number of similar messages that become a group. */
const SIMILAR_GROUP_SIZE = 5;
/** In milliseconds. An app's clock that goes back by more was set back for long. */
const SMALL_STEP = 2000;

export interface MessageListOwner {
  createViewMessage(message: ConsoleMessage): ConsoleViewMessage;
  /** Whether the filters let the row through. */
  isVisible(row: ConsoleViewMessage): boolean;
  /** The row was appended to the visible ones. */
  rowAppended(row: ConsoleViewMessage): void;
}

export interface MessageListOptions {
  groupsSimilar: boolean;
  showsCorsErrors: boolean;
  /** With timestamps, equal messages are not collapsed. */
  showsTimestamps: boolean;
}

/**
 * All rows of the Console in chronological order, and the visible list made from them: filtered, with equal messages
 * collapsed and similar ones grouped.
 */
export class MessageList {
  readonly options: MessageListOptions;
  consoleMessages: ConsoleViewMessage[] = [];
  visibleViewMessages: ConsoleViewMessage[] = [];
  /** The number of rows that are hidden by the filters alone. */
  hiddenByFilterCount = 0;

  readonly #owner: MessageListOwner;
  /** Sort keys of rows that are not ordered by their timestamp. */
  readonly #sortKeys = new Map<ConsoleViewMessage, number>();
  /** The time and the sort key of an app's latest call, and by how much its clock has been set back in all. */
  readonly #clocks = new WeakMap<RuntimeModel, {latest: number; key: number; setBack: number}>();
  #consoleGroupStarts: ConsoleGroupViewMessage[] = [];
  readonly #groupableMessages = new Multimap<string, ConsoleViewMessage>();
  readonly #groupableMessageTitle = new Map<string, ConsoleGroupViewMessage>();
  /** Groups whose title is already in the visible list. */
  readonly #shownGroups = new Set<ConsoleGroupViewMessage>();

  constructor(owner: MessageListOwner, options: MessageListOptions) {
    this.#owner = owner;
    this.options = options;
  }

  rowFor(message: ConsoleMessage): ConsoleViewMessage | undefined {
    return this.consoleMessages.find(row => row.consoleMessage() === message);
  }

  clear(): void {
    this.consoleMessages = [];
    this.visibleViewMessages = [];
    this.hiddenByFilterCount = 0;
    this.#sortKeys.clear();
    this.#consoleGroupStarts = [];
    this.#groupableMessages.clear();
    this.#groupableMessageTitle.clear();
    this.#shownGroups.clear();
  }

  // ---- Filing

  /**
   * Inserts the row by its timestamp. Returns whether it belongs at the end of the visible list; otherwise the list
   * must be rebuilt.
   */
  add(row: ConsoleViewMessage): boolean {
    const message = row.consoleMessage();
    const belongsAtEnd = this.#insert(row);
    if (!isCommandOrResult(message) && (this.#consoleGroupStarts.length || message.isGroupStartMessage())) {
      this.#settleGroup(row);
    }
    if (!message.isGroupable()) {
      return belongsAtEnd;
    }
    const key = row.groupKey();
    const meetsSimilar = this.options.groupsSimilar && this.#groupableMessages.has(key);
    this.#groupableMessages.set(key, row);
    return belongsAtEnd && !meetsSimilar;
  }

  #insert(row: ConsoleViewMessage): boolean {
    const message = row.consoleMessage();
    const rows = this.consoleMessages;
    const lastRow = rows.at(-1);
    const lastKey = lastRow ? this.#sortKeyOf(lastRow) : 0;
    // What the workbench adds goes to the end, whatever the app's clock says, and moves no later entry.
    const key = message.isOwn ? lastKey : this.#continuousTimeOf(message);
    if (key !== message.timestamp) {
      this.#sortKeys.set(row, key);
    }
    if (!lastRow || key >= lastKey) {
      rows.push(row);
      return true;
    }
    rows.splice(this.#indexAfter(rows, key), 0, row);
    return false;
  }

  /**
   * A runtime's calls and errors arrive in their order. After its clock was set back, new entries would otherwise appear
   * among old ones, where nobody looks. Other entries may be late, so their time decides.
   */
  #continuousTimeOf(message: ConsoleMessage): number {
    const {timestamp, source} = message;
    const model = message.runtimeModel();
    if (!model) {
      return timestamp;
    }
    const setBack = this.#setBackOf(model.target());
    if (source !== 'console-api' && source !== 'javascript') {
      return timestamp + setBack;
    }
    const clock = this.#clocks.get(model) ?? {latest: timestamp, key: timestamp + setBack, setBack};
    if (timestamp < clock.latest - SMALL_STEP) {
      clock.setBack += clock.latest - timestamp;
    }
    clock.latest = timestamp;
    clock.key = Math.max(clock.key, timestamp + clock.setBack);
    this.#clocks.set(model, clock);
    return clock.key;
  }

  /** By how much the target's clock has been set back. Frames and workers have the clock of their page. */
  #setBackOf(target: Target | null): number {
    for (let owner = target; owner; owner = owner.parentTarget()) {
      const model = owner.model(RuntimeModel);
      const clock = model && this.#clocks.get(model);
      if (clock) {
        return clock.setBack;
      }
    }
    return 0;
  }

  #sortKeyOf(row: ConsoleViewMessage): number {
    return this.#sortKeys.get(row) ?? row.consoleMessage().timestamp;
  }

  /** The index after the last row whose key is not greater. */
  #indexAfter(rows: readonly ConsoleViewMessage[], key: number): number {
    return upperBound(rows, key, (needle, row) => needle - this.#sortKeyOf(row));
  }

  /** Assigns the row to the group that was open when its message was logged. */
  #settleGroup(row: ConsoleViewMessage): void {
    const key = this.#sortKeyOf(row);
    const message = row.consoleMessage();
    const isEnd = message.type === 'endGroup';
    const startIndex = this.#indexAfter(this.#consoleGroupStarts, key);
    let group: ConsoleGroupViewMessage | null = this.#consoleGroupStarts[startIndex - 1] ?? null;
    const isOver = (end: ConsoleViewMessage | null): boolean => Boolean(end) && (isEnd || key >= this.#sortKeyOf(end!));
    while (group && isOver(group.groupEnd())) {
      group = group.consoleGroup();
    }
    if (group && isEnd) {
      group.setGroupEnd(row);
    } else if (group) {
      row.setConsoleGroup(group);
    }
    if (row instanceof ConsoleGroupViewMessage) {
      this.#consoleGroupStarts.splice(startIndex, 0, row);
    }
  }

  // ---- The shown rows

  /** Rebuilds the visible list from all rows. */
  rebuild(): void {
    this.hiddenByFilterCount = 0;
    for (const row of this.visibleViewMessages) {
      row.resetCloseGroupDecorationCount();
      row.resetIncrementRepeatCount();
    }
    this.visibleViewMessages = [];
    this.#shownGroups.clear();
    if (this.options.groupsSimilar) {
      this.#addGroupableMessagesToEnd();
      return;
    }
    for (const row of this.consoleMessages) {
      row.setInSimilarGroup(false);
      if (row.consoleMessage().isGroupable()) {
        row.clearConsoleGroup();
      }
      this.appendMessageToEnd(row, true);
    }
  }

  appendMessageToEnd(row: ConsoleViewMessage, preventCollapse = !this.options.groupsSimilar): void {
    const message = row.consoleMessage();
    if (message.category === 'cors' && !this.options.showsCorsErrors) {
      return;
    }
    const lastRow = this.visibleViewMessages.at(-1);
    if (message.type === 'endGroup') {
      if (lastRow?.consoleGroup()?.messagesHidden() === false) {
        lastRow.incrementCloseGroupDecorationCount();
      }
      return;
    }
    if (!this.#owner.isVisible(row)) {
      this.hiddenByFilterCount++;
      return;
    }
    if (!preventCollapse && this.#tryToCollapseMessages(row, lastRow)) {
      return;
    }
    const group = row.consoleGroup();
    if (group?.messagesHidden()) {
      return;
    }
    const originatingMessage = message.originatingMessage();
    row.setAdjacentUserCommandResult(Boolean(originatingMessage) && lastRow?.consoleMessage() === originatingMessage);
    this.#showGroupsAround(row);
    this.#show(row);
  }

  #showGroupsAround(row: ConsoleViewMessage): void {
    const group = row.consoleGroup();
    if (group && !this.#shownGroups.has(group)) {
      this.#showGroupsAround(group);
      this.#show(group);
    }
  }

  #show(row: ConsoleViewMessage): void {
    if (row instanceof ConsoleGroupViewMessage) {
      if (this.#shownGroups.has(row)) {
        return;
      }
      this.#shownGroups.add(row);
    }
    this.visibleViewMessages.push(row);
    this.#owner.rowAppended(row);
  }

  /** Increases the repeat count of the last row if both are equal. */
  #tryToCollapseMessages(row: ConsoleViewMessage, lastRow: ConsoleViewMessage | undefined): boolean {
    const message = row.consoleMessage();
    if (
      this.options.showsTimestamps ||
      !lastRow ||
      message.isGroupMessage() ||
      isCommandOrResult(message) ||
      !message.isEqual(lastRow.consoleMessage())
    ) {
      return false;
    }
    lastRow.incrementRepeatCount();
    if (row.isLastInSimilarGroup()) {
      lastRow.setInSimilarGroup(true, true);
    }
    return true;
  }

  #addGroupableMessagesToEnd(): void {
    const handled = new Set<ConsoleViewMessage>();
    for (const row of this.consoleMessages) {
      if (!row.consoleMessage().isGroupable()) {
        this.appendMessageToEnd(row, false);
        continue;
      }
      if (handled.has(row)) {
        continue;
      }
      const key = row.groupKey();
      const similar = [...this.#groupableMessages.get(key)];
      if (similar.length < SIMILAR_GROUP_SIZE) {
        row.setInSimilarGroup(false);
        this.appendMessageToEnd(row, false);
        continue;
      }
      for (const each of similar) {
        handled.add(each);
      }
      if (similar.some(each => this.#owner.isVisible(each))) {
        this.#appendSimilarGroup(key, similar);
      }
    }
  }

  #appendSimilarGroup(key: string, rows: readonly ConsoleViewMessage[]): void {
    const {source, level, messageText} = rows[0].consoleMessage();
    let title = this.#groupableMessageTitle.get(key);
    if (!title) {
      const message = new ConsoleMessage(null, source, level, rows[0].groupTitle(), {type: 'startGroupCollapsed'});
      title = this.#owner.createViewMessage(message) as ConsoleGroupViewMessage;
      this.#groupableMessageTitle.set(key, title);
    }
    title.setRepeatCount(rows.length);
    this.appendMessageToEnd(title, true);
    for (const row of rows) {
      row.setInSimilarGroup(true, row === rows.at(-1));
      row.setConsoleGroup(title);
      this.appendMessageToEnd(row, true);
    }
    const end = new ConsoleMessage(null, source, level, messageText, {type: 'endGroup'});
    this.appendMessageToEnd(this.#owner.createViewMessage(end), true);
  }
}

export function isCommandOrResult({type}: ConsoleMessage): boolean {
  return type === FrontendMessageType.Command || type === FrontendMessageType.Result;
}

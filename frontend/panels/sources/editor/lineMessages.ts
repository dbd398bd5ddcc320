/*
 * Shows a file's messages in the editor as wavy underlines and as icons at the line ends. Messages
 * are grouped into immutable rows, one per line; a state effect brings a new set of rows into a
 * state field, which turns them into decorations. Edits only move the existing decorations. Each
 * icon is registered with its messages, so that the popover can find them from a pointer event.
 */
import {type EditorState, type Extension, type Range, StateEffect, StateField, type Text} from '@codemirror/state';
import {Decoration, type DecorationSet, EditorView, WidgetType} from '@codemirror/view';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {Message, MessageLevel} from '#models/workspace/UISourceCode.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {getIssueKindIconData} from '#ui/components/issue_counter/IssueCounter.ts';
import {RorEzuvuSmallBubble} from '#ui/legacy/controls/RorEzuvuSmallBubble.ts';
import type {PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';

/** A message of the file, at its place in the editor. */
export interface LineMessage {
  readonly origin: Message;
  /**
   * Line and column count from 0, while the editor's lines count from 1.
   */
  readonly lineNumber: number;
  readonly columnNumber: number;
}

/** The messages of one line; never empty. */
type Row = readonly LineMessage[];

/**
 * `satisfies` makes the compiler ask for an entry for every message level.
 */
const levelIconData = {
  Error: {iconName: 'cross-circle-filled', color: 'var(--icon-error)', width: '16px', height: '14px'},
  Warning: {iconName: 'warning-filled', color: 'var(--icon-warning)', width: '18px', height: '14px'},
  Issue: {iconName: 'issue-exclamation-filled', color: 'var(--icon-warning)', width: '17px', height: '14px'},
} satisfies Record<MessageLevel, unknown>;

const isIssue = ({origin}: LineMessage): boolean => origin.level() === 'Issue';

/** Immutable and sorted by line. Unchanged rows stay the same objects. */
export class LineMessageRows {
  readonly rows: readonly Row[];

  private constructor(rows: readonly Row[]) {
    this.rows = rows;
  }

  /**
   * Grouping keeps the given order within a row; only the rows themselves are sorted.
   */
  static create(messages: readonly LineMessage[]): LineMessageRows {
    const rows = [...Map.groupBy(messages, ({lineNumber}) => lineNumber).values()];
    return new LineMessageRows(rows.sort((a, b) => a[0].lineNumber - b[0].lineNumber));
  }

  add(message: LineMessage): LineMessageRows {
    const index = this.rows.findIndex(([first]) => first.lineNumber >= message.lineNumber);
    if (this.rows[index]?.[0].lineNumber === message.lineNumber) {
      return new LineMessageRows(this.rows.with(index, [...this.rows[index], message]));
    }
    return new LineMessageRows(this.rows.toSpliced(index === -1 ? this.rows.length : index, 0, [message]));
  }

  /** Compares the file's message, because an edit may have changed its position in the editor. */
  remove(message: Message): LineMessageRows {
    const isEqual = ({origin}: LineMessage) => origin.isEqual(message);
    const index = this.rows.findIndex(row => row.some(isEqual));
    if (index === -1) {
      // Returning the same object tells the caller that there is nothing to update.
      return this;
    }
    const rest = this.rows[index].filter(other => !isEqual(other));
    // A row that has lost its last message is taken out, because other code reads `row[0]` without
    // a check.
    return new LineMessageRows(rest.length ? this.rows.with(index, rest) : this.rows.toSpliced(index, 1));
  }
}

function createIcon(data: Icon['data'], className: string, onClick?: () => void): Icon {
  const icon = new Icon();
  icon.data = data;
  icon.classList.add(className);
  if (onClick) {
    icon.addEventListener('click', onClick);
  }
  return icon;
}

const messagesOfIcon = new WeakMap<EventTarget, Row>();

class LineMessageIcons extends WidgetType {
  readonly row: Row;

  constructor(row: Row) {
    super();
    this.row = row;
  }

  /**
   * Identity is enough, since unchanged rows stay the same objects. The editor can then keep the
   * icons it has already drawn.
   */
  override eq(other: LineMessageIcons): boolean {
    return other.row === this.row;
  }

  toDOM(): HTMLElement {
    const element = document.createElement('span');
    element.className = 'cm-messageIcon';
    const append = (icon: Icon, messages: Row) => {
      messagesOfIcon.set(icon, messages);
      element.append(icon);
    };
    const problems = this.row.filter(message => !isIssue(message));
    if (problems.length) {
      // One error decides the icon of the whole row: two warnings and an error show the error
      // icon.
      const level = problems.some(({origin}) => origin.level() === 'Error') ? 'Error' : 'Warning';
      append(createIcon(levelIconData[level], 'cm-messageIcon-error'), problems);
    }
    const issues = this.row.filter(isIssue);
    if (issues.length) {
      // A click on the icon runs the handler of the first issue only; the popover lists them all.
      append(createIcon(levelIconData.Issue, 'cm-messageIcon-issue', issues[0].origin.clickHandler()), issues);
    }
    return element;
  }
}

const underline = Decoration.mark({class: 'cm-waveUnderline'});

function decorate({rows}: LineMessageRows, doc: Text): DecorationSet {
  const ranges: Array<Range<Decoration>> = [];
  for (const row of rows) {
    const line = doc.line(Math.max(1, Math.min(doc.lines, row[0].lineNumber + 1)));
    // The underline starts at the leftmost message and runs to the line's end. In a line of 20
    // characters, columns 8 and 4 give 4; a lone column 25 gives 20, and no underline is made,
    // since the editor rejects empty marks.
    const column = row.reduce((least, {columnNumber}) => Math.min(least, Math.max(0, columnNumber)), line.length);
    if (column < line.length) {
      ranges.push(underline.range(line.from + column, line.to));
    }
    ranges.push(Decoration.widget({side: 1, widget: new LineMessageIcons(row)}).range(line.to));
  }
  // `true` has the ranges sorted. Rows beyond the end share the last line, so their ranges may
  // come out of order.
  return Decoration.set(ranges, true);
}

export const setLineMessages = StateEffect.define<LineMessageRows>();

const lineMessagesField = StateField.define<{rows: LineMessageRows; decorations: DecorationSet}>({
  create: () => ({rows: LineMessageRows.create([]), decorations: Decoration.none}),
  // New rows are placed in the document as it is after the transaction, and the last effect wins.
  // Without any, an edit just moves the decorations along.
  update(value, {effects, docChanged, changes, newDoc}) {
    const rows = effects.findLast(effect => effect.is(setLineMessages))?.value as LineMessageRows | undefined;
    if (rows) {
      return {rows, decorations: decorate(rows, newDoc)};
    }
    return docChanged ? {rows: value.rows, decorations: value.decorations.map(changes)} : value;
  },
  provide: field => EditorView.decorations.from(field, ({decorations}) => decorations),
});

const theme = EditorView.baseTheme({
  '.cm-waveUnderline': {textDecoration: 'underline wavy var(--icon-error) 1px', textDecorationSkipInk: 'none'},
  '.cm-messageIcon': {cursor: 'pointer', marginLeft: '4px'},
  '.cm-messageIcon > *': {verticalAlign: 'text-bottom'},
});

/** Underlines what the messages are about, and puts their icons at the ends of their lines. */
export function lineMessages(rows: LineMessageRows): Extension {
  return [lineMessagesField.init(({doc}) => ({rows, decorations: decorate(rows, doc)})), theme];
}

/** None while the editor shows a placeholder. */
export function lineMessageRowsOf(state: EditorState): LineMessageRows | undefined {
  // `false` gives undefined for a state without the field, where the call would otherwise throw.
  return state.field(lineMessagesField, false)?.rows;
}

/** The popover with the messages of the icon under the pointer; equal messages are counted. */
export function getErrorPopoverContent(event: Event): PopoverRequest | null {
  // The path is searched, since the pointer may be over an element inside the icon.
  const icon = event.composedPath().find(target => messagesOfIcon.has(target)) as Element | undefined;
  if (!icon) {
    return null;
  }
  return {
    box: icon.boxInWindow(),
    async show(popover) {
      const groups: Array<{message: Message; count: number}> = [];
      for (const {origin} of messagesOfIcon.get(icon) ?? []) {
        // Messages offer only a comparison and no key, so the groups are searched one by one.
        // Three equal messages and a different one give the counts 3 and 1.
        const group = groups.find(({message}) => message.isEqual(origin));
        if (group) {
          group.count++;
        } else {
          groups.push({message: origin, count: 1});
        }
      }
      const container = popover.contentElement.createChild('div', 'text-editor-messages-description-container');
      container.style.cssText = 'display: grid; gap: 4px; padding: 4px; max-width: 80ch; user-select: text';
      container.append(...groups.map(({message, count}) => renderLineMessage(message, count)));
      return true;
    },
  };
}

function renderLineMessage(message: Message & {getIssueKind?(): IssueKind}, count: number): HTMLElement {
  const element = document.createElement('div');
  element.className = 'text-editor-row-message';
  element.style.cssText = 'display: flex; align-items: center; gap: 4px';
  let mark: HTMLElement;
  // A single message has an icon, which for an issue depends on its kind; repeated ones have a
  // bubble with their number instead.
  if (count === 1) {
    const data = message.getIssueKind
      ? {...getIssueKindIconData(message.getIssueKind()), width: '12px', height: '12px'}
      : levelIconData[message.level()];
    mark = createIcon(data, 'text-editor-row-message-icon', message.clickHandler());
  } else {
    const bubble = new RorEzuvuSmallBubble();
    bubble.className = 'text-editor-row-message-repeat-count';
    bubble.textContent = String(count);
    bubble.type = message.level() === 'Error' ? 'error' : 'warning';
    mark = bubble;
  }
  mark.style.flexShrink = '0';
  element.append(mark);
  const lines = element.createChild('div');
  // Each line gets its own element, because `textContent` alone would not show the breaks. It also
  // keeps markup in a message as plain text.
  for (const line of message.text().split('\n')) {
    lines.createChild('div').textContent = line;
  }
  return element;
}

/*
 * Keeps a script editor's breakpoint markers in step with the breakpoint manager, in the line
 * number gutter and at the possible places within a line. Manager events start a short timer,
 * after which `refresh` redraws from the manager's current list instead of applying single
 * changes. The gutter is drawn at once, and the inline markers follow when the possible places are
 * known, provided that no newer refresh has begun. In the other direction, text changes in the
 * editor are recorded with the manager, whose record of edits helps to decide whether the markers
 * are muted.
 */
import {type Extension, type Line, RangeSet, StateEffect, StateField} from '@codemirror/state';
import {Decoration, EditorView, GutterMarker, lineNumberMarkers, WidgetType} from '@codemirror/view';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type {Breakpoint} from '#models/breakpoints/Breakpoint.ts';
import {BreakpointManager, Events} from '#models/breakpoints/BreakpointManager.ts';
import {TextEdit} from '#models/text_utils/TextEdit.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {LINE_NUMBER_FORMATTER} from '#ui/legacy/components/source_frame/lineNumbers.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {DecorationField} from './DecorationField.ts';
import type {ScriptEditor} from './ScriptEditor.ts';

/** A breakpoint that resolves is announced several times. Waiting this long lets it be drawn once. */
const REFRESH_DELAY = 50;
/** Minified lines have thousands of places to pause at, so only their beginning is scanned. */
const LAST_SCANNED_COLUMN = 2500;

/** `breakpoint` is null on a marker for a place where one could be set. */
export interface InlineMarkerHandler {
  /**
   * `offset` is the marker's position in the editor's document at the time of the event.
   */
  onClick(event: MouseEvent, offset: number, breakpoint: Breakpoint | null): void;
  onContextMenu(event: MouseEvent, offset: number, breakpoint: Breakpoint | null): void;
}

interface PlacedBreakpoint {
  offset: number;
  breakpoint: Breakpoint;
}

const markerLog = () => `${VisualLogging.breakpointMarker().track({click: true})}`;

/**
 * Marks a line while the text differs from the running script. The gutter draws the line number, since edits change it.
 */
class MutedGutterMarker extends GutterMarker {
  override elementClass = 'cm-breakpoint cm-breakpoint-disabled';
}

/**
 * A marker with its own DOM takes the place of the line number in the gutter, so this one has to
 * draw the label itself.
 */
class BreakpointGutterMarker extends GutterMarker {
  readonly #label: string;

  constructor(breakpoint: Breakpoint, label: string) {
    super();
    this.#label = label;
    // The classes are fixed here. A breakpoint that changes later needs a new marker, and `eq`
    // then sees the difference.
    this.elementClass = classesOf('cm-breakpoint', breakpoint) + (breakpoint.bound() ? '' : ' cm-breakpoint-unbound');
  }

  override eq(other: BreakpointGutterMarker): boolean {
    return other.elementClass === this.elementClass && other.#label === this.#label;
  }

  override toDOM(): HTMLElement {
    const element = document.createElement('div');
    element.setAttribute('jslog', markerLog());
    element.textContent = this.#label;
    return element;
  }
}

class InlineBreakpointMarker extends WidgetType {
  readonly #breakpoint: Breakpoint | null;
  readonly #handler: InlineMarkerHandler;
  readonly #class: string;

  constructor(breakpoint: Breakpoint | null, handler: InlineMarkerHandler) {
    super();
    this.#breakpoint = breakpoint;
    this.#handler = handler;
    // Kept as a string because the breakpoint is a live object: once it is disabled, the old and
    // the new marker still share it, and the stored classes alone tell them apart.
    this.#class = classesOf('cm-inlineBreakpoint', breakpoint);
  }

  /**
   * When this is true, the editor keeps the old element, whose listeners belong to the old widget.
   * Breakpoint and handler must therefore match too, or a click would report the wrong ones.
   */
  override eq(other: InlineBreakpointMarker): boolean {
    return other.#class === this.#class && other.#breakpoint === this.#breakpoint && other.#handler === this.#handler;
  }

  toDOM(view: EditorView): HTMLElement {
    const element = document.createElement('span');
    element.className = this.#class;
    element.setAttribute('jslog', markerLog());
    for (const [type, method] of [
      ['click', 'onClick'],
      ['contextmenu', 'onContextMenu'],
    ] as const) {
      // The position is looked up when the event comes, since edits earlier in the text move the
      // marker without a new element being made.
      element.addEventListener(type, event => {
        this.#handler[method](event, view.posAtDOM(element), this.#breakpoint);
        event.consume(true);
      });
    }
    return element;
  }
}

/**
 * Null gets the disabled look: 'cm-inlineBreakpoint cm-inlineBreakpoint-disabled'. An enabled
 * breakpoint with a condition gives 'cm-inlineBreakpoint cm-inlineBreakpoint-conditional'.
 * Logpoints are tested first because their message is held as the condition, which would otherwise
 * make them conditional.
 */
function classesOf(base: string, breakpoint: Breakpoint | null): string {
  const kind = breakpoint?.isLogpoint() ? 'logpoint' : breakpoint?.condition() && 'conditional';
  const modifiers = [breakpoint?.enabled() ? '' : 'disabled', kind].filter(Boolean);
  return [base, ...modifiers.map(modifier => `${base}-${modifier}`)].join(' ');
}

/**
 * Of several breakpoints in a line the gutter shows the most prominent: enabled ones first, then bound ones, then those
 * with a condition.
 */
function prominence(breakpoint: Breakpoint): number {
  // Each weight exceeds the sum of the lower ones, so a lower criterion can't outvote a higher
  // one: enabled, unbound and conditional is 5, while disabled, bound and conditional is 3.
  return (breakpoint.enabled() ? 4 : 0) + (breakpoint.bound() ? 2 : 0) + (breakpoint.condition() ? 1 : 0);
}

/**
 * Draws the breakpoints of a file. While its text differs from the running script, the markers are muted. The manager
 * tells where they are in the edited text.
 */
export class BreakpointMarkers {
  readonly #editor: ScriptEditor;
  readonly #handler: InlineMarkerHandler;
  readonly #manager = BreakpointManager.instance();
  readonly #listeners: EventDescriptor[];
  readonly #inline: DecorationField;
  readonly #setGutter = StateEffect.define<RangeSet<GutterMarker>>();
  readonly #gutter = StateField.define<RangeSet<GutterMarker>>({
    create: () => RangeSet.empty,
    // The last set of markers in a transaction wins and is taken as it is, so its positions must
    // fit the text after the changes. Without one, the markers move along with the edit.
    update: (markers, {effects, changes}) =>
      effects.findLast(effect => effect.is(this.#setGutter))?.value ?? markers.map(changes),
    provide: field => lineNumberMarkers.from(field),
  });
  /**
   * The number of the newest refresh, by which an older one notices after its wait that it is
   * outdated.
   */
  #lastRefresh = 0;
  #refreshTimer?: number;

  constructor(editor: ScriptEditor, handler: InlineMarkerHandler) {
    this.#editor = editor;
    this.#handler = handler;
    this.#inline = new DecorationField(editor);
    // Each event for this file restarts the wait: events at 0, 20 and 40 ms lead to one refresh at
    // 90 ms.
    const refreshIfOurs = (file: UISourceCode) => {
      if (file === editor.file) {
        window.clearTimeout(this.#refreshTimer);
        this.#refreshTimer = window.setTimeout(() => this.refresh(), REFRESH_DELAY);
      }
    };
    this.#listeners = [
      this.#manager.addEventListener(Events.BreakpointAdded, ({data}) => refreshIfOurs(data.uiLocation.uiSourceCode)),
      this.#manager.addEventListener(Events.BreakpointRemoved, ({data}) => refreshIfOurs(data.uiLocation.uiSourceCode)),
      this.#manager.edits.addEventListener('Changed', ({data}) => refreshIfOurs(data)),
    ];
  }

  get extension(): Extension {
    // The manager gets the text before and after each change, which it needs to place breakpoints
    // in edited text.
    const reportEdits = EditorView.updateListener.of(({docChanged, startState, changes, state}) => {
      if (docChanged && this.#editor.textEditor) {
        this.#manager.edits.record(this.#editor.file, new TextEdit(startState.doc, changes, state.doc));
      }
    });
    return [reportEdits, this.#gutter, this.#inline.extension];
  }

  /** While true, breakpoints can't be changed from the editor. */
  get isMuted(): boolean {
    return this.#editor.file.isDirty() || this.#manager.edits.isEdited(this.#editor.file);
  }

  /**
   * Both ends count without touching a neighbour, as the line break lies between them: after a
   * line from 0 to 10 the next starts at 11. The set is there for a breakpoint with several
   * locations in the line, and keeps the order by offset.
   */
  lineBreakpoints({from, to}: Line): Breakpoint[] {
    const inLine = this.#placed().filter(
      ({offset, breakpoint}) => offset >= from && offset <= to && !breakpoint.isRemoved,
    );
    return [...new Set(inLine.map(({breakpoint}) => breakpoint))];
  }

  linePossibleBreakpoints(line: Line): Promise<UILocation[]> {
    const start = this.#editor.positionOfLine(line);
    // A line of 9000 characters is scanned up to column 2500, one of 40 up to its end.
    const end = this.#editor.positionIn(line, Math.min(line.length, LAST_SCANNED_COLUMN));
    const range = new TextRange(start.lineNumber, start.columnNumber ?? 0, end.lineNumber, end.columnNumber);
    return this.#manager.possibleBreakpoints(this.#editor.file, range);
  }

  /**
   * The manager is shared and outlives this editor, so its listeners have to go, and a waiting
   * timer would still call `refresh`.
   */
  dispose(): void {
    removeEventListeners(this.#listeners);
    window.clearTimeout(this.#refreshTimer);
  }

  /** To be called when the editor shows the file. */
  start(): void {
    void this.refresh();
    this.#manager.findEdits(this.#editor.file).catch(error => console.error(error));
  }

  #placed(): PlacedBreakpoint[] {
    return this.#manager
      .breakpointLocationsForUISourceCode(this.#editor.file)
      .map(({breakpoint, uiLocation}) => ({breakpoint, offset: this.#editor.offsetOf(uiLocation)}))
      .sort((a, b) => a.offset - b.offset);
  }

  async refresh(): Promise<void> {
    // Counted before any return, so that a refresh which stops early also outdates older ones that
    // are still waiting.
    const refresh = ++this.#lastRefresh;
    const editor = this.#editor;
    const {state} = editor;
    if (!state) {
      return;
    }
    const {isMuted} = this;
    // `#placed` sorts by offset and grouping keeps that order, so the lines ascend, as
    // `RangeSet.of` requires below.
    const lines = [...Map.groupBy(this.#placed(), ({offset}) => state.doc.lineAt(offset).number)];

    // The gutter does not wait for the runtime, which answers late while it is busy.
    const label = state.facet(LINE_NUMBER_FORMATTER);
    // Sorting works on a mapped copy and is stable, so of equally prominent breakpoints the
    // leftmost is shown.
    const gutter = lines.map(([number, inLine]) => {
      const [shown] = inLine.map(({breakpoint}) => breakpoint).sort((a, b) => prominence(b) - prominence(a));
      const marker = isMuted ? new MutedGutterMarker() : new BreakpointGutterMarker(shown, label(number, state));
      return marker.range(state.doc.line(number).from);
    });
    // With nothing to draw and nothing to erase, no transaction is sent.
    if (gutter.length || state.field(this.#gutter, false)?.size) {
      editor.dispatch(this.#setGutter.of(RangeSet.of(gutter)));
    }
    if (isMuted) {
      this.#inline.clear();
      return;
    }

    const inline = await Promise.all(
      lines.map(([number, inLine]) => this.#inlineMarkers(state.doc.line(number), inLine)),
    );
    // Both may have changed during the wait. A newer refresh has newer data, and an edit makes the
    // offsets computed above stale.
    if (refresh === this.#lastRefresh && !this.isMuted) {
      // The ranges need sorting, since a breakpoint outside the possible places was appended after
      // them.
      this.#inline.set(Decoration.set(inline.flat(), true));
    }
  }

  /** Only lines with an enabled breakpoint and several possible places have inline markers. */
  async #inlineMarkers(line: Line, inLine: PlacedBreakpoint[]) {
    const enabled = inLine.filter(({breakpoint}) => breakpoint.enabled());
    // Returns before the manager is asked for possible places, which can take long.
    if (!enabled.length) {
      return [];
    }
    const places = new Map<number, Breakpoint | null>();
    for (const location of await this.linePossibleBreakpoints(line)) {
      const offset = this.#editor.offsetOf(location);
      if (offset >= line.from && offset <= line.to) {
        places.set(offset, null);
      }
    }
    for (const {offset, breakpoint} of enabled) {
      // Replaces the null of a possible place: with places 10 and 18 and a breakpoint at 10, the
      // marker at 10 carries the breakpoint and the one at 18 null. A breakpoint beyond the
      // scanned columns is added here.
      places.set(offset, breakpoint);
    }
    // A single place gets no inline marker, as the gutter already shows that breakpoint.
    return Array.from(places.size > 1 ? places : [], ([offset, breakpoint]) =>
      Decoration.widget({widget: new InlineBreakpointMarker(breakpoint, this.#handler), side: -1}).range(offset),
    );
  }
}

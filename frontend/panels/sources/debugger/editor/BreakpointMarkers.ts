import {type Extension, type Line, RangeSet, StateEffect, StateField, type Text} from '@codemirror/state';
import {Decoration, EditorView, GutterMarker, lineNumberMarkers, WidgetType} from '@codemirror/view';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type {Breakpoint} from '#models/breakpoints/Breakpoint.ts';
import {type BreakpointLocation, BreakpointManager, Events} from '#models/breakpoints/BreakpointManager.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {LINE_NUMBER_FORMATTER} from '#ui/legacy/components/source_frame/lineNumbers.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {DecorationField} from './DecorationField.ts';
import type {ScriptEditor} from './ScriptEditor.ts';
import type {ScriptFiles} from './ScriptFiles.ts';

/** A breakpoint that resolves is announced several times. Waiting this long lets it be drawn once. */
const REFRESH_DELAY = 50;
/** Minified lines have thousands of places to pause at, so only their beginning is scanned. */
const LAST_SCANNED_COLUMN = 2500;

/** `breakpoint` is null on a marker for a place where one could be set. */
export interface InlineMarkerHandler {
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

class BreakpointGutterMarker extends GutterMarker {
  readonly #label: string;

  constructor(breakpoint: Breakpoint, label: string) {
    super();
    this.#label = label;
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
    this.#class = classesOf('cm-inlineBreakpoint', breakpoint);
  }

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
      element.addEventListener(type, event => {
        this.#handler[method](event, view.posAtDOM(element), this.#breakpoint);
        event.consume(true);
      });
    }
    return element;
  }
}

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
  return (breakpoint.enabled() ? 4 : 0) + (breakpoint.bound() ? 2 : 0) + (breakpoint.condition() ? 1 : 0);
}

function mutedMarkers(placed: PlacedBreakpoint[], doc: Text): RangeSet<GutterMarker> {
  const lineStarts = new Set(placed.map(({offset}) => doc.lineAt(offset).from));
  return RangeSet.of(Array.from(lineStarts, from => new MutedGutterMarker().range(from)));
}

/**
 * Draws the breakpoints of a file. While the text differs from the running script, the markers are muted and only
 * follow the edits. When both agree again, the breakpoints are set anew at the places of their markers.
 */
export class BreakpointMarkers {
  readonly #editor: ScriptEditor;
  readonly #scriptFiles: ScriptFiles;
  readonly #handler: InlineMarkerHandler;
  readonly #manager = BreakpointManager.instance();
  readonly #listeners: EventDescriptor[];
  readonly #inline: DecorationField;
  readonly #setGutter = StateEffect.define<RangeSet<GutterMarker>>();
  readonly #gutter = StateField.define<RangeSet<GutterMarker>>({
    create: () => RangeSet.empty,
    update: (markers, {effects, changes}) =>
      effects.findLast(effect => effect.is(this.#setGutter))?.value ?? markers.map(changes),
    provide: field => lineNumberMarkers.from(field),
  });
  #placed: PlacedBreakpoint[] = [];
  /** Undo restores deleted text, but not the marker positions in it, so these are kept. */
  #beforeEdits: {doc: Text; placed: PlacedBreakpoint[]} | null = null;
  /** Edits that were made before the editor opened are unknown, so breakpoints can't be placed in it at all. */
  readonly #wasDirtyAtStart: boolean;
  #isMuted: boolean;
  #refreshTimer?: number;

  constructor(editor: ScriptEditor, scriptFiles: ScriptFiles, handler: InlineMarkerHandler) {
    this.#editor = editor;
    this.#scriptFiles = scriptFiles;
    this.#handler = handler;
    this.#inline = new DecorationField(editor);
    this.#wasDirtyAtStart = editor.file.isDirty();
    this.#isMuted = this.#wasDirtyAtStart;
    this.#listeners = [
      this.#manager.addEventListener(Events.BreakpointAdded, ({data}) => this.#onBreakpointChanged(data)),
      this.#manager.addEventListener(Events.BreakpointRemoved, ({data}) => this.#onBreakpointChanged(data)),
      scriptFiles.addEventListener('DivergenceChanged', ({data}) => this.#setMuted(data)),
    ];
  }

  get extension(): Extension {
    const followEdits = EditorView.updateListener.of(({docChanged, changes, state}) => {
      if (docChanged && this.#placed.length) {
        this.#placed = this.#beforeEdits?.doc.eq(state.doc)
          ? this.#beforeEdits.placed
          : this.#placed.map(({offset, breakpoint}) => ({offset: changes.mapPos(offset, 1), breakpoint}));
        this.#drawMuted();
      }
    });
    return [followEdits, this.#gutter, this.#inline.extension];
  }

  /** While true, breakpoints can't be changed from the editor. */
  get isMuted(): boolean {
    return this.#isMuted;
  }

  lineBreakpoints({from, to}: Line): Breakpoint[] {
    const inLine = this.#placed.filter(
      ({offset, breakpoint}) => offset >= from && offset <= to && !breakpoint.isRemoved,
    );
    return [...new Set(inLine.map(({breakpoint}) => breakpoint))];
  }

  linePossibleBreakpoints(line: Line): Promise<UILocation[]> {
    const start = this.#editor.positionOfLine(line);
    const end = this.#editor.positionIn(line, Math.min(line.length, LAST_SCANNED_COLUMN));
    const range = new TextRange(start.lineNumber, start.columnNumber ?? 0, end.lineNumber, end.columnNumber);
    return this.#manager.possibleBreakpoints(this.#editor.file, range);
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
    window.clearTimeout(this.#refreshTimer);
  }

  // ---- Drawing

  #onBreakpointChanged({uiLocation}: BreakpointLocation): void {
    if (uiLocation.uiSourceCode === this.#editor.file && !this.#isMuted && !this.#scriptFiles.isChanging()) {
      window.clearTimeout(this.#refreshTimer);
      this.#refreshTimer = window.setTimeout(() => this.refresh(), REFRESH_DELAY);
    }
  }

  async refresh(): Promise<void> {
    const editor = this.#editor;
    const {state} = editor;
    if (!state || this.#isMuted || editor.file.isDirty()) {
      return;
    }
    const placed = this.#manager
      .breakpointLocationsForUISourceCode(editor.file)
      .map(({breakpoint, uiLocation}) => ({breakpoint, offset: editor.offsetOf(uiLocation)}))
      .sort((a, b) => a.offset - b.offset);
    this.#placed = placed;
    this.#beforeEdits = {doc: state.doc, placed};
    const lines = [...Map.groupBy(placed, ({offset}) => state.doc.lineAt(offset).number)];

    // The gutter does not wait for the runtime, which answers late while it is busy.
    const label = state.facet(LINE_NUMBER_FORMATTER);
    const gutter = lines.map(([number, inLine]) => {
      const [shown] = inLine.map(({breakpoint}) => breakpoint).sort((a, b) => prominence(b) - prominence(a));
      return new BreakpointGutterMarker(shown, label(number, state)).range(state.doc.line(number).from);
    });
    if (gutter.length || state.field(this.#gutter, false)?.size) {
      editor.dispatch(this.#setGutter.of(RangeSet.of(gutter)));
    }

    const inline = await Promise.all(
      lines.map(([number, inLine]) => this.#inlineMarkers(state.doc.line(number), inLine)),
    );
    if (this.#placed === placed && !this.#isMuted) {
      this.#inline.set(Decoration.set(inline.flat(), true));
    }
  }

  /** Only lines with an enabled breakpoint and several possible places have inline markers. */
  async #inlineMarkers(line: Line, inLine: PlacedBreakpoint[]) {
    const enabled = inLine.filter(({breakpoint}) => breakpoint.enabled());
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
      places.set(offset, breakpoint);
    }
    return Array.from(places.size > 1 ? places : [], ([offset, breakpoint]) =>
      Decoration.widget({widget: new InlineBreakpointMarker(breakpoint, this.#handler), side: -1}).range(offset),
    );
  }

  // ---- Edits

  #setMuted(isMuted: boolean): void {
    if (this.#wasDirtyAtStart || isMuted === this.#isMuted) {
      return;
    }
    this.#isMuted = isMuted;
    if (isMuted) {
      this.#drawMuted();
    } else {
      void this.#restoreAfterEditing();
    }
  }

  #drawMuted(): void {
    const {state} = this.#editor;
    if (state) {
      this.#inline.clear();
      this.#editor.dispatch(this.#setGutter.of(mutedMarkers(this.#placed, state.doc)));
    }
  }

  async #restoreAfterEditing(): Promise<void> {
    const {state, file} = this.#editor;
    if (!state) {
      return;
    }
    // The edits were discarded, though the editor doesn't show it yet. The breakpoints are still in the right places.
    if (state.sliceDoc() !== file.workingCopy()) {
      await this.refresh();
      return;
    }
    // Compute all new places now, because the editor may be closed by the time the old breakpoints are removed.
    const offsets = new Map(this.#placed.toReversed().map(({breakpoint, offset}) => [breakpoint, offset]));
    const moves = [...offsets]
      .filter(([breakpoint]) => !breakpoint.isRemoved)
      .map(([breakpoint, offset]) => {
        const line = state.doc.lineAt(offset);
        return {breakpoint, ...this.#editor.positionIn(line, offset - line.from)};
      });
    this.#placed = [];
    await this.#manager.moveBreakpoints(file, moves);
    await this.refresh();
  }
}

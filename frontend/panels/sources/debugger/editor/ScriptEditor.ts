import type {EditorState, Line, StateEffect} from '@codemirror/state';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {updateEditor} from '#ui/legacy/components/source_frame/updateEditor.ts';
import type {Transformer} from '../../plugins/Plugin.ts';

export interface FilePosition {
  lineNumber: number;
  columnNumber?: number;
}

/** A script's file with its editor. Converts between their positions, for all parts of the plugin. */
export class ScriptEditor {
  readonly file: UISourceCode;
  readonly #transformer: Transformer;
  /** Null before the plugin's extensions are part of the editor, and after its disposal. */
  textEditor: TextEditor | null = null;

  constructor(file: UISourceCode, transformer: Transformer) {
    this.file = file;
    this.#transformer = transformer;
  }

  get state(): EditorState | null {
    return this.textEditor?.state ?? null;
  }

  dispatch(...effects: Array<StateEffect<unknown>>): void {
    if (this.textEditor) {
      updateEditor(this.textEditor, {effects});
    }
  }

  /** Several targets may each have a file for the same script. */
  shows({uiSourceCode}: UILocation): boolean {
    return uiSourceCode.canonicalScriptId() === this.file.canonicalScriptId();
  }

  offsetOf({lineNumber, columnNumber}: FilePosition): number {
    return this.textEditor?.toOffset(this.#transformer.uiLocationToEditorLocation(lineNumber, columnNumber)) ?? 0;
  }

  /** The offset of running code, wherever edits have moved it. */
  offsetOfRunning(position: FilePosition): number {
    return this.offsetOf(BreakpointManager.instance().edits.place(this.file, position));
  }

  positionIn(line: Line, column: number): Required<FilePosition> {
    const {lineNumber, columnNumber = 0} = this.#transformer.editorLocationToUILocation(line.number - 1, column);
    return {lineNumber, columnNumber};
  }

  /**
   * The position of a whole line. It has a column only if the line is a piece of a longer one, as in pretty-printed
   * text.
   */
  positionOfLine(line: Line): FilePosition {
    const column = Math.max(0, line.text.search(/\S/));
    const position = this.positionIn(line, column);
    const isWholeLine = position.lineNumber === line.number - 1 && position.columnNumber === column;
    return isWholeLine ? {lineNumber: position.lineNumber} : position;
  }
}

import type {Extension, Line} from '@codemirror/state';
import {Decoration, EditorView, WidgetType} from '@codemirror/view';
import type {Breakpoint} from '#models/breakpoints/Breakpoint.ts';
import {BreakpointEditDialog, type BreakpointEditResult} from './BreakpointEditDialog.ts';
import {DecorationField} from './DecorationField.ts';
import type {FilePosition, ScriptEditor} from './ScriptEditor.ts';

/** A dialog that has lost the focus is saved after this time, unless the click asked for the same dialog again. */
const BLUR_DELAY = 200;

/** What the dialog edits: an existing breakpoint, or a new one at `position` or, without that, in the line. */
export interface EditRequest {
  line: Line;
  breakpoint?: Breakpoint;
  position?: FilePosition;
  isLogpoint?: boolean;
}

class DialogHolder extends WidgetType {
  readonly element = document.createElement('div');

  constructor() {
    super();
    // The editor measures the holder, so the dialog's margins have to lie within it.
    this.element.style.display = 'flow-root';
  }

  override toDOM(): HTMLElement {
    return this.element;
  }
}

/** Opens the dialog for conditions and log messages below a line of the editor, one at a time. */
export class BreakpointDialogs {
  readonly #editor: ScriptEditor;
  readonly #place: DecorationField;
  #open: {dialog: BreakpointEditDialog; request: EditRequest} | null = null;
  #blurTimer?: number;

  constructor(editor: ScriptEditor) {
    this.#editor = editor;
    this.#place = new DecorationField(editor);
  }

  get extension(): Extension {
    return this.#place.extension;
  }

  /** Another open dialog is saved. */
  open(request: EditRequest, onFinish: (result: BreakpointEditResult) => void): void {
    window.clearTimeout(this.#blurTimer);
    if (this.#open && isSameRequest(this.#open.request, request)) {
      this.#open.dialog.focusEditor();
      return;
    }
    this.#open?.dialog.saveAndFinish();

    const {line, breakpoint} = request;
    const isLogpoint = Boolean(breakpoint?.isLogpoint() || request.isLogpoint);
    const dialog = new BreakpointEditDialog(line.number - 1, breakpoint?.condition() ?? '', isLogpoint, result => {
      this.#close(dialog);
      onFinish(result);
    });
    dialog.element.addEventListener('focusin', () => window.clearTimeout(this.#blurTimer));
    dialog.element.addEventListener('focusout', () => {
      this.#blurTimer = window.setTimeout(() => dialog.saveAndFinish(), BLUR_DELAY);
    });
    this.#open = {dialog, request};

    const holder = new DialogHolder();
    this.#place.set(Decoration.set(Decoration.widget({widget: holder, block: true, side: 1}).range(line.to)));
    // The editor draws only what is in view, so the holder is there once its line is.
    this.#editor.dispatch(EditorView.scrollIntoView(line.to, {yMargin: 120}));
    dialog.markAsExternallyManaged();
    dialog.show(holder.element, null, true);
    dialog.focusEditor();
  }

  #close(dialog: BreakpointEditDialog): void {
    window.clearTimeout(this.#blurTimer);
    const hadFocus = dialog.hasFocus();
    this.#open = null;
    dialog.detach();
    this.#place.clear();
    if (hadFocus) {
      this.#editor.textEditor?.focus();
    }
  }

  cancel(): void {
    this.#open?.dialog.finishEditing(false, '');
  }

  dispose(): void {
    window.clearTimeout(this.#blurTimer);
    this.#open?.dialog.detach();
    this.#open = null;
  }
}

function isSameRequest(a: EditRequest, b: EditRequest): boolean {
  return (
    a.line.from === b.line.from &&
    a.line.text === b.line.text &&
    a.breakpoint === b.breakpoint &&
    a.position?.columnNumber === b.position?.columnNumber &&
    Boolean(a.isLogpoint) === Boolean(b.isLogpoint)
  );
}

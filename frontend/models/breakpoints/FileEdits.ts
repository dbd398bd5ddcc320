import type {Text} from '@codemirror/state';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {TextEdit, TextPosition} from '#models/text_utils/TextEdit.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

interface FileEdit {
  /** From the text in which the breakpoints are set to the saved text, if that doesn't run yet. */
  saved?: TextEdit;
  /** From the saved text to the current one. */
  unsaved?: TextEdit;
}

/**
 * How the texts of files differ from those in which their breakpoints are set. An editor reports what is typed. Other
 * changes are found by comparing the texts.
 */
export class FileEdits extends ObjectWrapper<{Changed: UISourceCode}> {
  readonly #edits = new WeakMap<UISourceCode, FileEdit>();
  /** The text to which a file's breakpoints have moved. Scripts with an older text may still be there. */
  readonly #taken = new WeakMap<UISourceCode, Text>();

  constructor(workspace: WorkspaceImpl) {
    super();
    workspace.addEventListener('WorkingCopyChanged', ({data: {uiSourceCode: file}}) => {
      const edit = this.#edits.get(file);
      if (edit?.unsaved && !file.isDirty()) {
        this.#set(file, {saved: edit.saved});
      }
    });
    workspace.addEventListener('WorkingCopyCommitted', ({data}) => {
      if (!data.encoded) {
        this.#onSaved(data.uiSourceCode, data.content);
      }
    });
  }

  isEdited(file: UISourceCode): boolean {
    return this.#edits.has(file);
  }

  /** The text in which the file's breakpoints are set. Expects that its content is loaded. */
  textOfBreakpoints(file: UISourceCode): string {
    return this.#edits.get(file)?.saved?.before.toString() ?? file.content();
  }

  /** Where the code at the position of a breakpoint is in the current text. */
  place<T extends TextPosition>(file: UISourceCode, position: T): T {
    const inSavedText = this.placeInSavedText(file, position);
    return this.#edits.get(file)?.unsaved?.place(inSavedText) ?? inSavedText;
  }

  placeInSavedText<T extends TextPosition>(file: UISourceCode, position: T): T {
    return this.#edits.get(file)?.saved?.place(position) ?? position;
  }

  /** Undefined for a file without edits. */
  lineText(file: UISourceCode, lineNumber: number): string | undefined {
    const {saved, unsaved} = this.#edits.get(file) ?? {};
    const text = (unsaved ?? saved)?.after;
    return text && lineNumber < text.lines ? text.line(lineNumber + 1).text : undefined;
  }

  /** To be called after the file's working copy has changed. */
  record(file: UISourceCode, next: TextEdit): void {
    if (file.isDirty()) {
      const {saved, unsaved} = this.#edits.get(file) ?? {};
      this.#set(file, {saved, unsaved: unsaved?.followedBy(next) ?? next});
    }
  }

  /** Finds edits that nobody has recorded, such as those from before the page was loaded. */
  async compare(file: UISourceCode, runningText: string): Promise<void> {
    // Texts are compared only if they differ, which is rare.
    const {TextEdit, toText} = await import('#models/text_utils/TextEdit.ts');
    const [running, saved] = [this.#taken.get(file) ?? toText(runningText), toText(file.content())];
    if (!this.isEdited(file) && (file.isDirty() || !running.eq(saved))) {
      this.#set(file, {
        saved: running.eq(saved) ? undefined : TextEdit.between(running, saved),
        unsaved: file.isDirty() ? TextEdit.between(saved, toText(file.workingCopy())) : undefined,
      });
    }
  }

  /** The edit that leads to the saved text. From now on, the breakpoints are expected to be set in that text. */
  takeSaved(file: UISourceCode): TextEdit | undefined {
    const {saved, unsaved} = this.#edits.get(file) ?? {};
    if (saved) {
      this.#taken.set(file, saved.after);
      this.#set(file, {unsaved});
    }
    return saved;
  }

  #onSaved(file: UISourceCode, content: string): void {
    const {saved, unsaved} = this.#edits.get(file) ?? {};
    const edit = (saved && unsaved ? saved.followedBy(unsaved) : (unsaved ?? saved))?.endingWith(content);
    if (edit) {
      this.#set(file, {saved: edit.isEmpty ? undefined : edit});
    }
  }

  #set(file: UISourceCode, edit: FileEdit): void {
    if (edit.saved || edit.unsaved) {
      this.#edits.set(file, edit);
    } else {
      this.#edits.delete(file);
    }
    this.dispatchEventToListeners('Changed', file);
  }
}

import * as i18n from '#core/i18n/i18n.ts';
import {format} from '#models/formatter/ScriptFormatter.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import type {SourcesView} from './SourcesView.ts';

const UIStrings = {
  format: 'Format',
  /** @example {app.js} PH1 */
  formatS: 'Format {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/editor/InplaceFormatterEditorAction', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Files that can't be written are pretty-printed for display instead, by their frame. */
function isFormattable(file: UISourceCode): boolean {
  return file.project().canSetFileContent() || PersistenceImpl.instance().binding(file) !== null;
}

/** The button that pretty-prints the working copy of the current file. Saving is left to the user. */
export class InplaceFormatterEditorAction {
  readonly button = new ToolbarButton(i18nString(UIStrings.format), 'brackets', undefined, 'format');
  readonly #view: SourcesView;

  constructor(view: SourcesView) {
    this.#view = view;
    this.button.addEventListener('Click', () => void this.format());
  }

  /** Adapts the button to the current file. */
  updateButton(): void {
    const file = this.#view.currentSourceFrame()?.uiSourceCode();
    this.button.setVisible(Boolean(file && isFormattable(file)));
    this.button.setTitle(
      file ? i18nString(UIStrings.formatS, {PH1: file.displayName(true)}) : i18nString(UIStrings.format),
    );
  }

  async format(): Promise<void> {
    const frame = this.#view.currentSourceFrame();
    const file = frame?.uiSourceCode();
    if (!frame || !file || !isFormattable(file)) {
      return;
    }
    await file.requestContentData();
    const text = file.workingCopy();
    const {formattedContent, formattedMapping} = await format(file.contentType(), frame.contentType, text);
    // Don't overwrite what the user has typed meanwhile.
    if (file.workingCopy() !== text || formattedContent === text) {
      return;
    }
    const cursor = frame.textEditor.toLineColumn(frame.textEditor.state.selection.main.head);
    const [lineNumber, columnNumber] = formattedMapping.originalToFormatted(cursor.lineNumber, cursor.columnNumber);
    frame.replaceText(formattedContent);
    this.#view.showSourceLocation(file, {lineNumber, columnNumber});
  }
}

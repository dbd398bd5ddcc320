/*
 * Puts a warning bar above the text if a script or style sheet contains AI changes when its editor
 * is set up. From then on the plugin listens for commits of the file, and takes the bar down and
 * stops listening once a commit leaves no such changes.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {addInfobar, removeInfobar} from '#ui/legacy/components/source_frame/infobars.ts';
import {updateEditor} from '#ui/legacy/components/source_frame/updateEditor.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';
import {Plugin} from './Plugin.ts';

const UIStrings = {
  aiContentWarning: 'This file contains AI-generated content',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/AiWarningInfobarPlugin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Warns above the text while the file holds changes that the assistant made. */
export class AiWarningInfobarPlugin extends Plugin {
  #infobar: Infobar | null = null;

  static override accepts(uiSourceCode: UISourceCode): boolean {
    return uiSourceCode.contentType().hasScripts() || uiSourceCode.contentType().hasStyleSheets();
  }

  override editorInitialized(editor: TextEditor): void {
    if (!this.uiSourceCode.containsAiChanges()) {
      return;
    }
    const text = i18nString(UIStrings.aiContentWarning);
    const infobar = new Infobar('warning', text, undefined, undefined, 'contains-ai-content-warning');
    // The bar is shown through the editor's state, so closing it must also send the effect that
    // removes it there.
    infobar.setCloseCallback(() => updateEditor(editor, {effects: removeInfobar.of(infobar)}));
    updateEditor(editor, {effects: addInfobar.of(infobar)});
    this.#infobar = infobar;
    this.uiSourceCode.addEventListener('WorkingCopyCommitted', this.#onCommitted, this);
  }

  #onCommitted(): void {
    if (!this.uiSourceCode.containsAiChanges()) {
      this.dispose();
    }
  }

  /**
   * Also called from #onCommitted, so it may run more than once. Clearing the field makes a
   * repeated call harmless, as it does if no bar was ever created.
   */
  override dispose(): void {
    this.#infobar?.dispose();
    this.#infobar = null;
    this.uiSourceCode.removeEventListener('WorkingCopyCommitted', this.#onCommitted, this);
  }
}

/*
 * Connects a snippet's editor to the action that runs it, by a toolbar button and by the keyboard.
 * Both ways use the registered action debugger.run-snippet. The key handler has a higher
 * precedence than CodeMirror's ordinary handlers and reports whether the event has been dealt
 * with.
 */
import {type Extension, Prec} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import * as Platform from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {isSnippetsUISourceCode} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {completion} from '#ui/components/text_editor/javascript.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {Plugin} from './Plugin.ts';

const UIStrings = {
  enter: '⌘+Enter',
  ctrlenter: 'Ctrl+Enter',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/SnippetsPlugin', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Gives a snippet its run button and the Console's completion. */
export class SnippetsPlugin extends Plugin {
  #runButton?: ToolbarButton;

  static override accepts(uiSourceCode: UISourceCode): boolean {
    return isSnippetsUISourceCode(uiSourceCode);
  }

  override rightToolbarItems(): ToolbarItem[] {
    // The button is kept, so repeated calls return the same one.
    if (!this.#runButton) {
      this.#runButton = Toolbar.createActionButton('debugger.run-snippet');
      // This is only a label: the keys that really run the snippet come from the shortcut
      // registry.
      this.#runButton.setText(i18nString(Platform.isMac() ? UIStrings.enter : UIStrings.ctrlenter));
      this.#runButton.setReducedFocusRing();
    }
    return [this.#runButton];
  }

  override editorExtension(): Extension {
    // Otherwise the editor would handle the keys that run a snippet itself.
    const onShortcut = ShortcutRegistry.instance().getShortcutListener({
      'debugger.run-snippet': () => ActionRegistry.instance().getAction('debugger.run-snippet').execute(),
    });
    const keydown = (event: KeyboardEvent) => {
      onShortcut(event);
      // True makes CodeMirror skip its remaining handlers for this key. An event whose default was
      // not prevented goes on to them, so ordinary typing still works.
      return event.defaultPrevented;
    };
    return [completion(), Prec.high(EditorView.domEventHandlers({keydown}))];
  }
}

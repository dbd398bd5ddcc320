import type {Extension} from '@codemirror/state';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';

/** Converts between places in a file and in its editor, which differ for pretty-printed text and for WebAssembly. */
export interface Transformer {
  editorLocationToUILocation(lineNumber: number, columnNumber?: number): {lineNumber: number; columnNumber?: number};
  uiLocationToEditorLocation(lineNumber: number, columnNumber?: number): {lineNumber: number; columnNumber: number};
}

/** What a plugin may ask of the frame that hosts it. */
export interface PluginHost extends Transformer {
  /** To be called when the user types. For a moment the cursor then doesn't follow the execution line. */
  updateLastModificationTime(): void;
}

export interface PluginClass {
  accepts(uiSourceCode: UISourceCode): boolean;
  new (uiSourceCode: UISourceCode, host: PluginHost): Plugin;
}

/**
 * A feature of the editor that only some files have. An instance lives for one content of one frame: it contributes its
 * extension, gets `editorInitialized` once, and is not called again after `dispose`. Line numbers are the editor's,
 * counted from 0.
 */
export class Plugin {
  /** The served file, if the frame's file is bound to one. */
  protected readonly uiSourceCode: UISourceCode;

  constructor(uiSourceCode: UISourceCode, _host?: PluginHost) {
    this.uiSourceCode = uiSourceCode;
  }

  static accepts(_uiSourceCode: UISourceCode): boolean {
    return false;
  }

  willHide(): void {}

  rightToolbarItems(): ToolbarItem[] {
    return [];
  }

  leftToolbarItems(): ToolbarItem[] {
    return [];
  }

  populateLineGutterContextMenu(_contextMenu: ContextMenu, _lineNumber: number): void {}

  populateTextAreaContextMenu(_contextMenu: ContextMenu, _lineNumber: number, _columnNumber: number): void {}

  decorationChanged(_type: string, _editor: TextEditor): void {}

  editorExtension(): Extension {
    return [];
  }

  /** The plugin's extension is part of the editor now. */
  editorInitialized(_editor: TextEditor): void {}

  dispose(): void {}
}

/*
 * Provides a toolbar button that asks the server of the hosting page to open a file at a line.
 * Globals of that page decide whether the button is offered and which image it has; a click posts
 * the current place as JSON.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Adorner} from '#ui/components/adorners/Adorner.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';

const UIStrings = {
  openInEditor: 'Open in editor',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/editor/externalEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Set by a page that hosts the frontend and whose server can open files. */
const hostPage = globalThis as {
  enableReactNativeOpenInExternalEditor?: unknown;
  reactNativeOpenInEditorButtonImage?: unknown;
};

export function canOpenInExternalEditor(uiSourceCode: UISourceCode): boolean {
  return Boolean(hostPage.enableReactNativeOpenInExternalEditor) && uiSourceCode.url().startsWith('http');
}

/** `place` is called at each click. Its line number starts at 1. */
export function createExternalEditorButton(place: () => {url: string; lineNumber: number}): ToolbarButton {
  const title = i18nString(UIStrings.openInEditor);
  const button = new ToolbarButton(title, undefined, title);
  const image = hostPage.reactNativeOpenInEditorButtonImage;
  // The global may hold anything, so only a non-empty string is used as the CSS image; otherwise
  // the button gets a built-in glyph.
  if (typeof image === 'string' && image) {
    const adorner = new Adorner();
    adorner.classList.add('open-in-external-editor-adorner');
    adorner.style.backgroundImage = image;
    button.element.classList.add('toolbar-has-glyph', 'open-in-external-editor-button');
    button.setAdorner(adorner);
  } else {
    button.setGlyph('open-externally');
  }
  button.addEventListener('Click', () => {
    // The path is relative to the page's origin, so the request goes to the server that delivered
    // the frontend.
    fetch('/open-stack-frame', {
      method: 'POST',
      headers: {'Content-Type': 'application/json'},
      body: JSON.stringify(place()),
    }).catch(error => console.error(error));
  });
  return button;
}

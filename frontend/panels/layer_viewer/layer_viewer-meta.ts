/*
 * Registers nine keyboard actions in the LAYERS category; TransformController maps the same ids to
 * what the keys do.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';

const UIStrings = {
  resetView: 'Reset view',
  panMode: 'Switch to pan mode',
  rotateMode: 'Switch to rotate mode',
  zoomIn: 'Zoom in',
  zoomOut: 'Zoom out',
  up: 'Pan or rotate up',
  down: 'Pan or rotate down',
  left: 'Pan or rotate left',
  right: 'Pan or rotate right',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/layer_viewer-meta', UIStrings);
/**
 * Lazy strings put off the translation until a title is needed, so registering does not depend on
 * the locale being loaded.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The actions have no delegate: their keys work only inside a view that listens for them. */
export function register(): void {
  // Everything after the title is a key: the row for 'up' becomes the action layers.up with two
  // bindings, Up and w.
  for (const [name, title, ...shortcuts] of [
    ['reset-view', UIStrings.resetView, '0'],
    ['pan-mode', UIStrings.panMode, 'x'],
    ['rotate-mode', UIStrings.rotateMode, 'v'],
    ['zoom-in', UIStrings.zoomIn, 'Shift+Plus', 'NumpadPlus'],
    ['zoom-out', UIStrings.zoomOut, 'Shift+Minus', 'NumpadMinus'],
    ['up', UIStrings.up, 'Up', 'w'],
    ['down', UIStrings.down, 'Down', 's'],
    ['left', UIStrings.left, 'Left', 'a'],
    ['right', UIStrings.right, 'Right', 'd'],
  ]) {
    registerActionExtension({
      actionId: `layers.${name}`,
      category: 'LAYERS',
      title: i18nLazyString(title),
      bindings: shortcuts.map(shortcut => ({shortcut})),
    });
  }
}

/*
 * Lists the recorder's keyboard shortcuts with translated titles for display. Most key
 * combinations are looked up by action id in the shortcut registry when the list is requested, so
 * each call reflects what is registered then.
 */
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Shortcut} from '#ui/components/dialogs/ShortcutDialog.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';

const UIStrings = {
  startStopRecording: 'Start/Stop recording',
  replayRecording: 'Replay recording',
  copyShortcut: 'Copy recording or selected step',
  toggleCode: 'Toggle code view',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/shortcuts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** For the list that the panel's toolbar shows. */
export function listShortcuts(): Shortcut[] {
  // The copy shortcut doesn't come from the registry; its keys are fixed here apart from the
  // modifier.
  return [
    {title: i18nString(UIStrings.startStopRecording), bindings: bindingsOf('vavezo-recorder.start-recording')},
    {title: i18nString(UIStrings.replayRecording), bindings: bindingsOf('vavezo-recorder.replay-recording')},
    {title: i18nString(UIStrings.copyShortcut), bindings: [[isMac() ? '⌘' : 'Ctrl', 'C']]},
    {title: i18nString(UIStrings.toggleCode), bindings: bindingsOf('vavezo-recorder.toggle-code-view')},
  ];
}

/**
 * Gives one list of keys per shortcut, so a title 'Ctrl + E' becomes ['Ctrl', 'E']. An action
 * without shortcuts gives an empty list.
 */
function bindingsOf(actionId: string): string[][] {
  const shortcuts = ShortcutRegistry.instance().shortcutsForAction(actionId);
  return shortcuts.map(shortcut => shortcut.title().split(/[\s+]+/));
}

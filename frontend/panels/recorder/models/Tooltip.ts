import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';

/** The text with the action's shortcuts behind it. */
export function getTooltipForActions(text: string, actionId: string): string {
  const shortcuts = ShortcutRegistry.instance().shortcutsForAction(actionId);
  return [text, ...shortcuts.map(shortcut => shortcut.title())].join(' - ');
}

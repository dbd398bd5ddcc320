/**
 * Describes keyboard shortcuts by platform and optional keybinding sets: command('S') gives Ctrl+S
 * for windows,linux and Meta+S for mac, in that order.
 */
export const DEFAULT_SET = ['rorEzuvuDefault'];
export const EDITOR_SET = ['vsCode'];
export const BOTH_SETS = [...DEFAULT_SET, ...EDITOR_SET];

export const pc = (shortcut: string, keybindSets?: string[]) => ({shortcut, platform: 'windows,linux', keybindSets});
export const mac = (shortcut: string, keybindSets?: string[]) => ({shortcut, platform: 'mac', keybindSets});
/** With Ctrl, and on macOS with Meta. */
export const command = (keys: string, sets?: string[]) => [pc(`Ctrl+${keys}`, sets), mac(`Meta+${keys}`, sets)];

/*
 * Tests how binding texts and key events become numeric keys and display names on each platform.
 * Each test loads the module afresh under a stubbed user agent, because some of its constants are
 * settled on loading. Assertions are mocked so that reports can be inspected instead of printed.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';

const PLATFORMS = {
  linux: 'Mozilla/5.0 (X11; Linux x86_64)',
  windows: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)',
  mac: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)',
} as const;

/** The platform counts when the module loads. */
async function load(platform: keyof typeof PLATFORMS) {
  vi.stubGlobal('navigator', {userAgent: PLATFORMS[platform]});
  // Without the reset the import would return the module cached for an earlier platform; the stub
  // must also be in place before the import.
  vi.resetModules();
  return import('./KeyboardShortcut.ts');
}

// The mock records every call, including those whose condition holds, so the tests filter by a
// false first argument.
beforeEach(() => vi.spyOn(console, 'assert').mockImplementation(() => {}));
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

describe('a binding text', () => {
  // The numbers combine key code and modifiers: 848 is 80 for P plus 3 × 256 for Ctrl and Shift,
  // and 2372 is 68 for D plus 9 × 256 for Meta and Shift.
  it.each<[keyof typeof PLATFORMS, string, number, string]>([
    ['linux', 'Ctrl+Shift+P', 848, 'Ctrl\u200A+\u200AShift\u200A+\u200AP'],
    ['windows', 'Ctrl+b', 66 | (2 << 8), 'Ctrl\u200A+\u200AB'],
    ['mac', 'Meta+Shift+D', 2372, '⌘\u2004⇧\u2004D'],
    ['mac', 'CtrlOrMeta+PageUp', 33 | (8 << 8), '⌘\u2004⇞'],
    ['linux', 'CtrlOrMeta+PageUp', 33 | (2 << 8), 'Ctrl\u200A+\u200APageUp'],
    ['linux', 'Ctrl++', 187 | (2 << 8), 'Ctrl\u200A+\u200A+'],
    ['linux', 'Ctrl+Plus', 187 | (2 << 8), 'Ctrl\u200A+\u200A+'],
    ['linux', 'Ctrl+`', 192 | (2 << 8), 'Ctrl\u200A+\u200A`'],
    ['linux', 'Alt+\\', 220 | (4 << 8), 'Alt\u200A+\u200A\\'],
    ['linux', 'F5', 116, 'F5'],
    ['linux', '1', 49, '1'],
    ['linux', 'Esc', 27, 'Esc'],
  ])('on %s: %s', async (platform, text, key, name) => {
    const {KeyboardShortcut} = await load(platform);
    expect(KeyboardShortcut.makeDescriptorFromBindingShortcut(text)).toEqual({key, name});
    // A valid text must not trip any of the assertions on the way.
    expect(vi.mocked(console.assert).mock.calls.filter(([holds]) => !holds)).toEqual([]);
  });

  it('with two keys or none is reported', async () => {
    const {KeyboardShortcut} = await load('linux');
    // A failed assertion only reports, so both calls still return a descriptor.
    KeyboardShortcut.makeDescriptorFromBindingShortcut('A+B');
    KeyboardShortcut.makeDescriptorFromBindingShortcut('');
    expect(vi.mocked(console.assert).mock.calls.filter(([holds]) => !holds)).toEqual([
      [false, 'Only one key other than modifier is allowed in shortcut <A+B>'],
      [false, 'Modifiers-only shortcuts are not allowed (encountered <>)'],
    ]);
  });
});

it('makes the same key of an event as of a text', async () => {
  const {KeyboardShortcut, Modifiers} = await load('linux');
  const event = {shiftKey: true, ctrlKey: true, altKey: false, metaKey: false, keyCode: 80};
  const modifiers = Modifiers.Ctrl.value | Modifiers.Shift.value;
  expect(KeyboardShortcut.makeKeyFromEvent(event)).toBe(KeyboardShortcut.makeKey('p', modifiers));
  // An event without a key code of its own falls back to __keyCode and gives the same 848.
  expect(KeyboardShortcut.makeKeyFromEvent({...event, keyCode: 0, __keyCode: 80})).toBe(848);
});

it('compares shortcuts by keys, type and action, not by their names', async () => {
  const {KeyboardShortcut, Type} = await load('linux');
  const shortcut = new KeyboardShortcut([{key: 80, name: 'P'}], 'print', Type.USER_SHORTCUT);
  const other = new KeyboardShortcut([{key: 80, name: 'p'}], 'print', Type.USER_SHORTCUT);
  expect(shortcut.equals(other)).toBe(true);
  // changeType returns a new shortcut, so `other` keeps its type for the next check.
  expect(shortcut.equals(other.changeType(Type.DISABLED_DEFAULT))).toBe(false);
  // A chord that merely starts with the same key is no match.
  expect(shortcut.descriptorsMatch([...other.descriptors, {key: 81, name: 'Q'}])).toBe(false);
});

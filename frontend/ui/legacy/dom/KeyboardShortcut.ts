/*
 * Turns key presses and binding texts into one number per key combination, so that the two can be
 * compared directly, and builds the names shown for them. A text is split into modifiers and a
 * key, the key is looked up in the tables, and both are packed into the number; an event goes
 * through the same packing. A shortcut holds one such descriptor for each step of a chord, along
 * with its action and its type. The combined modifiers are settled for the platform when the
 * module loads, while display names ask for the platform on each call.
 */
import * as Platform from '#core/host/Platform.ts';

export interface Modifier {
  readonly value: number;
  readonly name: string;
}

export interface Key {
  readonly code: number;
  readonly name: string | {readonly mac: string; readonly other: string};
}

export interface KeyDescriptor {
  /** The key code in the low 8 bits, the modifiers above them. */
  readonly key: number;
  readonly name: string;
}

/**
 * The values are separate bits, so a set of modifiers is their bitwise or: Ctrl and Shift make 3.
 */
const None: Modifier = {value: 0, name: 'None'};
const Shift: Modifier = {value: 1, name: 'Shift'};
const Ctrl: Modifier = {value: 2, name: 'Ctrl'};
const Alt: Modifier = {value: 4, name: 'Alt'};
const Meta: Modifier = {value: 8, name: 'Meta'};

/**
 * The last two stand for the very objects above them, so they add no bits of their own and have no
 * name of their own.
 */
export const Modifiers = Object.freeze({
  None,
  Shift,
  Ctrl,
  Alt,
  Meta,
  CtrlOrMeta: Platform.isMac() ? Meta : Ctrl,
  ShiftOrOption: Platform.isMac() ? Alt : Shift,
});

/**
 * Keys that go by several names are shared constants, so that their entries can't drift apart.
 */
const left: Key = {code: 37, name: '←'};
const up: Key = {code: 38, name: '↑'};
const right: Key = {code: 39, name: '→'};
const down: Key = {code: 40, name: '↓'};
const ctrl: Key = {code: 17, name: 'Ctrl'};
const esc: Key = {code: 27, name: 'Esc'};
const space: Key = {code: 32, name: 'Space'};
const plus: Key = {code: 187, name: '+'};
const backquote: Key = {code: 192, name: '`'};
const quote: Key = {code: 222, name: "'"};
const meta: Key = {code: 91, name: 'Meta'};

/**
 * Binding texts may use any of these member names. Some entries share a code and differ only in
 * the sign shown, such as Slash and QuestionMark with 191; once packed into a key number they are
 * the same.
 */
export const Keys = Object.freeze({
  Backspace: {code: 8, name: '↤'},
  Tab: {code: 9, name: {mac: '⇥', other: 'Tab'}},
  Enter: {code: 13, name: {mac: '↩', other: 'Enter'}},
  Shift: {code: 16, name: {mac: '⇧', other: 'Shift'}},
  Ctrl: ctrl,
  Control: ctrl,
  Alt: {code: 18, name: 'Alt'},
  Esc: esc,
  Escape: esc,
  Space: space,
  ' ': space,
  PageUp: {code: 33, name: {mac: '⇞', other: 'PageUp'}},
  PageDown: {code: 34, name: {mac: '⇟', other: 'PageDown'}},
  End: {code: 35, name: {mac: '↗', other: 'End'}},
  Home: {code: 36, name: {mac: '↖', other: 'Home'}},
  Left: left,
  Up: up,
  Right: right,
  Down: down,
  ArrowLeft: left,
  ArrowUp: up,
  ArrowRight: right,
  ArrowDown: down,
  Delete: {code: 46, name: 'Del'},
  Zero: {code: 48, name: '0'},
  C: {code: 67, name: 'C'},
  H: {code: 72, name: 'H'},
  N: {code: 78, name: 'N'},
  P: {code: 80, name: 'P'},
  R: {code: 82, name: 'R'},
  U: {code: 85, name: 'U'},
  V: {code: 86, name: 'V'},
  X: {code: 88, name: 'X'},
  Meta: meta,
  F1: {code: 112, name: 'F1'},
  F2: {code: 113, name: 'F2'},
  F3: {code: 114, name: 'F3'},
  F4: {code: 115, name: 'F4'},
  F5: {code: 116, name: 'F5'},
  F6: {code: 117, name: 'F6'},
  F7: {code: 118, name: 'F7'},
  F8: {code: 119, name: 'F8'},
  F9: {code: 120, name: 'F9'},
  F10: {code: 121, name: 'F10'},
  F11: {code: 122, name: 'F11'},
  F12: {code: 123, name: 'F12'},
  Semicolon: {code: 186, name: ';'},
  NumpadPlus: {code: 107, name: 'Numpad +'},
  NumpadMinus: {code: 109, name: 'Numpad -'},
  Numpad0: {code: 96, name: 'Numpad 0'},
  Plus: plus,
  Equal: plus,
  Comma: {code: 188, name: ','},
  Minus: {code: 189, name: '-'},
  Period: {code: 190, name: '.'},
  Slash: {code: 191, name: '/'},
  QuestionMark: {code: 191, name: '?'},
  Apostrophe: backquote,
  Backquote: backquote,
  IntlBackslash: backquote,
  Tilde: {code: 192, name: 'Tilde'},
  LeftSquareBracket: {code: 219, name: '['},
  RightSquareBracket: {code: 221, name: ']'},
  Backslash: {code: 220, name: '\\'},
  SingleQuote: quote,
  Quote: quote,
  CtrlOrMeta: Platform.isMac() ? meta : ctrl,
} satisfies Record<string, Key>);

/** The keys by the sign they show, or by their name in `Keys` where the sign depends on the platform. */
export const KeyBindings: Readonly<Record<string, Key>> = Object.fromEntries(
  Object.entries<Key>(Keys).map(([name, key]) => [typeof key.name === 'string' ? key.name : name, key]),
);

export const Type = Object.freeze({
  /** A binding of an action that belongs to every key set. */
  DEFAULT_SHORTCUT: 'DefaultShortcut',
  KEYBIND_SET_SHORTCUT: 'KeybindSetShortcut',
  USER_SHORTCUT: 'UserShortcut',
  /** Stored to suppress a binding that the user removed. */
  DISABLED_DEFAULT: 'DisabledDefault',
  /** A placeholder without keys while the user edits shortcuts; never stored. */
  UNSET_SHORTCUT: 'UnsetShortcut',
} as const);
/**
 * The type shares its name with the object above and is the union of that object's strings.
 */
export type Type = (typeof Type)[keyof typeof Type];

/** The key set that is in use unless the user picks another. */
export const DefaultShortcutSetting = 'rorEzuvuDefault';

/**
 * The key sets aren't part of this form, so a shortcut that is read back starts with an empty set
 * of them.
 */
export interface StoredShortcut {
  descriptors: KeyDescriptor[];
  action: string;
  type: Type;
}

/**
 * This order is the order of display, whatever the order in the text: "Shift+Ctrl+P" is shown with
 * Ctrl first.
 */
const MODIFIER_SIGNS = [
  {modifier: Meta, mac: '⌘', other: 'Win'},
  {modifier: Ctrl, mac: 'Ctrl', other: 'Ctrl'},
  {modifier: Alt, mac: '⌥', other: 'Alt'},
  {modifier: Shift, mac: '⇧', other: 'Shift'},
];
/**
 * Follows each sign on a Mac, where no plus is shown; elsewhere hair spaces surround the plus.
 */
const THREE_PER_EM_SPACE = '\u2004';
const HAIR_SPACE = '\u200A';

type KeyEvent = Pick<KeyboardEvent, 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey' | 'keyCode'> & {__keyCode?: number};
type ModifierFlags = Pick<KeyboardEvent, 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey'>;

/** The keys of an action: one, or several pressed after each other (a chord). */
export class KeyboardShortcut {
  descriptors: KeyDescriptor[];
  action: string;
  type: Type;
  keybindSets: Set<string>;

  constructor(descriptors: KeyDescriptor[], action: string, type: Type, keybindSets: Set<string> = new Set()) {
    this.descriptors = descriptors;
    this.action = action;
    this.type = type;
    this.keybindSets = keybindSets;
  }

  title(): string {
    return this.descriptors.map(({name}) => name).join(' ');
  }

  /**
   * A disabled default counts as well, since it stands for a default binding. A key set binding
   * counts only if it belongs to the default set.
   */
  isDefault(): boolean {
    return (
      this.type === Type.DEFAULT_SHORTCUT ||
      this.type === Type.DISABLED_DEFAULT ||
      (this.type === Type.KEYBIND_SET_SHORTCUT && this.keybindSets.has(DefaultShortcutSetting))
    );
  }

  /**
   * Returns a copy with an empty set of key sets and leaves this shortcut alone. The descriptors
   * array is shared between the two.
   */
  changeType(type: Type): KeyboardShortcut {
    return new KeyboardShortcut(this.descriptors, this.action, type);
  }

  /**
   * Works in place, unlike changeType, and returns the shortcut for chaining. The array is
   * replaced rather than edited, so a copy that shares the old one keeps its keys.
   */
  changeKeys(descriptors: KeyDescriptor[]): this {
    this.descriptors = descriptors;
    return this;
  }

  descriptorsMatch(descriptors: readonly KeyDescriptor[]): boolean {
    // The length is compared first, which also guarantees that every index below exists.
    return (
      descriptors.length === this.descriptors.length &&
      descriptors.every(({key}, index) => key === this.descriptors[index].key)
    );
  }

  /**
   * Neither the key names nor the key sets take part in the comparison.
   */
  equals(other: KeyboardShortcut): boolean {
    return this.descriptorsMatch(other.descriptors) && this.type === other.type && this.action === other.action;
  }

  static createShortcutFromSettingObject({descriptors, action, type}: StoredShortcut): KeyboardShortcut {
    return new KeyboardShortcut(descriptors, action, type);
  }

  /** `key` is a key code or a text, whose first character counts, in either case. */
  static makeKey(key: number | string, modifiers: number = Modifiers.None.value): number {
    // Key codes of letters equal their upper case characters, so 'p' becomes 112 - 32 = 80. This
    // holds for letters and digits only; a sign such as '+' has character code 43 but key code 187
    // and has to come from `Keys`.
    const code = typeof key === 'string' ? key.charCodeAt(0) - (/^[a-z]/.test(key) ? 32 : 0) : key;
    return KeyboardShortcut.makeKeyFromCodeAndModifiers(code, modifiers);
  }

  static makeKeyFromEvent(event: KeyEvent): number {
    const modifiers =
      (event.shiftKey ? Shift.value : 0) |
      (event.ctrlKey ? Ctrl.value : 0) |
      (event.altKey ? Alt.value : 0) |
      (event.metaKey ? Meta.value : 0);
    // Events that are replayed from extension frames can't carry a key code and bring it in a member of their own.
    return KeyboardShortcut.makeKeyFromCodeAndModifiers(event.keyCode || event.__keyCode || 0, modifiers);
  }

  static makeKeyFromCodeAndModifiers(keyCode: number, modifiers = 0): number {
    // The mask stops a large key code from spilling into the modifier bits. Code 80 with modifiers
    // 3 gives 80 | 768 = 848.
    return (keyCode & 255) | (modifiers << 8);
  }

  /**
   * Undoes the packing: 848 gives key code 80 and modifiers 3.
   */
  static keyCodeAndModifiersFromKey(key: number): {keyCode: number; modifiers: number} {
    return {keyCode: key & 255, modifiers: key >> 8};
  }

  static isModifier(key: number): boolean {
    // Dropping the upper bits lets callers pass either a bare key code or a packed key.
    const code = key & 255;
    return ([Keys.Shift, Keys.Ctrl, Keys.Alt, Keys.Meta] as Key[]).some(modifier => modifier.code === code);
  }

  static eventHasCtrlEquivalentKey(event: ModifierFlags): boolean {
    // With both Ctrl and Meta held the answer is false on each platform.
    return Platform.isMac() ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
  }

  static eventHasEitherCtrlOrMeta(event: ModifierFlags): boolean {
    return event.metaKey || event.ctrlKey;
  }

  static hasNoModifiers(event: ModifierFlags): boolean {
    return !KeyboardShortcut.hasAtLeastOneModifier(event);
  }

  static hasAtLeastOneModifier(event: ModifierFlags): boolean {
    return event.ctrlKey || event.shiftKey || event.altKey || event.metaKey;
  }

  /**
   * For a text only the first character decides the key, but the whole text goes into the name.
   */
  static makeDescriptor(key: Key | string, modifiers: number = Modifiers.None.value): KeyDescriptor {
    return {
      key: KeyboardShortcut.makeKey(typeof key === 'string' ? key : key.code, modifiers),
      name: KeyboardShortcut.shortcutToString(key, modifiers),
    };
  }

  /** Reads one step of a binding text, such as "Ctrl+Shift+P" or "Ctrl++". */
  static makeDescriptorFromBindingShortcut(shortcut: string): KeyDescriptor {
    // A plus at the very end is the key itself and doesn't split, so "Ctrl++" gives "Ctrl" and
    // "+", and a lone "+" stays whole.
    const parts = shortcut.split(/\+(?!$)/);
    const keyText = parts.pop() ?? '';
    let modifiers = 0;
    for (const part of parts) {
      console.assert(
        Object.hasOwn(Modifiers, part),
        `Only one key other than modifier is allowed in shortcut <${shortcut}>`,
      );
      // An unknown part has been reported above and adds no modifier; reading continues with the
      // rest.
      modifiers |= Modifiers[part as keyof typeof Modifiers]?.value ?? 0;
    }
    console.assert(Boolean(keyText), `Modifiers-only shortcuts are not allowed (encountered <${shortcut}>)`);
    // Names such as "PageUp" are tried first, then signs such as "`". Anything else, like "P" or
    // "1", is passed on as text and read by its character code.
    const key = Object.hasOwn(Keys, keyText) ? Keys[keyText as keyof typeof Keys] : KeyBindings[keyText];
    return KeyboardShortcut.makeDescriptor(key ?? keyText, modifiers);
  }

  static shortcutToString(key: Key | string, modifiers: number = Modifiers.None.value): string {
    const modifierText = KeyboardShortcut.modifiersToString(modifiers);
    // A modifier key is shown by the modifiers alone, or pressing Shift, which sets its own flag,
    // would name it twice.
    if (typeof key !== 'string' && KeyboardShortcut.isModifier(key.code)) {
      return modifierText;
    }
    return modifierText + KeyboardShortcut.keyName(key);
  }

  static keyName(key: Key | string): string {
    if (typeof key === 'string') {
      return key.toUpperCase();
    }
    if (typeof key.name === 'string') {
      return key.name;
    }
    return Platform.isMac() ? key.name.mac : key.name.other;
  }

  static modifiersToString(modifiers: number): string {
    const isMac = Platform.isMac();
    // Every sign brings its separator along, even the last, so a key name can be appended
    // directly; without modifiers the text is empty. On a Mac, 9 gives the signs of Meta and
    // Shift, each followed by a space.
    return MODIFIER_SIGNS.filter(({modifier}) => modifiers & modifier.value)
      .map(({mac, other}) => (isMac ? mac + THREE_PER_EM_SPACE : `${other}${HAIR_SPACE}+${HAIR_SPACE}`))
      .join('');
  }
}

import {type Key, KeyBindings, KeyboardShortcut, type KeyDescriptor, Keys} from '#ui/legacy/dom/KeyboardShortcut.ts';

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'keyCode' | 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey'>;

/** The key combination of a key press, as shortcuts are stored. */
export function descriptorForEvent(event: KeyPress): KeyDescriptor {
  const {modifiers} = KeyboardShortcut.keyCodeAndModifiersFromKey(KeyboardShortcut.makeKeyFromEvent(event));
  return KeyboardShortcut.makeDescriptor(keyOfEvent(event), modifiers);
}

export const isOnlyModifiers = ({key}: KeyDescriptor): boolean => KeyboardShortcut.isModifier(key);

function keyOfEvent({key, code, keyCode}: KeyPress): Key | string {
  const named = findKey(key);
  if (named || /^[a-z]$/i.test(key)) {
    return named ?? key;
  }
  // Digits and letters count by their place on the keyboard, whatever the layout types there.
  const place = findKey(code) ?? /^(?:Digit|Key)(.)$/.exec(code)?.[1];
  // Keys that type no character, as Insert, are known by their code alone.
  return place ?? (key.length > 1 ? {code: keyCode, name: key} : key);
}

function findKey(name: string): Key | undefined {
  if (Object.hasOwn(Keys, name)) {
    return Keys[name as keyof typeof Keys];
  }
  return Object.hasOwn(KeyBindings, name) ? KeyBindings[name] : undefined;
}

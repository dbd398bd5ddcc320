export interface KeyDefinition {
  code: string;
  keyCode: number;
  /** What the key types. */
  text?: string;
}

const named: Record<string, KeyDefinition> = {
  Enter: {code: 'Enter', keyCode: 13, text: '\r'},
  ' ': {code: 'Space', keyCode: 32, text: ' '},
  Shift: {code: 'ShiftLeft', keyCode: 16},
  Control: {code: 'ControlLeft', keyCode: 17},
  Alt: {code: 'AltLeft', keyCode: 18},
  Meta: {code: 'MetaLeft', keyCode: 91},
};
const keyCodes = {
  Backspace: 8,
  Tab: 9,
  Pause: 19,
  CapsLock: 20,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  PrintScreen: 44,
  Insert: 45,
  Delete: 46,
  ContextMenu: 93,
  NumLock: 144,
  ScrollLock: 145,
};
for (const [name, keyCode] of Object.entries(keyCodes)) {
  named[name] = {code: name, keyCode};
}
for (let number = 1; number <= 12; number++) {
  named[`F${number}`] = {code: `F${number}`, keyCode: 111 + number};
}

/** The keys of a US keyboard that type signs: what they type without and with Shift. */
const signKeys: Array<[signs: string, code: string, keyCode: number]> = [
  [';:', 'Semicolon', 186],
  ['=+', 'Equal', 187],
  [',<', 'Comma', 188],
  ['-_', 'Minus', 189],
  ['.>', 'Period', 190],
  ['/?', 'Slash', 191],
  ['`~', 'Backquote', 192],
  ['[{', 'BracketLeft', 219],
  ['\\|', 'Backslash', 220],
  [']}', 'BracketRight', 221],
  [`'"`, 'Quote', 222],
  ...[...')!@#$%^&*('].map((sign, digit): [string, string, number] => [`${digit}${sign}`, `Digit${digit}`, 48 + digit]),
];

/** A key by what `KeyboardEvent.key` calls it. Texts that no US key types have no key of their own. */
export function keyDefinition(key: string): KeyDefinition {
  if (Object.hasOwn(named, key)) {
    return named[key];
  }
  const upperCase = key.toUpperCase();
  if (/^[A-Z]$/.test(upperCase)) {
    return {code: `Key${upperCase}`, keyCode: upperCase.charCodeAt(0), text: key};
  }
  const isOneSign = [...key].length === 1;
  const [, code = '', keyCode = 0] = signKeys.find(([signs]) => isOneSign && signs.includes(key)) ?? [];
  return {code, keyCode, text: isOneSign ? key : undefined};
}

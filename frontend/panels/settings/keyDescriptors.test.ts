/*
 * Feeds hand-made key presses to descriptorForEvent and checks the name and key code of the
 * descriptor, and what isOnlyModifiers says of it.
 */
import {expect, it} from 'vitest';
import {descriptorForEvent, isOnlyModifiers} from './keyDescriptors.ts';

const press = (key: string, code: string, keyCode: number, modifiers = '') => ({
  key,
  code,
  keyCode,
  ctrlKey: modifiers.includes('Ctrl'),
  shiftKey: modifiers.includes('Shift'),
  altKey: modifiers.includes('Alt'),
  metaKey: modifiers.includes('Meta'),
});

it.each([
  ['a letter of any layout', press('z', 'KeyY', 90, 'Ctrl'), 'Ctrl+Z', 90],
  ['a digit with a sign above it', press('!', 'Digit1', 49, 'Ctrl Shift'), 'Ctrl+Shift+1', 49],
  ['a letter of another script, by its place', press('й', 'KeyQ', 81, 'Alt'), 'Alt+Q', 81],
  ['a sign that has a name', press('?', 'Slash', 191, 'Shift'), 'Shift+?', 191],
  ['a sign by its place', press('<', 'Comma', 188, 'Ctrl Shift'), 'Ctrl+Shift+,', 188],
  ['a key that types nothing', press('Insert', 'Insert', 45, 'Ctrl'), 'Ctrl+Insert', 45],
  ['Escape', press('Escape', 'Escape', 27), 'Esc', 27],
  ['a modifier alone', press('Control', 'ControlLeft', 17, 'Ctrl'), 'Ctrl+', 17],
])('%s', (_what, event, name, keyCode) => {
  const descriptor = descriptorForEvent(event);
  // Names hold hair spaces, which are taken out so that the table can stay plain.
  expect(descriptor.name.replaceAll('\u200A', '')).toBe(name);
  // The low eight bits of the number are the key code; the mask drops what lies above them.
  expect(descriptor.key & 255).toBe(keyCode);
  // Only the name of a modifier pressed alone ends in a plus.
  expect(isOnlyModifiers(descriptor)).toBe(name.endsWith('+'));
});

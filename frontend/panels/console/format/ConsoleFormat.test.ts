/*
 * Checks how a format string and its values become tokens, and how escape codes add up to a style.
 * The cases are compared as text, in which a dot separates the tokens.
 */
import {expect, it} from 'vitest';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {format} from './ConsoleFormat.ts';

/** Returns the tokens as text: styles in brackets, and the unused values after a bar. */
function run(text: string, ...values: unknown[]): string {
  // The values are wrapped as remote objects, the form in which format expects them.
  const {tokens, args} = format(
    text,
    values.map(value => RemoteObject.fromLocalObject(value)),
  );
  const parts = tokens.map(({type, value}) => {
    if (type === 'string') {
      return value;
    }
    return type === 'style' ? `[${value}]` : `<${type} ${value.description}>`;
  });
  return [parts.join('·'), ...args.map(({description}) => description)].join('|');
}

// The expected text comes first and names the test. In the third case -3.7 is rounded down to -4,
// and the text "1" isn't converted but gives NaN.
it.each<[expected: string, text: string, ...values: unknown[]]>([
  ['a b %s', 'a %s %s', 'b'],
  ['%s|x', '%%s', 'x'],
  ['3 -4 NaN NaN 3.7', '%d %i %d %f %f', 3.7, -3.7, 'a', '1', 3.7],
  ['%c', '%c'],
  ['%x 100%|1', '%x 100%', 1],
  ['ab|2', 'a%_b', 1, 2],
  ['<optimal 1>· ·<generic 2>', '%o %O', 1, 2],
  ['[color: red]·x·[]·y', '%cx%cy', 'color: red', ''],
  // Specifiers inside a substituted value work, too.
  ['a·[color: red]·b', '%sb', 'a%c', 'color: red'],
])('%s', (expected, ...call) => {
  expect(run(...call)).toBe(expected);
});

// Missing colour parts count as 0, a repeated decoration is added once, and unknown codes such as
// 98 and 77 change nothing.
it.each([
  ['31', 'color:var(--console-color-red)'],
  ['1;31', 'font-weight:bold;color:var(--console-color-red)'],
  ['97;104', 'color:var(--console-color-white);background-color:var(--console-color-lightblue)'],
  ['', ''],
  ['1;;3', 'font-style:italic'],
  ['38;2;255;0;7', 'color:rgb(255,0,7)'],
  ['48;2;9', 'background-color:rgb(9,0,0)'],
  ['38;5;1', 'font-weight:bold'],
  ['4;4', 'text-decoration:underline'],
  ['4;9;24', 'text-decoration:line-through'],
  ['4;24', ''],
  ['31;42;39;98;77', 'background-color:var(--console-color-green)'],
])('the escape codes %s mean %s', (codes, style) => {
  expect(run(`\u001B[${codes}mx`)).toBe(`[${style}]·x`);
});

// Each style token carries the whole state, so the second one repeats the bold of the first.
it('keeps an escape state until the codes end it', () => {
  expect(run('\u001B[1ma\u001B[31mb\u001B[0mc')).toBe(
    '[font-weight:bold]·a·[font-weight:bold;color:var(--console-color-red)]·b·[]·c',
  );
});

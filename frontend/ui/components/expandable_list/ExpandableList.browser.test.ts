/*
 * Drives one list element in a real document through several sets of data and reads its shadow
 * root right after each step, which works because setting the data and clicking both render
 * synchronously.
 */
import {expect, it} from 'vitest';
import {ExpandableList} from './ExpandableList.ts';

it('shows its first row until it is expanded, and stays expanded with new rows', () => {
  const list = new ExpandableList();
  document.body.append(list);
  const root = list.shadowRoot!;
  const shown = (): string[] => [...root.querySelectorAll('.row')].map(row => row.textContent!);
  list.data = {rows: ['a']};
  expect([root.querySelector('button'), shown()]).toEqual([null, ['a']]);
  list.data = {rows: ['a', 'b', 'c'], title: 'Frames'};
  const button = root.querySelector('button')!;
  expect([button.title, button.ariaExpanded, shown()]).toEqual(['Frames', 'false', ['a']]);
  button.click();
  expect([button.ariaExpanded, shown()]).toEqual(['true', ['a', 'b', 'c']]);
  // Both new rows are expected without a second click.
  list.data = {rows: ['d', 'e']};
  expect(shown()).toEqual(['d', 'e']);
});

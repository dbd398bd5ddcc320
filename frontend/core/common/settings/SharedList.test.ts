/*
 * Checks that windows sharing one storage keep each other's list edits, whether they edit through
 * the queue of SharedList or store a whole list through the plain setting.
 */
import {expect, test} from 'vitest';
import {Settings} from './Settings.ts';
import {SettingsStorage} from './SettingsStorage.ts';
import {SharedList} from './SharedList.ts';

/** Settings of windows that share one storage. */
function openWindows(count: number): Settings[] {
  const storage = new SettingsStorage({});
  const options = {forceNew: true, syncedStorage: storage, globalStorage: storage, localStorage: storage};
  return Array.from({length: count}, () => Settings.instance(options));
}

test('the entries of two windows are all kept', async () => {
  const [first, second] = openWindows(2).map(
    settings => new SharedList<string>(settings.createListSetting('list', 'string')),
  );
  await first.change(entries => entries.push('a'));
  await second.change(entries => entries.push('b'));
  // Both edits are requested without waiting in between, so the second must still find "c" in the
  // list.
  await Promise.all(['c', 'd'].map(entry => first.change(entries => entries.push(entry))));
  expect(await second.change(entries => entries.shift())).toBe('a');
  expect(second.get()).toEqual(['b', 'c', 'd']);
});

test('a list that a window stores as a whole keeps what other windows have added, changed and removed', () => {
  const [first, second, third] = openWindows(3).map(settings => settings.createListSetting<string>('list', 'string'));
  first.get();
  first.set(['a', 'b', 'b']);
  expect(second.get()).toEqual(['a', 'b', 'b']);
  first.set(['a2', 'b', 'b', 'c']);
  second.set(['a', 'b', 'd']);
  // The second window started from a, b, b: it dropped one "b" and added "d". Meanwhile "a" had
  // become "a2" and "c" was new, so "a" goes and both additions follow its own entries.
  expect(third.get()).toEqual(['b', 'd', 'a2', 'c']);
  // The first window has never seen "d", so leaving it out doesn't remove it.
  first.set(['b', 'c']);
  expect(third.reread()).toEqual(['b', 'c', 'd']);
});

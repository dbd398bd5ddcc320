import {expect, test} from 'vitest';
import {Settings} from './Settings.ts';
import {SettingsStorage} from './SettingsStorage.ts';
import {SharedList} from './SharedList.ts';

test('the entries of two windows are all kept', async () => {
  const storage = new SettingsStorage({});
  const [first, second] = [1, 2].map(() => {
    const options = {forceNew: true, syncedStorage: storage, globalStorage: storage, localStorage: storage};
    return new SharedList<string>(Settings.instance(options).createListSetting('list', 'string'));
  });
  await first.change(entries => entries.push('a'));
  await second.change(entries => entries.push('b'));
  await Promise.all(['c', 'd'].map(entry => first.change(entries => entries.push(entry))));
  expect(await second.change(entries => entries.shift())).toBe('a');
  expect(second.get()).toEqual(['b', 'c', 'd']);
});

/*
 * Checks what becomes of unsaved snippet text when a window is left, opened again or can't save. A
 * window is acted out by a new workspace over the same `Settings`, so a draft can reach the next
 * one only through the settings or the session storage. Each test sets up settings and models
 * before it creates the workspace.
 */
import {expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {NOOP_STORAGE, type SettingsBackingStore, SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {findSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {createPersistence} from '#testing/persistence.ts';
import {createSettings} from '#testing/settings.ts';
import {keepSnippetDrafts} from './snippetDrafts.ts';

test('the unsaved text of a snippet outlives the page until it is saved', async () => {
  createSettings();
  registerModels();
  // Stands for loading the page: the workspace is new, the settings stay.
  const open = async () => {
    const {workspace} = createPersistence();
    keepSnippetDrafts(workspace);
    const [file] = [...findSnippetsProject().uiSourceCodes()];
    await file?.requestContentData();
    // `keepSnippetDrafts` doesn't wait for the drafts to be restored, so this lets the pending
    // promises finish first.
    await new Promise(resolve => setTimeout(resolve));
    return file;
  };
  Settings.instance().createSetting('script-snippets', [{name: 'greet', content: 'old'}]);
  const first = await open();
  first.setWorkingCopy('new');
  const second = await open();
  expect([second.workingCopy(), second.isDirty()]).toEqual(['new', true]);
  const drafts = Settings.instance().createSetting('script-snippet-drafts', {});
  const draftOfOtherWindow = {'snippet://other': 'text'};
  // Written past the setting's own value, as another window would do it, so that `reread` is
  // needed to find the entry. Committing must remove the draft of `greet` and leave this one.
  drafts.storage.set(drafts.name, JSON.stringify({...drafts.get(), ...draftOfOtherWindow}));
  second.commitWorkingCopy();
  await expect.poll(() => second.isDirty()).toBe(false);
  expect([drafts.reread(), (await open()).isDirty()]).toEqual([draftOfOtherWindow, false]);
});

test.each([
  ['this version', 'script-snippet-drafts-of-window'],
  ['an earlier one', 'script-snippet-drafts'],
])('what a window has left unsaved in a snippet comes back, also if %s has left it', async (_, name) => {
  createSettings();
  registerModels();
  Settings.instance().createSetting('script-snippets', [{name: 'greet', content: 'old'}]);
  const {workspace} = createPersistence();
  const [file] = [...findSnippetsProject().uiSourceCodes()];
  // This shared draft is there to lose: the window's own text has to win over it.
  Settings.instance().createSetting('script-snippet-drafts', {[file.url()]: 'of another window'});
  const left = new Map([[name, JSON.stringify([[file.url(), {text: 'own', saved: 'old'}]])]]);
  const sessionStorage = {
    getItem: (key: string) => left.get(key) ?? null,
    removeItem: (key: string) => left.delete(key),
  };
  vi.stubGlobal('window', {sessionStorage, addEventListener() {}});
  keepSnippetDrafts(workspace);
  // The session storage is read before `keepSnippetDrafts` returns, so the stub can go while the
  // file is still being restored.
  vi.unstubAllGlobals();
  await expect.poll(() => file.workingCopy()).toBe('own');
  expect(left.size).toBe(0);
});

test('a snippet that is too large to be stored stays unsaved, and can be saved once it is shorter', async () => {
  createSettings();
  registerModels();
  vi.spyOn(console, 'error').mockReturnValue();
  // As the program keeps them: in memory, and in a storage that may be full.
  const stored = new Map<string, string>();
  const fullStorage: SettingsBackingStore = {
    ...NOOP_STORAGE,
    get: async name => stored.get(name),
    getAtOnce: name => stored.get(name),
    set: (name, text) => {
      // The 2000 characters of `long` go over this limit, while the whole list with `short` stays
      // below it.
      if (text.length > 1000) {
        throw new Error('QuotaExceededError');
      }
      stored.set(name, text);
    },
  };
  const {syncedStorage, localStorage} = Settings.instance();
  const globalStorage = new SettingsStorage({}, fullStorage);
  Settings.instance({forceNew: true, syncedStorage, localStorage, globalStorage});
  createPersistence();
  const file = (await findSnippetsProject().createFile('', null, 'old'))!;
  const save = async (text: string) => {
    file.setWorkingCopy(text);
    file.commitWorkingCopy();
    await new Promise(resolve => setTimeout(resolve));
    // The last value is what has really reached the storage, not what the settings hold in memory.
    return [file.isDirty(), file.workingCopy(), JSON.parse(stored.get('script-snippets')!)[0].content];
  };
  const long = 'x'.repeat(2000);
  expect(await save(long)).toEqual([true, long, 'old']);
  expect(Console.instance().messages().at(-1)?.text).toContain('could not be saved');
  expect(await save('short')).toEqual([false, 'short', 'short']);
});

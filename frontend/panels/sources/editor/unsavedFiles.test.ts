/*
 * Builds a new workspace over the same settings for each simulated page load, and checks that a
 * snippet's draft comes back dirty and goes away on saving.
 */
import {expect, test} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {findSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {createPersistence} from '#testing/persistence.ts';
import {createSettings} from '#testing/settings.ts';
import {keepSnippetDrafts} from './unsavedFiles.ts';

test('the unsaved text of a snippet outlives the page until it is saved', async () => {
  createSettings();
  registerModels();
  const open = async () => {
    const {workspace} = createPersistence();
    keepSnippetDrafts(workspace);
    const [file] = [...findSnippetsProject().uiSourceCodes()];
    await file?.requestContentData();
    // keepSnippetDrafts restores without handing out a promise, so one timer turn lets its pending
    // steps run before the file is looked at.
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
  // Writing to the storage past the setting object imitates another window; the commit must remove
  // the draft of greet and leave this one.
  drafts.storage.set(drafts.name, JSON.stringify({...drafts.get(), ...draftOfOtherWindow}));
  second.commitWorkingCopy();
  await expect.poll(() => second.isDirty()).toBe(false);
  expect([drafts.reread(), (await open()).isDirty()]).toEqual([draftOfOtherWindow, false]);
});

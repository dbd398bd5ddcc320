/*
 * Runs the file list against an in-memory project whose files are removed and added while the list
 * is attached, and records which file a selection hands over.
 */
import {expect, test} from 'vitest';
import {experiments} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {createPersistence} from '#testing/persistence.ts';
import {createSettings} from '#testing/settings.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {FilteredUISourceCodeListProvider} from './FilteredUISourceCodeListProvider.ts';

experiments.register('just-my-code', '');

/**
 * The base class is abstract, so this subclass just keeps what a selection passes to it, null
 * included.
 */
class Files extends FilteredUISourceCodeListProvider {
  opened: UISourceCode | null = null;
  protected uiSourceCodeSelected(file: UISourceCode | null): void {
    this.opened = file;
  }
}

test('the list opens the new file if a style sheet is loaded again, and leaves out one that is gone', async () => {
  createSettings();
  registerModels();
  createPersistence();
  const project = new MemoryProject();
  const [old, gone] = ['site.css', 'gone.css'].map(name => project.add(`https://a.test/${name}`, 'p {}'));
  const files = new Files('file');
  files.attach();
  project.removeUISourceCode(gone.url());
  project.removeUISourceCode(old.url());
  // Same URL and same text as the first file, but another object.
  const current = project.add(old.url(), 'p {}');
  await expect.poll(() => files.itemCount()).toBe(1);
  files.selectItem(0, 'site');
  // The URL can't tell the two files apart, so the check is for identity.
  expect(files.opened === current).toBe(true);
  files.detach();
});

/*
 * Runs the tracking of modified files against real bindings, persistence and formatter code, with
 * files served from static content. Each test edits, commits, reverts, links or removes files and
 * then compares the list of modified files, the announced status changes or the computed diff. The
 * setup rebuilds the singletons before each test, so no state is carried over.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {ContentProviderBasedProject} from '#models/bindings/ContentProviderBasedProject.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {PersistenceBinding, PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {Operation} from '#models/text_utils/TextDiff.ts';
import {createBindings} from '#testing/bindings.ts';
import {runFormatterInThread} from '#testing/formatterInThread.ts';
import {createSettings} from '#testing/settings.ts';
import '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {UpdateTimeout} from './UISourceCodeDiff.ts';
import {type WorkspaceDiffImpl, workspaceDiff} from './WorkspaceDiff.ts';

let diffs: WorkspaceDiffImpl;
let network: ContentProviderBasedProject;

// The order matters: the diff tracker picks up the persistence singleton when it is constructed,
// so it has to be created after it.
beforeEach(() => {
  createSettings({'text-editor-indent': '  ', 'persistence-network-overrides-enabled': false});
  runFormatterInThread();
  vi.spyOn(userMetrics, 'actionTaken').mockImplementation(() => {});
  const {workspace, breakpointManager} = createBindings();
  PersistenceImpl.instance({forceNew: true, workspace, breakpointManager});
  NetworkPersistenceManager.instance({forceNew: true, workspace});
  diffs = workspaceDiff({forceNew: true});
  network = new ContentProviderBasedProject(workspace, 'network', 'network', '', false);
});

// The last test installs fake timers, which would stall later waiting if they stayed in place.
afterEach(() => void vi.useRealTimers());

const add = (text: string, name = 'app.js') =>
  network.addContentProvider(
    `https://a.test/${name}`,
    StaticContentProvider.fromString(name, resourceTypes.Script, text),
    'text/javascript',
  );
const modified = () => diffs.modifiedUISourceCodes().map(file => file.url());

test('a file is modified from its first edit until it is reverted or removed', async () => {
  const file = add('a();b();');
  const states: boolean[] = [];
  diffs.addEventListener('ModifiedStatusChanged', ({data}) => states.push(data.isModified));
  file.setWorkingCopy('a();c();');
  file.commitWorkingCopy();
  const response = await diffs.requestDiff(file);
  // The diff works on formatted text, where each statement has its own line, so one replaced call
  // shows up as one deleted and one inserted line. The empty last entry comes from the final line
  // break.
  expect(response?.diff).toEqual([
    [Operation.Equal, ['a();']],
    [Operation.Delete, ['b();']],
    [Operation.Insert, ['c();']],
    [Operation.Equal, ['']],
  ]);
  expect([response?.formattedCurrentMapping.formattedToOriginal(1), modified()]).toEqual([[0, 4], [file.url()]]);

  await diffs.revertToOriginal(file);
  // The status after a commit is settled by an asynchronous comparison, so the list may empty a
  // little later than the revert ends.
  await vi.waitFor(() => expect([file.workingCopy(), modified()]).toEqual(['a();b();', []]));

  // The check after this commit ends only after the next edit. Its result must be ignored.
  file.addRevision('a();b();');
  // An unsaved edit marks the file at once and discards the check that the commit above started.
  file.setWorkingCopy('');
  expect((await diffs.requestDiff(file))?.diff[0]).toEqual([Operation.Delete, ['a();', 'b();']]);
  expect(modified()).toEqual([file.url()]);
  network.dispose();
  // Removing the project reports the last change to false, and a disposed diff answers null.
  expect([states, await diffs.requestDiff(file)]).toEqual([[true, false, true, false], null]);
});

test('a served file has no unsaved changes once it is reverted', async () => {
  const file = add('a();');
  const hasUnsavedChanges = () => PersistenceImpl.instance().hasUnsavedCommittedChanges(file);
  // As an edit in another panel, which doesn't load the file.
  file.setWorkingCopy('b();');
  await diffs.revertToOriginal(file);
  expect(hasUnsavedChanges()).toBe(false);
  file.addRevision('c();');
  expect(hasUnsavedChanges()).toBe(true);
  await diffs.revertToOriginal(file);
  expect(hasUnsavedChanges()).toBe(false);
});

test('of two files that are bound to each other only the network one is listed', async () => {
  // While it isn't bound, a file in a folder is tracked in its own right.
  const own = new MemoryProject('folder', 'filesystem').add('file:///app.js', 'a();');
  own.setWorkingCopy('b();');
  expect(modified()).toEqual([own.url()]);
  await PersistenceImpl.instance().addBinding(new PersistenceBinding(add('a();'), own));
  expect(modified()).toEqual(['https://a.test/app.js']);
});

test('changes of a long file are announced once, and a huge one has no diff', async () => {
  // One character more than the longest text that is compared.
  const file = add('x'.repeat(2 ** 20 + 1));
  // The delay depends on the length of the file's content, so the long text has to be loaded
  // before the edits.
  await file.requestContentData();
  const changed = vi.fn();
  diffs.subscribeToDiffChange(file, changed);
  vi.useFakeTimers();
  // Each edit restarts the wait of 200 ms. The second one comes after 199 ms, so nothing has been
  // announced after 398 ms, and one more millisecond triggers the single event.
  for (const text of ['one', 'two']) {
    file.setWorkingCopy(text);
    vi.advanceTimersByTime(UpdateTimeout - 1);
  }
  expect(changed).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  // The file is listed even without a diff, because an unsaved edit is enough to count as
  // modified.
  expect([changed.mock.calls.length, await diffs.requestDiff(file), modified()]).toEqual([1, null, [file.url()]]);
});

/*
 * Checks how a file object gets its name from a URL, loads and commits its content, holds unsaved
 * edits, reacts to changes in the stored file and takes a new URL. The files live in an in-memory
 * project, which is replaced before each test. Tests control what is read through the project's
 * file map or by mocking its read method, then look at the file's state and the events it has
 * sent.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {RevealerRegistry, registerRevealer} from '#core/common/registration/Revealer.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {UISourceCode} from './UISourceCode.ts';
import {WorkspaceImpl} from './WorkspaceImpl.ts';

const {Script, SourceMapScript} = resourceTypes;
const URL = 'https://a.test/src/app.js';

let project: MemoryProject;

beforeEach(() => {
  // This has to come first: tests listen on the current workspace instance and expect the new
  // project to send its events there.
  WorkspaceImpl.removeInstance();
  project = new MemoryProject();
});

// A name is decoded unless its query is kept. With "?v=1" from a server, "my%20app.js" stays
// encoded; a source-mapped file loses the query and becomes "my app.js". In "50%25%zz.js", "%25"
// turns into "%" and the invalid "%zz" stays. "index.bundle" doesn't parse as a URL, so it is its
// own name and has no parent.
test.each([
  ['https://a.test/src/my%20app.js', Script, 'my app.js', 'https://a.test/src'],
  ['https://a.test/src/my%20app.js?v=1', Script, 'my%20app.js?v=1', 'https://a.test/src'],
  ['webpack://a/my%20app.js?v=1', SourceMapScript, 'my app.js', 'webpack://a'],
  ['https://a.test/50%25%zz.js', Script, '50%%zz.js', 'https://a.test'],
  ['https://a.test/', Script, '', 'https://a.test'],
  ['index.bundle', Script, 'index.bundle', ''],
])('%s of type %s is named %j', (url, type, name, parentURL) => {
  const file = project.createUISourceCode(url, type);
  expect([file.name(), file.parentURL()]).toEqual([name, parentURL]);
  expect(file.displayName()).toBe(name || '(index)');
});

describe('content', () => {
  test('is read once, and does not overwrite a newer commit', async () => {
    const file = project.add(URL, 'old');
    const read = vi.spyOn(project, 'requestFileContent');
    // Both calls are made before anything is awaited, so the second must share the request of the
    // first.
    const [first] = [file.requestContentData(), file.requestContentData()];
    file.setContent('new', false);
    // The commit has cleared the pending request, so the "old" that arrives later isn't stored,
    // and the promise gives the committed text instead.
    expect(ContentData.textOr(await first, '')).toBe('new');
    expect(file.content()).toBe('new');
    expect(ContentData.textOr(await file.requestContentData(), '')).toBe('new');
    expect(read).toHaveBeenCalledOnce();
  });

  test('that cannot be read is an error, and the file stays usable', async () => {
    const file = project.add(URL);
    vi.spyOn(project, 'requestFileContent').mockRejectedValue(new Error('disk gone'));
    expect(await file.requestContent()).toMatchObject({content: null, error: 'Error: disk gone'});
    expect([file.content(), file.loadError(), file.contentLoaded()]).toEqual(['', 'Error: disk gone', true]);
    file.setWorkingCopy('x');
    expect(file.workingCopy()).toBe('x');
  });
});

describe('the working copy', () => {
  test('is announced, clears messages, and is committed once', async () => {
    const events: string[] = [];
    const file = project.add(URL, 'old');
    const workspace = WorkspaceImpl.instance();
    const note = (name: string) => () => events.push(name);
    file.addEventListener('WorkingCopyChanged', note('file changed'));
    workspace.addEventListener('WorkingCopyChanged', note('workspace changed'));
    file.addEventListener('MessageRemoved', note('message removed'));
    file.addEventListener('WorkingCopyCommitted', note('file committed'));
    workspace.addEventListener('WorkingCopyCommitted', note('workspace committed'));
    workspace.addEventListener('WorkingCopyCommittedByUser', note('by user'));

    file.addLineMessage('Error', 'unexpected token', 3);
    // Nothing is unsaved yet, so this must not send any event.
    file.commitWorkingCopy();
    expect(events).toEqual([]);
    const getter = vi.fn(() => 'new');
    file.setWorkingCopyGetter(getter);
    expect([file.workingCopy(), file.workingCopy(), file.isDirty()]).toEqual(['new', 'new', true]);
    // The first workingCopy() stores the getter's text and drops the getter; the second reads the
    // stored text.
    expect(getter).toHaveBeenCalledOnce();

    // Added after the edit, this message outlives the commit, which doesn't clear messages.
    file.addLineMessage('Warning', 'unused', 1);
    file.commitWorkingCopy();
    expect(events).toEqual([
      'message removed',
      'file changed',
      'workspace changed',
      'file committed',
      'workspace committed',
      'by user',
    ]);
    expect([file.isDirty(), file.hasCommits(), file.messages().size]).toEqual([false, true, 1]);
    expect(project.files.get(URL)).toMatchObject({text: 'new'});
  });

  test('is text also after binary content was committed', () => {
    const file = project.add(URL);
    file.setContent('AAEC', true);
    file.setWorkingCopy('text');
    // A working copy is committed as plain text, whatever the form of the content it replaces.
    file.commitWorkingCopy();
    expect(file.content()).toBe('text');
  });
});

describe('a change from outside', () => {
  const confirm = vi.fn();
  vi.stubGlobal('window', {confirm});
  let file: UISourceCode;

  async function change(content: ContentDataOrError): Promise<string> {
    project.files.set(URL, content);
    await file.checkContentUpdated();
    return file.workingCopy();
  }
  const text = (content: string) => new ContentData(content, false, 'text/javascript');

  beforeEach(async () => {
    RevealerRegistry.removeInstance();
    // The file is revealed before the user is asked, so a revealer that does nothing is registered
    // for it.
    registerRevealer({contextTypes: () => [UISourceCode], loadRevealer: async () => ({reveal: async () => {}})});
    confirm.mockReset();
    file = project.add(URL, 'old');
    // Without loaded content, a check would return before reading anything.
    await file.requestContentData();
  });

  test('is applied if there are no unsaved edits, whatever its form', async () => {
    expect(await change(text('new'))).toBe('new');
    const committed = vi.fn();
    file.addEventListener('WorkingCopyCommitted', committed);
    expect(await change(new ContentData(btoa('new'), true, 'text/javascript'))).toBe('new');
    // The Base64 form decodes to the same text, so nothing is committed.
    expect(committed).not.toHaveBeenCalled();
    expect(await change(new ContentData(btoa('newer'), true, 'text/javascript'))).toBe('newer');
    expect(await change({error: 'locked'})).toBe('newer');
  });

  test.each([
    ['another one', 'newest', async () => void change(text('newest'))],
    ['a save', 'saved', async () => file.setContent('saved', false)],
  ])('is read again if %s happens meanwhile', async (_, expected, happen) => {
    const texts: string[] = [];
    file.addEventListener('WorkingCopyCommitted', ({data}) => texts.push(data.content));
    vi.spyOn(project, 'requestFileContent').mockImplementationOnce(async () => {
      // The check is still waiting for this read. The other change is therefore started without
      // awaiting it, since it would wait for the same check.
      await happen();
      return text('outdated');
    });
    await change(text('outdated'));
    await vi.waitFor(() => expect(file.workingCopy()).toBe(expected));
    expect(texts).toEqual([expected]);
  });

  test('discards edits only if the user agrees, with a single question', async () => {
    file.setWorkingCopy('mine');
    confirm.mockReturnValue(false);
    expect(await change(text('theirs'))).toBe('mine');
    // After the refusal, "theirs" counts as the saved content under the edits. The same text is
    // then no change and raises no question, but "theirs 2" does.
    expect(await change(text('theirs'))).toBe('mine');
    expect(confirm).toHaveBeenCalledOnce();
    confirm.mockReturnValue(true);
    expect(await change(text('theirs 2'))).toBe('theirs 2');
    expect(file.isDirty()).toBe(false);
  });

  test('that deletes the file keeps its text so that it can be saved again', async () => {
    // A null text that isn't Base64 stands for a deleted file. Empty content is committed and
    // "old" becomes an unsaved edit.
    expect(await change(new ContentData(null as unknown as string, false))).toBe('old');
    expect([file.isDirty(), file.content()]).toEqual([true, '']);
  });
});

test('the event for a renamed file contains the old URL', async () => {
  const file = project.add(URL);
  const renamed = vi.fn();
  WorkspaceImpl.instance().addEventListener('UISourceCodeRenamed', ({data}) => renamed(data));
  expect(await file.rename('b.js')).toBe(false);
  project.rename = (uiSourceCode, name, callback) => {
    // This has to run before the callback, because it removes the entry under the file's old URL,
    // which the callback replaces.
    project.renameUISourceCode(uiSourceCode, name);
    callback(true, name);
  };
  expect(await file.rename('b #1.js')).toBe(true);
  expect(file.url()).toBe('https://a.test/src/b%20%231.js');
  // The project and the file each work out the new URL, and the lookup succeeds only if both
  // agree.
  expect(project.uiSourceCodeForURL(file.url())).toBe(file);
  expect(renamed.mock.calls).toEqual([[{oldURL: URL, uiSourceCode: file}]]);
});

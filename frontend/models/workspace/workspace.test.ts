/*
 * Exercises the workspace models through their public calls: finding files across projects,
 * showing and ordering places in a file, parsing search queries and saving files. The workspace
 * tests build in-memory projects that register with the shared instance, which is dropped before
 * each test. The save test plays the host's part by dispatching its events.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {FileManager} from './FileManager.ts';
import {SearchConfig} from './SearchConfig.ts';
import {UILocation} from './UILocation.ts';
import {WorkspaceImpl} from './WorkspaceImpl.ts';

const URL = 'https://a.test/app';

// Several tests use the same URL, so projects left over from an earlier test would still answer
// lookups.
beforeEach(() => WorkspaceImpl.removeInstance());

test('files are found by project, and removed with it', () => {
  const workspace = WorkspaceImpl.instance();
  const [first, second, folder] = [
    new MemoryProject('1'),
    new MemoryProject('2'),
    new MemoryProject('3', 'filesystem'),
  ];
  const added = vi.fn();
  workspace.addEventListener('UISourceCodeAdded', added);
  const file = first.add(URL);
  const twin = second.add(URL);
  folder.add(URL);
  new MemoryProject('4').add(URL, '', resourceTypes.Stylesheet);
  expect(added).toHaveBeenCalledTimes(4);
  // A second file under a URL that the project already has is refused: the call returns false and
  // the count of events stays at four.
  expect(first.addUISourceCode(first.createUISourceCode(URL, resourceTypes.Script))).toBe(false);
  expect(added).toHaveBeenCalledTimes(4);

  expect(workspace.uiSourceCodeForURL(URL)).toBe(file);
  expect(workspace.uiSourceCode('2', URL)).toBe(twin);
  // Of the four projects with this URL, the folder drops out by its project type and the fourth
  // one by its content type.
  expect(workspace.findCompatibleUISourceCodes(twin)).toEqual([file, twin]);

  const left: unknown[] = [];
  // The files are read while the event is being dispatched, which relies on the project still
  // containing them at that moment.
  workspace.addEventListener('ProjectRemoved', ({data: project}) => left.push(...project.uiSourceCodes()));
  first.removeProject();
  expect(left).toEqual([file]);
  expect(workspace.uiSourceCodeForURL(URL)).toBe(twin);
});

describe('a place', () => {
  test('is displayed with numbers from 1, and unsaved files are marked', () => {
    const project = new MemoryProject();
    const file = project.add(URL);
    const location = file.uiLocation(9, 4);
    expect([location.linkText(), location.linkText(false, true)]).toEqual(['app:10', 'app:10:5']);
    file.setWorkingCopy('');
    expect(location.linkText()).toBe('*app:10');
    project.mime = 'application/wasm';
    // For WebAssembly the column is shown in hexadecimal and the line is left out, so column 255
    // becomes 0xff and a place without a column shows just the name.
    expect([file.uiLocation(0, 255).linkText(), file.uiLocation(0).linkText()]).toEqual(['*app:0xff', '*app']);
  });

  test('comes after its whole line', () => {
    const file = new MemoryProject().add(URL);
    const [line, start, later, next] = [[1], [1, 0], [1, 7], [2]].map(([row, column]) => file.uiLocation(row, column));
    // A place without a column sorts before column 0 of the same line.
    expect([next, later, start, line].sort(UILocation.comparator)).toEqual([line, start, later, next]);
    expect(line.id()).toBe(start.lineId());
  });
});

describe('a search', () => {
  // Each row holds the query, whether it is a regular expression, the expected search texts, paths
  // that must match and paths that must not.
  test.each([
    ['foo -file:*.min', false, ['foo'], ['a/b'], ['a/b.min']],
    ['"a b" f:src', false, ['a b'], ['my/src/x'], ['lib/x']],
    ['"a b"', true, ['"a b"'], ['x'], []],
    ['a b\\"c', false, ['a b"c'], ['x'], []],
    ['a \\"b', false, ['a "b'], ['x'], []],
    ['"if: x"', false, ['if: x'], ['y'], []],
    ['profile: true', false, ['profile: true'], ['x'], []],
    ['self:x -f:y', false, ['self:x'], ['x'], ['y']],
    ['let f: a\\ f:b', false, ['let f: a f:b'], ['x'], []],
    ['file:my\\ dir', false, [], ['/my dir/x'], ['/mydir/x']],
    ['file:a.js x', false, ['x'], ['a.js'], ['abjs']],
    ['x file:APP', false, ['x'], ['app.js'], ['b.js']],
  ])('for %s (regular: %j) looks for %j', (query, isRegex, queries, matching, others) => {
    // The round trip through a plain object also proves that a stored configuration parses to the
    // same result.
    const config = SearchConfig.fromPlainObject(new SearchConfig(query, true, isRegex).toPlainObject());
    expect(config.queries()).toEqual(queries);
    expect([...matching, ...others].filter(path => config.filePathMatchesFileQuery(path))).toEqual(matching);
  });
});

test('each save completes, even if a newer one replaces it', async () => {
  const host = InspectorFrontendHostInstance;
  // With a silent host the three promises stay pending until the events below settle them.
  const save = vi.spyOn(host, 'save').mockImplementation(() => {});
  const manager = FileManager.instance({forceNew: true});
  // The second save of 'a' replaces the first, which therefore resolves to null, just as the
  // cancelled 'b' does.
  const [overtaken, saved, other] = ['a', 'a', 'b'].map(url => manager.save(url, '', true, false));
  host.events.dispatchEventToListeners('canceledSaveURL', 'b');
  host.events.dispatchEventToListeners('savedURL', {url: 'a', fileSystemPath: '/tmp/a'});
  expect(await Promise.all([overtaken, saved, other])).toEqual([null, {fileSystemPath: '/tmp/a'}, null]);
  save.mockRestore();
  // The built-in host answers before the call returns.
  expect(await manager.save('c', 'text', true, false)).toEqual({fileSystemPath: 'c'});
});

/*
 * Runs the persistence, overrides, breakpoint, search and snippet code against attached pages and
 * a Node program, with a sandboxed file system in place of folders on disk. Before each test the
 * sandbox is emptied and the models are created anew, so tests share the variables `models` and
 * `sandbox`, but no stored files. A typical test attaches to a target, waits until a file is
 * linked to its stored counterpart, commits an edit, and then checks what the page receives or
 * what the sandbox holds. Saving and linking finish some time after the call that starts them,
 * which is why many expectations poll.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {ProgressProxy} from '#core/common/async/Progress.ts';
import {Console} from '#core/common/events/Console.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SearchConfig} from '#models/workspace/SearchConfig.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {findSnippetsProject} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {SourcesSearchScope} from '#panels/sources/SourcesSearchScope.ts';
import {createPersistence} from '#testing/persistence.ts';
import {attachToNode, attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {DirectoryTree} from './DirectoryTree.ts';
import type {FileSystem} from './FileSystem.ts';

let models: ReturnType<typeof createPersistence>;
let sandbox: DirectoryTree;

beforeEach(async () => {
  createSettings();
  registerModels();
  // Subscribes before asking for the file system, so that the event can't be missed.
  const granted = host.events.once('fileSystemAdded');
  host.addFileSystem();
  await granted;
  const {root} = host.isolatedFileSystem('', '')!;
  sandbox = new DirectoryTree(root);
  // The stored files outlive a test. They must be gone before the models are created, or the
  // models could pick up files of an earlier test.
  for (const {fullPath, isDirectory} of await sandbox.entries(root)) {
    await (isDirectory ? sandbox.removeDirectory(fullPath) : sandbox.removeFile(fullPath));
  }
  models = createPersistence();
});
afterEach(() => vi.restoreAllMocks());

/**
 * Reads from the sandbox directly and not through the workspace, so a match proves that the text
 * has reached the storage.
 */
const stored = async (path: string) => (await sandbox.read(path)).text();
/**
 * Retries until the workspace knows the address, and rejects if that takes too long.
 */
const fileAt = (url: string) => vi.waitUntil(() => models.workspace.uiSourceCodeForURL(url));

/** Creates these files in the sandboxed file system, which acts as a folder that a native host has granted. */
async function addWorkspaceFolder(files: Record<string, string>, fileSystemPath = '/home/shop'): Promise<FileSystem> {
  // All files are written before the folder is announced below, so they exist when the project is
  // added. For 'js/a.js' the folder 'js' is created first; a name without a slash needs no folder.
  for (const [path, text] of Object.entries(files)) {
    if (path.includes('/')) {
      await sandbox.directory(path.slice(0, path.lastIndexOf('/')), {create: true});
    }
    await sandbox.write(path, new Blob([text]));
  }
  const added = models.workspace.once('ProjectAdded');
  const fileSystem = {type: '', fileSystemName: '', rootURL: '', fileSystemPath};
  host.events.dispatchEventToListeners('fileSystemAdded', {fileSystem});
  return (await added) as FileSystem;
}

test('a body is overridden for the page, and the original comes back when overrides are off', async () => {
  const {page} = await attachToPage({'index.html': '<script src="a.js?v=1"></script>', 'a.js': 'var from = "server"'});
  const file = await fileAt(`${page.origin}/a.js?v=1`);
  expect(await models.overrides.setupAndStartLocalOverrides(file, async () => {})).toBe(true);
  await vi.waitUntil(() => models.persistence.binding(file));
  // Characters outside ASCII show that the encoding survives both the storage and the replaced
  // response.
  file.setWorkingCopy('var from = "磁盘"');
  file.commitWorkingCopy();
  // Fetches again on each poll, because the page's script element has already run with the text
  // from the server.
  const received = () => page.evaluate("fetch('a.js?v=1').then(response => response.text())");
  await expect.poll(received).toBe('var from = "磁盘"');
  const [storedFile] = models.overrides.project()!.uiSourceCodes();
  await expect.poll(() => models.overrides.originalContentForUISourceCode(storedFile)).toBe('var from = "server"');

  moduleSetting('persistence-network-overrides-enabled').set(false);
  await expect.poll(received).toBe('var from = "server"');
  // Needs no polling: by the time the page receives the server's text again, the link must have
  // been dissolved too.
  expect(models.persistence.binding(storedFile)).toBe(null);
});

test('a source that a source map names is not stored in place of the script at its address', async () => {
  const map = {version: 3, sources: ['app.js'], sourcesContent: ['from = "source" as string'], mappings: 'AAAA'};
  // The source map is embedded as a data URL, so the site doesn't have to serve it as another
  // file.
  const script = `from = "server"\n//# sourceMappingURL=data:application/json,${encodeURIComponent(JSON.stringify(map))}`;
  const html = '<script src="app.js"></script><script src="b.js"></script>';
  const {page} = await attachToPage({'index.html': html, 'app.js': script, 'b.js': ''});
  await models.overrides.setupNewWorkspace();
  // The source named by the map and the script itself have the same address, so only the content
  // type tells them apart.
  const isSource = (file: UISourceCode) => file.contentType().isFromSourceMap();
  const source = await vi.waitUntil(() => models.workspace.uiSourceCodes().find(isSource));
  source.setWorkingCopy('from = "edited" as string');
  source.commitWorkingCopy();
  // Stores another script after the source was committed. If 'b.js' is then the only stored file,
  // the commit has created none.
  await models.overrides.setupAndStartLocalOverrides(await fileAt(`${page.origin}/b.js`), async () => {});
  expect([...models.overrides.project()!.uiSourceCodes()].map(file => file.name())).toEqual(['b.js']);

  const file = models.workspace.uiSourceCodes().find(file => file.url() === source.url() && !isSource(file))!;
  await models.overrides.setupAndStartLocalOverrides(file, async () => {});
  await vi.waitUntil(() => models.persistence.binding(file));
  // The script is linked with the text from the server, untouched by the edit of the source at the
  // same address.
  expect([models.persistence.binding(source), file.content()]).toEqual([null, script]);
});

test('a document whose text the browser has not kept is not replaced by an empty one', async () => {
  const {page} = await attachToPage({'index.html': ''});
  const file = await fileAt(`${page.origin}/`);
  // Stands for a browser that can no longer deliver the body. Storing an empty text instead would
  // make the page receive an empty document from then on.
  vi.spyOn(file.project(), 'requestFileContent').mockResolvedValue({error: 'not kept'});
  await models.overrides.setupNewWorkspace();
  expect(await models.overrides.setupAndStartLocalOverrides(file, async () => {})).toBe(false);
  expect([...models.overrides.project()!.uiSourceCodes()]).toEqual([]);
});

// The first pair stores the file 'api/users' and then needs a folder of that name for
// 'api/users/1'. The second pair meets the same conflict in reverse, with the folder first, and
// also with names that have to be encoded in a URL.
test.each([
  ['api/users', 'api/users/1'],
  ['用户/1', '用户'],
])('%s and %s are both overridden, although they need a file and a folder of the same name', async (...paths) => {
  const site = {'index.html': '', ...Object.fromEntries(paths.map(path => [path, `server ${path}`]))};
  const {page} = await attachToPage(site);
  const received = (path: string) => page.evaluate(`fetch('/${path}').then(response => response.text())`);
  for (const path of paths) {
    // Nothing in the page refers to this path, so a request is needed before the workspace lists a
    // file for it.
    await received(path);
    const file = await fileAt(`${page.origin}/${encodeURI(path)}`);
    expect(await models.overrides.setupAndStartLocalOverrides(file, async () => {})).toBe(true);
    await vi.waitUntil(() => models.persistence.binding(file));
    file.setWorkingCopy(`disk ${path}`);
    file.commitWorkingCopy();
  }
  // Checks both paths only after both were stored, so that the second override can't have damaged
  // the first unnoticed.
  for (const path of paths) {
    await expect.poll(() => received(path)).toBe(`disk ${path}`);
  }
});

test('headers are overridden also where a stored file takes the place of their folder', async () => {
  const {page} = await attachToPage({'index.html': '', 'api/users': '1', 'api/users/1': '2'});
  await page.evaluate("fetch('/api/users')");
  const {overrides} = models;
  // Stores the body of 'api/users' as a file, exactly where the headers for 'api/users/1' would
  // need a folder.
  await overrides.setupAndStartLocalOverrides(await fileAt(`${page.origin}/api/users`), async () => {});
  const url = `${page.origin}/api/users/1`;
  const file = (await overrides.getOrCreateHeadersUISourceCodeFromUrl(url))!;
  const rule = {applyTo: overrides.headerRuleNameFor(url), headers: [{name: 'x-from', value: 'disk'}]};
  file.setWorkingCopy(JSON.stringify([rule]));
  file.commitWorkingCopy();
  const received = () => page.evaluate(`fetch('${url}').then(response => response.headers.get('x-from'))`);
  await expect.poll(received).toBe('disk');
  // The lookup that doesn't create anything must find the same file, although it isn't stored at
  // the usual place.
  expect(overrides.getHeadersUISourceCodeFromUrl(url)).toBe(file);
});

test('stored overrides survive a second grant of the folder, and forgetting it', async () => {
  // Deliberately not awaited, so that the second request overlaps it. The earlier request then
  // resolves to null and the later one gets the folder.
  const first = models.fileSystemManager.addFileSystem('overrides');
  const folder = await models.fileSystemManager.addFileSystem('overrides');
  expect(await first).toBe(null);
  await models.overrides.project()!.createFile('h', 'a.js', 'kept');
  expect(await models.fileSystemManager.addFileSystem()).toBe(folder);
  // Forgets the project but leaves its files in the sandbox. Adding the folder again below
  // therefore has to find 'h/a.js' there.
  models.overrides.project()!.remove();
  expect(models.overrides.project()).toBe(null);
  await models.fileSystemManager.addFileSystem('overrides');
  expect((await (await fileAt('file:///overrides/h/a.js')).requestContent()).content).toBe('kept');
});

test('overrides with names that a workspace folder leaves out apply again after the folder was chosen anew', async () => {
  const site = {
    'index.html': '<script src="node_modules/lib.js"></script>',
    'node_modules/lib.js': 'var from = "server"',
  };
  const {page} = await attachToPage(site);
  const file = await fileAt(`${page.origin}/node_modules/lib.js`);
  await models.overrides.setupAndStartLocalOverrides(file, async () => {});
  await vi.waitUntil(() => models.persistence.binding(file));
  file.setWorkingCopy('var from = "disk"');
  file.commitWorkingCopy();
  // Forgetting the folder and adding it again makes the model list the stored files anew, instead
  // of relying on those it created itself.
  models.overrides.project()!.remove();
  await sandbox.directory('.git', {create: true});
  await sandbox.write('.git/config', new Blob(['']));

  await models.fileSystemManager.addFileSystem('overrides');
  const received = () => page.evaluate("fetch('node_modules/lib.js').then(response => response.text())");
  await expect.poll(received).toBe('var from = "disk"');
  // The file below 'node_modules' is listed, while 'config' in '.git' is not: overrides keep the
  // former name, but still leave out the latter.
  const names = [...models.overrides.project()!.uiSourceCodes()].map(stored => stored.name());
  expect(names).toEqual(['lib.js']);
});

test("an override that another window has stored is linked, and neither window's text is lost", async () => {
  const {page} = await attachToPage({'index.html': '<script src="a.js"></script>', 'a.js': '"server"'});
  const file = await fileAt(`${page.origin}/a.js`);
  await models.overrides.setupNewWorkspace();
  // Hides the imported `host` within this test. Here it is the first part of the stored path, the
  // folder for the page's origin.
  const host = models.overrides.rawPathFromUrl(file.url()).split('/')[0];
  await sandbox.directory(host, {create: true});
  // Written behind the models' back, as another window would do it, so they haven't heard of the
  // file when the edit is committed.
  await sandbox.write(`${host}/a.js`, new Blob(['"other window"']));
  file.setWorkingCopy('"edited"');
  file.commitWorkingCopy();
  const {fileSystem} = await vi.waitUntil(() => models.persistence.binding(file));
  // The stored text remains the content, and the edit is kept on top of it as an unsaved working
  // copy.
  expect([fileSystem.name(), fileSystem.content(), fileSystem.workingCopy()]).toEqual([
    'a.js',
    '"other window"',
    '"edited"',
  ]);
});

test('files are created, written, renamed and deleted in the folder', async () => {
  const project = await addWorkspaceFolder({'node_modules/x.js': '', 'build/y.js': ''});
  // Without a given name a free one is chosen. The calls run one after the other, so the second
  // finds 'NewFile' taken and gets 'NewFile1'.
  const files = [await project.createFile('新', null, 'a long text'), await project.createFile('新', null, '')];
  expect(files.map(file => file?.fullDisplayName())).toEqual(['shop/新/NewFile', 'shop/新/NewFile1']);
  const file = files[0]!;
  // Shorter than the first text, so leftovers of the old one would show up. The write isn't
  // awaited, so the renaming below must not lose it.
  file.setContent('short', false);
  // An empty name, a name with a slash and the name of the neighbouring file are all refused.
  for (const name of ['', 'a/b', 'NewFile1']) {
    expect(await file.rename(name)).toBe(false);
  }
  expect(await file.rename('购物 车.js')).toBe(true);
  expect([await stored('新/购物 车.js'), project.uiSourceCodeForURL(file.url())]).toEqual(['short', file]);

  files[1]!.remove();
  project.excludeFolder('file:///home/shop/build');
  // One file was removed, 'build' was excluded, and 'node_modules/x.js' is left out by default, so
  // only the renamed file remains.
  await expect.poll(() => [...project.uiSourceCodes()]).toEqual([file]);
  expect(project.fileSystem().isFileExcluded('/build/deep/z.js')).toBe(true);
});

test('a playlist is written as the text that it is, although browsers call it audio or an application', async () => {
  const file = await (await addWorkspaceFolder({})).createFile('', 'main.m3u8', '#EXTM3U');
  file?.setContent('#EXTM3U\n#EXT-X-ENDLIST', false);
  await expect.poll(() => stored('main.m3u8')).toBe('#EXTM3U\n#EXT-X-ENDLIST');
});

test('a write that fails is reported and leaves the text unsaved', async () => {
  const [file] = (await addWorkspaceFolder({'src/a.js': 'old'})).uiSourceCodes();
  vi.spyOn(console, 'error').mockReturnValue();
  // Takes the folder away without telling the model, so the write has no place to go.
  await sandbox.removeDirectory('src');
  file.setWorkingCopy('new');
  file.commitWorkingCopy();
  await expect.poll(() => Console.instance().messages().at(-1)?.text).toBe('shop/src/a.js could not be saved.');
  // The file has to stay dirty, because the working copy is now the only place that holds the new
  // text.
  expect([file.isDirty(), file.workingCopy()]).toEqual([true, 'new']);
});

test("a served script is paired with the folder's file of the same text; edits and breakpoints follow", async () => {
  const text = 'function add(a, b) {\n  return a + b;\n}';
  // Two files have the served text, and the path decides between them: 'js/a.js' matches the
  // served address, 'old/a.js' doesn't. 'js/b.js' is the opposite case, with the right path but
  // another text.
  await addWorkspaceFolder({'js/a.js': text, 'old/a.js': text, 'js/b.js': 'var b = 2'});
  const own = await fileAt('file:///home/shop/js/a.js');
  // Set while no page is attached, so it must move to the served script once the two are paired.
  // The condition identifies it there.
  await models.breakpointManager.setBreakpoint(own, 1, undefined, 'a > 1' as never, true, false, 'USER_ACTION');
  const html = '<script src="js/a.js"></script><script src="js/b.js"></script>';
  const {page} = await attachToPage({'index.html': html, 'js/a.js': text, 'js/b.js': 'var b = 1'});
  const served = await vi.waitUntil(() => models.persistence.network(own));
  expect(served.url()).toBe(`${page.origin}/js/a.js`);
  const breakpoints = () => models.breakpointManager.breakpointLocationsForUISourceCode(served);
  await expect.poll(() => breakpoints().map(({breakpoint}) => breakpoint.condition())).toEqual(['a > 1']);
  expect(models.persistence.binding(await fileAt(`${page.origin}/js/b.js`))).toBe(null);
  expect(['js', 'old'].map(name => models.persistence.filePathHasBindings(`file:///home/shop/${name}`))).toEqual([
    true,
    false,
  ]);

  served.setWorkingCopy(`${text}\n// edited`);
  expect(own.workingCopy()).toBe(`${text}\n// edited`);
  served.commitWorkingCopy();
  // A read can fail while the file is being replaced. The empty text then merely lets the poll go
  // on.
  await expect.poll(() => stored('js/a.js').catch(() => '')).toBe(`${text}\n// edited`);
});

test("a Node program's file belongs to the workspace folder, also while overrides are on", async () => {
  const text = 'setInterval(() => {}, 1000);';
  const {node} = await attachToNode(text, {waits: false});
  await models.overrides.setupNewWorkspace();
  await vi.waitUntil(() => models.overrides.active());
  // Uses the program's own folder, so that 'main.js' gets the same address as the running script.
  const folder = await addWorkspaceFolder({'main.js': text}, node.folder);
  const own = await vi.waitUntil(() => folder.uiSourceCodeForURL(node.url));
  const loaded = await vi.waitUntil(() => models.persistence.network(own));
  expect([loaded.url(), models.overrides.isUISourceCodeOverridable(loaded)]).toEqual([node.url, false]);
});

test('a search reads folders, snippets and unsaved text, and ends without a host that searches', async () => {
  // Expected are two matches in 'a.js', as case is ignored, and none from 'c.css', which the query
  // excludes.
  const project = await addWorkspaceFolder({'a.js': 'x\nneedle; Needle', 'b.js': '', 'c.css': 'needle'});
  const snippets = findSnippetsProject();
  const snippet = (await snippets.createFile('', null, 'a needle'))!;
  // Its text is stored a moment later.
  await expect.poll(() => snippets.requestFileContent(snippet)).toMatchObject({text: 'a needle'});
  // The stored file is empty, so its one match can only come from the unsaved text.
  project.uiSourceCodeForURL('file:///home/shop/b.js')!.setWorkingCopy('needle');
  const scope = new SourcesSearchScope();
  await new Promise<void>(resolve => scope.performIndexing(new ProgressProxy(null, resolve)));
  const found: Record<string, number> = {};
  const finished = vi.fn();
  await scope.performSearch(
    new SearchConfig('needle -file:*.css', true, false),
    new ProgressProxy(),
    result => Object.assign(found, {[result.label()]: result.matchesCount()}),
    finished,
  );
  expect(found).toEqual({'a.js': 2, 'b.js': 1, [snippet.name()]: 1});
  // The search must report its end exactly once, and as successful.
  expect(finished.mock.calls).toEqual([[true]]);
});

test('snippets get new names, and never one that is taken', async () => {
  const project = findSnippetsProject();
  const first = (await project.createFile('', null, '1'))!;
  // The surrounding spaces are dropped. As 'Script snippet #2' is now taken, the next snippet
  // becomes 'Script snippet #3'.
  expect(await first.rename(' Script snippet #2 ')).toBe(true);
  const second = (await project.createFile('', null, '2'))!;
  expect(await second.rename('Script snippet #2')).toBe(false);
  first.remove();
  await expect.poll(() => [...project.uiSourceCodes()].map(file => file.name())).toEqual(['Script snippet #3']);
  expect(await project.requestFileContent(first)).toEqual({
    error: "A snippet with name 'Script snippet #2' was not found",
  });
});

/*
 * Runs a real `NavigatorView` in the browser and compares its rows with lists of strings. Each
 * test starts with new models, a page target, an in-memory project and a view that is attached to
 * the document. Most changes are made to the project, the targets or the settings, so the tests
 * also cover the way from these events to the tree. What takes effect later, such as
 * ignore-listing, is polled for.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {experiments} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {rightClick} from '#testing/menus.ts';
import {setUpPage} from '#testing/page.ts';
import {createPersistence} from '#testing/persistence.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {NavigatorView} from './NavigatorView.ts';
import {uniqueFolderNames} from './uniqueFolderNames.ts';

const EXPERIMENTS = ['just-my-code', 'authored-deployed-grouping'];
// Done once for the whole file, so `afterEach` has to switch the experiments off again, or they
// would carry over into the next test.
for (const name of EXPERIMENTS) {
  experiments.register(name, name);
}

let view: NavigatorView;
let project: MemoryProject;
let models: ReturnType<typeof createPersistence>;
let page: ReturnType<typeof createTarget>['target'];

beforeEach(() => {
  // The settings come first, because the view reads the grouping in its constructor.
  setUpPage({'navigator-group-by-folder': true, 'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  registerModels();
  models = createPersistence();
  // The view adds its shortcut listener while it is constructed, so the registry has to be set up
  // by then.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  page = createTarget().target;
  project = new MemoryProject();
  // Gives the files a target, so that they are listed under their domain and not in a workspace
  // folder.
  NetworkProject.setTargetForProject(project, page);
  // `true` lets the view group by authored files, which one of the tests switches on.
  view = new NavigatorView('test', true);
  view.markAsRoot();
  view.show(document.body);
});

afterEach(() => {
  view.detach();
  for (const name of EXPERIMENTS) {
    experiments.setEnabled(name, false);
  }
});

const items = () => [...view.contentElement.querySelector('.navigator-tree')!.shadowRoot!.querySelectorAll('li')];
/**
 * The whole text has to match: 'src' does not find a row called 'a/src'.
 */
const item = (title: string) => items().find(row => row.textContent === title)!;
const add = (path: string, type = resourceTypes.Script) => project.add(`https://a.test/${path}`, '', type);

/** With all folders open; a dot for each level. */
function tree(): string[] {
  const describe = (element: TreeElement, indent: string): string[] => {
    // The folders stay open afterwards, so a test can call `tree` first to make sure that `item`
    // finds a nested row.
    element.expand();
    return [indent + element.titleAsText(), ...element.children().flatMap(child => describe(child, `${indent}.`))];
  };
  // The root has no row of its own and is reached as the parent of the first row. If there is no
  // row, the result is an empty list.
  const root = items()[0] && TreeElement.getTreeElementBylistItemNode(items()[0])!.parent!;
  return root?.children().flatMap(child => describe(child, '')) ?? [];
}

test('folders come first, then documents, scripts, style sheets and the rest, each in natural order', () => {
  // The first letters run against the expected order, so sorting by name alone would fail: a.png
  // has to come last.
  add('a.png', resourceTypes.Image);
  add('b.css', resourceTypes.Stylesheet);
  add('c10.js');
  // The star of an edited file must not affect its place, and 9 has to come before 10.
  add('c9.js').setWorkingCopy('edited');
  add('d.html', resourceTypes.Document);
  add('e%20f/g.js');
  // The result of a fetch is not listed at all, so it has no row in the expected tree.
  add('data.json', resourceTypes.Fetch);
  expect(tree()).toEqual(['a.test', '.e f', '..g.js', '.d.html', '.*c9.js', '.c10.js', '.b.css', '.a.png']);
});

test("Node's own modules lie in their folders, which can be ignore-listed", async () => {
  for (const name of ['internal/process/task', 'internal/url', 'url']) {
    project.add(`node:${name}`);
  }
  expect(tree()).toEqual(['node://', '.internal', '..process', '...task', '..url', '.url']);
  rightClick(item('process')).choose('Add directory to ignore list');
  // 'url' lies beside the folder 'process', so it has to stay unaffected.
  const isIgnored = (name: string) => models.ignoreListManager.isUserIgnoreListedURL(`node:internal/${name}`);
  await expect.poll(() => ['process/task', 'url'].map(isIgnored)).toEqual([true, false]);
});

test.each([['closed'], ['open']])('a chain of single folders, %s, splits where it gets a second child', state => {
  const deep = add('lib/x/y/z/deep.js');
  if (state === 'open') {
    // Selects the file while its folders share one row, so the split that follows has to carry the
    // selection along.
    view.revealUISourceCode(deep, true);
    expect(tree()).toEqual(['a.test', '.lib/x/y/z', '..deep.js']);
  }
  const middle = add('lib/x/middle.js');
  expect(tree()).toEqual(['a.test', '.lib/x', '..y/z', '...deep.js', '..middle.js']);
  expect(item('deep.js').classList.contains('selected')).toBe(state === 'open');

  project.removeUISourceCode(deep.url());
  expect(tree()).toEqual(['a.test', '.lib/x', '..middle.js']);
  project.removeUISourceCode(middle.url());
  expect(tree()).toEqual([]);
  // The same path is used again after the tree has become empty. A folder left over from before
  // would swallow the file.
  add('lib/x/again.js');
  expect(tree()).toEqual(['a.test', '.lib/x', '..again.js']);
});

test('a file that two projects have stays listed until both have lost it', () => {
  const other = new MemoryProject('other');
  NetworkProject.setTargetForProject(other, page);
  add('app.js');
  const twin = other.add('https://a.test/app.js');
  // The row was made for the file of this project, so the twin has to take it over.
  project.removeProject();
  expect(tree()).toEqual(['a.test', '.app.js']);
  expect(view.revealUISourceCode(twin)?.uiSourceCode).toBe(twin);
  other.removeProject();
  expect(tree()).toEqual([]);
});

test('a worker has a group, which follows its name and goes with it', () => {
  const {target} = createTarget({type: Type.Worker, name: 'first', parentTarget: page});
  NetworkProject.setTargetForProject(project, target);
  add('worker.js');
  // Renamed after the file was listed, so the group exists and has to be updated.
  target.setName('second');
  expect(tree()).toEqual(['second', '.a.test', '..worker.js']);
  // The test does not remove the file itself; the end of the target is enough to clear the group.
  target.dispose('test');
  expect(tree()).toEqual([]);
});

test('grouping follows the setting and the experiment; authored files keep their folders', () => {
  add('js/bundle.js');
  add('src/app.ts', resourceTypes.SourceMapScript);
  moduleSetting('navigator-group-by-folder').set(false);
  // The domain is gone and the bundle lies at the top, but the authored file keeps its folder
  // 'src'.
  expect(tree()).toEqual(['src', '.app.ts', 'bundle.js']);
  // Has no visible effect until the next line writes the setting, which rebuilds the tree with
  // both changes.
  experiments.setEnabled('authored-deployed-grouping', true);
  moduleSetting('navigator-group-by-folder').set(true);
  expect(tree()).toEqual(['Authored', '.a.test', '..src', '...app.ts', 'Deployed', '.a.test', '..js', '...bundle.js']);
});

test('a folder bears a mark only while all its files do', async () => {
  const marks = () => ['is-from-source-map', 'is-ignore-listed'].filter(name => item('src').classList.contains(name));
  add('src/app.ts', resourceTypes.SourceMapScript);
  // Called to open the folders, so that 'src' has a row to look at.
  tree();
  expect(marks()).toEqual(['is-from-source-map']);
  // Lands in the same folder as app.ts. One file that is not source-mapped is enough to take the
  // mark away.
  const deployed = add('src/app.js');
  expect(marks()).toEqual([]);
  project.removeUISourceCode(deployed.url());
  rightClick(item('src')).choose('Add directory to ignore list');
  await expect.poll(marks).toEqual(['is-from-source-map', 'is-ignore-listed']);

  experiments.setEnabled('just-my-code', true);
  // Serves to change the ignore list, on which the view builds its tree again, now without the
  // ignored app.ts.
  models.ignoreListManager.ignoreListAnonymousScripts();
  await expect.poll(tree).toEqual([]);
});

test('a copy has the bytes of a binary file; a file that cannot be read gives none', async () => {
  const createFile = vi.spyOn(project, 'createFile');
  const [image, gone] = [add('a.png', resourceTypes.Image), add('gone.js')];
  project.files.set(image.url(), new ContentData('/9j/AA==', true, 'image/png'));
  // The file stays in the workspace, but its content can no longer be read.
  project.files.delete(gone.url());
  await view.create(project, 'img', image);
  await view.create(project, 'img', gone);
  // A single call shows two things: the image is passed on as base64 with its flag, and nothing is
  // created for the unreadable file.
  expect(createFile.mock.calls).toEqual([['img', null, '/9j/AA==', true]]);
});

test('a refused name brings the field back with the old one', async () => {
  const node = view.revealUISourceCode(add('app.js'), true)!;
  const field = node.treeNode().titleElement as HTMLElement;
  const press = (key: string) =>
    field.dispatchEvent(new KeyboardEvent('keydown', {key, keyCode: key === 'Enter' ? 13 : 27}));
  const done = vi.fn();
  node.rename(done);
  field.textContent = 'refused.js';
  press('Enter');
  // The editing has to start again by itself before Escape can cancel it.
  await expect.poll(() => [field.textContent, field.isContentEditable]).toEqual(['app.js', true]);
  press('Escape');
  // One call in all: the refusal is not reported to the caller, the cancelling is.
  expect(done.mock.calls).toEqual([[false]]);
});

test('workspace folders get as much of their paths as tells them apart', () => {
  // Two folders end in 'src' and need their parent's name. The third is unique by its last name,
  // which is shown decoded.
  const urls = ['file:///w/a/src', 'file:///w/b/src', 'file:///w/my%20app'];
  expect(uniqueFolderNames(urls)).toEqual(['a/src', 'b/src', 'my app']);
});

/*
 * Runs a real SourcesView in the browser against in-memory projects and checks what tabs, editors
 * and forms do when files are edited, reloaded, bound or removed. The setup before each test
 * builds fresh settings, models, a target and one writable project, then shows the view; tests add
 * served projects where they need files that can't be written. Most tests open a file, change it
 * from one side, and look at the other side. Where the effect arrives later they poll, and where
 * they compare directly, the effect has to be there at once.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import {PersistenceBinding} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {setUpPage} from '#testing/page.ts';
import {createPersistence} from '#testing/persistence.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import type {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import type {HeadersView} from '../components/HeadersView.ts';
import {SwitchFileActionDelegate} from './editorActions.ts';
import {InplaceFormatterEditorAction} from './InplaceFormatterEditorAction.ts';
import {SourcesView} from './SourcesView.ts';
import type {UISourceCodeFrame} from './UISourceCodeFrame.ts';

let view: SourcesView;
let project: MemoryProject;
let models: ReturnType<typeof createPersistence>;
let target: ReturnType<typeof createTarget>['target'];

/** A project of files that were served, and so can't be written. */
function servedProject(id: string): MemoryProject {
  const served = new MemoryProject(id);
  served.canSetFileContent = () => false;
  NetworkProject.setTargetForProject(served, target);
  return served;
}

/**
 * Can be called again within a test, to have a new view built from settings that the test has just
 * changed. The earlier view is detached first; before the first test there is none.
 */
function showView(): void {
  view?.detach();
  view = new SourcesView();
  view.markAsRoot();
  view.element.style.cssText = 'position: absolute; inset: 0';
  view.show(document.body);
}

beforeEach(() => {
  setUpPage({
    'auto-pretty-print-minified': true,
    'inline-variable-values': true,
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
  });
  // The singletons are made anew, so that nothing registered or zoomed in one test carries over to
  // the next.
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  registerModels();
  models = createPersistence();
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  // The target has to exist before any project is tied to it, here and in servedProject.
  target = createTarget().target;
  project = new MemoryProject();
  NetworkProject.setTargetForProject(project, target);
  showView();
});

afterEach(() => view.detach());

const tabCount = () => (view.editorContainer.view as TabbedPane).tabIds().length;
const textOf = (frame: UISourceCodeFrame) => frame.textEditor.state.sliceDoc();
/**
 * Inserts at the very start by a transaction, not by key presses. A test that depends on how the
 * editor treats real keys uses userEvent instead.
 */
const type = (frame: UISourceCodeFrame, insert: string) => frame.textEditor.dispatch({changes: {from: 0, insert}});
const find = (frame: UISourceCodeFrame, selector: string) => [
  ...frame.textEditor.editor.dom.querySelectorAll(selector),
];

async function open(file: UISourceCode): Promise<UISourceCodeFrame> {
  view.showSourceLocation(file);
  const frame = view.currentSourceFrame()!;
  // Having content isn't enough: copies of a script share a frame, which may still hold the text
  // of the file that it showed before.
  await expect.poll(() => frame.contentSet && frame.uiSourceCode() === file).toBe(true);
  return frame;
}

test('edits go to the working copy, and changes of the working copy to the editor', async () => {
  const file = project.add('https://a.test/app.js', 'one;\r\ntwo;');
  const frame = await open(file);
  type(frame, 'zero;');
  // The line break stays "\r\n" on the way through the editor, so an edit of the first line
  // doesn't alter the others.
  expect(file.workingCopy()).toBe('zero;one;\r\ntwo;');
  file.resetWorkingCopy();
  await expect.poll(() => textOf(frame)).toBe('one;\r\ntwo;');
  // Taking over the text of the file must not count as an edit, or the reset file would be dirty
  // again.
  expect(file.isDirty()).toBe(false);
});

// The bar marks the cursor in the text before and after, and is taken out of both. In the first
// row the cursor goes from offset 5 to 10, because "zero" and its line break add 5 characters
// above it. In the last row no line survives; the 99 lines above have 13 characters in both texts,
// so offset 1287 is expected to stay.
test.each([
  ['above its word', 'one\nt|wo', 'zero\none\nt|wo'],
  ['below its word', 'one\nt|wo', 'one\nt|wo\nthree'],
  ['above and below its word', 'one\nt|wo\nthree', 'zero\none\nt|wo\n3, four'],
  ['just above its line', 'one\n|two', 'one\nzero\n|two'],
  ['from the cursor on', 'one|', 'one|\ntwo'],
  ['around and in its line', 'one\nf(two|);\n3', 'zero\none\n\nlet x = f(two|);\nthree'],
  ['wholly', `${'const a = 1;\n'.repeat(99)}|a();\nb();`, `${'let b = [2];\n'.repeat(99)}|c;\nd;`],
])('the cursor stays in its place when the text is changed elsewhere, %s', async (_, before, after) => {
  const file = project.add('https://a.test/app.js', before.replace('|', ''));
  const frame = await open(file);
  frame.textEditor.dispatch({selection: {anchor: before.indexOf('|')}});
  const text = after.replace('|', '');
  file.setContent(text, false);
  const head = () => frame.textEditor.state.selection.main.head;
  // Text and cursor are compared as a pair, so that the new text with a cursor in the wrong place
  // doesn't pass.
  await expect.poll(() => [textOf(frame), head()]).toEqual([text, after.indexOf('|')]);
});

test('a pretty-printed script is read-only; an edit of a pretty-printed style sheet makes that its text', async () => {
  const served = servedProject('served');
  // One line of 1200 characters, which is pretty-printed on opening because the setup turns that
  // setting on.
  const script = await open(served.add('https://a.test/min.js', 'a();'.repeat(300)));
  expect([script.pretty, script.canEditSource()]).toEqual([true, false]);
  await script.setPretty(false);
  expect(script.canEditSource()).toBe(true);

  served.mime = 'text/css';
  const sheet = await open(served.add('https://a.test/min.css', 'a{top:0}'.repeat(300), resourceTypes.Stylesheet));
  expect(sheet.editorLocationToUILocation(5, 0).lineNumber).toBe(0);
  type(sheet, 'b');
  expect(sheet.editorLocationToUILocation(5, 0).lineNumber).toBe(5);
  expect(sheet.uiSourceCode().workingCopy()).toBe(textOf(sheet));
});

test('a script that a second target loads becomes read-only, and says why once somebody types', async () => {
  const frame = await open(servedProject('page').add('https://a.test/app.js', 'one;'));
  // Adding the same URL in another project is enough; the second copy is never opened. The frame
  // has to be read-only right after that, without a wait.
  servedProject('worker').add('https://a.test/app.js', 'one;');
  expect(frame.canEditSource()).toBe(false);
  frame.focus();
  // Real key presses are needed here, since the hint answers an attempt to type. The text checked
  // at the end shows that neither letter got in.
  await userEvent.keyboard('xy');
  const hints = () => find(frame, '.cm-panel').map(({shadowRoot}) => shadowRoot?.textContent);
  await expect.poll(hints).toEqual([expect.stringContaining('Several frames or workers have loaded this script')]);
  expect(textOf(frame)).toBe('one;');
});

test('messages show on their lines, beyond the end on the last, and go with an edit', async () => {
  const file = project.add('https://a.test/app.js', 'one;\ntwo;\nthree;');
  // Added before the file is opened, unlike the next two, so both ways for a message to reach the
  // editor are covered.
  file.addLineMessage('Warning', 'far away', 99, 99);
  const frame = await open(file);
  file.addLineMessage('Issue', 'an issue', 0, 2);
  const error = file.addLineMessage('Error', 'an error', 0, 1);
  // Gives two values for a line: the underlined text and the number of icons.
  const marks = () =>
    find(frame, '.cm-line').map(line => [
      [...line.querySelectorAll('.cm-waveUnderline')].map(({textContent}) => textContent).join(''),
      line.querySelectorAll('.cm-messageIcon > *').length,
    ]);
  expect(marks().flat()).toEqual(['ne;', 2, '', 0, '', 1]);
  file.removeMessage(error);
  // Without the error, the underline shrinks to the part that the issue covers.
  expect(marks()[0]).toEqual(['e;', 1]);
  type(frame, 'x');
  expect(find(frame, '.cm-messageIcon')).toEqual([]);
});

test('profiles show their figures beside the lines while there are any', async () => {
  const file = project.add('https://a.test/app.js', 'one;\ntwo;\nthree;');
  // This figure is set before the editor exists and the memory figures after it, so both the
  // initial and the later drawing are tested.
  file.setDecorationData('performance', new Map([[2, 12.34]]));
  const frame = await open(file);
  // The keys are line numbers that start at 1, hence the index plus one.
  file.setDecorationData('memory', new Map([1_500_000, 25_000_000, 2048].map((bytes, index) => [index + 1, bytes])));
  const figures = () => find(frame, '.cm-profileMarker').map(({textContent}) => textContent);
  await expect.poll(figures).toEqual(['1.5MB', '25MB', '2kB', '12.3ms']);
  file.setDecorationData('memory', undefined);
  await expect.poll(figures).toEqual(['12.3ms']);
});

test('copies of a script share one read-only tab, which outlives the copy that it shows', async () => {
  const [first, second] = [servedProject('first'), servedProject('second')];
  const [original, copy] = [first, second].map(served => served.add('https://a.test/app.js', 'one;'));
  const frame = await open(original);
  // The same frame comes back, but open() has waited until it shows the copy. Removing the copy's
  // project below therefore takes away the very file on display, and the frame must fall back to
  // the original.
  expect(await open(copy)).toBe(frame);
  expect([tabCount(), frame.canEditSource()]).toEqual([1, false]);
  second.removeProject();
  expect([frame.isShowing(), frame.uiSourceCode(), view.currentUISourceCode()]).toEqual([true, original, original]);
});

test.each(['before', 'after'])('a file that is opened %s a reload has replaced it shows the new text', async when => {
  const url = 'https://a.test/app.js';
  const old = servedProject('old');
  const found = old.add(url, 'one;');
  old.removeProject();
  // Without its stored files, the removed project can't deliver the old text any more, so the view
  // can't pass by showing what it had.
  old.files.clear();
  const addNew = () => servedProject('new').add(url, 'two;');
  // In the "after" case the new file is there before the outdated one is asked for. In the
  // "before" case the old file is shown first, fails to load, and is then replaced in its tab.
  let file = when === 'after' ? addNew() : found;
  view.showSourceLocation(found);
  if (when === 'before') {
    await expect.poll(() => view.currentSourceFrame()!.hasLoadError()).toBe(true);
    file = addNew();
  }
  await expect.poll(() => textOf(view.currentSourceFrame()!)).toBe('two;');
  expect([tabCount(), view.currentUISourceCode(), view.currentSourceFrame()!.canEditSource()]).toEqual([1, file, true]);
});

test('what is typed into a file of a page that was left stays when the page comes back', async () => {
  const served = servedProject('served');
  const file = served.add('https://a.test/app.js', 'one;');
  served.removeProject();
  // The stored files weren't cleared here, so the file still loads although its project is gone,
  // and can be typed into.
  type(await open(file), 'zero;');
  // The returning file has the same project id and URL but only the saved text. The frame must not
  // take that over and lose the edit.
  servedProject('served').add(file.url(), 'one;');
  expect(textOf(view.currentSourceFrame()!)).toBe('zero;one;');
});

test("a served file's tab and frame go over to the file that it is bound to", async () => {
  const served = servedProject('served').add('https://a.test/app.js', 'one;');
  const own = project.add('file:///w/app.js', 'one;');
  const frame = await open(served);
  // The served file comes first in a binding, the file that it is bound to second.
  await models.persistence.addBinding(new PersistenceBinding(served, own));
  await expect.poll(() => frame.uiSourceCode()).toBe(own);
  expect([tabCount(), view.currentSourceFrame(), view.currentUISourceCode()]).toEqual([1, frame, own]);
});

test('a file gets its tab back from its copy in a target when the two are bound', async () => {
  const own = project.add('file:///w/app.js', 'one;');
  const frame = await open(own);
  // Both files have the same URL, so opening the loaded one takes over the frame of the other. The
  // binding then has to hand it back without adding a tab.
  const loaded = servedProject('served').add('file:///w/app.js', 'one;');
  expect(await open(loaded)).toBe(frame);
  await models.persistence.addBinding(new PersistenceBinding(loaded, own));
  await expect.poll(() => frame.uiSourceCode()).toBe(own);
  expect([tabCount(), view.currentUISourceCode()]).toEqual([1, own]);
});

test('closing all asks about each unsaved file and stops at the first that is kept', async () => {
  const files = ['a', 'b', 'c', 'd'].map(name => project.add(`https://a.test/${name}.js`));
  for (const file of files) {
    await open(file);
  }
  for (const file of files.slice(1)) {
    file.setWorkingCopy('edited');
  }
  // The first question is answered with yes, and later ones with no. File a is unedited and closes
  // unasked, b is asked about and closes, c is asked about and stays, and d is never reached: two
  // questions, two tabs left.
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(true).mockReturnValue(false);
  view.editorContainer.closeAllFiles();
  expect([confirm.mock.calls.length, tabCount(), view.currentUISourceCode()]).toEqual([2, 2, files[2]]);
  // Agreeing to close b also throws its edit away, so it is clean afterwards, while c and d keep
  // theirs.
  expect(files.map(file => file.isDirty())).toEqual([false, false, true, true]);
  confirm.mockRestore();
});

test('viewed files get their tabs back; the latest is selected, and unknown entries are skipped', () => {
  const entry = (name: string, resourceTypeName = 'script') => ({url: `https://a.test/${name}.js`, resourceTypeName});
  // Has to be set before the view is built anew, since the one from the setup started with no such
  // entries.
  Settings.instance()
    .createLocalSetting<unknown[]>('previously-viewed-files', [])
    .set([entry('d', 'unknown'), entry('b'), entry('c'), entry('a')]);
  showView();
  const [, b] = ['a', 'b', 'c', 'd'].map(name => project.add(`https://a.test/${name}.js`));
  // File d exists, but its entry has an unknown type, so three tabs remain. The first usable entry
  // is b, which is selected although a was added earlier.
  expect([tabCount(), view.currentUISourceCode()]).toEqual([3, b]);
});

test('tabs return to their places, in whatever order their files come back', async () => {
  const [a, b, c] = ['a', 'b', 'c'].map(name => project.add(`https://a.test/${name}.js`));
  for (const file of [c, a, b]) {
    await open(file);
  }
  for (const file of [a, b, c]) {
    project.removeUISourceCode(file.url());
  }
  // The files return as b, a, c, with a new one opened in between. The old tabs still line up as
  // they were opened, c, a, b, and the new one follows them.
  project.add(b.url());
  await open(project.add('https://a.test/new.js'));
  project.add(a.url());
  project.add(c.url());
  const frames = view.editorContainer.fileViews() as UISourceCodeFrame[];
  expect(frames.map(frame => frame.uiSourceCode().name())).toEqual(['c.js', 'a.js', 'b.js', 'new.js']);
});

test('jumps of the cursor are walked back and forth, and move with the text', async () => {
  const frame = await open(project.add('https://a.test/app.js', 'x'.repeat(30)));
  for (let anchor = 1; anchor <= 25; anchor++) {
    frame.textEditor.dispatch({selection: {anchor}, userEvent: 'select.pointer'});
  }
  // Carries no user event, so it isn't a jump itself, but shifts the stored places by 100.
  type(frame, '.'.repeat(100));
  const after = (move: 'rollback' | 'rollover', times: number) => {
    for (let count = 0; count < times; count++) {
      view.historyManager[move]();
    }
    return frame.textEditor.state.selection.main.head;
  };
  // Of the 25 jumps the last 20 are kept, 6 to 25, now at 106 to 125. The moves build on one
  // another: one back gives 124, thirty back stop at 106, two forward give 108, and thirty forward
  // stop at 125.
  expect([after('rollback', 1), after('rollback', 30), after('rollover', 2), after('rollover', 30)]).toEqual([
    124, 106, 108, 125,
  ]);
});

test('a formatting result is dropped when the text has changed meanwhile', async () => {
  const file = project.add('https://a.test/app.js', 'a=1');
  const frame = await open(file);
  const action = new InplaceFormatterEditorAction(view);
  const formatting = action.format();
  // The edit has to come after the action has read the working copy, or it would simply be
  // formatted too. The action first awaits the file's content, so this waits for a request of the
  // same content that starts a little later.
  await new Promise(resolve => queueMicrotask(() => file.requestContentData().then(resolve)));
  type(frame, 'b');
  await formatting;
  expect(file.workingCopy()).toBe('ba=1');
  await action.format();
  expect(file.workingCopy()).toBe('ba = 1\n');
});

test('switching cycles through the files of one name in one folder', () => {
  const [log, text, markdown, alone] = ['notes.log', 'notes.txt', 'Notes.md', 'x/notes.js'].map(path =>
    project.add(`https://a.test/${path}`),
  );
  // The three names differ in extension and one also in case, yet form one cycle: log, text,
  // markdown and back to log. The file in the folder x has no partner, which gives null.
  expect([log, text, markdown, alone].map(SwitchFileActionDelegate.nextFile)).toEqual([text, markdown, log, null]);
});

test('a ".headers" file is a form that keeps unknown fields, and is left alone when it does not parse', async () => {
  const headers = [1, 3].map(number => ({name: `header-name-${number}`, value: 'v'}));
  const file = project.add('https://a.test/.headers', JSON.stringify([{note: 1, applyTo: '*', headers}]));
  view.showSourceLocation(file);
  const form = (view.visibleView() as HeadersView).getComponent().shadowRoot!;
  await expect.poll(() => form.querySelector('.add-header')).not.toBeNull();
  form.querySelector<HTMLElement>('.add-header')!.click();
  const added = {name: 'header-name-2', value: 'header value'};
  // The first add button puts the new header right after the first one. Numbers 1 and 3 are taken,
  // so its name gets 2.
  expect(JSON.parse(file.content())).toEqual([{note: 1, applyTo: '*', headers: headers.toSpliced(1, 0, added)}]);

  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Valid JSON, but not the list that the form expects, so it counts as not parsing too.
  file.addRevision('{}');
  await expect.poll(() => form.textContent).toContain("Error when parsing '.headers'.");
  expect(file.workingCopy()).toBe('{}');
  error.mockRestore();
});

test('a click beside a header whose name was cleared removes no other one', async () => {
  const headers = ['a', 'b', 'c', 'd'].map(name => ({name, value: name}));
  const file = project.add('https://a.test/.headers', JSON.stringify([{applyTo: '*', headers}]));
  view.showSourceLocation(file);
  const form = (view.visibleView() as HeadersView).getComponent().shadowRoot!;
  const clearAndRemove = async (cleared: number, removed: number) => {
    await expect.poll(() => form.querySelectorAll('.header-name').length).toBeGreaterThan(removed);
    const field = form.querySelectorAll<HTMLElement>('.header-name')[cleared];
    field.focus();
    await userEvent.keyboard('{Backspace}');
    // The delay keeps the mouse button down for a while. Pressing it takes the focus from the
    // cleared field, and the form can redraw before the button is released over what may by then
    // be another header's row.
    await userEvent.click(form.querySelectorAll('.remove-header')[removed], {delay: 100});
    return JSON.parse(file.content())[0].headers.map(({name}: {name: string}) => name);
  };
  // In the first call the cleared header is also the one clicked, so just a goes and b must
  // survive. In the second, b is cleared and c clicked, so both go and d is left.
  expect(await clearAndRemove(0, 0)).toEqual(['b', 'c', 'd']);
  expect(await clearAndRemove(0, 1)).toEqual(['d']);
});

test('the field that is clicked after a header name was cleared stays the one that is edited', async () => {
  const headers = ['a', 'b', 'c'].map(name => ({name, value: name}));
  const file = project.add('https://a.test/.headers', JSON.stringify([{applyTo: '*', headers}]));
  view.showSourceLocation(file);
  const form = (view.visibleView() as HeadersView).getComponent().shadowRoot!;
  const names = () => [...form.querySelectorAll<HTMLElement>('.header-name')];
  await expect.poll(() => names().length).toBe(3);
  names()[0].focus();
  await userEvent.keyboard('{Backspace}');
  await userEvent.click(names()[1]);
  // Waits until the cleared header has gone, so that the keys below arrive after the rows have
  // moved up under the focused field.
  await expect.poll(() => names().length).toBe(2);
  await userEvent.keyboard('x{Escape}');
  // Escape takes back the typed x, so b and c must come out exactly as they were.
  expect(JSON.parse(file.content())[0].headers).toEqual(headers.slice(1));
});

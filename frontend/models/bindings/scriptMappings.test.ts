/*
 * Checks how scripts, source maps and page resources become files of the workspace, how positions
 * are translated between them, and what the ignore list tells the debugger. Before each test a
 * target is created for a page with one inner frame, whose two documents are files from the start.
 * The tests then parse scripts or emit protocol events, and look at the files, the translated
 * places or the requests that the peer has recorded. Much of this happens asynchronously, so a
 * test has to wait for the peer or for a visible result before it compares.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting, type RegExpSetting} from '#core/common/settings/Settings.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {SearchConfig} from '#models/workspace/SearchConfig.ts';
import {type Bindings, createBindings} from '#testing/bindings.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {lineMapURL, parseMappedScript, parseScript} from '#testing/scripts.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {LiveLocationPool} from './LiveLocation.ts';
import {NetworkProject, NetworkProjectManager} from './NetworkProject.ts';

const SITE = 'https://a.test';

let bindings: Bindings;
let target: Target;
let peer: ProtocolPeer;
let model: DebuggerModel;

beforeEach(async () => {
  createSettings();
  registerModels();
  bindings = createBindings();
  // The loader id equals the frame id, so a navigation that brings another loader id stands for a
  // new document.
  const frame = (id: string, parentId?: string) => ({
    id,
    parentId,
    loaderId: id,
    url: `${SITE}/${id}.html`,
    mimeType: 'text/html',
  });
  const frameTree = {
    frame: frame('page'),
    resources: [],
    childFrames: [{frame: frame('inner', 'page'), resources: []}],
  };
  // The answer is in place before the target is created, so it is there whenever the frame tree is
  // asked for. Waiting for the peer below lets the documents of both frames become files before a
  // test begins.
  peer = new ProtocolPeer().on('Page.getResourceTree', {frameTree});
  target = createTarget({peer}).target;
  model = target.model(DebuggerModel)!;
  await peer.settled();
});

/**
 * Despite the assertion the result can be null, and several tests rely on that to show that a file
 * is gone.
 */
const fileAt = (path: string) => bindings.workspace.uiSourceCodeForURL(`${SITE}/${path}`)!;
const placeOf = async (script: Script, line: number, column = 0) =>
  (
    await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(
      script.debuggerModel.createRawLocation(script, line, column),
    )
  )?.linkText(true, true);

describe('positions', () => {
  const inline = {startLine: 3, startColumn: 10, endLine: 9};

  // Each row has a path, extra event fields, a raw position and the expected place. Without a file
  // for the document, the script gets its own one and the start is subtracted: 3,15 becomes 0,5,
  // shown as 1:6. A script that names itself already counts from its own start. For the
  // live-edited copy the start is added instead: 0,4 becomes 3,14, shown as 4:15.
  test.each<[string, string, object, [number, number], string]>([
    ['a loaded script', 'app.js', {}, [4, 2], 'app.js:5:3'],
    ['an anonymous script', '', {}, [4, 2], 'VMs:5:3'],
    ['an inline script', 'page.html', inline, [3, 15], 'page.html:4:16'],
    ['an inline script without its document', 'gone.html', inline, [3, 15], 'VMs gone.html:1:6'],
    ['an inline script that names itself', 'own.js', {...inline, hasSourceURL: true}, [0, 4], 'own.js:1:5'],
    [
      'a live-edited copy in a document',
      'own.js',
      {...inline, hasSourceURL: true, isLiveEdit: true, embedderName: `${SITE}/page.html`},
      [0, 4],
      'page.html:4:15',
    ],
  ])('of %s map to a file and back', async (_, path, event, [line, column], place) => {
    const binding = bindings.debuggerWorkspaceBinding;
    // An empty path must stay an empty URL, as the site's address would no longer make the script
    // anonymous. The fixed id makes names such as "VMs" predictable.
    const script = parseScript(target, path && `${SITE}/${path}`, {scriptId: 's', ...event});
    expect(await placeOf(script, line, column)).toBe(place);
    const rawLocation = model.createRawLocation(script, line, column);
    const {uiSourceCode, lineNumber, columnNumber = 0} = (await binding.rawLocationToUILocation(rawLocation))!;
    expect(await binding.uiLocationToRawLocations(uiSourceCode, lineNumber, columnNumber)).toEqual([rawLocation]);
    // The range ends on the following line, where the start column of an inline script no longer
    // matters: column 1 stays column 1 in the script.
    const range = new TextRange(lineNumber, columnNumber, lineNumber + 1, 1);
    expect(await binding.uiLocationRangeToRawLocationRanges(uiSourceCode, range)).toEqual([
      {start: rawLocation, end: model.createRawLocation(script, line + 1, 1)},
    ]);
  });

  test('in a file of a second target are found there', async () => {
    const worker = createTarget({parentTarget: target, type: Type.Worker}).target;
    const script = parseScript(worker, `${SITE}/worker.js`);
    // The file belongs to the worker, so the range has to come from the worker's model and not
    // from that of the page.
    const [{start}] = await bindings.debuggerWorkspaceBinding.uiLocationRangeToRawLocationRanges(
      fileAt('worker.js'),
      new TextRange(0, 0, 1, 0),
    );
    expect(start.script()).toBe(script);
    await peer.settled();
    worker.dispose('ended');
    // Project ids contain the id of their target, which shows that none of the worker's projects
    // outlives it.
    expect(bindings.workspace.projects().filter(project => project.id().includes(worker.id()))).toEqual([]);
  });

  test('move from the script over a placeholder into the source, and back', async () => {
    const script = parseScript(target, `${SITE}/app.js`);
    const places: unknown[] = [];
    await bindings.debuggerWorkspaceBinding.createLiveLocation(
      model.createRawLocation(script, 0),
      async location => void places.push((await location.uiLocation())?.linkText()),
      new LiveLocationPool(),
    );
    model.setSourceMapURL(script, lineMapURL(['app.ts']));
    await vi.waitUntil(() => places.at(-1) === 'app.ts:11');
    // This content is no valid source map, so the location has to return to the script itself.
    model.setSourceMapURL(script, 'data:,no map');
    await vi.waitUntil(() => places.at(-1) === 'app.js:1');
    // The set drops repeated places but keeps the order in which they first appeared, so extra
    // updates don't matter.
    expect([...new Set(places)]).toEqual(['app.js:1', 'app.js:sourcemap:1', 'app.ts:11']);
    expect(bindings.workspace.uiSourceCodesForProjectType('service')).toEqual([]);
    expect(fileAt('app.ts')).toBeNull();
  });
});

describe('files', () => {
  test('of a source are shared by compatible maps; otherwise the newest script gets the file', async () => {
    const parse = (name: string, text: string) =>
      parseMappedScript(target, `${SITE}/${name}.js`, ['shared.ts'], {sourcesContent: [text]});
    const scripts = () => bindings.debuggerWorkspaceBinding.scriptsForUISourceCode(fileAt('shared.ts'));
    const [a, b] = [await parse('a', 'é'), await parse('b', 'é')];
    // Both maps embed the same content, so they share the file. The newer script comes first.
    expect(scripts()).toEqual([b, a]);
    // The size is in bytes: the single character takes two in UTF-8.
    expect((await fileAt('shared.ts').requestMetadata())?.contentSize).toBe(2);
    model.sourceMapManager().detachSourceMap(b);
    expect(scripts()).toEqual([a]);
    // The different content can't share the file. The newest script takes it over, and the older
    // one falls back to its own file.
    const c = await parse('c', 'other');
    expect([await placeOf(a, 0), await placeOf(c, 0)]).toEqual(['a.js:1:1', 'shared.ts:11:1']);
    expect(await fileAt('shared.ts').requestContentData()).toMatchObject({text: 'other'});
    // The map of an older script may load later.
    model.setSourceMapURL(a, lineMapURL(['shared.ts', 'own.ts'], {sourcesContent: ['é', '']}));
    // This source is only in the new map of the older script, so its file shows that the map has
    // been processed. Without the wait, the check below could pass before anything had a chance to
    // replace the content.
    await vi.waitUntil(() => fileAt('own.ts'));
    expect(await fileAt('shared.ts').requestContentData()).toMatchObject({text: 'other'});
  });

  test('of scripts go to the newest with that URL, and end with the page', async () => {
    const [old, fresh] = ['old', 'new'].map(scriptId => parseScript(target, `${SITE}/app.js`, {scriptId}));
    // The older script isn't lost: it moves to a file of its own, named after its id.
    expect([await placeOf(old, 0), await placeOf(fresh, 0)]).toEqual(['VMold app.js:1:1', 'app.js:1:1']);
    // Clearing the global object removes the files of scripts, while the documents of the two
    // frames stay.
    model.globalObjectCleared();
    expect(bindings.workspace.uiSourceCodes().map(file => file.name())).toEqual(['inner.html', 'page.html']);
  });

  test('of replaced WebAssembly modules are not treated as editable scripts', async () => {
    // Both modules are parsed, though just the replaced one is kept for the check. Its file must
    // still have the WebAssembly type, not that of a script.
    const [old] = ['old', 'new'].map(scriptId =>
      parseScript(target, `${SITE}/app.wasm`, {scriptId, scriptLanguage: 'WebAssembly', codeOffset: 8}),
    );
    const place = await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(
      old.debuggerModel.createRawLocation(old, 0, 8),
    );
    expect([place?.uiSourceCode.name(), place?.uiSourceCode.mimeType()]).toEqual([
      'VMold app.wasm',
      'application/wasm',
    ]);
  });

  test('follow the address of the page if their URL is relative; the others keep their edits', () => {
    parseScript(target, 'own.js', {hasSourceURL: true});
    parseScript(target, `${SITE}/app.js`);
    fileAt('app.js').setWorkingCopy('unsaved');
    // The relative name is resolved against the new address, so own.js moves into the shop folder.
    // The file with an absolute URL must not be created again, since its unsaved text would be
    // lost.
    target.setInspectedURL(`${SITE}/shop/page.html`);
    expect([fileAt('own.js'), fileAt('shop/own.js')?.name(), fileAt('app.js').workingCopy()]).toEqual([
      null,
      'own.js',
      'unsaved',
    ]);
  });

  test('of resources last while a frame uses them', () => {
    const tree = target.model(ResourceTreeModel)!;
    const load = (frameId: string, url: string, mimeType: string) =>
      tree
        .frameForId(frameId)!
        .addResource(new Resource(tree, null, url, '', frameId, '', resourceTypes.Image, mimeType, null, null));
    const events: string[] = [];
    for (const name of ['FrameAttributionAdded', 'FrameAttributionRemoved'] as const) {
      NetworkProjectManager.instance().addEventListener(name, ({data}) => events.push(`${name} ${data.frame.id}`));
    }
    // Two frames load the same image twice. This makes one file, and the repeated loads add no
    // attribution: the inner frame is reported once.
    for (const frameId of ['page', 'inner', 'inner', 'page']) {
      load(frameId, `${SITE}/logo.png`, 'image/png');
    }
    // Neither of these becomes a file: an image that arrived as HTML, and a data URL.
    load('page', `${SITE}/missing.png`, 'text/html');
    load('page', 'data:image/png;base64,', 'image/png');
    expect(bindings.workspace.uiSourceCodes().map(file => file.name())).toEqual([
      'inner.html',
      'page.html',
      'logo.png',
    ]);
    // One detachment ends the attribution to the inner frame, although it loaded the image twice.
    // The file stays because the page still uses it.
    peer.emit('Page.frameDetached', {frameId: 'inner', reason: 'remove'});
    expect(NetworkProject.framesForUISourceCode(fileAt('logo.png')).map(({id}) => id)).toEqual(['page']);
    expect(events).toEqual(['FrameAttributionAdded inner', 'FrameAttributionRemoved inner']);
    // The new loader id replaces the document of the last frame that used the image, so its file
    // goes too.
    peer.emit('Page.frameNavigated', {
      frame: {id: 'page', loaderId: 'next', url: `${SITE}/next.html`},
      type: 'Navigation',
    });
    expect(fileAt('logo.png')).toBeNull();
  });

  test('of providers are named, searched with all queries, and report what cannot be loaded', async () => {
    const project = new ContentProviderBasedProject(bindings.workspace, 'own', 'network', '', false);
    const add = (path: string, text: string) =>
      project.addContentProvider(
        `${SITE}/${path}`,
        StaticContentProvider.fromString(path, resourceTypes.Script, text),
        'text/javascript',
      );
    // Escapes in a path are decoded for display, but an invalid one such as %zz is kept as it is
    // instead of failing.
    const files = [add('a%20b/both.js', 'two\none two'), add('%zz/one.js', 'one')];
    expect(files.map(file => file.fullDisplayName())).toEqual(['a.test/a b/both.js', 'a.test/%zz/one.js']);
    const progress = {setTotalWork() {}, incrementWorked() {}, done: vi.fn()};
    const found = await project.findFilesMatchingSearchRequest(
      new SearchConfig('"one""two"', true, false),
      files,
      progress as never,
    );
    expect([...found.keys()]).toEqual([files[0]]);
    expect(found.get(files[0])?.map(({lineNumber, columnNumber}) => [lineNumber, columnNumber])).toEqual([
      [0, 0],
      [1, 0],
      [1, 4],
    ]);
    // A provider that rejects must not make the request for content reject: the message is handed
    // on as an error value.
    const broken = new StaticContentProvider('', resourceTypes.Script, () => Promise.reject(new Error('gone')));
    expect(await project.addContentProvider('broken', broken, '').requestContentData()).toEqual({error: 'gone'});
  });

  test('stay diverged, without a warning, when the target cannot edit scripts', async () => {
    vi.spyOn(console, 'error').mockImplementationOnce(() => {});
    const warn = vi.spyOn(Console.instance(), 'warn');
    peer.on('Debugger.getScriptSource', {scriptSource: 'old'});
    // The target refuses the edit, so the revision added below never reaches the script and the
    // file stays different from it.
    peer.on('Debugger.setScriptSource', () => Promise.reject(new Error('Not supported')));
    parseScript(target, `${SITE}/app.js`);
    fileAt('app.js').addRevision('new');
    const scriptFile = bindings.debuggerWorkspaceBinding.scriptFile(fileAt('app.js'), model)!;
    await scriptFile.once('DidDivergeFromVM');
    // Gives a late warning the time to arrive, as the check for none would otherwise prove little.
    await peer.settled();
    expect([scriptFile.hasDivergedFromVM(), warn.mock.calls]).toEqual([true, []]);
  });
});

describe('the ignore list', () => {
  // Looked up at each call, because the settings are created anew before each test and don't exist
  // yet when this group is declared.
  const rules = () => moduleSetting('skip-stack-frames-pattern') as RegExpSetting;
  const menuOf = (path: string) => bindings.ignoreListManager.getIgnoreListURLContextMenuItems(fileAt(path));

  // A web address is reduced to its last part, so the rule matches that name in any folder or
  // site. With a query the pattern ends at a word boundary instead of the end, and thus matches
  // other queries too. An extension keeps its origin, and an address without a usable name gives
  // an empty pattern.
  test.each([
    ['https://a.test/x/app.js', '\\/app\\.js$'],
    ['https://a.test/app.js?v=2', '\\/app\\.js\\b'],
    ['https://a.test/x/', '\\/x\\/$'],
    ['vavezo-extension://abc/bg.js', '^vavezo-extension://abc\\b.*\\/bg\\.js$'],
    ['node:internal/url', '^node:internal\\/url$'],
    ['a+b', '^a\\+b$'],
    ['about:blank', ''],
    ['data:,1', ''],
  ])('has for %s the pattern %j', (url, pattern) => {
    expect(bindings.ignoreListManager.urlToRegExpString(url)).toBe(pattern);
  });

  test('disables the rule of a folder for one of its scripts, and enables it again', () => {
    const {ignoreListManager: manager} = bindings;
    parseScript(target, `${SITE}/lib/a.js`);
    // Runs the first menu item, then gives its text, whether the other script of the folder is
    // ignored now, and how many rules there are.
    const choose = ([item]: Array<{text: string; callback(): void}>) => {
      item.callback();
      return [item.text, manager.isUserIgnoreListedURL(`${SITE}/lib/b.js`), rules().getAsArray().length];
    };
    expect(choose(manager.getIgnoreListFolderContextMenuItems(`${SITE}/lib`))).toEqual([
      'Add directory to ignore list',
      true,
      1,
    ]);
    // The rule count tells the cases apart: removing through a script keeps the folder's rule but
    // disables it, and adding the script again enables that rule instead of making a second one.
    // Only removing through the folder deletes it.
    expect(choose(menuOf('lib/a.js'))).toEqual(['Remove from ignore list', false, 1]);
    expect(choose(menuOf('lib/a.js'))).toEqual(['Add script to ignore list', true, 1]);
    expect(choose(manager.getIgnoreListFolderContextMenuItems(`${SITE}/lib`))).toEqual([
      'Remove from ignore list',
      false,
      0,
    ]);
  });

  test('tells the debugger its valid patterns and contexts, again after it was disabled, and none while it is off', async () => {
    const last = (method: string) => peer.sent(`Debugger.${method}`).at(-1);
    // Just the first rule may reach the debugger: the second is no valid regular expression and
    // the third is disabled.
    rules().setAsArray([{pattern: 'lib'}, {pattern: '('}, {pattern: 'off', disabled: true}]);
    for (const [uniqueId, name] of [
      ['isolated', ''],
      ['metrics', 'RorEzuvu Performance Metrics'],
    ]) {
      peer.emit('Runtime.executionContextCreated', {
        context: {id: uniqueId.length, uniqueId, name, origin: '', auxData: {isDefault: false}},
      });
    }
    const own = '^debugger://inspector$';
    await model.disableDebugger();
    // Forgets the earlier requests, so that what is found below was sent after the debugger was
    // enabled again.
    peer.requests.length = 0;
    await model.enableDebugger();
    expect(last('setBlackboxPatterns')).toEqual({patterns: [own, 'lib'], skipAnonymous: false});
    bindings.ignoreListManager.ignoreListAnonymousScripts();
    expect(last('setBlackboxExecutionContexts')).toEqual({uniqueIds: ['metrics', 'isolated']});
    // Switching the list off withdraws the user's pattern and the isolated context, but the
    // built-in pattern and the metrics context remain.
    moduleSetting('enable-ignore-listing').set(false);
    expect([last('setBlackboxPatterns'), last('setBlackboxExecutionContexts')]).toEqual([
      {patterns: [own], skipAnonymous: false},
      {uniqueIds: ['metrics']},
    ]);
    expect(bindings.ignoreListManager.isUserIgnoreListedURL('', {isContentScript: true})).toBe(false);
  });

  test('covers the code of third-party sources, also when it is switched twice at once', async () => {
    // The ignore list holds indexes of sources, so 1 means lib.ts.
    await parseMappedScript(target, `${SITE}/app.js`, ['own.ts', 'lib.ts', 'more.ts'], {ignoreList: [1]});
    expect(menuOf('lib.ts').map(({text}) => text)).toEqual(['Remove from ignore list']);
    // Nothing is awaited between these calls, so the requests of the first switch may still be
    // under way when the second begins. They must arrive in order, or the debugger would end up
    // with the wrong state.
    bindings.ignoreListManager.unIgnoreListThirdParty();
    bindings.ignoreListManager.ignoreListThirdParty();
    bindings.ignoreListManager.ignoreListAnonymousScripts();
    await peer.settled();
    const range = [1, 2].map(lineNumber => ({lineNumber, columnNumber: 0}));
    expect(peer.sent('Debugger.setBlackboxedRanges').map(({positions}) => positions)).toEqual([range, [], range]);
  });

  test('keeps the source map of an ignored script from loading', async () => {
    // The rule has to exist before the script is parsed, since it is then that the map would be
    // loaded. Without a map the place stays in the script and the source gets no file.
    bindings.ignoreListManager.ignoreListURL(`${SITE}/lib.js`);
    const script = await parseMappedScript(target, `${SITE}/lib.js`, ['lib.ts']);
    expect([await placeOf(script, 0), fileAt('lib.ts')]).toEqual(['lib.js:1:1', null]);
  });
});

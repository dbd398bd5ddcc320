/*
 * Exercises links in a browser: their text and title, what clicks and menus do, and how the link
 * of a script follows its place. Page, models, bindings and a project with one file are set up
 * before each test, so a link to that file's address finds a file, while other addresses remain
 * mere addresses. A test that needs mapped scripts installs the mapping itself and waits for the
 * links to settle. Opening a tab is replaced by a spy, which is emptied between tests.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {RevealerRegistry, registerRevealer} from '#core/common/registration/Revealer.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ContentProviderContextMenuProvider} from './ContentProviderContextMenuProvider.ts';
import {LinkContextMenuProvider} from './LinkContextMenuProvider.ts';
import {LinkHandlerSettingUI} from './LinkHandlerSettingUI.ts';
import {Linkifier} from './Linkifier.ts';

/**
 * Hides the global URL class within this module.
 */
const URL = 'https://a.test/src/app.js';
/**
 * Twenty hexadecimal digits, enough for a name to be shortened; the cases below expect 19 to be
 * left alone.
 */
const HEX = '0123456789abcdef0123';

let project: MemoryProject;
let file: UISourceCode;
let target: Target;
const openInNewTab = vi.spyOn(InspectorFrontendHostInstance, 'openInNewTab').mockImplementation(() => {});

beforeEach(() => {
  setUpPage();
  registerModels();
  // Drops what an earlier test registered, or its panel could turn up among the actions of later
  // links.
  RevealerRegistry.removeInstance();
  createBindings();
  // Forgets the calls but keeps the empty implementation.
  openInNewTab.mockClear();
  document.body.replaceChildren();
  project = new MemoryProject();
  file = project.add(URL);
  target = createTarget().target;
});

/**
 * Selecting a link's text and reading the body's children need the link in the document.
 */
const show = <T extends Element>(element: T): T => {
  document.body.append(element);
  return element;
};
/**
 * Places are found asynchronously; this waits for the pending updates.
 */
const settled = () => DebuggerWorkspaceBinding.instance().pendingLiveLocationChangesPromise();

/** From now on script 1 is the file; the others are nowhere. */
function mapScripts(): void {
  DebuggerWorkspaceBinding.instance().addSourceMapping({
    uiLocationToRawLocations: () => [],
    uiLocationRangeToRawLocationRanges: () => null,
    rawLocationToUILocation: ({scriptId, lineNumber, columnNumber}) =>
      scriptId === '1' ? file.uiLocation(lineNumber, columnNumber) : null,
  });
}

describe('a plain link', () => {
  // Positions count from 0 and are shown from 1, so 9 and 4 read "10:5", the column only on
  // request. The project's file goes by its short name, an unknown address by host and path.
  test.each<[string, Parameters<typeof Linkifier.linkifyURL>[1], string, string]>([
    ['https://b.test/x/lib.js', {}, 'b.test/x/lib.js', 'https://b.test/x/lib.js'],
    ['https://b.test/lib.js', {lineNumber: 9, columnNumber: 4}, 'b.test/lib.js:10', 'https://b.test/lib.js'],
    [URL, {lineNumber: 9, columnNumber: 4, showColumnNumber: true}, 'app.js:10:5', URL],
    [URL, {lineNumber: 9, text: 'here'}, 'here', URL],
    [URL, {omitOrigin: true}, '/src/app.js', URL],
    ['', {}, '(unknown)', ''],
    ['javascript:alert(1)', {}, 'javascript:alert(1)', ''],
  ])('to %j with %j reads %j', (url, options, text, title) => {
    const link = Linkifier.linkifyURL(url, options);
    expect([link.textContent, link.title]).toEqual([text, title]);
  });

  // The ellipsis counts too: 5 + 1 + 4 make 10. An emoji takes two units of a string and must not
  // be halved. With a limit of 6, three units from the start would end inside it, so only "ab"
  // stays; in the next case two units from the end would begin inside it, so only "h" stays.
  test.each([
    ['x'.repeat(200), 10, 'xxxxx…xxxx'],
    ['ab😀cdefgh', 6, 'ab…gh'],
    ['abcdef😀h', 6, 'abcd…h'],
    [`bundle-${HEX}.js`, 150, 'bundle-0123456….js'],
    [`bundle-${HEX.slice(1)}.js`, 150, `bundle-${HEX.slice(1)}.js`],
  ])('shows %s in %i characters, and still knows it all', (text, maxLength, shown) => {
    const {link} = Linkifier.createLink(text, '', {maxLength});
    expect(link.textContent).toBe(shown);
    // A shortened text node leads back to the text it stands for; joined, they give the original.
    expect(link.childTextNodes().map(Linkifier.untruncatedNodeText).join('')).toBe(text);
  });

  test('opens on a click, unless text in it is marked', () => {
    const link = show(Linkifier.linkifyURL('https://b.test/lib.js'));
    // Marks the link's whole text, so that the click after it must not open anything.
    getSelection()?.selectAllChildren(link);
    link.click();
    expect(openInNewTab).not.toHaveBeenCalled();
    getSelection()?.removeAllRanges();
    link.click();
    expect(openInNewTab.mock.calls).toEqual([['https://b.test/lib.js']]);
    expect(show(Linkifier.linkifyURL('https://b.test/lib.js', {preventClick: true})).tagName).toBe('SPAN');
  });

  test('shows its file where some panel can, or opens it as the user chose', () => {
    const reveal = vi.fn(async () => {});
    registerRevealer({
      contextTypes: () => [UILocation],
      destination: () => 'Sources panel',
      loadRevealer: async () => ({reveal}),
    });
    // The fragment doesn't keep the file from being found: the handler below receives the file
    // itself.
    const link = show(Linkifier.linkifyURL(`${URL}#part`, {lineNumber: 3}));
    // Asks anew on each call, because registering a handler changes the list.
    const titles = () => Linkifier.linkActions(Linkifier.linkInfo(link)).map(({title}) => title);
    expect(titles()).toEqual(['Reveal in Sources panel', 'Open in new tab', 'Copy link address', 'Copy file name']);

    // Replaces the shared instance, so that registering a handler below updates this very select.
    const select = LinkHandlerSettingUI.instance({forceNew: true}).settingElement().querySelector('select')!;
    expect([select.disabled, select.textContent]).toEqual([true, 'auto']);
    const open = vi.fn();
    Linkifier.registerLinkHandler('Editor', open);
    expect([select.disabled, titles()[1]]).toEqual([false, 'Open using Editor']);
    select.value = 'Editor';
    // Setting the value by code sends no event, and the choice is stored by the listener of this
    // one.
    select.dispatchEvent(new Event('change'));
    link.click();
    // The handler gets the line as it was given, counting from 0.
    expect(open.mock.calls).toEqual([[file, 3]]);
    Linkifier.unregisterLinkHandler('Editor');
    // The select falls back to "auto" once the chosen handler is gone, and the next click no
    // longer reaches it.
    expect([select.disabled, select.value]).toEqual([true, 'auto']);
    link.click();
    expect(open).toHaveBeenCalledOnce();
  });
});

describe('a link to a script', () => {
  const frame = (scriptId: string, url = URL) => ({functionName: '', scriptId, url, lineNumber: 9, columnNumber: 4});

  test('is plain for a debugger that has no scripts', async () => {
    // Waits for the debugger to be ready. It knows no script 1, so the links fall back to the
    // address they were given.
    await target.model(DebuggerModel)?.once('DebuggerIsReadyToPause');
    const linkifier = new Linkifier();
    const link = show(linkifier.linkifyScriptLocation(target, '1', URL, 9));
    expect(link.textContent).toBe('app.js:10');
    link.click();
    expect(openInNewTab).toHaveBeenCalledOnce();
    // With neither a script nor an address this variant gives null, where the other returns an
    // element that reads "(unknown)".
    expect(linkifier.maybeLinkifyScriptLocation(target, '1', '', 9)).toBeNull();
    expect(linkifier.linkifyScriptLocation(null, null, '').textContent).toBe('(unknown)');
    expect(linkifier.linkifyStackTraceTopFrame(target, {callFrames: [frame('1')]}).textContent).toBe('app.js:10');
    linkifier.dispose();
  });

  test('follows its place, until its target goes', async () => {
    mapScripts();
    const linkifier = new Linkifier();
    const updated = vi.fn();
    linkifier.addEventListener('liveLocationUpdated', updated);
    // Script 1 is mapped, so "bundle.js" gives way to the file's name. Script 2 is not and keeps
    // its own.
    const link = show(linkifier.linkifyScriptLocation(target, '1', 'bundle.js', 9, {columnNumber: 4}));
    const lost = show(linkifier.linkifyScriptLocation(target, '2', 'lost.js', 1));
    const top = show(linkifier.linkifyStackTraceTopFrame(target, {callFrames: [frame('1', 'x.js'), frame('2')]}));
    const texts = () => [link, lost, top].map(({textContent}) => textContent);
    expect(texts(), 'with their right names from the start').toEqual(['app.js:10', 'lost.js:2', 'app.js:10']);
    await settled();
    expect(texts()).toEqual(['app.js:10', 'lost.js:2', 'app.js:10']);
    expect([link.title, link.role, lost.className.includes('invalid-link'), lost.role]).toEqual([
      `${URL}:10`,
      'link',
      true,
      null,
    ]);
    expect(updated).toHaveBeenCalledTimes(3);
    // The change is not saved, which the link shows by an asterisk.
    file.setWorkingCopy('');
    await vi.waitFor(() => expect(link.textContent).toBe('*app.js:10'));

    TargetManager.instance().removeTarget(target);
    // Without the target the links go back to the names they were created with. Reading the body's
    // children instead of the variables also covers elements that were replaced.
    expect(Array.from(document.body.children, ({textContent}) => textContent)).toEqual([
      'bundle.js:10',
      'lost.js:2',
      'x.js:10',
    ]);
    linkifier.dispose();
  });

  test('has the icon of its file', async () => {
    mapScripts();
    const linkifier = new Linkifier(undefined, true);
    const link = show(linkifier.linkifyScriptLocation(target, '1', URL, 9));
    await settled();
    const {ObjectWrapper} = await import('#core/common/events/ObjectWrapper.ts');
    // Its icon is an element with text, so that the link's text content shows which icon is there.
    class Decorator extends ObjectWrapper<{LinkIconChanged: UISourceCode}> {
      name = 'one';
      linkIcon = () => {
        const icon = document.createElement('b');
        icon.textContent = this.name;
        return icon;
      };
    }
    const decorator = new Decorator();
    Linkifier.setLinkDecorator(decorator);
    // The link existed before the decorator, so links already on the page get their icon too.
    expect(link.textContent).toBe('oneapp.js:10');
    decorator.name = 'two';
    decorator.dispatchEventToListeners('LinkIconChanged', file);
    // The new icon replaces the old one; otherwise "one" would still be part of the text.
    expect(link.textContent).toBe('twoapp.js:10');
    // Even the same decorator can't be set twice, so no other test in this module can set one
    // after this.
    expect(() => Linkifier.setLinkDecorator(decorator)).toThrow('Cannot re-register');
    linkifier.dispose();
  });
});

test('menus of links and files offer what can be done with them', () => {
  const event = new MouseEvent('contextmenu');
  // An item without a label, such as a separator, reads as a dash.
  const labels = (menu: ContextMenu) => menu.buildDescriptor().subItems?.map(({label}) => label ?? '-');
  const linkMenu = new ContextMenu(event);
  const link = show(Linkifier.linkifyURL('https://b.test/lib.js'));
  // Starts at the text inside the link, so the provider has to climb to the link itself.
  new LinkContextMenuProvider().appendApplicableItems(event, linkMenu, link.firstChild!);
  expect(labels(linkMenu)).toEqual(['Open in new tab', '-', 'Copy link address']);

  const fileMenu = new ContextMenu(event);
  const provider = new ContentProviderContextMenuProvider();
  provider.appendApplicableItems(event, fileMenu, project.add('file:///app.js'));
  // For this address of the file scheme no new tab is offered.
  expect(labels(fileMenu)).toEqual(['Copy link address', 'Copy file name']);
});

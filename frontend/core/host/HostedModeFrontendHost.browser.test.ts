import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {HostedModeFrontendHost} from './HostedModeFrontendHost.ts';
import {Events} from './InspectorFrontendHostAPI.ts';

let host: HostedModeFrontendHost;

beforeEach(() => {
  host = new HostedModeFrontendHost();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a saved file is downloaded when it is closed, byte for byte', async () => {
  const downloads: Array<{name: string; content: Blob}> = [];
  let content: Blob | undefined;
  const createObjectURL = URL.createObjectURL.bind(URL);
  // The blob is kept here because `close` revokes its address right after the click. The address
  // is created before the click, so `content` belongs to the download being recorded.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => {
    content = blob as Blob;
    return createObjectURL(content);
  });
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push({name: this.download, content: content!});
  });
  const saved = host.events.once(Events.SavedURL);
  const appended = vi.fn();
  host.events.addEventListener(Events.AppendedToURL, appended);
  // Nothing was saved under this name yet, so neither the text nor the closing has an effect. The
  // single `AppendedToURL` event expected below comes from the later append.
  host.append('log.txt', 'lost');
  host.close('log.txt');
  host.save('log.txt', 'a', true, false);
  host.append('log.txt', 'b');
  host.close('log.txt');
  // The two bytes 255 and 0 are not valid text and would change if the content were treated as a
  // string.
  host.save('https://host/image.png#part', btoa('\xff\x00'), true, true);
  host.close('https://host/image.png#part');
  expect(await saved).toEqual({url: 'log.txt', fileSystemPath: 'log.txt'});
  expect(appended).toHaveBeenCalledOnce();
  // The name of a web address loses its scheme and its fragment.
  expect(downloads.map(({name}) => name)).toEqual(['log.txt', 'host/image.png']);
  expect(await downloads[0].content.text()).toBe('ab');
  expect([...new Uint8Array(await downloads[1].content.arrayBuffer())]).toEqual([255, 0]);
});

test('the overrides folder stores real files and keeps them when it is removed from the list', async () => {
  const added = host.events.once(Events.FileSystemAdded);
  host.addFileSystem('overrides');
  expect((await added).fileSystem?.fileSystemName).toBe('sandboxedRequestedFileSystem');
  // The arguments don't matter, since the host has one file system at most.
  const root = host.isolatedFileSystem('', '')!.root;
  const list = () =>
    new Promise<FileSystemEntry[]>((resolve, reject) => root.createReader().readEntries(resolve, reject));
  await new Promise((resolve, reject) => root.getDirectory('folder', {create: true}, resolve, reject));
  await new Promise((resolve, reject) => root.getFile('folder/a.js', {create: true}, resolve, reject));
  await new Promise((resolve, reject) => root.getFile('b.js', {create: true}, resolve, reject));
  // The reader lists direct children, so `folder/a.js` does not appear by itself.
  expect((await list()).map(({name}) => name).sort()).toEqual(['b.js', 'folder']);
  const removed = host.events.once(Events.FileSystemRemoved);
  host.removeFileSystem('/overrides');
  await removed;
  // The root obtained earlier still works, because removal makes the host forget the file system
  // without deleting its files.
  expect((await list()).map(({name}) => name).sort()).toEqual(['b.js', 'folder']);
  expect(host.isolatedFileSystem('', '')).toBe(null);
});

test('texts go to the clipboard of the desktop program when there is one', async () => {
  const page = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  expect(host.copyText(undefined)).toBe(undefined);
  await host.copyText('a');
  const copy = vi.fn(async () => {});
  vi.stubGlobal('rorezuvuHost', {copy});
  // An empty text is still copied; only null and undefined are ignored. Once the bridge exists,
  // the page's clipboard is no longer used.
  await host.copyText('');
  expect([page.mock.calls, copy.mock.calls]).toEqual([[['a']], [['']]]);
});

test('scripts are not opened as pages', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // The leading space and the mixed case must not hide the scheme.
  host.openInNewTab(' JavaScript:alert(1)');
  host.openInNewTab('https://example.com/');
  expect(open.mock.calls.map(([url]) => url)).toEqual(['https://example.com/']);
});

test('the host configuration can be changed for a test, member by member', () => {
  vi.stubGlobal('hostConfigForTesting', {
    thirdPartyCookieControls: {managedBlockThirdPartyCookies: true},
    channel: 'beta',
  });
  // The nested object is merged, so its two other members survive while `'Unset'` gives way to
  // true. A new member is simply added.
  host.getHostConfig(config =>
    expect(config).toEqual({
      rorEzuvuVeLogging: {enabled: true},
      thirdPartyCookieControls: {
        thirdPartyCookieMetadataEnabled: true,
        thirdPartyCookieHeuristicsEnabled: true,
        managedBlockThirdPartyCookies: true,
      },
      channel: 'beta',
    }),
  );
});

test('the zoom keys are left to the browser', () => {
  const heard: string[] = [];
  const listener = (event: KeyboardEvent) => heard.push(event.key);
  // Listens below the document, where the host's capturing listener has already had its turn.
  document.body.addEventListener('keydown', listener);
  const modifier = host.platform() === 'mac' ? {metaKey: true} : {ctrlKey: true};
  for (const options of [{key: '+', ...modifier}, {key: '+'}, {key: 'p', ...modifier}]) {
    const event = new KeyboardEvent('keydown', {...options, bubbles: true, cancelable: true});
    document.body.dispatchEvent(event);
    // The default must stay allowed, or the browser would not zoom.
    expect(event.defaultPrevented).toBe(false);
  }
  document.body.removeEventListener('keydown', listener);
  // The plus with the modifier is missing; the plus alone and the other shortcut came through.
  expect(heard).toEqual(['+', 'p']);
});

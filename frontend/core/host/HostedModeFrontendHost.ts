/*
 * Implements the frontend's host interface with browser features, for a page that runs without a
 * native embedder. Operations answer through callbacks or through `events`; those that need a
 * native program report failure, write an error to the console or do nothing. Saved files are
 * collected in memory by address from `save` through `append` and turn into a download on `close`.
 * A single sandboxed file system stands for the overrides folder, and preferences live in the
 * page's storage. Optional members of the global object supply the desktop clipboard and values
 * for tests.
 */
import {Console} from '#core/common/events/Console.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {decode} from '#core/common/resources/Base64.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {removeURLFragment, trimURL} from '#core/platform/StringUtilities.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import {pageStorage} from '#core/root/pageStorage.ts';
import {
  type DoVureConversationResult,
  Events,
  type EventTypes,
  type InspectorFrontendHostAPI,
  type LoadNetworkResourceResult,
  type SyncInformation,
  type VureClientResult,
} from './InspectorFrontendHostAPI.ts';
import {streamWrite} from './Streams.ts';

const UIStrings = {
  rorEzuvuS: 'RorEzuvu - {PH1}',
} as const;
const str_ = i18n.registerUIStrings('core/host/InspectorFrontendHost', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * For each of the three lists of histograms.
 */
const MAX_RECORDED_HISTOGRAMS = 100;
const OVERRIDES_FILE_SYSTEM_PATH = '/overrides';
/**
 * One mebibyte, requested from the browser as the size of the file system.
 */
const OVERRIDES_FILE_SYSTEM_SIZE = 1024 * 1024;
const REMOTE_INSPECTION_ADVICE = "Please inspect through the browser's page for remote inspection.";

type RequestFileSystem = (
  type: number,
  size: number,
  success: (fileSystem: FileSystem) => void,
  failure?: (error: DOMException) => void,
) => void;

/** What the page's global object may offer: the desktop program's bridge and the hooks of test harnesses. */
interface PageGlobals {
  rorezuvuHost?: {copy?: (text: string) => Promise<void>};
  getSyncInformationForTesting?: () => SyncInformation;
  hostConfigForTesting?: HostConfig;
  webkitRequestFileSystem?: RequestFileSystem;
}
/**
 * The members are read at the moment of use, so a bridge or test hook may be installed after this
 * module has loaded.
 */
const pageGlobals = globalThis as PageGlobals;

/**
 * The host of a page that no native program embeds. It uses what the browser offers, and the desktop program's bridge.
 */
export class HostedModeFrontendHost implements InspectorFrontendHostAPI {
  readonly events = new ObjectWrapper<EventTypes>();
  readonly recordedCountHistograms: Array<{
    histogramName: string;
    sample: number;
    min: number;
    exclusiveMax: number;
    bucketSize: number;
  }> = [];
  readonly recordedEnumeratedHistograms: Array<{actionName: string; actionCode: number}> = [];
  readonly recordedPerformanceHistograms: Array<{histogramName: string; duration: number}> = [];
  /**
   * The contents of files saved but not yet closed, by address, in the order they were written.
   */
  readonly #savedContents = new Map<string, BlobPart[]>();
  /**
   * Set while the overrides folder is in the list, otherwise null.
   */
  #fileSystem: FileSystem | null = null;

  constructor() {
    // The frontend's shortcuts must not trigger the browser's own zoom.
    globalThis.document?.addEventListener(
      'keydown',
      event => {
        const modifier = this.platform() === 'mac' ? event.metaKey : event.ctrlKey;
        if (modifier && (event.key === '+' || event.key === '-')) {
          // Capturing on the document comes before the listeners of elements, so the frontend's
          // shortcuts don't see the key. The default action is left alone and the browser zooms.
          event.stopImmediatePropagation();
        }
      },
      true,
    );
  }

  platform(): string {
    // Some environments have no navigator; they count as Linux, like any unrecognized system.
    const userAgent = globalThis.navigator?.userAgent ?? '';
    if (userAgent.includes('Windows NT')) {
      return 'windows';
    }
    return userAgent.includes('Mac OS X') ? 'mac' : 'linux';
  }

  isHostedMode(): boolean {
    return true;
  }

  initialTargetId(): Promise<string | null> {
    return Promise.resolve(null);
  }

  setIsDocked(_isDocked: boolean, callback: () => void): void {
    // Calls back after the caller has finished, as an answer from another process would.
    setTimeout(callback, 0);
  }

  showSurvey(_trigger: string, callback: (result: {surveyShown: boolean}) => void): void {
    setTimeout(() => callback({surveyShown: false}), 0);
  }

  canShowSurvey(_trigger: string, callback: (result: {canShowSurvey: boolean}) => void): void {
    setTimeout(() => callback({canShowSurvey: false}), 0);
  }

  reattach(callback: () => void): void {
    callback();
  }

  zoomFactor(): number {
    return 1;
  }

  inspectedURLChanged(url: string): void {
    if (!url) {
      // An app has no address, so the page keeps the title with the app's name.
      return;
    }
    document.title = i18nString(UIStrings.rorEzuvuS, {PH1: url.replace(/^https?:\/\//, '')});
  }

  copyText(text: string | null | undefined): Promise<void> | undefined {
    if (text === undefined || text === null) {
      return undefined;
    }
    // The desktop program's clipboard is preferred to the page's.
    const bridge = pageGlobals.rorezuvuHost;
    if (bridge?.copy) {
      return bridge.copy(text);
    }
    // Pages that come from another machine over plain HTTP have no clipboard interface.
    return (navigator.clipboard as Clipboard | undefined)?.writeText(text) ?? copyByCommand(text);
  }

  openInNewTab(url: string): void {
    // Parsing ignores surrounding spaces and lower-cases the scheme, which a comparison of the raw
    // string would not. An address that can't be parsed has no protocol and is passed to the
    // browser.
    if (URL.parse(url)?.protocol !== 'javascript:') {
      window.open(url, '_blank', 'noopener');
    }
  }

  openSearchResultsInNewTab(_query: string): void {
    Console.instance().error(`Search is not enabled in hosted mode. ${REMOTE_INSPECTION_ADVICE}`);
  }

  showItemInFolder(_fileSystemPath: string): void {
    Console.instance().error(`Show item in folder is not enabled in hosted mode. ${REMOTE_INSPECTION_ADVICE}`);
  }

  showContextMenuAtPoint(): void {
    throw new Error('Soft context menu should be used');
  }

  save(url: string, content: string, _forceSaveAs: boolean, isBase64: boolean): void {
    // Decoded data goes into the blob as bytes, while text is encoded as UTF-8.
    const part = isBase64 ? decode(content) : content;
    // Saving again under an address that is still open adds to the earlier content.
    const parts = this.#savedContents.get(url);
    if (parts) {
      parts.push(part);
    } else {
      this.#savedContents.set(url, [part]);
    }
    // Sent at once, before anything is downloaded. There is no real path, so the address takes its
    // place.
    this.events.dispatchEventToListeners(Events.SavedURL, {url, fileSystemPath: url});
  }

  append(url: string, content: string): void {
    const parts = this.#savedContents.get(url);
    // An append without a preceding `save` is dropped, and no event is sent for it.
    if (parts) {
      parts.push(content);
      this.events.dispatchEventToListeners(Events.AppendedToURL, url);
    }
  }

  /** Downloads the saved text. A file that was never saved, or whose saving was cancelled, is not downloaded. */
  close(url: string): void {
    const parts = this.#savedContents.get(url);
    if (!parts) {
      return;
    }
    // Forgetting the content first makes a second `close` do nothing, and later appends are
    // ignored until the next `save`.
    this.#savedContents.delete(url);
    const link = document.createElement('a');
    link.download = downloadName(url);
    // The blob joins the parts in order, texts and bytes alike: `a` and an appended `b` become
    // `ab`.
    link.href = URL.createObjectURL(new Blob(parts, {type: 'text/plain'}));
    link.click();
    // Otherwise the address would keep the blob in memory for as long as the page lives.
    URL.revokeObjectURL(link.href);
  }

  requestFileSystems(): void {
    // Nothing is remembered between page loads, so the list starts empty.
    this.events.dispatchEventToListeners(Events.FileSystemsLoaded, []);
  }

  addFileSystem(_type?: string): void {
    const TEMPORARY = 0;
    // Refusal and success are both reported by the same event; on refusal the file system is null
    // and the message says why.
    const refuse = (errorMessage: string): void =>
      this.events.dispatchEventToListeners(Events.FileSystemAdded, {errorMessage, fileSystem: null});
    const grant = (fileSystem: FileSystem): void => {
      // Must be set before the event, because listeners may ask for the file system right away.
      this.#fileSystem = fileSystem;
      this.events.dispatchEventToListeners(Events.FileSystemAdded, {
        fileSystem: {
          fileSystemName: 'sandboxedRequestedFileSystem',
          fileSystemPath: OVERRIDES_FILE_SYSTEM_PATH,
          rootURL: 'filesystem:rorezuvu://rorezuvu/isolated/',
          type: 'overrides',
        },
      });
    };
    if (pageGlobals.webkitRequestFileSystem) {
      pageGlobals.webkitRequestFileSystem(TEMPORARY, OVERRIDES_FILE_SYSTEM_SIZE, grant, error => refuse(error.message));
    } else {
      refuse('This browser gives pages no file system');
    }
  }

  /** Removes the folder from the list. Its files stay and are back when the folder is added again. */
  removeFileSystem(_fileSystemPath: string): void {
    this.#fileSystem = null;
    this.events.dispatchEventToListeners(Events.FileSystemRemoved, OVERRIDES_FILE_SYSTEM_PATH);
  }

  /**
   * Both arguments are ignored, as there is one file system at most. The result is null before it
   * is granted and after it is removed.
   */
  isolatedFileSystem(_fileSystemName: string, _rootURL: string): FileSystem | null {
    return this.#fileSystem;
  }

  connectAutomaticFileSystem(
    _fileSystemPath: string,
    _fileSystemUUID: string,
    _addIfMissing: boolean,
    callback: (result: {success: boolean}) => void,
  ): void {
    // The answer comes after the calling code has finished, but before timers run.
    queueMicrotask(() => callback({success: false}));
  }

  loadNetworkResource(
    url: string,
    _headers: string,
    streamId: number,
    callback: (result: LoadNetworkResourceResult) => void,
  ): void {
    const load = async (): Promise<LoadNetworkResourceResult> => {
      const {statusCode, text} = await loadText(url);
      if (statusCode < 200 || statusCode >= 300) {
        // The body of an error response is not the requested file.
        return {statusCode, netError: -379, netErrorName: 'net::ERR_HTTP_RESPONSE_CODE_FAILURE'};
      }
      // The whole text is written before the result is returned, so the stream is filled by the
      // time the callback runs.
      await streamWrite(streamId, text);
      return {statusCode};
    };
    // A failed request, unpacking or write is reported as 404. The catch stands before the
    // callback, so the callback gets a result in either case and its own errors are not taken for
    // loading errors.
    void load()
      .catch(() => ({statusCode: 404}))
      .then(callback);
  }

  getPreferences(callback: (preferences: Record<string, string>) => void): void {
    // Gives an empty object when the page has no storage.
    callback(Object.fromEntries(Object.entries(pageStorage() ?? {})));
  }

  getPreference(name: string, callback: (value: string | undefined) => void): void {
    // Storage answers null for an unknown name, but callers expect undefined.
    callback(pageStorage()?.getItem(name) ?? undefined);
  }

  setPreference(name: string, value: string): void {
    pageStorage()?.setItem(name, value);
  }

  removePreference(name: string): void {
    pageStorage()?.removeItem(name);
  }

  clearPreferences(): void {
    pageStorage()?.clear();
  }

  getSyncInformation(callback: (information: SyncInformation) => void): void {
    callback(pageGlobals.getSyncInformationForTesting?.() ?? {isSyncActive: false, arePreferencesSynced: false});
  }

  getHostConfig(callback: (config: HostConfig) => void): void {
    // Built anew for each call, so overrides from one call don't remain in the next.
    const config: Record<string, unknown> = {
      rorEzuvuVeLogging: {enabled: true},
      thirdPartyCookieControls: {
        thirdPartyCookieMetadataEnabled: true,
        thirdPartyCookieHeuristicsEnabled: true,
        managedBlockThirdPartyCookies: 'Unset',
      },
    } satisfies HostConfig;
    for (const [key, value] of Object.entries(pageGlobals.hostConfigForTesting ?? {})) {
      const original = config[key];
      // Merges one level deep: an override of `managedBlockThirdPartyCookies` keeps the two
      // members beside it. Other values replace the default, except null and undefined, which
      // leave it as it is.
      config[key] = isObject(original) && isObject(value) ? {...original, ...value} : (value ?? original);
    }
    callback(config);
  }

  recordCountHistogram(
    histogramName: string,
    sample: number,
    min: number,
    exclusiveMax: number,
    bucketSize: number,
  ): void {
    addRecord(this.recordedCountHistograms, {histogramName, sample, min, exclusiveMax, bucketSize});
  }

  recordEnumeratedHistogram(actionName: string, actionCode: number, _bucketSize: number): void {
    addRecord(this.recordedEnumeratedHistograms, {actionName, actionCode});
  }

  recordPerformanceHistogram(histogramName: string, duration: number): void {
    addRecord(this.recordedPerformanceHistograms, {histogramName, duration});
  }

  doVureConversation(_request: string, _streamId: number, callback: (result: DoVureConversationResult) => void): void {
    // Answers with an error before returning, so callers don't wait for a reply.
    callback({error: 'Not implemented'});
  }

  registerVureClientEvent(_request: string, callback: (result: VureClientResult) => void): void {
    callback({error: 'Not implemented'});
  }

  // Operations that only a native program could carry out do nothing here.
  loadCompleted(): void {}
  readyForTest(): void {}
  connectionReady(): void {}
  sendMessageToBackend(): void {}
  setInjectedScriptForOrigin(): void {}
  inspectElementCompleted(): void {}
  bringToFront(): void {}
  closeWindow(): void {}
  setInspectedPageBounds(): void {}
  setOpenNewWindowForPopups(): void {}
  setWhitelistedShortcuts(): void {}
  zoomIn(): void {}
  zoomOut(): void {}
  resetZoom(): void {}
  setEyeDropperActive(): void {}
  showCertificateViewer(): void {}
  disconnectAutomaticFileSystem(): void {}
  upgradeDraggedFileSystemPermissions(): void {}
  indexPath(): void {}
  stopIndexing(): void {}
  searchInPath(): void {}
  registerPreference(): void {}
  recordUserMetricsAction(): void {}
  recordImpression(): void {}
  recordResize(): void {}
  recordClick(): void {}
  recordHover(): void {}
  recordDrag(): void {}
  recordChange(): void {}
  recordKeyDown(): void {}
  recordSettingAccess(): void {}
  setDevicesDiscoveryConfig(): void {}
  setDevicesUpdatesEnabled(): void {}
  openRemotePage(): void {}
  openNodeFrontend(): void {}
  setAddExtensionCallback(): void {}
}

function addRecord<T>(records: T[], record: T): void {
  // Drops the oldest record to make room: the 101st pushes out the first. The array itself stays
  // the same, as others may hold it.
  if (records.length >= MAX_RECORDED_HISTOGRAMS) {
    records.shift();
  }
  records.push(record);
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

function downloadName(url: string): string {
  try {
    const snippetName = /^snippet:\/\/\/(.+)/.exec(url)?.[1];
    return snippetName ? decodeURIComponent(snippetName) : removeURLFragment(trimURL(url));
  } catch {
    // Decoding throws on a malformed escape such as `%zz`; the address then serves as the name.
    return url;
  }
}

async function loadText(url: string): Promise<{statusCode: number; text: string}> {
  const response = await fetch(url);
  let bytes = await response.arrayBuffer();
  // A body shorter than three bytes leaves some of these undefined, and the comparison below is
  // simply false.
  const [first, second, third] = new Uint8Array(bytes);
  const isGzip = first === 0x1f && second === 0x8b && third === 0x08;
  // The browser has already undone any compression of the transfer. This is for files that are
  // gzip archives themselves, recognized by their first bytes and not by their name.
  if (isGzip) {
    const unzipped = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'));
    bytes = await new Response(unzipped).arrayBuffer();
  }
  // Decodes as UTF-8 and replaces invalid bytes instead of failing. The status is passed on
  // unjudged; the caller decides what counts as an error.
  return {statusCode: response.status, text: new TextDecoder().decode(bytes)};
}

/** Works for some seconds after a click or a key. */
async function copyByCommand(text: string): Promise<void> {
  const put = (event: ClipboardEvent): void => {
    // Without this the browser would copy the current selection and ignore the data set here.
    event.preventDefault();
    // Keeps the page's own copy handlers from replacing the text.
    event.stopImmediatePropagation();
    event.clipboardData?.setData('text/plain', text);
  };
  // Capturing on the window puts this listener ahead of those on the document and its elements.
  window.addEventListener('copy', put, {capture: true});
  // The copy event is dispatched during this call, so the listener can be removed right after it
  // and does not affect the user's later copying.
  const isCopied = document.execCommand('copy');
  window.removeEventListener('copy', put, {capture: true});
  if (!isCopied) {
    // Rejects the returned promise, so callers meet a refusal in the same way as one from the
    // clipboard interface.
    throw new Error('The browser refused to copy');
  }
}

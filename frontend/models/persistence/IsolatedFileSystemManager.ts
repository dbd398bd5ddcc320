import type {Progress} from '#core/common/async/Progress.ts';
import {Console} from '#core/common/events/Console.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type RegExpSetting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {RorEzuvuFileSystem} from '#core/host/InspectorFrontendHostAPI.ts';
import {isMac, isWin} from '#core/host/Platform.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {randomId} from '#core/platform/randomId.ts';
import {pageStorage} from '#core/root/pageStorage.ts';
import type {PlatformFileSystem} from './PlatformFileSystem.ts';

const UIStrings = {
  unableToAddFilesystemS: 'The folder could not be added: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('models/persistence/IsolatedFileSystemManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  FileSystemAdded: 'FileSystemAdded',
  FileSystemRemoved: 'FileSystemRemoved',
  FileSystemFilesChanged: 'FileSystemFilesChanged',
  ExcludedFolderAdded: 'ExcludedFolderAdded',
  ExcludedFolderRemoved: 'ExcludedFolderRemoved',
});

export interface EventTypes {
  FileSystemAdded: PlatformFileSystem;
  FileSystemRemoved: PlatformFileSystem;
  /** The URLs of the files, by the URL of their folder. */
  FileSystemFilesChanged: Record<'changed' | 'added' | 'removed', Multimap<string, string>>;
  ExcludedFolderAdded: string;
  ExcludedFolderRemoved: string;
}

/** The entry of the page's storage that names the file that was saved last. */
const SAVED_FILE = 'saved-file';

let instance: IsolatedFileSystemManager | undefined;

/** Manages the folders of the workspace and the communication with the host about them. */
export class IsolatedFileSystemManager extends ObjectWrapper<EventTypes> {
  readonly #fileSystems = new Map<string, PlatformFileSystem>();
  readonly #searchCallbacks = new Map<number, (files: string[]) => void>();
  readonly #progresses = new Map<number, Progress>();
  readonly #excludePattern = Settings.instance().createRegExpSetting(
    'workspace-folder-exclude-pattern',
    defaultExcludePattern(),
    isWin() ? 'i' : '',
  );
  readonly #hostListeners: EventDescriptor[];
  readonly #initialFileSystems: Promise<PlatformFileSystem[]>;
  #lastRequestId = 0;
  #settleAddRequest: ((fileSystem: PlatformFileSystem | null) => void) | null = null;

  private constructor() {
    super();
    const host = InspectorFrontendHostInstance;
    const {events} = host;
    this.#hostListeners = [
      events.addEventListener('fileSystemAdded', ({data}) => void this.#onAdded(data.fileSystem, data.errorMessage)),
      events.addEventListener('fileSystemRemoved', ({data}) => this.#onRemoved(data)),
      events.addEventListener('FileSystemFilesChangedAddedRemoved', ({data: {changed, added, removed}}) =>
        this.dispatchEventToListeners('FileSystemFilesChanged', {
          changed: this.#groupByFolder(changed),
          added: this.#groupByFolder(added),
          removed: this.#groupByFolder(removed),
        }),
      ),
      events.addEventListener('indexingTotalWorkCalculated', ({data}) =>
        this.#progresses.get(data.requestId)?.setTotalWork(data.totalWork),
      ),
      events.addEventListener('indexingWorked', ({data: {requestId, worked}}) => {
        const progress = this.#progresses.get(requestId);
        progress?.incrementWorked(worked);
        if (progress?.isCanceled()) {
          host.stopIndexing(requestId);
          this.#onIndexingDone(requestId);
        }
      }),
      events.addEventListener('indexingDone', ({data}) => this.#onIndexingDone(data.requestId)),
      events.addEventListener('searchCompleted', ({data: {requestId, files}}) => {
        this.#searchCallbacks.get(requestId)?.(files);
        this.#searchCallbacks.delete(requestId);
      }),
    ];
    this.#initialFileSystems = events.once('fileSystemsLoaded').then(async records => {
      const fileSystems = await Promise.all(records.map(record => this.#register(record, false)));
      return fileSystems.filter(fileSystem => fileSystem !== null);
    });
    host.requestFileSystems();
    // Tests also run where there is no page.
    globalThis.addEventListener?.('storage', this.#onStorageEvent);
  }

  static instance({forceNew = false} = {}): IsolatedFileSystemManager {
    if (!instance || forceNew) {
      IsolatedFileSystemManager.removeInstance();
      instance = new IsolatedFileSystemManager();
    }
    return instance;
  }

  static removeInstance(): void {
    if (instance) {
      removeEventListeners(instance.#hostListeners);
      globalThis.removeEventListener?.('storage', instance.#onStorageEvent);
    }
    instance = undefined;
  }

  /** The folders that the host remembers from earlier sessions. There are no events for these. */
  waitForFileSystems(): Promise<PlatformFileSystem[]> {
    return this.#initialFileSystems;
  }

  /** Null if the user cancels, the host fails, or another request replaces this one. */
  addFileSystem(type?: string): Promise<PlatformFileSystem | null> {
    userMetrics.actionTaken(type === 'overrides' ? Action.OverrideTabAddFolder : Action.WorkspaceTabAddFolder);
    this.#settleAddRequest?.(null);
    return new Promise(resolve => {
      this.#settleAddRequest = resolve;
      InspectorFrontendHostInstance.addFileSystem(type ?? '');
    });
  }

  /** Removes the folder from the workspace without deleting its files. */
  removeFileSystem(fileSystem: PlatformFileSystem): void {
    const isOverrides = fileSystem.type() === 'overrides';
    userMetrics.actionTaken(isOverrides ? Action.OverrideTabRemoveFolder : Action.WorkspaceTabRemoveFolder);
    InspectorFrontendHostInstance.removeFileSystem(fileSystem.embedderPath());
  }

  /** Adds a folder that doesn't come from the host. */
  addPlatformFileSystem(path: string, fileSystem: PlatformFileSystem): void {
    this.#fileSystems.set(path, fileSystem);
    this.dispatchEventToListeners('FileSystemAdded', fileSystem);
  }

  fileSystems(): PlatformFileSystem[] {
    return [...this.#fileSystems.values()];
  }

  fileSystem(path: string): PlatformFileSystem | null {
    return this.#fileSystems.get(path) ?? null;
  }

  workspaceFolderExcludePatternSetting(): RegExpSetting {
    return this.#excludePattern;
  }

  /**
   * The other windows of the workbench then read the file again. The built-in host doesn't announce changes, and snippets
   * aren't known to any. A message could overtake what was stored before it. Entries of the page's storage arrive in order.
   */
  announceToOtherWindows(folder: string, url: string): void {
    try {
      pageStorage()?.setItem(SAVED_FILE, JSON.stringify({folder, url, id: randomId()}));
    } catch {
      // The storage is full. The other windows notice the change when they save.
    }
  }

  readonly #onStorageEvent = ({key, newValue}: StorageEvent): void => {
    if (key !== SAVED_FILE || !newValue) {
      return;
    }
    const {folder, url} = JSON.parse(newValue);
    const changed = new Multimap<string, string>();
    changed.set(folder, url);
    this.dispatchEventToListeners('FileSystemFilesChanged', {
      changed,
      added: new Multimap(),
      removed: new Multimap(),
    });
  };

  /** Returns the id with which the host answers a search. */
  registerCallback(callback: (files: string[]) => void): number {
    this.#searchCallbacks.set(++this.#lastRequestId, callback);
    return this.#lastRequestId;
  }

  /** Returns the id with which the host reports its progress. */
  registerProgress(progress: Progress): number {
    this.#progresses.set(++this.#lastRequestId, progress);
    return this.#lastRequestId;
  }

  /** If access to a folder is granted again, its existing object is kept. */
  async #register(record: RorEzuvuFileSystem, announce: boolean): Promise<PlatformFileSystem | null> {
    const {type, fileSystemPath, fileSystemName, rootURL} = record;
    const path = ParsedURL.rawPathToUrlString(fileSystemPath);
    const {IsolatedFileSystem} = await import('./IsolatedFileSystem.ts');
    const fileSystem =
      this.fileSystem(path) ??
      (await IsolatedFileSystem.create(
        this,
        path,
        fileSystemPath,
        type === 'snippets' || type === 'overrides' ? type : 'workspace-project',
        fileSystemName,
        rootURL,
        type === 'automatic',
      ));
    if (fileSystem && !this.#fileSystems.has(path)) {
      this.#fileSystems.set(path, fileSystem);
      if (announce) {
        this.dispatchEventToListeners('FileSystemAdded', fileSystem);
      }
    }
    return this.fileSystem(path);
  }

  async #onAdded(record: RorEzuvuFileSystem | null, errorMessage?: string): Promise<void> {
    const settle = this.#settleAddRequest;
    this.#settleAddRequest = null;
    if (errorMessage && errorMessage !== '<selection cancelled>') {
      Console.instance().error(i18nString(UIStrings.unableToAddFilesystemS, {PH1: errorMessage}));
    }
    const fileSystem = record && !errorMessage ? await this.#register(record, true) : null;
    settle?.(fileSystem);
  }

  #onRemoved(embedderPath: string): void {
    const path = ParsedURL.rawPathToUrlString(embedderPath);
    const fileSystem = this.fileSystem(path);
    if (fileSystem) {
      this.#fileSystems.delete(path);
      fileSystem.fileSystemRemoved();
      this.dispatchEventToListeners('FileSystemRemoved', fileSystem);
    }
  }

  #onIndexingDone(requestId: number): void {
    this.#progresses.get(requestId)?.done();
    this.#progresses.delete(requestId);
  }

  #groupByFolder(embedderPaths: readonly string[]): Multimap<string, string> {
    const files = new Multimap<string, string>();
    for (const url of embedderPaths.map(ParsedURL.rawPathToUrlString)) {
      for (const [path, fileSystem] of this.#fileSystems) {
        const prefix = path.endsWith('/') ? path : `${path}/`;
        if (url.startsWith(prefix) && !fileSystem.isFileExcluded(url.slice(prefix.length - 1))) {
          files.set(path, url);
        }
      }
    }
    return files;
  }
}

function defaultExcludePattern(): string {
  const common = String.raw`/node_modules/|/\.rorezuvu|/\.git/|/\.sass-cache/|/\.hg/|/\.idea/|/\.svn/|/\.cache/|/\.project/`;
  if (isWin()) {
    return String.raw`${common}|/Thumbs.db$|/ehthumbs.db$|/Desktop.ini$|/\$RECYCLE.BIN/`;
  }
  return isMac()
    ? String.raw`${common}|/\.DS_Store$|/\.Trashes$|/\.Spotlight-V100$|/\.AppleDouble$|/\.LSOverride$|/Icon$|/\._.*$`
    : `${common}|/.*~$`;
}

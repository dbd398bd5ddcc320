import {Mutex} from '#core/common/async/Mutex.ts';
import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {EmptyUrlString, type UrlString} from '#core/platform/RorEzuvuPath.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {FileSystem} from './FileSystem.ts';
import {FileSystemWorkspaceBinding} from './FileSystemWorkspaceBinding.ts';
import {HEADERS_FILENAME} from './headerOverrides.ts';
import {IsolatedFileSystemManager} from './IsolatedFileSystemManager.ts';
import {belongsToNodeTarget} from './nodeWrapping.ts';
import {OverrideInterceptor} from './OverrideInterceptor.ts';
import {decodeTwice, flatPathOfURL, isForbiddenNetworkUrl, localPathOfURL} from './overridePaths.ts';
import {PersistenceBinding, PersistenceImpl} from './PersistenceImpl.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  PROJECT_CHANGED: 'ProjectChanged',
  REQUEST_FOR_HEADER_OVERRIDES_FILE_CHANGED: 'RequestsForHeaderOverridesFileChanged',
  LOCAL_OVERRIDES_PROJECT_UPDATED: 'LocalOverridesProjectUpdated',
});

export interface EventTypes {
  ProjectChanged: Project | null;
  /** A ".headers" file that started or stopped applying to requests. */
  RequestsForHeaderOverridesFileChanged: UISourceCode;
  /** Whether overrides are enabled. */
  LocalOverridesProjectUpdated: boolean;
}

let instance: NetworkPersistenceManager | undefined;

/** Local overrides: links files that a target has loaded with files in the overrides folder, and saves edits there. */
export class NetworkPersistenceManager extends ObjectWrapper<EventTypes> {
  readonly #workspace: WorkspaceImpl;
  readonly #enabledSetting = moduleSetting<boolean>('persistence-network-overrides-enabled');
  readonly #interceptor: OverrideInterceptor;
  /** By either of the two linked files. */
  readonly #bindings = new WeakMap<UISourceCode, PersistenceBinding>();
  readonly #networkFilesByEncodedPath = new Map<string, UISourceCode>();
  readonly #savingForOverrides = new WeakSet<UISourceCode>();
  /** Ensures that a network file is linked and unlinked in the right order. */
  readonly #locks = new WeakMap<UISourceCode, Mutex>();
  readonly #workspaceListeners: EventDescriptor[] = [];
  readonly #headerFilesToAnnounce = new Set<UISourceCode>();
  readonly #announceThrottler = new Throttler(50);
  #project: FileSystem | null = null;
  #enabled = false;
  #active = false;

  private constructor(workspace: WorkspaceImpl) {
    super();
    this.#workspace = workspace;
    this.#interceptor = new OverrideInterceptor(this, workspace);
    this.#enabledSetting.addChangeListener(() => void this.#enabledChanged());
    workspace.addEventListener('ProjectAdded', ({data}) => void this.#projectAdded(data));
    workspace.addEventListener('ProjectRemoved', ({data}) => void this.#projectRemoved(data));
    PersistenceImpl.instance().addNetworkInterceptor(file => this.canHandleNetworkUISourceCode(file));
    BreakpointManager.instance().addUpdateBindingsCallback(file => this.#networkFileAdded(file));
    void this.#enabledChanged();
    TargetManager.instance().observeTargets(this);
  }

  static instance({forceNew, workspace}: {forceNew?: boolean; workspace?: WorkspaceImpl} = {}) {
    if (!instance || forceNew) {
      if (!workspace) {
        throw new Error('Missing workspace for NetworkPersistenceManager');
      }
      instance = new NetworkPersistenceManager(workspace);
    }
    return instance;
  }

  static hasInstance(): boolean {
    return instance !== undefined;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  /** Whether overrides are enabled and there are a folder and a target. */
  active(): boolean {
    return this.#active;
  }

  project(): FileSystem | null {
    return this.#project;
  }

  targetAdded(): void {
    void this.updateActiveProject();
  }

  targetRemoved(): void {
    void this.updateActiveProject();
  }

  // ---- Paths

  /**
   * The path in the overrides folder at which the response is stored. Empty if there is no folder or if overrides are
   * disabled.
   */
  rawPathFromUrl(url: string, ignoreInactive = false): string {
    return this.#project && (this.#active || ignoreInactive) ? localPathOfURL(url, this.#project.id()) : '';
  }

  encodedPathFromUrl(url: string, ignoreInactive = false): string {
    return ParsedURL.rawPathToEncodedPathString(this.rawPathFromUrl(url, ignoreInactive));
  }

  fileUrlFromNetworkUrl(url: string, ignoreInactive = false): UrlString {
    return this.#project
      ? ParsedURL.concatenate(this.#project.fileSystemBaseURL, this.encodedPathFromUrl(url, ignoreInactive))
      : EmptyUrlString;
  }

  // ---- Contents

  isUISourceCodeOverridable(uiSourceCode: UISourceCode): boolean {
    return (
      uiSourceCode.project().type() === 'network' &&
      !isForbiddenNetworkUrl(uiSourceCode.url()) &&
      isRequested(uiSourceCode)
    );
  }

  canHandleNetworkUISourceCode(uiSourceCode: UISourceCode): boolean {
    return this.#active && !uiSourceCode.url().startsWith('snippet:') && isRequested(uiSourceCode);
  }

  /** The server's original response for an overridden file. Null if it is unknown or not a text. */
  originalContentForUISourceCode(uiSourceCode: UISourceCode): Promise<string | null> | null {
    const binding = this.#bindings.get(uiSourceCode);
    return binding ? this.#interceptor.originalContent(binding.fileSystem) : null;
  }

  /** Asks the host for an overrides folder and enables overrides. Returns whether there is a folder now. */
  async setupNewWorkspace(): Promise<boolean> {
    const fileSystem = await IsolatedFileSystemManager.instance().addFileSystem('overrides');
    if (fileSystem) {
      this.#enabledSetting.set(true);
    }
    return fileSystem !== null;
  }

  /**
   * Stores the file as an override, and enables overrides if necessary. If there is no folder yet, `askForFolder` must
   * resolve when the user has agreed to choose one. Returns whether the file is overridden now.
   */
  async setupAndStartLocalOverrides(uiSourceCode: UISourceCode, askForFolder: () => Promise<void>): Promise<boolean> {
    if (!this.#project && this.isUISourceCodeOverridable(uiSourceCode)) {
      userMetrics.actionTaken(Action.OverrideContentContextMenuSetup);
      await askForFolder();
      await IsolatedFileSystemManager.instance().addFileSystem('overrides');
    }
    if (!this.#project) {
      userMetrics.actionTaken(Action.OverrideContentContextMenuAbandonSetup);
      return false;
    }
    if (!this.#enabledSetting.get()) {
      userMetrics.actionTaken(Action.OverrideContentContextMenuActivateDisabled);
      const updated = this.once('LocalOverridesProjectUpdated');
      this.#enabledSetting.set(true);
      await updated;
    }
    if (this.#isOverridden(uiSourceCode)) {
      userMetrics.actionTaken(Action.OverrideContentContextMenuOpenExistingFile);
    } else {
      userMetrics.actionTaken(Action.OverrideContentContextMenuSaveNewFile);
      uiSourceCode.commitWorkingCopy();
      await this.saveUISourceCodeForOverrides(uiSourceCode);
    }
    return this.#isOverridden(uiSourceCode);
  }

  /** A stored file counts as soon as it exists, even if it hasn't been linked yet. */
  #isOverridden(networkFile: UISourceCode): boolean {
    return (
      this.#bindings.has(networkFile) ||
      this.#savingForOverrides.has(networkFile) ||
      !!this.storedFileForUrl(networkFile.url())
    );
  }

  /** The file that overrides the body of this URL. */
  storedFileForUrl(url: string): UISourceCode | null {
    const project = this.#active ? this.#project : null;
    return (
      project?.uiSourceCodeForURL(this.fileUrlFromNetworkUrl(url)) ??
      project?.uiSourceCodeForURL(project.fileSystemBaseURL + encodedFlatPath(url)) ??
      null
    );
  }

  async saveUISourceCodeForOverrides(uiSourceCode: UISourceCode): Promise<void> {
    if (!this.#active || !this.isUISourceCodeOverridable(uiSourceCode) || this.#isOverridden(uiSourceCode)) {
      return;
    }
    this.#savingForOverrides.add(uiSourceCode);
    try {
      let path = this.encodedPathFromUrl(uiSourceCode.url());
      this.#networkFilesByEncodedPath.set(path, uiSourceCode);
      let occupant = await this.#project?.occupantOf(path);
      if (occupant === 'obstacle') {
        path = encodedFlatPath(uiSourceCode.url());
        occupant = await this.#project?.occupantOf(path);
      }
      if (occupant === 'file') {
        // It comes from another window and stays as it is. What was edited here is linked with it as unsaved text.
        this.#savingForOverrides.delete(uiSourceCode);
        this.#project?.addFile(path);
        return;
      }
      const [folder, name] = splitPath(path);
      const {content, isEncoded} = await uiSourceCode.requestContent();
      if (content === null && uiSourceCode.contentType().isDocument()) {
        // With an empty text in its place, the next page would be white.
        return;
      }
      // If the target no longer has another body, the override starts as an empty file for the user to fill.
      await this.#project?.createFile(folder, ParsedURL.encodedPathToRawPathString(name), content ?? '', isEncoded);
    } finally {
      this.#savingForOverrides.delete(uiSourceCode);
    }
  }

  /** Settles when the targets have received the new patterns. */
  updateInterceptionPatterns(): Promise<void> {
    return this.#interceptor.updateInterceptionPatterns();
  }

  // ---- Headers

  /** The ".headers" file whose rules are edited for this URL. Works even while overrides are disabled. */
  getHeadersUISourceCodeFromUrl(url: string): UISourceCode | null {
    return this.#project?.uiSourceCodeForURL(this.#project.fileSystemBaseURL + this.#headersPathFor(url)) ?? null;
  }

  /** It is next to the stored file, or further up if an override is stored in place of one of the folders. */
  #headersPathFor(url: string): string {
    const names = this.encodedPathFromUrl(url, true).split('/').slice(0, -1);
    const isFile = (_: string, index: number) =>
      !!this.#project?.uiSourceCodeForURL(this.#project.fileSystemBaseURL + names.slice(0, index + 1).join('/'));
    const obstacle = names.findIndex(isFile);
    return [...(obstacle < 0 ? names : names.slice(0, obstacle)), HEADERS_FILENAME].join('/');
  }

  /** The name of the URL in the rules of its ".headers" file. */
  headerRuleNameFor(url: string): string {
    const depth = this.#headersPathFor(url).split('/').length - 1;
    return this.rawPathFromUrl(url, true).split('/').slice(depth).join('/');
  }

  async getOrCreateHeadersUISourceCodeFromUrl(url: string): Promise<UISourceCode | null> {
    return this.#headerFileCreation.run(async () => {
      const existing = this.getHeadersUISourceCodeFromUrl(url);
      if (existing || !this.#project) {
        return existing;
      }
      const path = this.#headersPathFor(url);
      if ((await this.#project.occupantOf(path)) === 'file') {
        return this.#project.addFile(path);
      }
      userMetrics.actionTaken(Action.HeaderOverrideFileCreated);
      return this.#project.createFile(splitPath(path)[0], HEADERS_FILENAME, '');
    });
  }

  /** Prevents two quick requests from creating both ".headers" and ".headers1". */
  readonly #headerFileCreation = new Mutex();

  isActiveHeaderOverrides(uiSourceCode: UISourceCode): boolean {
    return (
      this.#enabledSetting.get() &&
      uiSourceCode.url().endsWith(HEADERS_FILENAME) &&
      this.hasMatchingNetworkUISourceCodeForHeaderOverridesFile(uiSourceCode)
    );
  }

  hasMatchingNetworkUISourceCodeForHeaderOverridesFile(headersFile: UISourceCode): boolean {
    if (headersFile.project() !== this.#project) {
      return false;
    }
    const folder = FileSystemWorkspaceBinding.relativePath(headersFile).join('/').slice(0, -HEADERS_FILENAME.length);
    return [...this.#networkFilesByEncodedPath.keys()].some(path => path.startsWith(folder));
  }

  /** Announces all ".headers" files from the root folder down to the file's own folder. */
  #announceHeaderFilesOf(file: UISourceCode): void {
    if (!this.#project || !this.#active) {
      return;
    }
    let folder: string = this.#project.fileSystemBaseURL;
    for (const component of this.encodedPathFromUrl(file.url()).split('/')) {
      const headersFile = this.#project.uiSourceCodeForURL(folder + HEADERS_FILENAME);
      if (headersFile) {
        this.#headerFilesToAnnounce.add(headersFile);
      }
      folder += `${component}/`;
    }
    if (this.#headerFilesToAnnounce.size) {
      void this.#announceThrottler.schedule(async () => {
        const files = [...this.#headerFilesToAnnounce];
        this.#headerFilesToAnnounce.clear();
        for (const headersFile of files) {
          this.dispatchEventToListeners('RequestsForHeaderOverridesFileChanged', headersFile);
        }
      });
    }
  }

  // ---- Following the setting, the folder and the files

  async #enabledChanged(): Promise<void> {
    if (this.#enabled === this.#enabledSetting.get()) {
      return;
    }
    this.#enabled = this.#enabledSetting.get();
    if (this.#enabled) {
      userMetrics.actionTaken(Action.PersistenceNetworkOverridesEnabled);
      this.#workspaceListeners.push(
        this.#workspace.addEventListener('UISourceCodeRenamed', ({data}) => void this.#fileRenamed(data.uiSourceCode)),
        this.#workspace.addEventListener('UISourceCodeAdded', ({data}) => void this.#fileAdded(data)),
        this.#workspace.addEventListener('UISourceCodeRemoved', ({data}) => void this.#fileRemoved(data)),
        this.#workspace.addEventListener('WorkingCopyCommitted', ({data}) => {
          void this.saveUISourceCodeForOverrides(data.uiSourceCode);
          void this.updateInterceptionPatterns();
        }),
      );
    } else {
      userMetrics.actionTaken(Action.PersistenceNetworkOverridesDisabled);
      removeEventListeners(this.#workspaceListeners);
    }
    await this.updateActiveProject();
    this.dispatchEventToListeners('LocalOverridesProjectUpdated', this.#enabled);
  }

  async updateActiveProject(): Promise<void> {
    const wasActive = this.#active;
    this.#active = Boolean(this.#enabledSetting.get() && TargetManager.instance().rootTarget() && this.#project);
    if (this.#active === wasActive) {
      return;
    }
    // Done first, so that automapping releases the files that are linked here.
    PersistenceImpl.instance().refreshAutomapping();
    void this.updateInterceptionPatterns();
    if (this.#active) {
      const networkFiles = this.#workspace.uiSourceCodesForProjectType('network');
      await Promise.all(networkFiles.map(file => this.#networkFileAdded(file)));
    } else {
      this.#networkFilesByEncodedPath.clear();
      await Promise.all([...(this.#project?.uiSourceCodes() ?? [])].map(file => this.#releaseStoredFile(file)));
    }
  }

  async setProject(project: FileSystem | null): Promise<void> {
    if (project === this.#project) {
      return;
    }
    const released = [...(this.#project?.uiSourceCodes() ?? [])].map(file => this.#releaseStoredFile(file));
    this.#project = project;
    const paired = [...(project?.uiSourceCodes() ?? [])].map(file => this.#storedFileAdded(file));
    await Promise.all([...released, ...paired, this.updateActiveProject()]);
    this.dispatchEventToListeners('ProjectChanged', project);
  }

  async #projectAdded(project: Project): Promise<void> {
    if (project instanceof FileSystem && project.fileSystem().type() === 'overrides' && project.fileSystemPath()) {
      // There can be only one overrides folder.
      this.#project?.remove();
      await this.setProject(project);
    }
  }

  async #projectRemoved(project: Project): Promise<void> {
    if (project === this.#project) {
      await this.setProject(null);
    } else if (this.#active) {
      await Promise.all([...project.uiSourceCodes()].map(file => this.#networkFileRemoved(file)));
    }
  }

  async #fileAdded(file: UISourceCode): Promise<void> {
    await Promise.all([this.#networkFileAdded(file), this.#storedFileAdded(file)]);
  }

  async #fileRemoved(file: UISourceCode): Promise<void> {
    await (file.project() === this.#project ? this.#releaseStoredFile(file) : this.#networkFileRemoved(file));
  }

  async #fileRenamed(file: UISourceCode): Promise<void> {
    await this.#fileRemoved(file);
    await this.#fileAdded(file);
  }

  async #networkFileAdded(file: UISourceCode): Promise<void> {
    if (file.project().type() !== 'network' || !this.canHandleNetworkUISourceCode(file)) {
      return;
    }
    const path = this.encodedPathFromUrl(file.url());
    const linked = this.#networkFilesByEncodedPath.get(path);
    // Several frames may have loaded the same URL. The override stays linked with the first copy, which has the tab.
    if (!linked || linked === file || !linked.isPresent()) {
      this.#networkFilesByEncodedPath.set(path, file);
      const storedFile = this.storedFileForUrl(file.url());
      if (storedFile) {
        await this.#bind(file, storedFile);
      }
    }
    this.#announceHeaderFilesOf(file);
  }

  async #networkFileRemoved(file: UISourceCode): Promise<void> {
    if (file.project().type() !== 'network') {
      return;
    }
    const path = this.encodedPathFromUrl(file.url());
    // After a reload, a new file may already have taken its place.
    if (this.#networkFilesByEncodedPath.get(path) === file) {
      this.#networkFilesByEncodedPath.delete(path);
    }
    this.#announceHeaderFilesOf(file);
    await this.#locked(file, () => this.#removeBindingOf(file));
    const otherCopy = this.#workspace.findCompatibleUISourceCodes(file).find(copy => copy !== file);
    if (otherCopy && !this.#networkFilesByEncodedPath.has(path)) {
      await this.#networkFileAdded(otherCopy);
    }
  }

  async #storedFileAdded(file: UISourceCode): Promise<void> {
    if (!this.#active || file.project() !== this.#project) {
      return;
    }
    void this.updateInterceptionPatterns();
    const path = FileSystemWorkspaceBinding.relativePath(file).join('/');
    const networkFile =
      this.#networkFilesByEncodedPath.get(path) ??
      this.#networkFilesByEncodedPath.get(this.encodedPathFromUrl(decodeTwice(path)));
    if (networkFile) {
      await this.#bind(networkFile, file);
    }
  }

  async #releaseStoredFile(file: UISourceCode): Promise<void> {
    void this.updateInterceptionPatterns();
    this.#interceptor.forgetOriginalContent(file);
    const binding = this.#bindings.get(file);
    if (binding) {
      await Promise.all([
        this.#interceptor.release(binding.network),
        this.#locked(binding.network, () => this.#removeBindingOf(file)),
      ]);
    } else if (file.url().endsWith(HEADERS_FILENAME)) {
      this.dispatchEventToListeners('RequestsForHeaderOverridesFileChanged', file);
    }
  }

  #locked(networkFile: UISourceCode, action: () => Promise<void>): Promise<void> {
    return getWithDefault(this.#locks, networkFile, () => new Mutex()).run(action);
  }

  #bind(networkFile: UISourceCode, storedFile: UISourceCode): Promise<void> {
    return this.#locked(networkFile, async () => {
      if (this.#bindings.get(networkFile)?.fileSystem === storedFile) {
        return;
      }
      await Promise.all([this.#removeBindingOf(networkFile), this.#removeBindingOf(storedFile)]);
      // Linking compares the two texts, so that no edit is lost.
      await storedFile.requestContent();
      // Meanwhile, overrides may have been disabled or the file deleted.
      if (!this.#active || this.storedFileForUrl(networkFile.url()) !== storedFile) {
        return;
      }
      const binding = new PersistenceBinding(networkFile, storedFile);
      this.#bindings.set(networkFile, binding).set(storedFile, binding);
      const source = this.#savingForOverrides.has(networkFile) ? networkFile : storedFile;
      const isUnedited = !storedFile.isDirty();
      await PersistenceImpl.instance().addBinding(binding);
      if (isUnedited && storedFile.isDirty() && networkFile.content() !== storedFile.content()) {
        void storedFile.offerSavedContent();
      }
      const {content, isEncoded} = await source.requestContent();
      // Committing would discard the other file's unsaved text, which has just been copied by the linking.
      if (content !== null && !source.isDirty()) {
        PersistenceImpl.instance().syncContent(source, content, isEncoded);
      }
    });
  }

  async #removeBindingOf(file: UISourceCode): Promise<void> {
    const binding = this.#bindings.get(file);
    if (binding) {
      this.#bindings.delete(binding.network);
      this.#bindings.delete(binding.fileSystem);
      await PersistenceImpl.instance().removeBinding(binding);
    }
  }
}

/**
 * Node reads its files from the disk, so nothing can be put in their place. And a page never requests the sources that a
 * source map names, even if it loads the script made from one at the same address.
 */
function isRequested(file: UISourceCode): boolean {
  return !file.contentType().isFromSourceMap() && !belongsToNodeTarget(file);
}

const encodedFlatPath = (url: string): string => ParsedURL.rawPathToEncodedPathString(flatPathOfURL(url));

function splitPath(path: string): [folder: string, name: string] {
  const slash = path.lastIndexOf('/');
  return [path.slice(0, Math.max(slash, 0)), path.slice(slash + 1)];
}

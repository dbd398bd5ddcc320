/*
 * Indexes files on disk by path and tries to give a network file one partner among them. Workspace
 * events feed the index; a new network file is computed at once, while a change on disk leads to a
 * throttled sweep over the network files. A computation picks a candidate, compares the text, then
 * records the link and reports it through a callback. Links and files can change between these
 * asynchronous steps, so the state is checked again before a link is made.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode, UISourceCodeMetadata} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {FileSystem} from './FileSystem.ts';
import {canonicalPath, FilesIndex, FolderIndex} from './FolderIndex.ts';
import {belongsToNodeTarget, rewrapNodeJSContent} from './nodeWrapping.ts';

export interface AutomappingStatus {
  readonly network: UISourceCode;
  readonly fileSystem: UISourceCode;
  /** Whether the files have the same time and size. */
  readonly exactMatch: boolean;
}

type StatusCallback = (status: AutomappingStatus) => Promise<void>;

/**
 * Links files that a target has loaded with files in workspace folders. Compares paths first, then time and size, then
 * the text.
 */
export class Automapping {
  readonly #workspace: WorkspaceImpl;
  readonly #onStatusAdded: StatusCallback;
  readonly #onStatusRemoved: StatusCallback;
  readonly #statuses = new Set<AutomappingStatus>();
  /** By either of the two linked files. */
  readonly #statusOfFile = new WeakMap<UISourceCode, AutomappingStatus>();
  /** The current computation for each network file. Earlier ones have been cancelled. */
  readonly #computations = new WeakMap<UISourceCode, Promise<void>>();
  /**
   * Keys are canonicalPath results, the same strings that go into #filesIndex, so what
   * similarFiles finds can be looked up here.
   */
  readonly #filesByURL = new Map<string, UISourceCode>();
  readonly #filesIndex = new FilesIndex();
  /** Workspace folders and repositories inside them. */
  readonly #projectFolders = new FolderIndex();
  /** The folders in which an exact match has been found. */
  readonly #activeFolders = new FolderIndex();
  readonly #interceptors: Array<(file: UISourceCode) => boolean> = [];
  readonly #sweepThrottler = new Throttler(100);

  constructor(workspace: WorkspaceImpl, onStatusAdded: StatusCallback, onStatusRemoved: StatusCallback) {
    this.#workspace = workspace;
    this.#onStatusAdded = onStatusAdded;
    this.#onStatusRemoved = onStatusRemoved;
    workspace.addEventListener('UISourceCodeAdded', ({data}) => this.#fileAdded(data));
    workspace.addEventListener('UISourceCodeRemoved', ({data}) => this.#fileRemoved(data));
    workspace.addEventListener('UISourceCodeRenamed', ({data: {uiSourceCode, oldURL}}) => {
      if (uiSourceCode.project() instanceof FileSystem) {
        // The file already has its new URL here, so its index entry has to be removed under the
        // old one.
        this.#fileRemoved(uiSourceCode, oldURL);
        this.#fileAdded(uiSourceCode);
      }
    });
    workspace.addEventListener('ProjectAdded', ({data}) => this.#projectAdded(data));
    workspace.addEventListener('ProjectRemoved', ({data}) => this.#projectRemoved(data));
    for (const project of workspace.projects()) {
      this.#projectAdded(project);
    }
  }

  /** Network files for which the interceptor returns true are ignored. */
  addNetworkInterceptor(interceptor: (file: UISourceCode) => boolean): void {
    this.#interceptors.push(interceptor);
    this.scheduleRemap();
  }

  /**
   * Clears the links before the sweep, because computeNetworkStatus skips a file that still has
   * one. A sweep alone just gives unlinked files another try.
   */
  scheduleRemap(): void {
    for (const {network} of [...this.#statuses]) {
      this.clearNetworkStatus(network);
    }
    this.scheduleSweep();
  }

  scheduleSweep(): void {
    if (this.#filesByURL.size) {
      void this.#sweepThrottler.schedule(async () => {
        const files = this.#workspace.uiSourceCodesForProjectType('network');
        await Promise.all(files.map(file => this.computeNetworkStatus(file)));
      });
    }
  }

  #projectAdded(project: Project): void {
    for (const file of project.uiSourceCodes()) {
      this.#fileAdded(file);
    }
    if (project instanceof FileSystem) {
      for (const folder of foldersOf(project)) {
        this.#projectFolders.addFolder(folder);
      }
      this.scheduleRemap();
    }
  }

  #projectRemoved(project: Project): void {
    for (const file of project.uiSourceCodes()) {
      this.#fileRemoved(file);
    }
    if (project instanceof FileSystem) {
      // Must come before the folders are removed: clearNetworkStatus looks up the closest project
      // folder to take an exact match out of #activeFolders.
      this.scheduleRemap();
      for (const folder of foldersOf(project)) {
        this.#projectFolders.removeFolder(folder);
      }
    } else {
      // The workspace file has lost its partner and can be linked with another file.
      this.scheduleSweep();
    }
  }

  #fileAdded(file: UISourceCode): void {
    const project = file.project();
    if (project instanceof FileSystem && project.fileSystem().supportsAutomapping()) {
      const url = canonicalPath(file.url());
      this.#filesIndex.addPath(url);
      this.#filesByURL.set(url, file);
      this.scheduleSweep();
    } else if (project.type() === 'network') {
      void this.computeNetworkStatus(file);
    }
  }

  #fileRemoved(file: UISourceCode, url: string = file.url()): void {
    if (file.project() instanceof FileSystem) {
      this.#filesIndex.removePath(canonicalPath(url));
      this.#filesByURL.delete(canonicalPath(url));
    }
    // A linked workspace file leads to its network partner. Otherwise the file itself is passed,
    // which for a network file also cancels a running computation.
    this.clearNetworkStatus(this.#statusOfFile.get(file)?.network ?? file);
  }

  /** Settles when it has been decided whether the file has a partner. */
  computeNetworkStatus(networkFile: UISourceCode): Promise<void> {
    const running = this.#computations.get(networkFile);
    if (running) {
      return running;
    }
    if (
      !this.#filesByURL.size ||
      this.#statusOfFile.has(networkFile) ||
      networkFile.url().startsWith('wasm:') ||
      this.#interceptors.some(intercepts => intercepts(networkFile))
    ) {
      return Promise.resolve();
    }
    // The map entry decides whether this computation still counts: once clearNetworkStatus deletes
    // it or a newer computation replaces it, the candidate is dropped. Promise callbacks wait for
    // synchronous code to end, so the entry is set before the first check.
    const isCurrent = (): boolean => this.#computations.get(networkFile) === computation;
    const computation: Promise<void> = this.#findCandidate(networkFile)
      .then(async candidate => {
        if (candidate && isCurrent() && (await haveSameContent(candidate)) && isCurrent()) {
          await this.#accept(candidate);
        }
      })
      .finally(() => isCurrent() && this.#computations.delete(networkFile));
    this.#computations.set(networkFile, computation);
    return computation;
  }

  clearNetworkStatus(networkFile: UISourceCode): void {
    // Comes before the early return, so that a file without a link still has its running
    // computation cancelled.
    this.#computations.delete(networkFile);
    const status = this.#statusOfFile.get(networkFile);
    if (!status) {
      return;
    }
    this.#statuses.delete(status);
    this.#statusOfFile.delete(status.network);
    this.#statusOfFile.delete(status.fileSystem);
    if (status.exactMatch) {
      this.#activeFolders.removeFolder(this.#projectFolders.closestParentFolder(status.fileSystem.url()));
    }
    void this.#onStatusRemoved(status);
  }

  async #accept(status: AutomappingStatus): Promise<void> {
    const {network, fileSystem} = status;
    // While the texts were read, the file may have been removed or renamed, or another network
    // file may have taken it as its partner. The first to get here wins.
    const isStillThere = this.#filesByURL.get(canonicalPath(fileSystem.url())) === fileSystem;
    if (!isStillThere || this.#statusOfFile.has(network) || this.#statusOfFile.has(fileSystem)) {
      return;
    }
    this.#statuses.add(status);
    this.#statusOfFile.set(network, status).set(fileSystem, status);
    const folder = status.exactMatch && this.#projectFolders.closestParentFolder(fileSystem.url());
    if (folder && this.#activeFolders.addFolder(folder)) {
      // Files in this folder can now be linked even if time and size are unknown.
      this.scheduleSweep();
    }
    await this.#onStatusAdded(status);
  }

  async #findCandidate(network: UISourceCode): Promise<AutomappingStatus | null> {
    // Several candidates are as good as none: the result is null unless there is exactly one.
    const only = (files: Array<UISourceCode | undefined>, exactMatch: boolean) =>
      files.length === 1 && files[0] ? {network, fileSystem: files[0], exactMatch} : null;
    const url = network.url();
    if (/^(?:file|snippet):/.test(url)) {
      return only([this.#filesByURL.get(canonicalPath(url))], false);
    }
    const path = ParsedURL.extractPath(url);
    // A path such as /docs/ is searched as /docs/index.html.
    const candidates = (path ? this.#filesIndex.similarFiles(canonicalPath(path.replace(/\/$/, '/index.html'))) : [])
      .map(similar => this.#filesByURL.get(similar))
      .filter(file => file !== undefined);
    if (!candidates.length) {
      return null;
    }
    // Promise.all keeps the order, so stored[index] belongs to candidates[index] below.
    const [served, ...stored] = await Promise.all([network, ...candidates].map(file => file.requestMetadata()));
    const isActive = (file: UISourceCode): boolean => this.#activeFolders.closestParentFolder(file.url()) !== '';
    // With neither time nor size there is nothing to compare, so a candidate counts only if its
    // folder already has an exact match.
    if (!served || (!served.modificationTime && typeof served.contentSize !== 'number')) {
      return only(candidates.filter(isActive), false);
    }
    const matching = candidates.filter((_, index) => metadataAgree(served, stored[index]));
    // Active folders break ties: if three files match and one is in an active folder, that one is
    // taken. If two are, the result is null.
    return only(matching.some(isActive) ? matching.filter(isActive) : matching, true);
  }
}

/**
 * Repositories are listed beside the root to keep active folders small: with /w and a repository
 * /w/a, an exact match in /w/a activates that folder and not the rest of /w.
 */
function foldersOf(project: FileSystem): string[] {
  return [...project.initialGitFolders(), project.fileSystemPath()];
}

function metadataAgree(served: UISourceCodeMetadata, stored: UISourceCodeMetadata | null): boolean {
  if (!stored) {
    return false;
  }
  const [servedTime, storedTime] = [served.modificationTime, stored.modificationTime];
  // HTTP dates have whole seconds, so a file saved at 10.9 s may be served as 10 s; the 900 ms
  // between them still agree, while 1000 ms don't. A time missing on either side doesn't rule a
  // file out.
  const timesAgree = !servedTime || !storedTime || Math.abs(servedTime.getTime() - storedTime.getTime()) < 1000;
  return timesAgree && (!served.contentSize || served.contentSize === stored.contentSize);
}

async function haveSameContent({network, fileSystem}: AutomappingStatus): Promise<boolean> {
  // Files from a source map and files that aren't text are accepted without comparing contents.
  if (network.contentType().isFromSourceMap() || !fileSystem.contentType().isTextType()) {
    return true;
  }
  if (fileSystem.isDirty() && (network.isDirty() || network.hasCommits())) {
    return false;
  }
  const contents = await Promise.all([fileSystem.requestContentData(), network.project().requestFileContent(network)]);
  const [stored, served] = contents.map(data => (ContentData.isError(data) || !data.isTextContent ? null : data.text));
  // An empty stored file passes the null check, but an empty served text is refused, so two empty
  // files aren't linked.
  if (stored === null || !served) {
    return false;
  }
  // Snippets run with an additional line that contains their name.
  const text = network.url().startsWith('snippet:') ? served.replace(/\n\/\/# sourceURL=.*\s*$/, '') : served;
  const comparable = belongsToNodeTarget(network) ? rewrapNodeJSContent(fileSystem, stored, text) : text;
  // Whitespace at the end is ignored, so a final newline on one side makes no difference, but a
  // changed indent inside the text does.
  return stored.trimEnd() === comparable.trimEnd();
}

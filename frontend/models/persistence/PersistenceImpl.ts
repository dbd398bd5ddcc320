import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import type {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {editBetween} from '#models/text_utils/editBetween.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Automapping, type AutomappingStatus} from './Automapping.ts';
import {canonicalPath} from './FolderIndex.ts';
import {belongsToNodeTarget, rewrapNodeJSContent} from './nodeWrapping.ts';

/** Two files with the same content: the one that a target has loaded, and the developer's own file. */
export class PersistenceBinding {
  readonly network: UISourceCode;
  readonly fileSystem: UISourceCode;

  constructor(network: UISourceCode, fileSystem: UISourceCode) {
    this.network = network;
    this.fileSystem = fileSystem;
  }
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({BindingCreated: 'BindingCreated', BindingRemoved: 'BindingRemoved'});

export interface EventTypes {
  BindingCreated: PersistenceBinding;
  BindingRemoved: PersistenceBinding;
}

interface Options {
  forceNew?: boolean;
  workspace?: WorkspaceImpl;
  breakpointManager?: BreakpointManager;
}

let instance: PersistenceImpl | undefined;

/**
 * Manages all bindings. A binding copies edits and saves in both directions, and breakpoints belong to its network
 * file.
 */
export class PersistenceImpl extends ObjectWrapper<EventTypes> {
  readonly #workspace: WorkspaceImpl;
  readonly #breakpointManager: BreakpointManager;
  readonly #automapping: Automapping;
  /** By either of the two files. */
  readonly #bindings = new WeakMap<UISourceCode, PersistenceBinding>();
  readonly #fileListeners = new WeakMap<PersistenceBinding, EventDescriptor[]>();
  /** Bindings whose files are being synchronised. Events from these updates must be ignored. */
  readonly #muted = new WeakSet<PersistenceBinding>();
  /** The number of bound files in each folder. */
  readonly #bindingCounts = new Map<string, number>();
  /** The URL that was counted, because the file may have been renamed before its binding is removed. */
  readonly #countedURLs = new WeakMap<PersistenceBinding, string>();
  readonly #subscribers = new Multimap<UISourceCode, () => void>();

  private constructor(workspace: WorkspaceImpl, breakpointManager: BreakpointManager) {
    super();
    this.#workspace = workspace;
    this.#breakpointManager = breakpointManager;
    // Breakpoints are restored only when it is known to which file they belong.
    breakpointManager.addUpdateBindingsCallback(async file => {
      if (file.project().type() === 'network') {
        await this.#automapping.computeNetworkStatus(file);
      }
    });
    breakpointManager.setKeptFilesTest(file => this.#bindings.has(file));
    const automapped = new WeakMap<AutomappingStatus, PersistenceBinding>();
    this.#automapping = new Automapping(
      workspace,
      status => {
        const binding = new PersistenceBinding(status.network, status.fileSystem);
        automapped.set(status, binding);
        return this.addBinding(binding);
      },
      status => this.removeBinding(automapped.get(status)!),
    );
  }

  static instance({forceNew, workspace, breakpointManager}: Options = {}): PersistenceImpl {
    if (!instance || forceNew) {
      if (!workspace || !breakpointManager) {
        throw new Error('Missing arguments for workspace');
      }
      instance = new PersistenceImpl(workspace, breakpointManager);
    }
    return instance;
  }

  static hasInstance(): boolean {
    return instance !== undefined;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  addNetworkInterceptor(interceptor: (networkFile: UISourceCode) => boolean): void {
    this.#automapping.addNetworkInterceptor(interceptor);
  }

  refreshAutomapping(): void {
    this.#automapping.scheduleRemap();
  }

  /** Settles when it is known whether the network file belongs to one in the workspace. */
  whenDecided(network: UISourceCode): Promise<void> {
    return this.#automapping.computeNetworkStatus(network);
  }

  binding(uiSourceCode: UISourceCode): PersistenceBinding | null {
    return this.#bindings.get(uiSourceCode) ?? null;
  }

  network(uiSourceCode: UISourceCode): UISourceCode | null {
    return this.binding(uiSourceCode)?.network ?? null;
  }

  fileSystem(uiSourceCode: UISourceCode): UISourceCode | null {
    return this.binding(uiSourceCode)?.fileSystem ?? null;
  }

  /** Whether the file was edited and saved only in the target, so that the change is lost when the page closes. */
  hasUnsavedCommittedChanges(uiSourceCode: UISourceCode): boolean {
    return (
      !this.#workspace.hasResourceContentTrackingExtensions() &&
      !uiSourceCode.project().canSetFileContent() &&
      !this.#bindings.has(uiSourceCode) &&
      uiSourceCode.hasCommits()
    );
  }

  /** The callback is called whenever a binding of the file is added or removed. */
  subscribeForBindingEvent(uiSourceCode: UISourceCode, callback: () => void): void {
    this.#subscribers.set(uiSourceCode, callback);
  }

  unsubscribeFromBindingEvent(uiSourceCode: UISourceCode, callback: () => void): void {
    this.#subscribers.delete(uiSourceCode, callback);
  }

  /** Whether the folder with this URL contains a bound file. */
  filePathHasBindings(path: string): boolean {
    return this.#bindingCounts.has(canonicalPath(path.endsWith('/') ? path : `${path}/`));
  }

  /**
   * The binding can be found immediately. Its event is dispatched when breakpoints and unsaved text have been moved.
   */
  async addBinding(binding: PersistenceBinding): Promise<void> {
    const {network, fileSystem} = binding;
    this.#bindings.set(network, binding).set(fileSystem, binding);
    fileSystem.forceLoadOnCheckContent();
    this.#fileListeners.set(
      binding,
      [network, fileSystem].flatMap(file => [
        file.addEventListener('WorkingCopyCommitted', ({data}) => this.syncContent(file, data.content, data.encoded)),
        file.addEventListener('WorkingCopyChanged', () => this.#syncWorkingCopy(file)),
      ]),
    );
    this.#countedURLs.set(binding, fileSystem.url());
    this.#count(binding, 1);

    await this.#moveBreakpoints(fileSystem, network);
    if (this.binding(network) !== binding) {
      return;
    }
    console.assert(!fileSystem.isDirty() || !network.isDirty(), 'Both files of a binding have unsaved text');
    if (fileSystem.isDirty()) {
      this.#syncWorkingCopy(fileSystem);
    } else if (network.isDirty()) {
      this.#syncWorkingCopy(network);
    } else if (network.hasCommits() && fileSystem.contentLoaded() && network.content() !== fileSystem.content()) {
      network.setWorkingCopy(network.content());
    }
    this.#announce('BindingCreated', binding);
  }

  async removeBinding(binding: PersistenceBinding): Promise<void> {
    const {network, fileSystem} = binding;
    if (this.binding(network) !== binding) {
      return;
    }
    console.assert(this.binding(fileSystem) === binding, `ERROR: inconsistent binding for networkURL ${network.url()}`);
    this.#bindings.delete(network);
    this.#bindings.delete(fileSystem);
    removeEventListeners(this.#fileListeners.get(binding) ?? []);
    this.#count(binding, -1);
    await this.#breakpointManager.copyBreakpoints(network, fileSystem);
    this.#announce('BindingRemoved', binding);
  }

  #announce(event: keyof EventTypes, binding: PersistenceBinding): void {
    for (const callback of [...this.#subscribers.get(binding.network), ...this.#subscribers.get(binding.fileSystem)]) {
      callback();
    }
    this.dispatchEventToListeners(event, binding);
  }

  #count(binding: PersistenceBinding, change: 1 | -1): void {
    let prefix = '';
    for (const component of canonicalPath(this.#countedURLs.get(binding) ?? '').split('/')) {
      prefix += `${component}/`;
      const count = (this.#bindingCounts.get(prefix) ?? 0) + change;
      if (count > 0) {
        this.#bindingCounts.set(prefix, count);
      } else {
        this.#bindingCounts.delete(prefix);
      }
    }
  }

  async #moveBreakpoints(from: UISourceCode, to: UISourceCode): Promise<void> {
    const manager = this.#breakpointManager;
    const breakpoints = new Set(manager.breakpointLocationsForUISourceCode(from).map(({breakpoint}) => breakpoint));
    if (from.canonicalScriptId() === to.canonicalScriptId()) {
      // A snippet and its script have the same URL. The script may be paused at the breakpoint, so it stays set.
      for (const breakpoint of breakpoints) {
        breakpoint.addUISourceCode(to);
        breakpoint.removeUISourceCode(from);
      }
    } else if (breakpoints.size) {
      // The target may still be running another text than that of its override.
      const edit = await editBetween(await manager.textOfBreakpoints(from), await manager.textOfBreakpoints(to));
      await Promise.all(
        Array.from(breakpoints, async breakpoint => {
          await breakpoint.remove(false);
          const {storageState} = breakpoint;
          const {lineNumber, columnNumber} = edit?.place(storageState) ?? storageState;
          const {condition, enabled, isLogpoint} = storageState;
          await manager.setBreakpoint(to, lineNumber, columnNumber, condition, enabled, isLogpoint, 'RESTORED');
        }),
      );
    }
  }

  /** Saves the content in the bound file. */
  syncContent(uiSourceCode: UISourceCode, content: string, encoded: boolean): void {
    this.#updatePartner(uiSourceCode, (partner, isNode) =>
      partner.setContent(
        isNode && !encoded ? rewrapNodeJSContent(partner, partner.content(), content) : content,
        encoded,
      ),
    );
  }

  #syncWorkingCopy(source: UISourceCode): void {
    this.#updatePartner(source, (partner, isNode) => {
      if (!source.isDirty()) {
        partner.resetWorkingCopy();
        return;
      }
      partner.setWorkingCopyGetter(() =>
        isNode ? rewrapNodeJSContent(partner, partner.content(), source.workingCopy()) : source.workingCopy(),
      );
    });
  }

  /**
   * For a Node target, the update waits for the other file's content, which determines how the text has to be wrapped.
   */
  #updatePartner(source: UISourceCode, update: (partner: UISourceCode, isNode: boolean) => void): void {
    const binding = this.binding(source);
    if (!binding || this.#muted.has(binding)) {
      return;
    }
    const partner = source === binding.network ? binding.fileSystem : binding.network;
    const isNode = belongsToNodeTarget(binding.network);
    const run = (): void => {
      this.#muted.add(binding);
      try {
        update(partner, isNode);
      } finally {
        this.#muted.delete(binding);
      }
    };
    if (isNode && !partner.contentLoaded()) {
      void partner.requestContentData().then(run);
    } else {
      run();
    }
  }
}

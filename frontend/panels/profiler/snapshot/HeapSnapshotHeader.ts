import {Console} from '#core/common/events/Console.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {IsolateManager} from '#core/sdk/profiling/IsolateManager.ts';
import {TempFile} from '#models/bindings/TempFile.ts';
import {HeapSnapshotProgressEvent} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {localizeProgress} from '#models/heap_snapshot_model/progressTexts.ts';
import {type DataDisplayDelegate, ProfileHeader} from '../ProfileHeader.ts';
import {ProfileSidebarTreeElement} from '../ProfileSidebarTreeElement.ts';
import type {HeapSnapshotProfileType} from './HeapSnapshotProfileType.ts';
import {HeapSnapshotProfileView} from './HeapSnapshotProfileView.ts';
import {HeapSnapshotWorkerProxy, inBackground} from './HeapSnapshotWorkerProxy.ts';
import {SnapshotLoaderProxy, type SnapshotProxy} from './proxies.ts';

const UIStrings = {
  snapshotD: 'Snapshot {PH1}',
  loading: 'Loading…',
  savingD: 'Saving… {PH1}%',
  percentagePlaceholder: '{PH1}%',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/HeapSnapshotHeader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The target sends thousands of small chunks, and each write to a temp file costs more than the one before. */
const TEMP_FILE_BATCH_LENGTH = 4_000_000;

/** Targets can share a VM, as the frames of one site do. */
function vmOf(model: HeapProfilerModel): object {
  return IsolateManager.instance().isolateByModel(model.runtimeModel()) ?? model;
}

function percentOf(done: number, total: number): string {
  return (total ? (100 * done) / total : 0).toFixed(0);
}

/** A heap snapshot. Its text streams into a worker of its own, and into a temp file from which it can be saved. */
export class HeapSnapshotHeader extends ProfileHeader {
  /** -1 until the snapshot is built. */
  maxJSObjectId = -1;
  /** Gives null when the snapshot has failed or was removed instead. */
  readonly loadPromise: Promise<SnapshotProxy | null>;
  readonly #loaded = withResolvers<SnapshotProxy | null>();
  #model: HeapProfilerModel | null;
  #formerVM: object | null = null;
  #worker: HeapSnapshotWorkerProxy | null = null;
  #loader: SnapshotLoaderProxy | null = null;
  #copy: TempFile | null = null;
  #uncopiedChunks: string[] = [];
  #uncopiedLength = 0;
  #isSaving = false;
  #wasDisposed = false;

  /** There is no model for a snapshot from a file. */
  constructor(model: HeapProfilerModel | null, type: HeapSnapshotProfileType, title?: string) {
    super(type, title ?? i18nString(UIStrings.snapshotD, {PH1: type.nextProfileUid()}));
    this.#model = model;
    this.loadPromise = this.#loaded.promise;
  }

  override profileType(): HeapSnapshotProfileType {
    return super.profileType() as HeapSnapshotProfileType;
  }

  /** None for a snapshot whose objects can't be asked for, because it is from a file or its VM is gone. */
  heapProfilerModel(): HeapProfilerModel | null {
    return this.#model;
  }

  /** The snapshot stays, but its ids mean nothing to the model any more. It is still related to others of `formerVM`. */
  leaveVM(formerVM: object): void {
    this.#model = null;
    this.#formerVM = formerVM;
  }

  /** Ids of objects are only valid within one. Null for a file, which doesn't tell. */
  #vm(): object | null {
    return this.#model ? vmOf(this.#model) : this.#formerVM;
  }

  isOfVM(model: HeapProfilerModel): boolean {
    return this.#vm() === vmOf(model);
  }

  /** Whether an id can stand for the same object in both. */
  isComparableTo(other: HeapSnapshotHeader): boolean {
    const [own, others] = [this.#vm(), other.#vm()];
    return !own || !others || own === others;
  }

  override createSidebarTreeElement(delegate: DataDisplayDelegate): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(delegate, this, 'heap-snapshot-sidebar-tree-item');
  }

  override createView(delegate: DataDisplayDelegate): HeapSnapshotProfileView {
    return new HeapSnapshotProfileView(delegate, this);
  }

  // From the target

  reportProgress(done: number, total: number, finished?: boolean): void {
    if (this.#wasDisposed || this.#loader) {
      return;
    }
    this.updateStatus(i18nString(UIStrings.percentagePlaceholder, {PH1: percentOf(done, total)}), true);
    if (finished) {
      this.#prepareToLoad();
    }
  }

  transferChunk(chunk: string): void {
    if (this.#wasDisposed) {
      return;
    }
    // Not every runtime reports its progress first.
    inBackground(this.#prepareToLoad().write(chunk));
    this.#uncopiedChunks.push(chunk);
    this.#uncopiedLength += chunk.length;
    // A character that is split between two writes would be damaged.
    if (this.#uncopiedLength >= TEMP_FILE_BATCH_LENGTH && chunk.slice(-2).isWellFormed()) {
      this.#copyChunks();
    }
  }

  #copyChunks(): void {
    if (this.#uncopiedLength) {
      this.#copy ??= new TempFile();
      this.#copy.write([this.#uncopiedChunks.join('')]);
    }
    this.#uncopiedChunks = [];
    this.#uncopiedLength = 0;
  }

  /** The target has sent everything. The text can be saved even if no snapshot can be built from it. */
  finishLoad(): void {
    if (!this.#wasDisposed) {
      this.#copyChunks();
      this.tempFile = this.#copy;
      this.#build().catch((error: Error) => this.fail(error.message));
    }
  }

  // From a file

  override async loadFromFile(file: File): Promise<void> {
    inBackground(this.#prepareToLoad().write(file));
    await this.#build();
  }

  // The worker

  #prepareToLoad(): SnapshotLoaderProxy {
    if (!this.#loader) {
      this.updateStatus(i18nString(UIStrings.loading), true);
      this.#worker = new HeapSnapshotWorkerProxy((eventName, data) => {
        if (eventName === HeapSnapshotProgressEvent.BrokenSnapshot) {
          Console.instance().error(data);
        } else if (eventName === HeapSnapshotProgressEvent.Update && this.failure === null) {
          this.updateStatus(localizeProgress(data));
        }
      });
      this.#worker.addEventListener('Wait', ({data: wait}) => this.updateStatus(null, wait));
      this.#loader = new SnapshotLoaderProxy(this.#worker);
    }
    return this.#loader;
  }

  async #build(): Promise<void> {
    const snapshot = await this.#prepareToLoad().close(this.uid);
    this.maxJSObjectId = snapshot.maxJSObjectId;
    this.updateStatus(bytesToString(snapshot.totalSize), false);
    this.#worker?.startCheckingForLongRunningCalls();
    this.#loaded.resolve(snapshot);
    this.profileType().dispatchEventToListeners('SnapshotReceived', this);
  }

  #endLoading(): void {
    this.#worker?.dispose();
    this.#loaded.resolve(null);
    this.#copy = null;
    this.#uncopiedChunks = [];
  }

  override fail(reason: string): void {
    if (!this.#wasDisposed) {
      this.#endLoading();
      super.fail(reason);
    }
  }

  override dispose(): void {
    this.#wasDisposed = true;
    this.#endLoading();
    super.dispose();
  }

  // Saving

  /** The file gets exactly the text that the target sent. */
  override async saveToFile(): Promise<void> {
    // Two saves under one name would write into each other.
    if (this.#isSaving) {
      return;
    }
    this.#isSaving = true;
    try {
      const snapshot = await this.loadPromise;
      if (!this.#wasDisposed && this.canSaveToFile()) {
        await this.#writeCopy();
        if (snapshot) {
          this.updateStatus(bytesToString(snapshot.totalSize), false);
        } else {
          this.fail(this.failure ?? '');
        }
      }
    } finally {
      this.#isSaving = false;
    }
  }

  async #writeCopy(): Promise<void> {
    const copy = this.tempFile;
    // Checked first, so that no empty file is left behind.
    if (!copy || !(await copy.readRange(copy.size() - 1))) {
      Console.instance().error('Failed to open temp file with heap snapshot');
      return;
    }
    const output = await this.openOutput();
    const error =
      output &&
      (await copy.copyToOutputStream(output, reader => {
        this.updateStatus(i18nString(UIStrings.savingD, {PH1: percentOf(reader.loadedSize(), reader.fileSize())}));
      }));
    if (error) {
      Console.instance().error(`Failed to read heap snapshot from temp file: ${error.message}`);
    }
  }
}

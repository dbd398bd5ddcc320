import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

type StorageArea = Protocol.Extensions.StorageArea;

export const STORAGE_AREAS: readonly StorageArea[] = ['session', 'local', 'sync', 'managed'];

const extensionIdOf = (url = ''): string | undefined => extensionOf(url)?.id;

async function checked<T extends Protocol.ProtocolResponseWithError>(request: Promise<T>): Promise<T> {
  const reply = await request;
  if (reply.getError()) {
    throw new Error(reply.getError());
  }
  return reply;
}

/** One storage area of a browser extension. Its operations reject with the browser's error. */
export class ExtensionStorage {
  readonly model: ExtensionStorageModel;
  readonly extensionId: string;
  readonly name: string;
  readonly storageArea: StorageArea;

  constructor(model: ExtensionStorageModel, extensionId: string, name: string, storageArea: StorageArea) {
    this.model = model;
    this.extensionId = extensionId;
    this.name = name;
    this.storageArea = storageArea;
  }

  get key(): string {
    return `${this.extensionId}-${this.storageArea}`;
  }

  get #agent() {
    return this.model.target().extensionsAgent();
  }

  get #address() {
    return {id: this.extensionId, storageArea: this.storageArea};
  }

  async getItems(keys?: string[]): Promise<Record<string, unknown>> {
    return (await checked(this.#agent.invoke_getStorageItems({...this.#address, ...(keys && {keys})}))).data;
  }

  async setItem(key: string, value: unknown): Promise<void> {
    await checked(this.#agent.invoke_setStorageItems({...this.#address, values: {[key]: value}}));
  }

  async removeItem(key: string): Promise<void> {
    await checked(this.#agent.invoke_removeStorageItems({...this.#address, keys: [key]}));
  }

  async clear(): Promise<void> {
    await checked(this.#agent.invoke_clearStorageItems(this.#address));
  }

  /** Whether the target is a page of this extension. */
  matchesTarget(target: Target | null): boolean {
    return extensionIdOf(target?.targetInfo()?.url) === this.extensionId;
  }
}

/** Finds extensions by their execution contexts, and tries which storage areas each of them may use. */
export class ExtensionStorageModel extends SDKModel<{
  ExtensionStorageAdded: ExtensionStorage;
  ExtensionStorageRemoved: ExtensionStorage;
}> {
  static readonly modelName = 'ExtensionStorageModel';

  readonly #storages = new Map<string, Map<StorageArea, ExtensionStorage>>();
  #enabled = false;

  enable(): void {
    const runtimeModel = this.target().model(RuntimeModel);
    if (this.#enabled || !runtimeModel) {
      return;
    }
    this.#enabled = true;
    runtimeModel.addEventListener('ExecutionContextCreated', ({data}) => this.#contextCreated(data));
    runtimeModel.addEventListener('ExecutionContextDestroyed', ({data: destroyed}) => {
      const id = extensionIdOf(destroyed.origin);
      const isSibling = (context: ExecutionContext) => context !== destroyed && extensionIdOf(context.origin) === id;
      if (id && !runtimeModel.executionContexts().some(isSibling)) {
        this.#removeExtension(id);
      }
    });
    for (const context of runtimeModel.executionContexts()) {
      this.#contextCreated(context);
    }
  }

  storageForIdAndArea(extensionId: string, area: StorageArea): ExtensionStorage | undefined {
    return this.#storages.get(extensionId)?.get(area);
  }

  storages(): ExtensionStorage[] {
    return [...this.#storages.values()].flatMap(areas => [...areas.values()]);
  }

  #contextCreated({origin, name}: ExecutionContext): void {
    const id = extensionIdOf(origin);
    if (!id) {
      return;
    }
    const areas = this.#storages.get(id) ?? new Map<StorageArea, ExtensionStorage>();
    this.#storages.set(id, areas);
    for (const area of STORAGE_AREAS) {
      const storage = new ExtensionStorage(this, id, name, area);
      storage.getItems([]).then(
        () => {
          if (this.#storages.get(id) === areas && !areas.has(area)) {
            areas.set(area, storage);
            this.dispatchEventToListeners('ExtensionStorageAdded', storage);
          }
        },
        // The extension has no access to this area.
        () => {},
      );
    }
  }

  #removeExtension(id: string): void {
    const areas = this.#storages.get(id);
    this.#storages.delete(id);
    for (const storage of areas?.values() ?? []) {
      this.dispatchEventToListeners('ExtensionStorageRemoved', storage);
    }
  }
}

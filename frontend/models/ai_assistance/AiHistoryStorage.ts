import {Mutex} from '#core/common/async/Mutex.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import type {AgentResponse, ConversationType} from './AgentResponse.ts';
import {ImageStore, type StoredImage} from './ImageStore.ts';

/** Stands for the data of a picture that has been deleted to save space. */
export const NOT_FOUND_IMAGE_DATA = '';
const DEFAULT_MAX_STORAGE_SIZE = 50 * 1024 * 1024;
/** Limit for all chats together, in characters. They share a storage of some five million with the settings. */
const MAX_TEXT_LENGTH = 2_000_000;

/** A conversation without pictures and callbacks, which can't be stored as JSON. */
export interface SerializedConversation {
  id: string;
  history: AgentResponse[];
  type: ConversationType;
}

const imageIdsOf = ({history}: SerializedConversation): string[] =>
  history.flatMap(item => (item.type === 'user-query' && item.imageId) || []);

let historyStorage: AiHistoryStorage | undefined;

/** All chats, and the pictures that were sent with them. */
export class AiHistoryStorage {
  /** Resolves once `getImageHistory` includes the pictures that earlier pages stored. */
  readonly loaded: Promise<void>;
  readonly #entries: Setting<SerializedConversation[]>;
  readonly #images: ImageStore;
  readonly #mutex = new Mutex();
  readonly #known = new Set<string>();
  readonly #deleted = new Set<string>();

  private constructor(maxStorageSize: number) {
    this.#entries = Settings.instance().createListSetting<SerializedConversation>('ai-assistance-history-entries', {
      id: 'string',
      history: 'array',
    });
    this.#images = new ImageStore('ai-assistance-history-images', maxStorageSize);
    this.loaded = this.#mutex.run(() => this.#images.load());
  }

  static instance({
    forceNew = false,
    maxStorageSize = DEFAULT_MAX_STORAGE_SIZE,
  }: {
    forceNew?: boolean;
    maxStorageSize?: number;
  } = {}): AiHistoryStorage {
    if (!historyStorage || forceNew) {
      historyStorage = new AiHistoryStorage(maxStorageSize);
    }
    return historyStorage;
  }

  getHistory(): SerializedConversation[] {
    return structuredClone(this.#entries.get());
  }

  /** Oldest first. */
  getImageHistory(): StoredImage[] {
    return this.#images.all();
  }

  /** Makes `deleteAll` apply to a chat that has stored nothing yet. */
  keepTrackOf(conversationId: string): void {
    this.#known.add(conversationId);
  }

  /** Call this when a chat starts. If it was opened before a `deleteAll`, it can be stored again. */
  begin(conversationId: string): void {
    this.#deleted.delete(conversationId);
  }

  /** False for a deleted chat. Nothing more is stored for it. */
  isKept(conversationId: string): boolean {
    return !this.#deleted.has(conversationId);
  }

  /** Deletes the oldest chats if there is no room, but never the one that is being stored. */
  async upsertHistoryEntry(entry: SerializedConversation): Promise<void> {
    await this.#mutex.run(async () => {
      const entries = structuredClone(await this.#entries.forceGet());
      if (!this.isKept(entry.id)) {
        return;
      }
      const index = entries.findIndex(({id}) => id === entry.id);
      entries.splice(index === -1 ? entries.length : index, 1, entry);
      let length = 0;
      const dropped = new Set<SerializedConversation>();
      for (const other of entries.toReversed()) {
        length += JSON.stringify(other).length;
        if (length > MAX_TEXT_LENGTH && other !== entry) {
          dropped.add(other);
        }
      }
      this.#entries.set(entries.filter(other => !dropped.has(other)));
      await this.#images.delete([...dropped].flatMap(imageIdsOf));
    });
  }

  /** Deletes the oldest pictures if there is no room, but never the newest one. */
  async upsertImage(image: StoredImage): Promise<void> {
    await this.#mutex.run(() => this.#images.put(image));
  }

  /** With its pictures. */
  async deleteHistoryEntry(conversationId: string): Promise<void> {
    this.#deleted.add(conversationId);
    await this.#mutex.run(async () => {
      const entries = await this.#entries.forceGet();
      const entry = entries.find(({id}) => id === conversationId);
      if (!entry) {
        return;
      }
      this.#entries.set(entries.filter(({id}) => id !== conversationId));
      await this.#images.delete(imageIdsOf(entry));
    });
  }

  async deleteAll(): Promise<void> {
    for (const {id} of this.#entries.get()) {
      this.#deleted.add(id);
    }
    for (const id of this.#known) {
      this.#deleted.add(id);
    }
    await this.#mutex.run(async () => {
      this.#entries.set([]);
      await this.#images.clear();
    });
  }

  clearForTest(): void {
    this.#entries.set([]);
    void this.#images.clear();
  }
}

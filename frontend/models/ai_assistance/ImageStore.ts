/**
 * Keeps pictures in memory, ordered by age, and mirrors each change to an IndexedDB database.
 * Reads come from memory alone, so `load` has to finish before earlier pictures show up. Changes
 * update the memory first and then the database, whose failures are logged and not passed on to
 * the caller.
 */
export interface StoredImage {
  id: string;
  /** Base64. */
  data: string;
  mimeType: string;
}

const STORE = 'images';

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/**
 * Pictures in their own database, because they would fill the few megabytes that all settings share. Without a
 * database they last as long as the page.
 */
export class ImageStore {
  readonly #name: string;
  readonly #maxSize: number;
  /** Oldest first. */
  #images: StoredImage[] = [];
  /**
   * Unset until the first use. Later uses share the same promise, even a rejected one, so opening
   * is tried once per instance.
   */
  #database?: Promise<IDBDatabase | null>;

  /** The size counts the Base64 texts. */
  constructor(name: string, maxSize: number) {
    this.#name = name;
    this.#maxSize = maxSize;
  }

  all(): StoredImage[] {
    return this.#images.map(image => ({...image}));
  }

  async load(): Promise<void> {
    const stored = await this.#use('readonly', store => settled<Array<StoredImage & {time: number}>>(store.getAll()));
    // `getAll` returns records in the order of their ids, so the age has to be restored from
    // `time`, which exists only in the database.
    this.#images = (stored ?? []).sort((a, b) => a.time - b.time).map(({id, data, mimeType}) => ({id, data, mimeType}));
  }

  /** Replacing a picture doesn't change its age. */
  async put(image: StoredImage): Promise<void> {
    const index = this.#images.findIndex(({id}) => id === image.id);
    this.#images.splice(index === -1 ? this.#images.length : index, 1, image);
    let size = 0;
    const dropped: string[] = [];
    // Runs from newest to oldest and tests the size before adding to it. The newest therefore
    // always stays, and the last one kept may cross the limit: with a limit of 10 and pictures of
    // 6, two stay and add up to 12.
    for (const {id, data} of this.#images.toReversed()) {
      if (size >= this.#maxSize) {
        dropped.push(id);
      }
      size += data.length;
    }
    await this.#use('readwrite', async store => {
      // Reading and writing share one transaction, so the old time can't change in between. A new
      // picture gets the current time.
      const replaced = await settled<{time: number} | undefined>(store.get(image.id));
      await settled(store.put({...image, time: replaced?.time ?? Date.now()}));
    });
    await this.delete(dropped);
  }

  async delete(ids: string[]): Promise<void> {
    if (ids.length) {
      this.#images = this.#images.filter(({id}) => !ids.includes(id));
      await this.#use('readwrite', store => Promise.all(ids.map(id => settled(store.delete(id)))));
    }
  }

  async clear(): Promise<void> {
    this.#images = [];
    await this.#use('readwrite', store => settled(store.clear()));
  }

  /** If the database fails, the pictures only exist in this page. */
  async #use<T>(mode: IDBTransactionMode, action: (store: IDBObjectStore) => Promise<T>): Promise<T | undefined> {
    try {
      this.#database ??= this.#open();
      const database = await this.#database;
      // Each action gets a new transaction, because IndexedDB commits one by itself as soon as it
      // has no requests left.
      return database ? await action(database.transaction(STORE, mode).objectStore(STORE)) : undefined;
    } catch (error) {
      console.warn(error);
      return undefined;
    }
  }

  async #open(): Promise<IDBDatabase | null> {
    if (!globalThis.indexedDB) {
      return null;
    }
    const request = indexedDB.open(this.#name, 1);
    // Runs only when the database is first created. With `id` as the key, `put` replaces the
    // record of the same picture.
    request.onupgradeneeded = () => request.result.createObjectStore(STORE, {keyPath: 'id'});
    return settled(request);
  }
}

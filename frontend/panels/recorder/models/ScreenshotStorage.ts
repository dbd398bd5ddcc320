interface StoredScreenshot {
  recordingName: string;
  index: number;
  /** A data URL. */
  data: string;
  size: number;
  /** Grows with every use. */
  lastUse: number;
}

const DATABASE = 'recorder-screenshots';
const STORE = 'screenshots';
/** Index by last use and size. It finds the oldest pictures without reading their data. */
const BY_USE = 'by-use';
const SIZE_LIMIT = 50 * 1024 * 1024;

let instance: ScreenshotStorage | undefined;

/**
 * A picture for each section of each recording. The least recently used ones are deleted when there are too many.
 * They have their own database because they would fill the few megabytes that all settings share. No call fails:
 * a picture that can't be stored is missing the next time.
 */
export class ScreenshotStorage {
  readonly #sizeLimit: number;
  #database?: Promise<IDBDatabase>;
  #lastUse = 0;

  private constructor(sizeLimit: number) {
    this.#sizeLimit = sizeLimit;
  }

  /** `maxSize` limits the total length of all data URLs. It only applies to a new instance. */
  static instance({
    forceNew = false,
    sizeLimit = SIZE_LIMIT,
  }: {
    forceNew?: boolean;
    sizeLimit?: number;
  } = {}): ScreenshotStorage {
    if (!instance || forceNew) {
      instance = new ScreenshotStorage(sizeLimit);
    }
    return instance;
  }

  async getScreenshotForSection(recordingName: string, index: number): Promise<string | null> {
    const found = await this.#run<StoredScreenshot | undefined>(async store => {
      const screenshot = await result(store.get([recordingName, index]));
      if (screenshot) {
        store.put({...screenshot, lastUse: this.#nextUse()});
      }
      return screenshot;
    });
    return found?.data ?? null;
  }

  async storeScreenshotForSection(recordingName: string, index: number, data: string): Promise<void> {
    await this.#run(store => {
      store.put({recordingName, index, data, size: data.length, lastUse: this.#nextUse()} satisfies StoredScreenshot);
      return this.#trim(store);
    });
  }

  async deleteScreenshotsForRecording(recordingName: string): Promise<void> {
    await this.#run(store => {
      store.delete(IDBKeyRange.bound([recordingName], [recordingName, []]));
    });
  }

  async clear(): Promise<void> {
    await this.#run(store => {
      store.clear();
    });
  }

  /** Never deletes the newest one, however large it is. */
  #trim(store: IDBObjectStore): Promise<void> {
    return new Promise((resolve, reject) => {
      let total = 0;
      const request = store.index(BY_USE).openKeyCursor(null, 'prev');
      request.onerror = () => reject(request.error);
      request.onsuccess = () => {
        const cursor = request.result;
        if (!cursor) {
          resolve();
          return;
        }
        if (total >= this.#sizeLimit) {
          store.delete(cursor.primaryKey);
        }
        total += (cursor.key as [lastUse: number, size: number])[1];
        cursor.continue();
      };
    });
  }

  #nextUse(): number {
    this.#lastUse = Math.max(this.#lastUse + 1, Date.now());
    return this.#lastUse;
  }

  /** Resolves once everything that the action did is stored. */
  async #run<T>(action: (store: IDBObjectStore) => T | Promise<T>): Promise<T | undefined> {
    try {
      this.#database ??= open();
      const transaction = (await this.#database).transaction(STORE, 'readwrite');
      const isDone = new Promise((resolve, reject) => {
        transaction.oncomplete = resolve;
        transaction.onabort = () => reject(transaction.error);
      });
      const [answer] = await Promise.all([action(transaction.objectStore(STORE)), isDone]);
      return answer;
    } catch (error) {
      this.#database = undefined;
      console.warn('The screenshots of recordings are not available.', error);
      return undefined;
    }
  }
}

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    const store = request.result.createObjectStore(STORE, {keyPath: ['recordingName', 'index']});
    store.createIndex(BY_USE, ['lastUse', 'size']);
  };
  return result(request);
}

function result<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

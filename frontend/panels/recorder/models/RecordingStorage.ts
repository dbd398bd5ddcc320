import {Mutex} from '#core/common/async/Mutex.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import type {UserFlow} from './Schema.ts';

export interface StoredRecording {
  /** Identifies the recording; never changes. */
  storageName: string;
  flow: UserFlow;
}

let instance: RecordingStorage | undefined;

/** All recordings of the user, in the order of saving. Other windows may write them too. */
export class RecordingStorage {
  readonly #setting: Setting<StoredRecording[]> = Settings.instance().createListSetting('recorder-recordings-ng', {
    storageName: 'string',
    flow: 'object',
  });
  readonly #mutex = new Mutex();
  /** The last write failed because the storage was full, so the newest recordings are only in memory. */
  #isAheadOfStorage = false;

  static instance({forceNew = false} = {}): RecordingStorage {
    if (!instance || forceNew) {
      instance = new RecordingStorage();
    }
    return instance;
  }

  saveRecording(flow: UserFlow): Promise<StoredRecording> {
    return this.#change(recordings => {
      const recording = {storageName: crypto.randomUUID(), flow};
      recordings.push(recording);
      return recording;
    });
  }

  updateRecording(storageName: string, flow: UserFlow): Promise<StoredRecording> {
    return this.#change(recordings => {
      const index = recordings.findIndex(recording => recording.storageName === storageName);
      if (index < 0) {
        throw new Error('No recording is found during updateRecording');
      }
      recordings[index] = {storageName, flow};
      return recordings[index];
    });
  }

  deleteRecording(storageName: string): Promise<void> {
    return this.#change(recordings => {
      const index = recordings.findIndex(recording => recording.storageName === storageName);
      if (index >= 0) {
        recordings.splice(index, 1);
      }
    });
  }

  getRecording(storageName: string): StoredRecording | undefined {
    return this.#setting.get().find(recording => recording.storageName === storageName);
  }

  getRecordings(): StoredRecording[] {
    return this.#setting.get();
  }

  #change<T>(edit: (recordings: StoredRecording[]) => T): Promise<T> {
    return this.#mutex.run(async () => {
      const recordings = [...(this.#isAheadOfStorage ? this.#setting.get() : await this.#setting.forceGet())];
      const result = edit(recordings);
      this.#setting.set(recordings);
      this.#isAheadOfStorage = this.#setting.storage.get(this.#setting.name) !== JSON.stringify(recordings);
      return result;
    });
  }
}

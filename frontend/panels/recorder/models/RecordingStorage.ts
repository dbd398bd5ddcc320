import {Settings} from '#core/common/settings/Settings.ts';
import {SharedList} from '#core/common/settings/SharedList.ts';
import {randomId} from '#core/platform/randomId.ts';
import type {UserFlow} from './Schema.ts';

export interface StoredRecording {
  /** Identifies the recording; never changes. */
  storageName: string;
  flow: UserFlow;
}

let instance: RecordingStorage | undefined;

/** All recordings of the user, in the order of saving. */
export class RecordingStorage {
  readonly #recordings = new SharedList<StoredRecording>(
    Settings.instance().createListSetting('recorder-recordings-ng', {storageName: 'string', flow: 'object'}),
  );

  static instance({forceNew = false} = {}): RecordingStorage {
    if (!instance || forceNew) {
      instance = new RecordingStorage();
    }
    return instance;
  }

  saveRecording(flow: UserFlow): Promise<StoredRecording> {
    return this.#recordings.change(recordings => {
      const recording = {storageName: randomId(), flow};
      recordings.push(recording);
      return recording;
    });
  }

  updateRecording(storageName: string, flow: UserFlow): Promise<StoredRecording> {
    return this.#recordings.change(recordings => {
      const index = recordings.findIndex(recording => recording.storageName === storageName);
      if (index < 0) {
        throw new Error('No recording is found during updateRecording');
      }
      recordings[index] = {storageName, flow};
      return recordings[index];
    });
  }

  deleteRecording(storageName: string): Promise<void> {
    return this.#recordings.change(recordings => {
      const index = recordings.findIndex(recording => recording.storageName === storageName);
      if (index >= 0) {
        recordings.splice(index, 1);
      }
    });
  }

  getRecording(storageName: string): StoredRecording | undefined {
    return this.#recordings.get().find(recording => recording.storageName === storageName);
  }

  getRecordings(): StoredRecording[] {
    return this.#recordings.get();
  }
}

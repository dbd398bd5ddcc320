import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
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

export interface EventTypes {
  /** Another window of the workbench has stored or deleted a recording. */
  ChangedElsewhere: undefined;
}

/** All recordings of the user, in the order of saving. */
export class RecordingStorage extends ObjectWrapper<EventTypes> {
  readonly #recordings = new SharedList<StoredRecording>(
    Settings.instance().createListSetting('recorder-recordings-ng', {storageName: 'string', flow: 'object'}),
  );

  constructor() {
    super();
    this.#recordings.setting.followOtherWindows(() => this.dispatchEventToListeners('ChangedElsewhere'));
  }

  static instance({forceNew = false} = {}): RecordingStorage {
    if (!instance || forceNew) {
      instance = new RecordingStorage();
    }
    return instance;
  }

  /** With a name, it takes the place of the recording of that name, and comes back if another window has deleted it. */
  saveRecording(flow: UserFlow, storageName: string = randomId()): Promise<StoredRecording> {
    return this.#recordings.change(recordings => {
      const recording = {storageName, flow};
      const index = recordings.findIndex(({storageName}) => storageName === recording.storageName);
      recordings.splice(index < 0 ? recordings.length : index, 1, recording);
      return recording;
    });
  }

  /** If `known` is given and another flow is stored by now, this stays, and null is returned. */
  updateRecording(storageName: string, flow: UserFlow, known?: UserFlow): Promise<StoredRecording | null> {
    return this.#recordings.change(recordings => {
      const index = recordings.findIndex(recording => recording.storageName === storageName);
      if (index < 0) {
        throw new Error('No recording is found during updateRecording');
      }
      if (known && JSON.stringify(recordings[index].flow) !== JSON.stringify(known)) {
        return null;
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

import {userMetrics} from '#core/host/UserMetrics.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {RecordingSession} from './models/RecordingSession.ts';
import {RecordingStorage, type StoredRecording} from './models/RecordingStorage.ts';
import {SelectorType, type UserFlow} from './models/Schema.ts';
import type {RecordingSection} from './models/Section.ts';
import {SectionScreenshots} from './SectionScreenshots.ts';
import {switchDeviceModeOff} from './switchDeviceModeOff.ts';

export interface RecordingRequest {
  name: string;
  selectorTypesToRecord: SelectorType[];
  selectorAttribute: string;
}

export interface RecordingOwner {
  /** Shows what has been recorded so far. */
  recordingUpdated(recording: StoredRecording): void;
  recordingStarted(flow: UserFlow): void;
  recordingStopped(flow: UserFlow): void;
  sections(): readonly RecordingSection[];
  /** Shows the new state of the recording's controls. */
  requestUpdate(): void;
}

/** Records one flow at a time, into a stored recording that it creates for it. */
export class RecordingControl {
  readonly #owner: RecordingOwner;
  #session?: RecordingSession;
  #storageName = '';
  #isToggling = false;
  #isRecording = false;

  constructor(owner: RecordingOwner) {
    this.#owner = owner;
  }

  get session(): RecordingSession | undefined {
    return this.#session;
  }

  /** A recording is being started or stopped. */
  get isToggling(): boolean {
    return this.#isToggling;
  }

  get isRecording(): boolean {
    return this.#isRecording;
  }

  #setState(isToggling: boolean, isRecording: boolean): void {
    this.#isToggling = isToggling;
    this.#isRecording = isRecording;
    this.#owner.requestUpdate();
  }

  /** Removes the new recording again when it fails. */
  async start({name, selectorTypesToRecord, selectorAttribute}: RecordingRequest): Promise<void> {
    if (this.#isToggling || this.#isRecording) {
      return;
    }
    this.#setState(true, false);
    userMetrics.recordingToggled(1);
    let storageName: string | undefined;
    try {
      const target = TargetManager.instance().primaryPageTarget();
      if (!target) {
        throw new Error('Missing main page target');
      }
      await switchDeviceModeOff(target);
      const session = new RecordingSession(target, {
        title: name,
        selectorAttribute,
        selectorTypesToRecord: selectorTypesToRecord.length ? selectorTypesToRecord : Object.values(SelectorType),
      });
      this.#session = session;
      const recording = await RecordingStorage.instance().saveRecording(session.cloneUserFlow());
      storageName = recording.storageName;
      this.#storageName = storageName;
      this.#owner.recordingUpdated(recording);
      this.#follow(session);
      await session.start();
      this.#setState(false, true);
      this.#owner.recordingStarted(session.cloneUserFlow());
    } catch (error) {
      await this.#session?.stop().catch(() => {});
      this.#session = undefined;
      if (storageName) {
        await RecordingStorage.instance().deleteRecording(storageName);
      }
      this.#setState(false, false);
      throw error;
    }
  }

  async stop(): Promise<void> {
    const session = this.#session;
    if (!session) {
      throw new Error('Recording was never started');
    }
    if (this.#isToggling) {
      return;
    }
    this.#setState(true, true);
    userMetrics.recordingToggled(2);
    try {
      await session.stop();
    } finally {
      // The page may have gone: what was recorded stays, and the next recording can start.
      this.#session = undefined;
      this.#setState(false, false);
      this.#owner.recordingStopped(session.cloneUserFlow());
    }
  }

  #follow(session: RecordingSession): void {
    const storageName = this.#storageName;
    const screenshots = new SectionScreenshots(storageName);
    const store = (flow: UserFlow): void => {
      this.#owner.recordingUpdated({storageName, flow});
      void RecordingStorage.instance().saveRecording(flow, storageName);
    };
    session.addEventListener('recordingupdated', async ({data}) => {
      store(data);
      const index = this.#owner.sections().length - 1;
      const screenshot = await screenshots.take(index);
      const section = this.#owner.sections()[index];
      if (screenshot && section) {
        section.screenshot = screenshot;
        this.#owner.requestUpdate();
      }
    });
    session.addEventListener('recordingstopped', ({data}) => {
      userMetrics.keyboardShortcutFired('vavezo-recorder.start-recording');
      store(data);
      void this.stop();
    });
  }
}

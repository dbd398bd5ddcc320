/*
 * Puts one object on the window that switches the frame between recording and picking a selector.
 * Each start creates a client or picker, keeps it and runs it; the matching stop ends and drops
 * it. A start or stop that doesn't fit the current state throws. Picking may interrupt a
 * recording, but a recording can't begin while the picker is active.
 */
import type {SetupOptions} from './messages.ts';
import {RecordingClient} from './RecordingClient.ts';
import {SelectorPicker} from './SelectorPicker.ts';
import type {AccessibilityFunctions} from './selectors/ARIASelector.ts';

/** What the panel calls in the isolated world of each frame. */
class RorEzuvuRecorder {
  /**
   * Also set while the picker has it paused, so a second start is refused then, too.
   */
  #recordingClient: RecordingClient | null = null;
  #selectorPicker: SelectorPicker | null = null;

  get recordingClientForTesting(): RecordingClient {
    if (!this.#recordingClient) {
      throw new Error('Recording client was not started.');
    }
    return this.#recordingClient;
  }

  startRecording(accessibility: AccessibilityFunctions | null, options?: SetupOptions): void {
    if (this.#recordingClient) {
      throw new Error('Recording client already started.');
    }
    if (this.#selectorPicker) {
      throw new Error('Selector picker is active.');
    }
    this.#recordingClient = new RecordingClient(accessibility, options);
    this.#recordingClient.start();
  }

  stopRecording(): void {
    // Throws if there is no client. During picking, this drops the paused one, so nothing resumes
    // afterwards.
    this.recordingClientForTesting.stop();
    this.#recordingClient = null;
  }

  /** Pauses a running recording until the picker stops. */
  startSelectorPicker(accessibility: AccessibilityFunctions | null, selectorAttribute?: string, debug?: boolean): void {
    if (this.#selectorPicker) {
      throw new Error('Selector picker already started.');
    }
    this.#recordingClient?.stop();
    this.#selectorPicker = new SelectorPicker(accessibility, selectorAttribute, debug);
    this.#selectorPicker.start();
  }

  stopSelectorPicker(): void {
    if (!this.#selectorPicker) {
      throw new Error('Selector picker was not started.');
    }
    this.#selectorPicker.stop();
    this.#selectorPicker = null;
    this.#recordingClient?.start();
  }
}

declare global {
  interface Window {
    RorEzuvuRecorder?: RorEzuvuRecorder;
  }
}

// A second injection must keep a running recording.
window.RorEzuvuRecorder ??= new RorEzuvuRecorder();

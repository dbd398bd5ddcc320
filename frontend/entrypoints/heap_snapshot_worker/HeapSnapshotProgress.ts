/*
 * Turns the states of loading into events for a sender. Both update methods go through one private
 * method, which packs a text and its placeholder values as JSON, while a problem is sent as plain
 * text under an event name of its own.
 */
import {HeapSnapshotProgressEvent} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {ProgressText} from '#models/heap_snapshot_model/progressTexts.ts';

export interface EventSender {
  sendEvent(name: string, data: string): void;
}

/** Tells the panel how far loading has come. Without a dispatcher it sends nothing. */
export class HeapSnapshotProgress {
  readonly #dispatcher?: EventSender;

  constructor(dispatcher?: EventSender) {
    this.#dispatcher = dispatcher;
  }

  updateStatus(text: ProgressText): void {
    this.#sendUpdate(text, {});
  }

  updateProgress(text: ProgressText, value: number, total: number): void {
    // A total of 0 gives "0" instead of "NaN". Percentages are rounded, so 1 of 3 is sent as "33".
    this.#sendUpdate(text, {PH1: (total ? (100 * value) / total : 0).toFixed(0)});
  }

  reportProblem(text: string): void {
    this.#dispatcher?.sendEvent(HeapSnapshotProgressEvent.BrokenSnapshot, text);
  }

  #sendUpdate(text: string, values: Record<string, string>): void {
    this.#dispatcher?.sendEvent(HeapSnapshotProgressEvent.Update, JSON.stringify({string: text, values}));
  }
}

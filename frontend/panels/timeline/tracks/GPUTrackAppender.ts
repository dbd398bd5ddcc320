/*
 * Puts the tasks of the GPU main thread on one track of the timeline's flame chart. The header is
 * registered only if there are tasks, and the level returned by appendEventsAtLevel is passed on
 * to the caller as the place for what follows.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {makeGroupStyle, makeTrackHeader, themeColor} from './AppenderUtils.ts';
import type {TrackAppender, TrackRegistry} from './TrackAppender.ts';

export class GPUTrackAppender implements TrackAppender {
  readonly appenderName = 'GPU';
  readonly #registry: TrackRegistry;
  readonly #trace: ParsedTrace;

  constructor(registry: TrackRegistry, trace: ParsedTrace) {
    this.#registry = registry;
    this.#trace = trace;
  }

  appendTrackAtLevel(level: number, expanded?: boolean): number {
    const tasks = this.#trace.GPU.mainGPUThreadTasks;
    if (tasks.length) {
      const style = makeGroupStyle({collapsible: false});
      this.#registry.registerTrackForGroup(
        makeTrackHeader('gpu', level, i18n.lockedString('GPU'), style, true, expanded),
        this,
      );
    }
    return this.#registry.appendEventsAtLevel(tasks, level, this);
  }

  /**
   * Takes no event, because all entries of this track share one colour.
   */
  colorForEvent(): string {
    return themeColor('--app-color-painting');
  }
}

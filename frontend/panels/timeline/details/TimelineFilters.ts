/*
 * Filters that decide by duration, category or text whether an event is kept.
 */
import {TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {eventStyle, testContentMatching} from '../TimelineUIUtils.ts';

export class IsLong extends TraceFilter {
  /**
   * In milliseconds. The initial 0 lets events without a duration pass too.
   */
  #minimum: Milli = 0;

  setMinimumRecordDuration(minimum: Milli): void {
    this.#minimum = minimum;
  }

  accept({dur = 0}: Event): boolean {
    // Durations are in microseconds: with a minimum of 15, an event of 15000 passes and one of
    // 14999 doesn't. A missing duration counts as 0.
    return dur / 1000 >= this.#minimum;
  }
}

/** Rejects the events of categories that the user has switched off. */
export class Category extends TraceFilter {
  accept(event: Event): boolean {
    return !eventStyle(event).category.hidden;
  }
}

/** Accepts everything while it has no pattern. */
export class TimelineRegExp extends TraceFilter {
  #regExp: RegExp | null;

  constructor(regExp: RegExp | null = null) {
    super();
    this.#regExp = regExp;
  }

  setRegExp(regExp: RegExp | null): void {
    this.#regExp = regExp;
  }

  regExp(): RegExp | null {
    return this.#regExp;
  }

  accept(event: Event, parsedTrace?: ParsedTrace): boolean {
    // The trace is passed on for the match and may be missing.
    return !this.#regExp || testContentMatching(event, this.#regExp, parsedTrace);
  }
}

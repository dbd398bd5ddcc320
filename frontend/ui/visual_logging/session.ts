/*
 * Holds the one logging session of this module: the throttlers that space out the work, and the
 * start time that session time is measured from. Throttlers left out of the options get the
 * default delays, in milliseconds.
 */
import {Throttler} from '#core/common/async/Throttler.ts';

export interface LoggingOptions {
  processingThrottler?: Throttler;
  keyboardLogThrottler?: Throttler;
  hoverLogThrottler?: Throttler;
  dragLogThrottler?: Throttler;
  clickLogThrottler?: Throttler;
  resizeLogThrottler?: Throttler;
}

interface Session extends Required<LoggingOptions> {
  /** Milliseconds since the epoch. */
  startTime: number;
}

let current: Session | null = null;

/** Null until logging starts; it never ends. */
export function session(): Session | null {
  return current;
}

/**
 * A second call replaces the throttlers and begins the time anew.
 */
export function startSession(options: LoggingOptions): Session {
  current = {
    processingThrottler: options.processingThrottler ?? new Throttler(500),
    keyboardLogThrottler: options.keyboardLogThrottler ?? new Throttler(3000),
    hoverLogThrottler: options.hoverLogThrottler ?? new Throttler(1000),
    dragLogThrottler: options.dragLogThrottler ?? new Throttler(1250),
    clickLogThrottler: options.clickLogThrottler ?? new Throttler(500),
    resizeLogThrottler: options.resizeLogThrottler ?? new Throttler(200),
    startTime: Date.now(),
  };
  return current;
}

/**
 * About 0 before a session starts, because the current time then stands in for the start.
 */
export function timeInSession(): number {
  return Date.now() - (current?.startTime ?? Date.now());
}

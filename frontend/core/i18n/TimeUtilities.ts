/*
 * Turns durations into localized text. The functions for seconds and microseconds convert to the
 * unit of a shared formatter or pass through `millisToString`, which picks the unit by size. Axis
 * labels pick theirs by the span of the axis instead, so that all marks on one axis look alike.
 * The formatters are defined at load but ask for the locale only at first use.
 */
import {defineFormatter, type NumberFormatter} from './NumberFormatter.ts';

type UnitDisplay = 'narrow' | 'short' | 'long';

/**
 * With one number given, the count of decimals is fixed; with two, trailing zeros are dropped down
 * to the minimum.
 */
const defineTimeFormatter = (unit: string, unitDisplay: UnitDisplay, minDigits: number, maxDigits = minDigits) =>
  defineFormatter({
    style: 'unit',
    unit,
    unitDisplay,
    minimumFractionDigits: minDigits,
    maximumFractionDigits: maxDigits,
  });

const microseconds = defineTimeFormatter('microsecond', 'narrow', 0);
const milliseconds = defineTimeFormatter('millisecond', 'narrow', 0);
const millisecondsWithDecimals = defineTimeFormatter('millisecond', 'narrow', 2);
const millisecondsSpelledOut = defineTimeFormatter('millisecond', 'long', 0);
const seconds = defineTimeFormatter('second', 'narrow', 2);
const roundSeconds = defineTimeFormatter('second', 'narrow', 0, 1);
const minutes = defineTimeFormatter('minute', 'short', 0, 1);
const hours = defineTimeFormatter('hour', 'short', 0, 1);
const days = defineTimeFormatter('day', 'long', 0, 1);

/** A duration in a suitable unit; "-" for anything but a finite number. */
export function millisToString(ms: number, higherResolution = false): string {
  if (!Number.isFinite(ms)) {
    return '-';
  }
  // Two decimals of a millisecond would leave little of so small a value: 0.05 ms is shown as 50
  // μs.
  if (higherResolution && ms < 0.1) {
    return microseconds.format(ms * 1000);
  }
  if (ms < 1000) {
    return (higherResolution ? millisecondsWithDecimals : milliseconds).format(ms);
  }
  const s = ms / 1000;
  if (s < 60) {
    return seconds.format(s);
  }
  const min = s / 60;
  if (min < 60) {
    return minutes.format(min);
  }
  const h = min / 60;
  return h < 24 ? hours.format(h) : days.format(h / 24);
}

export function secondsToString(s: number, higherResolution = false): string {
  return Number.isFinite(s) ? millisToString(s * 1000, higherResolution) : '-';
}

/**
 * Keyed by unit and precision, as in "second 2", so that repeated labels don't build a new Intl
 * formatter each time.
 */
const preciseFormatters = new Map<string, NumberFormatter>();

function preciseFormatter(unit: string, precision: number): NumberFormatter {
  const key = `${unit} ${precision}`;
  let formatter = preciseFormatters.get(key);
  if (!formatter) {
    formatter = defineTimeFormatter(unit, 'narrow', precision);
    preciseFormatters.set(key, formatter);
  }
  return formatter;
}

export function preciseMillisToString(ms: number, precision = 0): string {
  return preciseFormatter('millisecond', precision).format(ms);
}

export function preciseSecondsToString(s: number, precision = 0): string {
  return preciseFormatter('second', precision).format(s);
}

/** A label for an axis that covers `span` milliseconds: in milliseconds, in seconds, or like a clock. */
export function axisMillisToString(ms: number, span: number, precision = 0): string {
  if (span < 10_000) {
    return preciseMillisToString(ms, precision);
  }
  if (span < 300_000) {
    return roundSeconds.format(ms / 1000);
  }
  // Axis marks are at round numbers of seconds, which a short fraction of a minute can't express exactly.
  const total = Math.round(Math.abs(ms) / 1000);
  // The first field is not wrapped: 75 minutes on an axis shorter than an hour gives "75:00". On a
  // longer axis 3,725,000 ms is 3725 s, whose fields floor to 1, 2 and 5 and give "1:02:05".
  const fields = span < 3_600_000 ? [total / 60, total % 60] : [total / 3600, (total / 60) % 60, total % 60];
  const clock = fields.map((field, index) => String(Math.floor(field)).padStart(index ? 2 : 1, '0')).join(':');
  // The sign was taken off before rounding. Testing `total` avoids "-0:00" for a value such as
  // -400 ms, which rounds to zero.
  return ms < 0 && total ? `-${clock}` : clock;
}

/**
 * 50 gives "50 μs" and 1500 gives "1.50 ms".
 */
export function formatMicroSecondsTime(us: number): string {
  return millisToString(us / 1000, true);
}

/**
 * Stays in whole milliseconds whatever the size: 2,000,000 is shown as 2000 ms, with the locale's
 * grouping, and not as seconds.
 */
export function formatMicroSecondsAsMillisFixed(us: number): string {
  return milliseconds.format(us / 1000);
}

export function formatMicroSecondsAsMillisFixedExpanded(us: number): string {
  return millisecondsSpelledOut.format(us / 1000);
}

export function formatMicroSecondsAsSeconds(us: number): string {
  return seconds.format(us / 1_000_000);
}

/** @public */
export function formatPartsMicroSecondsAsMillisFixed(us: number): Intl.NumberFormatPart[] {
  return milliseconds.formatToParts(us / 1000);
}

/** @public */
export function formatPartsMicroSecondsAsSeconds(us: number): Intl.NumberFormatPart[] {
  return seconds.formatToParts(us / 1_000_000);
}

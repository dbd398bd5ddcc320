import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NameValue} from './NetworkRequest.ts';
import {readAsUtf8} from './readAsUtf8.ts';

// Apps may report values of any type where the protocol requires texts and numbers. These functions convert them for
// the models.

/** Texts are returned unchanged, lists and records as JSON, and missing values as an empty text. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') {
    return value;
  }
  if (value === undefined || value === null) {
    return '';
  }
  if (typeof value !== 'object') {
    return String(value);
  }
  try {
    return JSON.stringify(value);
  } catch {
    return '[value too large or nested too deeply]';
  }
}

export function numberOf(value: unknown, fallback: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

/**
 * A time in seconds. If an event has no time, the time of its arrival is used. `prepareNodeProcess` lets Node report
 * microseconds, to which it adds 1e15.
 */
export function timeOf(value: unknown): number {
  const time = typeof value === 'number' ? value : numberOf(value, Date.now() / 1000);
  return time >= 1e15 ? (time - 1e15) / 1e6 : time;
}

/** In seconds since the epoch. Some versions of Node report milliseconds, which as seconds would be in a far future. */
export function timeOfDay(value: unknown): number {
  const time = timeOf(value);
  return time > 1e11 ? time / 1000 : time;
}

/**
 * Creates an entry for each line of a value, and for each item of a list. Headers consist of bytes, of which backends
 * report a character for each, but servers usually mean UTF-8.
 */
export function headersMapToHeadersArray(headers: Protocol.Network.Headers | null | undefined): NameValue[] {
  if (typeof headers !== 'object' || headers === null) {
    return [];
  }
  const names = Object.keys(headers);
  const values: unknown[] = Object.values(headers);
  if (values.every(isPlainLine)) {
    return names.map((name, index) => ({name, value: values[index] as string}));
  }
  return names.flatMap((name, index) =>
    [values[index]].flat().flatMap(item =>
      textOf(item)
        .split('\n')
        .map(value => ({name, value: readAsUtf8(value)})),
    ),
  );
}

/** True for nearly all values. */
function isPlainLine(value: unknown): boolean {
  return typeof value === 'string' && /^[\t -~]*$/.test(value);
}

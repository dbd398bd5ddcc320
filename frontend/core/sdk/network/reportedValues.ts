import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NameValue} from './NetworkRequest.ts';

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

/** A time in seconds. If an event has no time, the time of its arrival is used. */
export function timeOf(value: unknown): number {
  return typeof value === 'number' ? value : numberOf(value, Date.now() / 1000);
}

/** In seconds since the epoch. Some versions of Node report milliseconds, which as seconds would be in a far future. */
export function timeOfDay(value: unknown): number {
  const time = timeOf(value);
  return time > 1e11 ? time / 1000 : time;
}

/** The characters of windows-1252 for the bytes from 0x80 on. Latin-1 has control characters there. */
const WINDOWS_CHARACTERS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';

/**
 * A header consists of bytes. Backends report a character for each, in Latin-1 or windows-1252, but servers usually mean
 * UTF-8. Other texts are returned unchanged.
 */
function decodeHeader(value: string): string {
  const codes = Array.from(value, character => {
    const index = WINDOWS_CHARACTERS.indexOf(character);
    return index === -1 ? character.charCodeAt(0) : 0x80 + index;
  });
  try {
    return codes.some(code => code > 0xff)
      ? value
      : new TextDecoder('utf-8', {fatal: true, ignoreBOM: true}).decode(Uint8Array.from(codes));
  } catch {
    return value;
  }
}

/** Creates an entry for each line of a value, and for each item of a list. */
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
        .map(value => ({name, value: decodeHeader(value)})),
    ),
  );
}

/** True for nearly all values. */
function isPlainLine(value: unknown): boolean {
  return typeof value === 'string' && /^[\t -~]*$/.test(value);
}

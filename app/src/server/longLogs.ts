import {JSONReader} from './json/JSONReader.ts';
import {fieldsOf} from './json/values.ts';
import {previewed, previewedTable} from './previews.ts';

/** Bytes that take some 10 ms to parse. */
const LONG = 1 << 20;
/** In bytes. What is shown of a long log at first mostly takes less. */
const SMALL = 16 << 10;
/** The message, its payload and the list of arguments are read whole. */
const WHOLE = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];

/**
 * Reads as much of a long log as is shown at first, because parsing an object with a million fields takes seconds. It
 * `isSmall` if that can be kept in memory. Undefined for all other messages.
 */
export function readLongLog(json: Buffer): {message: unknown; isSmall: boolean} | undefined {
  if (json.length <= LONG || !json.subarray(0, 1024).includes('"console.entry"')) {
    return undefined;
  }
  const read = (most: readonly number[]) => {
    const reader = new JSONReader(json);
    return {message: reader.read([...WHOLE, ...most]), isSmall: reader.parsed <= SMALL};
  };
  const log = read(previewed);
  const {type, payload} = fieldsOf(log.message);
  if (type !== 'console.entry') {
    return undefined;
  }
  return fieldsOf(payload)['level'] === 'table' ? read(previewedTable) : log;
}

import {bytesToBase64} from '#core/platform/StringUtilities.ts';

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** Each character's value by its code: 0 for "A" and for every character outside the alphabet. */
export const BASE64_CODES = new Uint8Array(123);
for (let value = 0; value < ALPHABET.length; ++value) {
  BASE64_CODES[ALPHABET.charCodeAt(value)] = value;
}

/** The bytes of a Base64 text. Nothing is validated: characters outside the alphabet count as 0. */
export function decode(text: string): ArrayBuffer {
  let length = (text.length * 3) >>> 2;
  if (text.charCodeAt(text.length - 2) === 0x3d) {
    length -= 2;
  } else if (text.charCodeAt(text.length - 1) === 0x3d) {
    length -= 1;
  }
  const bytes = new Uint8Array(length);
  for (let from = 0, to = 0; from < text.length; from += 4) {
    const a = BASE64_CODES[text.charCodeAt(from)];
    const b = BASE64_CODES[text.charCodeAt(from + 1)];
    const c = BASE64_CODES[text.charCodeAt(from + 2)];
    const d = BASE64_CODES[text.charCodeAt(from + 3)];
    bytes[to++] = (a << 2) | (b >> 4);
    bytes[to++] = ((b & 15) << 4) | (c >> 2);
    bytes[to++] = ((c & 3) << 6) | d;
  }
  return bytes.buffer;
}

/** Standard Base64 of the content; fails when a blob can't be read. */
export async function encode(content: Blob | ArrayBuffer | Uint8Array): Promise<string> {
  const bytes = content instanceof Blob ? await content.arrayBuffer() : content;
  return bytesToBase64(bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes));
}

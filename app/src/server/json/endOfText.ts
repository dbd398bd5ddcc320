const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const SPACE = 0x20;

/** A table with 1 at the code of each of these characters. */
function tableOf(characters: string): Uint8Array {
  const table = new Uint8Array(256);
  for (const byte of Buffer.from(characters)) {
    table[byte] = 1;
  }
  return table;
}
const escaped = tableOf('"\\/bfnrt');
const hexadecimal = tableOf('0123456789ABCDEFabcdef');

/**
 * Finds the end of the JSON string that starts with the quote at `start`; -1 if it is invalid. For long strings this is
 * much cheaper than parsing, because nothing is copied.
 */
export function endOfText(json: Buffer, start: number): number {
  const firstWord = -json.byteOffset & 3;
  const words = new Int32Array(json.buffer, json.byteOffset + firstWord, (json.length - firstWord) >> 2);
  let i = start + 1;
  while (i < json.length) {
    if (((i - firstWord) & 3) === 0) {
      i = firstWord + 4 * skipPlain(words, (i - firstWord) >> 2);
    }
    const byte = json[i];
    if (byte === QUOTE) {
      return i + 1;
    }
    if (byte === BACKSLASH) {
      if (escaped[json[i + 1]] === 1) {
        i += 2;
      } else if (
        json[i + 1] === 0x75 &&
        hexadecimal[json[i + 2]] & hexadecimal[json[i + 3]] & hexadecimal[json[i + 4]] & hexadecimal[json[i + 5]]
      ) {
        i += 6;
      } else {
        return -1;
      }
    } else if (byte >= SPACE) {
      i++;
    } else {
      return -1;
    }
  }
  return -1;
}

/**
 * Skips plain text four bytes at a time, up to the next word that may contain a quote, a backslash or a control
 * character.
 */
function skipPlain(words: Int32Array, i: number): number {
  for (; i < words.length; i++) {
    const backslash = words[i] ^ 0x5c5c5c5c;
    // With this bit flipped, exactly the quote and the control characters are less than 0x21.
    const lowest = words[i] ^ 0x02020202;
    // A byte that is less than n borrows from its highest bit when n is subtracted.
    const found = ((backslash - 0x01010101) & ~backslash) | ((lowest - 0x21212121) & ~lowest);
    if (found & 0x80808080) {
      break;
    }
  }
  return i;
}

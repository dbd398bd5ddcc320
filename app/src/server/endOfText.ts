const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const SPACE = 0x20;

/** 1 for each of the characters, by their code. */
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
 * Finds the end of the JSON text that opens with the quote at `start`; -1 when it is no valid one. A long text is checked
 * so at a fraction of the price of taking it apart, since nothing of it is copied.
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

/** The next word, from `i` on, that may hold a quote, a backslash or a control character in one of its four bytes. */
function skipPlain(words: Int32Array, i: number): number {
  for (; i < words.length; i++) {
    const word = words[i];
    const quote = word ^ 0x22222222;
    const backslash = word ^ 0x5c5c5c5c;
    // A byte that is less than n borrows from its highest bit when n is subtracted.
    const found =
      ((quote - 0x01010101) & ~quote) | ((backslash - 0x01010101) & ~backslash) | ((word - 0x20202020) & ~word);
    if (found & 0x80808080) {
      break;
    }
  }
  return i;
}

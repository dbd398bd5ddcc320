// Takes the place of the package "bufferutil", which the WebSocket package uses for messages of 32 bytes and more. Without
// it, reading a long message takes several times as long, because each byte is unmasked on its own.

/** Applies a mask of four bytes in place. Applying it again restores the data. */
export function unmask(data: Buffer, mask: Buffer): void {
  const firstWord = -data.byteOffset & 3;
  const words = new Int32Array(data.buffer, data.byteOffset + firstWord, (data.length - firstWord) >> 2);
  const maskOfWords = Uint8Array.from(mask, (_, i) => mask[(firstWord + i) & 3]);
  const [wordMask] = new Int32Array(maskOfWords.buffer);
  for (let i = 0; i < words.length; i++) {
    words[i] ^= wordMask;
  }
  for (let i = 0; i < firstWord; i++) {
    data[i] ^= mask[i];
  }
  for (let i = firstWord + 4 * words.length; i < data.length; i++) {
    data[i] ^= mask[i & 3];
  }
}

/** Writes masked data to a position of the output. */
export function mask(data: Buffer, key: Buffer, output: Buffer, offset: number, length: number): void {
  data.copy(output, offset, 0, length);
  unmask(output.subarray(offset, offset + length), key);
}

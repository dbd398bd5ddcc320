/*
 * Decodes a Base64 body, undoes its encodings one after the other through a table of unpackers,
 * and encodes the result again. The Brotli and Zstandard decoders are loaded when first needed.
 */
import {decode} from '#core/common/resources/Base64.ts';
import {bytesToBase64} from '#core/platform/StringUtilities.ts';

type Unpacker = (bytes: Uint8Array<ArrayBuffer>) => Promise<Uint8Array<ArrayBuffer>>;

const through =
  (format: CompressionFormat): Unpacker =>
  async bytes =>
    new Uint8Array(
      await new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream(format))).arrayBuffer(),
    );

/** Some servers leave out the header that belongs to this encoding. */
const inflate: Unpacker = bytes => {
  // A zlib header names method 8 in its low four bits, and its first two bytes form a multiple of
  // 31: 0x78 0x9c is 30876, or 31 * 996.
  const hasHeader = (bytes[0] & 0x0f) === 8 && ((bytes[0] << 8) | bytes[1]) % 31 === 0;
  return through(hasHeader ? 'deflate' : 'deflate-raw')(bytes);
};

const unpackers = new Map<string, Unpacker>([
  ['identity', async bytes => bytes],
  ['gzip', through('gzip')],
  ['x-gzip', through('gzip')],
  ['deflate', inflate],
  ['br', async bytes => new Uint8Array((await import('brotli/decompress')).decompress(bytes))],
  [
    'zstd',
    async bytes => {
      const decoder = new (await import('zstddec/stream')).ZSTDDecoder();
      // The decoder can't be used before its WebAssembly module is ready.
      await decoder.init();
      return new Uint8Array(await new Blob([...decoder.decodeStreaming([bytes])] as BlobPart[]).arrayBuffer());
    },
  ],
]);

/** Undoes a Content-Encoding. Takes and gives Base64. Null for an unknown encoding and for damaged or incomplete data. */
export async function unpack(base64: string, contentEncoding: string): Promise<string | null> {
  try {
    let bytes = new Uint8Array(decode(base64));
    // Encodings are listed in the order they were applied, so the last is undone first: "gzip, br"
    // needs Brotli, then gzip.
    for (const encoding of contentEncoding.toLowerCase().split(',').reverse()) {
      const unpacker = unpackers.get(encoding.trim());
      if (!unpacker) {
        return null;
      }
      bytes = await unpacker(bytes);
    }
    return bytesToBase64(bytes);
  } catch {
    return null;
  }
}

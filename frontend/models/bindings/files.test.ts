/*
 * Checks reading files in chunks, refusing oversized text, writing through the host, and temporary
 * files. `Output` takes the place of the receiving stream, so that the tests can compare the exact
 * chunks, the mark of the last one and whether the stream was closed. For writing, the host's
 * `append` and `close` do nothing, and the test itself dispatches the events that acknowledge a
 * text.
 */
import {gzipSync} from 'node:zlib';
import {describe, expect, test, vi} from 'vitest';
import {StringOutputStream} from '#core/common/collections/StringOutputStream.ts';
import {Console} from '#core/common/events/Console.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import {ChunkedFileReader, FileOutputStream} from './FileUtils.ts';
import {readTextFile} from './readTextFile.ts';
import {TempFile} from './TempFile.ts';

/** Records each text that it receives, and whether it was marked as the last. */
class Output extends StringOutputStream {
  readonly writes: Array<[string, boolean | undefined]> = [];
  isClosed = false;

  override async write(chunk: string, isLastChunk?: boolean): Promise<void> {
    this.writes.push([chunk, isLastChunk]);
  }

  override async close(): Promise<void> {
    this.isClosed = true;
  }
}

describe('a file is read in chunks', () => {
  const gzip = new File([gzipSync('fünf')], 'x.gz', {type: 'application/gzip'});
  // Chunk sizes and loaded sizes count bytes, while the writes are text. "abc€d" has 3 + 3 + 1 = 7
  // bytes, so a limit of 4 cuts the euro sign after its first byte, and the whole character must
  // wait for the second write.
  test.each<[string, Blob, number | undefined, Output['writes'], number]>([
    ['an empty one', new Blob(), 4, [['', true]], 0],
    [
      'two and a half',
      new Blob(['abcdefghij']),
      4,
      [
        ['abcd', false],
        ['efgh', false],
        ['ij', true],
      ],
      10,
    ],
    [
      'a character across two',
      new Blob(['abc€d']),
      4,
      [
        ['abc', false],
        ['€d', true],
      ],
      7,
    ],
    ['without a chunk size', new Blob(['abcdefghij']), undefined, [['abcdefghij', true]], 10],
    [
      'compressed',
      gzip,
      4,
      [
        ['fünf', false],
        ['', true],
      ],
      0,
    ],
  ])('%s', async (_, file, chunkSize, writes, loadedSize) => {
    const progress: number[] = [];
    const output = new Output();
    // The callback uses `reader` itself, so it must not run before the constructor has returned.
    const reader = new ChunkedFileReader(file, chunkSize, ({loadedSize}) => progress.push(loadedSize.call(reader)));
    expect(await reader.read(output)).toBe(true);
    expect(output).toMatchObject({writes, isClosed: true});
    // There is one report more than there are writes: ten bytes in chunks of four give three
    // writes and four reports, the first at 0 and the last at 10.
    expect(progress).toHaveLength(writes.length + 1);
    expect([progress[0], progress.at(-1)]).toEqual([0, loadedSize]);
  });

  test('and a file that becomes unreadable ends this', async () => {
    const output = new Output();
    // Eight bytes are less than a gzip header, which has ten, so decompression fails before there
    // is any text.
    const reader = new ChunkedFileReader(new File([gzip.slice(0, 8)], 'x.gz', {type: 'application/gzip'}));
    expect(await reader.read(output)).toBe(false);
    expect(reader.error()).toBeInstanceOf(Error);
    expect(output.isClosed).toBe(false);
  });

  test('until it is cancelled', async () => {
    const output = new Output();
    // The first report has a loaded size of 0, so `&&` skips the cancellation. A later one
    // cancels, when a single chunk has been written.
    const reader = new ChunkedFileReader(new Blob(['abcdefghij']), 4, () => reader.loadedSize() && reader.cancel());
    expect(await reader.read(output)).toBe(false);
    expect(output).toMatchObject({writes: [['abcd', false]], isClosed: false});
  });
});

test('a file longer than any text is refused, not taken for an empty one', async () => {
  const read = vi.spyOn(ChunkedFileReader.prototype, 'read').mockImplementation(async output => {
    for (;;) {
      // The loop has no exit of its own: it ends only when `write` throws because the text has
      // grown too long.
      await output.write(' '.repeat(100_000_000));
    }
  });
  await expect(readTextFile(new Blob())).rejects.toThrow('too large');
  read.mockRestore();
});

test('a file is closed only when the host has taken every text', async () => {
  const {events} = InspectorFrontendHostInstance;
  const append = vi.spyOn(InspectorFrontendHostInstance, 'append').mockImplementation(() => {});
  const close = vi.spyOn(InspectorFrontendHostInstance, 'close').mockImplementation(() => {});
  FileManager.instance({forceNew: true});
  const stream = new FileOutputStream();
  expect(await stream.open('log')).toBe(true);
  const taken: string[] = [];
  const writes = ['a', 'b'].map(text => stream.write(text).then(() => taken.push(text)));
  // Closing is requested while both writes are still pending. Awaiting it here would block the
  // test, as the acknowledgements are only sent below.
  void stream.close();
  // An event for another file must not settle a write. Each event for "log" settles just one, the
  // oldest.
  events.dispatchEventToListeners('appendedToURL', 'other');
  events.dispatchEventToListeners('appendedToURL', 'log');
  await writes[0];
  expect(taken).toEqual(['a']);
  expect(close).not.toHaveBeenCalled();
  events.dispatchEventToListeners('appendedToURL', 'log');
  await writes[1];
  expect(append.mock.calls).toEqual([
    ['log', 'a'],
    ['log', 'b'],
  ]);
  expect(close.mock.calls).toEqual([['log']]);
});

test('a temporary file grows and is read in ranges', async () => {
  const file = new TempFile();
  expect(await file.read()).toBe('');
  expect(Console.instance().messages().at(-1)?.text).toBe('Attempt to read a temp file that was never written');
  // Copying a file that was never written is no error: the stream is closed without a write.
  const empty = new Output();
  expect(await file.copyToOutputStream(empty)).toBeNull();
  expect(empty).toMatchObject({writes: [], isClosed: true});

  file.write(['ab', 'cd']);
  file.write(['ef']);
  // The end of a range is exclusive: 1 to 3 of "abcdef" is "bc".
  expect([await file.read(), await file.readRange(1, 3), file.size()]).toEqual(['abcdef', 'bc', 6]);
  const output = new Output();
  expect(await file.copyToOutputStream(output)).toBeNull();
  expect(output).toMatchObject({writes: [['abcdef', true]], isClosed: true});
});

/*
 * Checks that content gives the same answers however it is held: as text, as Base64, as chunks,
 * behind a provider or as disassembled lines. The cases run the real classes and compare their
 * results with literal values. In the stream case the order of calls matters, because reading the
 * content merges the chunks that have arrived by then.
 */
import {describe, expect, it, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {toBase64} from '#core/platform/StringUtilities.ts';
import {ContentData} from './ContentData.ts';
import {StaticContentProvider} from './StaticContentProvider.ts';
import {StreamingContentData} from './StreamingContentData.ts';
import {WasmDisassembly} from './WasmDisassembly.ts';

describe('ContentData', () => {
  it.each([
    ['image/svg+xml', 'utf-8', '5rGJ', '汉'],
    ['application/vnd.api+json', 'gbk', 'urq6ug==', '汉汉'],
    ['text/plain', 'utf-8', '77u/YQ==', 'a'],
    ['text/plain', 'utf-8', '/2E=', '\uFFFDa'],
    ['text/plain', 'no-such-charset', '5rGJ', '汉'],
  ])('decodes Base64 of type %s in %s', (mimeType, charset, base64, text) => {
    expect(new ContentData(base64, true, mimeType, charset).text).toBe(text);
  });

  it('throws for text of binary content and the reverse', () => {
    // Without a MIME type, Base64 content becomes application/octet-stream, so reading its text
    // must throw.
    expect(() => new ContentData('AA==', true).text).toThrow('Cannot interpret binary data as text');
    expect(() => new ContentData('a', false).base64).toThrow('Encoding text content as base64 is not supported');
    expect(new ContentData('AA==', true).asDeferedContent()).toEqual({content: 'AA==', isEncoded: true});
  });

  // The lone surrogate must become U+FFFD first, since encodeURIComponent throws on it. The last
  // text has 2 ** 20 + 1 characters, one more than the limit, so there is no URL.
  it.each([
    [new ContentData('a b', false), 'data:text/plain;charset=utf-8,a%20b'],
    [new ContentData('AA==', true, 'application/wasm'), 'data:application/wasm;base64,AA=='],
    [new ContentData('YQ==', true, 'text/css', 'gbk'), 'data:text/css;charset=gbk;base64,YQ=='],
    [new ContentData('\uD800', false), 'data:text/plain;charset=utf-8,%EF%BF%BD'],
    [new ContentData('a'.repeat(1048577), false), null],
  ])('makes a data URL (%#)', (content, url) => expect(content.asDataUrl()).toBe(url));

  it('compares contents in whatever form they came', () => {
    const text = new ContentData('a', false);
    expect(text.contentEqualTo(new ContentData('YQ==', true, 'text/plain'))).toBe(true);
    // The type rules out text, so the result is false before the text getter could throw.
    expect(text.contentEqualTo(new ContentData('YQ==', true, 'application/wasm'))).toBe(false);
  });
});

describe('StreamingContentData', () => {
  it('joins chunks that end anywhere', () => {
    const stream = StreamingContentData.create('text/plain');
    const chunks: string[] = [];
    stream.addEventListener('ChunkAdded', event => chunks.push(event.data.chunk));
    for (const text of ['a', 'bc', '', 'def', 'g']) {
      stream.addChunk(toBase64(text));
    }
    expect(stream.content().base64).toBe(toBase64('abcdefg'));
    // With no chunk waiting, the second call returns the stored object instead of joining again.
    expect(stream.content()).toBe(stream.content());
    stream.addChunk(toBase64('h'));
    expect(stream.content().text).toBe('abcdefgh');
    // Five chunks from the loop, including the empty one, and the later "h" each cause an event.
    expect(chunks).toHaveLength(6);
  });

  it('refuses chunks after text', () => {
    const stream = StreamingContentData.from(new ContentData('a', false));
    expect(() => stream.addChunk('YQ==')).toThrow('Cannot add base64 data to a text-only ContentData.');
  });
});

it('asks the loader of a static provider at every request', async () => {
  const load = vi.fn(async () => new ContentData('one\nTwo', false));
  const provider = new StaticContentProvider('file:///a', resourceTypes.Other, load);
  await provider.requestContentData();
  expect(await provider.searchInContent('t', false, false)).toMatchObject([{lineNumber: 1, columnNumber: 0}]);
  expect(load).toHaveBeenCalledTimes(2);
});

it('maps disassembled lines to byte offsets', () => {
  const module = new WasmDisassembly(['a', 'b', 'c', 'd', 'e', 'f'], [0, 10, 20, 30, 40, 50], [{start: 20, end: 35}]);
  expect([...module.nonBreakableLineNumbers()]).toEqual([0, 1, 4, 5]);
  expect([-1, 5, 35, 99].map(offset => module.bytecodeOffsetToLineNumber(offset))).toEqual([-1, 0, 3, 5]);
  expect(module.textObj.lineAt(2)).toBe('c');
  expect(new WasmDisassembly([''], [0], []).isEmpty).toBe(true);
  expect(() => new WasmDisassembly(['a'], [], [])).toThrow("Lines and offsets don't match");
});

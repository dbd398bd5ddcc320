/*
 * Feeds whole and broken documents to the reader in pieces of various lengths. What it returns
 * must equal the document, wherever the cuts fall, and broken text must end in a SyntaxError.
 */
import {expect, test} from 'vitest';
import {TraceJSONReader} from './TraceJSONReader.ts';

/** Lists and texts inside them look like the boundary between two events. */
const EVENTS = [
  {name: 'a', args: {frames: [{name: 'inner'}, {name: 'inner too'}]}},
  {name: '"},{"name"', args: {path: 'C:\\'}},
  {name: ']}', args: {traceEvents: [1, 2]}},
  {name: 'd'},
];

function read(text: string, pieceLength: number): unknown {
  const reader = new TraceJSONReader(pieceLength);
  const bytes = new TextEncoder().encode(text);
  for (let start = 0; start < bytes.length; start += pieceLength) {
    // These are views of one array, not copies, which works because the reader copies what it is
    // given.
    reader.write(bytes.subarray(start, start + pieceLength));
  }
  return reader.finish();
}

test.each([
  ['a list', EVENTS],
  ['an empty list', []],
  ['metadata first', {metadata: {traceEvents: [{name: 'not these'}]}, traceEvents: EVENTS}],
  ['metadata last', {traceEvents: EVENTS, metadata: {maps: [{name: 'x'}, {name: 'y'}]}}],
  ['a profile', {nodes: [{id: 1}, {id: 2}], samples: [1]}],
])('reads %s, wherever it is cut', (_name, document) => {
  for (const text of [JSON.stringify(document), JSON.stringify(document, null, 1)]) {
    // At text.length a single write just reaches the reader's threshold. At one more it stays
    // below, so finish parses the whole text at once.
    for (let pieceLength = 1; pieceLength <= text.length + 1; pieceLength++) {
      expect(read(text, pieceLength)).toEqual(document);
    }
  }
});

test.each(['', '[{"name":"a"},{"name":"b"}', '{"traceEvents":[{"name":"a"}]', '[{"name":"a"} {"name":"b"}]', '[]]'])(
  'refuses %j',
  text => {
    // With 1 the list is parsed while it arrives; 1000 is longer than each text, so only finish
    // parses.
    for (const pieceLength of [1, 7, 1000]) {
      expect(() => read(text, pieceLength)).toThrow(SyntaxError);
    }
  },
);

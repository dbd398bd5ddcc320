/*
 * Feeds whole event streams to the parser in pieces of several sizes and compares the events it
 * delivers, so that line ends, fields and characters are also cut in the middle.
 */
import {expect, test} from 'vitest';
import {bytesToBase64} from '#core/platform/StringUtilities.ts';
import {EventStreamParser} from './EventStreamParser.ts';

/** The result of parsing a body that arrives in chunks of this many bytes. */
async function read(body: string, size: number): Promise<string[][]> {
  const events: string[][] = [];
  const parser = new EventStreamParser((...event) => events.push(event));
  const bytes = new TextEncoder().encode(body);
  for (let start = 0; start < bytes.length; start += size) {
    await parser.addBase64Chunk(bytesToBase64(bytes.slice(start, start + size)));
  }
  return events;
}

// In the case without data, the comment line and the retry field are ignored, a bare data field
// gives an empty message, and z is not delivered because no blank line follows it.
test.each([
  ['lines', 'data: a\ndata: b\n\n', [['message', 'a\nb', '']]],
  ['carriage returns', 'data: a\r\ndata: b\r\n\r\n', [['message', 'a\nb', '']]],
  ['bare carriage returns', 'data: a\rdata: b\r\r', [['message', 'a\nb', '']]],
  [
    'an id that stays',
    'id: 7\n\nevent: ping\ndata:x\n\ndata:  y\n\n',
    [
      ['ping', 'x', '7'],
      ['message', ' y', '7'],
    ],
  ],
  ['no data', 'event: ping\n\n: comment\nretry: 5\ndata\n\ndata: z\n', [['message', '', '']]],
  ['characters of several bytes', 'data: 咖啡 😀\n\n', [['message', '咖啡 😀', '']]],
])('an event stream with %s, in whatever pieces it comes', async (_name, body, events) => {
  for (const size of [1, 2, 3, 1000]) {
    expect(await read(body, size)).toEqual(events);
  }
});

/*
 * Compares the reader with `JSON.parse` on a large value, with limits on what is read, and checks
 * its use of memory and its refusal of invalid JSON.
 */
import {expect, test} from 'vitest';
import {JSONReader} from './JSONReader.ts';

/**
 * Quotes and brackets inside names and texts would upset a reader that took them for structure.
 */
const long = Array.from({length: 20_000}, (_, i) => ({id: i, '"]}\\': [`{"${i}`, null, true, -1.5e-7]}));
const value = {
  text: 'ünï "}]\\',
  '': {},
  long,
  fields: Object.fromEntries(long.map((item, i) => [`field "${i}`, item])),
  after: [[], JSON.parse('{"__proto__": 1}')],
};

test.each([undefined, 2])('what is read is the same as when it is parsed, indented by %s', indent => {
  const json = Buffer.from(JSON.stringify(value, null, indent));
  // The 9 covers all five members of the object, and the 3 cuts `long` and `fields` to their first
  // three.
  const read = new JSONReader(json).read([9, 3, 9]) as typeof value;
  // The cut list keeps its length of 20,000 with holes at the end, whereas the cut object shows no
  // trace of the other fields.
  expect(read).toEqual({
    ...value,
    long: Object.assign(new Array(long.length), long.slice(0, 3)),
    fields: Object.fromEntries(Object.entries(value.fields).slice(0, 3)),
  });
  expect(Object.keys(read.after[1])).toEqual(['__proto__']);

  const members = [...new JSONReader(json).members()];
  expect(members.map(({name}) => name)).toEqual(Object.keys(value));
  const reader = new JSONReader(json, members[3].start);
  // The empty limit still gives whole items, because short values are parsed at once.
  const fields = [...reader.members()].map(({name, start}) => [name, new JSONReader(json, start).read([])]);
  expect(Object.fromEntries(fields)).toEqual(value.fields);
});

test('a long list takes no memory for the members that are not read', () => {
  const json = Buffer.from(`[${'0,'.repeat(999_999)}0]`);
  const before = process.memoryUsage().heapUsed;
  // The lists stay referenced, so they can't be freed before the measurement. Even 4 bytes for
  // each of their 50 million members would exceed the limit.
  const lists = Array.from({length: 50}, () => new JSONReader(json).read([3]) as unknown[]);
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(100 << 20);
  expect(lists[49]).toHaveLength(1_000_000);
});

test.each([
  ['ends too early', '[[1,2'],
  ['has a value that is none', '[[NaN]]'],
  ['has no comma', '{"a":[1] "b":2}'],
  ['has a name without quotes', '{a:1}'],
  ['has an open text', '{"a":"b}'],
  ['has no value', '{"a":}'],
  ['is empty', ''],
])('JSON that %s is refused, however long it is', (_name, text) => {
  const padding = `"${'long text '.repeat(10_000)}"`;
  for (const json of [text, text.replace(/^./, open => `${open}${open === '[' ? '' : '"long":'}${padding},`)]) {
    expect(() => new JSONReader(Buffer.from(json)).read([9, 9])).toThrow(SyntaxError);
  }
});

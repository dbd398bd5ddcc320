import fs from 'node:fs';
import {expect, test} from 'vitest';
import {enumKey, generate} from './protocol.mjs';

test('the generated protocol files are those of the definitions', () => {
  for (const [file, text] of generate()) {
    expect(fs.readFileSync(file, 'utf8') === text, `${file} is stale: run node scripts/protocol.mjs`).toBe(true);
  }
});

test.each([
  ['dirxml', 'DirXML'],
  ['absolute-orientation', 'AbsoluteOrientation'],
  ['address_bar', 'Address_bar'],
  ['NetworkRequestDatapipeDrainedAsBytesConsumer', 'NetworkRequestDatAPIpeDrainedAsBytesConsumer'],
  ['-0', '0'],
])('the value %s has the key %s', (value, key) => expect(enumKey(value)).toBe(key));

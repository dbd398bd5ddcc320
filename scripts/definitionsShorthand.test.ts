/*
 * Runs the code that the plugin generates and compares the definitions it yields with the file.
 */
import {readFileSync} from 'node:fs';
import {fileURLToPath} from 'node:url';
import {expect, test} from 'vitest';
import {definitionsShorthand} from './definitionsShorthand.ts';

test('a built page reads the same definitions', async () => {
  const file = fileURLToPath(new URL('../frontend/core/protocol_client/definitions.json', import.meta.url));
  // Called without a plugin context, which is needed only to report an error.
  const load = definitionsShorthand().load as (id: string) => string;
  const code = load(`${file}?raw`);
  const {default: text} = await import(/* @vite-ignore */ `data:text/javascript,${encodeURIComponent(code)}`);
  const source = readFileSync(file, 'utf8');
  expect(JSON.parse(text)).toEqual(JSON.parse(source));
  // Guards the gain: the code must stay under 65% of the source's length.
  expect(code.length).toBeLessThan(source.length * 0.65);
});

/*
 * Checks on a real page that bytesOfText brings back the exact bytes of a script, and null for a
 * changed text or a script that doesn't exist.
 */
import {expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {bytesOfText} from './bytesOfText.ts';

test('the bytes of a loaded text are found, but not for another text', async () => {
  createSettings();
  registerModels();
  const latin = Buffer.from('"caf\xe9"', 'latin1');
  const marked = Buffer.from('\ufeff"茶"');
  const {page} = await attachToPage({'index.html': '', 'latin.js': latin, 'marked.js': marked}, {path: '/index.html'});
  const bytesOf = async (name: string, text: string) => {
    const blob = await bytesOfText(new URL(name, page.url).href, text);
    return blob && Buffer.from(await blob.arrayBuffer());
  };
  // A lone e9 byte is malformed in UTF-8, so that charset fails to match and windows-1252 does.
  expect(await bytesOf('latin.js', '"café"')).toEqual(latin);
  // TextDecoder drops the byte order mark, so the text matches without it while the blob still has
  // it.
  expect(await bytesOf('marked.js', '"茶"')).toEqual(marked);
  expect(await bytesOf('latin.js', '"cafés"')).toBeNull();
  expect(await bytesOf('missing.js', '"é"')).toBeNull();
});

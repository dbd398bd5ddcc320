/*
 * Checks in a real page that reading the first properties of a large object still works after the
 * page has given arrays a `toJSON` method, which `JSON.stringify` would call.
 */
import {expect, test} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {readFirstProperties} from './largeObject.ts';

test('lists a large object also where an old library has its own JSON of arrays', async () => {
  createSettings();
  registerModels();
  const {target} = await attachToPage({
    'index.html': `<script>
      Array.prototype.toJSON = function () { return '[' + this.join(', ') + ']'; };
      prices = {};
      for (let i = 0; i < 2000; i++) prices['item ' + i] = i;
    </script>`,
  });
  const {object} = (await target
    .model(RuntimeModel)!
    .defaultExecutionContext()!
    .evaluate({expression: 'prices'}, false, false)) as {object: Parameters<typeof readFirstProperties>[0]};
  // With a limit of 3, the threshold is the larger of 1000 and 6. The 2000 properties exceed it; a
  // smaller object would give null.
  const first = await readFirstProperties(object, 3);
  expect(first?.properties.map(({name, value}) => [name, value?.value])).toEqual([
    ['item 0', 0],
    ['item 1', 1],
    ['item 2', 2],
  ]);
  expect(first?.propertyCount).toBe(2000);
});

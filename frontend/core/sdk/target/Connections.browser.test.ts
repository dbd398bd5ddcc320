/*
 * Runs `WebSocketConnection` against a real Node process, to check that its limit counts bytes and
 * that messages just below it arrive whole.
 */
import {expect, test} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';

test('a text that is too long for Node is refused, and the process stays connected', async () => {
  createSettings();
  registerModels();
  const {target} = await attachToNode('setInterval(() => {}, 1000);', {waits: false});
  const evaluate = (expression: string) => target.runtimeAgent().invoke_evaluate({expression});
  // Listened for before sending, since the refusal warns before it answers.
  const warning = Console.instance().once('messageAdded');
  // Fewer characters than bytes.
  expect((await evaluate(`'${'茶'.repeat(30_000)}'.length`)).getError()).toMatch(/^Not sent/);
  expect((await warning).text).toMatch(/^Not sent/);
  // Where the browser splits longer messages depends on all that it has sent before.
  for (let count = 0; count < 10; count++) {
    // 65,400 one-byte characters leave 136 of the 65,536 bytes for the JSON around them.
    expect((await evaluate(`'${'x'.repeat(65_400)}'.length`)).result?.value).toBe(65_400);
  }
});

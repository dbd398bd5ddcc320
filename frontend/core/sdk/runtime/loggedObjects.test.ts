/*
 * Checks against a real Node process that logged objects are released once too many follow. It
 * logs 10,100 entries and asks the runtime for the properties of chosen ones, as a request fails
 * once its object is released.
 */
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {ConsoleModel} from './ConsoleModel.ts';
import {RuntimeModel} from './RuntimeModel.ts';

test('a program that logs many objects keeps only the last 10,000 for the inspector, and as many errors', async () => {
  createSettings();
  registerModels();
  const {target, node} = await attachToNode('setInterval(() => {}, 1000)', {waits: false});
  const {agent} = target.model(RuntimeModel)!;
  const messages = target.model(ConsoleModel)!.messages();
  await node.evaluate('for (let index = 0; index < 10_100; index++) console.log({index}, new Error(index))');
  await vi.waitUntil(() => messages.length === 10_100);
  // One answer per logged argument: the plain object first, then the error.
  const isThere = async (index: number) => {
    const parameters = messages[index].parameters as Array<{objectId: string}>;
    const answers = await Promise.all(parameters.map(({objectId}) => agent.invoke_getProperties({objectId})));
    return answers.map(answer => !answer.getError());
  };
  const released = [false, false];
  const kept = [true, true];
  // With 10,100 entries and a limit of 10,000, the first 100 lose their objects. So 99 is the last
  // one released and 100 the first one kept.
  expect(await Promise.all([0, 99, 100, 10_099].map(isThere))).toEqual([released, released, kept, kept]);
});

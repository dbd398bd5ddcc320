/*
 * Runs the bindings model against a Node program that plays the app, and checks delivery while the
 * dispatcher is late, present, or gone after a reload.
 */
import {expect, test, vi} from 'vitest';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {attachToNode} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {ReactRorEzuvuBindingsModel} from './ReactRorEzuvuBindingsModel.ts';

/**
 * Installs the dispatcher only on demand. It answers an initialization with 'hello' and echoes
 * each message.
 */
const APP = `globalThis.install = () => globalThis.__KELDRA_REACT_ROREZUVU_DISPATCHER__ = {
  BINDING_NAME: 'toInspector',
  initializeDomain(domain) { this.sendMessage(domain, '"hello"'); },
  sendMessage(domain, json) { toInspector(JSON.stringify({domain, message: JSON.parse(json)})); },
};
setInterval(() => {}, 1000);`;

test('messages are exchanged unchanged, wait for a late dispatcher, and are not lost if a listener throws', async () => {
  createSettings();
  registerModels();
  SDKModel.register(ReactRorEzuvuBindingsModel, {capabilities: 0, autostart: false});
  vi.spyOn(console, 'error').mockReturnValue();
  const {target, node} = await attachToNode(APP, {waits: false});
  const model = target.model(ReactRorEzuvuBindingsModel)!;
  // Not awaited, as the dispatcher doesn't exist yet and this call has to wait for it.
  const enabling = model.enable();
  await expect.poll(() => node.evaluate('typeof install')).toBe('function');
  await node.evaluate('void install()');
  await enabling;
  const heard: unknown[] = [];
  // Subscribed first, so that the second listener is reached only if the error is contained.
  model.subscribeToDomainMessages("it's", () => {
    throw new Error('broken');
  });
  model.subscribeToDomainMessages("it's", message => heard.push(message));
  // Contains characters that could end or break the string literal in which the message is sent.
  const awkward = {text: "a'b\\c\n\u2028'); throw 1; ('"};
  await model.initializeDomain("it's");
  await model.sendMessage("it's", awkward);
  expect(heard.splice(0)).toEqual(['hello', awkward]);

  // Simulates two quick reloads. Messages that the app sends meanwhile must follow a single announcement.
  model.addEventListener('BackendExecutionContextCreated', () => heard.push('created'));
  const runtimeModel = target.model(RuntimeModel)!;
  await node.evaluate('delete globalThis.__KELDRA_REACT_ROREZUVU_DISPATCHER__');
  // The second pair outdates the wait begun by the first, so 'created' is heard once.
  for (const event of ['Destroyed', 'Created', 'Destroyed', 'Created'] as const) {
    runtimeModel.dispatchEventToListeners(`ExecutionContext${event}`, {name: 'main'} as never);
  }
  // Sent before the dispatcher exists, so the message is queued until the announcement.
  await node.evaluate(`toInspector(JSON.stringify({domain: "it's", message: 'early'})); void install()`);
  await expect.poll(() => heard).toEqual(['created', 'early']);
});

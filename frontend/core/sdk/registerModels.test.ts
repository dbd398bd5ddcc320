/*
 * Checks the order of the first commands of a new target that has all registered models, and that
 * console messages replayed right after `Runtime.enable` are kept.
 */
import {beforeEach, expect, test} from 'vitest';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {registerModels} from './registerModels.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('a new target asks for the network, then the frames, then the runtime, and misses nothing of the replay', async () => {
  // The handler below uses `peer` inside its own initializer. That works because it runs only when
  // a target sends the command, after the assignment.
  const peer: ProtocolPeer = new ProtocolPeer()
    .on('Page.getResourceTree', {
      frameTree: {
        frame: {id: 'root', loaderId: '', url: '', securityOrigin: '', mimeType: 'text/html'},
        resources: [],
      },
    })
    .on('Runtime.enable', () => {
      // Like the debug server, sends earlier messages of the app after the reply.
      peer.emit('Runtime.executionContextCreated', {
        context: {id: 1, origin: '', name: 'App', uniqueId: 'u', auxData: {isDefault: true}},
      });
      peer.emit('Runtime.consoleAPICalled', {
        type: 'log',
        args: [{type: 'string', value: 'early'}],
        executionContextId: 1,
        timestamp: 1,
      });
      return {};
    });
  const {target} = createTarget({peer});
  await peer.settled();
  const order = ['Network.enable', 'Page.getResourceTree', 'Runtime.enable'];
  // The filter keeps order and repetitions, so each of the three commands must be sent exactly
  // once.
  expect(peer.methods().filter(method => order.includes(method))).toEqual(order);
  expect(
    target
      .model(ConsoleModel)
      ?.messages()
      .map(message => message.messageText),
  ).toEqual(['early']);
});

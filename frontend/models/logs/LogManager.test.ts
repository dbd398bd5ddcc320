/*
 * Plays the browser through a protocol peer and reads back what the log models make of its events.
 * Tests emit log entries or requests at the peer; `LogManager` turns the entries into messages of
 * the target's `ConsoleModel`, and `NetworkLog` supplies the requests that these link to. Both are
 * singletons that remember requests or ended workers, so they are created afresh for each test,
 * before the target.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {startRequest} from '#testing/network.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {LogManager} from './LogManager.ts';
import {NetworkLog} from './NetworkLog.ts';
import {RequestResolver} from './RequestResolver.ts';

let peer: ProtocolPeer;
let target: Target;

const messages = () => target.model(ConsoleModel)!.messages();
const report = (entry: object) =>
  peer.emit('Log.entryAdded', {entry: {level: 'error', text: 'Refused', timestamp: 5, ...entry}});

beforeEach(async () => {
  createSettings();
  registerModels();
  NetworkLog.removeInstance();
  NetworkLog.instance();
  LogManager.instance({forceNew: true});
  peer = new ProtocolPeer();
  ({target} = createTarget({peer}));
  await peer.settled();
});

test('log entries of the browser appear in the Console, with their request', () => {
  startRequest(peer, 'a');
  const entry = {source: 'network', url: 'https://a.test/', lineNumber: 3, args: [{type: 'number', value: 1}]};
  report({...entry, networkRequestId: 'a'});
  // No request has this id, so the message keeps the URL and line of the entry itself.
  report({...entry, networkRequestId: 'unknown'});
  const [known, unknown] = messages();
  expect(known).toMatchObject({level: 'error', timestamp: 5, parameters: ['Refused', {type: 'number', value: 1}]});
  expect(known.getAffectedResources()).toEqual({requestId: 'a'});
  expect(NetworkLog.requestForConsoleMessage(known)?.requestId()).toBe('a');
  expect(unknown).toMatchObject({url: 'https://a.test/', line: 3});
});

test('a worker that starts reports its own entries, also if it ends at once', async () => {
  vi.useFakeTimers();
  try {
    report({source: 'worker', workerId: 'slow', text: 'slow'});
    report({source: 'worker', workerId: 'gone', text: 'gone'});
    // At 900 ms the entries for 'slow' and 'gone' still wait for their 1000 ms to pass, so a
    // worker that starts now can still replace its entry.
    vi.advanceTimersByTime(900);
    const start = (id: string) => createTarget({parentTarget: target, type: Type.Worker, id}).target;
    const [worker, silent] = [start('slow'), start('silent')];
    await peer.settled();
    const own = new ConsoleMessage(null, 'console-api', 'info', 'own');
    worker.model(ConsoleModel)!.addMessage(own);
    report({source: 'worker', workerId: 'silent', text: 'ended before it was asked'});
    // 'slow' ends with a message listed, so its id is remembered and both its entries are dropped.
    // 'silent' ends with none, so the browser's entry has to appear.
    worker.dispose('ended');
    silent.dispose('ended');
    report({source: 'worker', workerId: 'slow', text: 'again'});
    expect(messages()).toEqual([own]);
    // The clock reaches 1900 ms, just when the timers set at 900 ms are due.
    vi.advanceTimersByTime(1000);
    expect(messages().map(({messageText}) => messageText)).toEqual(['own', 'gone', 'ended before it was asked']);
  } finally {
    vi.useRealTimers();
  }
});

test('waits for a request by its id', async () => {
  const resolver = new RequestResolver();
  const [first, never] = [resolver.waitFor('a'), resolver.waitFor('never')];
  startRequest(peer, 'a');
  expect((await first).requestId()).toBe('a');
  expect(await resolver.waitFor('a')).toBe(await first);
  // Clearing rejects the promise that still waits and leaves no listener on the log.
  resolver.clear();
  await expect(never).rejects.toThrow('Object with never never resolved.');
  expect(NetworkLog.instance().hasEventListeners('RequestAdded')).toBe(false);
});

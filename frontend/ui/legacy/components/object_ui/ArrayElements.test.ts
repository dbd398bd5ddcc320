/*
 * Tests how long arrays are cut into ranges and how their elements are picked. Most cases run on
 * local arrays, both with and without holes. The last one goes the whole way: an app reports a
 * logged array to a debug server, a target connects to that server, and the array is read through
 * the remote object of the console message.
 */
import {afterEach, expect, test, vi} from 'vitest';
import {WebSocket} from 'ws';
import {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {initMainConnection} from '#core/sdk/target/Connections.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {createSettings} from '#testing/settings.ts';
import '#testing/targets.ts';
import {ArrayElements} from './ArrayElements.ts';

const numbers = (length: number): number[] => Array.from({length}, (_, i) => i);

/** Elements at every seventh place. */
function sparse(count: number, length: number): number[] {
  const list: number[] = [];
  // Setting the length only creates holes. Indexes that get no value aren't "in" the array and
  // must not be counted.
  list.length = length;
  for (let i = 0; i < count; ++i) {
    list[i * 7] = i;
  }
  return list;
}

// A range holds 100 elements, or 100 times more until 100 ranges suffice. So 10,000 elements make
// 100 ranges of 100, while 10,001 need ranges of 10,000 and make two. In a sparse array the
// elements count, not the indexes: the hundredth lies at 99 * 7 = 693 and the next at 700.
test.each([
  ['101 elements', numbers(101), 2, [0, 99, 100], [100, 100, 1]],
  ['10,000 elements', numbers(10_000), 100, [0, 99, 100], [9900, 9999, 100]],
  ['10,001 elements', numbers(10_001), 2, [0, 9999, 10_000], [10_000, 10_000, 1]],
  ['few elements in a short array', sparse(150, 2000), 2, [0, 693, 100], [700, 1043, 50]],
  ['few elements in a long array', sparse(150, 1_000_000), 2, [0, 693, 100], [700, 1043, 50]],
  ['a million bytes', new Uint8Array(1_000_000), 100, [0, 9999, 10_000], [990_000, 999_999, 10_000]],
  ['two million bytes', new Uint8Array(2_000_000), 2, [0, 999_999, 1_000_000], [1_000_000, 1_999_999, 1_000_000]],
])('%s fall into ranges', async (_name, list, count, first, last) => {
  const ranges = await new ArrayElements(RemoteObject.fromLocalObject(list)).ranges(0, list.length - 1);
  expect([ranges.length, ranges[0], ranges.at(-1)]).toEqual([count, first, last]);
});

test('only what is there is picked, also from a long array', async () => {
  const elements = new ArrayElements(RemoteObject.fromLocalObject(sparse(5, 1_000_000)));
  // This span is longer than 250,000 and is searched by property names, while 7 to 20 is tried
  // index by index. Both must leave out the element at 0.
  const names = (await elements.elements(7, 999_999)).map(({name}) => name);
  expect([names, (await elements.elements(7, 20)).map(({name}) => name)]).toEqual([
    ['7', '14', '21', '28'],
    ['7', '14'],
  ]);
});

let server: RorEzuvuServer | undefined;

// Only one test starts a server, hence the optional call. The socket class and the query parameter
// are global and would leak into other tests.
afterEach(async () => {
  await server?.stop();
  vi.unstubAllGlobals();
  Runtime.setQueryParamForTesting('ws', '');
});

test('a long array that an app has logged is read from the debug server, which runs no code in the app', async () => {
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(url: string) {
        // As in a page, where each message has a turn of its own.
        super(url, {allowSynchronousEvents: false});
      }
    },
  );
  SDKModel.registeredModels.clear();
  createSettings();
  registerModels();
  // Port 0 lets the system choose a free one, which is read from the server below.
  server = new RorEzuvuServer({port: 0});
  const {reporterUrl} = await server.start();
  const reporter = new WebSocket(reporterUrl);
  const send = (type: string, payload: object): void =>
    reporter.send(
      JSON.stringify({protocolVersion: 1, id: type, type, timestamp: 1, runtimeId: 'shop', sequence: 0, payload}),
    );
  // The socket refuses to send before it is open.
  await new Promise(resolve => reporter.once('open', resolve));
  send('runtime.hello', {runtimeId: 'shop', appName: 'Shop', platform: 'android', capabilities: ['console']});
  // Objects instead of plain numbers, so that the end of the test can also look inside an element.
  const list = numbers(250).map(i => ({square: i * i}));
  send('console.entry', {level: 'log', arguments: [list]});
  // The runtime must be known to the server before a target connects to its address.
  await vi.waitFor(() => expect(server?.runtimes.size).toBe(1));

  Runtime.setQueryParamForTesting('ws', `127.0.0.1:${server.port}/cdp/shop`);
  let target = null as unknown as Target;
  await initMainConnection(
    async () => {
      target = TargetManager.instance({forceNew: true}).createTarget('main', '', Type.FRAME, null);
    },
    () => {},
  );
  const messages = () => (target.model(ConsoleModel) as ConsoleModel).messages();
  await vi.waitFor(() => expect(messages()).toHaveLength(1));
  const logged = target.model(RuntimeModel)!.createRemoteObject(messages()[0].parameters![0] as never);

  const elements = new ArrayElements(logged);
  expect(await elements.ranges(0, logged.arrayLength() - 1)).toEqual([
    [0, 99, 100],
    [100, 199, 100],
    [200, 249, 50],
  ]);
  // The call of ranges() above had to load the whole array, as no function can run in the app.
  // This call and the next are answered from that list.
  expect((await elements.others()).properties).toEqual([]);
  const last = (await elements.elements(200, 249)).at(-1);
  expect(last?.name).toBe('249');
  const {properties} = await last!.value!.getOwnProperties(false);
  expect(properties?.map(({name, value}) => [name, value?.value])).toEqual([['square', 249 * 249]]);
});

/*
 * Starts real servers on local ports and plays both of their sides: reporters speak as apps,
 * inspectors as the tools that look at them. A report goes from an app's socket into the events of
 * its runtime in server.runtimes, and from there to the inspectors that have enabled its domain,
 * live or as a replay. Messages on one socket keep their order, but nothing orders two sockets; so
 * the tests wait for an answer, an event, a pong or a state of the server before they go on.
 * Further groups cover the handshake and loss of apps, the HTTP routes, limits on connections, and
 * the advertised addresses.
 */
import {once} from 'node:events';
import {mkdirSync, mkdtempSync, rmSync, writeFileSync} from 'node:fs';
import {get, type IncomingMessage} from 'node:http';
import {connect, createServer, type Socket} from 'node:net';
import {hostname, tmpdir} from 'node:os';
import {join} from 'node:path';
import {setTimeout as sleep} from 'node:timers/promises';
import {describe, expect, onTestFinished, test, vi} from 'vitest';
import {DemoRuntime} from '#app/demo/DemoRuntime.ts';
import {type MessageType, messageTypes} from '#app/server/messageTypes.ts';
import {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import {connectApp, Inspector, Peer, Reporter, startServer} from './helpers/peers.ts';

const script = {type: 'script'};
const upgrade = {Connection: 'Upgrade', Upgrade: 'websocket'};
/**
 * A string is described by itself, so value and description are the same.
 */
const text = (value: string) => ({type: 'string', value, description: value});

/** Reporter messages in their order, each with the events that it becomes. */
const road: [type: string, payload: object, events: [method: string, params: object][]][] = [
  [
    'console.entry',
    {level: 'warn', arguments: ['a', 1e21, true, null, [1, [2], {}], {b: 'x', 2: null, a: 1.5, 1: false, c: [], d: 0}]},
    [
      [
        'Runtime.consoleAPICalled',
        {
          type: 'warning',
          args: [
            text('a'),
            {type: 'number', value: 1e21, description: '1e+21'},
            {type: 'boolean', value: true, description: 'true'},
            {type: 'object', subtype: 'null', value: null, description: 'null'},
            {
              type: 'object',
              subtype: 'array',
              className: 'Array',
              description: 'Array(3)',
              objectId: 'nvra:app:#',
              preview: {
                type: 'object',
                subtype: 'array',
                description: 'Array(3)',
                overflow: false,
                properties: [
                  {name: '0', type: 'number', value: '1'},
                  {name: '1', type: 'object', subtype: 'array', value: 'Array(1)'},
                  {name: '2', type: 'object', value: 'Object'},
                ],
              },
            },
            {
              type: 'object',
              className: 'Object',
              description: 'Object',
              objectId: 'nvra:app:#',
              preview: {
                type: 'object',
                description: 'Object',
                overflow: true,
                properties: [
                  {name: '1', type: 'boolean', value: 'false'},
                  {name: '2', type: 'object', subtype: 'null', value: 'null'},
                  {name: 'b', type: 'string', value: 'x'},
                  {name: 'a', type: 'number', value: '1.5'},
                  {name: 'c', type: 'object', subtype: 'array', value: 'Array(0)'},
                ],
              },
            },
          ],
          executionContextId: 1,
          timestamp: 1500,
          entryNumber: 1,
        },
      ],
    ],
  ],
  [
    'console.entry',
    {arguments: 'none'},
    [['Runtime.consoleAPICalled', {args: [], executionContextId: 1, timestamp: 1500, entryNumber: 2}]],
  ],
  [
    'console.entry',
    {level: 'table', arguments: [{a: {id: 1, tags: []}, b: 2}]},
    [
      [
        'Runtime.consoleAPICalled',
        {
          type: 'table',
          args: [
            {
              type: 'object',
              className: 'Object',
              description: 'Object',
              objectId: 'nvra:app:#',
              preview: {
                type: 'object',
                description: 'Object',
                overflow: false,
                properties: [
                  {
                    name: 'a',
                    type: 'object',
                    value: 'Object',
                    valuePreview: {
                      type: 'object',
                      description: 'Object',
                      overflow: false,
                      properties: [
                        {name: 'id', type: 'number', value: '1'},
                        {name: 'tags', type: 'object', subtype: 'array', value: 'Array(0)'},
                      ],
                    },
                  },
                  {name: 'b', type: 'number', value: '2'},
                ],
              },
            },
          ],
          executionContextId: 1,
          timestamp: 1500,
          entryNumber: 3,
        },
      ],
    ],
  ],
  [
    'http.request.started',
    {requestId: 'r1', url: 'https://x.test/', method: 'POST', body: ''},
    [
      [
        'Network.requestWillBeSent',
        {
          requestId: 'r1',
          loaderId: 'r1',
          documentURL: 'https://x.test/',
          request: {url: 'https://x.test/', method: 'POST', headers: {}, hasPostData: true, postData: ''},
          timestamp: 1.5,
          wallTime: 1.5,
          initiator: script,
          type: 'Fetch',
        },
      ],
    ],
  ],
  [
    'http.response.received',
    {requestId: 'r1', url: 'https://x.test/', status: 201, headers: {a: 'b'}},
    [
      [
        'Network.responseReceived',
        {
          requestId: 'r1',
          loaderId: 'r1',
          timestamp: 1.5,
          type: 'Fetch',
          response: {
            url: 'https://x.test/',
            status: 201,
            statusText: '',
            headers: {a: 'b'},
            mimeType: '',
            connectionReused: false,
            connectionId: 0,
            encodedDataLength: 0,
            securityState: 'unknown',
          },
        },
      ],
    ],
  ],
  ['http.response.body', {requestId: 'r1', body: 'hi', truncated: false}, []],
  [
    'http.request.completed',
    {requestId: 'r1', duration: 3, size: 64},
    [['Network.loadingFinished', {requestId: 'r1', timestamp: 1.5, encodedDataLength: 64}]],
  ],
  ...(
    [
      [{message: 'timeout'}, 'timeout'],
      ['ECONNRESET', 'ECONNRESET'],
      [undefined, 'Request failed'],
    ] as const
  ).map(([error, errorText]): (typeof road)[number] => [
    'http.request.failed',
    {requestId: 'r2', error},
    [['Network.loadingFailed', {requestId: 'r2', timestamp: 1.5, type: 'Fetch', errorText, canceled: false}]],
  ]),
  [
    'websocket.created',
    {socketId: 's', url: 'wss://x.test/'},
    [
      ['Network.webSocketCreated', {requestId: 's', url: 'wss://x.test/', initiator: script}],
      [
        'Network.webSocketWillSendHandshakeRequest',
        {
          requestId: 's',
          timestamp: 1.5,
          wallTime: 1.5,
          request: {url: 'wss://x.test/', method: 'GET', headers: upgrade},
        },
      ],
    ],
  ],
  [
    'websocket.opened',
    {socketId: 's', url: 'wss://x.test/', responseHeaders: {a: 'b'}},
    [
      [
        'Network.webSocketHandshakeResponseReceived',
        {
          requestId: 's',
          timestamp: 1.5,
          response: {
            url: 'wss://x.test/',
            status: 101,
            statusText: 'Switching Protocols',
            headers: {a: 'b'},
            headersText: '',
            requestHeaders: upgrade,
          },
        },
      ],
    ],
  ],
  [
    'websocket.frameSent',
    {socketId: 's', data: '你好'},
    [
      [
        'Network.webSocketFrameSent',
        {requestId: 's', timestamp: 1.5, response: {opcode: 1, mask: false, payloadData: '你好'}},
      ],
    ],
  ],
  [
    'websocket.frameReceived',
    {socketId: 's', data: {a: [1]}},
    [
      [
        'Network.webSocketFrameReceived',
        {requestId: 's', timestamp: 1.5, response: {opcode: 2, mask: false, payloadData: btoa('{"a":[1]}')}},
      ],
    ],
  ],
  [
    'websocket.closed',
    {socketId: 's', code: 1000, reason: 'bye'},
    [['Network.webSocketClosed', {requestId: 's', timestamp: 1.5}]],
  ],
  ['websocket.error', {socketId: 's'}, []],
];

/**
 * Picks the expected events of one domain in the order of the reports. A report with an empty
 * list, such as http.response.body, adds nothing. That leaves 3 events for Runtime and 12 for
 * Network. The same moment is 1500 in Runtime events, which count milliseconds, and 1.5 in Network
 * events, which count seconds.
 */
const eventsOf = (domain: string) =>
  road
    .flatMap(([, , events]) => events.map(([method, params]) => ({method, params})))
    .filter(({method}) => method.startsWith(domain));

/** Object ids count up over everything that a server does; here only their form matters. */
const withoutNumbers = (messages: unknown[]) =>
  JSON.parse(JSON.stringify(messages).replace(/"nvra:app:\d+"/g, '"nvra:app:#"'));

describe('the road from an app to its inspectors', () => {
  // Sends the whole road once while two inspectors listen, each to one domain, and then has a
  // third inspector fetch both domains afterwards. Live events and replay are compared with the
  // same table, so they cannot differ from each other unnoticed.
  test('events reach whoever enabled their domain, live and again on a later replay', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const console = await new Inspector(server).open();
    const network = await new Inspector(server).open();
    const other = await new Inspector(server, 'other').open();
    await console.ask('Runtime.enable');
    // Enabling Runtime also brings the event for the execution context. It is taken here so that
    // it isn't counted among the events of the road.
    await console.next(1);
    await network.ask('Network.enable');
    await other.ask('Network.enable');
    for (const [type, payload] of road) {
      app.report(type, payload);
    }
    expect(withoutNumbers(await console.next(eventsOf('Runtime.').length))).toEqual(eventsOf('Runtime.'));
    expect(await network.next(eventsOf('Network.').length)).toEqual(eventsOf('Network.'));

    const late = await new Inspector(server).open();
    late.send({id: 1, method: 'Runtime.enable'});
    // Sent without waiting for the first answer. Each answer has to come right before the replay
    // that it belongs to, with the id in the form it was sent, here a string, and without the
    // sessionId.
    late.send({id: 'two', method: 'Network.enable', sessionId: 'ignored'});
    const context = {
      id: 1,
      origin: '',
      name: 'NVRA Reporter',
      uniqueId: 'nvra-app',
      auxData: {isDefault: true, type: 'default'},
    };
    const replayed = [
      {id: 1, result: {}},
      {method: 'Runtime.executionContextCreated', params: {context}},
      ...eventsOf('Runtime.'),
      {id: 'two', result: {}},
      ...eventsOf('Network.'),
    ];
    expect(withoutNumbers(await late.next(replayed.length))).toEqual(replayed);

    await late.ask('Network.disable');
    // Comes before the log on the same socket. If Network were still enabled, this event would
    // arrive first and the next message wouldn't be the log.
    app.report('http.request.failed');
    app.log('last');
    expect(await late.next(1)).toMatchObject([{params: {args: [text('last')]}}]);
    // The one message is the answer to Network.enable; nothing of the app called "app" has reached
    // the inspector of "other".
    expect(other.received).toHaveLength(1);
  });

  // The second argument of a table entry chooses and orders the columns of each row's preview. A
  // name that the row lacks, here "none", is left out, a single string counts as a list of one,
  // and without columns the row keeps its own order.
  test.each([
    [
      ['name', 'id', 'none'],
      ['name', 'id'],
    ],
    ['price', ['price']],
    [undefined, ['id', 'price', 'name']],
  ])('a table with the columns %j', async (columns, shown) => {
    const server = await startServer();
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    const app = await connectApp(server);
    // The rows are themselves a list within the list of arguments, so the first property of the
    // first argument's preview is the first row.
    app.report('console.entry', {level: 'table', arguments: [[{id: 1, price: 5, name: 'Tea'}], columns]});
    const [{params}] = await inspector.next(1);
    const [row] = params.args[0].preview.properties;
    expect(row.valuePreview.properties).toMatchObject(shown.map(name => ({name})));
  });

  // Both inspectors ask for the same replays, one plainly and one with "batches" in its address.
  // Flattened, the batches must equal the single messages, which checks content and order at once.
  test('an inspector that takes batches gets the same events in the same order in few messages', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    for (let i = 0; i < 1000; i++) {
      app.log(i, 'x'.repeat(100));
    }
    app.report('http.request.started', {requestId: 'long', method: 'POST', body: 'y'.repeat(200_000)});
    // All 1,000 logs and the long request must be stored before the first inspector asks.
    // Otherwise a part would come live to one and replayed to the other.
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(1001));
    const plain = await new Inspector(server).open();
    const batched = await new Peer(`ws://127.0.0.1:${server.port}/cdp/app?batches`).open();
    for (const inspector of [plain, batched]) {
      inspector.send({id: 1, method: 'Runtime.enable'});
      inspector.send({id: 2, method: 'Network.enable'});
      // The answer to this third command comes after the two replays, so seeing id 3 last means
      // that both are complete.
      inspector.send({id: 3, method: 'Page.enable'});
      await vi.waitFor(() => expect(inspector.received.at(-1)).toMatchObject({id: 3}));
    }
    app.log('live');
    await vi.waitFor(() => expect(JSON.stringify(batched.received.at(-1))).toContain('live'));
    await vi.waitFor(() => expect(JSON.stringify(plain.received.at(-1))).toContain('live'));
    // Each replay gives objects ids of its own, but there are none here.
    expect(batched.received.flat()).toEqual(plain.received);
    // The plain inspector gets 1,006 messages: three answers, the context, 1,000 logs, the request
    // and the live log. The other gets the same in fewer than 15.
    expect(batched.received.length).toBeLessThan(15);
  });

  test('logged objects can be expanded level by level until they are released or 10,000 newer ones have come', async () => {
    const server = await startServer();
    // The app's id contains a colon and a space. Object ids have the form nvra:app:number, so the
    // number can't be found by counting colons from the left.
    const app = await connectApp(server, 'a:b c');
    const inspector = await new Inspector(server, 'a:b c').open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    // In a literal, __proto__ sets the prototype and adds no property. Keys that look like
    // integers come first, so the properties arrive as "1" and then "list", although they are
    // written the other way round.
    app.log({__proto__: null, list: [{deep: '✓'}, 7], 1: 'one'});
    const [{params}] = await inspector.next(1);
    const {objectId} = params.args[0];
    expect(objectId).toBe('nvra:a:b c:1');

    const own = {writable: false, configurable: true, enumerable: true, isOwn: true};
    const {result, internalProperties} = await inspector.ask('Runtime.getProperties', {objectId, ownProperties: true});
    expect(internalProperties).toEqual([]);
    expect(result).toMatchObject([
      {name: '1', value: text('one'), ...own},
      {name: 'list', value: {description: 'Array(2)'}, ...own},
    ]);
    const listId = result[1].value.objectId;
    // Lists and objects within a logged value come with object ids of their own, which are asked
    // for in the same way, one level per command.
    const list = await inspector.ask('Runtime.getProperties', {objectId: listId});
    expect(list.result.map(({name}: {name: string}) => name)).toEqual(['0', '1']);
    const deep = await inspector.ask('Runtime.getProperties', {objectId: list.result[0].value.objectId});
    expect(deep.result).toEqual([{name: 'deep', value: text('✓'), ...own}]);

    const names = async (id: string) =>
      (await inspector.ask('Runtime.getProperties', {objectId: id})).result.map(({name}: {name: string}) => name);
    // An object of another app, like one with an unknown path below, is answered with an empty
    // list and not with an error.
    expect(await names('nvra:other:1')).toEqual([]);
    // Paths into object 1, which has just two properties: an index beyond them, a path that goes
    // on from there, a negative index, a larger one and a word.
    for (const unknown of ['7', '7.0', '-1', '9999', 'x']) {
      expect(await names(`nvra:a:b c:1.${unknown}`)).toEqual([]);
    }
    // Each list is an argument of its own and gets its own number, 2 to 10000. Together with
    // object 1 that makes exactly 10,000, so the first object can still be expanded.
    app.log(...Array.from({length: 9999}, () => [0]));
    await inspector.next(1);
    expect(await names(listId)).toEqual(['0', '1']);
    // Object 10001 is the ten-thousandth newer one. It pushes out object 1, and the list inside of
    // it goes along, though that was reached by an id of its own.
    app.log([0]);
    await inspector.next(1);
    expect(await names('nvra:a:b c:1')).toEqual([]);
    expect(await names(listId)).toEqual([]);
    // Releasing the newest object must leave its neighbour 10000 alone.
    await inspector.ask('Runtime.releaseObject', {objectId: 'nvra:a:b c:10001'});
    expect(await names('nvra:a:b c:10001')).toEqual([]);
    expect(await names('nvra:a:b c:10000')).toEqual(['0']);
  });

  test('numbers reach inspectors with all their digits, wherever an app sends them', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    await inspector.ask('Network.enable');
    // Doubles of this size are 256 apart, so both numbers would be rounded to 1234567890123456768
    // and the two ids would become one.
    const [id, other] = ['1234567890123456789', '1234567890123456790'];
    // The message is put together as text, because a JavaScript number in an object would have
    // lost its last digits before it was sent.
    const send = (type: string, payload: string) => app.send(`{"type":"${type}","timestamp":1.5,"payload":${payload}}`);

    send('console.entry', `{"level":"table","arguments":[${id},-0,{"id":${id},"list":[{"id":${other}}]}]}`);
    const [{params}] = await inspector.next(1);
    // A number that a JSON value can't carry exactly travels as text in unserializableValue. That
    // goes for the long ids and for -0 alike.
    const exact = (digits: string) => ({type: 'number', unserializableValue: digits, description: digits});
    expect(params.args.slice(0, 2)).toEqual([exact(id), exact('-0')]);
    expect(params.args[2].preview.properties[0]).toEqual({name: 'id', type: 'number', value: id});
    let {objectId} = params.args[2];
    // Goes from the logged object to its list, to the list's element 0 and to that element's id.
    // Each step takes the objectId for the next from the value it has found; the last value is a
    // number and has none.
    for (const name of ['list', '0', 'id']) {
      const {result} = await inspector.ask('Runtime.getProperties', {objectId});
      const {value} = result.find((property: {name: string}) => property.name === name);
      ({objectId} = value);
      // Compares the value only in the last step. In the steps before, both sides are simply true.
      expect(name !== 'id' || value).toEqual(name !== 'id' || exact(other));
    }

    // Two requests whose ids would be the same when rounded.
    send('http.request.started', `{"requestId":${id},"headers":{"x":${id}},"body":{"id":${id}}}`);
    // Puts a long text beside the id, here in the request and below in the response: the digits of
    // an id have to survive in long messages as well.
    send('http.request.started', `{"requestId":${other},"body":"${'x'.repeat(9999)}"}`);
    send('http.response.body', `{"requestId":${id},"body":[${id}]}`);
    send('http.response.body', `{"requestId":${other},"body":"${'x'.repeat(9999)}"}`);
    send('websocket.created', '{"socketId":"s"}');
    send('websocket.frameSent', `{"socketId":"s","data":{"id":${id}}}`);
    // Six messages make five events: one for each request, none for the two bodies, two for the
    // created socket and one for its frame. The frame is therefore events[4].
    const events = (await inspector.next(5)).map(event => event.params);
    expect(events.slice(0, 2).map(({requestId}) => requestId)).toEqual([id, other]);
    expect(events[0].request).toMatchObject({headers: {x: id}, postData: `{"id":${id}}`});
    // Data that isn't a string is sent on as its JSON text in base64, again with all digits.
    expect(atob(events[4].response.payloadData)).toBe(`{"id":${id}}`);
    expect((await inspector.ask('Network.getResponseBody', {requestId: id})).body).toBe(`[${id}]`);
    expect((await inspector.ask('Network.getResponseBody', {requestId: other})).body).toHaveLength(9999);
  });

  test('a value that would need too much memory is left out, and all others arrive', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    // Four million empty objects make 12 million characters of text but far more in memory once
    // parsed. The 0 only completes the list after the last comma. The arguments before and after
    // it must keep their places.
    app.send(`{"type":"console.entry","payload":{"arguments":["state",[${'{},'.repeat(4_000_000)}0],{"a":1}]}}`);
    app.log('next');
    const [entry, next] = await inspector.next(2);
    expect(entry.params.args).toMatchObject([
      text('state'),
      text('[value too large or nested too deeply]'),
      {description: 'Object'},
    ]);
    expect(next.params.args).toEqual([text('next')]);
  });

  // Adds a type of message that the server doesn't know by itself. Its argumentList names the
  // payload's field whose values can be expanded, so nothing in the way from describeArgument to
  // Runtime.getProperties may depend on console entries.
  test('values of every type of message can be expanded', async () => {
    const types = messageTypes as Map<unknown, MessageType>;
    // The map is shared by all tests of this module, so the added type has to go again, even when
    // the test fails.
    onTestFinished(() => void types.delete('state.changed'));
    types.set('state.changed', {
      domain: 'Runtime',
      argumentList: 'states',
      // The index counts within "states", so 1 stands for the object with the theme and not for
      // the empty one before it.
      translate: ({describeArgument}) => ({method: 'Runtime.stateChanged', params: {state: describeArgument(1)}}),
    });
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    app.report('state.changed', {states: [{}, {theme: 'dark'}]});
    const [{params}] = await inspector.next(1);
    const {result} = await inspector.ask('Runtime.getProperties', {objectId: params.state.objectId});
    expect(result).toMatchObject([{name: 'theme', value: text('dark')}]);
  });

  test('an app that nobody looks at makes no objects of another app unavailable', async () => {
    const server = await startServer();
    const [shown, hidden] = [await connectApp(server, 'shown'), await connectApp(server, 'hidden')];
    const inspector = await new Inspector(server, 'shown').open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    shown.log({price: 5});
    const [{params}] = await inspector.next(1);
    // As many objects as would push out the one shown if all apps shared one limit of 10,000.
    hidden.log(...Array.from({length: 10_000}, () => [0]));
    // The two apps have separate sockets. Without this wait, the question below could be answered
    // before the hidden app's objects have arrived.
    await vi.waitFor(() => expect(server.runtimes.get('hidden')!.events.isEmpty).toBe(false));
    const {result} = await inspector.ask('Runtime.getProperties', {objectId: params.args[0].objectId});
    expect(result).toMatchObject([{name: 'price'}]);
  });

  test('expanding a long list leaves its elements and all other objects available', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    // The list has more elements than the 10,000 objects that are kept for an app. Expanding it
    // must not count its elements as new objects, or the settings logged before it and its own
    // first elements would be gone.
    app.log(
      {theme: 'dark'},
      Array.from({length: 12_000}, (_, id) => ({id})),
    );
    const [{params}] = await inspector.next(1);
    const [settings, products] = params.args.map(({objectId}: {objectId: string}) => objectId);
    const propertiesOf = async (objectId: string) =>
      (await inspector.ask('Runtime.getProperties', {objectId})).result as {
        value: {value: unknown; objectId: string};
      }[];
    const elements = await propertiesOf(products);
    expect(await propertiesOf(elements[0].value.objectId)).toMatchObject([{name: 'id', value: {value: 0}}]);
    // The last element is asked for after the first one, and the settings after both, so losses at
    // either end would show.
    expect(await propertiesOf(elements[11_999].value.objectId)).toMatchObject([{name: 'id', value: {value: 11_999}}]);
    expect(await propertiesOf(settings)).toMatchObject([{name: 'theme', value: {value: 'dark'}}]);
  });

  test('response bodies come back as they were sent, whatever their form', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    const long = '{"price":"12\\u00a5","名":"\u0000\ud83d\ude00"}\n'.repeat(5000);
    // The fourth body contains text that looks like the end of its own message, and the fifth
    // consists of backslashes, each of which is doubled in JSON. Both would mislead a search for
    // the closing quotation mark that ignores escapes.
    const bodies = ['', 'short', long, `${long}"body":"x","truncated":false}}`, '\\'.repeat(9999)];
    bodies.forEach((body, i) => {
      // Every body is sent twice with its fields in different orders: once between requestId and
      // truncated, once before both. Finding the id must not depend on its place.
      app.report('http.response.body', {requestId: `r${i}`, body, truncated: i > 2});
      app.report('http.response.body', {body, truncated: false, requestId: `last${i}`});
    });
    app.report('http.response.body', {requestId: 'twice', body: long, truncated: false});
    app.report('http.response.body', {requestId: 'twice', body: 'later', truncated: false});
    // In Latin-1 the last letter is a single byte that isn't valid UTF-8. The message is still
    // taken, and the byte comes back as the replacement character U+FFFD.
    app.send(
      Buffer.from(
        JSON.stringify({type: 'http.response.body', payload: {requestId: 'binary', body: `${'x'.repeat(9999)}é`}}),
        'latin1',
      ),
    );
    // The questions go over the inspector's socket and could overtake the bodies. The welcome to
    // this further hello shows that everything sent before it has been handled.
    app.hello();
    await app.next(1);
    const body = async (requestId: string) => (await inspector.ask('Network.getResponseBody', {requestId})).body;
    for (const [i, expected] of bodies.entries()) {
      // Compared outside of expect, so that a failure prints false and not the whole long text.
      expect((await body(`r${i}`)) === expected).toBe(true);
      expect((await body(`last${i}`)) === expected).toBe(true);
    }
    expect(await body('twice')).toBe('later');
    expect(await body('binary')).toMatch(/\ufffd$/);
    // The id is a name that every plain object inherits. It has to be treated like any other
    // unknown id: with an empty body that is marked as unreported.
    expect(await inspector.ask('Network.getResponseBody', {requestId: '__proto__'})).toEqual({
      body: '',
      base64Encoded: false,
      unreported: true,
    });
  });

  test('long request bodies come as they were sent, live and replayed', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    // Body and headers both contain a postData of 0. These must stay as they are beside the real
    // postData of the request, however the long body is put into the event.
    const body = '{"postData":0,"名":"\u0000😀"}\n'.repeat(500);
    const headers = {postData: 0};
    await inspector.ask('Network.enable');
    app.report('http.request.started', {requestId: 'r', headers, body, method: 'PUT'});
    const live = await inspector.next(1);
    expect(live[0].params.request).toEqual({method: 'PUT', headers, hasPostData: true, postData: body});
    // Enabling again replays the request to the same inspector, and the replayed event must equal
    // the live one in every field.
    await inspector.ask('Network.enable');
    expect(await inspector.next(1)).toEqual(live);
  });

  test('a request and a WebSocket that an app gives the same id are two for inspectors', async () => {
    const server = await startServer();
    const inspector = await new Inspector(server).open();
    await inspector.ask('Network.enable');
    const app = await connectApp(server);
    // Both ids are the number 1. The request came first and keeps it, while the socket is called
    // "1#2" in its events.
    app.report('http.request.started', {requestId: 1});
    app.report('websocket.created', {socketId: 1});
    app.report('http.request.completed', {requestId: 1});
    app.report('websocket.frameSent', {socketId: 1});
    const ids = (await inspector.next(5)).map(({params}) => params.requestId);
    // In order: the request's start, the two events of the created socket, the request's end and
    // the socket's frame. Later events of each must go on using the id that its first one got.
    expect(ids).toEqual([1, '1#2', '1#2', 1, '1#2']);
  });

  // The reported times jump back by a day, then forward by two. The monotonic timestamps have to
  // hide this, so that requests neither run backwards nor seem to last a day.
  test("when an app's clock is set to another day, requests stay in order and take no day", async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const [now, day] = [1_700_000_000_000, 86_400_000];
    app.report('http.request.started', {requestId: 'a'}, now);
    app.report('http.request.completed', {requestId: 'a'}, now - day);
    // JSON.parse reads 1e999 as Infinity. The entry is stored as the third of five, but such a
    // time must not spoil the timestamps of the requests after it.
    app.send('{"type":"console.entry","timestamp":1e999,"payload":{}}');
    app.report('http.request.started', {requestId: 'b'}, now - day + 10);
    app.report('http.request.completed', {requestId: 'b'}, now + day);
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries()).toHaveLength(5));
    const inspector = await new Inspector(server).open();
    await inspector.ask('Network.enable');
    const events = (await inspector.next(4)).map(({params}) => params);
    const times = events.map(({timestamp}) => timestamp - now / 1000);
    // Timestamps are in seconds and start with the first report's own time. They may not decrease,
    // and the last lies less than a minute after the first, although the reported times are a day
    // apart.
    expect(times).toEqual(times.toSorted((a, b) => a - b));
    expect(times[0]).toBe(0);
    expect(times[3]).toBeLessThan(60);
    // The wall time of the second request, unlike its timestamp, keeps what the app's clock said.
    expect(events[2].wallTime).toBe((now - day + 10) / 1000);
  });

  test('a request that an app reports once it is over has its own time and duration', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Network.enable');
    const now = 1_700_000_000_000;
    app.report('http.request.started', {requestId: 'current'}, now);
    // A step back of a few seconds is taken as true, unlike the jump of a day in the test before.
    // The request gets a timestamp 5 seconds before the current one and an end 2 seconds before
    // it, which leaves it its duration of 3 seconds.
    app.report('http.request.started', {requestId: 'over'}, now - 5000);
    app.report('http.request.completed', {requestId: 'over'}, now - 2000);
    const [current, start, end] = (await inspector.next(3)).map(({params}) => params.timestamp);
    expect([start - current, end - current]).toEqual([-5, -2]);
    // The last report before the connection is lost.
    app.report('http.request.failed', {requestId: 'current'}, now - 1000);
    // Closed directly after the report, which must still reach the inspector.
    app.socket.close();
    expect((await inspector.next(1))[0].params.requestId).toBe('current');
  });

  // Reports the ids 1 to 4 from a first connection and uses 1 and 2 again from a second. Each body
  // is then asked for by the id in the request's own event and filed under its URL, so a body that
  // ended up with the wrong request would show.
  test('a request has its own body or none, also when a restarted app uses its id again', async () => {
    const server = await startServer();
    const live = await new Inspector(server).open();
    await live.ask('Network.enable');
    const start = (app: Reporter, requestId: string, url: string) =>
      app.report('http.request.started', {requestId, url});
    const end = (app: Reporter, requestId: string, body?: string) => {
      // Without a body nothing is reported about one, and the request must then be answered with
      // an empty body and not with that of an earlier request with the same id.
      if (body) {
        app.report('http.response.body', {requestId, body});
      }
      app.report('http.request.completed', {requestId});
    };
    const first = await connectApp(server);
    start(first, '1', '/profile');
    end(first, '1', 'of profile');
    start(first, '2', '/ping');
    end(first, '2');
    start(first, '3', '/slow');
    start(first, '4', '/cart');
    end(first, '4', 'of cart');
    // Four starts and three ends; request 3 is still running.
    const events = await live.next(7);
    const second = await connectApp(server);
    end(second, '3', 'of slow'); // It outlived the connection.
    start(second, '1', '/logout');
    end(second, '1');
    start(second, '2', '/orders');
    end(second, '2', 'of orders');
    // Request 4 has already ended with "of cart". This second end belongs to a request whose start
    // never came, so its body must not replace the earlier one.
    end(second, '4', 'of a request whose start was lost');
    const later = await live.next(6);

    const bodies: Record<string, string> = {};
    // Only the events of a start have a request with a URL; ends are skipped.
    for (const {params} of [...events, ...later].filter(({params}) => params.request)) {
      bodies[params.request.url] = (await live.ask('Network.getResponseBody', {requestId: params.requestId})).body;
    }
    expect(bodies).toEqual({
      '/profile': 'of profile',
      '/ping': '',
      '/slow': 'of slow',
      '/cart': 'of cart',
      '/logout': '',
      '/orders': 'of orders',
    });
    await live.ask('Network.enable');
    const slow = events.find(({params}) => params.request?.url === '/slow');
    // The second hello started the log anew, so the replay holds the six later events. The start
    // of /slow is added in front, since the request was still open then and its end is among the
    // six.
    expect(await live.next(7)).toEqual([slow, ...later]);
  });

  test('a body whose file is gone is answered with an error', async () => {
    const temporary = mkdtempSync(join(tmpdir(), 'server-test-'));
    // These are variables that os.tmpdir() reads, so what the server puts into the temporary
    // folder lands in one that the test can remove.
    vi.stubEnv('TMPDIR', temporary).stubEnv('TEMP', temporary);
    onTestFinished(() => void vi.unstubAllEnvs());
    const server = await startServer();
    // Stored directly, without an app. The body is the JSON text of a string of 20 MiB, long
    // enough to be kept in a file.
    server.bodies.set('app', 'r', Buffer.from(JSON.stringify('x'.repeat(20 << 20))), false);
    rmSync(temporary, {recursive: true});
    const inspector = await new Inspector(server).open();
    // The missing file must lead to an answer for this command. Without one, the inspector would
    // wait for ever.
    expect(await inspector.ask('Network.getResponseBody', {requestId: 'r'})).toMatchObject({error: {code: -32000}});
  });

  test('a message arrives whole in however many pieces it is sent, but a hello needs only few', async () => {
    const server = await startServer();
    const stranger = await new Reporter(server).open();
    // Before its hello a connection may not go on adding pieces to one message. It is closed
    // although 300 spaces are tiny and the message never ends.
    for (let i = 0; i < 300; i++) {
      stranger.socket.send(' ', {fin: false});
    }
    expect((await stranger.closed)[0]).toBe(1008);
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Network.enable');
    const pieces = 20_000;
    // A message that isn't finished yet: the pieces below continue it, and only the one with fin
    // set completes the JSON.
    app.socket.send('{"type":"http.response.body","payload":{"requestId":"r","body":"', {fin: false});
    for (let i = 0; i < pieces; i++) {
      app.socket.send('x', {fin: false});
    }
    app.socket.send('"}}', {fin: true});
    // Reported behind the body on the same socket, so once its event is here, the body has been
    // taken in as well.
    app.report('http.request.completed', {requestId: 'r'});
    await inspector.next(1);
    expect((await inspector.ask('Network.getResponseBody', {requestId: 'r'})).body).toHaveLength(pieces);
  });

  // Of the three other messages sent after log 1000, two take a place among the latest 5,000. With
  // the 5,003 logs that makes 5,005, so the oldest five, logs 0 to 4, are dropped. What remains to
  // be replayed are the 4,998 logs 5 to 5002.
  test('the latest 5,000 messages are replayed; a new hello starts anew', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    for (let i = 0; i < 5003; i++) {
      app.log(i);
      if (i === 1000) {
        app.report('runtime.heartbeat');
        app.report('http.response.body', {requestId: 'r', body: 'counts like every message'});
        app.report('unknown');
      }
    }
    const replay = async () => {
      const inspector = await new Inspector(server).open();
      await inspector.ask('Runtime.enable');
      // The answer to this command follows the replay and marks its end, since the number of
      // replayed events isn't known beforehand.
      inspector.send({id: 9, method: 'Runtime.getHeapUsage'});
      while (inspector.received.at(-1).id !== 9) {
        await inspector.next(1);
      }
      // Cuts off the answer to Runtime.enable and the context at the beginning and the marker's
      // answer at the end.
      return inspector.received.slice(2, -1).map(({params}) => params.args[0].value);
    };
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(4998));
    expect(await replay()).toEqual(Array.from({length: 4998}, (_, i) => i + 5));

    // A second hello for the same app empties its log, but the first connection stays open and may
    // still add to it. The two sockets have no common order, so just the number of entries is
    // checked.
    const again = await connectApp(server);
    again.log('new');
    app.log('from the earlier connection');
    await vi.waitFor(async () => expect(await replay()).toHaveLength(2));
    // Closing the earlier connection must not mark the app as gone while the later one is open.
    app.socket.close();
    await app.closed;
    expect(server.getState().runtimes).toMatchObject([{runtimeId: 'app', connected: true}]);
  });

  test('what is still open is described beyond the limit, and again once the app has reconnected', async () => {
    const server = await startServer();
    let app = await connectApp(server);
    const log = async (count: number) => {
      for (let i = 0; i < count; i++) {
        app.log(i);
      }
      // The pong comes back only after the server has received everything sent before the ping on
      // this socket, so the logs are stored by then.
      app.socket.ping();
      await once(app.socket, 'pong');
    };
    /** The ids of the replayed events with their methods. */
    const replay = async () => {
      const inspector = await new Inspector(server).open();
      await inspector.ask('Network.enable');
      // A command without a method is answered too. Its answer shows that the replay before it is
      // complete.
      inspector.send({id: 0});
      while (inspector.received.at(-1).id !== 0) {
        await inspector.next(1);
      }
      const events = inspector.received.slice(1, -1);
      // Keeps the id and the last capitalized word of the method:
      // webSocketWillSendHandshakeRequest becomes "Request", requestWillBeSent becomes "Sent".
      return events.map(({method, params}) => `${params.requestId} ${method.replace(/.*(?=[A-Z])/, '')}`);
    };
    const socket = ['live Created', 'live Request', 'live Received'];
    app.report('websocket.created', {socketId: 'live'});
    app.report('websocket.opened', {socketId: 'live'});
    app.report('websocket.frameSent', {socketId: 'live', data: 'dropped'});
    app.report('http.request.started', {requestId: 'pending'});
    app.report('http.request.started', {requestId: 'done'});
    await log(4000);
    app.report('http.request.completed', {requestId: 'done'});
    // With these logs, the end of "done" is the oldest of the latest 5,000 messages. Its start is
    // long dropped, but is described all the same, because an end without a start would make no
    // sense to an inspector. The dropped frame doesn't come back.
    await log(4999);
    expect(await replay()).toEqual([...socket, 'pending Sent', 'done Sent', 'done Finished']);
    // One more log pushes out the end of "done", and with it the request disappears completely.
    // "live" and "pending" are still open and stay.
    await log(1);
    expect(await replay()).toEqual([...socket, 'pending Sent']);

    app = await connectApp(server);
    expect(await replay()).toEqual([]);
    // After the new hello nothing is replayed until the app mentions the socket again. From then
    // on its opening is described once more, even after the next 5,000 logs have pushed out this
    // frame.
    app.report('websocket.frameSent', {socketId: 'live', data: 'after the gap'});
    await log(5000);
    expect(await replay()).toEqual(socket);
    // Once closed, the socket is described only as long as its end is among the latest messages.
    // 5,000 further logs remove both.
    app.report('websocket.closed', {socketId: 'live'});
    await log(5000);
    expect(await replay()).toEqual([]);
  });

  test('an inspector that preserves logs also gets those from before a hello, and none gets what it has cleared', async () => {
    const server = await startServer();
    let app = await connectApp(server);
    // Like the other helpers with a ping: waits until the server has received all that the current
    // connection has sent.
    const sync = async () => {
      app.socket.ping();
      await once(app.socket, 'pong');
    };
    /** Has all events sent; answers their ids and texts up to now. */
    const inspect = async (query: string) => {
      const inspector = await new Inspector(server, 'app', {}, query).open();
      inspector.send({id: 0, method: 'Network.enable'});
      inspector.send({id: 0, method: 'Runtime.enable'});
      return async () => {
        // Each call sends a marker with a fresh id and reads up to its answer. The result covers
        // everything received since the inspector was opened, so later calls contain the earlier
        // events again.
        const id = Math.random();
        inspector.send({id});
        while (inspector.received.at(-1)?.id !== id) {
          await inspector.next(1);
        }
        return inspector.received
          .filter(({method}) => method && method !== 'Runtime.executionContextCreated')
          .map(
            ({method, params}) => params.args?.[0].value ?? `${params.requestId} ${method.replace(/.*(?=[A-Z])/, '')}`,
          );
      };
    };
    app.report('http.request.started', {requestId: 'r1'});
    app.report('http.request.started', {requestId: 'r2'});
    app.report('http.request.completed', {requestId: 'r1'});
    app.log('first');
    await sync();
    // The pauses on both sides put the moment of clearing clearly after the first reports and
    // before the second log, even with clocks that count whole milliseconds.
    await sleep(5);
    const cleared = Date.now();
    await sleep(5);
    app = await connectApp(server);
    app.log('second');
    await sync();
    // This third hello separates "second" from the current log as well, so an inspector that
    // preserves nothing starts empty.
    app = await connectApp(server);
    const all = await inspect('preserveNetwork&preserveRuntime');
    const clearing = `clearedNetwork=${cleared}&clearedRuntime=${cleared}`;
    const sinceClearing = await inspect(`preserveNetwork&preserveRuntime&${clearing}`);
    const none = await inspect('');
    expect([await all(), await sinceClearing(), await none()]).toEqual([
      ['r1 Sent', 'r2 Sent', 'r1 Finished', 'first', 'second'],
      ['second'],
      [],
    ]);
    // Request r2 was started before two hellos and ends only now. Inspectors that haven't seen its
    // start get it first, and the one that has all events doesn't get it twice.
    app.report('http.request.completed', {requestId: 'r2'});
    // Request r1 was already over, so this is a new request with the same id; inspectors know it
    // as "r1#2".
    app.report('http.request.started', {requestId: 'r1'});
    await sync();
    const live = ['r2 Finished', 'r1#2 Sent'];
    expect([await all(), await sinceClearing(), await none()]).toEqual([
      ['r1 Sent', 'r2 Sent', 'r1 Finished', 'first', 'second', ...live],
      ['second', 'r2 Sent', ...live],
      ['r2 Sent', ...live],
    ]);

    await sleep(5);
    // Cleared while "r1#2" is running: the open request isn't shown until something new is
    // reported of it. Its end then brings the start along.
    const clearedAgain = await inspect(`clearedNetwork=${Date.now()}`);
    expect(await clearedAgain()).toEqual([]);
    app.report('http.request.completed', {requestId: 'r1'});
    await sync();
    expect(await clearedAgain()).toEqual(['r1#2 Sent', 'r1#2 Finished']);
    // A moment of clearing that lies in the future must not hide anything. The four events are the
    // starts and ends of r2 and "r1#2", which are all that belongs to the latest hello.
    const clearedTomorrow = await inspect(`clearedNetwork=${Date.now() + 86_400_000}`);
    expect(await clearedTomorrow()).toHaveLength(4);
  });

  test('what an app has left open ends when it is started again, but not when it only reconnects', async () => {
    const server = await startServer();
    let app = await connectApp(server);
    const inspect = async (query = '') => {
      const inspector = await new Inspector(server, 'app', {}, query).open();
      inspector.send({id: 0, method: 'Network.enable'});
      inspector.send({id: 1});
      while (inspector.received.at(-1)?.id !== 1) {
        await inspector.next(1);
      }
      return inspector;
    };
    // Events have no id, unlike answers. Cutting eight characters removes "Network." from the
    // method.
    const methods = ({received}: Inspector) =>
      received.filter(({id}) => id === undefined).map(({method, params}) => `${params.requestId} ${method.slice(8)}`);
    // Stays connected through all of the app's connections below and so collects every event once,
    // in its live order.
    const live = await inspect();
    const now = Date.now();
    app.report('websocket.created', {socketId: 's'}, now);
    app.report('http.request.started', {requestId: 'r'}, now);
    await vi.waitFor(() => expect(methods(live)).toHaveLength(3));
    const leave = async () => {
      app.socket.terminate();
      // The server has to notice the loss before the next hello. A hello that comes earlier is
      // another case, which the next test covers.
      await vi.waitFor(() => expect(server.runtimes.get('app')!.runtime.connected).toBe(false));
    };
    const begun = ['s webSocketCreated', 's webSocketWillSendHandshakeRequest', 'r requestWillBeSent'];
    const ends = ['s webSocketClosed', 'r loadingFailed'];

    await leave();
    // With the last argument, this hello counts as that of an app that has been running all along:
    // the socket and the request stay open. The connection made without it further below counts as
    // a new start and ends both.
    app = await connectApp(server, 'app', {}, 99);
    expect(methods(await inspect('preserveNetwork'))).toEqual(begun);
    await leave();
    app = await connectApp(server);
    await vi.waitFor(() => expect(methods(live)).toEqual([...begun, ...ends]));
    // The ends are made by the server and not reported by the app, so their timestamp must fit the
    // app's times: not before the start of what they end, and not in the future.
    const {timestamp} = live.received.at(-1).params;
    expect(timestamp * 1000).toBeGreaterThanOrEqual(now);
    expect(timestamp * 1000).toBeLessThan(Date.now() + 1);
    expect(methods(await inspect('preserveNetwork'))).toEqual([...begun, ...ends]);
    expect(methods(await inspect())).toEqual([]);

    // An app that counts anew with each connection was running all the time.
    app.report('websocket.frameSent', {socketId: 's', data: 'ping'});
    await vi.waitFor(() => expect(methods(live).at(-1)).toBe('s webSocketFrameSent'));
    // The app goes on using a socket that had been ended. For a new inspector it is described
    // again by its two first events, followed by the frame. No handshake response is among them,
    // since none was reported.
    expect(methods(await inspect())).toEqual([...begun.slice(0, 2), 's webSocketFrameSent']);
  });

  test('what an app has left open ends, too, if its connection is only found to be lost after its new start', async () => {
    const server = await startServer();
    const old = await connectApp(server);
    old.report('http.request.started', {requestId: 'old'});
    // The new start comes while the old connection still seems alive, so nothing can be ended yet.
    const app = await connectApp(server);
    app.report('http.request.started', {requestId: 'new'});
    const inspector = await new Inspector(server, 'app', {}, 'preserveNetwork').open();
    await inspector.ask('Network.enable');
    await inspector.next(2);
    // Now the loss is noticed. Only the request of this connection ends; "new" belongs to the
    // later connection and is completed normally below.
    old.socket.terminate();
    const [{method, params}] = await inspector.next(1);
    expect([method, params.requestId]).toEqual(['Network.loadingFailed', 'old']);
    app.report('http.request.completed', {requestId: 'new'});
    expect((await inspector.next(1))[0].params.requestId).toBe('new');
  });

  test('what an app has left open ends also if it stays away, until it reports more of it', async () => {
    // Half a second of absence is enough here to end what is open.
    const server = await startServer({absenceTimeoutMs: 500});
    let app = await connectApp(server);
    const inspector = await new Inspector(server, 'app').open();
    await inspector.ask('Network.enable');
    const next = async (count: number) =>
      (await inspector.next(count)).map(({method, params}) => `${params.requestId} ${method.slice(8)}`);
    app.report('websocket.created', {socketId: 's'});
    await next(2);
    app.socket.terminate();
    // Far less than the allowed absence. The reconnection has to stop the countdown, and the next
    // event must be the new request and not an end of the socket.
    await sleep(50);
    app = await connectApp(server, 'app', {}, 99);
    app.report('http.request.started', {requestId: 'r'});
    expect(await next(1)).toEqual(['r requestWillBeSent']);
    // This time nobody comes back. After the timeout the socket from the first connection and the
    // request from the second both end, in the order in which they began.
    app.socket.terminate();
    expect(await next(2)).toEqual(['s webSocketClosed', 'r loadingFailed']);
    app = await connectApp(server, 'app', {}, 199);
    // The socket was ended only on a guess. A report of it shows that it is still in use, and the
    // frame is delivered under its old id.
    app.report('websocket.frameSent', {socketId: 's', data: 'ping'});
    expect(await next(1)).toEqual(['s webSocketFrameSent']);
  });

  test('what an inspector has cleared stays away when the computer has slept since', async () => {
    // Only Date is faked: the clock stands still until it is set, while sockets and timers run on
    // as usual.
    vi.useFakeTimers({toFake: ['Date']});
    onTestFinished(() => void vi.useRealTimers());
    // Two hours, so that the leap of one hour below doesn't count as silence and cut the app off.
    const server = await startServer({heartbeatTimeoutMs: 7_200_000});
    const app = await connectApp(server);
    const log = async (text: string) => {
      app.log(text);
      app.socket.ping();
      await once(app.socket, 'pong');
    };
    await log('cleared');
    const cleared = Date.now() + 1000;
    // Sets the clock one hour past the clearing in a single step. The log was received before that
    // and must stay hidden, though the server's clock now says something quite different from when
    // it came.
    vi.setSystemTime(cleared + 3_600_000);
    const inspect = async () => {
      const inspector = await new Inspector(server, 'app', {}, `clearedRuntime=${cleared}`).open();
      await inspector.ask('Runtime.enable');
      inspector.send({id: 0});
      while (inspector.received.at(-1).id !== 0) {
        await inspector.next(1);
      }
      // Without the answer and the context at the start and the marker's answer at the end.
      return inspector.received.slice(2, -1).map(({params}) => params.args[0].value);
    };
    expect(await inspect()).toEqual([]);
    await log('awake again');
    expect(await inspect()).toEqual(['awake again']);
  });

  test('commands are answered, refused or end the connection', async () => {
    const server = await startServer();
    const inspector = await new Inspector(server, 'welcome').open();
    // Commands are answered even though no app called "welcome" has connected.
    expect(await inspector.ask('Debugger.enable')).toEqual({debuggerId: 'nvra-debugger-welcome'});
    expect(await inspector.ask('Target.setAutoAttach', {autoAttach: true})).toEqual({});
    expect(await inspector.ask('Page.disable')).toEqual({
      error: {code: -32601, message: 'Method not found: Page.disable'},
    });
    // A name that every plain object inherits must not pass for a known command.
    expect(await inspector.ask('constructor')).toMatchObject({error: {code: -32601}});
    // Valid JSON that isn't a command gets an error and the connection goes on, whereas text that
    // can't be parsed ends it with 1007.
    inspector.send('[]');
    expect(await inspector.next(1)).toMatchObject([{error: {code: -32601}}]);
    inspector.send('{');
    expect(await inspector.closed).toEqual([1007, 'Invalid JSON']);
  });
});

describe('reporters', () => {
  test('are welcomed with the rating of their plug-in', async () => {
    const server = await startServer({heartbeatIntervalMs: 1234});
    const states: object[] = [];
    server.on('state', state => states.push(state));
    const reporter = {packageName: '@nvra-mp/rorezuvu-web', version: '0.3.0'};
    const app = await new Reporter(server).open();
    // Neither this log nor the heartbeat may be stored or announced, which the single state and
    // the empty list of entries confirm below.
    app.log('before the hello: dropped');
    app.report('runtime.heartbeat');
    app.hello({reporter, token: 'secret', extra: 1});
    const [welcome] = await app.next(1);
    // Compares the names including their order in the sent message.
    expect(Object.keys(welcome)).toEqual(['protocolVersion', 'type', 'payload']);
    expect(welcome).toMatchObject({
      protocolVersion: 1,
      type: 'runtime.welcome',
      payload: {
        sessionId: 'app',
        heartbeatInterval: 1234,
        desktopVersion: '0.1.5',
        compatibility: {status: 'incompatible', supportedReporter: '>=0.1.0 <0.2.0'},
      },
    });
    expect(states).toHaveLength(1);
    // Unknown fields of a hello such as "extra" are passed on in the announced state. The token is
    // not.
    expect(states[0]).toMatchObject({runtimes: [{runtimeId: 'app', extra: 1, reporter, connected: true}]});
    expect(JSON.stringify(states)).not.toMatch(/secret|pairingToken|socket|events/);
    expect(server.runtimes.get('app')!.events.entries()).toEqual([]);

    app.send('not JSON');
    expect(await app.closed).toEqual([1007, 'Invalid JSON']);
    await vi.waitFor(() => expect(states[1]).toMatchObject({runtimes: [{connected: false}]}));
  });

  // A payload that would be accepted. Each case below changes something in it or in the envelope
  // around it, so a refusal has that change as its cause.
  const named = {runtimeId: 'app', appName: 'App', token: '870592'};
  // The version must be the number 1, and envelope and payload must name the same id. Half of a
  // surrogate pair is no valid id. Objects whose toString is 0 throw when turned into text, so
  // they have to be refused by type before anything formats them. A wrong token may differ in its
  // last digit, be longer, be missing or be a list that reads like the right one.
  test.each([
    [{protocolVersion: '1'}, {}, 1002, 'Unsupported protocol version'],
    [{runtimeId: 'b'}, {}, 1008, 'Invalid runtime metadata'],
    [{}, {appName: ''}, 1008, 'Invalid runtime metadata'],
    [{runtimeId: 7}, {runtimeId: 7}, 1008, 'Invalid runtime metadata'],
    [{runtimeId: '\ud83d'}, {runtimeId: '\ud83d'}, 1008, 'Invalid runtime metadata'],
    [{}, {appName: {toString: 0}}, 1008, 'Invalid runtime metadata'],
    [{}, {reporter: {version: {toString: 0}}}, 1008, 'Invalid runtime metadata'],
    [{}, {extra: 'DEEP'}, 1008, 'Invalid runtime metadata'],
    [{}, {token: undefined}, 1008, 'Invalid pairing token'],
    [{}, {token: '870593'}, 1008, 'Invalid pairing token'],
    [{}, {token: '8705921'}, 1008, 'Invalid pairing token'],
    [{}, {token: ['870592']}, 1008, 'Invalid pairing token'],
  ])('are refused with the hello %j %j', async (envelope, payload, code, reason) => {
    const server = await startServer({requirePairing: true});
    const app = await new Reporter(server).open();
    const hello = {
      protocolVersion: 1,
      type: 'runtime.hello',
      runtimeId: 'app',
      ...envelope,
      payload: {...named, ...payload},
    };
    // The deep nesting is put into the finished text, 20,000 lists within each other. Other cases
    // don't contain the word and are sent unchanged.
    app.send(JSON.stringify(hello).replace('"DEEP"', '['.repeat(20_000) + ']'.repeat(20_000)));
    app.hello({token: '870592'}); // Too late: the connection is closing.
    expect(await app.closed).toEqual([code, reason]);
    expect(server.getState().runtimes).toEqual([]);
  });

  test('must say hello again after a change of the token, on every connection', async () => {
    const server = await startServer({requirePairing: true});
    const gone = await connectApp(server, 'gone', {token: '870592'});
    gone.socket.close();
    // Two connections of the same app and one of another. All three have to be closed, including
    // the earlier one of "a", which isn't the latest of its runtime.
    const apps = [
      await connectApp(server, 'a', {token: '870592'}),
      await connectApp(server, 'a', {token: '870592'}),
      await connectApp(server, 'b', {token: '870592'}),
    ];
    // Connected but without a hello so far. The change of the token leaves this connection open,
    // and it then has to present the new one.
    const newcomer = await new Reporter(server, 'new').open();
    const connected = () => server.getState().runtimes.map(runtime => runtime.connected);
    await vi.waitFor(() => expect(connected()).toEqual([false, true, true]));
    // A value of another type throws before anything is changed; the apps are still connected when
    // the valid change follows.
    expect(() => server.setPairingToken(5 as unknown as string)).toThrow(
      new TypeError('Pairing token must be a string'),
    );
    expect(server.setPairingToken('').pairingToken).toBe('');
    // Checked without waiting: the apps count as disconnected as soon as the call returns, before
    // their sockets have closed.
    expect(connected()).toEqual([false, false, false]);
    for (const app of apps) {
      expect(await app.closed).toEqual([4001, 'Pairing token changed']);
    }
    newcomer.hello({token: ''});
    await newcomer.next(1);
    expect(connected()).toEqual([false, false, false, true]);
  });

  test.each([
    ['[]', 1008, 'No hello'],
    ['{"payload":{}}', 1008, 'No hello'],
    ['{"type":"early","payload":"'.padEnd(40_000, ' ').concat('"}'), 1009, ''],
  ])('that send %.20s instead of a hello are disconnected', async (message, code, reason) => {
    // The message is sent twice. One long message has 40,002 characters and stays below the 65,536
    // bytes allowed before a hello, but the two together don't, and so the reason is 1009 and not
    // the missing hello.
    const app = await new Reporter(await startServer()).open();
    app.send(message);
    app.send(message);
    expect(await app.closed).toEqual([code, reason]);
  });

  test('without a hello are disconnected after a while', async () => {
    // Must come before the server is started, so that its timer for the hello is a faked one.
    // Sockets still work in real time.
    vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
    onTestFinished(() => void vi.useRealTimers());
    const server = await startServer();
    const app = await connectApp(server);
    const silent = await new Reporter(server).open();
    vi.advanceTimersByTime(server.helloTimeoutMs);
    expect(await silent.closed).toEqual([1008, 'No hello']);
    // The app that did say hello is unaffected by the passed time and still gets an answer.
    app.hello();
    await app.next(1);
  });

  test('that say hello again and again are disconnected, and announced together', async () => {
    const server = await startServer();
    const states: number[] = [];
    server.on('state', ({runtimes}) => states.push(runtimes.length));
    const app = await new Reporter(server).open();
    // Thirty hellos at once, each with another id. The first 20 are accepted and the next one ends
    // the connection, so 20 apps remain listed.
    for (let i = 0; i < 30; i++) {
      app.send({
        protocolVersion: 1,
        type: 'runtime.hello',
        runtimeId: `${i}`,
        payload: {runtimeId: `${i}`, appName: 'A'},
      });
    }
    expect(await app.closed).toEqual([1008, 'Too many hellos']);
    await vi.waitFor(() => expect(states.at(-1)).toBe(20));
    // Twenty new apps are announced in fewer than five states, since hellos that follow closely
    // share one.
    expect(states.length).toBeLessThan(5);
  });

  test('may say hello again now and then for ever', async () => {
    vi.useFakeTimers({toFake: ['Date']});
    onTestFinished(() => void vi.useRealTimers());
    const app = await connectApp(await startServer());
    // Forty hellos are twice as many as a connection may send at once, but here 10 seconds of the
    // faked clock lie between them.
    for (let i = 0; i < 40; i++) {
      vi.setSystemTime(Date.now() + 10_000);
      app.hello();
      await app.next(1);
    }
  });

  test('with very short hellos are no more than a thousand', async () => {
    const server = await startServer();
    // 70 connections with 20 hellos each, the most that one is allowed, would make 1,400 apps.
    for (let i = 0; i < 70; i++) {
      const app = await new Reporter(server).open();
      for (let j = 0; j < 20; j++) {
        const runtimeId = `${i} ${j}`;
        app.send({protocolVersion: 1, type: 'runtime.hello', runtimeId, payload: {runtimeId, appName: 'A'}});
      }
      await app.next(20);
    }
    expect(server.runtimes.size).toBeLessThan(1100);
  });

  test('with very long hellos keep out no others', async () => {
    const server = await startServer();
    const hoarders: Reporter[] = [];
    for (let i = 0; i < 10; i++) {
      hoarders.push(await connectApp(server, `${i}`, {icon: 'x'.repeat(51_000)}));
    }
    // The order counts: "app" connects first and must survive the hello of "another", which needs
    // 10,000 characters more. Room is made by closing the oldest of those with long hellos.
    const [app] = [await connectApp(server), await connectApp(server, 'another', {icon: 'x'.repeat(10_000)})];
    expect(await hoarders[0].closed).toEqual([1013, 'Too many apps']);
    app.log('heard');
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(1));
    // Ten with long hellos and two others, less the one that was closed.
    expect(server.runtimes.size).toBe(11);
  });

  test('that are gone are forgotten when there are very many, first those that have reported nothing', async () => {
    const server = await startServer();
    // The oldest app of all, and the only one of those gone that has reported something.
    const crashed = await connectApp(server, 'crashed');
    crashed.log('last words');
    crashed.socket.close();
    await crashed.closed;
    for (let i = 0; i < 60; i++) {
      const app = await connectApp(server, `${i}`, {icon: 'x'.repeat(50_000)});
      app.socket.close();
      await app.closed;
    }
    const ids = server.getState().runtimes.map(({runtimeId}) => runtimeId);
    // Sixty hellos of 50,000 characters don't all fit. Those without any reports go first, so
    // "crashed" is still at the head of the list in spite of its age, and the latest one is at its
    // end.
    expect(ids.length).toBeLessThan(45);
    expect([ids[0], ids.at(-1)]).toEqual(['crashed', '59']);
    const apps: Reporter[] = [];
    // These connections stay open, so at some point forgetting others no longer makes enough room.
    // The last hello is then refused, while the first of the fifty keeps its place.
    for (let i = 0; i < 50; i++) {
      apps.push(await new Reporter(server, `open ${i}`).open());
      apps[i].hello({icon: 'x'.repeat(50_000)});
    }
    expect(await apps.at(-1)!.closed).toEqual([1013, 'Too many apps']);
    // A hello that is refused anyway removes nobody.
    expect(server.runtimes.has('crashed')).toBe(true);
    expect(server.runtimes.has('open 0')).toBe(true);
  });

  test('lose nothing while their token waits to be checked', async () => {
    const server = await startServer({requirePairing: true});
    // Replaces the check of the token by one that answers "right" after 100 ms, which leaves time
    // for messages to arrive in between.
    vi.spyOn(server.tokens, 'check').mockImplementation((_token, _address, answer) => {
      setTimeout(answer, 100, 'right');
    });
    const app = await new Reporter(server).open();
    app.hello();
    app.log('right behind');
    // 1 MiB is far beyond what a connection without a hello may send. The message has to be held
    // back until the token is found right, and neither be dropped nor close the connection.
    app.log('x'.repeat(1 << 20));
    await app.next(1);
    app.log('later');
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(3));
  });

  test('that fall silent are cut off', async () => {
    // Silence is looked for every 20 ms and ends a connection after 150 ms. The other app's
    // heartbeats come often enough to be missed a few times.
    const server = await startServer({heartbeatTimeoutMs: 150, heartbeatSweepMs: 20});
    const silent = await connectApp(server, 'silent');
    const alive = await connectApp(server, 'alive');
    const heartbeat = setInterval(() => alive.report('runtime.heartbeat'), 20);
    onTestFinished(() => clearInterval(heartbeat));
    // 1006 means that the connection was cut without a closing handshake, which a silent peer
    // might never answer.
    expect(await silent.closed).toEqual([1006, '']);
    await vi.waitFor(() => expect(server.getState().runtimes.map(({connected}) => connected)).toEqual([false, true]));
  });

  test('that come back lose their earlier connection if it is silent for longer than that of a hidden page', async () => {
    vi.useFakeTimers({toFake: ['Date', 'setInterval', 'clearInterval']});
    onTestFinished(() => void vi.useRealTimers());
    const server = await startServer();
    // Set up by hand to send nothing after its hello, whereas connectApp also keeps the later
    // connection alive.
    const earlier = await new Reporter(server).open();
    earlier.hello();
    await earlier.next(1);
    await connectApp(server);
    const {runtime} = server.runtimes.get('app')!;
    /** Meanwhile, only the new connection sends heartbeats. */
    const pass40Seconds = async () => {
      const before = Date.now();
      vi.advanceTimersByTime(40_000);
      // The heartbeats are triggered by the faked clock but travel over a real socket, so their
      // arrival has to be awaited before more time may pass.
      await vi.waitFor(() => expect(runtime.lastSeenAt).toBeGreaterThan(before));
    };
    await pass40Seconds();
    await pass40Seconds();
    // After 80 seconds of silence the earlier connection is still open, as a hidden page may send
    // its heartbeats rarely. After 120 seconds it is cut, and the app remains connected through
    // the later one.
    expect(earlier.socket.readyState).toBe(earlier.socket.OPEN);
    await pass40Seconds();
    expect(await earlier.closed).toEqual([1006, '']);
    expect(runtime.connected).toBe(true);
  });

  test('stay connected until their last tab is closed', async () => {
    const server = await startServer();
    const [first, second] = [await connectApp(server), await connectApp(server)];
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    // One of two connections closes. The log of the other must still arrive, and the app counts as
    // connected until that one is closed too.
    second.socket.close();
    await second.closed;
    first.log('still here');
    await inspector.next(1);
    expect(server.getState().runtimes).toMatchObject([{connected: true}]);
    first.socket.close();
    await vi.waitFor(() => expect(server.getState().runtimes).toMatchObject([{connected: false}]));
  });

  test('keep what one tab requests while another is opened in place of a closed one', async () => {
    const server = await startServer();
    const [first, second] = [await connectApp(server), await connectApp(server)];
    const inspector = await new Inspector(server).open();
    await inspector.ask('Network.enable');
    second.report('http.request.started', {requestId: 'closed'});
    await inspector.next(1);
    second.socket.close();
    // Set as soon as one connection is gone, though the other tab is still there. The new tab must
    // not connect before that.
    await vi.waitUntil(() => server.runtimes.get('app')!.disconnectedAt);
    first.report('http.request.started', {requestId: 'open'});
    await inspector.next(1);
    // The hello of a new tab ends what the closed tab had left open. The request of the first tab,
    // which is still running, must not be ended with it.
    await connectApp(server);
    first.report('http.request.completed', {requestId: 'open'});
    const ends = (await inspector.next(2)).map(({method, params}) => `${params.requestId} ${method}`);
    expect(ends).toEqual(['closed Network.loadingFailed', 'open Network.loadingFinished']);
  });

  test('stay connected when the computer has slept', async () => {
    vi.useFakeTimers({toFake: ['Date', 'setInterval', 'clearInterval']});
    onTestFinished(() => void vi.useRealTimers());
    const server = await startServer();
    const app = await connectApp(server);
    const closed = vi.fn();
    void app.closed.then(closed);
    // Lets one regular check pass first, so that the server knows the time of its latest look
    // before the clock leaps.
    vi.advanceTimersByTime(server.heartbeatSweepMs);
    // Moves the clock by an hour without running any timer, as after a sleep. The next check finds
    // much more time gone than lies between two checks and must not take that for silence of the
    // app.
    vi.setSystemTime(Date.now() + 3_600_000);
    vi.advanceTimersByTime(server.heartbeatSweepMs);
    app.log('awake again');
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(1));
    expect(closed).not.toHaveBeenCalled();
    // Time then passes step by step within one synchronous call, in which no message can arrive.
    // This is real silence, and the app is cut off, so the leap hasn't switched the checks off for
    // good.
    vi.advanceTimersByTime(server.heartbeatTimeoutMs + 2 * server.heartbeatSweepMs);
    expect(await app.closed).toEqual([1006, '']);
  });

  test('stay connected while a long message arrives over a slow network', async () => {
    const server = await startServer({heartbeatTimeoutMs: 300, heartbeatSweepMs: 20});
    const app = await connectApp(server);
    // The beginning of a frame for a text of 126 or more bytes, with a mask of zeros.
    const message = `{"type":"console.entry","payload":{"level":"log","arguments":["${'x'.repeat(60)}"]}}`.padEnd(150);
    // The frame has to be written in pieces below the level of the WebSocket library, which would
    // send it in one go.
    const connection = (app.socket as unknown as {_socket: Socket})._socket;
    connection.write(Buffer.from([0x81, 0x80 | 126, 0, message.length, 0, 0, 0, 0]));
    // Fifteen pieces of 10 bytes, 50 ms apart, take 750 ms, more than twice the allowed silence.
    // The message isn't complete before the end, so its pieces must count as signs of life.
    for (let i = 0; i < message.length; i += 10) {
      connection.write(message.slice(i, i + 10));
      await sleep(50);
    }
    await vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(1));
  });
});

/** A plain request, with any target and any headers. */
function request(server: RorEzuvuServer, path: string, headers = {}, method = 'GET') {
  return new Promise<{status?: number; headers: IncomingMessage['headers']; body: string}>((resolve, reject) => {
    // The path is sent as it stands, whereas fetch would resolve ".." and its encoded forms first.
    // Without an agent each request has a connection of its own, which isn't kept for the next
    // one.
    get({host: '127.0.0.1', port: server.port, path, headers, method, agent: false}, async response => {
      let body = '';
      for await (const chunk of response) {
        body += chunk;
      }
      resolve({status: response.statusCode, headers: response.headers, body});
    }).on('error', reject);
  });
}

describe('HTTP routes', () => {
  test('tell of the server and its apps', async () => {
    const server = await startServer();
    const host = `127.0.0.1:${server.port}`;
    await connectApp(server, 'a b', {platform: 'android', deviceName: 'Pixel'});
    // The platform is no text and can't be turned into one. The description has to stay empty
    // instead of failing the whole list.
    const gone = await connectApp(server, 'b', {platform: {toString: 1}});
    // An app that has gone is still listed.
    gone.socket.terminate();
    // The query and the method make no difference to this route.
    expect(await request(server, '/health?x', {}, 'POST')).toMatchObject({
      status: 200,
      headers: {'content-type': 'application/json; charset=utf-8', 'access-control-allow-origin': '*'},
      body: '{"ok":true}',
    });
    expect((await request(server, '/json/version')).body).toBe(
      '{"Browser":"Tavrin Cloud RorEzuvu/0.1","Protocol-Version":"1.3"}',
    );
    // The id is given as it is, but encoded within the URLs, so that "a b" becomes "a%20b".
    expect(JSON.parse((await request(server, '/json')).body)).toEqual(
      [
        ['a b', 'a%20b', 'android · Pixel'],
        ['b', 'b', ''],
      ].map(([id, encoded, description]) => ({
        id,
        type: 'node',
        title: 'App',
        description,
        webSocketDebuggerUrl: `ws://${host}/cdp/${encoded}`,
        rorezuvuFrontendUrl: `/rn_keldra.html?ws=${host}/cdp/${encoded}`,
      })),
    );
    // Near misses: a slash too many, another case, and an escape that can't be decoded. The last
    // must lead to an ordinary 404, too.
    for (const path of ['/json/', '/Health', '/rorezuvu/', '/rn_keldra.html', '/%']) {
      expect(await request(server, path)).toMatchObject({status: 404, body: '{"error":"Not found"}'});
    }
  });

  // All three requests come from this machine, so the address doesn't tell them apart. What counts
  // is the Host header, in which a page of another site would send its own name.
  test.each([
    [{}, true],
    [{Host: 'localhost:1'}, true],
    [{Host: 'evil.example'}, false],
  ])('give the pairing token to this machine only: %j %s', async (headers, given) => {
    const server = await startServer({requirePairing: true});
    const state = await request(server, '/state', headers);
    expect(JSON.parse(state.body).pairingToken).toBe(given ? '870592' : undefined);
    // Where the token is included, no other origin may read the answer. Without it, any page may.
    expect(state.headers['access-control-allow-origin']).toBe(given ? undefined : '*');
    const image = await request(server, '/pairing.svg', headers);
    expect(image.headers['content-type']).toBe('image/svg+xml');
    expect(image.headers['access-control-allow-origin']).toBe(given ? undefined : '*');
    server.pairingToken = '';
    // With another token, the picture changes only for those who are given the token. For others
    // it stays the same, so it can't depend on the token.
    expect((await request(server, '/pairing.svg', headers)).body === image.body).toBe(!given);
  });

  test('answer requests that were sent ahead in their order', async () => {
    const server = await startServer();
    const socket = connect(server.port, '127.0.0.1').setEncoding('utf8');
    onTestFinished(() => void socket.destroy());
    // Three requests in one write, before any answer is read. The http client waits for an answer
    // first, hence the plain socket.
    socket.write(['/health', '/none', '/json'].map(path => `GET ${path} HTTP/1.1\r\nHost: x\r\n\r\n`).join(''));
    let answers = '';
    socket.on('data', text => {
      answers += text;
    });
    // The expression takes the lines that start like JSON, which are the bodies. The middle route
    // doesn't exist, and its 404 must come between the two others.
    await vi.waitFor(() =>
      expect(answers.match(/^[{[].*[}\]]/gm)).toEqual(['{"ok":true}', '{"error":"Not found"}', '[]']),
    );
  });

  test("serve the inspector's files and nothing else", async () => {
    const folder = mkdtempSync(join(tmpdir(), 'server-test-'));
    onTestFinished(() => rmSync(folder, {recursive: true}));
    const frontendDir = join(folder, 'frontend');
    mkdirSync(join(frontendDir, 'core'), {recursive: true});
    writeFileSync(join(folder, 'secret.txt'), 'secret');
    // Its path begins with that of the frontend folder, so it would slip through a comparison of
    // beginnings that forgets the separator.
    writeFileSync(join(folder, 'frontend.txt'), 'secret');
    writeFileSync(join(frontendDir, 'rn_keldra.html'), '<html>');
    writeFileSync(join(frontendDir, 'core/a ü.js'), 'let a;');
    writeFileSync(join(frontendDir, 'en.json'), '{}');
    const server = await startServer({frontendDir});
    // Created only after the start, so files that appear later have to be found too.
    mkdirSync(join(frontendDir, 'assets'));
    writeFileSync(join(frontendDir, 'assets/a-hash.js'), 'let b;');
    // Files are checked for changes on each use, except for those under assets, which may be kept
    // for a year of 31,536,000 seconds. The folder itself stands for its rn_keldra.html, and names
    // are decoded before the lookup.
    for (const [path, type, body, caching = 'no-cache'] of [
      ['/rorezuvu/?ws=x', 'text/html', '<html>'],
      ['/rorezuvu/core/a%20%C3%BC.js', 'text/javascript', 'let a;'],
      ['/rorezuvu/en.json', 'application/octet-stream', '{}'],
      ['/rorezuvu/assets/a-hash.js', 'text/javascript', 'let b;', 'max-age=31536000, immutable'],
    ]) {
      expect(await request(server, path)).toMatchObject({
        status: 200,
        headers: {'content-type': type, 'cache-control': caching},
        body,
      });
    }
    // HEAD tells the length of the file, two bytes, but sends none of them.
    expect(await request(server, '/rorezuvu/en.json', {}, 'HEAD')).toMatchObject({
      headers: {'content-length': '2'},
      body: '',
    });
    expect(await request(server, '/rn_keldra.html?ws=h:1/cdp/a%20b')).toMatchObject({
      status: 302,
      headers: {location: '/rorezuvu/rn_keldra.html?ws=h:1/cdp/a%20b'},
    });
    // Ways out of the folder, plain and encoded, then a folder, a missing file, a broken escape, a
    // NUL character, the folder itself and an absolute path. All get the same 404, so the answer
    // doesn't tell which of them exist.
    for (const path of [
      '../secret.txt',
      '..%2fsecret.txt',
      '%2e%2e/frontend.txt',
      'core',
      'none',
      '%',
      '%00',
      '.',
      join(folder, 'secret.txt'),
    ]) {
      expect(await request(server, `/rorezuvu/${path}`)).toMatchObject({status: 404, body: '{"error":"Not found"}'});
    }
    expect((await request(server, '/rorezuvu')).status).toBe(404);
  });
});

describe('connections', () => {
  test('are taken by path; web pages of other hosts may report but not inspect', async () => {
    const server = await startServer();
    const opens = async (path: string, headers = {}) => {
      const peer = new Peer(`ws://127.0.0.1:${server.port}${path}`, headers);
      // Whichever comes first decides: a refused connection closes without ever opening.
      const opened = await Promise.race([once(peer.socket, 'open').then(() => true), peer.closed.then(() => false)]);
      peer.socket.terminate();
      return opened;
    };
    const page = {Origin: 'https://evil.example'};
    expect(await opens('/reporter?x=1', page)).toBe(true);
    expect(await opens('/reporters')).toBe(false);
    expect(await opens('/cdp/%')).toBe(false);
    expect(await opens('/cdp/a', page)).toBe(false);
    // Only begins like localhost; the host has to match as a whole or by its end.
    expect(await opens('/cdp/a', {Origin: 'http://localhost.evil.example'})).toBe(false);
    expect(await opens('/cdp/a', {Origin: 'null'})).toBe(false);
    for (const Origin of ['http://localhost:5173', 'http://tools.localhost', 'http://127.0.0.1', 'file://']) {
      expect(await opens('/cdp/', {Origin})).toBe(true);
    }
    expect(await opens('/cdp/a%2Fb')).toBe(true);
    // The refused attempts at "a" have left no entry. "/cdp/" counts as the empty id, and "a%2Fb"
    // is decoded to "a/b".
    expect([...server.cdp.cdpClients.keys()]).toEqual(['', 'a/b']);
  });

  // The first name is that of the system, the second the one that the server is set to listen on.
  // Each has to count as this machine in the Origin.
  test.each([hostname(), 'Dev-Box'])(
    'of pages that were reached under a name of this machine may inspect: %s',
    async name => {
      const server = await startServer();
      Object.assign(server, {host: 'Dev-Box'}); // Listening on a name takes one that resolves.
      const inspector = new Peer(`ws://127.0.0.1:${server.port}/cdp/a`, {Origin: `http://${name}:${server.port}`});
      await once(inspector.socket, 'open');
      inspector.socket.terminate();
    },
  );

  test.each([
    ['/reporter', 64 << 10],
    ['/cdp/app', 8 << 20],
  ])('to %s are closed when a message grows beyond %i bytes, without waiting for its end', async (path, limit) => {
    const server = await startServer();
    const peer = await new Peer(`ws://127.0.0.1:${server.port}${path}`).open();
    // Exactly as long as allowed, filled up with spaces. The pong proves that the connection has
    // survived it.
    peer.send('{"type":"early"}'.padEnd(limit));
    peer.socket.ping();
    await once(peer.socket, 'pong');
    // One byte more than allowed, in a message that is never finished. The connection has to be
    // closed because of what has already come, or a peer could fill the memory without ever ending
    // its message.
    peer.socket.send('['.padEnd(limit + 1), {fin: false});
    expect((await peer.closed)[0]).toBe(1009);
  });

  test('of a paired app take long messages from right behind the hello, up to their own limit', async () => {
    const server = await startServer({maxPayloadBytes: 12 << 20});
    const app = await new Reporter(server).open();
    app.hello();
    // Follows the hello without waiting for the welcome. By then the larger limit must already
    // apply instead of the 64 KiB for strangers.
    app.log('x'.repeat(11 << 20));
    // The text alone has the size of the limit, and the rest of the message takes it beyond. Only
    // the 11 MiB before it are stored.
    app.log('x'.repeat(12 << 20));
    expect((await app.closed)[0]).toBe(1009);
    expect(server.runtimes.get('app')!.events.entries().length).toBe(1);
  });

  // The second loopback address stands for another machine; macOS doesn't have it.
  test.skipIf(process.platform === 'darwin')('of inspectors on other machines need the pairing token', async () => {
    // Takes the address that the connection comes from, so that one machine can play both the
    // local and the remote inspector.
    const inspect = async (server: RorEzuvuServer, query: string, from = '127.0.0.2') => {
      return new Peer(`ws://127.0.0.1:${server.port}/cdp/app${query}`, {}, from).open();
    };
    const server = await startServer({requirePairing: true, pairingToken: 'a&b'});
    for (const query of ['', '?token=a']) {
      const stranger = await inspect(server, query);
      // Sent at once, before the refusal has arrived. The command must not be answered, which the
      // empty list of received messages shows.
      stranger.send({id: 1, method: 'Runtime.enable'});
      expect(await stranger.closed).toEqual([1008, 'Invalid pairing token']);
      expect(stranger.received).toEqual([]);
    }
    // The token contains an ampersand and has to be encoded in the query. The local inspector
    // gives none and is let in.
    const [remote, local] = [await inspect(server, '?token=a%26b'), await inspect(server, '', '127.0.0.1')];
    expect(server.cdp.cdpClients.get('app')?.size).toBe(2);
    // A new token ends the remote connection, which was let in with the old one. The local one
    // never needed a token and goes on.
    server.setPairingToken('new');
    expect(await remote.closed).toEqual([4001, 'Pairing token changed']);
    local.send({id: 1, method: 'Page.enable'});
    expect(await local.next(1)).toEqual([{id: 1, result: {}}]);
    // Where no pairing is required, a remote inspector gets in without a token.
    const open = await inspect(await startServer(), '');
    open.send({id: 1, method: 'Page.enable'});
    expect(await open.next(1)).toHaveLength(1);
  });

  test('that hang do not keep the server from stopping', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'server-test-'));
    onTestFinished(() => rmSync(folder, {recursive: true}));
    writeFileSync(join(folder, 'large.js'), Buffer.alloc(64 << 20));
    // Created directly, as the test has to stop it itself and measure how long that takes.
    const server = new RorEzuvuServer({port: 0, frontendDir: folder});
    await server.start();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    const halfOpen = await connectApp(server, 'half-open');
    // Reads nothing from now on, so it can't answer when the server wants to close the connection.
    halfOpen.socket.pause();
    const download = connect(server.port, '127.0.0.1');
    download.on('error', () => {});
    download.write('GET /rorezuvu/large.js HTTP/1.1\r\nHost: x\r\n\r\n');
    // The beginning of the file has arrived. Nobody reads it, and 64 MiB don't fit into the
    // buffers, so this download can't finish by itself.
    await once(download, 'readable');
    const begin = Date.now();
    await server.stop();
    // Peers that hang may delay the stop, but not beyond four seconds. Those that respond are
    // closed in the regular way, which is what 1005 without a code stands for.
    expect(Date.now() - begin).toBeLessThan(4000);
    expect(await app.closed).toEqual([1005, '']);
    expect(await inspector.closed).toEqual([1005, '']);
    halfOpen.socket.terminate();
    download.destroy();
  });

  test('that leave their answers unread are closed when there are very many, the oldest first', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'server-test-'));
    onTestFinished(() => rmSync(folder, {recursive: true}));
    writeFileSync(join(folder, 'large.js'), Buffer.alloc(64 << 20));
    const server = await startServer({frontendDir: folder});
    const ask = async () => {
      // A server that cuts the connection may cause an error on the socket, which would fail the
      // test run if nobody listened for it.
      const socket = connect(server.port, '127.0.0.1').on('error', () => {});
      socket.write('GET /rorezuvu/large.js HTTP/1.1\r\nHost: x\r\n\r\n');
      await once(socket, 'readable');
      return socket;
    };
    const oldest = await ask();
    // Listens before the others connect, since the oldest may be closed while they do.
    const closed = once(oldest, 'close');
    const others = await Promise.all(Array.from({length: 100}, ask));
    // The data that has already arrived must be read before the socket reports its end. That it is
    // less than the file shows that the download was cut off and not completed.
    oldest.resume();
    await closed;
    expect(oldest.bytesRead).toBeLessThan(64 << 20);
    expect((await request(server, '/health')).status).toBe(200);
    for (const socket of others) {
      socket.destroy();
    }
  });

  test('that are slow get every event once and in order, also when a replay is asked for meanwhile', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);
    // Compares the length, since each failed comparison of the entries would print all of their text.
    const arrived = (count: number) =>
      vi.waitFor(() => expect(server.runtimes.get('app')!.events.entries().length).toBe(count));
    // Nothing is read from here on, so the 10 MiB of logs below pile up on their way to this
    // inspector.
    inspector.socket.pause();
    const logged = (messages: {params?: {args?: {value: string}[]}}[]) =>
      messages.flatMap(({params}) => params?.args?.map(({value}) => value[0]) ?? []).join('');
    for (const letter of 'abcde') {
      app.log(letter.repeat(2 << 20));
    }
    await arrived(5);
    // Asks for a replay while the live logs are still on their way. The logs x and y come after it
    // and must be sent once, not both replayed and live.
    inspector.send({id: 2, method: 'Runtime.enable'});
    const other = await new Inspector(server, 'other').open();
    // A round trip over another connection, which gives the server time to take up the command
    // before x and y are logged.
    await other.ask('Runtime.getHeapUsage');
    app.log('x');
    app.log('y');
    await arrived(7);
    inspector.socket.resume();
    // Five live logs, the answer and the context, five replayed logs, then x and y. The letters
    // show the two passes and that x and y follow both.
    expect(logged(await inspector.next(5 + 2 + 5 + 2))).toBe('abcdeabcdexy');
    expect(await inspector.ask('Runtime.disable')).toEqual({});
  });

  test('of an inspector that stops reading are ended; nobody else is held up, and a replay makes up for it', async () => {
    const server = await startServer();
    const app = await connectApp(server);
    const slow = await new Inspector(server).open();
    await slow.ask('Network.enable');
    const quick = await new Inspector(server).open();
    await quick.ask('Runtime.enable');
    await quick.next(1);
    slow.socket.pause();
    // Lowered to 16 MiB, so that the 50 MiB of frames below exceed it by far.
    server.cdp.maxWaiting = 16 << 20;
    const data = 'x'.repeat(1 << 20);
    for (let i = 0; i < 50; i++) {
      app.report('websocket.frameSent', {socketId: i, data});
      app.log(i);
      // Waits for each log in turn. If the paused inspector held up the server, this would stop
      // before the loop is through.
      await quick.next(1);
    }
    slow.socket.resume();
    expect(await slow.closed).toEqual([1013, 'Inspector reads too slowly']);

    const again = await new Inspector(server).open();
    again.socket.pause();
    again.send({id: 1, method: 'Network.enable'});
    again.send({id: 2, method: 'Runtime.getIsolateId'});
    // Shows that the server has begun with the replay, so the messages below count as live. The
    // replay can't have been received yet, as the inspector is paused.
    await vi.waitFor(() =>
      expect([...server.cdp.cdpClients.get('app')!].at(-1)!.knownSince.Network).toBeGreaterThanOrEqual(0),
    );
    app.report('websocket.closed', {socketId: 'live'});
    app.log('done');
    await quick.next(1);
    again.socket.resume();
    const received = (await again.next(53)).map(({id, params}) => id ?? params.requestId);
    // The answer, 50 frames, the second answer and the live event make 53 messages. The replay is
    // much larger than the limit for waiting data, and yet this inspector isn't cut off; and the
    // live event doesn't overtake it.
    expect(received).toEqual([1, ...Array.from({length: 50}, (_, i) => i), 2, 'live']);
  });
});

describe('addresses', () => {
  const lan = (ip4: string) => [{ip4, internal: false, virtual: false, default: true, operstate: 'up'}];

  test('the next free port is taken', async () => {
    // Occupies a port that the system has chosen. The server is then told to use the same one and
    // has to move on to one of the next hundred.
    const busy = createServer().listen(0, '127.0.0.1');
    await once(busy, 'listening');
    onTestFinished(() => void busy.close());
    const {port} = busy.address() as {port: number};
    const server = await startServer({port});
    expect(server.port).toBeGreaterThan(port);
    expect(server.port).toBeLessThanOrEqual(port + 100);
  });

  test('a server for this machine alone needs no pairing', async () => {
    const server = await startServer({
      // Fails if it is ever called: a server that listens for this machine alone has no use for
      // the addresses of its network.
      networkInterfacesProvider: () => Promise.reject(new Error('must not be asked')),
    });
    expect(server.getState(true)).toEqual({
      status: 'listening',
      desktopVersion: '0.1.5',
      url: `http://127.0.0.1:${server.port}`,
      reporterUrl: `ws://127.0.0.1:${server.port}/reporter`,
      lanAvailable: false,
      requirePairing: false,
      runtimes: [],
    });
    expect(server.getPairingPayload().token).toBe('');
  });

  test('a change of the network is announced', async () => {
    // Wrapped in a function of its own below, so that the test can exchange it while the server is
    // running.
    let provide = async () => lan('10.0.0.1');
    const server = await startServer({host: '0.0.0.0', networkInterfacesProvider: () => provide()});
    const lanReporterUrl = `ws://10.0.0.1:${server.port}/reporter`;
    expect(server.getState()).toMatchObject({lanAvailable: true, lanReporterUrl, requirePairing: true});
    expect(server.getPairingPayload()).toEqual({
      type: 'nvra.rorezuvu.pairing',
      version: 1,
      endpoint: lanReporterUrl,
      token: '870592',
    });
    const announced: string[] = [];
    server.on('state', ({url}) => announced.push(`state ${url}`));
    server.on('listening', ({url}) => announced.push(`listening ${url}`));
    // The address is the same as before, so the answer is false and nothing is announced.
    expect(await server.refreshAdvertisedHost()).toBe(false);

    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    // If the network can't be read, the server keeps its known address and warns, instead of
    // announcing that the network is gone.
    provide = () => Promise.reject(new Error('no inventory'));
    expect(await server.refreshAdvertisedHost()).toBe(false);
    expect(warn).toHaveBeenCalledOnce();
    expect(announced).toEqual([]);

    provide = async () => [];
    // Two calls at the same time find the same change. Only the first may report it, or it would
    // be announced twice.
    expect(await Promise.all([server.refreshAdvertisedHost(), server.refreshAdvertisedHost()])).toEqual([true, false]);
    const url = `http://localhost:${server.port}`;
    expect(announced).toEqual([`state ${url}`, `listening ${url}`]);
    expect(server.getState().lanReporterUrl).toBeUndefined();
  });

  // The server looks for a change on three occasions: with its regular sweep, here every 20 ms,
  // when an app connects and when an inspector does. In the first case, the test does nothing but
  // wait.
  test.each([
    ['by itself', {heartbeatSweepMs: 20}, async () => {}],
    ['when an app connects', {}, (server: RorEzuvuServer) => connectApp(server, 'app', {token: '870592'})],
    ['when an inspector connects', {}, (server: RorEzuvuServer) => new Inspector(server, 'welcome').open()],
  ])('a network that is joined later is noticed %s', async (_when, options, happens) => {
    let interfaces = lan('');
    const server = await startServer({
      ...options,
      host: '0.0.0.0',
      networkInterfacesProvider: async () => interfaces,
    });
    expect(server.getPairingPayload().endpoint).toBe(`ws://localhost:${server.port}/reporter`);
    interfaces = lan('10.0.0.1');
    await happens(server);
    await vi.waitFor(() => expect(server.getPairingPayload().endpoint).toBe(`ws://10.0.0.1:${server.port}/reporter`));
    // The address for this machine doesn't change with the network.
    expect(server.localAddress).toBe(`127.0.0.1:${server.port}`);
  });
});

test('the demo app reports one of everything in each sample', async () => {
  const server = await startServer({requirePairing: true});
  const demo = new DemoRuntime({endpoint: server.getState().reporterUrl, token: '870592', intervalMs: 50});
  onTestFinished(() => demo.stop());
  // Opened before the demo app has connected, so that the inspector gets its events live from the
  // very first.
  const inspector = await new Inspector(server, demo.runtimeId).open();
  await inspector.ask('Network.enable');
  await inspector.ask('Runtime.enable');
  await inspector.next(1);
  demo.start();
  // A second start must change nothing. Another round of samples would upset the exact sequences
  // below.
  demo.start();
  // The first sample has ten events: two logs, three of a request, three of the opening socket and
  // two frames. Later ones have seven, because the socket stays open.
  const first = await inspector.next(10);
  const methods = (messages: {method: string}[]) => messages.map(({method}) => method.replace(/^.*\./, ''));
  const sample = ['consoleAPICalled', 'consoleAPICalled', 'requestWillBeSent', 'responseReceived', 'loadingFinished'];
  const frames = ['webSocketFrameSent', 'webSocketFrameReceived'];
  const opening = ['webSocketCreated', 'webSocketWillSendHandshakeRequest', 'webSocketHandshakeResponseReceived'];
  expect(methods(first)).toEqual([...sample, ...opening, ...frames]);
  expect(methods(await inspector.next(7))).toEqual([...sample, ...frames]);
  // The second log isn't of the same type each time; in the third sample it is a warning.
  expect((await inspector.next(7))[1].params.type).toBe('warning');
  expect(server.getState().runtimes).toMatchObject([
    {
      appName: 'Tavrin云服调试 Demo',
      deviceName: 'Built-in Demo',
      connected: true,
      compatibility: {status: 'compatible'},
    },
  ]);
  demo.stop();
  // Stopping has to close the socket with a report of its own before the connection ends.
  await vi.waitFor(() => expect(inspector.received.at(-1).method).toBe('Network.webSocketClosed'));
  await vi.waitFor(() => expect(server.getState().runtimes[0].connected).toBe(false));
});

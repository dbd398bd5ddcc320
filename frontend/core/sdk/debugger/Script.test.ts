/*
 * Runs scripts against a scripted protocol peer: a test registers replies to Debugger methods,
 * lets the model parse an event into a Script, then checks what the script returns or what the
 * peer was sent. The setup before each test makes a new target, so peer and model belong together
 * and script ids begin again at 1. Contents shared by equal large scripts are kept in a map of the
 * Script module, which this setup doesn't clear; tests of sharing therefore use hashes of their
 * own, 'h' and 'i'.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {WorkerWrapper} from '#core/common/async/WorkerWrapper.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import {ProtocolFailure, type ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {DebuggerModel} from './DebuggerModel.ts';
import {Script} from './Script.ts';

let peer: ProtocolPeer;
let model: DebuggerModel;

beforeEach(() => {
  createSettings();
  registerModels();
  const {target, peer: newPeer} = createTarget();
  peer = newPeer;
  model = target.model(DebuggerModel)!;
});

afterEach(() => vi.restoreAllMocks());

/**
 * Ids count up with the model's scripts, so the first is '1'; the expected texts and messages rely
 * on this. The fields of `event` come last and override the defaults. The empty default hash keeps
 * a script from sharing its content.
 */
const create = (event: Partial<Protocol.Debugger.ScriptParsedEvent> = {}) =>
  model.parsedScriptSource(
    {scriptId: String(model.scripts().length + 1), url: 'a.js', hash: '', ...event} as never,
    false,
  );
/**
 * Returns an error as it is, so that one assertion can cover both outcomes.
 */
const textOf = (content: ContentDataOrError) => ('error' in content ? content : content.text);
/**
 * The message comes back to the caller through the response's getError(), which is why the failed
 * edit below ends in "no".
 */
const refuse = () => {
  throw new ProtocolFailure('no');
};

describe('content', () => {
  test('of equal large scripts is loaded only once', async () => {
    // The text names the script that asked for it, which shows whose request filled a shared
    // content.
    peer.on('Debugger.getScriptSource', ({scriptId}: {scriptId: string}) => ({scriptSource: `of ${scriptId}`}));
    const load = async (event: object) => textOf(await create({hash: 'h', ...event}).requestContentData());
    // 65536 is just above the limit of 65535, so script 2 gets the text that was loaded for script
    // 1.
    expect([await load({length: 65536}), await load({length: 65536})]).toEqual(['of 1', 'of 1']);
    // The position is part of the key, so script 3 loads its own text despite the same hash. At
    // 65535 nothing is shared, and scripts 4 and 5 load separately.
    expect([
      await load({length: 65536, startLine: 1}),
      await load({length: 65535}),
      await load({length: 65535}),
    ]).toEqual(['of 3', 'of 4', 'of 5']);
  });

  test('that could not be loaded for one of them is requested again for the next', async () => {
    peer.on('Debugger.getScriptSource', refuse);
    const [first, second] = [create({hash: 'i', length: 70000}), create({hash: 'i', length: 70000})];
    // The failed promise leaves the shared map before this await continues. Otherwise the second
    // script, which has the same key, would get the old error. The first script itself keeps its
    // error.
    expect(textOf(await first.requestContentData())).toEqual({error: 'Unable to fetch script source.'});
    peer.on('Debugger.getScriptSource', {scriptSource: 'here'});
    expect(textOf(await second.requestContentData())).toBe('here');
    // Without an id there is nothing to ask the backend for, hence the other message.
    expect(await create({scriptId: ''}).requestContent()).toMatchObject({error: 'Script removed or deleted.'});
  });

  // Only a snippet loses the comment when it is loaded. Under any other URL the text stays as the
  // engine has it, even if hasSourceURL is set.
  test.each([
    ['snippet:///1', 'run();\n//# sourceURL=snippet:///1', 'run();'],
    ['http://shop.example/1', 'run();\n//# sourceURL=x', 'run();\n//# sourceURL=x'],
  ])('of %s', async (url, scriptSource, expected) => {
    peer.on('Debugger.getScriptSource', {scriptSource});
    expect(textOf(await create({url, hasSourceURL: true}).requestContentData())).toBe(expected);
  });

  // The comment must fill the last line and follow a line break. In the second case the line break
  // is at index 4, the rest matches the pattern, and slice(0, 4) leaves 'a();'. The others fail
  // for want of a line break, or because code follows or precedes the comment.
  test.each([
    ['a();\n//# sourceURL=a.js', 'a();'],
    ['a();\n  //@ sourceURL=a.js ', 'a();'],
    ['//# sourceURL=a.js', '//# sourceURL=a.js'],
    ['a();\n//# sourceURL=a.js\nb();', 'a();\n//# sourceURL=a.js\nb();'],
    ['a();\nb(); //# sourceURL=a.js', 'a();\nb(); //# sourceURL=a.js'],
  ])('%j without its name is %j', (source, trimmed) => {
    expect(Script.trimSourceURLComment(source)).toBe(trimmed);
  });
});

test('an edit is sent only if it changes something, and is kept only if the engine accepts it', async () => {
  // The space before the comment matters: editSource() appends the name in exactly this form, and
  // compares whole texts.
  peer.on('Debugger.getScriptSource', {scriptSource: 'a();\n //# sourceURL=a.js'});
  const script = create({hasSourceURL: true});
  const text = async () => textOf(await script.requestContentData());
  expect(await script.editSource('a();')).toEqual({changed: false, status: 'Ok'});
  expect(peer.sent('Debugger.setScriptSource')).toEqual([]);
  peer.on('Debugger.setScriptSource', {status: 'CompileError'});
  expect(await script.editSource('b(')).toMatchObject({changed: true, status: 'CompileError'});
  expect(await text()).toContain('a();');
  peer.on('Debugger.setScriptSource', {status: 'Ok'});
  // The edit's own name is cut off and replaced by the script's URL, so an edit can't rename the
  // script.
  await script.editSource('b();\n//# sourceURL=old.js');
  expect(await text()).toBe('b();\n //# sourceURL=a.js');
  peer.on('Debugger.setScriptSource', refuse);
  await expect(script.editSource('c();')).rejects.toThrow('Script#editSource failed for script with id 1: no');
});

// The second edit equals the content from before the first. If it were compared before the first
// was answered, it would seem to change nothing and never be sent, and the engine would keep
// 'b();'.
test('an edit that is taken back before a busy engine has answered is taken back there, too', async () => {
  peer.on('Debugger.getScriptSource', {scriptSource: 'a();'});
  const answer = withResolvers<object>();
  peer.on('Debugger.setScriptSource', () => answer.promise);
  const script = create();
  const edits = ['b();', 'a();'].map(text => script.editSource(text));
  // The answer is held back until the first request is out, so that both edits are pending at
  // once.
  await vi.waitUntil(() => peer.sent('Debugger.setScriptSource').length);
  answer.resolve({status: 'Ok'});
  await Promise.all(edits);
  expect(peer.sent('Debugger.setScriptSource')).toMatchObject([{scriptSource: 'b();'}, {scriptSource: 'a();'}]);
  expect(textOf(await script.requestContentData())).toBe('a();');
});

describe('places', () => {
  test('an inline script has positions in its document, unless it has a URL of its own', () => {
    const place = {startLine: 10, startColumn: 4, endLine: 12, endColumn: 6};
    const script = create(place);
    // Columns shift only in the script's first line: 10:4 becomes 0:0, but 11:4 becomes 1:4.
    for (const [raw, relative] of [
      [
        [10, 4],
        [0, 0],
      ],
      [
        [11, 4],
        [1, 4],
      ],
    ]) {
      const [location, inside] = [raw, relative].map(([lineNumber, columnNumber]) => ({lineNumber, columnNumber}));
      expect(script.rawLocationToRelativeLocation(location)).toEqual(inside);
      expect(script.relativeLocationToRawLocation(inside)).toEqual(location);
      expect(create({...place, hasSourceURL: true}).rawLocationToRelativeLocation(location)).toEqual(location);
    }
    // Both ends are inclusive: 12:6 is still inside, 12:7 is past the end and 10:3 before the
    // start.
    expect([script.containsLocation(12, 6), script.containsLocation(12, 7), script.containsLocation(10, 3)]).toEqual([
      true,
      false,
      false,
    ]);
  });

  test('a script belongs to the frame of its context', () => {
    peer.emit('Runtime.executionContextCreated', {context: {id: 3, name: '', origin: '', auxData: {frameId: 'f'}}});
    const scripts = [create({executionContextId: 3}), create({executionContextId: 4, embedderName: 'page'})];
    // No context has id 4, so the second script falls back to the main frame, which this target
    // doesn't have.
    expect(scripts.map(script => script.frameId)).toEqual(['f', null]);
    expect(scripts[1].createPageResourceLoadInitiator()).toEqual({
      target: model.target(),
      frameId: null,
      initiatorUrl: 'page',
    });
  });
});

describe('a WebAssembly module', () => {
  // The cast checks nothing: a failed load gives an error object here instead of rejecting.
  const load = async () => (await create({scriptLanguage: 'WebAssembly'}).requestContentData()) as WasmDisassembly;

  test('comes in pieces, as much as a text can hold', async () => {
    const chunk = (...lines: string[]) => ({lines, bytecodeOffsets: lines.map((_, i) => i)});
    peer.on('Debugger.disassembleWasmModule', {
      streamId: 's',
      functionBodyOffsets: [1, 5, 7, 9],
      chunk: chunk('(module'),
    });
    const rest = [chunk('one', 'two'), chunk('three'), chunk()];
    peer.on('Debugger.nextWasmDisassemblyChunk', () => ({chunk: rest.shift()}));
    const whole = await load();
    expect([whole.lines, whole.lineNumberToBytecodeOffset(2)]).toEqual([['(module', 'one', 'two', 'three'], 1]);

    // Only `length` is read when chunks are measured, so no real string of this size is needed.
    // With one for the line break it counts 999,999,981; the next chunk adds 9 and passes the
    // limit of 999,999,989.
    const huge = {length: 999_999_980};
    vi.spyOn(DebuggerModel.prototype, 'scriptForId');
    const script = create({scriptLanguage: 'WebAssembly'});
    vi.spyOn(model.agent, 'invoke_disassembleWasmModule').mockResolvedValue({
      getError: () => undefined,
      streamId: 's',
      functionBodyOffsets: [],
      chunk: {lines: [huge], bytecodeOffsets: [0]},
    } as never);
    rest.push(chunk('12345678'), chunk('never asked for'));
    expect(((await script.requestContentData()) as WasmDisassembly).lines).toEqual([huge, '<truncated>']);
    // Loading stops at the truncation, so the last chunk is still waiting.
    expect(rest).toHaveLength(1);
  });

  test('that the backend cannot read is read here', async () => {
    peer.on('Debugger.disassembleWasmModule', refuse).on('Debugger.getScriptSource', {bytecode: 'AGFzbQ=='});
    const worker = {
      onmessage: (_: {data: object}) => {},
      postMessage: vi.fn(async () => {
        // A message without the expected method must neither settle the promise nor end the
        // worker.
        worker.onmessage({data: {event: 'progress', params: {percentage: 100}}});
        worker.onmessage({data: reply});
      }),
      terminate: vi.fn(),
    };
    // Read only when a message is posted, so it can be assigned after the worker is built and
    // replaced for the second load.
    let reply: object = {
      method: 'disassemble',
      result: {lines: ['(module)'], offsets: [0], functionBodyOffsets: []},
    };
    vi.spyOn(WorkerWrapper, 'fromURL').mockReturnValue(worker as unknown as WorkerWrapper);
    expect((await load()).text).toBe('(module)');
    expect(worker.postMessage).toHaveBeenCalledWith({method: 'disassemble', params: {content: 'AGFzbQ=='}});
    reply = {method: 'disassemble', error: new Error('no module')};
    expect(ContentData.textOr(await load(), 'none')).toBe('none');
    // Once after the result and once after the error.
    expect(worker.terminate).toHaveBeenCalledTimes(2);
  });
});

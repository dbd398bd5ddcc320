/*
 * Checks the way from encoded scope texts to what the debugger shows for a paused frame. The first
 * groups feed hand-made VLQ texts and function ranges to the decoders and compare the resulting
 * trees, including the errors for malformed input. The last group decodes one small program with
 * nested inlined functions, adds it to a SourceMapScopesInfo and asks that for frames, scope
 * chains and variable values. Evaluation is mocked there, so no code runs.
 */
import {beforeEach, describe, expect, test, vi} from 'vitest';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {vlq} from '#testing/vlq.ts';
import type {SourceMapScopeChainEntry} from './SourceMapScopeChainEntry.ts';
import {
  buildOriginalScopes,
  decodeGeneratedRanges,
  decodeOriginalScopes,
  decodePastaRanges,
  decodeScopes,
  type OriginalScope,
} from './SourceMapScopes.ts';
import {SourceMapScopesInfo} from './SourceMapScopesInfo.ts';

/**
 * Flags of a start item in the original scopes. The first two announce an extra number in the
 * item; IS_FRAME adds none, and has the same value for generated ranges.
 */
const HAS_NAME = 1;
const HAS_KIND = 2;
const IS_FRAME = 4;
/**
 * Flags of a start item in the generated ranges, where the same bits have another meaning than
 * above.
 */
const HAS_DEFINITION = 1;
const HAS_CALLSITE = 2;

const at = (line: number, column: number) => ({line, column});
const list = (...items: string[]) => items.join(',');

describe('scopes of a source', () => {
  const names = ['global', 'function', 'pay', 'total', 'block'];
  const decode = (text: string) => decodeOriginalScopes([text], names)[0]!;

  test('are nested, and can be found by the index of their item', () => {
    const {root, scopeForItemIndex} = decode(
      list(
        vlq(0, 0, HAS_KIND, 0),
        vlq(1, 2, HAS_NAME | HAS_KIND | IS_FRAME, 2, 1, 3, 2),
        vlq(3, 1),
        vlq(0, 5, HAS_KIND, 3),
        vlq(0, 9),
        vlq(2, 0),
        'ignored!',
      ),
    );
    const pay = root.children[0];
    expect([root.kind, root.start, root.end, root.isStackFrame]).toEqual(['global', at(0, 0), at(6, 0), false]);
    expect(pay).toMatchObject({kind: 'function', name: 'pay', start: at(1, 2), end: at(4, 1), isStackFrame: true});
    expect([pay.variables, pay.parent]).toEqual([['total', 'pay'], root]);
    // End items are counted too: index 2 is the end of pay(), so it has no scope and the block
    // gets index 3.
    expect([0, 1, 2, 3].map(index => scopeForItemIndex.get(index)?.kind)).toEqual([
      'global',
      'function',
      undefined,
      'block',
    ]);
  });

  // In the second case, column 4 after column 5 is accepted because the line changes; it fails
  // since two scopes start and just one ends.
  test.each([
    [list(vlq(0, 5, 0), vlq(0, 4)), 'start/end items must be ordered'],
    [list(vlq(0, 5, 0), vlq(1, 4, 0), vlq(1, 0)), 'Malformed original scope encoding'],
    [vlq(0, 0), 'encountered "end" item without "start" item'],
  ])('%j is refused: %s', (text, message) => {
    expect(() => decode(text)).toThrow(message);
  });

  test('keep their index if other sources have no scopes', () => {
    // The first source has an empty text and the third has no text at all. Both must give null, so
    // that the second keeps index 1.
    const encoded = list(vlq(0, 0, 0), vlq(1, 0));
    const {originalScopes} = decodeScopes({
      version: 3,
      sources: ['a', 'b', 'c'],
      mappings: '',
      originalScopes: ['', encoded],
      generatedRanges: '',
    });
    expect(originalScopes.map(Boolean)).toEqual([false, true, false]);
  });
});

describe('ranges of the compiled code', () => {
  // Items 0 and 1 start scopes, items 2 and 3 end them. Thus 0 and 1 are the valid scope indices
  // for the definitions below.
  const scope = list(vlq(0, 0, 0), vlq(1, 0, 0), vlq(2, 0), vlq(3, 0));
  const scopes = decodeOriginalScopes([scope, scope], []);
  const decode = (text: string, start = at(0, 0)) => decodeGeneratedRanges(text, scopes, ['a', 'b'], start);

  test('count definitions and call sites from the last one', () => {
    const [outer] = decode(
      list(
        vlq(2, HAS_DEFINITION | IS_FRAME, 0, 0),
        vlq(3, HAS_DEFINITION | HAS_CALLSITE, 0, 1, 1, 4, 7),
        `${vlq(1)};${vlq(4, HAS_CALLSITE | 8, 0, 0, 2)}`,
        vlq(5),
        vlq(1),
      ),
      at(5, 10),
    );
    const [first, second] = outer.children;
    expect([outer.start, outer.end, outer.isStackFrame]).toEqual([at(5, 12), at(6, 10), true]);
    expect([first.start, first.end, first.callsite]).toEqual([
      at(5, 15),
      at(5, 16),
      {sourceIndex: 1, line: 4, column: 7},
    ]);
    expect(first.originalScope).toBe(outer.originalScope?.children[0]);
    expect([second.start, second.isHidden, second.callsite]).toEqual([
      at(6, 4),
      true,
      {sourceIndex: 1, line: 4, column: 9},
    ]);
  });

  test('contain an expression for each variable, or several for parts of the range', () => {
    // After column and flags come three bindings: 0 is a name, -1 is unreadable, and -3 announces
    // three parts. Those start at 0:0, at 0:6 and, two lines further, at 2:1. The last part ends
    // with the range, at 3:9.
    const [range] = decode(list(vlq(0, 0, 0, -1, -3, 1, 0, 6, -1, 2, 1, 0), `;;;${vlq(9)}`));
    expect(range.values).toEqual([
      'a',
      undefined,
      [
        {from: at(0, 0), to: at(0, 6), value: 'b'},
        {from: at(0, 6), to: at(2, 1), value: undefined},
        {from: at(2, 1), to: at(3, 9), value: 'a'},
      ],
    ]);
  });

  // Scope index 2 is refused because that item is an end. In the last case a range is started and
  // never closed.
  test.each([
    [list(vlq(0, HAS_DEFINITION, 2, 0), vlq(1)), 'Invalid source index!'],
    [list(vlq(0, HAS_CALLSITE, 2, 0, 0), vlq(1)), 'Invalid source index!'],
    [list(vlq(0, HAS_DEFINITION, 0, 2), vlq(1)), 'Invalid original scope index!'],
    [vlq(0), 'encountered "end" item without "start" item'],
    [vlq(0, 0), 'Malformed generated range encoding'],
  ])('%j is refused: %s', (text, message) => {
    expect(() => decode(text)).toThrow(message);
  });
});

describe('named functions', () => {
  const range = (startLine: number, endLine: number, name = '') => ({
    start: at(startLine, 0),
    end: at(endLine, 0),
    name,
  });

  test('are read from one end to the next start; those without a name are left out', () => {
    const text = list(vlq(1, 1, 2, 3, 4), vlq(5, 1, 0, 1, 0), vlq(-6, 1, 1, 0, 3));
    expect(decodePastaRanges(text, ['a', 'b'])).toEqual([
      {start: at(1, 2), end: at(4, 4), name: 'b'},
      {start: at(7, 3), end: at(7, 7), name: 'a'},
    ]);
  });

  test('are nested by their positions', () => {
    const shape = ({name, children}: OriginalScope): unknown[] => [name, ...children.map(shape)];
    // The list is unsorted on purpose. Range d starts exactly where a ends, and becomes its
    // sibling because ends are exclusive.
    const root = buildOriginalScopes([range(6, 8, 'c'), range(2, 5, 'b'), range(0, 10, 'a'), range(10, 12, 'd')]);
    expect(shape(root)).toEqual([undefined, ['a', ['b'], ['c']], ['d']]);
    expect(root.end).toEqual(at(12, 0));
  });

  // A range must hold at least one position, and two ranges must either nest or be apart.
  test.each([
    [[range(3, 3)], 'Invalid range. End before start: {"start":{"line":3'],
    [[range(0, 10), range(2, 12)], 'partially overlap.'],
  ])('%j is refused: %s', (ranges, message) => {
    expect(() => buildOriginalScopes(ranges)).toThrow(message);
  });
});

describe('a paused frame', () => {
  const names = ['global', 'function', 'block', 'pay', 'add', 'round', 'sum', 's', 't + 1'];
  // No mapping is ever found, so all answers must come from the generated ranges.
  const info = new SourceMapScopesInfo({findEntry: () => null}, [], []);
  const {originalScopes, generatedRanges} = decodeScopes({
    version: 3,
    sources: ['shop.ts'],
    names,
    mappings: '',
    originalScopes: [
      list(
        vlq(0, 0, HAS_KIND, 0),
        vlq(1, 0, HAS_NAME | HAS_KIND | IS_FRAME, 3, 1, 6),
        vlq(1, 0, HAS_KIND, 1, 6, 3),
        vlq(1, 0),
        vlq(1, 0),
        vlq(1, 0, HAS_NAME | HAS_KIND, 4, -1),
        vlq(1, 0),
        vlq(1, 0, HAS_NAME | HAS_KIND, 5, 0),
        vlq(1, 0),
        vlq(1, 0),
      ),
    ],
    // pay() starts at 10 and its block at 20. Inside it, add() starts at 30, and inside that, round() starts at 40.
    generatedRanges: list(
      vlq(0, HAS_DEFINITION, 0, 0),
      vlq(10, HAS_DEFINITION | IS_FRAME, 0, 1, 7),
      vlq(10, HAS_DEFINITION, 0, 1, -2, -1, 0, 3, 8, -1),
      vlq(10, HAS_DEFINITION | HAS_CALLSITE, 0, 3, 0, 2, 5),
      vlq(10, HAS_DEFINITION | HAS_CALLSITE, 0, 2, 0, 3, 1),
      ...[10, 10, 10, 10, 10].map(column => vlq(column)),
    ),
  });
  info.addOriginalScopes(originalScopes);
  info.addGeneratedRanges(generatedRanges);

  // Set anew for each test, since the frames belong to a model that is created in beforeEach.
  let evaluate: ReturnType<typeof vi.spyOn>;
  let pausedAt: (columnNumber: number, returnValue?: object) => CallFrame;
  beforeEach(() => {
    createSettings();
    registerModels();
    const model = createTarget().target.model(DebuggerModel)!;
    const script = model.parsedScriptSource({scriptId: '1', url: 'shop.js'} as never, false);
    pausedAt = (columnNumber, returnValue) =>
      new CallFrame(model, script, {
        callFrameId: '1',
        functionName: 'p',
        location: {scriptId: '1', lineNumber: 0, columnNumber},
        scopeChain: [],
        returnValue,
      } as never);
    // The mock returns the expression itself as the value, so a test can see which expression was
    // evaluated. The expression "s" stands for a failing request.
    evaluate = vi
      .spyOn(CallFrame.prototype, 'evaluate')
      .mockImplementation(async ({expression}) =>
        expression === 's'
          ? {error: 'gone'}
          : {object: model.runtimeModel().createRemoteObjectFromPrimitiveValue(expression)},
      );
  });
  const types = (chain: SourceMapScopeChainEntry[] | null) => chain?.map(entry => [entry.typeName(), entry.name()]);

  test('is expanded into a frame for each inlined function', () => {
    // Column 45 lies in all five ranges. Those of round() and add() have call sites, and the walk
    // outwards ends at pay(), which is marked as a stack frame.
    const frames = info.expandCallFrame(pausedAt(45));
    expect(frames.map(({functionName, inlineFrameIndex}) => [functionName, inlineFrameIndex])).toEqual([
      ['round', 0],
      ['add', 1],
      ['pay', 2],
    ]);
    // An inlined function shows the scopes around it in the source, so add() has the global scope
    // as its parent and not the block it was inlined into.
    expect(frames.map(frame => types(info.resolveMappedScopeChain(frame)))).toEqual([
      [
        ['Local', 'round'],
        ['Global', undefined],
      ],
      [
        ['Local', 'add'],
        ['Global', undefined],
      ],
      [
        ['Block', undefined],
        ['Local', 'pay'],
        ['Global', undefined],
      ],
    ]);
    expect(info.findOriginalFunctionName(at(0, 15))).toBe('pay');
    expect(info.hasVariablesAndBindings()).toBe(true);
  });

  test('in unknown code keeps its name', () => {
    // The outermost range ends at column 90, so no range holds this position.
    const outside = pausedAt(500);
    expect(info.expandCallFrame(outside).map(({functionName}) => functionName)).toEqual(['p']);
    expect(info.resolveMappedScopeChain(outside)).toBeNull();
  });

  test('has the variables of the source, read where they can be', async () => {
    // From column 20 the block's "sum" is unreadable, and from 20 + 3 = 23 on it is read with "t +
    // 1". Column 25 is in the second part, column 21 below in the first.
    const [block, local] = info.resolveMappedScopeChain(pausedAt(25))!;
    const read = async (entry: SourceMapScopeChainEntry) =>
      (await entry.object().getAllProperties(false, true)).properties?.map(({name, value}) => [name, value?.value]);
    expect(await read(block)).toEqual([
      ['sum', 't + 1'],
      ['pay', undefined],
    ]);
    expect(await read(local)).toEqual([['sum', undefined]]);
    // Variables without an expression cause no evaluation: "pay" is missing here.
    expect(evaluate.mock.calls).toEqual([
      [{expression: 't + 1', generatePreview: true}],
      [{expression: 's', generatePreview: true}],
    ]);
    expect(await read(info.resolveMappedScopeChain(pausedAt(21))![0])).toEqual([
      ['sum', undefined],
      ['pay', undefined],
    ]);
  });

  test('that is returning has no block scopes', () => {
    // The same position has a block as its innermost scope when nothing is returned, as the test
    // above shows.
    const [local] = info.resolveMappedScopeChain(pausedAt(25, {type: 'number', value: 7}))!;
    expect([local.type(), local.extraProperties().map(({name, value}) => [name, value?.value])]).toEqual([
      'local',
      [['Return value', 7]],
    ]);
  });
});

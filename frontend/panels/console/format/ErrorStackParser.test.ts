/*
 * Checks how an error's text is split into frames, which location each frame gets, and when the
 * whole text is rejected. Every test starts with a fresh target whose page URL completes relative
 * names and whose debugger model knows just two scripts. The two metrics spies live as long as the
 * module, so they are cleared before each test. Most tests pass lines to a small helper that joins
 * them and parses the result with the current runtime model.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {
  augmentErrorStackWithScriptIds,
  concatErrorDescriptionAndIssueSummary,
  parseSourcePositionsFromErrorStack,
} from './ErrorStackParser.ts';

const failed = vi.spyOn(rnPerfMetrics, 'stackTraceSymbolicationFailed');
const succeeded = vi.spyOn(rnPerfMetrics, 'stackTraceSymbolicationSucceeded');
let runtimeModel: RuntimeModel;

beforeEach(() => {
  createSettings();
  registerModels();
  const {target} = createTarget();
  target.setInspectedURL('https://a.test/page/');
  // One script has a bare name and the other a file URL, so that both ways of matching a script
  // can be tested.
  const known = new Set(['known.js', 'file:///src/known.js']);
  // The parser looks only at the length of the result, so an empty object can serve as a script.
  vi.spyOn(target.model(DebuggerModel)!, 'scriptsForSourceURL').mockImplementation(
    url => (known.has(url) ? [{}] : []) as never,
  );
  runtimeModel = target.model(RuntimeModel)!;
  failed.mockClear();
  succeeded.mockClear();
});

const parse = (...lines: string[]) => parseSourcePositionsFromErrorStack(runtimeModel, lines.join('\n'));

it('finds the place in each frame', () => {
  expect(
    parse('TypeError: no price', 'of 冬季', '    at format (https://a.test/cart.ts:48:19)', ' at async known.js:3:1'),
  ).toEqual([
    {line: 'TypeError: no price'},
    {line: 'of 冬季'},
    {
      line: '    at format (https://a.test/cart.ts:48:19)',
      isCallFrame: true,
      link: {
        url: 'https://a.test/cart.ts',
        prefix: '    at format (',
        suffix: ')',
        enclosedInBraces: true,
        lineNumber: 47,
        columnNumber: 18,
      },
    },
    expect.objectContaining({
      link: expect.objectContaining({url: 'known.js', prefix: ' at async ', suffix: '', enclosedInBraces: false}),
    }),
  ]);
});

// A path is matched to a script by its file URL, and a relative name is completed with the page's
// URL. For evaluated code, even when nested, the expected place is the innermost real location,
// not the "<anonymous>" one.
it.each([
  ['/src/known.js:1:2', 'file:///src/known.js'],
  ['other.js:1:2', 'https://a.test/page/other.js'],
  ['f (eval at g (https://a.test/g.js:5:6), <anonymous>:1:1)', 'https://a.test/g.js'],
  ['f (eval at g (eval at h (https://a.test/h.js:5:6), <anonymous>:1:1), <anonymous>:1:1)', 'https://a.test/h.js'],
  ['O.f [as g] (node:internal/main:1:2)', 'node:internal/main'],
  ['https://a.test/x.wasm:wasm-function[71]:0x1e', 'https://a.test/x.wasm'],
])('reads the place of "at %s"', (frame, url) => {
  expect(parse('Error', `    at ${frame}`)?.[1].link?.url).toBe(url);
});

it.each([
  ['linux', '/app/my src/cart.ts:3:5', 'file:///app/my%20src/cart.ts'],
  ['windows', 'C:\\app\\cart.ts:3:5', 'file:///C:/app/cart.ts'],
])('reads the path of an original file that a Node process names on %s', (platform, place, url) => {
  vi.spyOn(InspectorFrontendHostInstance, 'platform').mockReturnValue(platform);
  // This replaces the runtime model from the setup, since paths are converted to file URLs only
  // for such a target. No script is registered for them: a valid URL is accepted as it is.
  runtimeModel = createTarget({type: Type.NODE}).target.model(RuntimeModel)!;
  expect(parse('Error', `    at f (${place})`)?.[1].link).toMatchObject({url, lineNumber: 2, columnNumber: 4});
});

it('joins frames without a place, and names their kinds', () => {
  const frames = parse(
    'Error: x',
    'at a (native)',
    'at b (<anonymous>)',
    '    ... skipping 12 frames',
    'at c (address at main.jsbundle:1:2)',
    'at d (https://a.test/d.js:1:2)',
    '    ... skipping 3 frames',
  );
  // The frames "a", "b" and "c" and the first skipped-frames line merge into one entry of four
  // lines. The last line follows a frame with a link, so it stays separate and isn't marked as a
  // call frame.
  expect(frames?.map(({line, isCallFrame}) => [line.split('\n').length, isCallFrame])).toEqual([
    [1, undefined],
    [4, true],
    [1, true],
    [1, undefined],
  ]);
  // Each kind is listed once, in order of first appearance, although frames are skipped twice. An
  // anonymous frame adds no kind.
  expect(succeeded).toHaveBeenCalledWith(['native', 'skipping x frames', 'address at']);
});

it('knows that an index among promises is no place', () => {
  const frames = parse('Error', 'at async Promise.all (index 0)', 'at async f (https://a.test/f.js:1:2)');
  expect(frames?.map(({link}) => link?.url)).toEqual([undefined, undefined, 'https://a.test/f.js']);
});

// In each case the last line is the unreadable one, and a single such line makes the whole result
// null. The failure report has the full text, that line and the reason.
it.each([
  ['"at (url)" not found', 'at a (https://a.test/a.js:1:2)', 'something else'],
  ['left "(" not found', 'at a)'],
  ['right "(" not found', 'at a (eval at b)'],
])('gives up with %s', (reason, ...lines) => {
  expect(parse('Error', ...lines)).toBeNull();
  expect(failed).toHaveBeenCalledWith(['Error', ...lines].join('\n'), lines.at(-1), reason);
});

// "Errors" fails because the word must end after "Error", and "an Error" because of the space
// before it. A name with dots passes, and an error without frames is still a valid result.
it('takes only errors', () => {
  expect([parse('Errors: 3'), parse('an Error'), parse('')]).toEqual([null, null, null]);
  expect(parse('my.ns.CustomError')).toEqual([{line: 'my.ns.CustomError'}]);
});

it('gives links their scripts, and a summary its place', () => {
  const frames = parse('Error', 'at a (https://a.test/a.js:1:2)', 'at b (https://a.test/a.js:1:3)')!;
  const callFrame = {functionName: '', url: 'https://a.test/a.js', lineNumber: 0, columnNumber: 2, scriptId: '7'};
  augmentErrorStackWithScriptIds(frames, {callFrames: [callFrame]});
  expect(frames.map(({link}) => link?.scriptId)).toEqual([undefined, undefined, '7']);
  expect(concatErrorDescriptionAndIssueSummary('Error: x\n at y', 'Blocked')).toBe('Error: x. Blocked\n at y');
  expect(concatErrorDescriptionAndIssueSummary('Error', 'Blocked')).toBe('Error. Blocked');
});

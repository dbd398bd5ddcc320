/*
 * Checks the translation of names with small scripts made from pairs of generated and original
 * text. compile() joins the pieces into both texts, derives a source map and loads the script into
 * a simulated target. Its helpers find positions by searching the generated text, so that few
 * columns are written by hand. The last test needs no script and passes offsets straight to the
 * scope search.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {createBindings} from '#testing/bindings.ts';
import {runFormatterInThread} from '#testing/formatterInThread.ts';
import {lineMapURL, parseScript} from '#testing/scripts.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {vlq} from '#testing/vlq.ts';
import {
  allVariablesAtPosition,
  resolveExpression,
  resolveFunctionNameAround,
  resolveProfileFrameFunctionName,
  resolveThisObject,
} from './NamesResolver.ts';
import {findScopeChainForRange} from './scopeMappings.ts';

beforeEach(() => {
  createSettings();
  registerModels();
  createBindings();
  runFormatterInThread();
  vi.stubGlobal('window', new EventTarget());
});

/**
 * Creates a script of one line from pieces of generated and original code. Each piece is a mapping, with or without a
 * name.
 */
async function compile(...pieces: Array<[generated: string, authored: string, name?: string]>) {
  const names = pieces.flatMap(([, , name]) => name ?? []);
  // Each segment holds differences from the one before: the lengths of the previous piece in both
  // texts, zeros for file and line, and a step in the list of names. Names are listed in order of
  // use, so the step is 0 for the first and 1 for later ones. In the first test, 'outer' gives 4,
  // 0, 0, 4, 0 and 'price' gives 10, 0, 0, 9, 1.
  let named = 0;
  const mappings = pieces.map(([, , name], index) => {
    const [generated, authored] = pieces[index - 1] ?? ['', ''];
    return vlq(generated.length, 0, 0, authored.length, ...(name ? [Math.min(named++, 1)] : []));
  });
  const [scriptSource, authored] = [0, 1].map(side => pieces.map(piece => piece[side]).join(''));
  const {target, peer} = createTarget();
  peer.on('Debugger.getScriptSource', {scriptSource});
  const sourceMapURL = lineMapURL(['app.ts'], {names, mappings: mappings.join(), sourcesContent: [authored]});
  const script = parseScript(target, 'https://a.test/app.js', {sourceMapURL});
  // The resolving functions don't wait for a map and give empty results without one, so it must be
  // loaded before a test looks up names.
  await script.debuggerModel.sourceMapManager().sourceMapForClientPromise(script);

  const at = (text: string) => ({scriptId: script.scriptId, lineNumber: 0, columnNumber: scriptSource.indexOf(text)});
  /** Pauses in a function that extends from the first text to the second. */
  async function pause(start: string, end: string) {
    const scope = {type: 'local', object: {type: 'object'}, startLocation: at(start), endLocation: at(end)};
    peer.emit('Debugger.paused', {
      reason: 'other',
      callFrames: [{callFrameId: '1', location: at(start), scopeChain: [scope]}],
    });
    return (await script.debuggerModel.once('DebuggerPaused')).callFrames![0];
  }
  return {script, peer, at, pause};
}

/**
 * Original names are the keys and generated names the values.
 */
const namesAt = async (script: Script, {columnNumber}: {columnNumber: number}) =>
  Object.fromEntries(await allVariablesAtPosition(script.debuggerModel.createRawLocation(script, 0, columnNumber)));

test('an outer variable is inaccessible if an inner one has the same generated name', async () => {
  const {script, at} = await compile(
    ['let ', 'let '],
    ['a;', 'outer;', 'outer'],
    ['function f', 'function '],
    ['(', 'price(', 'price'],
    ['a', 'inner', 'inner'],
    ['){here}', '){here}'],
  );
  // Both variables are 'a' in the generated code. The inner scope is merged first, so 'a' is
  // already taken when 'outer' is reached.
  expect(await namesAt(script, at('here'))).toMatchObject({inner: 'a', outer: null});
  // The name 'f' has no entry of its own in the map, so the entry at the parenthesis supplies the
  // name.
  expect(await resolveProfileFrameFunctionName(at('('), script.target())).toBe('price');
  expect(await resolveProfileFrameFunctionName(at('a)'), script.target())).toBeNull();
  moduleSetting('js-source-maps-enabled').set(false);
  expect(await namesAt(script, at('here'))).toEqual({});
});

test('a position right behind a scope is outside of it, except the return of an arrow function', async () => {
  const {script, at} = await compile(
    ['let ', 'let '],
    ['e', 'count', 'count'],
    ['=1;{let ', ' = 1;{let '],
    ['e', 'other', 'other'],
    ['=2}e++;f(', ' = 2}count++;f('],
    ['e', 'item', 'item'],
    ['=>3);', ' => 3);'],
  );
  // The block ends exactly where 'e++' starts, so 'e' is the outer variable there. The arrow
  // function ends where ');' starts, but it returns at that position, which therefore counts as
  // inside.
  expect(await namesAt(script, at('e++'))).toEqual({count: 'e'});
  expect(await namesAt(script, at(');'))).toEqual({item: 'e', count: null});
});

test('a function is named by the name in its code, whatever the map says about its parenthesis', async () => {
  const {script, at} = await compile(
    ['class ', 'class '],
    ['q', 'Map', 'Map'],
    ['{', ' { '],
    ['constructor', 'constructor', 'constructor'],
    ['(', '', 'options'],
    ['t){}static ', 'options) {} static '],
    ['parse', '', 'input'],
    ['(e,n){}', 'input) {} '],
    ['get', 'get', 'get'],
    ['(i,n){}};', '(key) {}}; '],
    ['s', 'load', 'load'],
    ['=r=>1', ' = url => 1'],
  );
  const names = ['(t)', '(e,', '(i,', 'r=>'].map(start => resolveProfileFrameFunctionName(at(start), script.target()));
  // The constructor gets the name of its class. The entry at 'parse' has the same original
  // position as the one at its parenthesis, so 'input' is taken for a parameter's name. 'get' is
  // among the excluded words, but is accepted because the generated code has it too.
  expect(await Promise.all(names)).toEqual(['Map', null, 'get', 'load']);
});

test.each([
  ['async function ', '(e){', 'a'],
  ['const ', '=async e=>{', 'a'],
  ['const ', '=async(e)=>{', 'a'],
  ['const ', '=async(e)=>{', ''],
])('the function that waits in "%sa%s" has its original name, if it has one', async (before, after, generatedName) => {
  const {script, at} = await compile(
    [before, 'let '],
    ['a', 'reduce', 'reduce'],
    [after, ' = (amount) => {'],
    ['if(e){await here}}', 'await here}'],
  );
  const location = script.debuggerModel.createRawLocation(script, 0, at('await').columnNumber);
  // The position lies in the body, so the search takes the innermost surrounding function whose
  // name in the generated code equals the given one.
  expect(await resolveFunctionNameAround(location, generatedName)).toBe(generatedName ? 'reduce' : null);
});

test.each([
  ['a,', 'net;', {net: 'a'}],
  ['a =', ' net = ', {net: 'a'}],
  ['a,', 'net.', {}],
  ['a=1,', 'net = 1,', {}],
])('without names in the map, %j beside %j gives %j', async (generated, authored, names) => {
  const {script, at} = await compile(['var ', 'var '], [generated, authored], ['$;here', '1 + 1']);
  // Only the texts can be compared here. 'a,' matches 'net;' because a comma may replace a
  // semicolon, but not a dot, and 'a=1,' is more than a single name.
  expect(await namesAt(script, at('here'))).toEqual(names);
});

test('`this` and hovered expressions are found in the generated code', async () => {
  const {script, peer, pause} = await compile(
    ['var t=this;g(function(){', 'g(() => {'],
    ['t', 'this', 'this'],
    ['.x;', '.x;'],
    ['m.rate', 'rate'],
    [';});end', ';});'],
  );
  // Returns the expression as its own value, so the test can see what was evaluated.
  peer.on('Debugger.evaluateOnCallFrame', ({expression}: {expression: string}) => ({
    result: {type: 'string', value: expression},
  }));
  const frame = await pause('(){', ');end');
  expect((await resolveThisObject(frame))?.value).toBe('t');
  const file = DebuggerWorkspaceBinding.instance().uiSourceCodeForSourceMapSourceURL(
    script.debuggerModel,
    'https://a.test/app.ts',
    false,
  )!;
  // 'rate' is not a variable in scope, so its columns are mapped back to the generated text. At
  // column 17 the entry still covers all of 'rate', which doesn't begin with 'ate'.
  expect(await resolveExpression(frame, 'rate', file, 0, 16, 20)).toBe('m.rate');
  expect(await resolveExpression(frame, 'ate', file, 0, 17, 20)).toBe('');
});

test('scopes that overlap without nesting give no chain', () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const child = {start: 2, end: 6, variables: [], children: []};
  const root = {start: 0, end: 10, variables: [], children: [child]};
  const chains = [
    [3, 4],
    [1, 8],
    [4, 8],
  ].map(([start, end]) => findScopeChainForRange(root, {start, end}));
  // The range 3 to 4 lies in the child, and 1 to 8 encloses it, so the chain stops at the root.
  // The range 4 to 8 crosses the child's end at 6, which logs the error and empties the chain.
  expect(chains).toEqual([[root, child], [root], []]);
});

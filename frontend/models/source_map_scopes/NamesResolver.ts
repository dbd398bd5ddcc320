import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {NameMapping, ScopeTreeNode} from '#models/formatter/FormatterActions.ts';
import {formatterWorkerPool} from '#models/formatter/FormatterWorkerPool.ts';
import type {Text} from '#models/text_utils/Text.ts';
import {type Position, TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {NameResolvingScope} from './NameResolvingScope.ts';
import {
  areSourceMapsEnabled,
  computeScopeMapping,
  findScopeChain,
  getTextFor,
  type ScopeMapping,
  scopeMappingForDebuggerScope,
} from './scopeMappings.ts';

// Translates between the names in generated and in original code while a program is paused. If a source map, a text or
// a file is missing, these functions return an empty result; they never fail.

const namesByCallFrame = new WeakMap<CallFrame, {sourceMap: SourceMap | undefined; names: Promise<NameMapping>}>();

/** Maps original names to generated names. Null if an inner scope hides the generated name of the variable. */
function mergeMappings(innermostFirst: readonly ScopeMapping[]): NameMapping {
  const names = new Map<string, string | null>();
  const seen = new Set<string>();
  for (const {variableMapping} of innermostFirst) {
    for (const [generated, authored] of variableMapping) {
      if (!names.has(authored)) {
        names.set(authored, seen.has(generated) ? null : generated);
      }
      seen.add(generated);
    }
  }
  return names;
}

export async function allVariablesInCallFrame(callFrame: CallFrame): Promise<NameMapping> {
  if (!areSourceMapsEnabled()) {
    return new Map();
  }
  // The source map may arrive during the pause.
  const sourceMap = callFrame.script.sourceMap();
  let entry = namesByCallFrame.get(callFrame);
  if (!entry || entry.sourceMap !== sourceMap) {
    entry = {
      sourceMap,
      names: Promise.all(callFrame.scopeChain().map(scopeMappingForDebuggerScope)).then(mergeMappings),
    };
    namesByCallFrame.set(callFrame, entry);
  }
  return entry.names;
}

export async function allVariablesAtPosition(location: Location): Promise<NameMapping> {
  const script = location.script();
  if (!script || !areSourceMapsEnabled()) {
    return new Map();
  }
  const chain = await findScopeChain(location, location);
  const mappings = await Promise.all(chain.map((_, index) => computeScopeMapping(script, chain.slice(0, index + 1))));
  return mergeMappings(mappings.reverse());
}

/** Converts an expression with original names so that it can be evaluated at the location. */
export async function substituteNamesAtPosition(expression: string, location: Location): Promise<string> {
  const names = await allVariablesAtPosition(location);
  return names.size ? formatterWorkerPool().javaScriptSubstitute(expression, names) : expression;
}

/**
 * The scopes to display. They come from a language plugin, from the source map, or from the runtime with original
 * names.
 */
export async function resolveScopeChain(callFrame: CallFrame): Promise<ScopeChainEntry[]> {
  const {script} = callFrame;
  const authored =
    (await DebuggerWorkspaceBinding.instance().pluginManager.resolveScopeChain(callFrame)) ??
    script.sourceMap()?.resolveScopeChain(callFrame);
  if (authored || script.isWasm()) {
    return authored ?? callFrame.scopeChain();
  }
  const thisObject = await resolveThisObject(callFrame);
  return callFrame.scopeChain().map(scope => new NameResolvingScope(scope, thisObject));
}

/** Compilers may store the original `this` in a variable. */
export async function resolveThisObject(callFrame: CallFrame): Promise<RemoteObject | null> {
  const [innermost] = callFrame.scopeChain();
  const expression = innermost && (await scopeMappingForDebuggerScope(innermost)).thisMapping;
  if (!expression) {
    return callFrame.thisObject();
  }
  const result = await callFrame.evaluate({
    expression,
    objectGroup: 'backtrace',
    includeCommandLineAPI: false,
    silent: true,
    returnByValue: false,
    generatePreview: true,
  });
  if ('error' in result) {
    return null;
  }
  return result.exceptionDetails ? callFrame.thisObject() : result.object;
}

/**
 * The expression to evaluate for an original name at a position in a file. Empty if it is unknown; null if the variable
 * can't be accessed.
 */
export async function resolveExpression(
  callFrame: CallFrame,
  authoredName: string,
  uiSourceCode: UISourceCode,
  lineNumber: number,
  startColumn: number,
  endColumn: number,
): Promise<string | null> {
  if (uiSourceCode.mimeType() === 'application/wasm') {
    const key = JSON.stringify(authoredName);
    return ['memories', 'locals', 'tables', 'functions', 'globals'].map(kind => `${kind}[${key}]`).join(' ?? ');
  }
  if (!uiSourceCode.contentType().isFromSourceMap()) {
    return '';
  }
  const generatedName = (await allVariablesInCallFrame(callFrame)).get(authoredName);
  if (generatedName !== undefined) {
    return generatedName;
  }
  const locations = await DebuggerWorkspaceBinding.instance().uiLocationToRawLocations(
    uiSourceCode,
    lineNumber,
    startColumn,
  );
  const script = locations.find(({debuggerModel}) => debuggerModel === callFrame.debuggerModel)?.script();
  const sourceMap = script?.sourceMap();
  const text = script && sourceMap && (await getTextFor(script));
  if (!sourceMap || !text) {
    return '';
  }
  const authoredRange = new TextRange(lineNumber, startColumn, lineNumber, endColumn);
  const [range, ...others] = sourceMap.reverseMapTextRanges(uiSourceCode.url(), authoredRange);
  const generated = range && !others.length ? text.extract(range) : '';
  if (!generated) {
    return '';
  }
  // If the mapping begins before the name, its code contains more than the variable.
  const last = lastPosition(text, range);
  const from = sourceMap.findEntryRanges(range.startLine, range.startColumn)?.sourceRange;
  const to = sourceMap.findEntryRanges(last.lineNumber, last.columnNumber)?.sourceRange;
  const covered = from && to && new TextRange(from.startLine, from.startColumn, to.endLine, to.endColumn);
  const authored = covered && (await getTextFor(uiSourceCode))?.extract(covered);
  return authored?.replace(/^[\s,;]+/, '').startsWith(authoredName)
    ? formatterWorkerPool().evaluatableJavaScriptSubstring(generated)
    : '';
}

function lastPosition(text: Text, {endLine, endColumn}: TextRange): Position {
  return endColumn
    ? {lineNumber: endLine, columnNumber: endColumn - 1}
    : text.positionFromOffset(text.offsetFromPosition(endLine, 0) - 1);
}

/** The original name of the function whose parameters begin at the raw position. */
export async function resolveFunctionNameAt(
  script: Script,
  rawLine: number,
  rawColumn: number,
): Promise<string | null> {
  const sourceMap = script.sourceMap();
  if (!sourceMap) {
    return null;
  }
  const location = script.debuggerModel.createRawLocation(script, rawLine, rawColumn);
  const position = script.rawLocationToRelativeLocation(location);
  const known = sourceMap.findOriginalFunctionName({line: position.lineNumber, column: position.columnNumber});
  const text = known === null ? await getTextFor(script) : null;
  if (!text) {
    return known;
  }
  const offset = text.offsetFromPosition(position.lineNumber, position.columnNumber);
  const scope = (await findScopeChain(location, location)).at(-1);
  const name = scope && parametersOffset(text, scope) === offset && authoredFunctionName(sourceMap, text, scope);
  return name || (text.value()[offset] === '(' ? nameOfFunctionAt(sourceMap, text, offset, offset) : null);
}

/** What stands between the start of a function's scope and its parameters. */
const KEYWORDS = /\s*(?:async(?![\w$])\s*)?(?:function(?![\w$]))?[\s*]*/y;

function parametersOffset(text: Text, {start}: ScopeTreeNode): number {
  KEYWORDS.lastIndex = start;
  KEYWORDS.test(text.value());
  return KEYWORDS.lastIndex;
}

/** By the name that the generated code gives to the function. */
function authoredFunctionName(sourceMap: SourceMap, text: Text, scope: ScopeTreeNode): string | null {
  const {nameOffset} = scope;
  return nameOffset === undefined ? null : nameOfFunctionAt(sourceMap, text, nameOffset, parametersOffset(text, scope));
}

const NO_FUNCTION_NAMES = new Set(['async', 'constructor', 'function', 'get', 'set', 'static', 'super', 'this']);

/**
 * The name in the map for a function's name or for the parenthesis behind it. Compilers may map these to the code that
 * follows them, such as the first parameter, or to a keyword before them.
 */
function nameOfFunctionAt(sourceMap: SourceMap, text: Text, offset: number, parametersOffset: number): string | null {
  const entryOf = (position: Position) => sourceMap.findEntry(position.lineNumber, position.columnNumber);
  const position = text.positionFromOffset(offset);
  const entry = entryOf(position);
  // An earlier entry has the name of other code.
  if (entry?.lineNumber !== position.lineNumber || entry.columnNumber !== position.columnNumber || !entry.name) {
    return null;
  }
  const firstOffset = text.value()[parametersOffset] === '(' ? parametersOffset + 1 : parametersOffset;
  const parameters = entryOf(text.positionFromOffset(firstOffset));
  const isOfParameters =
    parameters?.columnNumber !== entry.columnNumber &&
    parameters?.sourceURL === entry.sourceURL &&
    parameters?.sourceLineNumber === entry.sourceLineNumber &&
    parameters?.sourceColumnNumber === entry.sourceColumnNumber;
  const isRenamed = !text.value().startsWith(entry.name, offset);
  return isOfParameters || (isRenamed && NO_FUNCTION_NAMES.has(entry.name)) ? null : entry.name;
}

export async function resolveDebuggerFrameFunctionName(callFrame: CallFrame): Promise<string | null> {
  const start = callFrame.localScope()?.range()?.start;
  return start ? resolveFunctionNameAt(callFrame.script, start.lineNumber, start.columnNumber) : null;
}

/** For frames that don't tell where their function begins, such as those before an asynchronous call. */
export async function resolveFunctionNameAround(location: Location, generatedName: string): Promise<string | null> {
  const script = location.script();
  const sourceMap = script?.sourceMap();
  const text = generatedName && script && sourceMap ? await getTextFor(script) : null;
  if (!sourceMap || !text) {
    return null;
  }
  const hasName = ({nameOffset}: ScopeTreeNode) =>
    nameOffset !== undefined && /^[\w$]*/.exec(text.value().slice(nameOffset, nameOffset + 200))?.[0] === generatedName;
  const scope = (await findScopeChain(location, location)).findLast(hasName);
  return scope ? authoredFunctionName(sourceMap, text, scope) : null;
}

export async function resolveProfileFrameFunctionName(
  {scriptId, lineNumber, columnNumber}: {scriptId?: string | number; lineNumber?: number; columnNumber?: number},
  target: Target | null,
): Promise<string | null> {
  const script = scriptId === undefined ? null : target?.model(DebuggerModel)?.scriptForId(String(scriptId));
  if (!script || lineNumber === undefined || columnNumber === undefined) {
    return null;
  }
  const location = script.debuggerModel.createRawLocation(script, lineNumber, columnNumber);
  const info = await DebuggerWorkspaceBinding.instance().pluginManager.getFunctionInfo(script, location);
  return info?.frames?.at(-1)?.name || resolveFunctionNameAt(script, lineNumber, columnNumber);
}

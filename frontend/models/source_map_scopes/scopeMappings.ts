import {moduleSetting} from '#core/common/settings/Settings.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {DefinitionKind, type ScopeTreeNode} from '#models/formatter/FormatterActions.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import type {Text} from '#models/text_utils/Text.ts';
import type {Position} from '#models/text_utils/TextRange.ts';
import {scopeTreeForScript} from './ScopeTreeCache.ts';

// Maps the variables in a scope of generated code to the original ones.

export interface ScopeMapping {
  /** From generated names to original names. */
  variableMapping: Map<string, string>;
  /** The generated variable that contains the original `this`. */
  thisMapping: string | null;
}

/** The positions of a name in a script's own text. */
export class IdentifierPositions {
  readonly name: string;
  readonly positions: Position[];

  constructor(name: string, positions: Position[] = []) {
    this.name = name;
    this.positions = positions;
  }

  addPosition(lineNumber: number, columnNumber: number): void {
    this.positions.push({lineNumber, columnNumber});
  }
}

const NAME_TOKEN = /^\s*([A-Za-z_$][\w$]*)\s*([.;,=]?)\s*$/;

const mappings = new WeakMap<ScopeTreeNode, {sourceMap: SourceMap | undefined; mapping: Promise<ScopeMapping>}>();

const emptyMapping = (): ScopeMapping => ({variableMapping: new Map(), thisMapping: null});

export const areSourceMapsEnabled = (): boolean => moduleSetting<boolean>('js-source-maps-enabled').get();

/** Null if the content can't be loaded or isn't a text. */
export async function getTextFor(contentProvider: ContentProvider): Promise<Text | null> {
  const content = await contentProvider.requestContentData();
  return ContentData.isError(content) || !content.isTextContent ? null : content.textObj;
}

/** The scopes that contain the range, starting with the outermost. Empty for a script without a source map. */
export async function findScopeChain(start: Location, end: Location): Promise<ScopeTreeNode[]> {
  const script = start.script();
  const text = script?.sourceMapURL ? await getTextFor(script) : null;
  const root = script && text && (await scopeTreeForScript(script));
  if (!script || !text || !root) {
    return [];
  }
  const offsetOf = (location: Location) => {
    const {lineNumber, columnNumber} = script.rawLocationToRelativeLocation(location);
    return text.offsetFromPosition(lineNumber, columnNumber);
  };
  return findScopeChainForRange(root, {start: offsetOf(start), end: offsetOf(end)});
}

export async function findScopeChainForDebuggerScope(scope: ScopeChainEntry): Promise<ScopeTreeNode[]> {
  const range = scope.range();
  return range ? findScopeChain(range.start, range.end) : [];
}

interface Span {
  start: number;
  end: number;
}

const contains = (outer: Span, inner: Span) => outer.start <= inner.start && outer.end >= inner.end;

/** A position belongs to the code after it. So the one behind a scope is outside, unless the scope returns there. */
const containsCode = (scope: ScopeTreeNode, range: Span) =>
  contains(scope, range) && (range.start < scope.end || Boolean(scope.returnsAtEnd));

export function findScopeChainForRange(root: ScopeTreeNode, range: Span): ScopeTreeNode[] {
  const chain: ScopeTreeNode[] = [];
  let node = contains(root, range) ? root : undefined;
  while (node) {
    chain.push(node);
    const isBesideOrInside = (child: Span) =>
      range.end <= child.start || child.end <= range.start || contains(range, child);
    node = node.children.find(child => containsCode(child, range) || !isBesideOrInside(child));
    if (node && !contains(node, range)) {
      console.error('Wrong nesting of scopes');
      return [];
    }
  }
  return chain;
}

/** The names that the scope declares, and the names from outer scopes that it uses. */
export async function scopeIdentifiers(
  script: Script,
  scope: ScopeTreeNode,
  ancestorScopes: readonly ScopeTreeNode[],
): Promise<{boundVariables: IdentifierPositions[]; freeVariables: IdentifierPositions[]} | null> {
  const text = await getTextFor(script);
  if (!text) {
    return null;
  }
  const identifier = (name: string, offsets: number[]) =>
    new IdentifierPositions(
      name,
      offsets.map(offset => text.positionFromOffset(offset)),
    );
  return {
    // Every function has `this` and `arguments`. Their first offset is the start of the function.
    boundVariables: scope.variables
      .filter(({kind, offsets}) => kind !== DefinitionKind.Fixed || offsets.length > 1)
      .map(({name, offsets}) => identifier(name, offsets)),
    freeVariables: ancestorScopes
      .flatMap(({variables}) => variables)
      .flatMap(({name, offsets}) => {
        const inside = offsets.filter(offset => offset >= scope.start && offset < scope.end);
        return inside.length ? identifier(name, inside) : [];
      }),
  };
}

export async function scopeMappingForDebuggerScope(scope: ScopeChainEntry): Promise<ScopeMapping> {
  // An outer scope may belong to a different script than the frame.
  const script = scope.range()?.start.script();
  return script && areSourceMapsEnabled()
    ? computeScopeMapping(script, await findScopeChainForDebuggerScope(scope))
    : emptyMapping();
}

/** The mapping for the innermost scope of the chain. Computed once for each scope and source map. */
export async function computeScopeMapping(script: Script, chain: readonly ScopeTreeNode[]): Promise<ScopeMapping> {
  const scope = chain.at(-1);
  const sourceMap = script.sourceMap();
  if (!scope || !sourceMap) {
    return emptyMapping();
  }
  let entry = mappings.get(scope);
  if (entry?.sourceMap !== sourceMap) {
    entry = {sourceMap, mapping: resolveNames(script, sourceMap, scope, chain.slice(0, -1))};
    mappings.set(scope, entry);
  }
  return entry.mapping;
}

async function resolveNames(
  script: Script,
  sourceMap: SourceMap,
  scope: ScopeTreeNode,
  ancestors: readonly ScopeTreeNode[],
): Promise<ScopeMapping> {
  const {boundVariables = [], freeVariables = []} = (await scopeIdentifiers(script, scope, ancestors)) ?? {};
  const resolveAll = (variables: IdentifierPositions[]) =>
    Promise.all(
      variables.map(async variable => [variable.name, await resolveName(script, sourceMap, variable)] as const),
    );
  const [bound, free] = await Promise.all([resolveAll(boundVariables), resolveAll(freeVariables)]);
  const mapping = emptyMapping();
  for (const [generated, authored] of bound) {
    if (authored && authored !== 'this') {
      mapping.variableMapping.set(generated, authored);
    }
  }
  mapping.thisMapping = free.find(([, authored]) => authored === 'this')?.[0] ?? null;
  return mapping;
}

/** Uses the names in the source map first, because comparing tokens requires the text of the original file. */
async function resolveName(
  script: Script,
  sourceMap: SourceMap,
  variable: IdentifierPositions,
): Promise<string | null> {
  for (const {lineNumber, columnNumber} of variable.positions) {
    const name = sourceMap.findEntry(lineNumber, columnNumber)?.name;
    if (name) {
      return name;
    }
  }
  for (const position of variable.positions) {
    const name = await resolveNameByTokens(script, sourceMap, variable.name, position);
    if (name) {
      return name;
    }
  }
  return null;
}

/** Successful if the mapping covers a single name in both texts, followed by the same punctuation. */
async function resolveNameByTokens(
  script: Script,
  sourceMap: SourceMap,
  generatedName: string,
  {lineNumber, columnNumber}: Position,
): Promise<string | null> {
  const ranges = sourceMap.findEntryRanges(lineNumber, columnNumber);
  const generated = ranges && (await getTextFor(script))?.extract(ranges.range).match(NAME_TOKEN);
  if (!ranges || generated?.[1] !== generatedName) {
    return null;
  }
  const binding = DebuggerWorkspaceBinding.instance();
  const file = binding.uiSourceCodeForSourceMapSourceURL(
    script.debuggerModel,
    ranges.sourceURL,
    script.isContentScript(),
  );
  // After a hot update, the file has another text than the one from which an older script was made.
  const hasSameText = file && binding.scriptsForUISourceCode(file).includes(script);
  const authored = hasSameText && (await getTextFor(file))?.extract(ranges.sourceRange).match(NAME_TOKEN);
  // Minifiers join statements with commas instead of semicolons.
  return authored && (authored[2] === generated[2] || (generated[2] === ',' && authored[2] === ';'))
    ? authored[1]
    : null;
}

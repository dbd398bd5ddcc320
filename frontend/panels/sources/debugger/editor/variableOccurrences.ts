import type {EditorState} from '@codemirror/state';
import type {SyntaxNode, SyntaxNodeRef} from '@lezer/common';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {resolveScopeInObject} from '#models/source_map_scopes/NameResolvingScope.ts';
import {parsedTree} from '#ui/components/text_editor/parsedTree.ts';

const MOST_VARIABLES = 500;
const FUNCTIONS = new Set([
  'FunctionDeclaration',
  'FunctionExpression',
  'ArrowFunction',
  'MethodDeclaration',
  'Property',
]);
const BLOCKS = new Set(['Block', 'ForStatement', 'SwitchBody', 'CatchClause']);

export interface VariableOccurrence {
  /** The editor's line, counted from 0. */
  line: number;
  from: number;
  id: string;
}

export interface ScopeMapping {
  scopeStart: number;
  scopeEnd: number;
  /** A variable that is not initialized yet has no value, but hides outer ones all the same. */
  variableMap: Map<string, RemoteObject | undefined>;
}

/** A block or function that the program isn't in, so the runtime has no values for its variables. */
interface ClosedScope {
  isFunction: boolean;
  declared: Set<string>;
  occurrences: VariableOccurrence[];
}

/**
 * The names between `fromOffset` and the line of `toOffset`, in order. Names that belong to a block or function which
 * does not contain `currentOffset` are left out.
 */
export function getVariableNamesByLine(
  state: EditorState,
  fromOffset: number,
  toOffset: number,
  currentOffset: number,
): VariableOccurrence[] {
  const {doc} = state;
  const end = doc.lineAt(toOffset).from;
  const open: ClosedScope = {isFunction: false, declared: new Set(), occurrences: []};
  const scopes = [open];
  const isClosedScope = ({name, from, to}: SyntaxNodeRef) =>
    (BLOCKS.has(name) || FUNCTIONS.has(name)) && from >= fromOffset && (to <= currentOffset || from > currentOffset);

  parsedTree(state, end).iterate({
    from: fromOffset,
    to: end,
    enter(cursor) {
      const {name, from, to} = cursor;
      if (isClosedScope(cursor)) {
        scopes.push({isFunction: FUNCTIONS.has(name), declared: new Set(), occurrences: []});
        return;
      }
      const isDefinition = name === 'VariableDefinition' || isShorthandPattern(cursor);
      if (from < fromOffset || from >= end || (!isDefinition && name !== 'VariableName')) {
        return;
      }
      const id = doc.sliceString(from, to);
      if (isDefinition) {
        (declaringScope(cursor.node, scopes) ?? open).declared.add(id);
      }
      scopes.at(-1)!.occurrences.push({line: doc.lineAt(from).number - 1, from, id});
    },
    leave(cursor) {
      if (isClosedScope(cursor)) {
        const {declared, occurrences} = scopes.pop()!;
        scopes.at(-1)!.occurrences.push(...occurrences.filter(({id}) => !declared.has(id)));
      }
    },
  });
  return open.occurrences;
}

/** The `a` of `const {a} = b`. */
function isShorthandPattern({name, node}: SyntaxNodeRef): boolean {
  return name === 'PropertyName' && node.parent?.name === 'PatternProperty' && node.nextSibling?.name !== ':';
}

function declaringScope(definition: SyntaxNode, scopes: ClosedScope[]): ClosedScope | undefined {
  let declaration = definition.parent;
  if (declaration?.name === 'FunctionDeclaration') {
    return scopes.at(-2);
  }
  while (declaration?.name.includes('Pattern')) {
    declaration = declaration.parent;
  }
  return declaration?.getChild('var') ? scopes.findLast(({isFunction}) => isFunction) : scopes.at(-1);
}

/** The scopes from the innermost up to the function's own, if their ranges in the editor are known. */
export async function computeScopeMappings(
  callFrame: CallFrame,
  toOffset: (location: Location | null) => Promise<number | null>,
): Promise<ScopeMapping[]> {
  const chain = callFrame.scopeChain();
  const local = chain.findIndex(scope => scope.type() === 'local');
  const mappings = await Promise.all(
    chain.slice(0, local < 0 ? undefined : local + 1).map(async scope => {
      const {start = null, end = null} = scope.range() ?? {};
      const [scopeStart, scopeEnd] = await Promise.all([toOffset(start), toOffset(end)]);
      if (scopeStart === null) {
        return null;
      }
      const {properties} = await resolveScopeInObject(scope).getAllProperties(false, false);
      if (!properties || properties.length > MOST_VARIABLES) {
        return null;
      }
      // In a bundle, the code behind a scope may come from another file, or from an earlier place in this one.
      const isEndKnown = scopeEnd !== null && scopeEnd > scopeStart;
      const variableMap = new Map(properties.map(({name, value}) => [name, value]));
      return {scopeStart, scopeEnd: isEndKnown ? scopeEnd : Number.POSITIVE_INFINITY, variableMap};
    }),
  );
  const firstMissing = mappings.indexOf(null);
  return mappings.slice(0, firstMissing < 0 ? undefined : firstMissing) as ScopeMapping[];
}

/** Each name takes its value from the innermost scope that has it and contains the place where it stands. */
export function getVariableValuesByLine(
  scopeMappings: ScopeMapping[],
  occurrences: VariableOccurrence[],
): Map<number, Map<string, RemoteObject>> {
  const lines = new Map<number, Map<string, RemoteObject>>();
  for (const {line, from, id} of occurrences) {
    const value = scopeMappings
      .find(({scopeStart, scopeEnd, variableMap}) => from >= scopeStart && from < scopeEnd && variableMap.has(id))
      ?.variableMap.get(id);
    if (value) {
      lines.set(line, (lines.get(line) ?? new Map()).set(id, value));
    }
  }
  return lines;
}

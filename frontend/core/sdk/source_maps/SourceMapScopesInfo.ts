/*
 * Answers questions about a position in the compiled code: which functions were inlined there,
 * which scopes a paused frame has, and what its function is called. Most answers start with the
 * path of generated ranges around the position, from the outermost to the innermost, and go from a
 * range to its original scope and that scope's parents. expandCallFrame() numbers the frames it
 * creates, and resolveMappedScopeChain() uses that number to leave out the functions inlined
 * further inside. Scopes and ranges can be added after construction.
 */
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {SourceMap} from './SourceMap.ts';
import {SourceMapScopeChainEntry} from './SourceMapScopeChainEntry.ts';
import {contains, type GeneratedRange, type OriginalScope, type Position} from './SourceMapScopes.ts';

export interface InlinedFunctions {
  /** Starts with the innermost function. */
  inlinedFunctions: Array<{name: string; callsite: NonNullable<GeneratedRange['callsite']>}>;
  /** The name of the function that isn't inlined. */
  originalFunctionName: string;
}

/** Finds the scopes and function names of a source map for positions in the compiled code. */
export class SourceMapScopesInfo {
  readonly #sourceMap: Pick<SourceMap, 'findEntry'>;
  /** By the index of the source. */
  readonly #originalScopes: Array<OriginalScope | null>;
  readonly #generatedRanges: GeneratedRange[];
  /**
   * Null until hasVariablesAndBindings() is first called.
   */
  #hasVariablesAndBindings: boolean | null = null;

  constructor(
    sourceMap: Pick<SourceMap, 'findEntry'>,
    originalScopes: Array<OriginalScope | null>,
    generatedRanges: GeneratedRange[],
  ) {
    // The arrays are kept and not copied, so scopes and ranges added later also appear in the
    // caller's arrays.
    this.#sourceMap = sourceMap;
    this.#originalScopes = originalScopes;
    this.#generatedRanges = generatedRanges;
  }

  addOriginalScopes(scopes: Array<OriginalScope | null>): void {
    for (const scope of scopes) {
      this.#originalScopes.push(scope);
    }
  }

  addGeneratedRanges(ranges: GeneratedRange[]): void {
    // One at a time, as spreading a very long list into push() can exceed the limit on arguments.
    for (const range of ranges) {
      this.#generatedRanges.push(range);
    }
  }

  hasOriginalScopes(sourceIndex: number): boolean {
    return Boolean(this.#originalScopes[sourceIndex]);
  }

  /**
   * Fills the gap of a source without scopes; existing ones are never replaced.
   */
  addOriginalScopesAtIndex(sourceIndex: number, scope: OriginalScope): void {
    if (this.hasOriginalScopes(sourceIndex)) {
      throw new Error(`Trying to re-augment existing scopes for source at index: ${sourceIndex}`);
    }
    this.#originalScopes[sourceIndex] = scope;
  }

  findInlinedFunctions(line: number, column: number): InlinedFunctions {
    const result: InlinedFunctions = {inlinedFunctions: [], originalFunctionName: ''};
    // Goes outwards from the innermost range, collecting call sites until a range that is a real
    // stack frame. If round() is inlined into add() and that into pay(), this gives round, add and
    // then pay as the original function. Reversing in place is fine, since the path is a new
    // array.
    for (const {callsite, isStackFrame, originalScope} of this.#rangesAt({line, column}).reverse()) {
      const name = originalScope?.name ?? '';
      if (callsite) {
        result.inlinedFunctions.push({name, callsite});
      }
      if (isStackFrame) {
        result.originalFunctionName = name;
        break;
      }
    }
    return result;
  }

  /** Starts with the outermost range. */
  #rangesAt(position: Position): GeneratedRange[] {
    return pathTo(this.#generatedRanges, position);
  }

  /** A frame for each inlined function, starting with the innermost, followed by the frame of the real function. */
  expandCallFrame(callFrame: CallFrame): CallFrame[] {
    const {lineNumber, columnNumber} = callFrame.location();
    const {inlinedFunctions, originalFunctionName} = this.findInlinedFunctions(lineNumber, columnNumber);
    // The real function comes last, so its index equals the number of inlined functions.
    return [...inlinedFunctions.map(({name}) => name), originalFunctionName].map((name, index) =>
      callFrame.createVirtualCallFrame(index, name),
    );
  }

  /** Whether any variable of the sources can be read. */
  hasVariablesAndBindings(): boolean {
    // Both halves are needed: a scope that names a variable and a range that has an expression for
    // one. A result of false is kept as well, because ??= computes again just for null or
    // undefined.
    this.#hasVariablesAndBindings ??=
      some(
        this.#originalScopes.filter(scope => scope !== null),
        ({variables}) => variables.length > 0,
      ) && some(this.#generatedRanges, ({values}) => values.some(value => value !== undefined));
    return this.#hasVariablesAndBindings;
  }

  /** Starts with the innermost scope. Null if the map doesn't describe the frame's scopes. */
  resolveMappedScopeChain(callFrame: CallFrame): SourceMapScopeChainEntry[] | null {
    const {lineNumber: line, columnNumber: column} = callFrame.location();
    const ranges = this.#rangesAt({line, column});
    // Removes as many inlined functions as the frame's index says. A range without a call site,
    // such as a block inside an inlined function, is removed along with it but not counted. Index
    // 0 keeps the whole path.
    for (let inlined = callFrame.inlineFrameIndex; inlined > 0 && ranges.length; ) {
      inlined -= ranges.pop()?.callsite ? 1 : 0;
    }
    const innermost = ranges.at(-1)?.originalScope;
    if (!innermost) {
      return null;
    }
    const returnValue = callFrame.returnValue();
    const entries: SourceMapScopeChainEntry[] = [];
    // True until the first function scope is passed. That one is local, and functions around it
    // are closures.
    let isInFunction = true;
    // Follows the nesting in the source, not that of the ranges, so an inlined function doesn't
    // show the scopes of its caller.
    for (let scope: OriginalScope | undefined = innermost; scope; scope = scope.parent) {
      // The same scope can belong to several ranges on the path; the innermost fits the frame.
      // Without one, the entry is still listed but its variables have no values.
      const range = ranges.findLast(({originalScope}) => originalScope === scope);
      const isFunction = scope.kind === 'function';
      const isLocal = isFunction && isInFunction;
      entries.push(
        new SourceMapScopeChainEntry(callFrame, scope, range, isLocal, (isLocal && returnValue) || undefined),
      );
      isInFunction &&= !isFunction;
    }
    // A function that returns has already left its blocks.
    while (returnValue && entries.length && entries[0].type() !== 'local') {
      // If no entry is local, this leaves an empty list, hence the check of the length.
      entries.shift();
    }
    return entries;
  }

  /** Null if no function is known for the position. */
  findOriginalFunctionName(position: Position): string | null {
    // Blocks and functions that aren't marked as stack frames are passed over. A function without
    // a name gives an empty string, unlike an unknown position.
    for (let scope = this.#originalScopeAt(position); scope; scope = scope.parent) {
      if (scope.isStackFrame) {
        return scope.name ?? '';
      }
    }
    return null;
  }

  #originalScopeAt(position: Position): OriginalScope | undefined {
    // If there are ranges, they alone decide. Otherwise the position is first mapped to its
    // source, and the scope is searched for in that source's tree.
    if (this.#generatedRanges.length) {
      return this.#rangesAt(position).at(-1)?.originalScope;
    }
    const entry = this.#sourceMap.findEntry(position.line, position.column);
    const root = entry?.sourceIndex === undefined ? null : this.#originalScopes[entry.sourceIndex];
    return root
      ? pathTo([root], {line: entry!.sourceLineNumber!, column: entry!.sourceColumnNumber!}).at(-1)
      : undefined;
  }
}

interface TreeNode<T> {
  start: Position;
  end: Position;
  children: T[];
}

/** The nodes that contain the position, starting with the outermost. */
function pathTo<T extends TreeNode<T>>(nodes: T[], position: Position): T[] {
  // Takes the first matching node on each level, so siblings are expected not to overlap. The path
  // is empty if no outermost node holds the position.
  const path = [];
  for (let node = nodes.find(holdsPosition); node; node = node.children.find(holdsPosition)) {
    path.push(node);
  }
  return path;

  function holdsPosition(candidate: T): boolean {
    return contains(candidate, position);
  }
}

/**
 * Tests a node before its children and stops at the first match.
 */
function some<T extends TreeNode<T>>(nodes: T[], test: (node: T) => boolean): boolean {
  return nodes.some(node => test(node) || some(node.children, test));
}

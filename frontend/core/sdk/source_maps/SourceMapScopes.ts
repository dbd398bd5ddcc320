/*
 * Decodes the scope data of a source map into two trees, one of scopes in the sources and one of
 * ranges in the compiled code, and links each range to its scope. Generators split the VLQ texts
 * into start and end items; the decoders keep a stack of open nodes and attach a node to its
 * parent when its end is read. Original scopes must be decoded first, because ranges refer to them
 * by item index. Separately, a list of named functions can be decoded and nested into a scope tree
 * that has no variables.
 */
import type {SourceMapPayload} from './SourceMapPayload.ts';
import {VLQReader} from './VLQReader.ts';

// The functions and variables of the sources, as described by a source map, and how the compiled code relates to them.

/** Lines and columns start at 0. */
export interface Position {
  line: number;
  column: number;
}

/** A scope in a source. */
export interface OriginalScope {
  start: Position;
  end: Position;
  /** "global", "function", "block" or any other kind that the compiler reports. */
  kind?: string;
  name?: string;
  /** Whether it is a function that appears in stack traces. */
  isStackFrame: boolean;
  /**
   * The order matters: the values of a GeneratedRange are matched to these names by index.
   */
  variables: string[];
  children: OriginalScope[];
  parent?: OriginalScope;
}

/** A range of the compiled code. */
export interface GeneratedRange {
  start: Position;
  end: Position;
  isStackFrame: boolean;
  isHidden: boolean;
  originalScope?: OriginalScope;
  /** For an inlined function: the position of the call that it replaces. */
  callsite?: {sourceIndex: number; line: number; column: number};
  /** For each variable of the original scope, how to read it in this range. */
  values: BindingValue[];
  children: GeneratedRange[];
}

/** An expression, or one for each part of the range. Undefined if the variable can't be read. */
export type BindingValue = string | undefined | Array<{from: Position; to: Position; value?: string}>;

/**
 * A function in a source, before buildOriginalScopes() nests it. The end is exclusive.
 */
export interface NamedFunctionRange {
  start: Position;
  end: Position;
  name: string;
}

export interface DecodedOriginalScopes {
  root: OriginalScope;
  /** By the index of the item that starts the scope. */
  scopeForItemIndex: Map<number, OriginalScope>;
}

const START_POSITION: Position = {line: 0, column: 0};

/**
 * Negative if a comes first, 0 if both are equal. Columns count just within the same line: 2:9
 * against 3:0 gives -1.
 */
export function comparePositions(a: Position, b: Position): number {
  return a.line - b.line || a.column - b.column;
}

/** The end is exclusive. */
export function contains({start, end}: {start: Position; end: Position}, position: Position): boolean {
  return comparePositions(start, position) <= 0 && comparePositions(position, end) < 0;
}

/**
 * Returns one entry for each source, which is null if nothing is known about it. `sourceOffset` is the number of
 * sources in earlier sections.
 */
export function decodeScopes(
  {sources, names = [], originalScopes = [], generatedRanges = ''}: SourceMapPayload,
  offset: Position = START_POSITION,
  sourceOffset = 0,
): {originalScopes: Array<OriginalScope | null>; generatedRanges: GeneratedRange[]} {
  // Goes through the sources and not the encoded texts, which may be fewer, so that each source
  // keeps its index.
  const scopes = decodeOriginalScopes(
    sources.map((_, index) => originalScopes[index]),
    names,
  );
  return {
    originalScopes: scopes.map(scope => scope?.root ?? null),
    generatedRanges: decodeGeneratedRanges(generatedRanges, scopes, names, offset, sourceOffset),
  };
}

// ---- Scopes of the sources

/** Returns null for an empty text. */
export function decodeOriginalScopes(
  encodedScopes: Array<string | null | undefined>,
  names: string[],
): Array<DecodedOriginalScopes | null> {
  return encodedScopes.map(encoded => (encoded ? decodeOriginalScope(encoded, names) : null));
}

/**
 * Builds the tree with a stack: a start item opens a scope, and an end item closes the one opened
 * last. Returns as soon as the outermost scope is closed, without reading any further text.
 */
function decodeOriginalScope(encoded: string, names: string[]): DecodedOriginalScopes {
  const scopeForItemIndex = new Map<number, OriginalScope>();
  const open: OriginalScope[] = [];
  let line = 0;
  // Kinds are stored as differences, and items without a kind leave the total alone: 0, 1 and 3
  // give the indices 0, 1 and 4. Name and variable indices are absolute.
  let kindIndex = 0;
  for (const item of originalScopeItems(encoded)) {
    line += item.lineDelta;
    const position = {line, column: item.column};
    if ('flags' in item) {
      let kind: string | undefined;
      if (item.kindDelta !== undefined) {
        kindIndex += item.kindDelta;
        kind = names[kindIndex];
      }
      const scope: OriginalScope = {
        start: position,
        end: position,
        kind,
        name: item.nameIndex === undefined ? undefined : names[item.nameIndex],
        isStackFrame: Boolean(item.flags & 4),
        variables: item.variableIndices.map(index => names[index]),
        children: [],
      };
      open.push(scope);
      // End items use up indices as well, so the keys can have gaps.
      scopeForItemIndex.set(item.index, scope);
      continue;
    }
    const scope = open.pop();
    if (!scope) {
      throw new Error('Scope items not nested properly: encountered "end" item without "start" item');
    }
    scope.end = position;
    // After the pop, the scope that is now on top encloses the closed one. Attaching scopes when
    // they end keeps siblings in the order of the text.
    const parent = open.at(-1);
    if (!parent) {
      return {root: scope, scopeForItemIndex};
    }
    scope.parent = parent;
    parent.children.push(scope);
  }
  // The text ended with a scope still open, or had no items.
  throw new Error('Malformed original scope encoding');
}

interface ScopeEndItem {
  index: number;
  lineDelta: number;
  column: number;
}

interface ScopeStartItem extends ScopeEndItem {
  flags: number;
  nameIndex?: number;
  kindDelta?: number;
  variableIndices: number[];
}

function* originalScopeItems(encoded: string): Generator<ScopeStartItem | ScopeEndItem> {
  const reader = new VLQReader(encoded);
  // An item has no length of its own: it goes on until a comma or the end of the text.
  const isAtEnd = () => !reader.hasNext() || reader.peek() === ',';
  let previousColumn = 0;
  for (let index = 0; reader.hasNext(); index++) {
    if (reader.peek() === ',') {
      reader.next();
    }
    const lineDelta = reader.nextVLQ();
    const column = reader.nextVLQ();
    // The column is absolute, so it may become smaller when the line changes, but not within a
    // line.
    if (lineDelta === 0 && column < previousColumn) {
      throw new Error('Malformed original scope encoding: start/end items must be ordered w.r.t. source positions');
    }
    previousColumn = column;
    // An item of just two numbers is an end; a start has at least its flags as well.
    if (isAtEnd()) {
      yield {index, lineDelta, column};
      continue;
    }
    const flags = reader.nextVLQ();
    // The optional numbers must be read in this order, name before kind. Whatever is left in the
    // item are variables.
    const nameIndex = flags & 1 ? reader.nextVLQ() : undefined;
    const kindDelta = flags & 2 ? reader.nextVLQ() : undefined;
    const variableIndices = [];
    while (!isAtEnd()) {
      variableIndices.push(reader.nextVLQ());
    }
    yield {index, lineDelta, column, flags, nameIndex, kindDelta, variableIndices};
  }
}

// ---- Ranges of the compiled code

/** `sourceOffset` is added to the source indices of call sites. */
export function decodeGeneratedRanges(
  encoded: string,
  originalScopes: Array<DecodedOriginalScopes | null>,
  names: string[],
  start: Position = START_POSITION,
  sourceOffset = 0,
): GeneratedRange[] {
  // A helper node that gathers the outermost ranges and is never returned itself. It stays at the
  // bottom of the stack, so a length of 1 means that no range is open.
  const root: GeneratedRange = {
    start: START_POSITION,
    end: START_POSITION,
    isStackFrame: false,
    isHidden: false,
    values: [],
    children: [],
  };
  // Bindings wait here until the end of their range is known, as their last part ends there.
  const open: Array<{range: GeneratedRange; bindings: Binding[]}> = [{range: root, bindings: []}];
  for (const item of generatedRangeItems(encoded, start)) {
    if ('flags' in item) {
      const {position, flags, definition, callsite, bindings} = item;
      const range: GeneratedRange = {
        start: position,
        end: position,
        isStackFrame: Boolean(flags & 4),
        isHidden: Boolean(flags & 8),
        values: [],
        children: [],
      };
      if (definition) {
        // The index counts items, not scopes, so the index of an end item is refused too.
        const scope = scopesOf(definition.sourceIndex).scopeForItemIndex.get(definition.scopeIndex);
        if (!scope) {
          throw new Error('Invalid original scope index!');
        }
        range.originalScope = scope;
      }
      if (callsite) {
        // Called for its check alone: a call site must be in a source that has scopes.
        scopesOf(callsite.sourceIndex);
        // The check above needs the index within this section, while the result counts all
        // sections: with an offset of 3, source 1 becomes 4.
        range.callsite = {...callsite, sourceIndex: sourceOffset + callsite.sourceIndex};
      }
      open.push({range, bindings});
      continue;
    }
    if (open.length === 1) {
      throw new Error('Range items not nested properly: encountered "end" item without "start" item');
    }
    const {range, bindings} = open.pop()!;
    range.end = item.position;
    // Needs range.end, which must therefore be set before.
    range.values = bindings.map(binding => bindingValue(binding, range.end, names));
    open.at(-1)!.range.children.push(range);
  }
  // At least one range was started but not ended.
  if (open.length !== 1) {
    throw new Error('Malformed generated range encoding');
  }
  return root.children;

  function scopesOf(sourceIndex: number): DecodedOriginalScopes {
    const scopes = originalScopes[sourceIndex];
    if (!scopes) {
      throw new Error('Invalid source index!');
    }
    return scopes;
  }
}

/** From each position on, the variable's value has another name; -1 means that it can't be read. */
type Binding = Array<{from: Position; nameIndex: number}>;

/**
 * A single part becomes a plain expression. Otherwise each part lasts until the next one starts,
 * and the last until the end of the range: parts from columns 20 and 23 in a range that ends at 70
 * become 20 to 23 and 23 to 70. Index -1 finds no name and gives undefined.
 */
function bindingValue(binding: Binding, end: Position, names: string[]): BindingValue {
  if (binding.length === 1) {
    return names[binding[0].nameIndex];
  }
  return binding.map(({from, nameIndex}, i) => ({from, to: binding[i + 1]?.from ?? end, value: names[nameIndex]}));
}

interface RangeEndItem {
  position: Position;
}

interface RangeStartItem extends RangeEndItem {
  flags: number;
  definition?: {sourceIndex: number; scopeIndex: number};
  callsite?: {sourceIndex: number; line: number; column: number};
  bindings: Binding[];
}

/**
 * Turns the relative numbers of the text into absolute ones. A semicolon starts a new line, and a
 * comma just separates items.
 */
function* generatedRangeItems(encoded: string, start: Position): Generator<RangeStartItem | RangeEndItem> {
  const reader = new VLQReader(encoded);
  let line = start.line;
  // Starting with the offset makes its column count for items on the first line alone. With offset
  // 10, a first item of 2 is at column 12; after a semicolon, columns start from 0 again.
  let last = start;
  // Both totals outlast items that don't mention them, so a definition counts from the last
  // definition, however many items lie between.
  let definition = {sourceIndex: 0, scopeIndex: 0};
  let callsite = {sourceIndex: 0, line: 0, column: 0};
  while (reader.hasNext()) {
    const separator = reader.peek();
    if (separator === ';' || separator === ',') {
      line += separator === ';' ? 1 : 0;
      reader.next();
      continue;
    }
    const position = {line, column: reader.nextVLQ() + (last.line === line ? last.column : 0)};
    last = position;
    // An item with nothing but a column is an end.
    if (reader.peekVLQ() === null) {
      yield {position};
      continue;
    }
    const item: RangeStartItem = {position, flags: reader.nextVLQ(), bindings: []};
    if (item.flags & 1) {
      const sourceDelta = reader.nextVLQ();
      const scopeIndex = reader.nextVLQ();
      // The scope index starts anew when the source changes. A new object is made each time,
      // because the earlier item keeps the old one.
      definition = {
        sourceIndex: definition.sourceIndex + sourceDelta,
        scopeIndex: scopeIndex + (sourceDelta ? 0 : definition.scopeIndex),
      };
      item.definition = definition;
    }
    if (item.flags & 2) {
      const sourceDelta = reader.nextVLQ();
      const callLine = reader.nextVLQ();
      const column = reader.nextVLQ();
      callsite = {
        sourceIndex: callsite.sourceIndex + sourceDelta,
        line: callLine + (sourceDelta ? 0 : callsite.line),
        column: column + (sourceDelta || callLine ? 0 : callsite.column),
      };
      item.callsite = callsite;
    }
    while (reader.peekVLQ() !== null) {
      item.bindings.push(readBinding(reader, position));
    }
    yield item;
  }
}

/**
 * A first number of -1 or more is the name index for the whole range. Below that, it is the
 * negated count of parts: at column 20, the numbers -2, -1, 0, 3, 8 mean unreadable from 20 and
 * name 8 from 23.
 */
function readBinding(reader: VLQReader, position: Position): Binding {
  const first = reader.nextVLQ();
  if (first >= -1) {
    return [{from: position, nameIndex: first}];
  }
  const binding = [{from: position, nameIndex: reader.nextVLQ()}];
  while (binding.length < -first) {
    const previous = binding[binding.length - 1].from;
    const lineDelta = reader.nextVLQ();
    // Relative to the previous part on the same line, absolute on a later one.
    const column = reader.nextVLQ() + (lineDelta ? 0 : previous.column);
    binding.push({from: {line: previous.line + lineDelta, column}, nameIndex: reader.nextVLQ()});
  }
  return binding;
}

// ---- Named functions

/** Leaves out functions without a name. */
export function decodePastaRanges(encoded: string, names: string[]): NamedFunctionRange[] {
  const reader = new VLQReader(encoded);
  const ranges: NamedFunctionRange[] = [];
  let nameIndex = 0;
  let start = START_POSITION;
  let end = START_POSITION;
  for (let isFirst = true; reader.hasNext(); isFirst = false) {
    // Anything but a comma ends the list, and the functions read so far are kept.
    if (!isFirst && reader.next() !== ',') {
      break;
    }
    nameIndex += reader.nextVLQ();
    // A start line counts from the previous end line, but a start column from the previous start
    // column, and an end column from the previous end column. The totals must advance for nameless
    // functions too, or all later positions would shift.
    start = {line: end.line + reader.nextVLQ(), column: start.column + reader.nextVLQ()};
    end = {line: start.line + reader.nextVLQ(), column: end.column + reader.nextVLQ()};
    const name = names[nameIndex];
    if (name !== undefined) {
      ranges.push({start, end, name});
    }
  }
  return ranges;
}

/** Makes a tree of scopes from nested ranges. Sorts the given list in place. */
export function buildOriginalScopes(ranges: NamedFunctionRange[]): OriginalScope {
  const empty = ranges.find(({start, end}) => comparePositions(start, end) >= 0);
  if (empty) {
    throw new Error(`Invalid range. End before start: ${JSON.stringify(empty)}`);
  }
  // Puts outer ranges before inner ones: by start, and for the same start the longer one first.
  // The loop below relies on this to find each parent on the stack.
  ranges.sort((a, b) => comparePositions(a.start, b.start) || comparePositions(b.end, a.end));

  const root: OriginalScope = {
    start: START_POSITION,
    end: {line: Number.POSITIVE_INFINITY, column: Number.POSITIVE_INFINITY},
    kind: 'Global',
    isStackFrame: false,
    variables: [],
    children: [],
  };
  const open = [root];
  for (const range of ranges) {
    let parent = open[open.length - 1];
    // Closes the scopes that end before this range or exactly where it starts. The root's infinite
    // end keeps it from being closed.
    while (comparePositions(parent.end, range.start) <= 0) {
      open.pop();
      parent = open[open.length - 1];
    }
    // The range starts inside the parent, so it must end there too. Equal ends are fine.
    if (comparePositions(range.end, parent.end) > 0) {
      throw new Error(`Range ${JSON.stringify(range)} and ${JSON.stringify(parent)} partially overlap.`);
    }
    const scope: OriginalScope = {...range, kind: 'Function', isStackFrame: true, variables: [], children: []};
    parent.children.push(scope);
    open.push(scope);
  }
  // Siblings don't overlap, so the last one ends last. Without any ranges, the end stays infinite.
  root.end = root.children.at(-1)?.end ?? root.end;
  return root;
}

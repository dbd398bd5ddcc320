import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';
import {formatPropertyName} from './objectNames.ts';

/** A shape that many plain objects share. It serves as their class. */
export interface InterfaceDefinition {
  /** Such as `{x, y}`. */
  name: string;
  properties: string[];
  /** How many objects had exactly this shape. */
  count: number;
}

const MAX_NAME_LENGTH = 120;
const MIN_OBJECT_COUNT = 2;
/** A shape needs at least one in so many of all plain objects. */
const OBJECTS_PER_REQUIRED_INSTANCE = 1000;
const MAX_CACHED_SHAPES = 100_000;

/**
 * Visits every plain object with what `derive` makes of its property names, which come in edge order. Millions of
 * objects have few shapes, so the result is cached by a hash of the names' string indexes.
 */
function forEachPlainObject<T>(
  snapshot: HeapSnapshot,
  derive: (properties: string[]) => T,
  visit: (ordinal: number, derived: T) => void,
): void {
  const {firstEdgeIndexes, edgeFieldsCount} = snapshot;
  const shapes = new Map<number, {names: number[]; derived: T}>();
  const names: number[] = [];
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    if (!snapshot.isPlainJSObject(ordinal)) {
      continue;
    }
    let count = 0;
    let hash = 0;
    for (
      let edge = firstEdgeIndexes[ordinal], end = firstEdgeIndexes[ordinal + 1];
      edge < end;
      edge += edgeFieldsCount
    ) {
      if (snapshot.edgeType(edge) === snapshot.edgePropertyType) {
        const name = snapshot.edgeNameOrIndex(edge);
        names[count++] = name;
        hash = (Math.imul(hash, 16777619) + name) & 0x3fffffff;
      }
    }
    let shape = shapes.get(hash);
    if (!shape || shape.names.length !== count || !startsWith(names, shape.names)) {
      const own = names.slice(0, count);
      shape = {names: own, derived: derive(own.map(name => snapshot.strings[name] ?? ''))};
      if (shapes.size === MAX_CACHED_SHAPES) {
        shapes.clear();
      }
      shapes.set(hash, shape);
    }
    visit(ordinal, shape.derived);
  }
}

function startsWith(list: number[], prefix: number[]): boolean {
  for (let i = 0; i < prefix.length; i++) {
    if (list[i] !== prefix[i]) {
      return false;
    }
  }
  return true;
}

/** The frequent shapes, the most frequent first. */
export function inferInterfaceDefinitions(snapshot: HeapSnapshot): InterfaceDefinition[] {
  const candidates = new Map<string, InterfaceDefinition>();
  let objectCount = 0;
  const candidateOf = (allProperties: string[]) => {
    const properties: string[] = [];
    let name = '{';
    for (const property of allProperties) {
      if (property === '__proto__') {
        continue;
      }
      const formatted = formatPropertyName(property);
      if (properties.length && name.length + formatted.length > MAX_NAME_LENGTH) {
        break;
      }
      name += properties.length ? `, ${formatted}` : formatted;
      properties.push(property);
    }
    name += '}';
    return properties.length ? getWithDefault(candidates, name, () => ({name, properties, count: 0})) : null;
  };
  forEachPlainObject(snapshot, candidateOf, (_, candidate) => {
    objectCount++;
    if (candidate) {
      candidate.count++;
    }
  });
  const threshold = Math.max(MIN_OBJECT_COUNT, objectCount / OBJECTS_PER_REQUIRED_INSTANCE);
  return [...candidates.values()].filter(({count}) => count >= threshold).sort((a, b) => b.count - a.count);
}

interface Match {
  name: string;
  propertyCount: number;
  position: number;
}

/** A trie over the sorted property names of the definitions. */
interface TrieNode {
  children: Map<string, TrieNode>;
  greatestChild: string;
  match: Match | null;
}

function buildTrie(definitions: readonly InterfaceDefinition[]): TrieNode {
  const createNode = (): TrieNode => ({children: new Map(), greatestChild: '', match: null});
  const root = createNode();
  for (const [position, {name, properties}] of definitions.entries()) {
    let node = root;
    for (const property of properties.toSorted()) {
      if (property > node.greatestChild) {
        node.greatestChild = property;
      }
      node = getWithDefault(node.children, property, createNode);
    }
    node.match ??= {name, propertyCount: properties.length, position};
  }
  return root;
}

/** Among the definitions whose properties the object has, the one with the most; of those the first. */
function bestMatch(trie: TrieNode, properties: string[]): Match | null {
  const active = new Set([trie]);
  let best: Match | null = null;
  for (const property of properties.sort()) {
    for (const node of [...active]) {
      if (property >= node.greatestChild) {
        active.delete(node);
      }
      const child = node.children.get(property);
      if (!child) {
        continue;
      }
      active.add(child);
      const {match} = child;
      if (match && (!best || (match.propertyCount - best.propertyCount || best.position - match.position) > 0)) {
        best = match;
      }
    }
  }
  return best;
}

/**
 * Replaces the class of every plain object. `nameIndexes` remembers the names that were added to the snapshot's
 * strings, so that applying definitions again adds none twice.
 */
export function classifyPlainObjects(
  snapshot: HeapSnapshot,
  definitions: readonly InterfaceDefinition[],
  nameIndexes: Map<string, number>,
): void {
  const trie = buildTrie(definitions);
  forEachPlainObject(
    snapshot,
    properties => {
      const match = bestMatch(trie, properties);
      return match && getWithDefault(nameIndexes, match.name, () => snapshot.addString(match.name));
    },
    (ordinal, classIndex) => snapshot.setClassIndex(ordinal, classIndex ?? snapshot.nodeNameIndex(ordinal)),
  );
}

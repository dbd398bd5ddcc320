// Engines differ in how they describe their own part of a heap. The analyses know one form only.
import type {HeapSnapshot} from './HeapSnapshot.ts';

/** What the engine allocates outside its heap is native in every version. */
const OUTSIDE_THE_HEAP = new Set(['system / JSArrayBufferData', 'system / ExternalStringData']);

const CONTEXT = 'system / Context';
const NAMED_CONTEXT = `${CONTEXT} / `;

/**
 * Newer engines call their internal objects native, like those of the browser; they become hidden nodes. And they give
 * every context a name of its own, by which each would be a class.
 */
export function unifyEngineObjects(snapshot: HeapSnapshot): void {
  let contextName: number | undefined;
  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const type = snapshot.nodeType(ordinal);
    if (type === snapshot.nodeNativeType) {
      const name = snapshot.rawName(ordinal);
      if (name.startsWith('system / ') && !OUTSIDE_THE_HEAP.has(name)) {
        snapshot.setNodeType(ordinal, snapshot.nodeHiddenType);
      }
    } else if (type === snapshot.nodeObjectType && snapshot.rawName(ordinal).startsWith(NAMED_CONTEXT)) {
      contextName ??= snapshot.addString(CONTEXT);
      snapshot.setNodeNameIndex(ordinal, contextName);
    }
  }
}

/**
 * An edge to each global object, unless the root leads to them. Newer engines leave those edges of the root out. A
 * snapshot of an older engine without them was taken to show the internals as they are, and has no edges of this name.
 */
export function findEdgesToGlobals(snapshot: HeapSnapshot): number[] {
  const name = snapshot.strings.indexOf('global_object');
  const edgeByGlobal = new Map<number, number>();
  if (name >= 0 && !snapshot.userRoots().length) {
    for (let edge = 0; edge < snapshot.containmentEdges.length; edge += snapshot.edgeFieldsCount) {
      if (snapshot.edgeType(edge) === snapshot.edgeShortcutType && snapshot.edgeNameOrIndex(edge) === name) {
        edgeByGlobal.set(snapshot.edgeTarget(edge), edge);
      }
    }
  }
  return [...edgeByGlobal.values()];
}

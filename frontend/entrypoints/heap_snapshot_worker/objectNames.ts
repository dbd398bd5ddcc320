import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';

export const DETACHED_PREFIX = 'Detached ';
const MAX_CONCATENATED_LENGTH = 1024;
const MAX_PROPERTY_LIST_LENGTH = 100;

/** Gives every node its class. Plain objects get a better one from `Interfaces` afterwards. */
export function calculateObjectNames(snapshot: HeapSnapshot): void {
  const interned = new Map<string, number>();
  const intern = (text: string) => getWithDefault(interned, text, () => snapshot.addString(text));
  const specialNames: Record<string, string> = {
    hidden: '(system)',
    code: '(compiled code)',
    closure: 'Function',
    regexp: 'RegExp',
  };
  const classByType = snapshot.nodeTypes.map(type =>
    intern(Object.hasOwn(specialNames, type) ? specialNames[type] : `(${type})`),
  );

  for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
    const type = snapshot.nodeType(ordinal);
    let classIndex = classByType[type];
    if (type === snapshot.nodeObjectType || type === snapshot.nodeNativeType) {
      const tag = tagWithoutAttributes(snapshot.rawName(ordinal));
      classIndex = tag === null ? snapshot.nodeNameIndex(ordinal) : intern(tag);
    }
    snapshot.setClassIndex(ordinal, classIndex);
  }
}

/** `<div>` for `<div class="a">`. Null for names that are no tags with attributes. */
function tagWithoutAttributes(name: string): string | null {
  const start = name.startsWith(DETACHED_PREFIX) ? DETACHED_PREFIX.length : 0;
  const space = name[start] === '<' ? name.indexOf(' ', start) : -1;
  return space < 0 ? null : `${name.slice(0, space)}>`;
}

/** Whether `displayName` is built from the node's edges instead of being its raw name. */
export function hasDerivedName(snapshot: HeapSnapshot, ordinal: number): boolean {
  return snapshot.nodeType(ordinal) === snapshot.nodeConsStringType || snapshot.isPlainJSObject(ordinal);
}

export function displayName(snapshot: HeapSnapshot, ordinal: number): string {
  if (snapshot.nodeType(ordinal) === snapshot.nodeConsStringType) {
    return concatenatedText(snapshot, ordinal);
  }
  return snapshot.isPlainJSObject(ordinal) ? propertyList(snapshot, ordinal) : snapshot.rawName(ordinal);
}

function concatenatedText(snapshot: HeapSnapshot, start: number): string {
  const stack = [start];
  let text = '';
  // A real string never needs this many steps. In a damaged file it may contain itself.
  let stepsLeft = 2 * (snapshot.nodeCount + MAX_CONCATENATED_LENGTH);
  while (stack.length && text.length < MAX_CONCATENATED_LENGTH && stepsLeft--) {
    const ordinal = stack.pop() as number;
    if (ordinal < 0) {
      continue;
    }
    if (snapshot.nodeType(ordinal) === snapshot.nodeConsStringType) {
      stack.push(snapshot.internalChild(ordinal, 'second'), snapshot.internalChild(ordinal, 'first'));
    } else {
      text += snapshot.rawName(ordinal);
    }
  }
  return text;
}

/** A concatenation that the engine has flattened: one half holds the whole text, the other is empty. */
export function isFlatConsString(snapshot: HeapSnapshot, ordinal: number): boolean {
  return (
    snapshot.nodeType(ordinal) === snapshot.nodeConsStringType &&
    ['first', 'second'].some(half => {
      const child = snapshot.internalChild(ordinal, half);
      return child >= 0 && snapshot.nodeType(child) !== snapshot.nodeConsStringType && !snapshot.rawName(child);
    })
  );
}

/** `{a, b, ..., y, z}`: names are taken from both ends in turn while there is room. */
function propertyList(snapshot: HeapSnapshot, ordinal: number): string {
  const step = snapshot.edgeFieldsCount;
  let frontEdge = snapshot.firstEdgeIndexes[ordinal];
  let backEdge = snapshot.firstEdgeIndexes[ordinal + 1] - step;
  let front = '{';
  let back = '}';
  for (let fromBack = false; frontEdge <= backEdge; ) {
    const edge: number = fromBack ? backEdge : frontEdge;
    const isListed = snapshot.edgeType(edge) === snapshot.edgePropertyType && snapshot.edgeName(edge) !== '__proto__';
    if (isListed) {
      const name = formatPropertyName(snapshot.edgeName(edge));
      if (front.length > 1 && front.length + back.length + name.length > MAX_PROPERTY_LIST_LENGTH) {
        break;
      }
      if (fromBack) {
        back = back.length > 1 ? `${name}, ${back}` : name + back;
      } else {
        front = front.length > 1 ? `${front}, ${name}` : front + name;
      }
    }
    if (fromBack) {
      backEdge -= step;
    } else {
      frontEdge += step;
    }
    fromBack = isListed ? !fromBack : fromBack;
  }
  return `${front}${frontEdge <= backEdge ? ', ...' : ''}${back.length > 1 ? ', ' : ''}${back}`;
}

/** Quotes names that would read as part of the list around them. */
export function formatPropertyName(name: string): string {
  return /[,'"{}]/.test(name) ? JSON.stringify(name) : name;
}

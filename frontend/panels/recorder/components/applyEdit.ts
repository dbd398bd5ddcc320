/** Edits of list elements by their index in the original list. */
export class IndexedEdits extends Map<number, unknown> {}

/** In a list of edits: puts a new element before the one at that index. */
export class InsertedValue {
  readonly value: unknown;
  constructor(value: unknown) {
    this.value = value;
  }
}

/**
 * Returns a changed, frozen copy of the value. A record edits the fields that it names, and an undefined value deletes
 * its field; `IndexedEdits` do the same for a list. Any other edit is the new value.
 */
export function applyEdit<T>(value: T, edit: unknown): T {
  return deepFreeze(edited(value, edit)) as T;
}

function edited(value: unknown, edit: unknown): unknown {
  if (edit instanceof IndexedEdits) {
    if (!Array.isArray(value)) {
      throw new Error(`Expected an array. Got ${typeof value}.`);
    }
    const list = [...value];
    for (const [index, part] of [...edit].sort(([a], [b]) => b - a)) {
      if (part === undefined) {
        list.splice(index, 1);
      } else if (part instanceof InsertedValue) {
        list.splice(index, 0, structuredClone(part.value));
      } else {
        list[index] = edited(list[index], part);
      }
    }
    return list;
  }
  if (typeof edit !== 'object' || edit === null || Array.isArray(edit)) {
    return structuredClone(edit);
  }
  if (Array.isArray(value)) {
    throw new Error('Expected an object. Got an array.');
  }
  const record: Record<string, unknown> = {...(value as object | undefined)};
  for (const [name, part] of Object.entries(edit)) {
    if (part === undefined) {
      delete record[name];
    } else {
      record[name] = edited(record[name], part);
    }
  }
  return record;
}

export function deepFreeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value);
    Object.values(value).forEach(deepFreeze);
  }
  return value;
}

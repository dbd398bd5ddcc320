type TypeName = 'string' | 'number' | 'boolean' | 'object' | 'array';

/** What the readers of a stored list rely on: the type of each entry, or of the properties that each entry must have. */
export type EntryShape = TypeName | Readonly<Record<string, TypeName>>;

function typeName(value: unknown): string {
  return value === null ? 'null' : Array.isArray(value) ? 'array' : typeof value;
}

export function hasShape(entry: unknown, shape: EntryShape): boolean {
  if (typeof shape === 'string') {
    return typeName(entry) === shape;
  }
  return (
    typeName(entry) === 'object' &&
    Object.entries(shape).every(([key, type]) => typeName((entry as Record<string, unknown>)[key]) === type)
  );
}

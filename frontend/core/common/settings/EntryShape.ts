type TypeName = 'string' | 'number' | 'boolean' | 'object' | 'array';

/**
 * What the readers of a stored list rely on: the type of each entry, or of the properties that each entry must have. A list
 * with several kinds of entries has a shape for each.
 */
export type EntryShape = TypeName | Readonly<Record<string, TypeName>> | readonly EntryShape[];

function typeName(value: unknown): string {
  return value === null ? 'null' : Array.isArray(value) ? 'array' : typeof value;
}

export function hasShape(entry: unknown, shape: EntryShape): boolean {
  if (typeof shape === 'string') {
    return typeName(entry) === shape;
  }
  if (Array.isArray(shape)) {
    return shape.some(kind => hasShape(entry, kind));
  }
  return (
    typeName(entry) === 'object' &&
    Object.entries(shape).every(([key, type]) => typeName((entry as Record<string, unknown>)[key]) === type)
  );
}

import {ExactNumber} from './json/ExactNumber.ts';
import {type Fields, isObject, textOf} from './json/values.ts';

const PREVIEW_PROPERTIES = 5;
/** Inspectors draw `console.table` from the preview alone, so its preview is larger and contains the cells. */
const TABLE_ROWS = 1000;
const TABLE_COLUMNS = 20;

/** How many members a preview needs of its value, of each of these, and so on: one more than it shows. */
export const previewed = [PREVIEW_PROPERTIES + 1];
/** The shown columns may be anywhere in a row. */
export const previewedTable = [TABLE_ROWS + 1, TABLE_ROWS + 1];

export function describe(value: object): string {
  return Array.isArray(value) ? `Array(${value.length})` : 'Object';
}

/** The type of a primitive value. */
export function typeOf(value: unknown): string {
  return value instanceof ExactNumber ? 'number' : typeof value;
}

/** `names` chooses the properties to describe, in this order. */
export function previewOf(
  value: object,
  size = PREVIEW_PROPERTIES,
  describeProperty = propertyPreview,
  names?: readonly string[],
): object {
  const isArray = Array.isArray(value);
  // For a long list, `Object.keys` would take longer than reading it.
  const keys =
    names?.filter(name => Object.hasOwn(value, name)) ?? Object.keys(isArray ? value.slice(0, size + 1) : value);
  return {
    type: 'object',
    subtype: isArray ? 'array' : undefined,
    description: describe(value),
    overflow: keys.length > size,
    properties: keys.slice(0, size).map(name => describeProperty(name, (value as Fields)[name])),
  };
}

function propertyPreview(name: string, value: unknown): object {
  if (value === null) {
    return {name, type: 'object', subtype: 'null', value: 'null'};
  }
  return isObject(value)
    ? {name, type: 'object', subtype: Array.isArray(value) ? 'array' : undefined, value: describe(value)}
    : {name, type: typeOf(value), value: textOf(value)};
}

/** For `console.table`, whose second argument may choose columns. */
export function tablePreview(table: object, columnArgument: unknown): object {
  const columns = chosenColumns(columnArgument);
  return previewOf(table, TABLE_ROWS, (name, row) => ({
    ...propertyPreview(name, row),
    valuePreview: isObject(row) ? previewOf(row, TABLE_COLUMNS, propertyPreview, columns) : undefined,
  }));
}

/** The second argument of `console.table`: the name of the column to show, or a list of them. */
function chosenColumns(argument: unknown): string[] | undefined {
  const names = (Array.isArray(argument) ? argument : [argument]).map(textOf).filter(Boolean);
  return names.length ? [...new Set(names)] : undefined;
}

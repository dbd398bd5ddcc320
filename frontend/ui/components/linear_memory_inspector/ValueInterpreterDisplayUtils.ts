/*
 * Reads the number at the start of a buffer as one of several value types and turns it into text.
 * One table holds, for each type, the modes it may be shown in and the function that reads it; the
 * list of types, the default modes and the validity checks all derive from it. Formatting picks
 * the reader by type, reads through a DataView, and then formats the result as a float or as an
 * integer. A buffer too short for the type gives "N/A" as text and NaN as a pointer value.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  /** Shown for a value that reaches beyond the end of the memory. */
  notApplicable: 'N/A',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/ValueInterpreterDisplayUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type Endianness = 'Little Endian' | 'Big Endian';
export const ENDIANNESSES: readonly Endianness[] = ['Little Endian', 'Big Endian'];

export type ValueTypeMode = 'dec' | 'hex' | 'oct' | 'sci';

/**
 * Float and pointer readers ignore `signed`. The 64-bit integer and pointer readers return a
 * bigint, because a double is exact only up to 2 ** 53.
 */
type Read = (view: DataView, littleEndian: boolean, signed: boolean) => number | bigint;

interface TypeRules {
  /** The first is the default. */
  modes: readonly ValueTypeMode[];
  read: Read;
}

const integer = (read: Read): TypeRules => ({modes: ['dec', 'hex', 'oct'], read});
const float = (read: Read): TypeRules => ({modes: ['dec', 'sci'], read});
const pointer = (read: Read): TypeRules => ({modes: ['hex'], read});

/** In the order in which they are shown. */
const rules = {
  'Integer 8-bit': integer((view, _, signed) => (signed ? view.getInt8(0) : view.getUint8(0))),
  'Integer 16-bit': integer((view, little, signed) => (signed ? view.getInt16(0, little) : view.getUint16(0, little))),
  'Integer 32-bit': integer((view, little, signed) => (signed ? view.getInt32(0, little) : view.getUint32(0, little))),
  'Integer 64-bit': integer((view, little, signed) =>
    signed ? view.getBigInt64(0, little) : view.getBigUint64(0, little),
  ),
  'Float 32-bit': float((view, little) => shortestFloat32(view.getFloat32(0, little))),
  'Float 64-bit': float((view, little) => view.getFloat64(0, little)),
  'Pointer 32-bit': pointer((view, little) => view.getUint32(0, little)),
  'Pointer 64-bit': pointer((view, little) => view.getBigUint64(0, little)),
} satisfies Record<string, TypeRules>;

/** Kept in settings. */
export type ValueType = keyof typeof rules;
/**
 * String keys keep the order in which they were written, so moving an entry of the table moves it
 * here too.
 */
export const VALUE_TYPES = Object.keys(rules) as ValueType[];

function rulesOf(type: ValueType): TypeRules {
  // Looks at own keys only; otherwise a name such as "toString" would yield an inherited function
  // instead of the error.
  const found = Object.hasOwn(rules, type) ? rules[type] : undefined;
  if (!found) {
    throw new Error(`Unknown value type: ${type}`);
  }
  return found;
}

/** The number with the fewest digits that is the same single; 0.1 is read as 0.10000000149011612. */
function shortestFloat32(value: number): number {
  // For 0.1 the first pass already succeeds: one digit gives 0.1, and rounding that to a single
  // gives the value back. NaN equals nothing, itself included, so it leaves the loop and is
  // returned unchanged.
  for (let digits = 1; digits < 9; digits++) {
    const short = Number(value.toPrecision(digits));
    if (Math.fround(short) === value) {
      return short;
    }
  }
  return value;
}

/**
 * Makes a new map on each call, so a caller may change its own without affecting others.
 */
export function getDefaultValueTypeMapping(): Map<ValueType, ValueTypeMode> {
  return new Map(VALUE_TYPES.map(type => [type, rules[type].modes[0]]));
}

export function validModes(type: ValueType): readonly ValueTypeMode[] {
  return rulesOf(type).modes;
}

export function isValidMode(type: ValueType, mode: ValueTypeMode): boolean {
  return validModes(type).includes(mode);
}

/**
 * Goes by the start of the name, as `isPointer` and `formatValue` do, so a new type in the table
 * has to follow the same naming.
 */
export function isNumber(type: ValueType): boolean {
  return type.startsWith('Integer') || type.startsWith('Float');
}

export function isPointer(type: ValueType): boolean {
  return type.startsWith('Pointer');
}

export interface FormatData {
  buffer: ArrayBuffer;
  type: ValueType;
  endianness: Endianness;
  signed?: boolean;
  mode?: ValueTypeMode;
}

/** The value at the start of the buffer as text. */
export function formatValue({buffer, type, endianness, signed = false, mode}: FormatData): string {
  if (!mode) {
    console.error(`No known way of showing value for ${type}`);
    return i18nString(UIStrings.notApplicable);
  }
  // Stands outside the `try`, so that an unknown type is an error and doesn't end up as "N/A".
  const {read} = rulesOf(type);
  try {
    const value = read(new DataView(buffer), endianness === 'Little Endian', signed);
    if (type.startsWith('Float')) {
      return formatFloat(Number(value), mode);
    }
    return formatInteger(value, isPointer(type) ? 'hex' : mode);
  } catch (error) {
    // DataView throws a RangeError when a read passes the end of the buffer, such as 4 bytes out
    // of 3.
    if (error instanceof RangeError) {
      return i18nString(UIStrings.notApplicable);
    }
    throw error;
  }
}

export function formatInteger(value: number | bigint, mode: ValueTypeMode): string {
  switch (mode) {
    case 'hex':
      // The sign goes in front of the prefix: -128 becomes "-0x80", where a plain conversion would
      // put the minus behind "0x".
      return value < 0 ? `-${formatInteger(-value, mode)}` : `0x${value.toString(16).toUpperCase()}`;
    case 'oct':
      return value.toString(8);
    default:
      return value.toString();
  }
}

export function formatFloat(value: number, mode: ValueTypeMode): string {
  return mode === 'sci' ? value.toExponential() : String(value);
}

/** NaN when the buffer is too short. */
export function getPointerValue(type: ValueType, buffer: ArrayBuffer, endianness: Endianness): number | bigint {
  const size = type === 'Pointer 64-bit' ? 8 : 4;
  return buffer.byteLength < size
    ? Number.NaN
    : rulesOf(type).read(new DataView(buffer), endianness === 'Little Endian', false);
}

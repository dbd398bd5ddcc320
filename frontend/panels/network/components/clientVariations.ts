/**
 * Turns the header's bytes into message text in two steps: `readIntegers` collects the varints by
 * field number, then `formatClientVariations` prints the fields listed here, in this order, and
 * leaves out the others.
 */
const FIELDS = [
  {number: 1, name: 'variation_id', comment: 'Active client experiment variation IDs.'},
  {
    number: 3,
    name: 'trigger_variation_id',
    comment: 'Active client experiment variation IDs that trigger server-side behavior.',
  },
];

/** Decodes the "x-client-data" header, a protocol buffer in Base64, into text. Unreadable parts are omitted. */
export function formatClientVariations(value: string): string {
  const ids = readIntegers(value);
  const lines = FIELDS.flatMap(({number, name, comment}) =>
    ids.has(number) ? [`  // ${comment}`, `  repeated int32 ${name} = [${ids.get(number)?.join(', ')}];`] : [],
  );
  return ['message ClientVariations {', ...lines, '}'].join('\n');
}

/** The message's integers by field number. */
function readIntegers(base64: string): Map<number, number[]> {
  const fields = new Map<number, number[]>();
  let bytes: string;
  try {
    bytes = atob(base64);
  } catch {
    return fields;
  }
  let position = 0;
  const readVarint = (): number => {
    let value = 0;
    for (let shift = 0, more = true; more; shift += 7) {
      const byte = bytes.charCodeAt(position++);
      // Shift counts wrap at 32 in JavaScript, so higher bits are dropped instead of landing on
      // the low ones. Past the end, `charCodeAt` gives NaN, which adds 0 and ends the loop.
      value |= shift < 32 ? (byte & 0x7f) << shift : 0;
      more = byte >= 0x80;
    }
    return value;
  };
  while (position < bytes.length) {
    // The bytes 0A 02 96 01 give tag 10, which is field 1 and packed, then length 2 and the value
    // 22 + (1 << 7) = 150.
    const tag = readVarint();
    const isPacked = (tag & 7) === 2;
    if (!isPacked && (tag & 7) !== 0) {
      break;
    }
    const length = isPacked ? readVarint() : 1;
    for (const end = Math.min(position + length, bytes.length); position < end; ) {
      fields.set(tag >> 3, [...(fields.get(tag >> 3) ?? []), readVarint()]);
    }
  }
  return fields;
}

import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';

/** Cycles can't be detected in listed properties, so the walk ends after this many objects. */
const MOST_OBJECTS = 20_000;

/** The text for "Copy object": JSON if possible; undefined when the object can't be read. Throws if it is too large. */
export async function objectAsText(object: RemoteObject, indent: string): Promise<string | undefined> {
  if (object.subtype === 'null') {
    return 'null';
  }
  const text = await object.callFunctionJSON(serialize, [{value: {subtype: object.subtype, indent}}]);
  if (text !== null) {
    return text;
  }
  // An app that only reports can't run code for the inspector, but it lists properties.
  try {
    return JSON.stringify(await readThroughProperties(object, {objects: 0}), null, indent);
  } catch (error) {
    // The engine, too, throws this for a text that is too long.
    if (error instanceof RangeError) {
      throw error;
    }
    return undefined;
  }
}

/** Runs in the inspected runtime. */
function serialize(this: unknown, {subtype, indent}: {subtype?: string; indent: string}): string | undefined {
  try {
    if (subtype === 'map' && this instanceof Map) {
      return `new Map(${this.size ? JSON.stringify([...this.entries()], null, indent) : ''})`;
    }
    if (subtype === 'set' && this instanceof Set) {
      return `new Set(${this.size ? JSON.stringify([...this.values()], null, indent) : ''})`;
    }
    if (subtype === 'node') {
      return (this as Partial<Element>).outerHTML;
    }
    return JSON.stringify(this, null, indent);
  } catch {
    return String(this);
  }
}

async function readThroughProperties(object: RemoteObject, count: {objects: number}): Promise<unknown> {
  if (object.type !== 'object' || object.subtype === 'null') {
    return object.value;
  }
  const {properties} = await object.getOwnProperties(false);
  // For an object that it has forgotten, the server lists nothing, although the preview had properties.
  if (!properties || (!properties.length && object.preview?.properties.length)) {
    throw new Error('The object cannot be read.');
  }
  if (++count.objects > MOST_OBJECTS) {
    throw new RangeError('The object is too large.');
  }
  const listed = properties.filter(({enumerable, symbol}) => enumerable && !symbol);
  const entries = await Promise.all(
    listed.map(async ({name, value}) => [name, value && (await readThroughProperties(value, count))] as const),
  );
  const fields = Object.fromEntries(entries);
  return object.subtype === 'array' ? Array.from({...fields, length: object.arrayLength()}) : fields;
}

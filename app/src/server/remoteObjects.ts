import {JSONReader} from './json/JSONReader.ts';
import {type Fields, fieldsOf, isObject, textOf} from './json/values.ts';
import {messageTypes} from './messageTypes.ts';
import {describe, previewed, previewOf, tablePreview, typeOf} from './previews.ts';

export interface RemoteObject {
  type: string;
  subtype?: string;
  className?: string;
  value?: unknown;
  /** The text of a number that JSON can't represent. */
  unserializableValue?: string;
  description: string;
  objectId?: string;
  preview?: object;
}

/** Describes a value. Objects and arrays also get an id, with which an inspector can ask for their properties. */
export function toRemoteObject(value: unknown, objectId: () => string): RemoteObject {
  if (value === null) {
    return {type: 'object', subtype: 'null', value: null, description: 'null'};
  }
  if (!isObject(value)) {
    const [type, description] = [typeOf(value), textOf(value)];
    // In JSON, the number would be rounded or become null.
    const isInexact =
      type === 'number' && (typeof value !== 'number' || !Number.isFinite(value) || Object.is(value, -0));
    return {type, ...(isInexact ? {unserializableValue: description} : {value}), description};
  }
  const isArray = Array.isArray(value);
  return {
    type: 'object',
    subtype: isArray ? 'array' : undefined,
    className: isArray ? 'Array' : 'Object',
    description: describe(value),
    objectId: objectId(),
    preview: previewOf(value),
  };
}

/** The values of a message that inspectors may expand. */
export function argumentsOf({type, payload}: Fields): readonly unknown[] {
  const list = fieldsOf(payload)[messageTypes.get(type)?.argumentList ?? ''];
  return Array.isArray(list) ? list : [];
}

export function describeArgument(message: Fields, index: number, objectId: () => string): RemoteObject {
  const args = argumentsOf(message);
  const object = toRemoteObject(args[index], objectId);
  return object.preview && fieldsOf(message['payload'])['level'] === 'table'
    ? {...object, preview: tablePreview(args[index] as object, args[1])}
    : object;
}

/** Where the value begins that these fields lead to; at the end of the text if there is none. */
export function positionOf(json: Buffer, path: readonly string[]): number {
  let position = 0;
  for (const field of path) {
    const reader = new JSONReader(json, position);
    position = json.length;
    for (const {name, start} of reader.members()) {
      if (name === field) {
        position = start;
        break;
      }
    }
  }
  return position;
}

/** The described properties of the object that begins at this position. Ids of objects among them end with their own. */
export function* propertiesAt(json: Buffer, position: number, idPrefix: string): Generator<object> {
  const reader = new JSONReader(json, position);
  for (const {name, start} of reader.members()) {
    yield {
      name,
      value: toRemoteObject(reader.read(previewed), () => idPrefix + start),
      writable: false,
      configurable: true,
      enumerable: true,
      isOwn: true,
    };
  }
}

/*
 * Converts between the text of a brands header and a list of brands with versions, and checks
 * whether a text can be a structured header string. Both directions build on StructuredHeaders.ts,
 * which reports trouble as a value of kind Failure. The functions here turn that value into the
 * caller's own error, an empty string or an invalid result.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Validation} from '#core/sdk/emulation/validators.ts';
import {
  type Item,
  StructuredValueKind as Kind,
  type Parameter,
  parseList,
  serializeItem,
  serializeList,
} from './StructuredHeaders.ts';

type Brand = Protocol.Emulation.UserAgentBrandVersion;

function stringItem(value: string, ...parameters: Parameter[]): Item {
  return {kind: Kind.Item, value: {kind: Kind.String, value}, parameters: {kind: Kind.Parameters, items: parameters}};
}

/** Reads a header such as `"Brand";v="1", "Other";v="2"`. */
export function parseBrandsList<E>(text: string, syntaxError: E, structureError: E): Brand[] | E {
  const list = parseList(text);
  if (list.kind === Kind.Failure) {
    return syntaxError;
  }
  const brands: Brand[] = [];
  for (const member of list.items) {
    const [version, ...others] = member.parameters.items;
    // A member must be a string with exactly one parameter, v, that is a string too. `"A";v="1"`
    // passes, while `"A"`, `"A";v=1` and `"A";v="1";x="2"` don't. One bad member rejects the whole
    // list.
    if (
      member.kind !== Kind.Item ||
      member.value.kind !== Kind.String ||
      others.length ||
      version?.name.value !== 'v' ||
      version.value.kind !== Kind.String
    ) {
      return structureError;
    }
    brands.push({brand: member.value.value, version: version.value.value});
  }
  return brands;
}

/** Empty when a brand or a version can't stand in a header. */
export function serializeBrandsList(brands: readonly Brand[]): string {
  const items = brands.map(({brand, version}) =>
    stringItem(brand, {
      kind: Kind.Parameter,
      name: {kind: Kind.Key, value: 'v'},
      value: {kind: Kind.String, value: version},
    }),
  );
  const result = serializeList({kind: Kind.List, items});
  return result.kind === Kind.Failure ? '' : result.value;
}

export function validateAsStructuredHeadersString(value: string, errorMessage: string): Validation {
  return serializeItem(stringItem(value)).kind === Kind.Failure ? {valid: false, errorMessage} : {valid: true};
}

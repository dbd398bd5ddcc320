import type {CommandParameter} from './CommandParameter.ts';
import definitions from './definitions.json?raw';
import type {InspectorBackend} from './InspectorBackend.ts';

interface Member {
  name: string;
  type?: string;
  $ref?: string;
  optional?: boolean;
  enum?: string[];
  items?: {type?: string; $ref?: string};
}

interface Method {
  name: string;
  description?: string;
  parameters?: Member[];
  returns?: Member[];
}

interface Domain {
  domain: string;
  types?: Array<{id: string; type: string; enum?: string[]; properties?: Member[]; items?: Member['items']}>;
  commands?: Method[];
  events?: Method[];
}

// Kept as text, because engines parse JSON much faster than the same data as code.
const {domains}: {domains: Domain[]} = JSON.parse(definitions);
const capitalise = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
const names = (members: Member[] = []) => members.map(({name}) => name);

/** The key of an enumeration's value: "dirxml" becomes DirXML, "absolute-orientation" becomes AbsoluteOrientation. */
export function enumKey(value: string): string {
  return capitalise(value)
    .replace(/-(.?)/g, (_, next) => next.toUpperCase())
    .replace(/xml|api/gi, group => group.toUpperCase());
}

/** Registers everything in the protocol's definitions, in their order. */
export function registerDefinitions(backend: InspectorBackend): void {
  const kinds = new Map<string, string>();
  for (const {domain, types = []} of domains) {
    for (const {id, type} of types) {
      kinds.set(`${domain}.${id}`, type);
    }
  }
  for (const {domain, types = [], commands = [], events = []} of domains) {
    const qualify = (name: string) => (name.includes('.') ? name : `${domain}.${name}`);
    const registerEnum = (name: string, values: string[]) =>
      backend.registerEnum(`${domain}.${name}`, Object.fromEntries(values.map(value => [enumKey(value), value])));
    const registerEnums = (members: Member[] = [], owner: string) => {
      for (const member of members) {
        if (member.enum) {
          registerEnum(owner + capitalise(member.name), member.enum);
        }
      }
    };
    const describe = (members: Member[] = [], enumOwner = ''): CommandParameter[] =>
      members.map(({name, type, $ref, optional = false, items, enum: values}) => {
        let typeRef: string | null = null;
        if ($ref) {
          typeRef = qualify($ref);
          type = kinds.get(typeRef);
        } else if (items) {
          typeRef = items.$ref ? qualify(items.$ref) : (items.type ?? 'any');
        } else if (values && enumOwner) {
          typeRef = `${domain}.${enumOwner}${capitalise(name)}`;
        }
        return {name, type: plainType(type) as CommandParameter['type'], optional, description: '', typeRef};
      });

    for (const {id, enum: values, properties} of types) {
      if (values) {
        registerEnum(id, values);
      }
      registerEnums(properties, id);
    }
    for (const {name, parameters} of events) {
      registerEnums(parameters, `${capitalise(name)}Event`);
      backend.registerEvent(`${domain}.${name}`, names(parameters));
    }
    for (const {name, parameters, returns, description = ''} of commands) {
      const request = `${capitalise(name)}Request`;
      registerEnums(parameters, request);
      backend.registerCommand(`${domain}.${name}`, describe(parameters, request), names(returns), description);
    }
    for (const {id, type, properties, items} of types) {
      if (type === 'object') {
        backend.registerType(`${domain}.${id}`, describe(properties));
      } else if (items) {
        backend.registerType(`${domain}.${id}`, describe([{name: id, type, items}]));
      }
    }
  }
}

/** Whole numbers count as numbers; binary data is Base64 text. */
function plainType(type = 'any'): string {
  return type === 'integer' ? 'number' : type === 'binary' ? 'string' : type;
}

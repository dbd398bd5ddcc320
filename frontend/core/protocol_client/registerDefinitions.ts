/*
 * Turns the protocol's JSON definitions into registrations on an InspectorBackend. The text is
 * parsed once, when the module loads, and both exported register functions walk the same parsed
 * domains. Commands and events are registered apart from enumerations and types, and describe
 * gives command parameters and type members the same shape. References are resolved through a map
 * of all declared types, so a domain may refer to one that comes later.
 */
import type {CommandParameter} from './CommandParameter.ts';
import definitions from './definitions.json?raw';
import type {InspectorBackend} from './InspectorBackend.ts';

/**
 * One shape serves parameters, returned fields and properties. A member has either a type of its
 * own or a $ref to a declared type.
 */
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
/**
 * Maps a qualified type id to its underlying kind, such as 'string' or 'object'.
 */
const kinds = new Map(domains.flatMap(({domain, types = []}) => types.map(({id, type}) => [`${domain}.${id}`, type])));
const capitalise = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
const names = (members: Member[] = []) => members.map(({name}) => name);

/** The key of an enumeration's value: "dirxml" becomes DirXML, "absolute-orientation" becomes AbsoluteOrientation. */
export function enumKey(value: string): string {
  // 'absolute-orientation' is first capitalised, then '-o' becomes 'O'. In 'Dirxml' the last step
  // raises 'xml'. A hyphen at the end is simply dropped.
  return capitalise(value)
    .replace(/-(.?)/g, (_, next) => next.toUpperCase())
    .replace(/xml|api/gi, group => group.toUpperCase());
}

/** Describes members of a domain. `enumOwner` is the request whose parameters they are. */
function describe(domain: string, members: Member[] = [], enumOwner = ''): CommandParameter[] {
  // A name with a dot already carries its domain; in Page, 'FrameId' becomes 'Page.FrameId' while
  // 'Network.LoaderId' stays.
  const qualify = (name: string) => (name.includes('.') ? name : `${domain}.${name}`);
  return members.map(({name, type, $ref, optional = false, items, enum: values}) => {
    let typeRef: string | null = null;
    if ($ref) {
      typeRef = qualify($ref);
      // Replaces the missing type with the kind behind the reference. An unknown reference leaves
      // it undefined, which plainType turns into 'any'.
      type = kinds.get(typeRef);
    } else if (items) {
      typeRef = items.$ref ? qualify(items.$ref) : (items.type ?? 'any');
    } else if (values && enumOwner) {
      // Must match the name registerTypes builds: 'format' of Page.captureScreenshot gives
      // 'Page.CaptureScreenshotRequestFormat' in both. Without enumOwner the reference stays null.
      typeRef = `${domain}.${enumOwner}${capitalise(name)}`;
    }
    return {name, type: plainType(type) as CommandParameter['type'], optional, description: '', typeRef};
  });
}

/** Registers all that targets need, in the order of the protocol's definitions. */
export function registerCommandsAndEvents(backend: InspectorBackend): void {
  for (const {domain, commands = [], events = []} of domains) {
    for (const {name, parameters} of events) {
      backend.registerEvent(`${domain}.${name}`, names(parameters));
    }
    for (const {name, parameters, returns, description = ''} of commands) {
      const described = describe(domain, parameters, `${capitalise(name)}Request`);
      backend.registerCommand(`${domain}.${name}`, described, names(returns), description);
    }
  }
}

/** Registers the rest, in the same order. */
export function registerTypes(backend: InspectorBackend): void {
  for (const {domain, types = [], commands = [], events = []} of domains) {
    // Two values that yield the same key would share one entry, and the later value would win.
    const registerEnum = (name: string, values: string[]) =>
      backend.registerEnum(`${domain}.${name}`, Object.fromEntries(values.map(value => [enumKey(value), value])));
    const registerEnums = (members: Member[] = [], owner: string) => {
      for (const member of members) {
        if (member.enum) {
          registerEnum(owner + capitalise(member.name), member.enum);
        }
      }
    };
    for (const {id, enum: values, properties} of types) {
      if (values) {
        registerEnum(id, values);
      }
      registerEnums(properties, id);
    }
    for (const {name, parameters} of events) {
      registerEnums(parameters, `${capitalise(name)}Event`);
    }
    for (const {name, parameters} of commands) {
      registerEnums(parameters, `${capitalise(name)}Request`);
    }
    // Types that are neither objects nor arrays, such as plain strings, get no entry here.
    for (const {id, type, properties, items} of types) {
      if (type === 'object') {
        backend.registerType(`${domain}.${id}`, describe(domain, properties));
      } else if (items) {
        // An array type is described as a single member that bears the type's own name.
        backend.registerType(`${domain}.${id}`, describe(domain, [{name: id, type, items}]));
      }
    }
  }
}

/** Whole numbers count as numbers; binary data is Base64 text. */
function plainType(type = 'any'): string {
  return type === 'integer' ? 'number' : type === 'binary' ? 'string' : type;
}

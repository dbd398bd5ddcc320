/*
 * Holds what is known of the protocol's commands, events, types and enumerations, and creates the
 * instance that the workbench shares. Commands and events are registered as soon as the module
 * loads; types and enumerations follow at the first use of `typeMap`, `enumMap`, `registerType` or
 * the global `Protocol`. That late step always fills the shared instance, whichever instance
 * caused it. Enumerations also go to the global object, which all instances have in common.
 */
import {AgentPrototype} from './AgentPrototype.ts';
import type {CommandParameter} from './CommandParameter.ts';
import {reportProtocolError, reportProtocolWarning} from './protocolReports.ts';
import {splitQualifiedName} from './qualifiedName.ts';
import {registerCommandsAndEvents, registerTypes} from './registerDefinitions.ts';

/** From member key to the value in protocol messages. */
export type ProtocolEnum = Readonly<Record<string, string>>;

/** Enumerations by domain and name, on the page's global object. */
const globals = globalThis as typeof globalThis & {Protocol?: Record<string, Record<string, ProtocolEnum>>};

/** The workbench's registry of the protocol. A target knows only what was registered before it was created. */
export class InspectorBackend {
  readonly agentPrototypes = new Map<string, AgentPrototype>();
  readonly #typeMap = new Map<string, CommandParameter[]>();
  readonly #enumMap = new Map<string, ProtocolEnum>();
  /**
   * By domain, then by the event's qualified name, which is how `DomainDispatcherList` looks up an
   * incoming event.
   */
  readonly #eventParameterNames = new Map<string, Map<string, string[]>>();
  #initialized = false;

  static reportProtocolError = reportProtocolError;
  static reportProtocolWarning = reportProtocolWarning;

  get typeMap(): Map<string, CommandParameter[]> {
    publishTypes();
    return this.#typeMap;
  }

  get enumMap(): Map<string, ProtocolEnum> {
    publishTypes();
    return this.#enumMap;
  }

  isInitialized(): boolean {
    return this.#initialized;
  }

  /**
   * Creates the prototype at the first request for a domain, so that all commands of the domain
   * end up on the same object.
   */
  agentPrototype(domain: string): AgentPrototype {
    let prototype = this.agentPrototypes.get(domain);
    if (!prototype) {
      prototype = new AgentPrototype(domain);
      this.agentPrototypes.set(domain, prototype);
    }
    return prototype;
  }

  registerCommand(method: string, parameters: CommandParameter[], replyArgs: string[], description: string): void {
    const [domain, command] = splitQualifiedName(method);
    this.agentPrototype(domain).registerCommand(command, parameters, replyArgs, description);
    this.#initialized = true;
  }

  registerEnum(type: string, values: ProtocolEnum): void {
    const [domain, name] = splitQualifiedName(type);
    // The getter defined below returns an object, so nothing is assigned here once it exists. That
    // matters because the property has no setter, and an assignment would throw.
    globals.Protocol ??= {};
    globals.Protocol[domain] ??= {};
    globals.Protocol[domain][name] = values;
    this.#enumMap.set(type, values);
    this.#initialized = true;
  }

  registerType(type: string, properties: CommandParameter[]): void {
    // Comes first, so that a type registered here replaces a built-in one of the same name instead
    // of being overwritten by it later.
    publishTypes();
    this.#typeMap.set(type, properties);
    this.#initialized = true;
  }

  registerEvent(event: string, parameterNames: string[]): void {
    const [domain] = splitQualifiedName(event);
    this.getOrCreateEventParameterNamesForDomain(domain).set(event, parameterNames);
    this.#initialized = true;
  }

  /**
   * Returns the live map, so whoever keeps it also sees events that are registered afterwards.
   */
  getOrCreateEventParameterNamesForDomain(domain: string): Map<string, string[]> {
    let events = this.#eventParameterNames.get(domain);
    if (!events) {
      events = new Map();
      this.#eventParameterNames.set(domain, events);
    }
    return events;
  }

  getOrCreateEventParameterNamesForDomainForTesting(domain: string): Map<string, string[]> {
    return this.getOrCreateEventParameterNamesForDomain(domain);
  }

  getEventParameterNames(): ReadonlyMap<string, ReadonlyMap<string, string[]>> {
    return this.#eventParameterNames;
  }
}

export const inspectorBackend = new InspectorBackend();
// Runs before `areTypesPublished` has a value, so it must not reach `publishTypes`, which would
// throw a ReferenceError on reading the flag.
registerCommandsAndEvents(inspectorBackend);

let areTypesPublished = false;
/**
 * Read before the property is redefined, to keep enumerations that are already on the global
 * object.
 */
const publicEnums = globals.Protocol ?? {};
// Types and enumerations are registered when something asks for them, because most pages never do.
Object.defineProperty(globals, 'Protocol', {
  configurable: true,
  enumerable: true,
  get() {
    publishTypes();
    return publicEnums;
  },
});

function publishTypes(): void {
  if (!areTypesPublished) {
    // Set before the registration, because `registerEnum` reads the global `Protocol`, whose
    // getter comes back here. Otherwise the calls would never end.
    areTypesPublished = true;
    registerTypes(inspectorBackend);
  }
}

import type {CommandMetadata} from '#core/protocol_client/AgentPrototype.ts';
import type {CommandParameter} from '#core/protocol_client/CommandParameter.ts';
import {inspectorBackend} from '#core/protocol_client/InspectorBackend.ts';

/** One row of the command editor. */
export interface ParameterRecord extends CommandParameter {
  /** The child records of an object or a list; for other types what was given or typed. None leaves it out. */
  value?: unknown;
  isCorrectType: boolean;
  /** A member of an object whose type has no known fields. */
  isKeyEditable?: boolean;
}

const DEFAULT_VALUES: Partial<Record<CommandParameter['type'], unknown>> = {
  string: '',
  number: 0,
  boolean: false,
  any: '',
};

/** Every command that the workbench knows, by its name. */
export function buildProtocolMetadata(): Map<string, CommandMetadata> {
  return new Map([...inspectorBackend.agentPrototypes.values()].flatMap(({metadata}) => [...metadata]));
}

export const hasChildren = ({type}: CommandParameter): boolean => type === 'object' || type === 'array';

export const childrenOf = (record: ParameterRecord): ParameterRecord[] =>
  hasChildren(record) ? ((record.value as ParameterRecord[] | undefined) ?? []) : [];

/** None for an object whose members are free. */
export function fieldsOf({typeRef}: CommandParameter): CommandParameter[] | undefined {
  const fields = inspectorBackend.typeMap.get(typeRef ?? '');
  return fields?.length ? fields : undefined;
}

export function allowedValuesOf({type, typeRef}: CommandParameter): string[] {
  if (type === 'boolean') {
    return ['true', 'false'];
  }
  return type === 'string' ? Object.values(inspectorBackend.enumMap.get(typeRef ?? '') ?? {}) : [];
}

export function isValidText(definition: CommandParameter, text: string): boolean {
  const allowed = allowedValuesOf(definition);
  return definition.type === 'number' ? !Number.isNaN(Number(text)) : !allowed.length || allowed.includes(text);
}

export function defaultValueOf(definition: CommandParameter): unknown {
  if (definition.type === 'object') {
    return fieldsOf(definition)?.map(defaultRecord) ?? [];
  }
  return definition.type === 'array' ? [] : DEFAULT_VALUES[definition.type];
}

/** What is optional starts without a value, which also ends the descent into types that contain themselves. */
export function defaultRecord(definition: CommandParameter): ParameterRecord {
  return {...definition, isCorrectType: true, value: definition.optional ? undefined : defaultValueOf(definition)};
}

function itemDefinition({typeRef}: CommandParameter, index: number): CommandParameter {
  const item = {name: String(index), optional: false, description: '', typeRef};
  if (typeRef === 'string' || typeRef === 'number' || typeRef === 'boolean') {
    return {...item, type: typeRef};
  }
  if (fieldsOf({...item, type: 'object'})) {
    return {...item, type: 'object'};
  }
  return {...item, type: inspectorBackend.enumMap.has(typeRef ?? '') ? 'string' : 'any'};
}

function freePair(name: string, value: unknown): ParameterRecord {
  const type = typeof value === 'string' ? 'string' : 'any';
  return {name, type, optional: true, description: '', typeRef: null, value, isCorrectType: true, isKeyEditable: true};
}

/** Gives a list one more item, a free object one more member, and anything else its default. */
export function add(record: ParameterRecord): void {
  const children = childrenOf(record);
  if (record.type === 'array') {
    record.value = [...children, defaultRecord(itemDefinition(record, children.length))];
  } else if (record.type === 'object' && !fieldsOf(record)) {
    record.value = [...children, freePair('', '')];
  } else {
    record.value = defaultValueOf(record);
  }
}

export function remove(parent: ParameterRecord, child: ParameterRecord): void {
  const rest = childrenOf(parent).filter(other => other !== child);
  parent.value = parent.type === 'array' ? rest.map((item, index) => ({...item, name: String(index)})) : rest;
}

/** Where a type is open, a text that reads as JSON stands for that value. */
export function commitText(record: ParameterRecord, text: string): void {
  record.isCorrectType = !text || isValidText(record, text);
  record.value = text || DEFAULT_VALUES[record.type];
  if (record.type === 'any') {
    try {
      record.value = JSON.parse(text);
    } catch {
      // It is the text itself.
    }
  }
}

export function textOf({type, value}: ParameterRecord): string {
  return value === undefined || value === '' ? '' : type === 'any' ? JSON.stringify(value) : String(value);
}

/** Records for the definitions, filled from an object. Its other members are dropped. */
export function readRecords(definitions: readonly CommandParameter[], values: object): ParameterRecord[] {
  return definitions.map(definition => {
    const value = (values as Record<string, unknown>)[definition.name];
    return value === undefined ? defaultRecord(definition) : readRecord(definition, value);
  });
}

function readRecord(definition: CommandParameter, value: unknown): ParameterRecord {
  const record = {...definition, isCorrectType: true};
  if (definition.type === 'array' && Array.isArray(value)) {
    return {...record, value: value.map((item, index) => readRecord(itemDefinition(definition, index), item))};
  }
  if (definition.type === 'object' && typeof value === 'object' && value && !Array.isArray(value)) {
    const fields = fieldsOf(definition);
    const pairs = () => Object.entries(value).map(([name, member]) => freePair(name, member));
    return {...record, value: fields ? readRecords(fields, value) : pairs()};
  }
  // What has not the shape of its type is kept, and flagged.
  if (hasChildren(definition) || (definition.type !== 'any' && typeof value === 'object')) {
    return {...record, type: 'any', value, isCorrectType: false};
  }
  return {...record, value, isCorrectType: isValidText(definition, String(value))};
}

/** None when no record has a value. */
export function toObject(records: readonly ParameterRecord[]): Record<string, unknown> | undefined {
  const members = records.map(record => [record.name, toValue(record)]).filter(([, value]) => value !== undefined);
  return members.length ? Object.fromEntries(members) : undefined;
}

function toValue(record: ParameterRecord): unknown {
  const {type, value} = record;
  if (value === undefined) {
    return undefined;
  }
  switch (type) {
    case 'number':
      return Number(value);
    case 'boolean':
      return value !== 'false' && Boolean(value);
    case 'object':
      return toObject(childrenOf(record)) ?? (record.optional && fieldsOf(record) ? undefined : {});
    case 'array':
      return childrenOf(record).map(item => toValue(item) ?? null);
    default:
      return value;
  }
}

/*
 * Turns untrusted data into recordings and steps, and builds or compares single steps. The data
 * passes through `checkStep`, which picks the checker for the step's type; the checkers are put
 * together from shared groups of fields, and these from readers for single values. Every reader
 * either returns a value or throws, so the first fault ends the parsing. Unknown fields vanish
 * because the results are built from named fields only, and a final JSON round trip removes those
 * left undefined.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkConditions} from '#core/sdk/network/NetworkConditions.ts';
import {
  type AssertedEvent,
  AssertedEventType,
  type EmulateNetworkConditionsStep,
  type Selector,
  type SetViewportStep,
  type Step,
  StepType,
  type UserFlow,
} from './Schema.ts';

/** Bounds of every time limit, in milliseconds, both included. */
export const minTimeout = 1;
export const maxTimeout = 30000;

/**
 * Of a double click, in milliseconds. Each may be meant for itself, and a page that is busy with the first one ignores
 * the other. After some 200, pages take the first one for a single click.
 */
export const PAUSE_BETWEEN_CLICKS = 120;

/**
 * The lists appear in error messages in this order.
 */
const DEVICE_TYPES = ['mouse', 'pen', 'touch'];
const BUTTONS = ['primary', 'auxiliary', 'secondary', 'back', 'forward'];
const OPERATORS = ['>=', '==', '<='];

type Fields = Readonly<Record<string, unknown>>;

/**
 * Checks a value, normally read from JSON, and returns a copy that has only the fields of a recording.
 * The message of the error it throws names the first fault and is meant for the user.
 */
export function parse(data: unknown): UserFlow {
  // An array gets past this check too, but then fails for want of a title.
  if (!isRecord(data)) throw new Error('Recording is not an object');
  if (!has(data, 'title')) throw new Error('Recording is missing `title`');
  if (typeof data.title !== 'string') throw new Error('Recording `title` is not a string');
  // Stricter than for a step, where a timeout of another type is dropped: here '1' or null is an
  // error.
  if (has(data, 'timeout') && typeof data.timeout !== 'number') throw new Error('Recording `timeout` is not a number');
  if (!has(data, 'steps')) throw new Error('Recording is missing `steps`');
  // The range is checked after the presence of `steps` but before its type, so a timeout of 30001
  // with `steps: 1` is reported as a timeout fault.
  const timeout = timeoutOf(data);
  if (!Array.isArray(data.steps)) throw new Error('Recording `steps` is not an array');
  // The checkers may hand back arrays and objects of the input itself, such as `frame` or
  // `properties`. The copy separates the result from them, so later changes to either don't reach
  // the other.
  return copy({
    title: data.title,
    timeout,
    selectorAttribute: textOrNothing(data, 'selectorAttribute'),
    steps: data.steps.map(checkStep),
  }) as UserFlow;
}

/** The same for a single step. */
export function parseStep(data: unknown): Step {
  // Called without an index, so messages say "Step" rather than, say, "Step 1".
  return copy(checkStep(data)) as Step;
}

export function createViewportStep(viewport: Protocol.Page.LayoutViewport): SetViewportStep {
  // Only the size comes from the page. The other fields are required by the step type and get the
  // values of a plain desktop screen.
  return {
    type: StepType.SetViewport,
    width: viewport.clientWidth,
    height: viewport.clientHeight,
    deviceScaleFactor: 1,
    isMobile: false,
    hasTouch: false,
    isLandscape: false,
  };
}

export function createEmulateNetworkConditionsStep(
  conditions: Pick<NetworkConditions, 'download' | 'upload' | 'latency'>,
): EmulateNetworkConditionsStep {
  // Picks the three numbers one by one, so that other fields of a preset, such as its title key,
  // don't end up in the recorded step.
  const {download, upload, latency} = conditions;
  return {type: StepType.EmulateNetworkConditions, download, upload, latency};
}

/**
 * Compares the written form, so order and nesting matter: '#a' and ['#a'] differ. Two steps
 * without selectors are equal, since `JSON.stringify` gives undefined for both.
 */
export function areSelectorsEqual(a: Step, b: Step): boolean {
  const [first, second] = [a, b].map(step => ('selectors' in step ? step.selectors : undefined));
  return JSON.stringify(first) === JSON.stringify(second);
}

/**
 * `index` is the zero-based position that `map` passes in when a whole recording is parsed. It
 * only serves the messages.
 */
function checkStep(data: unknown, index?: number): Fields {
  const name = index === undefined ? '' : ` ${index}`;
  if (!isRecord(data)) throw new Error(`Step${name} is not an object`);
  if (!has(data, 'type')) throw new Error(`Step${name} does not have a type`);
  const {type} = data;
  if (typeof type !== 'string') throw new Error(`Type of the step${name} is not a string`);
  // Must look at own properties only. A plain lookup would find inherited functions for types such
  // as `toString` and call them as checkers.
  if (!Object.hasOwn(stepCheckers, type)) throw new Error(`Step type ${type} is not supported`);
  return {type, ...stepCheckers[type as StepType](data)};
}

// The order of the checks decides which fault is named, the order of the fields how the step is written.
const stepCheckers: Readonly<Record<StepType, (step: Fields) => Fields>> = {
  click: step => ({...elementFields(step), ...pointerFields(step)}),
  doubleClick: step => ({...elementFields(step), ...pointerFields(step)}),
  hover: elementFields,
  change: step => ({...elementFields(step), value: text(step, 'value')}),
  keyDown: step => ({...commonFields(step), key: text(step, 'key')}),
  keyUp: step => ({...commonFields(step), key: text(step, 'key')}),
  emulateNetworkConditions: step => ({
    ...commonFields(step),
    download: number(step, 'download'),
    upload: number(step, 'upload'),
    latency: number(step, 'latency'),
  }),
  close: commonFields,
  setViewport: step => ({
    ...commonFields(step),
    width: number(step, 'width'),
    height: number(step, 'height'),
    deviceScaleFactor: number(step, 'deviceScaleFactor'),
    isMobile: boolean(step, 'isMobile'),
    hasTouch: boolean(step, 'hasTouch'),
    isLandscape: boolean(step, 'isLandscape'),
  }),
  // Selectors may be left out, but an empty list is still a fault, as `selectorsOf` rejects it.
  scroll: step => ({
    ...frameFields(step),
    x: optional(step, 'x', number),
    y: optional(step, 'y', number),
    selectors: optional(step, 'selectors', selectorsOf),
  }),
  navigate: step => ({...commonFields(step), url: text(step, 'url')}),
  // The name is checked before the shared fields, so a step with no name and a timeout of 0 is
  // reported for its name. `parameters` may be any value and is taken over unchecked.
  customStep: step => {
    if (!has(step, 'name')) throw new Error('customStep is missing name');
    if (typeof step.name !== 'string') throw new Error("customStep's name is not a string");
    return {...frameFields(step), name: step.name, parameters: step.parameters};
  },
  // These three are read before the shared fields so that their faults are named first: operator
  // '>' with timeout 0 gives the operator's message. The object below still puts them after the
  // selectors.
  waitForElement: step => {
    const operator = optional(step, 'operator', operatorOf);
    const attributes = optional(step, 'attributes', attributesOf);
    const properties = optional(step, 'properties', propertiesOf);
    return {
      ...elementFields(step),
      operator,
      count: optional(step, 'count', number),
      visible: optional(step, 'visible', boolean),
      attributes,
      properties,
    };
  },
  // Only the presence of the expression is checked ahead of the shared fields. With expression 1
  // and timeout 0, the timeout is therefore named, not the wrong type.
  waitForExpression: step => {
    if (!has(step, 'expression')) throw new Error('waitForExpression step is missing `expression`');
    return {...frameFields(step), expression: text(step, 'expression')};
  },
};

function commonFields(step: Fields): Fields {
  // Read first so that a bad timeout is named before a bad asserted event, although it is written
  // after the events. Asserted events that are not an array are dropped without an error.
  const timeout = timeoutOf(step);
  const assertedEvents = Array.isArray(step.assertedEvents) ? step.assertedEvents.map(assertedEventOf) : undefined;
  return {assertedEvents, timeout, target: textOrNothing(step, 'target')};
}

function frameFields(step: Fields): Fields {
  return {...commonFields(step), frame: optional(step, 'frame', frameOf)};
}

function elementFields(step: Fields): Fields {
  return {...frameFields(step), selectors: selectorsOf(step)};
}

/**
 * The allowed values are checked last, so a missing offset is reported before an unknown device
 * type. An empty string for `deviceType` or `button` becomes undefined, which means the field is
 * left out.
 */
function pointerFields(step: Fields): Fields {
  const fields = {
    offsetX: number(step, 'offsetX'),
    offsetY: number(step, 'offsetY'),
    duration: optional(step, 'duration', number),
    deviceType: optional(step, 'deviceType', text) || undefined,
    button: optional(step, 'button', text) || undefined,
  };
  oneOf('deviceType', fields.deviceType, DEVICE_TYPES);
  oneOf('button', fields.button, BUTTONS);
  return fields;
}

function oneOf(field: string, value: string | undefined, allowed: readonly string[]): void {
  if (value === undefined || allowed.includes(value)) return;
  throw new Error(`'${field}' for click steps must be one of the following: ${allowed.join(', ')}`);
}

/**
 * A value that is not a number counts as no timeout; `parse` has already rejected that for the
 * recording itself. NaN fails both comparisons and throws.
 */
function timeoutOf({timeout}: Fields): number | undefined {
  if (typeof timeout !== 'number') return undefined;
  if (timeout >= minTimeout && timeout <= maxTimeout) return timeout;
  throw new Error(`Timeout is not between ${minTimeout} and ${maxTimeout} milliseconds`);
}

function assertedEventOf(event: unknown): AssertedEvent {
  if (!isRecord(event)) throw new Error('Asserted event is not an object');
  if (!has(event, 'type')) throw new Error('Asserted event is missing type');
  if (event.type !== AssertedEventType.Navigation) throw new Error('Unknown assertedEvent type');
  return {type: event.type, url: optional(event, 'url', text), title: optional(event, 'title', text)};
}

/**
 * An empty list passes and stands for the target's main frame.
 */
function frameOf({frame}: Fields): number[] {
  if (Array.isArray(frame) && frame.every(Number.isInteger)) return frame;
  throw new Error('Step `frame` is not an integer array');
}

/**
 * A missing list and an empty one give the same message.
 */
function selectorsOf(step: Fields): Selector[] {
  if (!has(step, 'selectors')) throw new Error('Step does not have required selectors');
  if (!Array.isArray(step.selectors)) throw new Error('Step selectors are not an array');
  if (step.selectors.length === 0) throw new Error('Step does not have required selectors');
  return step.selectors.map(selectorOf);
}

/**
 * An empty inner list passes, because `every` is true for it.
 */
function selectorOf(selector: unknown): Selector {
  if (typeof selector === 'string') return selector;
  if (!Array.isArray(selector)) throw new Error('Selector is not an array or string');
  if (!selector.every(part => typeof part === 'string')) throw new Error('Selector element is not a string');
  return selector;
}

function operatorOf({operator}: Fields): unknown {
  if (OPERATORS.includes(operator as string)) return operator;
  throw new Error("WaitForElement step's operator is not one of '>=','==','<='");
}

/**
 * An empty dictionary passes. A single value that is not a string, as in {a: 1}, rejects them all.
 */
function attributesOf({attributes}: Fields): unknown {
  if (isDictionary(attributes) && Object.values(attributes).every(value => typeof value === 'string'))
    return attributes;
  throw new Error("WaitForElement step's attribute is not a dictionary of strings");
}

function propertiesOf({properties}: Fields): unknown {
  if (isDictionary(properties)) return properties;
  throw new Error("WaitForElement step's properties are not an object");
}

function number(fields: Fields, name: string): number {
  const value = own(fields, name);
  // JSON can't represent other numbers.
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new Error(`Step.${name} is not a number`);
}

/**
 * The empty string is accepted, so a change step can clear a field.
 */
function text(fields: Fields, name: string): string {
  const value = own(fields, name);
  if (typeof value === 'string') return value;
  throw new Error(`Step.${name} is not a string`);
}

function boolean(fields: Fields, name: string): boolean {
  const value = own(fields, name);
  if (typeof value === 'boolean') return value;
  throw new Error(`Step.${name} is not a boolean`);
}

/**
 * Skips the check only when the field is absent or undefined. A null reaches `check`, so `x: null`
 * in a scroll step is an error, not a missing value.
 */
function optional<T>(fields: Fields, name: string, check: (fields: Fields, name: string) => T): T | undefined {
  return has(fields, name) ? check(fields, name) : undefined;
}

/**
 * For fields whose wrong type is ignored instead of reported: a target of null is simply left out.
 */
function textOrNothing(fields: Fields, name: string): string | undefined {
  const value = own(fields, name);
  return typeof value === 'string' ? value : undefined;
}

/** Null counts as a value. */
function has(fields: Fields, name: string): boolean {
  return own(fields, name) !== undefined;
}

/**
 * Inherited values count as absent. `Object.hasOwn` also works for objects without a prototype,
 * which have no `hasOwnProperty` method.
 */
function own(fields: Fields, name: string): unknown {
  return Object.hasOwn(fields, name) ? fields[name] : undefined;
}

function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null;
}

/**
 * Arrays are objects too and have to be excluded separately, or a list of strings would pass as
 * attributes.
 */
function isDictionary(value: unknown): value is Fields {
  return isRecord(value) && !Array.isArray(value);
}

/** A deep copy without undefined fields. */
function copy(value: unknown): unknown {
  return JSON.parse(JSON.stringify(value));
}

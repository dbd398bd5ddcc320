import type {AssertedEvent, JSONValue, StepType} from '../models/Schema.ts';

/** The fields of all steps, as the editor shows them. */
export interface EditableFields {
  type: StepType;
  target?: string;
  frame?: number[];
  selectors?: string[][];
  deviceType?: string;
  button?: string;
  url?: string;
  x?: number;
  y?: number;
  offsetX?: number;
  offsetY?: number;
  value?: string;
  key?: string;
  operator?: string;
  count?: number;
  expression?: string;
  duration?: number;
  assertedEvents?: AssertedEvent[];
  timeout?: number;
  width?: number;
  height?: number;
  deviceScaleFactor?: number;
  isMobile?: boolean;
  hasTouch?: boolean;
  isLandscape?: boolean;
  download?: number;
  upload?: number;
  latency?: number;
  name?: string;
  /** JSON */
  parameters?: string;
  visible?: boolean;
  /** JSON */
  properties?: string;
  attributes?: Array<{name: string; value: string}>;
}

export type Attribute = keyof EditableFields;

interface AttributeSets {
  /** Without these a step is not valid. */
  required: readonly Attribute[];
  optional: readonly Attribute[];
}

const COMMON: readonly Attribute[] = ['assertedEvents', 'target', 'timeout'];
const IN_FRAME: readonly Attribute[] = [...COMMON, 'frame'];
const POINTER: AttributeSets = {
  required: ['selectors', 'offsetX', 'offsetY'],
  optional: [...IN_FRAME, 'button', 'deviceType', 'duration'],
};

export const attributesByType: Readonly<Record<StepType, AttributeSets>> = {
  click: POINTER,
  doubleClick: POINTER,
  hover: {required: ['selectors'], optional: IN_FRAME},
  change: {required: ['selectors', 'value'], optional: IN_FRAME},
  keyDown: {required: ['key'], optional: COMMON},
  keyUp: {required: ['key'], optional: COMMON},
  emulateNetworkConditions: {required: ['download', 'upload', 'latency'], optional: COMMON},
  close: {required: [], optional: COMMON},
  setViewport: {
    required: ['width', 'height', 'deviceScaleFactor', 'isMobile', 'hasTouch', 'isLandscape'],
    optional: COMMON,
  },
  scroll: {required: [], optional: [...IN_FRAME, 'x', 'y', 'selectors']},
  navigate: {required: ['url'], optional: COMMON},
  customStep: {required: ['name'], optional: [...IN_FRAME, 'parameters']},
  waitForElement: {
    required: ['selectors'],
    optional: [...IN_FRAME, 'attributes', 'count', 'operator', 'properties', 'visible'],
  },
  waitForExpression: {required: ['expression'], optional: IN_FRAME},
};

/**
 * Initial values of new attributes, elements and rows, also shown as placeholders. The editor shows its rows in this
 * order.
 */
export const defaultValues = {
  type: 'click',
  target: 'main',
  frame: [0],
  selectors: [['.cls']],
  deviceType: 'mouse',
  button: 'primary',
  url: 'https://example.com',
  x: 0,
  y: 0,
  offsetX: 1,
  offsetY: 1,
  value: 'Value',
  key: 'Enter',
  operator: '>=',
  count: 1,
  expression: 'document.body',
  duration: 50,
  assertedEvents: [{type: 'navigation', url: 'https://example.com', title: 'Title'}],
  timeout: 5000,
  width: 800,
  height: 600,
  deviceScaleFactor: 1,
  isMobile: false,
  hasTouch: false,
  isLandscape: false,
  download: 1000,
  upload: 1000,
  latency: 25,
  name: 'Custom step',
  parameters: '{}',
  visible: true,
  properties: '{}',
  attributes: [{name: 'attribute', value: 'value'}],
} as const satisfies {readonly [A in Attribute]-?: unknown};

/** NaN if the text is no number. No field accepts that. */
function toNumber(text: string): number {
  return text.trim() ? Number(text) : Number.NaN;
}

/** Any other text stays as it is, so that the validator refuses it. */
function toBoolean(text: string): boolean | string {
  return ({true: true, false: false} as Record<string, boolean>)[text.trim()] ?? text;
}

/** Converts typed text to the value of a field or of one list element. */
export function parseInput(attribute: Attribute, text: string): JSONValue {
  const [example]: unknown[] = [defaultValues[attribute]].flat();
  return typeof example === 'number' ? toNumber(text) : typeof example === 'boolean' ? toBoolean(text) : text;
}

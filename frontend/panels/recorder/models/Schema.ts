/** The parts of a recorded flow. Recordings are stored and exported in exactly this form. */

export const StepType = Object.freeze({
  Click: 'click',
  DoubleClick: 'doubleClick',
  Hover: 'hover',
  Change: 'change',
  KeyDown: 'keyDown',
  KeyUp: 'keyUp',
  EmulateNetworkConditions: 'emulateNetworkConditions',
  Close: 'close',
  SetViewport: 'setViewport',
  Scroll: 'scroll',
  Navigate: 'navigate',
  CustomStep: 'customStep',
  WaitForElement: 'waitForElement',
  WaitForExpression: 'waitForExpression',
});
export type StepType = (typeof StepType)[keyof typeof StepType];

export const SelectorType = Object.freeze({
  CSS: 'css',
  ARIA: 'aria',
  Text: 'text',
  XPath: 'xpath',
  Pierce: 'pierce',
});
export type SelectorType = (typeof SelectorType)[keyof typeof SelectorType];

export const AssertedEventType = Object.freeze({Navigation: 'navigation'});
export type AssertedEventType = (typeof AssertedEventType)[keyof typeof AssertedEventType];

/** In a list, each part is looked up inside the element (or its shadow root) that the part before it found. */
export type Selector = string | string[];

export type PointerDeviceType = 'mouse' | 'pen' | 'touch';
export type PointerButton = 'primary' | 'auxiliary' | 'secondary' | 'back' | 'forward';
export type ComparisonOperator = '>=' | '==' | '<=';

export type JSONValue = string | number | boolean | null | JSONValue[] | {[key: string]: JSONValue};

export interface NavigationEvent {
  type: 'navigation';
  url?: string;
  title?: string;
}
export type AssertedEvent = NavigationEvent;

interface BaseStep {
  assertedEvents?: AssertedEvent[];
  /** In milliseconds. Overrides the recording's own. */
  timeout?: number;
  /** "main", or the URL of another page or of a frame in a process of its own. */
  target?: string;
}

interface StepInFrame extends BaseStep {
  /** Child indexes from the target's main frame to the one acted in. */
  frame?: number[];
}

interface StepOnElement extends StepInFrame {
  selectors: Selector[];
}

interface PointerAttributes {
  /** From the top left corner of the element, in CSS pixels. */
  offsetX: number;
  offsetY: number;
  /** Milliseconds between press and release. */
  duration?: number;
  deviceType?: PointerDeviceType;
  /** The primary one when absent. */
  button?: PointerButton;
}

export interface ClickStep extends StepOnElement, PointerAttributes {
  type: 'click';
}

export interface DoubleClickStep extends StepOnElement, PointerAttributes {
  type: 'doubleClick';
}

export interface HoverStep extends StepOnElement {
  type: 'hover';
}

export interface ChangeStep extends StepOnElement {
  type: 'change';
  value: string;
}

export interface KeyDownStep extends BaseStep {
  type: 'keyDown';
  key: string;
  /** Written while recording. It has no effect, and validation drops it. */
  frame?: number[];
}

export interface KeyUpStep extends BaseStep {
  type: 'keyUp';
  key: string;
  /** Written while recording. It has no effect, and validation drops it. */
  frame?: number[];
}

export interface EmulateNetworkConditionsStep extends BaseStep {
  type: 'emulateNetworkConditions';
  /** In bytes per second. -1 means no limit; offline if both are 0. */
  download: number;
  upload: number;
  /** Milliseconds. */
  latency: number;
}

export interface CloseStep extends BaseStep {
  type: 'close';
}

export interface SetViewportStep extends BaseStep {
  type: 'setViewport';
  width: number;
  height: number;
  deviceScaleFactor: number;
  isMobile: boolean;
  hasTouch: boolean;
  isLandscape: boolean;
}

/** Scrolls the element, or the window when there are no selectors. */
export interface ScrollStep extends StepInFrame {
  type: 'scroll';
  x?: number;
  y?: number;
  selectors?: Selector[];
}

export interface NavigateStep extends BaseStep {
  type: 'navigate';
  url: string;
}

export interface CustomStep extends StepInFrame {
  type: 'customStep';
  name: string;
  parameters?: JSONValue;
}

export interface WaitForElementStep extends StepOnElement {
  type: 'waitForElement';
  operator?: ComparisonOperator;
  count?: number;
  visible?: boolean;
  attributes?: Record<string, string>;
  properties?: Record<string, JSONValue>;
}

export interface WaitForExpressionStep extends StepInFrame {
  type: 'waitForExpression';
  expression: string;
}

export type Step =
  | ClickStep
  | DoubleClickStep
  | HoverStep
  | ChangeStep
  | KeyDownStep
  | KeyUpStep
  | EmulateNetworkConditionsStep
  | CloseStep
  | SetViewportStep
  | ScrollStep
  | NavigateStep
  | CustomStep
  | WaitForElementStep
  | WaitForExpressionStep;

export interface UserFlow {
  title: string;
  /** Time limit of every step, in milliseconds. */
  timeout?: number;
  /** An attribute of the page that selectors prefer; none when empty. */
  selectorAttribute?: string;
  steps: Step[];
}

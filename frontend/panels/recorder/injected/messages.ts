import type {PointerButton, PointerDeviceType, SelectorType} from '../models/Schema.ts';

/** Messages between the client in the page and the panel, sent as JSON texts. */

/** The functions of the page's isolated world that the client calls; the panel adds them. */
export type BindingName = 'addStep' | 'stopShortcut' | 'captureSelectors';

export interface StopShortcut {
  meta: boolean;
  ctrl: boolean;
  shift: boolean;
  alt: boolean;
  keyCode: number;
}

export interface SetupOptions {
  debug?: boolean;
  allowUntrustedEvents?: boolean;
  selectorTypesToRecord?: SelectorType[];
  selectorAttribute?: string;
  stopShortcuts?: StopShortcut[];
}

export interface KeyMessage {
  type: 'keyDown' | 'keyUp';
  key: string;
}

export interface ChangeMessage {
  type: 'change';
  selectors: string[][];
  value: string;
}

export interface ClickMessage {
  type: 'click' | 'doubleClick';
  selectors: string[][];
  duration?: number;
  button?: PointerButton;
  deviceType?: PointerDeviceType;
  offsetX: number;
  offsetY: number;
}

export type StepMessage = KeyMessage | ChangeMessage | ClickMessage | {type: 'beforeUnload'};

export interface CaptureMessage {
  selectors: string[][];
  offsetX: number;
  offsetY: number;
}

import {type LoggingConfig, parseJslog} from './LoggingConfig.ts';
import {parentProvider} from './parents.ts';

/** What is logged: an element, or any object that stands for something drawn elsewhere, such as a host menu's item. */
export type Loggable = WeakKey;

export interface LoggingState {
  readonly config: LoggingConfig;
  /** Unique in the session. */
  readonly veid: number;
  parent: LoggingState | null;
  impressionLogged: boolean;
  /** Its listeners are attached. */
  processed: boolean;
  /** The inspection overlay is attached. */
  processedForDebugging: boolean;
  /** The visible part when its impression or last resize was logged. */
  size: DOMRectReadOnly;
  /** Of a select: it has been opened, which shows its options. */
  selectOpen: boolean;
  /** The kind of a change that is not logged yet. */
  pendingChangeContext: string | null;
}

const states = new WeakMap<Loggable, LoggingState>();
let lastId = 0;

export function getLoggingState(loggable: Loggable): LoggingState | null {
  return states.get(loggable) ?? null;
}

/** From now on, both loggables have the state of the first, which is returned if there is one. */
export function shareLoggingState(from: Loggable, to: Loggable): LoggingState | null {
  const state = states.get(from);
  if (state) {
    states.set(to, state);
  }
  return state ?? null;
}

export function getOrMakeLoggingState(
  loggable: Loggable,
  config: LoggingConfig,
  parent: LoggingState | null,
): LoggingState {
  let state = states.get(loggable);
  if (!state) {
    state = {
      config,
      veid: ++lastId,
      parent,
      impressionLogged: false,
      processed: false,
      processedForDebugging: false,
      size: new DOMRectReadOnly(),
      selectOpen: false,
      pendingChangeContext: null,
    };
    states.set(loggable, state);
  } else if (parent && parent !== state.parent && parent !== state && !isLogicalAncestor(state, parent)) {
    state.parent = parent;
  }
  return state;
}

/** The state of an element that carries `jslog`, below the nearest such ancestor or what its parent provider names. */
export function stateOfElement(element: Element, scanParent: Element | null): LoggingState {
  const config = states.get(element)?.config ?? parseJslog(element.getAttribute('jslog') ?? '');
  const provider = config.parent && parentProvider(config.parent);
  const parent = (provider && nearestLoggable(provider(element))) || scanParent;
  const parentState = parent && parent !== element ? (states.get(parent) ?? stateOfElement(parent, null)) : null;
  return getOrMakeLoggingState(element, config, parentState);
}

export function isLogicalAncestor(ancestor: LoggingState | null, state: LoggingState | null): boolean {
  for (let parent = state?.parent; parent; parent = parent.parent) {
    if (parent === ancestor) {
      return true;
    }
  }
  return false;
}

function nearestLoggable(start: Element | null | undefined): Element | null {
  for (let element = start; element; ) {
    if (element.hasAttribute('jslog')) {
      return element;
    }
    const root = element.parentElement ? null : element.getRootNode();
    element = element.parentElement ?? (root instanceof ShadowRoot ? root.host : null);
  }
  return null;
}

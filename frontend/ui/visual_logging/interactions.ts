import {InspectorFrontendHostInstance as host} from '#core/host/InspectorFrontendHost.ts';
import {hashCode} from '#core/platform/StringUtilities.ts';
import {mirrorImpressions, mirrorInteraction} from './debugMirror.ts';
import {getLoggingState, type Loggable, type LoggingState} from './LoggingState.ts';
import {session} from './session.ts';

/** The host gets numbers in place of texts. */
const contextForHost = (context: string): number => (/^\d+$/.test(context) ? Number(context) : hashCode(context));

export function logImpressions(states: readonly LoggingState[]): void {
  if (!states.length) {
    return;
  }
  const impressions = states.map(({veid, config, parent, size}) => ({
    id: veid,
    type: config.ve,
    ...(config.context && {context: contextForHost(config.context)}),
    ...(parent && {parent: parent.veid}),
    width: Math.round(size.width),
    height: Math.round(size.height),
  }));
  host.recordImpression({impressions});
  mirrorImpressions(states);
}

/** Logs a click that did not arrive as one on the element itself, as an item chosen in a host-drawn menu. */
export function logClick(loggable: Loggable, event: Event, {doubleClick = false} = {}): void {
  const mouseButton = event instanceof MouseEvent ? event.button : 0;
  void session()?.clickLogThrottler.schedule(() => {
    const state = getLoggingState(loggable);
    if (state) {
      host.recordClick({veid: state.veid, mouseButton, doubleClick});
      mirrorInteraction('Click', state, {mouseButton, doubleClick});
    }
  });
}

/** Logs a key press; without a loggable, a global shortcut. The context names the action it ran. */
export function logKeyDown(loggable: Loggable | null, _event: Event, context?: string): void {
  void session()?.keyboardLogThrottler.schedule(() => {
    const state = loggable && getLoggingState(loggable);
    if (loggable && !state) {
      return;
    }
    host.recordKeyDown({...(state && {veid: state.veid}), ...(context && {context: contextForHost(context)})});
    mirrorInteraction('KeyDown', state, context ? {context} : {});
  });
}

/** Logs that the pointer rests on the element; leaving it earlier takes this back. */
export function logHover(loggable: Loggable): void {
  const log = (): void => {
    const state = getLoggingState(loggable);
    if (state) {
      host.recordHover({veid: state.veid});
      mirrorInteraction('Hover', state);
    }
  };
  void session()?.hoverLogThrottler.schedule(log, 'Delayed');
}

export function cancelHover(): void {
  void session()?.hoverLogThrottler.schedule(() => {}, 'AsSoonAsPossible');
}

const MIN_DRAG_DISTANCE = 4;
let drag: {element: Element; x: number; y: number} | null = null;

export function startDrag(element: Element, {clientX: x, clientY: y}: MouseEvent): void {
  // The innermost element that asks for drags comes last.
  drag = {element, x, y};
}

/** Logs the drag when the pointer has really moved. */
export function endDrag({clientX, clientY}: MouseEvent): void {
  const ended = drag;
  drag = null;
  const distance = ended ? Math.round(Math.hypot(clientX - ended.x, clientY - ended.y)) : 0;
  if (!ended || distance < MIN_DRAG_DISTANCE) {
    return;
  }
  void session()?.dragLogThrottler.schedule(() => {
    const state = getLoggingState(ended.element);
    if (state) {
      host.recordDrag({veid: state.veid, distance});
      mirrorInteraction('Drag', state, {distance});
    }
  });
}

const pendingChanges = new Set<Element>();

/** Consecutive keystrokes of one kind are logged as one change, when the kind changes or the editing ends. */
export function noteChange(element: Element, context: string): void {
  const state = getLoggingState(element);
  if (state) {
    if (state.pendingChangeContext && state.pendingChangeContext !== context) {
      logChange(element);
    }
    state.pendingChangeContext = context;
    pendingChanges.add(element);
  }
}

export function hasPendingChange(element: Element): boolean {
  return pendingChanges.has(element);
}

export function logChange(element: Element): void {
  pendingChanges.delete(element);
  const state = getLoggingState(element);
  if (state) {
    const context = state.pendingChangeContext;
    state.pendingChangeContext = null;
    host.recordChange({veid: state.veid, ...(context && {context: contextForHost(context)})});
    mirrorInteraction('Change', state, context ? {context} : {});
  }
}

/** Logs the pending change first, so that its consequences come after it. */
export function logPendingChanges(): void {
  for (const element of pendingChanges) {
    logChange(element);
  }
}

/** Logs a new size; an empty rectangle marks the loggable as gone. */
export function logResize(loggable: Loggable, size: DOMRectReadOnly): void {
  const state = getLoggingState(loggable);
  if (state && session()) {
    state.size = size;
    const [width, height] = [Math.round(size.width), Math.round(size.height)];
    host.recordResize({veid: state.veid, width, height});
    mirrorInteraction('Resize', state, {width, height});
  }
}

export function logSettingAccess(name: string, value: string | number | boolean): void {
  const numeric = typeof value === 'string' ? contextForHost(value) : Number(value);
  host.recordSettingAccess({name: contextForHost(name), value: numeric});
  mirrorInteraction('SettingAccess', null, {name, value});
}

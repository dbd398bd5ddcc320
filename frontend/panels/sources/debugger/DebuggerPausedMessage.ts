/*
 * Turns the details of a pause into a title with an optional detail and tooltip, and shows them in
 * an element with its own shadow root. describePause() picks the text by the pause reason; reasons
 * without a text of their own end in a check for a breakpoint at the top call frame. Both finding
 * the text and hiding it take time, so render() numbers its calls and drops a result that a later
 * call has overtaken. A null message leaves the element empty although the program is paused.
 */
import {Linkifier} from '#core/common/registration/Linkifier.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {DOMDebuggerManager} from '#core/sdk/dom_debugger/DOMDebuggerManager.ts';
import {EventBreakpointsManager} from '#core/sdk/dom_debugger/EventBreakpointsManager.ts';
import {DOMDebuggerModel} from '#core/sdk/ids.ts';
import type {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {BreakpointTypeNouns, getLocalizedBreakpointName} from './CategorizedBreakpointL10n.ts';
import styles from './debuggerPausedMessage.css?inline';

const UIStrings = {
  /** @example {node removal} PH1 */
  pausedOnS: 'Paused on {PH1}',
  /** @example {ul} PH1 */
  childSAdded: 'Child added to {PH1}',
  /** @example {ul} PH1 */
  descendantSAdded: 'Descendant added to {PH1}',
  /** @example {li} PH1 */
  descendantSRemoved: 'Descendant {PH1} removed',
  descendantRemoved: 'Descendant removed',
  /** @example {0x0500} PH1 */
  webglErrorFiredS: 'WebGL error fired ({PH1})',
  /** @example {script-src 'self'} PH1 */
  scriptBlockedDueToContent: 'Script blocked by the Content Security Policy directive: {PH1}',
  pausedOnEventListener: 'Paused on event listener',
  pausedOnXhrOrFetch: 'Paused on XHR or fetch',
  pausedOnException: 'Paused on exception',
  pausedOnPromiseRejection: 'Paused on promise rejection',
  pausedOnAssertion: 'Paused on assertion',
  pausedOnDebuggedFunction: 'Paused on debugged function',
  pausedBeforePotentialOutofmemory: 'Paused before running out of memory',
  pausedOnCspViolation: 'Paused on CSP violation',
  trustedTypeSinkViolation: 'Trusted Type sink violation',
  trustedTypePolicyViolation: 'Trusted Type policy violation',
  pausedOnBreakpoint: 'Paused on breakpoint',
  debuggerPaused: 'Debugger paused',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/DebuggerPausedMessage', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Pause reasons that render() marks with the error style and the cross icon. The others get the
 * info icon, CSP violations included.
 */
const ERROR_REASONS = new Set(['exception', 'promiseRejection', 'assert', 'OOM']);
/** A step pauses again sooner. The message stays until then, so that the panes below it don't jump. */
const HIDE_DELAY = 100;

/**
 * Without a tooltip, render() uses the text of the detail. An empty tooltip counts as given and is
 * kept.
 */
interface Message {
  title: string;
  detail?: string | Node;
  tooltip?: string;
}

type AuxData = Partial<Record<string, string>>;

/** Says why the current target is paused. */
export class DebuggerPausedMessage {
  readonly #element = document.createElement('div');
  readonly #content: HTMLElement;
  /**
   * Number of the latest render() call. A call compares it with its own number after waiting, to
   * find out whether it is outdated.
   */
  #lastRender = 0;

  constructor() {
    this.#element.classList.add('paused-message', 'flex-none');
    this.#element.setAttribute('jslog', `${VisualLogging.dialog('debugger-paused')}`);
    // A polite live region lets a screen reader announce a new message once it is idle, without
    // moving the focus.
    ARIAUtils.markAsPoliteLiveRegion(this.#element, false);
    this.#content = createShadowRootWithCoreStyles(this.#element, {cssFile: styles}).createChild('div');
  }

  get element(): HTMLElement {
    return this.#element;
  }

  /**
   * Passing null for the details hides the message, after the delay. If call 1 hides and call 2
   * brings the details of the next step 30 ms later, call 1 wakes up to find 2 in #lastRender and
   * leaves the element alone.
   */
  async render(
    details: DebuggerPausedDetails | null,
    binding: DebuggerWorkspaceBinding,
    breakpoints: BreakpointManager,
  ): Promise<void> {
    const render = ++this.#lastRender;
    const message = details
      ? await describePause(details, binding, breakpoints)
      : await new Promise<null>(resolve => setTimeout(resolve, HIDE_DELAY, null));
    if (render !== this.#lastRender) {
      return;
    }
    // Clearing waits until the new message is ready, so the old one stays visible until then. The
    // styles sit beside this inner element in the shadow root and survive.
    this.#content.replaceChildren();
    if (!details || !message) {
      return;
    }
    const isError = ERROR_REASONS.has(details.reason);
    const status = this.#content.createChild('div', 'paused-status');
    status.classList.toggle('error-reason', isError);
    status
      .createChild('div', 'status-main')
      .append(Icon.create(isError ? 'cross-circle-filled' : 'info'), message.title);
    // An empty string is skipped too, for instance when an event has no known name, so that no
    // blank second line appears.
    if (message.detail) {
      const detail = status.createChild('div', 'status-sub monospace');
      detail.append(message.detail);
      Tooltip.install(detail, message.tooltip ?? detail.textContent);
    }
  }
}

/** Returns the whole text when it has no stack, as for a thrown string. */
export function descriptionWithoutStack(description: string): string {
  // Looks for the first line that is indented and starts with "at". "Error: x", a line break and "
  // at f (a.js:1:2)" give "Error: x"; a message of several lines keeps those before the first
  // frame.
  const stack = description.search(/\r?\n\s+at\s/);
  return stack < 0 ? description : description.slice(0, stack);
}

/**
 * Resolves to null when there is nothing to show: a DOM change that can't be resolved, an unknown
 * violation type, or a pause without call frames.
 */
export async function describePause(
  details: DebuggerPausedDetails,
  binding: DebuggerWorkspaceBinding,
  breakpoints: BreakpointManager,
): Promise<Message | null> {
  const data = (details.auxData ?? {}) as AuxData;
  const thrown = (title: string): Message => {
    // An Error's description holds its stack as well. The detail drops the stack, while the
    // tooltip keeps the full text. With neither a description nor a value, both are empty.
    const description = String(data.description ?? data.value ?? '');
    return {title: i18nString(title), detail: descriptionWithoutStack(description), tooltip: description};
  };
  switch (details.reason) {
    case 'DOM':
      return describeDOMChange(details);
    case 'EventListener':
      return {title: i18nString(UIStrings.pausedOnEventListener), detail: describeEvent(data)};
    case 'XHR':
      return {title: i18nString(UIStrings.pausedOnXhrOrFetch), detail: data.url};
    case 'exception':
      return thrown(UIStrings.pausedOnException);
    case 'promiseRejection':
      return thrown(UIStrings.pausedOnPromiseRejection);
    case 'assert':
      return {title: i18nString(UIStrings.pausedOnAssertion)};
    case 'debugCommand':
      return {title: i18nString(UIStrings.pausedOnDebuggedFunction)};
    case 'OOM':
      return {title: i18nString(UIStrings.pausedBeforePotentialOutofmemory)};
    case 'CSPViolation':
      // Without a violation type, control leaves the switch and goes on to the breakpoint check
      // below, as it does for reasons that have no case.
      if (data.violationType) {
        return describeViolation(data.violationType);
      }
  }
  const [top] = details.callFrames;
  if (!top) {
    console.warn('ScriptsPanel paused, but callFrames.length is zero.');
    return null;
  }
  const location = await binding.rawLocationToUILocation(top.location());
  // The pause may not name a breakpoint although one is set at the place where it stopped, for
  // instance when a step ends there. Hence the second lookup by location, which is skipped if the
  // location has no counterpart in the UI.
  const isOnBreakpoint =
    breakpoints.hitBreakpoints(details).length > 0 || (location && breakpoints.findBreakpoint(location));
  return {title: i18nString(isOnBreakpoint ? UIStrings.pausedOnBreakpoint : UIStrings.debuggerPaused)};
}

function describeViolation(type: string): Message | null {
  const detail = {
    'trustedtype-sink-violation': UIStrings.trustedTypeSinkViolation,
    'trustedtype-policy-violation': UIStrings.trustedTypePolicyViolation,
  }[type];
  return detail ? {title: i18nString(UIStrings.pausedOnCspViolation), detail: i18nString(detail)} : null;
}

/**
 * The order matters: the two instrumentation events that carry extra data come first, then
 * instrumentation in general, then DOM events. If the extra data is absent, the first two are
 * looked up like the rest. An event that nobody knows gives an empty string.
 */
function describeEvent(data: AuxData): string {
  const {eventName, targetName, webglErrorName, directiveText} = data;
  if (eventName === 'instrumentation:webglErrorFired' && webglErrorName) {
    // Keeps just the hexadecimal code if there is one: a name that contains "0x0500" gives
    // "0x0500". Otherwise the whole name is shown.
    return i18nString(UIStrings.webglErrorFiredS, {PH1: /0x[0-9a-f]+/i.exec(webglErrorName)?.[0] ?? webglErrorName});
  }
  if (eventName === 'instrumentation:scriptBlockedByCSP' && directiveText) {
    return i18nString(UIStrings.scriptBlockedDueToContent, {PH1: directiveText});
  }
  const instrumentation = EventBreakpointsManager.instance().resolveEventListenerBreakpoint({eventName});
  if (instrumentation) {
    return getLocalizedBreakpointName(instrumentation.name);
  }
  const name = DOMDebuggerManager.instance().resolveEventListenerBreakpoint({eventName, targetName})?.name ?? '';
  // A target "button" and a listener name "click" give "button.click"; without a target it is just
  // "click".
  return name && targetName ? `${targetName}.${name}` : name;
}

async function describeDOMChange({debuggerModel, auxData}: DebuggerPausedDetails): Promise<Message | null> {
  // The lookup needs the DOM debugger model of the target that paused, because it resolves the
  // data to nodes. No data, no such model or no match each lead to null.
  const change = auxData && debuggerModel.target().model(DOMDebuggerModel)?.resolveDOMBreakpointData(auxData);
  if (!change) {
    return null;
  }
  const {type, node, targetNode, insertion} = change;
  const detail = document.createDocumentFragment();
  // The node that has the breakpoint comes first. A second line follows if the change happened at
  // another node or below this one.
  detail.append(await Linkifier.linkify(node));
  if (targetNode) {
    // For an insertion, the browser names the parent. The new node isn't in the tree yet.
    const added = targetNode === node ? UIStrings.childSAdded : UIStrings.descendantSAdded;
    const link = await Linkifier.linkify(targetNode);
    // The placeholder is filled with a link element instead of text, so the node stays clickable
    // inside the translated sentence.
    const text = i18n.getFormatLocalizedString(str_, insertion ? added : UIStrings.descendantSRemoved, {PH1: link});
    detail.append(document.createElement('br'), text);
  } else if (type === 'subtree-modified' && !insertion) {
    // The browser may announce the removal before the pause; then the node is no longer known.
    detail.append(document.createElement('br'), i18nString(UIStrings.descendantRemoved));
  }
  // A type without a noun is shown as it is. The empty tooltip stops render() from falling back on
  // the combined text of the links.
  return {
    title: i18nString(UIStrings.pausedOnS, {PH1: BreakpointTypeNouns.get(type)?.() ?? type}),
    detail,
    tooltip: '',
  };
}

/*
 * Keeps one shared set of instrumentation breakpoints and passes the enabled ones to targets as
 * they appear. The catalogue is expanded into breakpoint objects when the manager is created, and
 * the manager then observes the models that can carry them. A breakpoint sends its own state to a
 * model, so nothing is stored per target here. When a pause arrives, its event name leads back to
 * the breakpoint.
 */
import {EventBreakpointsModel} from '#core/sdk/ids.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Category} from './CategorizedBreakpoint.ts';
import {InstrumentationBreakpoint} from './InstrumentationBreakpoint.ts';

/**
 * The names are split at whitespace, line breaks included, so a name can't contain a space, and a
 * space at either end of a text would yield an empty name.
 */
const CATALOGUE: Array<[Category, eventNames: string]> = [
  [
    'auction-worklet',
    `beforeBidderWorkletBiddingStart beforeBidderWorkletReportingStart beforeSellerWorkletScoringStart
    beforeSellerWorkletReportingStart`,
  ],
  ['animation', 'requestAnimationFrame cancelAnimationFrame requestAnimationFrame.callback'],
  ['canvas', 'canvasContextCreated webglErrorFired webglWarningFired'],
  ['geolocation', 'Geolocation.getCurrentPosition Geolocation.watchPosition'],
  ['notification', 'Notification.requestPermission'],
  ['parse', 'Element.setInnerHTML Document.write'],
  ['script', 'scriptFirstStatement scriptBlockedByCSP'],
  ['shared-storage-worklet', 'sharedStorageWorkletScriptFirstStatement'],
  ['timer', 'setTimeout clearTimeout setTimeout.callback setInterval clearInterval setInterval.callback'],
  ['window', 'DOMWindow.close'],
  ['web-audio', 'audioContextCreated audioContextClosed audioContextResumed audioContextSuspended'],
];

let instance: EventBreakpointsManager | undefined;

/** The instrumentation breakpoints. They apply to all targets, including later ones. */
export class EventBreakpointsManager implements SDKModelObserver<EventBreakpointsModel> {
  readonly #breakpoints = CATALOGUE.flatMap(([category, names]) =>
    names.split(/\s+/).map(name => new InstrumentationBreakpoint(category, name)),
  );

  private constructor() {
    TargetManager.instance().observeModels(EventBreakpointsModel, this);
  }

  static instance({forceNew = false} = {}): EventBreakpointsManager {
    if (!instance || forceNew) {
      instance = new EventBreakpointsManager();
    }
    return instance;
  }

  eventListenerBreakpoints(): InstrumentationBreakpoint[] {
    // A copy, so that callers can't change the list, though they share the breakpoints in it.
    return this.#breakpoints.slice();
  }

  /** The breakpoint that caused a pause with these details. */
  resolveEventListenerBreakpoint({eventName}: {eventName?: string}): InstrumentationBreakpoint | null {
    // "instrumentation:setTimeout" finds the breakpoint named "setTimeout"; a missing or unknown
    // name gives null.
    return (
      this.#breakpoints.find(({name}) => eventName === InstrumentationBreakpoint.instrumentationPrefix + name) ?? null
    );
  }

  modelAdded(model: EventBreakpointsModel): void {
    for (const breakpoint of this.#breakpoints.filter(candidate => candidate.enabled())) {
      breakpoint.updateOnModel(model);
    }
  }

  modelRemoved(): void {}
}

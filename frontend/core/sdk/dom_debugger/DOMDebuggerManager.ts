/*
 * Holds one shared set of breakpoints and copies their state to the debugger model of each target.
 * Changes to request breakpoints go to the existing models at once, and `modelAdded` replays what
 * is enabled to a model that appears later. Of the three kinds, this class writes only the request
 * breakpoints to settings. For a pause on an event, it finds the matching breakpoint by event and
 * target name.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {DOMDebuggerModel} from '#core/sdk/ids.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Category} from './CategorizedBreakpoint.ts';
import {CSPViolationBreakpoint} from './CSPViolationBreakpoint.ts';
import {EventListenerBreakpoint} from './EventListenerBreakpoint.ts';

/**
 * An event may occur in several rows, and each occurrence becomes a breakpoint of its own. `load`,
 * for example, is listed for `*` and for `xmlhttprequest`, so the two can be enabled separately.
 */
const CATALOGUE: Array<[Category, targetNames: string, eventNames: string]> = [
  [
    'media',
    'audio video',
    `play pause playing canplay canplaythrough seeking seeked timeupdate ended ratechange durationchange volumechange
    loadstart progress suspend abort error emptied stalled loadedmetadata loadeddata waiting`,
  ],
  ['picture-in-picture', 'video', 'enterpictureinpicture leavepictureinpicture'],
  ['picture-in-picture', 'PictureInPictureWindow', 'resize'],
  ['picture-in-picture', 'documentPictureInPicture', 'enter'],
  ['clipboard', '*', 'copy cut paste beforecopy beforecut beforepaste'],
  [
    'control',
    '*',
    'resize scroll scrollend scrollsnapchange scrollsnapchanging zoom focus blur select change submit reset',
  ],
  ['device', '*', 'deviceorientation devicemotion'],
  [
    'dom-mutation',
    '*',
    `DOMActivate DOMFocusIn DOMFocusOut DOMAttrModified DOMCharacterDataModified DOMNodeInserted
    DOMNodeInsertedIntoDocument DOMNodeRemoved DOMNodeRemovedFromDocument DOMSubtreeModified DOMContentLoaded`,
  ],
  ['drag-drop', '*', 'drag dragstart dragend dragenter dragover dragleave drop'],
  ['keyboard', '*', 'keydown keyup keypress input'],
  [
    'load',
    '*',
    `load beforeunload unload abort error hashchange popstate navigate navigatesuccess navigateerror currentchange
    navigateto navigatefrom finish dispose`,
  ],
  [
    'mouse',
    '*',
    `auxclick click dblclick mousedown mouseup mouseover mousemove mouseout mouseenter mouseleave mousewheel wheel
    contextmenu`,
  ],
  [
    'pointer',
    '*',
    `pointerover pointerout pointerenter pointerleave pointerdown pointerup pointermove pointercancel gotpointercapture
    lostpointercapture pointerrawupdate`,
  ],
  ['touch', '*', 'touchstart touchmove touchend touchcancel'],
  ['worker', '*', 'message messageerror'],
  [
    'xhr',
    'xmlhttprequest xmlhttprequestupload',
    'readystatechange load loadstart loadend abort error progress timeout',
  ],
];

/**
 * A function rather than a constant, so that each call sees the models that exist at that moment.
 */
const allModels = () => TargetManager.instance().models(DOMDebuggerModel);

let instance: DOMDebuggerManager | undefined;

/**
 * The breakpoints on requests, event listeners and policy violations. They apply to all targets, including later ones.
 */
export class DOMDebuggerManager implements SDKModelObserver<DOMDebuggerModel> {
  readonly #savedXHRBreakpoints = Settings.instance().createListSetting<{url: string; enabled: boolean}>(
    'xhr-breakpoints',
    {url: 'string', enabled: 'boolean'},
    'Local',
  );
  /**
   * Must stay below the setting, because fields are initialised in order. If a URL was saved
   * twice, the later entry wins.
   */
  readonly #xhrBreakpoints = new Map(this.#savedXHRBreakpoints.get().map(({url, enabled}) => [url, enabled]));
  readonly #cspBreakpoints = ['trustedtype-sink-violation', 'trustedtype-policy-violation'].map(
    type => new CSPViolationBreakpoint('trusted-type-violation', type),
  );
  /**
   * Event names are split at any run of white space because the longer lists contain line breaks.
   * Target names must be separated by exactly one space.
   */
  readonly #listenerBreakpoints = CATALOGUE.flatMap(([category, targetNames, names]) =>
    names.split(/\s+/).map(name => new EventListenerBreakpoint(name, targetNames.split(' '), category)),
  );

  private constructor() {
    // The fields above are already initialised here, so `modelAdded` can use them as soon as it is
    // called.
    TargetManager.instance().observeModels(DOMDebuggerModel, this);
  }

  static instance({forceNew = false} = {}): DOMDebuggerManager {
    if (!instance || forceNew) {
      // A forced new instance reads the request breakpoints from the settings again and creates
      // new objects for the others.
      instance = new DOMDebuggerManager();
    }
    return instance;
  }

  cspViolationBreakpoints(): CSPViolationBreakpoint[] {
    // The array is a copy, but the breakpoints in it are the shared objects.
    return this.#cspBreakpoints.slice();
  }

  updateCSPViolationBreakpoints(): void {
    for (const model of allModels()) {
      this.#sendCSPBreakpoints(model);
    }
  }

  #sendCSPBreakpoints({agent}: DOMDebuggerModel): void {
    // The list is sent whole, so a type is switched off by leaving it out. With both disabled, an
    // empty list is sent.
    const violationTypes = this.#cspBreakpoints
      .filter(breakpoint => breakpoint.enabled())
      .map(breakpoint => breakpoint.type());
    void agent.invoke_setBreakOnCSPViolation({violationTypes});
  }

  eventListenerBreakpoints(): EventListenerBreakpoint[] {
    return this.#listenerBreakpoints.slice();
  }

  /**
   * The breakpoint that caused a pause with these details. One for this particular target has priority over one for all
   * targets.
   */
  resolveEventListenerBreakpoint({
    eventName,
    targetName = '*',
  }: {
    eventName?: string;
    targetName?: string;
  }): EventListenerBreakpoint | null {
    // The event name must carry the listener prefix, as in `listener:click`. Without an event name
    // nothing matches, and the result is null.
    const candidates = this.#listenerBreakpoints.filter(
      ({name}) => eventName === EventListenerBreakpoint.listener + name,
    );
    const isFor = (wanted: string) => (breakpoint: EventListenerBreakpoint) =>
      breakpoint.eventTargetNames.some(name => name.toLowerCase() === wanted.toLowerCase());
    // `resize` on `PictureInPictureWindow` finds the row for that target, in upper or lower case.
    // On `Window` it falls back to the `*` row in `control`. `play` on `Window` has neither and
    // gives null.
    return candidates.findLast(isFor(targetName)) ?? candidates.find(isFor('*')) ?? null;
  }

  /** Maps parts of URLs to whether their breakpoint is enabled. An empty text matches every request. */
  xhrBreakpoints(): Map<string, boolean> {
    // This is the live map. Changes made directly to it are neither sent nor saved, so use the
    // methods below.
    return this.#xhrBreakpoints;
  }

  addXHRBreakpoint(url: string, enabled: boolean): void {
    this.toggleXHRBreakpoint(url, enabled);
  }

  toggleXHRBreakpoint(url: string, enabled: boolean): void {
    // Send before updating the map: `#sendXHRBreakpoint` looks up the previous state there. If
    // `false` were stored first, the removal would be skipped.
    this.#sendXHRBreakpoint(url, enabled);
    this.#xhrBreakpoints.set(url, enabled);
    this.#saveXHRBreakpoints();
  }

  removeXHRBreakpoint(url: string): void {
    // Here, too, the map must still hold the old state while the removal is sent.
    this.#sendXHRBreakpoint(url, false);
    this.#xhrBreakpoints.delete(url);
    this.#saveXHRBreakpoints();
  }

  #sendXHRBreakpoint(url: string, enabled: boolean): void {
    for (const {agent} of allModels()) {
      if (enabled) {
        void agent.invoke_setXHRBreakpoint({url});
      } else if (this.#xhrBreakpoints.get(url)) {
        // Reached only if the URL was enabled until now. For a disabled or unknown URL there is
        // nothing to remove.
        void agent.invoke_removeXHRBreakpoint({url});
      }
    }
  }

  #saveXHRBreakpoints(): void {
    this.#savedXHRBreakpoints.set(Array.from(this.#xhrBreakpoints, ([url, enabled]) => ({url, enabled})));
  }

  modelAdded(model: DOMDebuggerModel): void {
    for (const [url, enabled] of this.#xhrBreakpoints) {
      if (enabled) {
        void model.agent.invoke_setXHRBreakpoint({url});
      }
    }
    for (const breakpoint of this.#listenerBreakpoints.filter(candidate => candidate.enabled())) {
      breakpoint.updateOnModel(model);
    }
    // Unlike the two loops above, this sends a request even if nothing is enabled.
    this.#sendCSPBreakpoints(model);
  }

  /**
   * No state is kept per model, so there is nothing to clean up.
   */
  modelRemoved(): void {}
}

import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {TraceFile} from '#models/trace/types/File.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {traceOfProfile} from '../files/TimelineLoader.ts';
import {
  type RecordingOptions,
  SUSPEND_REASON,
  TimelineController,
  type TimelineControllerClient,
  targetGoneMessage,
} from './TimelineController.ts';
import {UIRorezuvuController} from './UIRorezuvuController.ts';
import {isUiRorEzuvu} from './UIRorezuvuUtils.ts';

const UIStrings = {
  noRootTarget: 'Could not load root target.',
  noPrimaryPageTarget: 'Could not load primary page target.',
  noResourceModel: 'Could not load resourceModel',
  unexpectedNavigation: 'Unexpected navigation to {PH1}',
  noNodeTarget: 'Could not load any Node target.',
  noProfile: 'The target did not return a profile.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/recording/Recordings', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const BLANK_PAGE = 'about:blank';
/** How the browser says that an address leads to no document, or that another load began before it came. */
const NO_DOCUMENT = 'net::ERR_ABORTED';
/** In milliseconds. */
const RECORDING_AFTER_LOAD = 5000;
const TARGET_PATIENCE = 5000;

/** One recording from its start to its trace. Both may throw; `dispose` leaves the targets as they were in any case. */
export interface Recording {
  /** Whether the ids in its trace are those of the live targets. */
  readonly isFresh: boolean;
  /** For the profile of one VM. */
  readonly profiledTarget?: Target;
  start(): Promise<void>;
  /** Settles at the latest when the target has ended the recording by itself. `stop` then gives what there is. */
  untilOver(): Promise<void>;
  stop(): Promise<TraceFile>;
  /** The events that can still be saved after a failure. */
  eventsSoFar(): readonly Event[];
  /** `isTakenOver` tells that the target is sending another trace, which must not be cut off. */
  dispose(isTakenOver?: boolean): Promise<void>;
}

/** Right after the start the targets are still on their way. Gives up in time, and the recording then says why. */
export async function untilTargetsAreThere(isNode: boolean): Promise<void> {
  const manager = TargetManager.instance();
  const arrival = Promise.withResolvers<void>();
  const observer = {
    targetAdded(): void {
      if (isNode ? manager.targets().some(target => target.type() === 'node') : manager.primaryPageTarget()) {
        arrival.resolve();
      }
    },
    targetRemoved(): void {},
  };
  // Tells of those that are there already, too.
  manager.observeTargets(observer);
  const timer = setTimeout(arrival.resolve, TARGET_PATIENCE);
  await arrival.promise;
  clearTimeout(timer);
  manager.unobserveTargets(observer);
}

function tracedTargets(): [root: Target, page: Target] {
  const manager = TargetManager.instance();
  const [root, page] = [manager.rootTarget(), manager.primaryPageTarget()];
  if (!root || !page) {
    throw new Error(i18nString(root ? UIStrings.noPrimaryPageTarget : UIStrings.noRootTarget));
  }
  return [root, page];
}

/**
 * A trace of the page. With `onLoaded` the page is loaded anew from a blank one, and that is called once it has
 * settled.
 */
export class TraceRecording implements Recording {
  readonly isFresh = true;
  readonly #page: Target;
  readonly #controller: TimelineController;
  readonly #options: RecordingOptions;
  readonly #onLoaded?: () => void;
  /** Where the page has to go back to, while it is away. */
  #returnAddress: string | null = null;
  #endWatchingLeave?: () => void;
  #stopTimer?: ReturnType<typeof setTimeout>;

  constructor(client: TimelineControllerClient, options: RecordingOptions, onLoaded?: () => void) {
    const [root, page] = tracedTargets();
    this.#page = page;
    this.#controller = new (isUiRorEzuvu() ? UIRorezuvuController : TimelineController)(root, page, client);
    this.#options = options;
    this.#onLoaded = onLoaded;
  }

  async start(): Promise<void> {
    if (this.#onLoaded) {
      await this.#leavePage();
    }
    await this.#controller.startRecording(this.#options);
    if (this.#onLoaded) {
      this.#page.model(ResourceTreeModel)?.addEventListener('Load', this.#onLoad);
      void this.#returnToPage();
    }
  }

  /** Otherwise the trace would begin with the end of the old document. */
  async #leavePage(): Promise<void> {
    const tree = this.#page.model(ResourceTreeModel);
    if (!tree) {
      throw new Error(i18nString(UIStrings.noResourceModel));
    }
    // The history knows the fragment too, and what the page has made of its address since it was loaded.
    const history = await tree.navigationHistory();
    const address = history?.entries[history.currentIndex]?.url ?? this.#page.inspectedURL();
    const arrival = Promise.withResolvers<string>();
    const listener = tree.addEventListener('PrimaryPageChanged', ({data}) => arrival.resolve(data.frame.url));
    this.#endWatchingLeave = tree.returnIfLeft(address);
    try {
      const response = await tree.navigate(BLANK_PAGE);
      const error = response.getError() ?? response.errorText;
      if (error) {
        throw new Error(error);
      }
      this.#returnAddress = address;
      const url = await arrival.promise;
      if (url !== BLANK_PAGE) {
        throw new Error(i18nString(UIStrings.unexpectedNavigation, {PH1: url}));
      }
    } finally {
      removeEventListeners([listener]);
    }
  }

  /** If somebody reloads the blank page meanwhile, that ends the way back, which then begins again. */
  async #returnToPage(): Promise<void> {
    this.#endWatchingLeave?.();
    const tree = this.#page.model(ResourceTreeModel);
    const address = this.#returnAddress;
    if (!tree || address === null) {
      return;
    }
    this.#returnAddress = null;
    const arrival = tree.once('PrimaryPageChanged');
    const {errorText} = await tree.navigate(address);
    if (errorText === NO_DOCUMENT && (await arrival).frame.url === BLANK_PAGE) {
      this.#returnAddress = address;
      await this.#returnToPage();
    }
  }

  /** A page that goes on to another gets the full time from that one's load. */
  readonly #onLoad = (): void => {
    clearTimeout(this.#stopTimer);
    this.#stopTimer = setTimeout(this.#onLoaded!, RECORDING_AFTER_LOAD);
  };

  untilOver(): Promise<void> {
    return this.#controller.untilOver();
  }

  stop(): Promise<TraceFile> {
    return this.#controller.stopRecording();
  }

  eventsSoFar(): readonly Event[] {
    return this.#controller.events;
  }

  async dispose(isTakenOver = false): Promise<void> {
    clearTimeout(this.#stopTimer);
    this.#page.model(ResourceTreeModel)?.removeEventListener('Load', this.#onLoad);
    void this.#returnToPage();
    await this.#controller.dispose(!isTakenOver);
  }
}

/** A trace that the mobile runtime has recorded by itself, and sends from now on. */
export class BackgroundRecording implements Recording {
  readonly isFresh = true;
  readonly #controller: TimelineController;
  readonly #trace: Promise<TraceFile>;

  constructor(client: TimelineControllerClient) {
    this.#controller = new TimelineController(...tracedTargets(), client);
    this.#trace = this.#controller.rnPrepareForTraceCapturedInBackground();
    // `stop` reports the failure. It may be called later.
    this.#trace.catch(() => {});
  }

  async start(): Promise<void> {}

  untilOver(): Promise<void> {
    return this.#controller.untilOver();
  }

  stop(): Promise<TraceFile> {
    return this.#trace;
  }

  eventsSoFar(): readonly Event[] {
    return this.#controller.events;
  }

  dispose(isTakenOver = false): Promise<void> {
    return this.#controller.dispose(!isTakenOver);
  }
}

/** A CPU profile of the chosen VM, or else of the first Node target. */
export class CPUProfileRecording implements Recording, Observer {
  readonly isFresh = false;
  readonly profiledTarget: Target;
  readonly #profiler: CPUProfilerModel;
  readonly #loss = Promise.withResolvers<void>();

  constructor() {
    const profiler =
      Context.instance().flavor(CPUProfilerModel) ??
      TargetManager.instance()
        .targets()
        .find(target => target.type() === 'node')
        ?.model(CPUProfilerModel);
    if (!profiler) {
      throw new Error(i18nString(UIStrings.noNodeTarget));
    }
    this.#profiler = profiler;
    this.profiledTarget = profiler.target();
    TargetManager.instance().observeTargets(this);
  }

  async start(): Promise<void> {
    // A paused program goes on with the suspension, so the profiler has to be there first.
    const started = this.#profiler.debuggerModel().isPaused() && this.#profiler.startRecording();
    await TargetManager.instance().suspendAllTargets(SUSPEND_REASON);
    const error = (await (started || this.#profiler.startRecording())).getError();
    if (error) {
      throw new Error(error);
    }
  }

  targetAdded(): void {}

  targetRemoved(target: Target): void {
    if (target === this.profiledTarget) {
      this.#loss.resolve();
    }
  }

  untilOver(): Promise<void> {
    return this.#loss.promise;
  }

  async stop(): Promise<TraceFile> {
    const profile = await Promise.race([this.#profiler.stopRecording(), this.#loss.promise]);
    if (!profile) {
      const isLost = !TargetManager.instance().targets().includes(this.profiledTarget);
      throw new Error(isLost ? targetGoneMessage() : i18nString(UIStrings.noProfile));
    }
    return traceOfProfile(profile);
  }

  eventsSoFar(): readonly Event[] {
    return [];
  }

  dispose(): Promise<void> {
    TargetManager.instance().unobserveTargets(this);
    return TargetManager.instance().resumeAllTargets();
  }
}

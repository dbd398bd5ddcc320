/*
 * Controls the CPU profiler and the code coverage of one target. The model registers itself as the
 * protocol dispatcher, so its event methods must bear the names that the protocol uses. A profile
 * that the app starts arrives as two events, which are matched by id and passed on to listeners as
 * EventData. A recording started here is returned by stopRecording instead, and coverage goes to a
 * single callback or to the caller of takePreciseCoverage.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ProfilerApi, ProfilerDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import {DebuggerModel, type RuntimeModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

const UIStrings = {
  /**
   * Title of a profile that the app started without naming it.
   * @example {2} PH1
   */
  profileD: 'Profile {PH1}',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/profiling/CPUProfilerModel', UIStrings);
/**
 * With str_ bound as the first argument, a call needs just the string and its placeholder values.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  ConsoleProfileStarted: 'ConsoleProfileStarted',
  ConsoleProfileFinished: 'ConsoleProfileFinished',
});

export interface EventData {
  /** Unique across all targets. */
  id: string;
  scriptLocation: Location;
  title: string;
  cpuProfilerModel: CPUProfilerModel;
}

export interface ProfileFinishedData extends EventData {
  cpuProfile: Protocol.Profiler.Profile;
}

export interface EventTypes {
  ConsoleProfileStarted: EventData;
  ConsoleProfileFinished: ProfileFinishedData;
}

export type CoverageCallback = (
  timestamp: number,
  occasion: string,
  coverage: Protocol.Profiler.ScriptCoverage[],
) => void;

/** CPU profiles, whether started here or by the app itself, and code coverage. */
export class CPUProfilerModel extends SDKModel<EventTypes> implements ProfilerDispatcher {
  static readonly modelName = 'CPUProfilerModel';

  readonly #agent: ProfilerApi;
  readonly #debuggerModel: DebuggerModel;
  /**
   * The generated titles of running profiles, keyed by the protocol's id. The finish event of such
   * a profile has no title either, so it is looked up here.
   */
  readonly #anonymousTitles = new Map<string, string>();
  #nextAnonymousProfile = 1;
  #onCoverage: CoverageCallback | null = null;
  /** All finished console profiles, in the order of arrival. */
  readonly registeredConsoleProfileMessages: ProfileFinishedData[] = [];

  constructor(target: Target) {
    super(target);
    this.#agent = target.profilerAgent();
    target.registerProfilerDispatcher(this);
    void this.#agent.invoke_enable();
    // The cast assumes that the target has a debugger model. The getters and #eventData use it
    // without a check for null.
    this.#debuggerModel = target.model(DebuggerModel) as DebuggerModel;
  }

  runtimeModel(): RuntimeModel {
    return this.#debuggerModel.runtimeModel();
  }

  debuggerModel(): DebuggerModel {
    return this.#debuggerModel;
  }

  consoleProfileStarted({id, location, title}: Protocol.Profiler.ConsoleProfileStartedEvent): void {
    if (!title) {
      // An empty title counts as none. The first such profile becomes 'Profile 1' and the next
      // 'Profile 2'; named profiles do not use up a number.
      title = i18nString(UIStrings.profileD, {PH1: this.#nextAnonymousProfile++});
      this.#anonymousTitles.set(id, title);
    }
    this.dispatchEventToListeners('ConsoleProfileStarted', this.#eventData(id, location, title));
  }

  consoleProfileFinished({id, location, profile, title}: Protocol.Profiler.ConsoleProfileFinishedEvent): void {
    if (!title) {
      // Takes the title given at the start and frees its entry. If no start was seen for this id,
      // the title stays empty.
      title = this.#anonymousTitles.get(id) ?? '';
      this.#anonymousTitles.delete(id);
    }
    const data = {...this.#eventData(id, location, title), cpuProfile: profile};
    // Added before the dispatch, so that a listener already finds the profile in the list.
    this.registeredConsoleProfileMessages.push(data);
    this.dispatchEventToListeners('ConsoleProfileFinished', data);
  }

  /**
   * The target's id is put in front of the protocol's id, so profile '3' of the target 'main'
   * becomes 'main.3'. The plain id is enough as the key of #anonymousTitles, because that map
   * belongs to one model.
   */
  #eventData(id: string, location: Protocol.Debugger.Location, title: string): EventData {
    return {
      id: `${this.target().id()}.${id}`,
      scriptLocation: this.#debuggerModel.createRawLocationByScriptId(
        location.scriptId,
        location.lineNumber,
        location.columnNumber,
      ),
      title,
      cpuProfilerModel: this,
    };
  }

  startRecording(): Promise<Protocol.ProtocolResponseWithError> {
    // 100 microseconds make 10,000 samples per second. The interval is sent first because the
    // engine does not accept a change while it is profiling. Its reply is not awaited, so the
    // returned promise tells about the start alone.
    const intervalInMicroseconds = 100;
    void this.#agent.invoke_setSamplingInterval({interval: intervalInMicroseconds});
    return this.#agent.invoke_start();
  }

  async stopRecording(): Promise<Protocol.Profiler.Profile | null> {
    // Null if the reply holds no profile.
    return (await this.#agent.invoke_stop()).profile ?? null;
  }

  /** `onCoverage` is also called with coverage that the engine reports unasked. */
  startPreciseCoverage(
    detailed: boolean,
    onCoverage: CoverageCallback | null,
  ): Promise<Protocol.Profiler.StartPreciseCoverageResponse> {
    // Set before the command is sent, so that an early update finds its receiver. There is one
    // receiver per model: a later call replaces it, and with null the updates are dropped.
    this.#onCoverage = onCoverage;
    return this.#agent.invoke_startPreciseCoverage({callCount: false, detailed, allowTriggeredUpdates: true});
  }

  async takePreciseCoverage(): Promise<{timestamp: number; coverage: Protocol.Profiler.ScriptCoverage[]}> {
    const {timestamp, result} = await this.#agent.invoke_takePreciseCoverage();
    // A reply without data becomes the timestamp 0 and an empty list, so callers need no check for
    // undefined.
    return {timestamp: timestamp || 0, coverage: result || []};
  }

  stopPreciseCoverage(): Promise<unknown> {
    // Cleared first, so that updates that arrive before the engine has stopped are dropped.
    this.#onCoverage = null;
    return this.#agent.invoke_stopPreciseCoverage();
  }

  preciseCoverageDeltaUpdate(event: Protocol.Profiler.PreciseCoverageDeltaUpdateEvent): void {
    this.#onCoverage?.(event.timestamp, event.occasion, event.result);
  }
}

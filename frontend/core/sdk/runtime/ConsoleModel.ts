/*
 * Collects what a target logs (console calls, uncaught exceptions, profile notices, typed commands
 * and query results) as one list of messages with running counts of errors, warnings and
 * violations. Events of the runtime and the profiler are turned into messages, which all pass
 * through `addMessage`; it stamps, indexes and counts them and then tells the listeners. The
 * indexes by time and by exception serve to drop replayed calls and to find an exception that is
 * revoked later. Page loads and clear calls empty the list unless the log is to be kept. A model
 * that is disposed hands its messages to its parent's model.
 */
import {Console} from '#core/common/events/Console.ts';
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CPUProfilerModel, LogModel, ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import {numberOf} from '#core/sdk/network/reportedValues.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {EventData, EventTypes as ProfilerEventTypes} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {rememberCleared} from '#core/sdk/target/preservedLogs.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ConsoleMessage, FrontendMessageType, type MessageLevel} from './ConsoleMessage.ts';
import type {ExecutionContext} from './ExecutionContext.ts';
import {RemoteObject} from './RemoteObject.ts';
import type {ConsoleAPICall, ExceptionWithTimestamp, QueryObjectRequestedEvent} from './RuntimeModel.ts';

/**
 * The quotes around a placeholder are doubled because a single one would begin an escaped part of
 * the message format. For the title "run" the text is: Profile 'run' started.
 */
const UIStrings = {
  navigatedToS: 'Navigated to {PH1}',
  bfcacheNavigation:
    'Navigation to {PH1} was restored from back/forward cache (see https://developer.mozilla.org/docs/Glossary/bfcache)',
  profileSStarted: "Profile ''{PH1}'' started.",
  profileSFinished: "Profile ''{PH1}'' finished.",
  failedToSaveToTempVariable: 'Failed to save to temp variable.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/runtime/ConsoleModel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  ConsoleCleared: 'ConsoleCleared',
  MessageAdded: 'MessageAdded',
  MessageUpdated: 'MessageUpdated',
  CommandEvaluated: 'CommandEvaluated',
});

export interface CommandEvaluatedEvent {
  /**
   * Present also when the command has thrown; `exceptionDetails` then tells so.
   */
  result?: RemoteObject;
  commandMessage: ConsoleMessage;
  exceptionDetails?: Protocol.Runtime.ExceptionDetails;
}

export interface EventTypes {
  ConsoleCleared: undefined;
  MessageAdded: ConsoleMessage;
  MessageUpdated: ConsoleMessage;
  CommandEvaluated: CommandEvaluatedEvent;
}

/**
 * How many logged objects of a program can be expanded. It keeps them in its memory until they are released. As many
 * errors are kept beside them, because an error is asked for its causes when its row is first drawn.
 */
const MAX_LOGGED_OBJECTS = 10_000;

/**
 * Types that aren't listed get "info". Look a type up only as an own key, because the types come
 * from the app and could equal an inherited name.
 */
const levels: Record<string, MessageLevel> = {debug: 'verbose', error: 'error', assert: 'error', warning: 'warning'};

/** The console messages of one target in the order of arrival. */
export class ConsoleModel extends SDKModel<EventTypes> {
  static readonly modelName = 'ConsoleModel';

  #messages: ConsoleMessage[] = [];
  /**
   * Finds the stored messages of the same moment when an unnumbered call has to be compared with
   * them.
   */
  readonly #messagesByTimestamp = new Multimap<number, ConsoleMessage>();
  /**
   * Kept per runtime, so that an id is looked up only among the exceptions of its own runtime, and
   * all of them can be dropped at once with their target.
   */
  readonly #messagesByException = new Map<RuntimeModel, Map<number, ConsoleMessage>>();
  /**
   * The highest entry number taken in so far. Entries up to it count as replayed.
   */
  #lastEntryNumber = 0;
  /** The ids of the last ones. Each new one takes the place of the oldest. */
  readonly #loggedObjects = {ids: [] as string[], count: 0};
  readonly #loggedErrors = {ids: [] as string[], count: 0};
  /**
   * The three counters are kept up to date message by message instead of being recounted. Code
   * that adds, removes or changes the level of a message must adjust them.
   */
  #warnings = 0;
  #errors = 0;
  #violations = 0;
  /**
   * Grows with each page load and clear call, even if the messages are kept, and is stamped on
   * each message that is added. It isn't reset when the console is cleared.
   */
  #pageLoadSequenceNumber = 0;
  readonly #subscriptions = new WeakMap<Target, EventDescriptor[]>();

  constructor(target: Target) {
    super(target);
    const resourceTreeModel = target.model(ResourceTreeModel);
    // A target without a resource tree has nothing to wait for. Otherwise listening starts only
    // once the cached resources are loaded, and the waiting listener removes itself so that the
    // target is set up once.
    if (!resourceTreeModel || resourceTreeModel.cachedResourcesLoaded()) {
      this.initTarget(target);
      return;
    }
    const subscription = resourceTreeModel.addEventListener('CachedResourcesLoaded', () => {
      removeEventListeners([subscription]);
      this.initTarget(target);
    });
  }

  initTarget(target: Target): void {
    const subscriptions: EventDescriptor[] = [];
    // True for a target without a parent and for one whose parent isn't a frame. The frames and
    // workers below a page are excluded, so that their own navigation doesn't clear their messages
    // or announce a new page.
    const isTopLevel = target.parentTarget()?.type() !== Type.FRAME;

    const profiler = target.model(CPUProfilerModel);
    if (profiler) {
      // Both profile events differ only in message type and text, so one helper subscribes to
      // either and returns the descriptor for later removal.
      const listen = (event: keyof ProfilerEventTypes, type: string, text: string) =>
        profiler.addEventListener(event, ({data}: EventTargetEvent<EventData>) =>
          this.#addProfileMessage(profiler, type, i18nString(text, {PH1: data.title}), data),
        );
      subscriptions.push(
        listen('ConsoleProfileStarted', 'profile', UIStrings.profileSStarted),
        listen('ConsoleProfileFinished', 'profileEnd', UIStrings.profileSFinished),
      );
    }

    const resourceTreeModel = target.model(ResourceTreeModel);
    if (resourceTreeModel && isTopLevel) {
      subscriptions.push(resourceTreeModel.addEventListener('PrimaryPageChanged', this.#primaryPageChanged, this));
    }

    const runtime = target.model(RuntimeModel);
    if (runtime) {
      subscriptions.push(
        runtime.addEventListener('ExceptionThrown', ({data}) => this.#exceptionThrown(runtime, data)),
        runtime.addEventListener('ExceptionRevoked', ({data}) => this.#exceptionRevoked(runtime, data)),
        runtime.addEventListener('ConsoleAPICalled', ({data}) => this.#consoleAPICalled(runtime, data)),
      );
      // A frame below the page also loses its contexts when it navigates alone, which must not
      // empty its log.
      if (isTopLevel) {
        subscriptions.push(runtime.addEventListener('ExecutionContextsCleared', this.#executionContextsCleared, this));
      }
      subscriptions.push(
        runtime.addEventListener('QueryObjectRequested', ({data}) => this.#queryObjectRequested(runtime, data)),
      );
    }
    // `targetRemoved` needs these descriptors to unsubscribe.
    this.#subscriptions.set(target, subscriptions);
  }

  targetRemoved(target: Target): void {
    const runtimeModel = target.model(RuntimeModel);
    if (runtimeModel) {
      this.#messagesByException.delete(runtimeModel);
    }
    // The list is missing if `initTarget` hasn't run for this target, and then there is nothing to
    // remove.
    removeEventListeners(this.#subscriptions.get(target) ?? []);
  }

  override dispose(): void {
    super.dispose();
    this.targetRemoved(this.target());
    const parent = this.target().parentTarget();
    // A parent that is itself disposed takes nothing over, and neither does one without a console
    // model.
    const heir = parent && !parent.isDisposed() ? parent.model(ConsoleModel) : null;
    if (heir) {
      heir.#adoptMessages(this);
    }
  }

  /** What a frame or worker has logged belongs to its page's log, also once it has gone. */
  #adoptMessages(model: ConsoleModel): void {
    // The messages go after the parent's own and aren't sorted in by time. Adding the counts keeps
    // them in step with the longer list. No event is sent for them.
    this.#messages = [...this.#messages, ...model.#messages];
    this.#errors += model.#errors;
    this.#warnings += model.#warnings;
    this.#violations += model.#violations;
  }

  /**
   * The order matters here. The page load number is set first, so a clear call still carries the
   * number of the page load it ends. The clearing comes before the push, or the clear message
   * would wipe itself out. Listeners are told last, when the list and the counts already include
   * the message.
   */
  addMessage(message: ConsoleMessage): void {
    message.setPageLoadSequenceNumber(this.#pageLoadSequenceNumber);
    if (message.source === 'console-api' && message.type === 'clear') {
      // Records the setting as it was at this call, so a later change of the setting doesn't alter
      // the message.
      message.isClearPrevented = moduleSetting<boolean>('preserve-console-log').get();
      this.clearIfNecessary();
    }
    this.#messages.push(message);
    this.#messagesByTimestamp.set(message.timestamp, message);
    const runtimeModel = message.runtimeModel();
    const exceptionId = message.getExceptionId();
    // Compares with undefined because 0 could be an id. Without a runtime, a later revocation
    // couldn't find the message.
    if (exceptionId !== undefined && runtimeModel) {
      const byId = this.#messagesByException.get(runtimeModel) ?? new Map();
      this.#messagesByException.set(runtimeModel, byId.set(exceptionId, message));
    }
    // The source goes first: a violation counts only as a violation, whatever its level.
    if (message.source === 'violation') {
      this.#violations++;
    } else if (message.level === 'warning') {
      this.#warnings++;
    } else if (message.level === 'error') {
      this.#errors++;
    }
    this.dispatchEventToListeners('MessageAdded', message);
  }

  /** Adds what the developer typed. `evaluateCommandInConsole` then runs it. */
  addCommandMessage(executionContext: ExecutionContext, text: string): ConsoleMessage {
    const message = new ConsoleMessage(executionContext.runtimeModel, 'javascript', null, text, {
      type: FrontendMessageType.Command,
    });
    message.setExecutionContextId(executionContext.id);
    this.addMessage(message);
    return message;
  }

  /**
   * Turns a reported call into a message, taking its position from the top stack frame and its
   * text from the first argument. It is added only if it isn't a replay. The objects of an
   * unnumbered call are registered before that check, so those of a dropped call are counted too.
   */
  #consoleAPICalled(runtimeModel: RuntimeModel, call: ConsoleAPICall): void {
    if (call.entryNumber === undefined) {
      // The debug server itself forgets the oldest objects of apps.
      this.#releaseOldObjects(runtimeModel, call.args);
    }
    const frame = call.stackTrace?.callFrames[0];
    const level = Object.hasOwn(levels, call.type) ? levels[call.type] : 'info';
    const message = new ConsoleMessage(runtimeModel, 'console-api', level, textOf(call.args[0]), {
      type: call.type,
      url: frame?.url,
      line: frame?.lineNumber,
      column: frame?.columnNumber,
      parameters: call.args,
      stackTrace: call.stackTrace,
      timestamp: numberOf(call.timestamp, 0),
      executionContextId: call.executionContextId,
      context: call.context,
    });
    if (!this.#isReplayed(message, call.entryNumber)) {
      this.addMessage(message);
      // Must follow `addMessage`: a clear call resets the number to 0 there, and its own number
      // has to stand afterwards. An unnumbered call leaves the number as it is.
      this.#lastEntryNumber = call.entryNumber ?? this.#lastEntryNumber;
    }
  }

  /**
   * Keeps ids in a ring whose place is the running count modulo the limit. The object with count 0
   * goes to place 0, and so does the one with count 10,000, which pushes the first one out and has
   * it released in the app. Arguments without an id, such as plain numbers, take no place.
   */
  #releaseOldObjects(runtimeModel: RuntimeModel, newObjects: readonly Protocol.Runtime.RemoteObject[]): void {
    for (const {objectId, subtype} of newObjects) {
      if (objectId) {
        // Separate rings, so that a flood of logged objects can't push out the errors.
        const logged = subtype === 'error' ? this.#loggedErrors : this.#loggedObjects;
        const place = logged.count++ % MAX_LOGGED_OBJECTS;
        const oldest = logged.ids[place];
        logged.ids[place] = objectId;
        if (oldest) {
          void runtimeModel.agent.invoke_releaseObject({objectId: oldest});
        }
      }
    }
  }

  /** If entries aren't numbered, an equal entry with the same timestamp counts as replayed. */
  #isReplayed(message: ConsoleMessage, entryNumber: number | undefined): boolean {
    if (entryNumber !== undefined) {
      // After entry 5, a repeated 5 or 3 is dropped and 6 is taken.
      return entryNumber <= this.#lastEntryNumber;
    }
    for (const stored of this.#messagesByTimestamp.get(message.timestamp)) {
      if (message.isEqual(stored)) {
        return true;
      }
    }
    return false;
  }

  #exceptionThrown(runtimeModel: RuntimeModel, {timestamp, details}: ExceptionWithTimestamp): void {
    const {requestId, issueId} = (details.exceptionMetaData ?? {}) as {requestId?: string; issueId?: string};
    // Stays undefined without metadata, so the message gets no affected resources instead of an
    // empty record.
    const affectedResources = details.exceptionMetaData && {requestId, issueId};
    const message = ConsoleMessage.fromException(
      runtimeModel,
      details,
      undefined,
      timestamp,
      undefined,
      affectedResources,
    );
    // Has to be set before `addMessage`, which files the message under this id. Otherwise a
    // revocation wouldn't find it.
    message.setExceptionId(details.exceptionId);
    this.#releaseOldObjects(runtimeModel, details.exception ? [details.exception] : []);
    this.addMessage(message);
  }

  /**
   * An exception can be handled after it was reported, for instance when a rejected promise gets a
   * handler late. The message then stays in the list, but as "verbose", and no longer counts as an
   * error. Unknown ids are ignored.
   */
  #exceptionRevoked(runtimeModel: RuntimeModel, exceptionId: number): void {
    const message = this.#messagesByException.get(runtimeModel)?.get(exceptionId);
    if (message?.idScope?.isCurrent()) {
      this.#errors--;
      message.level = 'verbose';
      this.dispatchEventToListeners('MessageUpdated', message);
    }
  }

  #queryObjectRequested(runtimeModel: RuntimeModel, event: QueryObjectRequestedEvent): void {
    const {objects, executionContextId} = event;
    this.addMessage(
      new ConsoleMessage(runtimeModel, 'console-api', 'info', '', {
        type: FrontendMessageType.QueryObjectResult,
        parameters: [objects],
        executionContextId,
      }),
    );
  }

  #addProfileMessage(profiler: CPUProfilerModel, type: string, text: string, {scriptLocation}: EventData): void {
    const frame = {
      functionName: '',
      scriptId: scriptLocation.scriptId,
      url: scriptLocation.script()?.contentURL() ?? '',
      lineNumber: scriptLocation.lineNumber,
      columnNumber: scriptLocation.columnNumber || 0,
    };
    this.addMessage(
      new ConsoleMessage(profiler.runtimeModel(), 'console-api', 'info', text, {
        type,
        stackTrace: {callFrames: [frame]},
      }),
    );
  }

  /**
   * Writes a line that separates the pages in a kept log. Without the setting no line is written.
   * The text goes to the shared console, not directly into this model's list.
   */
  #primaryPageChanged({data: {frame}}: EventTargetEvent<{frame: ResourceTreeFrame}>): void {
    if (moduleSetting('preserve-console-log').get()) {
      const text = frame.backForwardCacheDetails.restoredFromCache
        ? UIStrings.bfcacheNavigation
        : UIStrings.navigatedToS;
      Console.instance().log(i18nString(text, {PH1: frame.url}));
    }
  }

  #executionContextsCleared(): void {
    // A prerendered page has not replaced the page that the messages are from. It may never do so.
    if (this.target().targetInfo()?.subtype !== 'prerender') {
      this.clearIfNecessary();
    }
  }

  /**
   * Called where one page load or log section ends. The number grows even when the setting keeps
   * the messages, so that older and newer ones can still be told apart.
   */
  clearIfNecessary(): void {
    if (!moduleSetting('preserve-console-log').get()) {
      this.clear();
    }
    this.#pageLoadSequenceNumber++;
  }

  /** Also clears the messages of the frames and workers below, because they are one log. */
  clear(): void {
    for (const model of allModels()) {
      if (model.target().parentTarget() === this.target() && model.#messages.length) {
        model.clear();
      }
    }
    // Comes last, so that a listener to this model's "ConsoleCleared" finds the children's
    // messages already removed.
    this.clearOwnMessages();
  }

  clearOwnMessages(): void {
    // A new array instead of emptying the old one, so a caller that still holds the result of
    // `messages()` keeps its contents.
    this.#messages = [];
    this.#messagesByTimestamp.clear();
    this.#messagesByException.clear();
    // Lets numbered entries from 1 on in again. The rings of object ids are left alone, so the
    // objects of cleared messages are still released as new ones take their places.
    this.#lastEntryNumber = 0;
    this.#errors = 0;
    this.#warnings = 0;
    this.#violations = 0;
    this.dispatchEventToListeners('ConsoleCleared');
  }

  /**
   * Returns the list itself, not a copy: later messages appear in it until the next clearing or
   * adoption replaces the array. Callers must not change it, or the counts no longer fit.
   */
  messages(): ConsoleMessage[] {
    return this.#messages;
  }

  errors(): number {
    return this.#errors;
  }

  warnings(): number {
    return this.#warnings;
  }

  violations(): number {
    return this.#violations;
  }

  /** The messages of all targets, one target after the other. */
  static allMessagesUnordered(): ConsoleMessage[] {
    return allModels().flatMap(model => model.messages());
  }

  static allErrors(): number {
    return allModels().reduce((sum, model) => sum + model.errors(), 0);
  }

  static allWarnings(): number {
    return allModels().reduce((sum, model) => sum + model.warnings(), 0);
  }

  /** Clears the Console, both here and in the apps. */
  static requestClearMessages(): void {
    rememberCleared('Runtime');
    for (const logModel of TargetManager.instance().models(LogModel)) {
      logModel.requestClear();
    }
    for (const runtimeModel of TargetManager.instance().models(RuntimeModel)) {
      runtimeModel.discardConsoleEntries();
      // Otherwise live expressions would keep their objects alive.
      runtimeModel.releaseObjectGroup('live-expression');
    }
    // Calls `clear` directly, so an explicit request empties the console even when the log is to
    // be kept. A child that its parent has already cleared is cleared again, which only repeats
    // its event.
    for (const model of allModels()) {
      model.clear();
    }
  }

  /**
   * Runs a command that `addCommandMessage` has already shown. While the debugger is paused it
   * runs in the selected call frame, otherwise in the given context.
   */
  async evaluateCommandInConsole(
    executionContext: ExecutionContext,
    commandMessage: ConsoleMessage,
    expression: string,
    useCommandLineAPI: boolean,
  ): Promise<void> {
    // `replMode` permits what suits a prompt, such as declaring the same `let` again or awaiting
    // at the top level. The group "console" lets the results be released together. The last
    // argument means that a promise is returned as such, not awaited.
    const result = await executionContext.evaluate(
      {
        expression,
        objectGroup: 'console',
        includeCommandLineAPI: useCommandLineAPI,
        silent: false,
        returnByValue: false,
        generatePreview: true,
        replMode: true,
        allowUnsafeEvalBlockedByCSP: false,
      },
      moduleSetting<boolean>('console-user-activation-eval').get(),
      false,
    );
    userMetrics.actionTaken(Action.ConsoleEvaluated);
    // The command may have changed variables, so scopes that were read before can't be relied on.
    executionContext.debuggerModel.invalidateScopes();
    // A failed request has no object and is not announced. A command that throws does have one and
    // is announced with its exception details.
    if ('object' in result) {
      // The event waits until the console is visible.
      await Console.instance().showPromise();
      const {object, exceptionDetails} = result;
      this.dispatchEventToListeners('CommandEvaluated', {result: object, commandMessage, exceptionDetails});
    }
  }

  /** Stores the object in a global variable of the app: `temp1`, `temp2` and so on. */
  async saveToTempVariable(
    executionContext: ExecutionContext | null | undefined,
    remoteObject: RemoteObject | null | undefined,
  ): Promise<void> {
    if (!executionContext || !remoteObject) {
      reportFailedSaving(null);
      return;
    }
    // Asks for the real global object even when the debugger is paused, because `globalObject`
    // doesn't evaluate in the call frame. It belongs to no object group, so it has to be released
    // by hand.
    const global = await executionContext.globalObject('', false);
    if (!('object' in global) || global.exceptionDetails || !global.object) {
      reportFailedSaving('object' in global ? global.object : null);
      return;
    }
    // The function is sent as source text and runs in the app, so `saveVariable` can use nothing
    // from this module. It returns the name it has chosen.
    const {object: name, wasThrown} = await global.object.callFunction(saveVariable, [
      RemoteObject.toCallArgument(remoteObject),
    ]);
    global.object.release();
    // The name must be a string. If the call threw, the result is the exception, whose description
    // goes into the report.
    if (wasThrown || name?.type !== 'string') {
      reportFailedSaving(name);
    } else {
      // Shows the new name as if it had been typed, so the user sees both the variable and its
      // value. The evaluation isn't awaited: the promise of saving may resolve before the result
      // is shown.
      const expression = name.value as string;
      const message = this.addCommandMessage(executionContext, expression);
      void this.evaluateCommandInConsole(executionContext, message, expression, false);
    }
    name?.release();
  }
}

function allModels(): ConsoleModel[] {
  return TargetManager.instance().models(ConsoleModel);
}

/**
 * Gives the text of a call's first argument, or an empty one if there is none.
 */
function textOf(argument: Protocol.Runtime.RemoteObject | undefined): string {
  // Values that JSON can't carry, such as NaN, -0 or 10n, come as text and are used unchanged.
  if (argument?.unserializableValue) {
    return argument.unserializableValue;
  }
  // Null is tested by itself because its `typeof` is "object". Comparing with undefined instead of
  // testing for truth keeps 0 and false as "0" and "false". Objects sent by value fall through to
  // their description.
  if (argument?.value === null || (argument?.value !== undefined && typeof argument.value !== 'object')) {
    return String(argument.value);
  }
  return argument?.description ?? '';
}

/**
 * Takes the exception or unexpected result if there is one, and appends its description to the
 * message.
 */
function reportFailedSaving(result: RemoteObject | null): void {
  const text = i18nString(UIStrings.failedToSaveToTempVariable);
  Console.instance().error(result ? `${text} ${result.description}` : text);
}

/** Runs in the app with its global object as `this`. */
function saveVariable(this: Record<string, unknown>, value: unknown): string {
  let index = 1;
  // `in` also finds inherited names, so no existing global is hidden or overwritten. With `temp1`
  // and `temp2` taken, the loop stops at 3. A gap is filled: if only `temp2` exists, the name is
  // `temp1`.
  while (`temp${index}` in this) {
    index++;
  }
  this[`temp${index}`] = value;
  return `temp${index}`;
}

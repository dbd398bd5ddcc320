/*
 * Marks files of the workspace with the errors and warnings of the Console and keeps the marks at
 * the right place. A message passes a filter, goes to the helper of its target and is stored there
 * under its URL before a location is looked up. It stays stored until the helper is cleared, so a
 * script, style sheet or file that arrives later can still place or move it. Locations from the
 * debugger and CSS bindings call back when their mapping changes, and the message then moves from
 * one file to the other. The locations of a target share one pool, which lets clearing also stop
 * placements that are still running.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {CSSModel, DebuggerModel} from '#core/sdk/ids.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {Message, type UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {CSSWorkspaceBinding} from './CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from './DebuggerWorkspaceBinding.ts';
import {type LiveLocation, LiveLocationPool, LiveLocationWithPool, type UpdateDelegate} from './LiveLocation.ts';

/** The origin of a message. A `ConsoleMessage` is one, for example. */
export interface MessageSource {
  url?: string;
  /**
   * Applies to `scriptId` and `url`. If there is no `scriptId` but a stack trace whose top frame
   * names a script, the position of that frame is used instead.
   */
  line: number;
  column: number;
  scriptId?: string;
  stackTrace?: Protocol.Runtime.StackTrace;
}

/** Shows errors and warnings from the Console in the source files where they occurred. */
export class PresentationConsoleMessageManager {
  /**
   * Initialized before the constructor body runs, so the models are already being observed when
   * stored messages are replayed.
   */
  readonly #messages = new PresentationSourceFrameMessageManager();

  /**
   * Listens first and then replays the messages that already exist. Both happen in one synchronous
   * run, so no message can arrive in between and be missed or added twice.
   */
  constructor() {
    const targetManager = TargetManager.instance();
    targetManager.addModelListener(ConsoleModel, 'MessageAdded', ({data}) => this.#addMessage(data));
    for (const message of ConsoleModel.allMessagesUnordered()) {
      this.#addMessage(message);
    }
    targetManager.addModelListener(ConsoleModel, 'ConsoleCleared', () => this.#messages.clear());
  }

  #addMessage(message: ConsoleMessage): void {
    const {level, source, messageText} = message;
    // False for a message that isn't to be shown, otherwise its target, if it has one. The
    // condition below thus covers both cases.
    const target = (level === 'error' || level === 'warning') && source !== 'violation' && message.target();
    // The files may be those of a later page.
    if (target && message.idScope?.isCurrent()) {
      this.#messages.addMessage(new Message(level === 'error' ? 'Error' : 'Warning', messageText), message, target);
    }
  }
}

/** Shows messages of all targets in files, and moves them when mappings change. */
export class PresentationSourceFrameMessageManager {
  /**
   * A helper is created by whichever of the target's two models is added first, and the other
   * model then joins it.
   */
  readonly #helpers = new Map<Target, PresentationSourceFrameMessageHelper>();

  constructor() {
    const helperOf = (target: Target) =>
      getWithDefault(this.#helpers, target, () => new PresentationSourceFrameMessageHelper());
    // Runs for both models of a target. The first call takes the messages out of their files and
    // drops the helper; the second finds none and does nothing.
    const modelRemoved = (model: {target(): Target}) => {
      this.#helpers.get(model.target())?.clear();
      this.#helpers.delete(model.target());
    };
    const targetManager = TargetManager.instance();
    targetManager.observeModels<DebuggerModel>(DebuggerModel, {
      modelAdded: model => helperOf(model.target()).setDebuggerModel(model),
      modelRemoved,
    });
    targetManager.observeModels<CSSModel>(CSSModel, {
      modelAdded: model => helperOf(model.target()).setCSSModel(model),
      modelRemoved,
    });
    // A single listener for all targets, because a removed target would leave its own behind.
    WorkspaceImpl.instance().addEventListener('UISourceCodeAdded', ({data}) => {
      for (const helper of this.#helpers.values()) {
        helper.uiSourceCodeAdded(data);
      }
    });
  }

  /**
   * A message whose target has no helper is dropped. Placement continues in the background, and
   * callers don't wait for it.
   */
  addMessage(message: Message, source: MessageSource, target: Target): void {
    void this.#helpers.get(target)?.addMessage(message, source);
  }

  clear(): void {
    for (const helper of this.#helpers.values()) {
      helper.clear();
    }
  }
}

/**
 * The source is kept beside the presentation because its position is resolved again whenever a
 * matching script, style sheet or file is added.
 */
interface Entry {
  source: MessageSource;
  presentation: PresentationSourceFrameMessage;
}

/** Places the messages of one target, either immediately or when their script, style sheet or file is added. */
export class PresentationSourceFrameMessageHelper {
  #debuggerModel?: DebuggerModel;
  #cssModel?: CSSModel;
  /** Messages without a URL have an empty key. */
  readonly #entriesByURL = new Map<string, Entry[]>();
  readonly #pool = new LiveLocationPool();

  /**
   * A second call would register the listeners twice, so it throws.
   */
  setDebuggerModel(debuggerModel: DebuggerModel): void {
    if (this.#debuggerModel) {
      throw new Error('Cannot set DebuggerModel twice');
    }
    this.#debuggerModel = debuggerModel;
    // Delayed until the bindings have processed the event, too.
    debuggerModel.addEventListener('ParsedScriptSource', ({data}) => queueMicrotask(() => this.#scriptParsed(data)));
    debuggerModel.runtimeModel().addEventListener('ExecutionContextsCleared', this.clear, this);
  }

  setCSSModel(cssModel: CSSModel): void {
    if (this.#cssModel) {
      throw new Error('Cannot set CSSModel twice');
    }
    this.#cssModel = cssModel;
    cssModel.addEventListener('StyleSheetAdded', ({data}) => queueMicrotask(() => this.#styleSheetAdded(data)));
  }

  async addMessage(message: Message, source: MessageSource): Promise<void> {
    const presentation = new PresentationSourceFrameMessage(message, this.#pool);
    // Stored before the lookup, so that a message without any location yet is found again by a
    // later event. An error for `app.js` that is logged before the file exists waits here.
    getWithDefault(this.#entriesByURL, source.url ?? '', (): Entry[] => []).push({source, presentation});
    // Ordered by precision: a script location follows source maps, a CSS location follows the
    // style sheet's mappings, and a plain file position stays fixed.
    const location = this.#rawLocation(source) ?? this.#cssLocation(source) ?? uiLocationOf(source);
    if (location) {
      await presentation.updateLocationSource(location);
    }
  }

  #rawLocation({scriptId, stackTrace, url, line, column}: MessageSource): RawLocation | null {
    const model = this.#debuggerModel;
    const frame = scriptId ? {scriptId, lineNumber: line, columnNumber: column} : stackTrace?.callFrames[0];
    if (model && frame?.scriptId) {
      return model.createRawLocationByScriptId(frame.scriptId, frame.lineNumber, frame.columnNumber);
    }
    return model && url ? model.createRawLocationByURL(url, line, column) : null;
  }

  #cssLocation({url, line, column}: MessageSource): CSSLocation | undefined {
    return url ? this.#cssModel?.createRawLocationsByURL(url, line, column)[0] : undefined;
  }

  #entriesFor(url: string): readonly Entry[] {
    // An empty URL must not match. Otherwise, each script without a URL would go through all
    // messages without one.
    return (url && this.#entriesByURL.get(url)) || [];
  }

  #scriptParsed(script: Script): void {
    for (const {source, presentation} of this.#entriesFor(script.sourceURL)) {
      const location = this.#rawLocation(source);
      // Several scripts can have the same URL, and a message may name another one by id. Such a
      // message stays where it is.
      if (location?.scriptId === script.scriptId) {
        void presentation.updateLocationSource(location);
      }
    }
  }

  #styleSheetAdded(header: CSSStyleSheetHeader): void {
    for (const {source, presentation} of this.#entriesFor(header.sourceURL)) {
      // Inline style sheets of a document share its URL, so the position decides which of them the
      // message belongs to.
      if (header.containsLocation(source.line, source.column)) {
        void presentation.updateLocationSource(new CSSLocation(header, source.line, source.column));
      }
    }
  }

  uiSourceCodeAdded(uiSourceCode: UISourceCode): void {
    for (const {source, presentation} of this.#entriesFor(uiSourceCode.url())) {
      void presentation.updateLocationSource(uiSourceCode.uiLocation(source.line, source.column));
    }
  }

  /**
   * The helper remains usable afterwards, since it keeps its models and listeners.
   */
  clear(): void {
    for (const {presentation} of [...this.#entriesByURL.values()].flat()) {
      presentation.dispose();
    }
    this.#entriesByURL.clear();
    // Also reaches locations that no presentation has adopted yet. Their pending updates then see
    // that they are disposed and add nothing.
    this.#pool.disposeAll();
  }
}

function uiLocationOf({url, line, column}: MessageSource): UILocation | undefined {
  return url ? WorkspaceImpl.instance().uiSourceCodeForURL(url)?.uiLocation(line, column) : undefined;
}

/** One message. It is shown in the file of its newest location. */
export class PresentationSourceFrameMessage {
  readonly #message: Message;
  readonly #pool: LiveLocationPool;
  #liveLocation?: LiveLocation;
  /**
   * The file that shows the message now, remembered so that the message can be removed before it
   * is added elsewhere.
   */
  #uiSourceCode?: UISourceCode;

  constructor(message: Message, pool: LiveLocationPool) {
    this.#message = message;
    this.#pool = pool;
  }

  /** A plain position in a file is used only until there is a better location. */
  async updateLocationSource(source: RawLocation | CSSLocation | UILocation): Promise<void> {
    const update = this.#update.bind(this);
    if (source instanceof RawLocation) {
      await DebuggerWorkspaceBinding.instance().createLiveLocation(source, update, this.#pool);
    } else if (source instanceof CSSLocation) {
      await CSSWorkspaceBinding.instance().createLiveLocation(source, update, this.#pool);
    } else if (!this.#liveLocation) {
      // No binding looks after a fixed location, so its update is started here.
      await new FixedLiveLocation(source, update, this.#pool).update();
    }
  }

  /**
   * Runs for a new location and again when its mapping changes. The newest location is adopted
   * before the first `await`, which disposes the previous one and so invalidates updates still
   * waiting for it.
   */
  async #update(liveLocation: LiveLocation): Promise<void> {
    if (liveLocation !== this.#liveLocation) {
      this.#liveLocation?.dispose();
      this.#liveLocation = liveLocation;
    }
    const uiLocation = await liveLocation.uiLocation();
    // The message may have been cleared or replaced meanwhile.
    if (liveLocation.isDisposed()) {
      return;
    }
    // There is no `await` from here on, so the message is never seen in two files. Without a UI
    // location it is in no file, but its live location can bring it back.
    this.#uiSourceCode?.removeMessage(this.#message);
    this.#uiSourceCode = uiLocation?.uiSourceCode;
    if (uiLocation) {
      this.#message.range = TextRange.createFromLocation(uiLocation.lineNumber, uiLocation.columnNumber ?? 0);
      uiLocation.uiSourceCode.addMessage(this.#message);
    }
  }

  dispose(): void {
    this.#uiSourceCode?.removeMessage(this.#message);
    this.#liveLocation?.dispose();
  }
}

/**
 * Wraps an unchanging file position as a live location, so that `#update` treats it like those of
 * the bindings and can replace it later.
 */
class FixedLiveLocation extends LiveLocationWithPool {
  readonly #uiLocation: UILocation;

  constructor(uiLocation: UILocation, updateDelegate: UpdateDelegate, pool: LiveLocationPool) {
    super(updateDelegate, pool);
    this.#uiLocation = uiLocation;
  }

  async uiLocation(): Promise<UILocation> {
    return this.#uiLocation;
  }

  async isIgnoreListed(): Promise<boolean> {
    return false;
  }
}

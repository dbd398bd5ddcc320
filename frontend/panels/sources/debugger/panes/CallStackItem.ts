/*
 * Turns paused frames and async stack segments into rows that keep themselves current. The
 * factories wait for the locations, while authored names are resolved alongside and may arrive
 * later. Changes to a row end in the update delegate; for a row of an async segment, a wrapper
 * passes the change on and then brings the header's ignore-list state in line.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {LiveLocation, LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import {resolveDebuggerFrameFunctionName, resolveFunctionNameAround} from '#models/source_map_scopes/NamesResolver.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {asyncStackTraceLabel, beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';

/**
 * It can be called before the factory has returned the item, because the first location arrives
 * while the factory is still waiting.
 */
type UpdateDelegate = (item: CallStackItem) => void;

/** One row of the call stack: a paused frame, a frame of an async segment, or the label of such a segment. */
export class CallStackItem {
  title: string;
  linkText = '';
  /**
   * Stays null for a header, which follows no location.
   */
  uiLocation: UILocation | null = null;
  /** The header of a segment is ignore-listed when all its frames are. */
  isIgnoreListed = false;
  isAsyncHeader = false;
  /**
   * Set for paused frames only; async rows and headers have null.
   */
  readonly frame: CallFrame | null;
  readonly #updateDelegate: UpdateDelegate;
  /** Completes when the title has its authored name. */
  #isNamed: Promise<void> = Promise.resolve();

  private constructor(title: string, updateDelegate: UpdateDelegate, frame: CallFrame | null = null) {
    this.title = title;
    this.frame = frame;
    this.#updateDelegate = updateDelegate;
  }

  /** When this completes, the location is known. The authored name may follow later. */
  static async createForDebuggerCallFrame(
    frame: CallFrame,
    pool: LiveLocationPool,
    updateDelegate: UpdateDelegate,
  ): Promise<CallStackItem> {
    const item = new CallStackItem(beautifyFunctionName(frame.functionName), updateDelegate, frame);
    item.#nameLater(resolveDebuggerFrameFunctionName(frame));
    await item.#follow(frame.location(), pool);
    return item;
  }

  /** The header, followed by a row for each frame. The caller is the row before them. */
  static async createItemsForAsyncStack(
    caller: CallStackItem | undefined,
    model: DebuggerModel,
    {description, callFrames: frames}: Protocol.Runtime.StackTrace,
    pool: LiveLocationPool,
    updateDelegate: UpdateDelegate,
  ): Promise<CallStackItem[]> {
    // A function, because the caller's title may still change. It is evaluated again once the
    // caller has its name.
    const label = () => asyncStackTraceLabel(description, caller ? [{functionName: caller.title}] : []);
    const header = new CallStackItem(label(), updateDelegate);
    header.isAsyncHeader = true;
    if (caller) {
      void caller.#isNamed.then(() => header.#rename(label()));
    }
    // Refers to the rows declared below, which works because the constructor doesn't call the
    // delegate. With three frames, the header becomes ignore-listed when the third one does, and
    // stops being so as soon as one of them leaves the list.
    const rowChanged = (row: CallStackItem) => {
      updateDelegate(row);
      const isIgnoreListed = rows.every(({isIgnoreListed}) => isIgnoreListed);
      if (isIgnoreListed !== header.isIgnoreListed) {
        header.isIgnoreListed = isIgnoreListed;
        updateDelegate(header);
      }
    };
    const rows = frames.map(({functionName}) => new CallStackItem(beautifyFunctionName(functionName), rowChanged));
    await Promise.all(
      frames.map(({scriptId, lineNumber, columnNumber, functionName}, index) => {
        const location = model.createRawLocationByScriptId(scriptId, lineNumber, columnNumber);
        // Not awaited, so a slow name lookup doesn't hold back the rows.
        rows[index].#nameLater(resolveFunctionNameAround(location, functionName));
        return rows[index].#follow(location, pool);
      }),
    );
    return [header, ...rows];
  }

  #nameLater(name: Promise<string | null>): void {
    // A null or empty name keeps the present title, and the rename then does nothing.
    this.#isNamed = name.then(name => this.#rename(name || this.title));
  }

  #rename(title: string): void {
    if (title !== this.title) {
      this.title = title;
      this.#updateDelegate(this);
    }
  }

  async #follow(location: Location, pool: LiveLocationPool): Promise<void> {
    await DebuggerWorkspaceBinding.instance().createCallFrameLiveLocation(location, live => this.#update(live), pool);
  }

  async #update(liveLocation: LiveLocation): Promise<void> {
    // Both values are assigned together after both are known, so a row is never drawn with a new
    // location and an old ignore-list state.
    [this.uiLocation, this.isIgnoreListed] = await Promise.all([
      liveLocation.uiLocation(),
      liveLocation.isIgnoreListed(),
    ]);
    this.linkText = this.uiLocation?.linkText() ?? '';
    this.#updateDelegate(this);
  }
}

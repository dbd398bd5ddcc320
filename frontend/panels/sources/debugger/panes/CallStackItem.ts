import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {Location} from '#core/sdk/debugger/Location.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {LiveLocation, LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import {resolveDebuggerFrameFunctionName} from '#models/source_map_scopes/NamesResolver.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';

type UpdateDelegate = (item: CallStackItem) => void;

/** One row of the call stack: a paused frame, a frame of an async segment, or the label of such a segment. */
export class CallStackItem {
  title: string;
  linkText = '';
  uiLocation: UILocation | null = null;
  /** The header of a segment is ignore-listed when all its frames are. */
  isIgnoreListed = false;
  isAsyncHeader = false;
  readonly frame: CallFrame | null;
  readonly #updateDelegate: UpdateDelegate;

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
    void resolveDebuggerFrameFunctionName(frame).then(name => {
      if (name && name !== frame.functionName) {
        item.title = name;
        updateDelegate(item);
      }
    });
    await item.#follow(frame.location(), pool);
    return item;
  }

  /** The header, followed by a row for each frame. */
  static async createItemsForAsyncStack(
    label: string,
    model: DebuggerModel,
    frames: Protocol.Runtime.CallFrame[],
    pool: LiveLocationPool,
    updateDelegate: UpdateDelegate,
  ): Promise<CallStackItem[]> {
    const header = new CallStackItem(label, updateDelegate);
    header.isAsyncHeader = true;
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
      frames.map(({scriptId, lineNumber, columnNumber}, index) =>
        rows[index].#follow(model.createRawLocationByScriptId(scriptId, lineNumber, columnNumber), pool),
      ),
    );
    return [header, ...rows];
  }

  async #follow(location: Location, pool: LiveLocationPool): Promise<void> {
    await DebuggerWorkspaceBinding.instance().createCallFrameLiveLocation(location, live => this.#update(live), pool);
  }

  async #update(liveLocation: LiveLocation): Promise<void> {
    [this.uiLocation, this.isIgnoreListed] = await Promise.all([
      liveLocation.uiLocation(),
      liveLocation.isIgnoreListed(),
    ]);
    this.linkText = this.uiLocation?.linkText() ?? '';
    this.#updateDelegate(this);
  }
}

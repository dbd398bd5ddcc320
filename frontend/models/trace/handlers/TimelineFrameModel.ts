/*
 * Turns trace events into a list of the page's consecutive frames. The constructor walks the
 * events once: compositor events of the current layer tree begin, drop and draw frames, while
 * main-thread events gather paints into a pending frame. A commit moves that from #beingAssembled
 * to #committed, and an activation or the first draw after idling hands it to a frame. Begun
 * frames wait in the queue until a draw shows which of them count. Starting a frame closes the one
 * before it, so the result depends on the order of the events.
 */
import {eventHasCategory} from '#models/trace/helpers/Trace.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import type {AuctionWorkletsData} from './AuctionWorkletsHandler.ts';
import type {LayerTreeData} from './LayerTreeHandler.ts';
import type {MetaData} from './MetaHandler.ts';
import type {RendererData} from './RendererHandler.ts';
import {type ThreadData, threadsInRenderer} from './Threads.ts';

/** The first of these on the main thread means that a frame is on its way. */
const STARTS_MAIN_FRAME_WORK = new Set([
  'ScheduleStyleRecalculation',
  'InvalidateLayout',
  'BeginMainThreadFrame',
  'ScrollLayer',
]);

/** The model reads no other events. */
export const FRAME_EVENT_NAMES = [
  ...STARTS_MAIN_FRAME_WORK,
  'SetLayerTreeId',
  'LayerTreeHostImpl:snapshot',
  'cc::LayerTreeHostImpl',
  'BeginFrame',
  'DroppedFrame',
  'DrawFrame',
  'ActivateLayerTree',
  'RequestMainThreadFrame',
  'NeedsBeginFrameChanged',
  'RunTask',
  'Paint',
  'Commit',
  'CompositeLayers',
];

export class LayerPaintEvent implements Events.LegacyLayerPaintEvent {
  readonly #paint: Events.Paint;
  readonly #snapshot: Events.DisplayItemListSnapshot;
  readonly #layerId: number;

  /**
   * The default also applies if the caller passes undefined, as happens when no layer id is known
   * for the snapshot.
   */
  constructor(paint: Events.Paint, snapshot: Events.DisplayItemListSnapshot, layerId = paint.args.data.layerId) {
    this.#paint = paint;
    this.#snapshot = snapshot;
    this.#layerId = layerId;
  }

  event(): Events.Paint {
    return this.#paint;
  }

  layerId(): number {
    return this.#layerId;
  }

  async picture(): Promise<{rect: Events.TraceRect; serializedPicture: string} | null> {
    const {params, skp64} = this.#snapshot.args.snapshot;
    return params?.layer_rect && skp64 ? {rect: params.layer_rect, serializedPicture: skp64} : null;
  }
}

/** What the main thread contributes to a frame. */
export interface PendingFrame {
  /**
   * Start of the task in which the work began, or of the triggering event if no task was seen.
   * #onDrawFrame compares it with the start of the open frame to detect idling.
   */
  triggerTime: Micro;
  paints: LayerPaintEvent[];
  mainFrameId?: number;
}

export interface BeginFrameInfo {
  seqId: number;
  startTime: Micro;
  isDropped: boolean;
  isPartial: boolean;
}

/** The frames that the compositor has begun and not yet drawn. */
export class TimelineFrameBeginFrameQueue {
  /** In the order of arrival. */
  readonly #frames = new Map<number, BeginFrameInfo>();

  /**
   * A number that is already queued keeps its first start time, so a DroppedFrame after its
   * BeginFrame doesn't move the start.
   */
  addFrameIfNotExists(seqId: number, startTime: Micro, isDropped: boolean, isPartial: boolean): void {
    if (!this.#frames.has(seqId)) {
      this.#frames.set(seqId, {seqId, startTime, isDropped, isPartial});
    }
  }

  /**
   * For an unknown number the assignment goes to a throwaway object, and nothing is stored.
   */
  setDropped(seqId: number, isDropped: boolean): void {
    Object.assign(this.#frames.get(seqId) ?? {}, {isDropped});
  }

  setPartial(seqId: number, isPartial: boolean): void {
    Object.assign(this.#frames.get(seqId) ?? {}, {isPartial});
  }

  /** Takes out the frames up to the drawn one, and returns that one after those that were dropped. */
  processPendingBeginFramesOnDrawFrame(seqId: number): BeginFrameInfo[] {
    const due: BeginFrameInfo[] = [];
    for (const frame of this.#frames.values()) {
      // One check covers two cases: an unknown seqId ends the loop before anything is removed, and
      // a known one ends it right after its own removal. With 1, 2 (dropped), 3 and 4 queued,
      // drawing 3 removes 1 to 3, returns 2 and 3, and leaves 4.
      if (!this.#frames.has(seqId)) {
        break;
      }
      this.#frames.delete(frame.seqId);
      if (frame.isDropped || frame.seqId === seqId) {
        due.push(frame);
      }
    }
    return due;
  }
}

/** Reconstructs the page's frames from what its compositor and its main thread did. */
export class TimelineFrameModel {
  readonly #meta: MetaData;
  readonly #layerTreeData: LayerTreeData;
  readonly #frames: Events.LegacyTimelineFrame[] = [];
  readonly #framesById: Record<number, Events.LegacyTimelineFrame> = {};
  #queue = new TimelineFrameBeginFrameQueue();
  #current: Events.LegacyTimelineFrame | null = null;
  #layerTreeId: number | null = null;
  /** Each process numbers its layer trees by itself. */
  #layerTreeProcess: Events.ProcessID | null = null;
  #lastSnapshot: Events.LegacyFrameLayerTreeData | null = null;
  /**
   * Set by a request while a frame is open, and cleared by the main thread's commit.
   */
  #mainFrameRequested = false;
  /**
   * Lets a draw count even if the main thread has been asked for yet another frame since its
   * commit.
   */
  #mainFrameCommitted = false;
  #beingAssembled: PendingFrame | null = null;
  /**
   * Waits here from the commit until a frame takes it. Another commit before that replaces it.
   */
  #committed: PendingFrame | null = null;
  #lastBeginFrame: Micro | null = null;
  /**
   * Non-null from the compositor's wish for frames until a counted draw has decided whether the
   * open frame was idle.
   */
  #needsFramesSince: Micro | null = null;
  #lastTaskStart: Micro | null = null;

  /** The events are in trace order. */
  constructor(
    events: readonly Events.Event[],
    renderer: RendererData,
    auctionWorklets: AuctionWorkletsData,
    meta: MetaData,
    layerTree: LayerTreeData,
  ) {
    this.#meta = meta;
    this.#layerTreeData = layerTree;
    // The page can move from process to process as it navigates; all of them record from the start.
    const mainThreads = new Map<Events.ProcessID, ThreadData>(
      threadsInRenderer(renderer, auctionWorklets)
        .filter(thread => thread.type === 'MAIN_THREAD' && thread.processIsOnMainFrame)
        .map(thread => [thread.pid, thread]),
    );
    for (const event of events) {
      if (Events.isSetLayerId(event)) {
        this.#onLayerTreeId(event);
      } else if (event.pid === this.#layerTreeProcess) {
        if (Events.isLayerTreeHostImplSnapshot(event)) {
          this.#onSnapshot(event);
        } else if (event.args?.layerTreeId === this.#layerTreeId) {
          this.#onCompositorEvent(event);
        }
      }
      // Until a layer tree is known, the main thread of any main-frame process may contribute;
      // afterwards, only the one in the layer tree's process.
      if (event.pid === (this.#layerTreeProcess ?? event.pid) && event.tid === mainThreads.get(event.pid)?.tid) {
        this.#onMainThreadEvent(event);
      }
    }
  }

  /** Without the frame that was still open at the end. */
  frames(): readonly Events.LegacyTimelineFrame[] {
    return this.#frames;
  }

  framesById(): Readonly<Record<number, Events.LegacyTimelineFrame>> {
    return this.#framesById;
  }

  #onLayerTreeId({pid, args: {data}}: Events.SetLayerTreeId): void {
    if (data.frame !== this.#meta.mainFrameId) {
      return;
    }
    // Has to be compared before the fields are overwritten below. A repeat of the current ids
    // keeps the queue.
    if (pid !== this.#layerTreeProcess || data.layerTreeId !== this.#layerTreeId) {
      // A new compositor can use the sequence numbers of the old one again.
      this.#queue = new TimelineFrameBeginFrameQueue();
    }
    this.#layerTreeId = data.layerTreeId;
    this.#layerTreeProcess = pid;
  }

  #onSnapshot(entry: Events.LayerTreeHostImplSnapshot): void {
    // Number() lets an id given as text, such as "0x2", equal the numeric 2.
    if (Number(entry.args.layerTreeId ?? entry.id) === this.#layerTreeId) {
      this.#lastSnapshot = {entry, paints: []};
    }
  }

  #onCompositorEvent(event: Events.Event): void {
    if (Events.isBeginFrame(event)) {
      this.#ensureFrame(event);
      this.#lastBeginFrame = event.ts;
      this.#queue.addFrameIfNotExists(event.args.frameSeqId, event.ts, false, false);
    } else if (Events.isDroppedFrame(event)) {
      const {frameSeqId, hasPartialUpdate = false} = event.args;
      this.#ensureFrame(event);
      this.#queue.addFrameIfNotExists(frameSeqId, event.ts, true, hasPartialUpdate);
      // Needed when a BeginFrame has already queued this number, because the call above then
      // changes nothing.
      this.#queue.setDropped(frameSeqId, true);
      this.#queue.setPartial(frameSeqId, hasPartialUpdate);
    } else if (Events.isDrawFrame(event)) {
      this.#onDrawFrame(event);
    } else if (Events.isActivateLayerTree(event)) {
      // After a wake-up the open frame may turn out to be idle. The commit is then held back, so
      // that #onDrawFrame can give it to the frame that follows.
      if (this.#current && this.#needsFramesSince === null) {
        this.#commitInto(this.#current);
      }
    } else if (Events.isRequestMainThreadFrame(event)) {
      // A request before the first frame is ignored. Once set, the flag keeps draws from starting
      // frames until a commit arrives.
      this.#mainFrameRequested ||= this.#current !== null;
    } else if (Events.isNeedsBeginFrameChanged(event) && event.args.data?.needsBeginFrame) {
      this.#needsFramesSince = event.ts;
    }
  }

  #ensureFrame(event: Events.BeginFrame | Events.DroppedFrame | Events.DrawFrame): void {
    if (!this.#current) {
      this.#startFrame(event.ts, event.args.frameSeqId, event);
    }
  }

  #onDrawFrame(event: Events.DrawFrame): void {
    // With no frame to close, the first draw just opens one at its own time and leaves the queue
    // alone.
    if (!this.#current) {
      this.#ensureFrame(event);
      return;
    }
    // While the main thread owes a frame, the compositor's own draws don't count as one.
    if (this.#mainFrameCommitted || !this.#mainFrameRequested) {
      if (this.#needsFramesSince !== null) {
        const wokenAt = this.#committed?.triggerTime ?? this.#lastBeginFrame ?? this.#needsFramesSince;
        // If the open frame started at 1000 and the wake-up came at 5000, the time between was
        // spent waiting, so the frame is idle. A wake-up at or before its start leaves it as it
        // is.
        if (wokenAt > this.#current.startTime) {
          this.#current.idle = true;
          this.#lastBeginFrame = null;
        }
        this.#needsFramesSince = null;
      }
      for (const begun of this.#queue.processPendingBeginFramesOnDrawFrame(event.args.frameSeqId)) {
        // Read before #startFrame replaces #current. New frames aren't idle, so only the first one
        // started in this loop can receive the held-back commit.
        const wasIdle = this.#current.idle;
        // The frame starts when it was begun, not when it was drawn: begun at 2000 and drawn at
        // 9000, it starts at 2000, which is also where the open frame ends.
        const frame = this.#startFrame(begun.startTime, event.args.frameSeqId, event);
        if (wasIdle) {
          this.#commitInto(frame);
        }
        frame.dropped = begun.isDropped;
        frame.isPartial = begun.isPartial;
      }
    }
    this.#mainFrameCommitted = false;
  }

  #onMainThreadEvent(event: Events.Event): void {
    if (event.name === 'RunTask') {
      if (eventHasCategory(event, 'disabled-by-default-rorezuvu.timeline')) {
        this.#lastTaskStart = event.ts;
      }
      return;
    }
    if (!this.#beingAssembled && STARTS_MAIN_FRAME_WORK.has(event.name)) {
      // Layout invalidated at 1200 in a task that began at 1000 gives a trigger time of 1000.
      this.#beingAssembled = {triggerTime: this.#lastTaskStart ?? event.ts, paints: []};
    }
    const pending = this.#beingAssembled;
    if (!pending) {
      return;
    }
    if (Events.isBeginMainThreadFrame(event)) {
      pending.mainFrameId = event.args.data?.frameId ?? pending.mainFrameId;
    } else if (Events.isPaint(event)) {
      const snapshot = this.#layerTreeData.paintsToSnapshots.get(event);
      if (snapshot) {
        pending.paints.push(new LayerPaintEvent(event, snapshot, this.#layerTreeData.layerIdBySnapshot.get(snapshot)));
      }
    } else if (
      (Events.isCommit(event) || Events.isCompositeLayers(event)) &&
      event.args.layerTreeId === this.#layerTreeId
    ) {
      // A commit for another layer tree doesn't get here, and the pending work goes on collecting
      // paints.
      this.#committed = pending;
      this.#beingAssembled = null;
      this.#mainFrameRequested = false;
      this.#mainFrameCommitted = true;
    }
  }

  #commitInto(frame: Events.LegacyTimelineFrame): void {
    if (this.#committed) {
      frame.paints = this.#committed.paints;
      frame.mainFrameId = this.#committed.mainFrameId;
      // Cleared so that a later frame doesn't receive the same paints again.
      this.#committed = null;
    }
  }

  #startFrame(startTime: Micro, seqId: number, {pid, tid}: Events.Event): Events.LegacyTimelineFrame {
    // Has to come before the new object is built: closing pushes the old frame, which makes
    // #frames.length the position that the new one will take.
    if (this.#current) {
      this.#closeFrame(this.#current, startTime);
    }
    this.#current = {
      name: 'frame',
      cat: 'rorezuvu.legacy_frame',
      ph: 'X',
      pid,
      tid,
      ts: startTime,
      dur: 0,
      index: this.#frames.length,
      seqId,
      startTime,
      startTimeOffset: startTime - this.#meta.traceBounds.min,
      endTime: startTime,
      duration: 0,
      idle: false,
      dropped: false,
      isPartial: false,
      layerTree: null,
      paints: [],
    };
    return this.#current;
  }

  /**
   * The end is the start of the next frame, so a frame from 1000 that is closed at 17600 lasts
   * 16600. Until this call the frame is in neither result, and its end and layer tree are
   * provisional.
   */
  #closeFrame(frame: Events.LegacyTimelineFrame, endTime: Micro): void {
    frame.endTime = endTime;
    frame.dur = frame.duration = endTime - frame.startTime;
    // Frames can share a snapshot, but each has its own paints.
    frame.layerTree = this.#lastSnapshot && {entry: this.#lastSnapshot.entry, paints: frame.paints};
    // A negative duration is only logged; the frame is kept all the same.
    if (this.#frames.length && frame.duration < 0) {
      console.assert(
        false,
        `Inconsistent frame time for frame ${this.#frames.length} (${frame.startTime} - ${endTime})`,
      );
    }
    this.#frames.push(frame);
    // The type check lets an id of 0 through. If two frames have the same id, the later one
    // replaces the earlier.
    if (typeof frame.mainFrameId === 'number') {
      this.#framesById[frame.mainFrameId] = frame;
    }
  }
}

/*
 * Pairs recorded pictures with the paints they belong to, and notes the layer of each paired
 * picture. handleEvent collects the events, and finalize replays them in time order while it
 * tracks, for each thread, the paints of the current frame and the layer last updated. paintOf
 * reads the result while it is still being filled, so the order of the replay decides the pairs.
 */
import {sortTraceEventsInPlace} from '#models/trace/helpers/Trace.ts';
import type {BeginMainThreadFrame, DisplayItemListSnapshot, Paint, UpdateLayer} from '#models/trace/types/Events.ts';
import {appendTo, byName, forNames, threadKey} from './Handler.ts';

export interface LayerTreeData {
  /** The picture that was recorded for a paint. */
  paintsToSnapshots: Map<Paint, DisplayItemListSnapshot>;
  layerIdBySnapshot: Map<DisplayItemListSnapshot, number>;
}

const emptyData = (): LayerTreeData => ({paintsToSnapshots: new Map(), layerIdBySnapshot: new Map()});

let result = emptyData();
let events: Array<Paint | UpdateLayer | DisplayItemListSnapshot | BeginMainThreadFrame> = [];

export function reset(): void {
  result = emptyData();
  events = [];
}

export const {eventNames, handleEvent} = byName(
  forNames(
    ['Paint', 'UpdateLayer', 'cc::DisplayItemList:snapshot', 'cc::DisplayItemList', 'BeginMainThreadFrame'],
    event => events.push(event),
  ),
);

/**
 * Where layers are made after painting, a paint names none. Then the picture goes to the paint of its size, or else to
 * the outermost one of the frame.
 */
function paintOf(snapshot: DisplayItemListSnapshot, layerId: number | undefined, paints: Paint[]): Paint | undefined {
  const [, , width, height] = snapshot.args.snapshot.params?.layer_rect ?? [];
  // Leaving out paints that already have a picture lets two pictures of the same size go to two
  // different paints.
  const unplaced = paints.filter(paint => !paint.args.data.layerId && !result.paintsToSnapshots.has(paint));
  // The clip is a list of corner coordinates: 10, 20, 110, 20, 110, 70, 10, 70 measures 110 - 10 =
  // 100 by 70 - 20 = 50, and so fits a layer of 100 by 50.
  return (
    paints.findLast(paint => paint.args.data.layerId === layerId) ??
    unplaced.find(
      ({
        args: {
          data: {clip},
        },
      }) => clip && clip[4] - clip[0] === width && clip[5] - clip[1] === height,
    ) ??
    unplaced[0]
  );
}

export function finalize(): void {
  const paintsOfFrame = new Map<string, Paint[]>();
  // A picture is recorded while its layer is updated.
  const updatingLayer = new Map<string, number>();
  for (const event of sortTraceEventsInPlace(events)) {
    const thread = threadKey(event);
    if (event.name === 'Paint') {
      appendTo(paintsOfFrame, thread, event);
    } else if (event.name === 'BeginMainThreadFrame') {
      // Without this, a picture could be given to a paint of an earlier frame.
      paintsOfFrame.delete(thread);
    } else if (event.name === 'UpdateLayer') {
      updatingLayer.set(thread, event.args.layerId);
    } else {
      const layerId = updatingLayer.get(thread);
      const paint = paintOf(event, layerId, paintsOfFrame.get(thread) ?? []);
      if (paint) {
        result.paintsToSnapshots.set(paint, event);
        // When no layer update was seen on the thread, the layer that the paint itself names is
        // used.
        result.layerIdBySnapshot.set(event, layerId ?? paint.args.data.layerId);
      }
    }
  }
}

export function data(): LayerTreeData {
  return result;
}

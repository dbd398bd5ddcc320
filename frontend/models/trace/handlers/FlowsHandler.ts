import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {appendTo} from './Handler.ts';

export interface FlowsData {
  /** For each flow, the two or more events that it leads through, in the order of time. */
  flows: Event[][];
}

const emptyData = (): FlowsData => ({flows: []});

let result = emptyData();
/** A flow is recorded as points, each on the thread and at the start of the event that it stands for. */
let points: Event[] = [];
let candidates: Event[] = [];

export function reset(): void {
  result = emptyData();
  points = [];
  candidates = [];
}

export function handleEvent(event: Event): void {
  const {ph} = event;
  if (ph === 's' || ph === 't' || ph === 'f') {
    points.push(event);
  } else if (ph === 'X' || ph === 'I' || ph === 'i') {
    candidates.push(event);
  }
}

/** Several events can start in the same microsecond. A point has the category of its event, and often the name. */
function likeness(point: Event, event: Event): number {
  return Number(point.cat === event.cat) * 2 + Number(point.name === event.name);
}

function bindPoints(): Map<Event, Event> {
  const pointsByTime = new Map<Micro, Event[]>();
  for (const point of points) {
    appendTo(pointsByTime, point.ts, point);
  }
  const eventByPoint = new Map<Event, Event>();
  for (const event of candidates) {
    const simultaneous = pointsByTime.get(event.ts);
    if (!simultaneous) {
      continue;
    }
    for (const point of simultaneous) {
      const rival = eventByPoint.get(point);
      if (
        point.tid === event.tid &&
        point.pid === event.pid &&
        (!rival || likeness(point, event) > likeness(point, rival))
      ) {
        eventByPoint.set(point, event);
      }
    }
  }
  return eventByPoint;
}

export function finalize(): void {
  if (!points.length) {
    return;
  }
  const eventByPoint = bindPoints();
  const flows: Event[][] = [];
  const flowById = new Map<unknown, Event[]>();
  for (const point of points.sort(byStartTime)) {
    const id = point.id ?? point.id2?.global ?? `${point.pid}:${point.id2?.local}`;
    if (point.ph === 's') {
      flows.push([]);
      flowById.set(id, flows[flows.length - 1]);
    }
    const event = eventByPoint.get(point);
    if (event) {
      flowById.get(id)?.push(event);
    }
  }
  result.flows = flows.filter(flow => flow.length > 1);
}

export function data(): FlowsData {
  return result;
}

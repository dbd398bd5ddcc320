/*
 * Finds the processes that ran ad auction scripts and describes each with one synthetic event.
 * Events are kept by process id while they arrive, and `finalize` joins them with the thread names
 * that Meta has collected.
 */
import type {AuctionWorkletEvent, ProcessID, SyntheticAuctionWorklet} from '#models/trace/types/Events.ts';
import {byName, forNames} from './Handler.ts';
import * as Meta from './MetaHandler.ts';

export interface AuctionWorkletsData {
  /** The processes that ran the scripts of an ad auction. */
  worklets: Map<ProcessID, SyntheticAuctionWorklet>;
}

const emptyData = (): AuctionWorkletsData => ({worklets: new Map()});

let result = emptyData();
/**
 * Holds the first event seen for each process. It is not handed out with the data, so emptying it
 * in place is fine.
 */
const announcements = new Map<ProcessID, AuctionWorkletEvent>();

export function reset(): void {
  result = emptyData();
  announcements.clear();
}

export const {eventNames, handleEvent} = byName(
  forNames(['AuctionWorkletRunningInProcess', 'AuctionWorkletDoneWithProcess'], event => {
    // A worklet that was running when the recording began is known by its end only.
    if (!announcements.has(event.args.data.pid)) {
      announcements.set(event.args.data.pid, event);
    }
  }),
);

export function finalize(): void {
  const {threadsInProcess} = Meta.data();
  for (const [pid, event] of announcements) {
    // A process unknown to Meta gets an empty list and is then skipped, as is one that lacks
    // either of the two threads.
    const threads = [...(threadsInProcess.get(pid)?.values() ?? [])];
    const utilityThread = threads.find(({args}) => /UtilityMain$/.test(args.name));
    const v8HelperThread = threads.find(({args}) => args.name === 'AuctionV8HelperThread');
    if (!utilityThread || !v8HelperThread) {
      continue;
    }
    const {host, target, type} = event.args.data;
    // The time is that of the first event seen, which is the end of the worklet if its start was
    // not recorded. A type other than seller or bidder becomes 'unknown'.
    result.worklets.set(pid, {
      name: 'SyntheticAuctionWorklet',
      cat: event.cat,
      ph: 'I',
      ts: event.ts,
      pid,
      tid: utilityThread.tid,
      rawSourceEvent: event,
      host,
      target,
      type: type === 'seller' || type === 'bidder' ? type : 'unknown',
      args: {data: {utilityThread, v8HelperThread}},
    });
  }
}

export function data(): AuctionWorkletsData {
  return result;
}

export function deps(): string[] {
  return ['Meta'];
}

/*
 * Links JavaScript that ran in an asynchronous task to the call that scheduled the task. It reads
 * no events itself: `finalize` takes the flows, finds the scheduling and running events in the
 * renderer's tree, and fills one map for each direction. Both of those handlers must therefore be
 * complete first.
 */
import type {TraceEntryNode} from '#models/trace/helpers/TreeHelpers.ts';
import {
  type Event,
  isDebuggerAsyncTaskRun,
  isDebuggerAsyncTaskScheduled,
  isProfileCall,
  JS_ENTRY_POINT_NAMES,
  type SyntheticProfileCall,
} from '#models/trace/types/Events.ts';
import * as Flows from './FlowsHandler.ts';
import {appendTo, byName} from './Handler.ts';
import * as Renderer from './RendererHandler.ts';

export interface AsyncJSCallsData {
  /** For the outermost calls of an asynchronous task: the call during which the task was scheduled. */
  asyncCallToScheduler: Map<SyntheticProfileCall, {taskName: string; scheduler: SyntheticProfileCall}>;
  /**
   * The opposite direction, with one entry point for each task that the call scheduled and that
   * ran JavaScript.
   */
  schedulerToRunEntryPoints: Map<SyntheticProfileCall, Event[]>;
}

let result: AsyncJSCallsData = {asyncCallToScheduler: new Map(), schedulerToRunEntryPoints: new Map()};

export function reset(): void {
  result = {asyncCallToScheduler: new Map(), schedulerToRunEntryPoints: new Map()};
}

export const {eventNames, handleEvent} = byName({});

/** The nearest call that encloses the node. */
export function enclosingProfileCall(node: TraceEntryNode | undefined): SyntheticProfileCall | null {
  // The search begins at the parent, so a node that is itself a call doesn't count as its own
  // encloser.
  for (let ancestor = node?.parent; ancestor; ancestor = ancestor.parent) {
    if (isProfileCall(ancestor.entry)) {
      return ancestor.entry;
    }
  }
  return null;
}

/** The outermost entries inside the node that pass the test. */
function outermost(node: TraceEntryNode, test: (entry: Event) => boolean): Event[] {
  // A match ends the descent on its branch, so calls nested in a matching call are left out.
  return node.children.flatMap(child => (test(child.entry) ? child.entry : outermost(child, test)));
}

const entersJS = (entry: Event) => isProfileCall(entry) || JS_ENTRY_POINT_NAMES.has(entry.name);

export function finalize(): void {
  const {entryToNode} = Renderer.data();
  // The first two events of a flow decide, and flows of other kinds are skipped.
  for (const [scheduled, run] of Flows.data().flows) {
    if (!isDebuggerAsyncTaskScheduled(scheduled) || !isDebuggerAsyncTaskRun(run)) {
      continue;
    }
    const scheduler = enclosingProfileCall(entryToNode.get(scheduled));
    const runNode = entryToNode.get(run);
    const entryPoint = runNode && outermost(runNode, entersJS)[0];
    if (!scheduler || !entryPoint) {
      continue;
    }
    appendTo(result.schedulerToRunEntryPoints, scheduler, entryPoint);
    // A second search is needed because the entry point can be a trace event that wraps the calls,
    // while this map is keyed by profile calls.
    for (const call of outermost(runNode, isProfileCall) as SyntheticProfileCall[]) {
      result.asyncCallToScheduler.set(call, {taskName: scheduled.args.taskName, scheduler});
    }
  }
}

export function data(): AsyncJSCallsData {
  return result;
}

export function deps(): string[] {
  return ['Renderer', 'Flows'];
}

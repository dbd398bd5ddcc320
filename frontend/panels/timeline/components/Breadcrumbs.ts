/*
 * Keeps the zoom steps of the timeline as a linked list, from the initial window down, with one of
 * them active. Adding or activating a step passes its window on to the shared BoundsManager, so
 * the minimap and, where asked for, the visible window follow.
 */
import type {Breadcrumb} from '#models/trace/types/File.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';

export function flattenBreadcrumbs(initialBreadcrumb: Breadcrumb): Breadcrumb[] {
  const list = [];
  for (let crumb: Breadcrumb | null = initialBreadcrumb; crumb; crumb = crumb.child) {
    list.push(crumb);
  }
  return list;
}

/** A chain of ever narrower windows of a trace. The active one is what the minimap shows. */
export class Breadcrumbs {
  initialBreadcrumb: Breadcrumb;
  activeBreadcrumb: Breadcrumb;

  constructor(window: TraceWindowMicro) {
    this.initialBreadcrumb = {window, child: null};
    this.activeBreadcrumb = this.initialBreadcrumb;
  }

  /** Replaces the children of the active breadcrumb, within which the window has to lie. */
  add(window: TraceWindowMicro): Breadcrumb {
    if (!this.isTraceWindowWithinTraceWindow(window, this.activeBreadcrumb.window)) {
      throw new Error('Can not add a breadcrumb that is equal to or is outside of the parent breadcrumb TimeWindow');
    }
    const breadcrumb = {window, child: null};
    // This drops the former child and all below it: with the chain A, B, C and A active, adding D
    // leaves A, D.
    this.activeBreadcrumb.child = breadcrumb;
    this.setActiveBreadcrumb(breadcrumb, {removeChildBreadcrumbs: false, updateVisibleWindow: true});
    return breadcrumb;
  }

  isTraceWindowWithinTraceWindow(inner: TraceWindowMicro, outer: TraceWindowMicro): boolean {
    // One shared edge is fine but not both: within 0 to 100, the window 0 to 50 passes and 0 to
    // 100 doesn't.
    return inner.min >= outer.min && inner.max <= outer.max && (inner.min !== outer.min || inner.max !== outer.max);
  }

  setInitialBreadcrumbFromLoadedModifications(initialBreadcrumb: Breadcrumb): void {
    this.initialBreadcrumb = initialBreadcrumb;
    // The list holds at least the breadcrumb passed in, so there is a last one; the deepest step
    // becomes active.
    const last = flattenBreadcrumbs(initialBreadcrumb).at(-1)!;
    this.setActiveBreadcrumb(last, {removeChildBreadcrumbs: false, updateVisibleWindow: true});
  }

  setActiveBreadcrumb(
    breadcrumb: Breadcrumb,
    options: {removeChildBreadcrumbs: boolean; updateVisibleWindow: boolean},
  ): void {
    // Without this option the steps below stay in the chain and can be activated again.
    if (options.removeChildBreadcrumbs) {
      breadcrumb.child = null;
    }
    this.activeBreadcrumb = breadcrumb;
    BoundsManager.instance().setMiniMapBounds(breadcrumb.window);
    if (options.updateVisibleWindow) {
      BoundsManager.instance().setTimelineVisibleWindow(breadcrumb.window);
    }
  }
}

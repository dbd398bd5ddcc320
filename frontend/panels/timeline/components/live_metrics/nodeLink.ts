import {Linkifier} from '#core/common/registration/Linkifier.ts';
import {LiveMetrics, type NodeRef} from '#models/live_metrics/LiveMetrics.ts';
import {Directives, until} from '#ui/lit/lit.ts';

/**
 * A link to the element, or nothing if the page has removed it. It is made when it is first drawn and goes with its row,
 * since a page may shift millions of nodes in a day.
 */
export function nodeLink(ref: NodeRef): unknown {
  const request = LiveMetrics.instance().nodeOf(ref);
  return Directives.guard([request], () => until(request.then(node => node && Linkifier.linkify(node))));
}

/** Whether to hide what surrounds the link. Until that is known, its place is kept. */
export function isRemoved(ref: NodeRef): unknown {
  const request = LiveMetrics.instance().nodeOf(ref);
  return until(request.then(node => !node));
}

import {Linkifier} from '#core/common/registration/Linkifier.ts';
import type {NodeRef} from '#models/live_metrics/LiveMetrics.ts';
import {Directives, until} from '#ui/lit/lit.ts';

/**
 * A link to the node. It is made when it is first drawn and goes with its row, since a page may shift millions of nodes in a
 * day.
 */
export const nodeLink = ({node}: NodeRef): unknown => Directives.guard([node], () => until(Linkifier.linkify(node)));

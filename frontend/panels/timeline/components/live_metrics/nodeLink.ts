import {Linkifier} from '#core/common/registration/Linkifier.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {NodeRef} from '#models/live_metrics/LiveMetrics.ts';
import {until} from '#ui/lit/lit.ts';

const links = new WeakMap<NodeRef, {node: DOMNode; link: Promise<Node>}>();

/** A link to the node. It is made when it is first drawn, since a page may shift thousands of nodes unseen. */
export function nodeLink(ref: NodeRef): unknown {
  let known = links.get(ref);
  if (known?.node !== ref.node) {
    known = {node: ref.node, link: Linkifier.linkify(ref.node)};
    links.set(ref, known);
  }
  return until(known.link);
}

import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';

/** Something of the inspected page that an extension may want to read or change. A text is an address. */
export type PageThing = string | ResourceTreeFrame | ExecutionContext;

/** The addresses that tell whose the thing is. An extension needs access to all of them. */
export function addressesOf(thing: PageThing): string[] {
  if (typeof thing === 'string') {
    return [thing];
  }
  if (thing instanceof ResourceTreeFrame) {
    // A blank or "srcdoc" document has the origin of the document that made it.
    const contexts = thing.resourceTreeModel().target().model(RuntimeModel)?.executionContexts() ?? [];
    const own = contexts.find(({frameId, isDefault}) => isDefault && frameId === thing.id);
    return own ? [thing.url, own.origin] : [thing.url];
  }
  const {frameId, origin} = thing;
  const frame = frameId && thing.target().model(ResourceTreeModel)?.frameForId(frameId);
  return [origin, ...(frame ? addressesOf(frame) : [thing.target().inspectedURL()])];
}

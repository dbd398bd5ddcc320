/*
 * Chooses by the class of the context what to hand to the general reveal function. Other contexts
 * and null do nothing. The reveal is not awaited, so callers can't tell when it is done.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {RevealableEvent} from '#core/sdk/profiling/TraceObject.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import {UIRequestLocation} from '#panels/network/forward/UIRequestLocation.ts';
import {CallTreeContext} from './contexts/CallTreeContext.ts';
import {FileContext} from './contexts/FileContext.ts';
import {RequestContext} from './contexts/RequestContext.ts';

/** Reveals the item that the chat is about, unless its title is a link already. */
export function revealContext(context: AgentContext<unknown> | null): void {
  if (context instanceof RequestContext) {
    void reveal(UIRequestLocation.tab(context.getItem(), 'headers-component'));
  } else if (context instanceof FileContext) {
    void reveal(context.getItem().uiLocation(0, 0));
  } else if (context instanceof CallTreeContext) {
    const {event} = context.getItem();
    // A call tree may come without an event, and then there is nothing to show.
    if (event) {
      void reveal(new RevealableEvent(event));
    }
  }
}

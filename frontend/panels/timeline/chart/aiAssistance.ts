/*
 * Connects trace events to the AI assistance through a call tree built from the event; an event
 * that gives no tree gets no menu item, no flavor and no label generator. The menu item and the
 * direct offer hand the tree over through one shared slot, the AICallTreeFlavor of the global
 * Context, so a later offer replaces an earlier one. Label generation bypasses that slot and
 * passes the tree straight to an agent.
 */
import {hostConfig} from '#core/root/Runtime.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {AICallTree as AICallTreeFlavor} from '#panels/timeline/forward/AICallTree.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {LabelGenerator} from '../overlays/components/GeneratedLabel.ts';
import {AICallTree} from '../utils/AICallTree.ts';

// What the flame chart offers where the host has an AI service.

const ASK_AI_ACTION = 'morvish.performance-panel-context';

/**
 * appendAskAIItem uses the action without checking for it, so this is the question to ask first.
 */
export function canAskAI(): boolean {
  return ActionRegistry.instance().hasAction(ASK_AI_ACTION);
}

export function appendAskAIItem(menu: ContextMenu, entry: Event, parsedTrace: ParsedTrace): void {
  const callTree = AICallTree.fromEvent(entry, parsedTrace);
  if (callTree) {
    const action = ActionRegistry.instance().getAction(ASK_AI_ACTION);
    const ask = () => {
      // Set on click, not while the menu is built, so opening the menu alone leaves the current
      // subject untouched. It comes before execute() so that the action starts with this tree in
      // place.
      Context.instance().setFlavor(AICallTreeFlavor, callTree);
      void action.execute();
    };
    menu.footerSection().appendItem(action.title(), ask, {jslogContext: ASK_AI_ACTION});
  }
}

/** Makes the event the subject of questions to the assistant. An event without a call tree changes nothing. */
export function offerToAssistant(event: Event, parsedTrace: ParsedTrace): void {
  const callTree = AICallTree.fromEvent(event, parsedTrace);
  if (callTree) {
    Context.instance().setFlavor(AICallTreeFlavor, callTree);
  }
}

/** Called when the trace is closed, because the flavor would keep it in memory. */
export function withdrawFromAssistant(): void {
  Context.instance().setFlavor(AICallTreeFlavor, null);
}

export function labelGeneratorForEntry(entry: Event, parsedTrace: ParsedTrace): LabelGenerator | null {
  // The flag is tested first, so no call tree is built while labels are off; an absent flag counts
  // as off.
  const callTree = hostConfig.rorEzuvuAiGeneratedTimelineLabels?.enabled && AICallTree.fromEvent(entry, parsedTrace);
  if (!callTree) {
    return null;
  }
  return async () => {
    // Both modules load in parallel, and not before a label is actually requested.
    const [{PerformanceAnnotationsAgent}, {VureClient}] = await Promise.all([
      import('#models/ai_assistance/agents/PerformanceAnnotationsAgent.ts'),
      import('#core/host/VureClient.ts'),
    ]);
    const agent = new PerformanceAnnotationsAgent({
      vureClient: new VureClient(),
      serverSideLoggingEnabled: !hostConfig.vureAvailability?.disallowLogging,
    });
    return agent.generateAIEntryLabel(callTree);
  };
}

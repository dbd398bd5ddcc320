/*
 * Turns requests from the rest of the program into calls on the timeline panel. Actions are looked
 * up by id and run on the panel found in the current context; without one they do nothing. The
 * revealers and the URL loader instead show the view first and then act on the panel they get from
 * showPanel.
 */
import type {Revealer} from '#core/common/registration/Revealer.ts';
import type {RevealableEvent, TraceObject} from '#core/sdk/profiling/TraceObject.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {TimelinePanel} from './TimelinePanel.ts';
import {eventSelection} from './TimelineSelection.ts';

// How the rest of the workbench reaches the panel.

const ACTIONS = new Map<string, (panel: TimelinePanel) => unknown>([
  ['timeline.toggle-recording', panel => panel.toggleRecording()],
  ['timeline.record-reload', panel => panel.recordReload()],
  ['timeline.save-to-file', panel => panel.saveToFile()],
  ['timeline.load-from-file', panel => panel.selectFileToLoad()],
  ['timeline.jump-to-previous-frame', panel => panel.traceView.jumpToFrame(-1)],
  ['timeline.jump-to-next-frame', panel => panel.traceView.jumpToFrame(1)],
  ['timeline.show-history', panel => panel.showHistoryDropdown()],
  // Their keys also move the caret in a label.
  ['timeline.previous-recording', panel => isEditing() || panel.navigateHistory(1)],
  ['timeline.next-recording', panel => isEditing() || panel.navigateHistory(-1)],
]);

export class ActionDelegate implements ActionDelegateInterface {
  handleAction(context: Context, actionId: string): boolean {
    const panel = context.flavor(TimelinePanel);
    const run = ACTIONS.get(actionId);
    // An unknown id or a context without the panel is reported as not handled.
    if (!panel || !run) {
      return false;
    }
    // The result is ignored, so a history action counts as handled even if isEditing() kept it
    // from running.
    run(panel);
    return true;
  }
}

/** Showing the view creates the panel in the variant that this page uses. */
async function showPanel(): Promise<TimelinePanel> {
  await ViewManager.instance().showView('timeline');
  return TimelinePanel.instance();
}

export class TraceRevealer implements Revealer<TraceObject> {
  async reveal({traceEvents, metadata}: TraceObject<Event, MetaData>): Promise<void> {
    // Only the showing is awaited, so this promise may settle before the events have been
    // processed.
    (await showPanel()).loadFromEvents(traceEvents, metadata);
  }
}

export class EventRevealer implements Revealer<RevealableEvent> {
  async reveal({event}: RevealableEvent<Event>): Promise<void> {
    // No trace is loaded here; the selection applies to what the view shows already.
    (await showPanel()).traceView.select(eventSelection(event));
  }
}

/** For the query parameter "loadTimelineFromURL", whose value has been decoded already. */
export async function loadTimelineFromURL(url: string): Promise<void> {
  // Passed on unchanged, because a second decoding would alter escaped characters: %2541 has
  // become %41, and would then become A.
  (await showPanel()).loadFromURL(url);
}

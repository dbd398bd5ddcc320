import type {Event} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineSelection} from './TimelineSelection.ts';

/** What the views of a trace ask of the panel. */
export interface TimelineViewDelegate {
  readonly element: HTMLElement;
  select(selection: TimelineSelection | null): void;
  /** Selects the innermost of the events, which are in order, that covers the time. */
  selectEntryAtTime(events: readonly Event[] | null, time: Milli): void;
  highlightEvent(event: Event | null): void;
  set3PCheckboxDisabled(disabled: boolean): void;
}

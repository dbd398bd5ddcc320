/*
 * Defines the events through which the overlays report user actions, each a DOM event with a fixed
 * name and, where needed, the overlay or trace event concerned. The map at the end ties each name
 * to its class, so that listeners can be typed. Trace events are imported under another name
 * because the classes here extend the DOM's Event.
 */
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {EntryLabel, TimelineOverlay, TimeRangeLabel} from './OverlayRecords.ts';

// What the overlays manager dispatches on itself.

/** The user has edited an annotation, whose overlay holds the change already, or the annotation has to go. */
export class AnnotationOverlayActionEvent extends Event {
  static readonly eventName = 'annotationoverlayactionsevent';
  readonly overlay: TimelineOverlay;
  readonly action: 'Update' | 'Remove';

  constructor(overlay: TimelineOverlay, action: 'Update' | 'Remove') {
    // Does not bubble, so apart from capturing listeners only those on the dispatching target hear
    // it.
    super(AnnotationOverlayActionEvent.eventName);
    this.overlay = overlay;
    this.action = action;
  }
}

export class ConsentDialogVisibilityChange extends Event {
  static readonly eventName = 'consentdialogvisibilitychange';
  readonly isVisible: boolean;

  constructor(isVisible: boolean) {
    // Composed as well as bubbling, so it also gets out of a shadow tree to listeners further up.
    super(ConsentDialogVisibilityChange.eventName, {bubbles: true, composed: true});
    this.isVisible = isVisible;
  }
}

export class TimeRangeMouseOverEvent extends Event {
  static readonly eventName = 'timerangemouseoverevent';
  readonly overlay: TimeRangeLabel;

  constructor(overlay: TimeRangeLabel) {
    // Bubbles but is not composed, so it stops at the root of a shadow tree it is dispatched in.
    super(TimeRangeMouseOverEvent.eventName, {bubbles: true});
    this.overlay = overlay;
  }
}

/**
 * Carries no overlay: a listener learns only that the pointer has left, and must remember which
 * range it was on if that matters.
 */
export class TimeRangeMouseOutEvent extends Event {
  static readonly eventName = 'timerangemouseoutevent';

  constructor() {
    super(TimeRangeMouseOutEvent.eventName, {bubbles: true});
  }
}

export class EntryLabelMouseClick extends Event {
  static readonly eventName = 'entrylabelmouseclick';
  readonly overlay: EntryLabel;

  constructor(overlay: EntryLabel) {
    super(EntryLabelMouseClick.eventName, {bubbles: true, composed: true});
    this.overlay = overlay;
  }
}

/** The title of a page-load marker was clicked. */
export class EventReferenceClick extends Event {
  static readonly eventName = 'eventreferenceclick';
  readonly event: TraceEvent;

  constructor(event: TraceEvent) {
    super(EventReferenceClick.eventName, {bubbles: true, composed: true});
    this.event = event;
  }
}

/**
 * Each key must equal the eventName of its class, or a typed listener would wait for a name that
 * is not dispatched.
 */
export interface OverlayEventMap {
  annotationoverlayactionsevent: AnnotationOverlayActionEvent;
  consentdialogvisibilitychange: ConsentDialogVisibilityChange;
  timerangemouseoverevent: TimeRangeMouseOverEvent;
  timerangemouseoutevent: TimeRangeMouseOutEvent;
  entrylabelmouseclick: EntryLabelMouseClick;
  eventreferenceclick: EventReferenceClick;
}

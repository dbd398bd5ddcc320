/*
 * Defines the events with which insight cards and sets tell the panel what to activate, outline,
 * hover or zoom to. They share options that let them bubble and cross shadow roots; without these,
 * a listener on an outer element would not hear a card. The payload sits in readonly fields, and
 * the global map at the end gives listeners the right event type for each name.
 */
import type {InsightModel} from '#models/trace/insights/Types.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay, TimelineOverlaySetOptions} from '#panels/timeline/overlays/OverlayRecords.ts';

// What the insights tab and its cards ask of the panel, which listens on the sidebar's element.

const TO_PANEL = {bubbles: true, composed: true};

export class InsightActivated extends Event {
  readonly model: InsightModel;
  readonly insightSetKey: string;

  constructor(model: InsightModel, insightSetKey: string) {
    super('insightactivated', TO_PANEL);
    this.model = model;
    this.insightSetKey = insightSetKey;
  }
}

/**
 * Carries no model, so a listener gets no hint here of which insight was active.
 */
export class InsightDeactivated extends Event {
  constructor() {
    super('insightdeactivated', TO_PANEL);
  }
}

export class InsightProvideOverlays extends Event {
  readonly overlays: TimelineOverlay[];
  readonly options: TimelineOverlaySetOptions;

  constructor(overlays: TimelineOverlay[], options: TimelineOverlaySetOptions) {
    super('insightprovideoverlays', TO_PANEL);
    this.overlays = overlays;
    this.options = options;
  }
}

/** The bounds are absent when the pointer has left. */
export class InsightSetHovered extends Event {
  readonly bounds?: TraceWindowMicro;

  constructor(bounds?: TraceWindowMicro) {
    super('insightsethovered', TO_PANEL);
    this.bounds = bounds;
  }
}

export class InsightSetZoom extends Event {
  readonly bounds: TraceWindowMicro;

  constructor(bounds: TraceWindowMicro) {
    super('insightsetzoom', TO_PANEL);
    this.bounds = bounds;
  }
}

/**
 * These keys have to match the strings passed to super above; the compiler doesn't compare the
 * two.
 */
declare global {
  interface HTMLElementEventMap {
    insightactivated: InsightActivated;
    insightdeactivated: InsightDeactivated;
    insightprovideoverlays: InsightProvideOverlays;
    insightsethovered: InsightSetHovered;
    insightsetzoom: InsightSetZoom;
  }
}

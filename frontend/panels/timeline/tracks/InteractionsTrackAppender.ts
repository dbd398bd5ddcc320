/*
 * Draws the user interactions of a trace as one track and marks those that took too long.
 * appendTrackAtLevel registers the header, then appends the interactions and decorates an entry as
 * soon as its index is known. The colour generator comes from outside, and the popover gains a
 * breakdown element for synthetic interactions.
 */
import type {Generator} from '#core/common/color/ColorGenerator.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {LONG_INTERACTION_THRESHOLD} from '#models/trace/handlers/UserInteractionsHandler.ts';
import {type Event, isSyntheticInteraction} from '#models/trace/types/Events.ts';
import {InteractionBreakdown} from '../components/InteractionBreakdown.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import {addEntryDecoration, makeGroupStyle, makeTrackHeader} from './AppenderUtils.ts';
import type {EntryPopoverInfo, TrackAppender, TrackRegistry} from './TrackAppender.ts';

const UIStrings = {interactions: 'Interactions'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/InteractionsTrackAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class InteractionsTrackAppender implements TrackAppender {
  readonly appenderName = 'Interactions';
  readonly #registry: TrackRegistry;
  readonly #trace: ParsedTrace;
  readonly #colors: Generator;

  constructor(registry: TrackRegistry, trace: ParsedTrace, colors: Generator) {
    this.#registry = registry;
    this.#trace = trace;
    this.#colors = colors;
  }

  appendTrackAtLevel(level: number, expanded?: boolean): number {
    const {interactionEventsWithNoNesting: interactions, interactionsOverThreshold} = this.#trace.UserInteractions;
    if (interactions.length) {
      const style = makeGroupStyle({useDecoratorsForOverview: true});
      const header = makeTrackHeader('interactions', level, i18nString(UIStrings.interactions), style, true, expanded);
      this.#registry.registerTrackForGroup(header, this);
    }
    const data = this.#registry.getFlameChartTimelineData();
    // Decorations are addressed by entry index, which exists only once the interaction has been
    // appended, hence the callback.
    return this.#registry.appendEventsAtLevel(interactions, level, this, (interaction, index) => {
      if (interactionsOverThreshold.has(interaction)) {
        // Both decorations are given processingEnd as their end, in place of the end of the entry
        // itself.
        const end = interaction.processingEnd;
        addEntryDecoration(data, index, {type: 'CANDY', startAtTime: LONG_INTERACTION_THRESHOLD, endAtTime: end});
        addEntryDecoration(data, index, {type: 'WARNING_TRIANGLE', customEndTime: end});
      }
    });
  }

  setPopoverInfo(event: Event, info: EntryPopoverInfo): void {
    if (isSyntheticInteraction(event)) {
      const breakdown = new InteractionBreakdown();
      breakdown.entry = event;
      info.additionalElements.push(breakdown);
    }
  }

  colorForEvent(event: Event): string {
    // The key joins name and interaction id: a name of "Pointer" with id 7 gives "Pointer7".
    // Entries that agree in both share a colour, while equal names with different ids are looked
    // up separately.
    return this.#colors.colorForID(`${nameForEntry(event)}${isSyntheticInteraction(event) ? event.interactionId : ''}`);
  }
}

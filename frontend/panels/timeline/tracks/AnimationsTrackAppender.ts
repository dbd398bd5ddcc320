/*
 * Draws the trace's animations as one track, stacking those that overlap, and marks the ones that
 * could not be composited. The registry does the layout and reports each new entry's index, which
 * the warning needs to find its bar.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getNonCompositedFailure} from '#models/trace/insights/CLSCulprits.ts';
import {addEntryDecoration, makeGroupStyle, makeTrackHeader, themeColor} from './AppenderUtils.ts';
import type {TrackAppender, TrackRegistry} from './TrackAppender.ts';

const UIStrings = {animations: 'Animations'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/tracks/AnimationsTrackAppender', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class AnimationsTrackAppender implements TrackAppender {
  readonly appenderName = 'Animations';
  readonly #registry: TrackRegistry;
  readonly #trace: ParsedTrace;

  constructor(registry: TrackRegistry, trace: ParsedTrace) {
    this.#registry = registry;
    this.#trace = trace;
  }

  appendTrackAtLevel(level: number, expanded?: boolean): number {
    const {animations} = this.#trace.Animations;
    // Without animations no header is registered and the registry returns `level` unchanged, so
    // the next track starts there and no gap is left.
    if (animations.length) {
      const header = makeTrackHeader(
        'animations',
        level,
        i18nString(UIStrings.animations),
        makeGroupStyle(),
        true,
        expanded,
      );
      this.#registry.registerTrackForGroup(header, this);
    }
    return this.#registry.appendEventsAtLevel(animations, level, this, (animation, index) => {
      // The decoration goes in by entry index, so it can be added only after the entry exists.
      if (getNonCompositedFailure(animation).length) {
        addEntryDecoration(this.#registry.getFlameChartTimelineData(), index, {type: 'WARNING_TRIANGLE'});
      }
    });
  }

  colorForEvent(): string {
    return themeColor('--app-color-rendering');
  }
}

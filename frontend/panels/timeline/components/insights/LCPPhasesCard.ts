/*
 * Divides the time up to LCP into phases and shows them as a breakdown in the timeline and as a
 * table. `#sections` supplies both from the trace, while a second table takes its durations from
 * the field metrics that `InsightSetView` sets on the card.
 */
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {microToMilli, milliToMicro} from '#models/trace/helpers/Timing.ts';
import {i18nString, UIStrings} from '#models/trace/insights/LCPPhases.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import type {BreakdownSection, TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {nothing} from '#ui/lit/lit.ts';
import {consecutiveSpans, outlines} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';
import type {TableRow} from './InsightTable.ts';

export class LCPPhasesCard extends InsightCard<ModelOf<'LCPPhases'>> {
  static override readonly litTagName = 'rorezuvu-performance-lcp-by-phases';
  readonly internalName = 'lcp-by-phase';
  override readonly hasAskAISupport = true;

  #sections(): BreakdownSection[] {
    const {phases, lcpTs, lcpMs} = this.model;
    // Zero counts as missing here too, so the card then has no rows and no overlays.
    if (!phases || !lcpTs || !lcpMs) {
      return [];
    }
    const {ttfb, loadDelay, loadTime, renderDelay} = phases;
    // Without a load delay and a load time, only the render delay follows the time to first byte.
    // If just one of them is there, all three phases are listed and the absent one counts as 0.
    const rest: Array<[string, Milli]> =
      loadDelay || loadTime
        ? [
            [i18nString(UIStrings.resourceLoadDelay), loadDelay ?? 0],
            [i18nString(UIStrings.resourceLoadDuration), loadTime ?? 0],
            [i18nString(UIStrings.elementRenderDelay), renderDelay],
          ]
        : [[i18nString(UIStrings.elementRenderDelay), renderDelay]];
    // Subtracting gives the moment from which `lcpMs` is counted: 5000 minus 1200 ms is 3800 ms,
    // passed on as 3,800,000 microseconds.
    return consecutiveSpans(milliToMicro(lcpTs - lcpMs), [
      [i18nString(UIStrings.timeToFirstByte), milliToMicro(ttfb)],
      ...rest.map(([label, time]): [string, Micro] => [label, milliToMicro(time)]),
    ]);
  }

  protected override createOverlays(): TimelineOverlay[] {
    const sections = this.#sections();
    const {lcpRequest} = this.model;
    return sections.length
      ? [...outlines(lcpRequest ? [lcpRequest] : [], 'INFO'), {type: 'TIMESPAN_BREAKDOWN', sections}]
      : [];
  }

  protected renderContent(): unknown {
    const format = (time: Micro) => preciseMillisToString(microToMilli(time));
    const rows = this.#sections().map(
      (span): TableRow => ({
        values: [span.label, format(span.bounds.range)],
        overlays: [{type: 'TIMESPAN_BREAKDOWN', sections: [span]}],
      }),
    );
    // The empty object covers both absent field metrics and absent phases, leaving all four values
    // undefined.
    const {ttfb, loadDelay, loadDuration, renderDelay} = this.fieldMetrics?.lcpPhases ?? {};
    const labels = [
      i18nString(UIStrings.timeToFirstByte),
      i18nString(UIStrings.resourceLoadDelay),
      i18nString(UIStrings.resourceLoadDuration),
      i18nString(UIStrings.elementRenderDelay),
    ];
    // Must list the phases in the order of `labels`, because the index picks the label. A missing
    // phase is dropped, which shortens the list.
    const fieldRows = [ttfb, loadDelay, loadDuration, renderDelay].flatMap((field, index) =>
      field ? {values: [labels[index], format(field.value)]} : [],
    );
    // The field table appears only beside local rows and only with all four phases, so three known
    // phases show none of it.
    return [
      this.table([i18nString(UIStrings.phase), i18nString(UIStrings.duration)], rows, i18nString(UIStrings.noLcp)),
      rows.length && fieldRows.length === labels.length
        ? this.table([i18nString(UIStrings.phase), i18nString(UIStrings.fieldDuration)], fieldRows)
        : nothing,
    ];
  }
}

customElements.define(LCPPhasesCard.litTagName, LCPPhasesCard);

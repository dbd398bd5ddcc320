/*
 * Shows how late the request for the LCP resource started compared with the earliest moment it
 * could have been discovered. The timeline gets the delay as a labelled, striped range, and the
 * card gets a checklist and the image, or a message when there is no such request.
 */
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import {i18nString, UIStrings} from '#models/trace/insights/LCPDiscovery.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {html} from '#ui/lit/lit.ts';
import {checklistSection, imageReference, outlines, section, spanOf} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class LCPDiscoveryCard extends InsightCard<ModelOf<'LCPDiscovery'>> {
  static override readonly litTagName = 'rorezuvu-performance-lcp-discovery';
  readonly internalName = 'lcp-discovery';
  override readonly hasAskAISupport = true;

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.LCP;
  }

  protected override createOverlays(): TimelineOverlay[] {
    const {lcpRequest: entry, earliestDiscoveryTimeTs: earliest} = this.model;
    // A request that starts at the earliest moment, or before it, has no delay to draw, so not
    // even its outline is shown.
    if (!entry || !earliest || entry.ts <= earliest) {
      return [];
    }
    const delay = entry.ts - earliest;
    // The placeholder is filled with a line break and the text is cut there, so the time can get
    // its own element wherever the translation puts it.
    const [before, after] = i18nString(UIStrings.lcpLoadDelay, {PH1: '\n'}).split('\n');
    // As a block, it would be cut without an ellipsis where the span is too short.
    const label = html`<span class="discovery-delay">${before}<span class="discovery-time-ms">${formatMicroSecondsTime(delay)}</span>${after}</span>`;
    const span = spanOf(label, earliest, delay, false);
    // With an earliest time of 1,000,000 and a request at 1,400,000, the stripes and the label
    // both cover 400,000 microseconds, or 400 ms.
    return [
      ...outlines([entry]),
      {type: 'CANDY_STRIPED_TIME_RANGE', bounds: span.bounds, entry},
      {type: 'TIMESPAN_BREAKDOWN', sections: [span], entry, renderLocation: 'ABOVE_EVENT'},
    ];
  }

  protected renderContent(): unknown {
    const {lcpEvent, lcpRequest, checklist} = this.model;
    // The event tells the two messages apart: an LCP without a resource to load, or no LCP at all.
    return lcpRequest && checklist
      ? [checklistSection(checklist), section(imageReference(this.data.parsedTrace, lcpRequest))]
      : section(lcpEvent ? i18nString(UIStrings.noLcpResource) : i18nString(UIStrings.noLcp));
  }
}

customElements.define(LCPDiscoveryCard.litTagName, LCPDiscoveryCard);

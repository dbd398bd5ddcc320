/*
 * Presents the checks on the main document request as a checklist, and turns the failed ones into
 * time spans on the timeline. Overlays and content both depend on the model's data; without it the
 * card has no overlays and an empty body.
 */
import {milliToMicro} from '#models/trace/helpers/Timing.ts';
import {i18nString, UIStrings} from '#models/trace/insights/DocumentLatency.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {checklistSection, spanOf} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class DocumentLatencyCard extends InsightCard<ModelOf<'DocumentLatency'>> {
  static override readonly litTagName = 'rorezuvu-performance-document-latency';
  readonly internalName = 'document-latency';
  override readonly hasAskAISupport = true;

  override getEstimatedSavingsTime(): Milli | undefined {
    return this.model.metricSavings?.FCP;
  }

  override getEstimatedSavingsBytes(): number | undefined {
    return this.model.data?.uncompressedResponseBytes;
  }

  protected override createOverlays(): TimelineOverlay[] {
    if (!this.model.data) {
      return [];
    }
    // The redirect and server durations are in milliseconds and are converted, because the spans
    // use microseconds like the event's own times. The download values are passed on as they are.
    const {documentRequest: entry, redirectDuration, serverResponseTime, checklist} = this.model.data;
    const {downloadStart, download, sendStartTime, requestSent} = entry.args.data.syntheticData;
    const redirects = checklist.noRedirects.value
      ? []
      : [spanOf(i18nString(UIStrings.redirectsLabel), entry.ts, milliToMicro(redirectDuration))];
    const server = checklist.serverResponseIsFast.value
      ? []
      : [
          spanOf(
            i18nString(UIStrings.serverResponseTimeLabel),
            sendStartTime + requestSent,
            milliToMicro(serverResponseTime),
          ),
        ];
    const body = checklist.usesCompression.value
      ? []
      : [spanOf(i18nString(UIStrings.uncompressedDownload), downloadStart, download)];
    const sections = [...redirects, ...server, ...body];
    // Redirects and the uncompressed download also get stripes over their range; the server's
    // response time appears in the breakdown only. If those two checks fail and the server is
    // fast, the result is two stripes, one breakdown with two sections and the selected entry.
    // With no failed check, only the selected entry is left, since an empty breakdown is not
    // added.
    const overlays = [...redirects, ...body].map(
      ({bounds}): TimelineOverlay => ({type: 'CANDY_STRIPED_TIME_RANGE', bounds, entry}),
    );
    if (sections.length) {
      overlays.push({type: 'TIMESPAN_BREAKDOWN', sections, entry, renderLocation: 'BELOW_EVENT'});
    }
    return [...overlays, {type: 'ENTRY_SELECTED', entry}];
  }

  protected renderContent(): unknown {
    return this.model.data && checklistSection(this.model.data.checklist);
  }
}

customElements.define(DocumentLatencyCard.litTagName, DocumentLatencyCard);

/*
 * Shows the worst cluster of layout shifts, with its top culprits, and marks its time span on the
 * timeline. Both the overlay and the content start from the model's worstCluster; without one
 * there is no overlay and the card says that there were no shifts.
 */
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import {i18nString, UIStrings} from '#models/trace/insights/CLSCulprits.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import {EventReferenceClick} from '#panels/timeline/components/EventRef.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {html} from '#ui/lit/lit.ts';
import {section, spanOf} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class CLSCulpritsCard extends InsightCard<ModelOf<'CLSCulprits'>> {
  static override readonly litTagName = 'rorezuvu-performance-cls-culprits';
  readonly internalName = 'cls-culprits';

  protected override createOverlays(): TimelineOverlay[] {
    const worst = this.model.worstCluster;
    const label = html`<div>${i18nString(UIStrings.worstLayoutShiftCluster)}</div>`;
    return worst
      ? [
          {
            type: 'TIMESPAN_BREAKDOWN',
            sections: [spanOf(label, worst.ts, worst.dur, false)],
            entry: worst.events[0],
            renderLocation: 'ABOVE_EVENT',
          },
        ]
      : [];
  }

  protected renderContent(): unknown {
    const worst = this.model.worstCluster;
    if (!worst) {
      return section(i18nString(UIStrings.noLayoutShifts));
    }
    // The map is keyed by the cluster object itself, so worstCluster must be the same object as
    // the key and not an equal copy. A cluster without an entry counts as having no culprits and
    // gets the message for that.
    const culprits = this.model.topCulpritsByCluster.get(worst) ?? [];
    // The cluster is named by its start relative to the insight set: a ts of 5,000,000 with bounds
    // starting at 2,000,000 is shown as the time 3,000,000 microseconds.
    const name = i18nString(UIStrings.layoutShiftCluster, {
      PH1: formatMicroSecondsTime(worst.ts - this.data.bounds.min),
    });
    const list = html`<p class="list-title">${i18nString(UIStrings.topCulprits)}</p>
      <ul class="worst-culprits">${culprits.map(culprit => html`<li>${culprit}</li>`)}</ul>`;
    return html`<div class="insight-section worst-cluster">
        ${i18nString(UIStrings.worstCluster)}
        <button type="button" class="timeline-link" @click=${() => this.dispatchEvent(new EventReferenceClick(worst))}>${name}</button>
      </div>
      ${section(culprits.length ? list : i18nString(UIStrings.noCulprits))}`;
  }
}

customElements.define(CLSCulpritsCard.litTagName, CLSCulpritsCard);

/*
 * Shows which function call caused the most forced reflow, and the stack frames related to it,
 * with links to their source. Rendering builds the cells through a linkifier that the card owns:
 * it is created on first use, shared by the cells and disposed of when the card leaves the
 * document.
 */
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {i18nString, UIStrings} from '#models/trace/insights/ForcedReflow.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {CallFrame, Event} from '#models/trace/types/Events.ts';
import type {TimelineOverlay} from '#panels/timeline/overlays/OverlayRecords.ts';
import {scriptTargetForEvent} from '#panels/timeline/TargetForEvent.ts';
import {buildStackTracePreviewContents} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import {limitedTableRows, outlines} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class ForcedReflowCard extends InsightCard<ModelOf<'ForcedReflow'>> {
  static override readonly litTagName = 'rorezuvu-performance-forced-reflow';
  readonly internalName = 'forced-reflow';

  #linkifier?: Linkifier;

  /**
   * Clearing the field matters as much as disposing, because the card can be connected again and
   * its next render must create a new linkifier. The base class has no such callback to call.
   */
  disconnectedCallback(): void {
    this.#linkifier?.dispose();
    this.#linkifier = undefined;
  }

  protected override createOverlays(): TimelineOverlay[] {
    const {topLevelFunctionCallData: top, aggregatedBottomUpData} = this.model;
    // Without a top call the card offers no overlays at first, even if there are related frames;
    // their rows still carry their own.
    return top
      ? [
          ...outlines(top.topLevelFunctionCallEvents, 'INFO'),
          ...outlines(aggregatedBottomUpData.flatMap(group => group.relatedEvents)),
        ]
      : [];
  }

  /**
   * The frame is resolved against the target of the first of its events. A null frame stands for
   * time that couldn't be attributed and gets a plain label instead of a link.
   */
  #cellOf(frame: CallFrame | null, [event]: readonly Event[]): unknown {
    this.#linkifier ??= new Linkifier();
    return frame
      ? buildStackTracePreviewContents(scriptTargetForEvent(this.data.parsedTrace, event), this.#linkifier, {
          stackTrace: {callFrames: [frame]},
          tabStops: true,
          showColumnNumber: true,
        }).element
      : html`<i>${i18nString(UIStrings.unattributed)}</i>`;
  }

  protected renderContent(): unknown {
    const {topLevelFunctionCallData: top, aggregatedBottomUpData} = this.model;
    // The total is recorded in microseconds, so 12,500 becomes 12.5 ms before formatting. Without
    // a top call its table is left out.
    const topRow = top && {
      values: [
        this.#cellOf(top.topLevelFunctionCall, top.topLevelFunctionCallEvents),
        millisToString(microToMilli(top.totalReflowTime)),
      ],
      overlays: outlines(top.topLevelFunctionCallEvents, 'INFO'),
    };
    const rows = limitedTableRows(aggregatedBottomUpData, group => ({
      values: [this.#cellOf(group.bottomUpData, group.relatedEvents)],
      overlays: outlines(group.relatedEvents),
    }));
    return [
      topRow
        ? this.table(
            [i18nString(UIStrings.topTimeConsumingFunctionCall), i18nString(UIStrings.totalReflowTime)],
            [topRow],
          )
        : nothing,
      this.table([i18nString(UIStrings.relatedStackTrace)], rows),
    ];
  }
}

customElements.define(ForcedReflowCard.litTagName, ForcedReflowCard);

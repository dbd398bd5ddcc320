/*
 * Shows the totals of selector matching and two rankings, by elapsed time and by match attempts.
 * Each ranked selector appears at once, and links to its places in the style sheet are added when
 * the page has answered. Those lookups need a fresh recording and a live target; the answers are
 * cached for later renders.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import '#ui/components/linkifier/Linkifier.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {i18nString, UIStrings} from '#models/trace/insights/SlowCSSSelector.ts';
import type {ModelOf} from '#models/trace/insights/Types.ts';
import type {SelectorTiming} from '#models/trace/types/Events.ts';
import {recordingIsFresh} from '#panels/timeline/FreshRecording.ts';
import {html, nothing, until} from '#ui/lit/lit.ts';
import {section} from './cardParts.ts';
import {InsightCard} from './InsightCard.ts';

export class SlowCSSSelectorCard extends InsightCard<ModelOf<'SlowCSSSelector'>> {
  static override readonly litTagName = 'rorezuvu-performance-slow-css-selector';
  readonly internalName = 'slow-css-selector';

  /**
   * Answers by selector and style sheet. Only found ranges are kept, so a lookup without ranges is
   * made again on the next render.
   */
  readonly #ranges = new Map<string, Protocol.CSS.SourceRange[]>();

  /** Links to the places of the selector in the live page's style sheet, if that is the recorded one. */
  async #linksOf({selector: selectorText, style_sheet_id: styleSheetId}: SelectorTiming): Promise<unknown> {
    // Style sheet ids mean something only in the page that was recorded. For any other trace the
    // target is null, and the selector stays without links.
    const target = recordingIsFresh(this.data.parsedTrace) ? TargetManager.instance().primaryPageTarget() : null;
    const header = target?.model(CSSModel)?.styleSheetHeaderForId(styleSheetId);
    const url = header?.resourceURL();
    if (!target || !url) {
      return nothing;
    }
    // Encoding both parts as JSON keeps them apart, so two different pairs can't end up with the
    // same key.
    const key = JSON.stringify({selectorText, styleSheetId});
    const ranges =
      this.#ranges.get(key) ??
      (await target.cssAgent().invoke_getLocationForSelector({selectorText, styleSheetId})).ranges;
    if (!ranges) {
      return nothing;
    }
    this.#ranges.set(key, ranges);
    return ranges.map(({startLine, startColumn}, index) => {
      const data = {
        url,
        lineNumber: startLine,
        columnNumber: startColumn,
        linkText: `[${index + 1}]`,
        title: `${styleSheetId} line ${startLine + 1}:${startColumn + 1}`,
      };
      return html`${index ? ', ' : ' '}<rorezuvu-linkifier .data=${data}></rorezuvu-linkifier>`;
    });
  }

  protected renderContent(): unknown {
    const {topElapsedMs, topMatchAttempts, totalElapsedMs, totalMatchAttempts, totalMatchCount} = this.model;
    if (!topElapsedMs.length) {
      return section(i18nString(UIStrings.enableSelectorData));
    }
    const rowOf = (timing: SelectorTiming, value: unknown) => ({
      values: [html`${timing.selector}${until(this.#linksOf(timing))}`, value],
    });
    const totals = [
      [i18nString(UIStrings.elapsed), millisToString(totalElapsedMs)],
      [i18nString(UIStrings.matchAttempts), totalMatchAttempts],
      [i18nString(UIStrings.matchCount), totalMatchCount],
    ];
    // The trace gives elapsed times per selector in microseconds, so 2500 becomes 2.5 ms before
    // formatting. The total is in milliseconds already.
    return [
      this.table(
        [i18nString(UIStrings.total), ''],
        totals.map(values => ({values})),
      ),
      this.table(
        [i18nString(UIStrings.topSelectors), i18nString(UIStrings.elapsed)],
        topElapsedMs.map(timing => rowOf(timing, millisToString(microToMilli(timing['elapsed (us)'])))),
      ),
      this.table(
        [i18nString(UIStrings.topSelectors), i18nString(UIStrings.matchAttempts)],
        topMatchAttempts.map(timing => rowOf(timing, timing.match_attempts)),
      ),
    ];
  }
}

customElements.define(SlowCSSSelectorCard.litTagName, SlowCSSSelectorCard);

/*
 * Provides the pieces that insight cards are put together from: sections, overlay records, limited
 * tables, and references to events, scripts and images. The plain functions return templates or
 * records; three custom elements with shadow roots of their own draw references and checklists,
 * each rendering when its property is set. The elements are defined at the end, so importing a
 * helper also registers the tags that its template uses.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/icon_button/Icon.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {resourceForURL} from '#models/bindings/ResourceUtils.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Script} from '#models/trace/handlers/ScriptsHandler.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {sumOf} from '#models/trace/insights/Common.ts';
import type {Checklist} from '#models/trace/insights/Types.ts';
import type {SyntheticNetworkRequest, Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {EventReferenceClick} from '#panels/timeline/components/EventRef.ts';
import type {BreakdownSection, EntryOutline} from '#panels/timeline/overlays/OverlayRecords.ts';
import {shortenUrl} from '#panels/timeline/utils/Helpers.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render, type TemplateResult, until} from '#ui/lit/lit.ts';
import {recordingIsFresh} from '../../FreshRecording.ts';
import type {TableRow} from './InsightTable.ts';
import styles from './insightCard.css?inline';

const UIStrings = {
  otherItems: '{n, plural, =1 {# other} other {# others}}',
  successAriaLabel: 'Passed: {PH1}',
  failedAriaLabel: 'Failed: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/insights/cardParts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// Small building blocks of the insight cards.

export function section(content: unknown): TemplateResult {
  return html`<div class="insight-section">${content}</div>`;
}

/**
 * Takes any iterable, such as the keys of a map or a set, and reads it once. Callers that don't
 * mean a problem have to pass another reason.
 */
export function outlines(
  entries: Iterable<TraceEvent>,
  outlineReason: EntryOutline['outlineReason'] = 'ERROR',
): EntryOutline[] {
  return [...entries].map(entry => ({type: 'ENTRY_OUTLINE', entry, outlineReason}));
}

export function spanOf(label: unknown, start: Micro, duration: Micro, showDuration = true): BreakdownSection {
  return {label, bounds: traceWindowFromMicroSeconds(start, start + duration), showDuration};
}

/** One after the other from `start` on. */
export function consecutiveSpans(start: Micro, phases: Array<[label: string, duration: Micro]>): BreakdownSection[] {
  // Each span starts at `start` plus the durations before it: from 100, phases of 20 and 30 give
  // 100 to 120 and 120 to 150. Gaps between phases can't be expressed.
  return phases.map(([label, duration], index) =>
    spanOf(label, start + sumOf(phases.slice(0, index), ([, time]) => time), duration),
  );
}

export function otherItemsLabel(count: number): string {
  return i18nString(UIStrings.otherItems, {n: count});
}

/**
 * At most `limit` rows: the last one stands for all items that don't fit, with their overlays and `summarize` of them.
 */
export function limitedTableRows<T>(
  items: readonly T[],
  mapToRow: (item: T) => TableRow,
  {limit = 10, summarize = (_rest: T[]): string => ''} = {},
): TableRow[] {
  // A list that just fits needs no summary row, so 10 items with a limit of 10 all get their own.
  if (items.length <= limit) {
    return items.map(mapToRow);
  }
  // One place is kept for the summary: with a limit of 10 and 12 items, nine rows are mapped and
  // three items are left over.
  const rows = items.slice(0, limit - 1).map(mapToRow);
  const rest = items.slice(limit - 1);
  // Cut to the column count of the first row, so a table with one column gets just the label. This
  // needs at least one mapped row, hence a limit of 2 or more once items are left over.
  const values = [otherItemsLabel(rest.length), summarize(rest)].slice(0, rows[0].values.length);
  // Left-over items are mapped too, but only for their overlays, so that pointing at the last row
  // can still outline all of them.
  return [...rows, {values, overlays: rest.flatMap(item => mapToRow(item).overlays ?? [])}];
}

/**
 * Undefined for a missing or unparsable URL, which lets callers choose their own fallback.
 */
function shortNameOf(url: string | undefined): string | undefined {
  const parsed = URL.parse(url ?? '');
  return parsed ? shortenUrl(parsed) : undefined;
}

/** A link that selects an event in the charts. */
export class EventRef extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});

  set data({event, text}: {event: TraceEvent; text: string}) {
    // The click stops here, so that a surrounding row or card doesn't react to it as well. What
    // leaves the element instead is an event that names the trace event.
    const select = (click: Event): void => {
      click.stopPropagation();
      this.dispatchEvent(new EventReferenceClick(event));
    };
    render(html`<button type="button" class="timeline-link" @click=${select}>${text}</button>`, this.#shadow);
  }
}

export function eventRef(
  event: SyntheticNetworkRequest,
  {title, text}: {title?: string; text?: string} = {},
): TemplateResult {
  const {url} = event.args.data;
  // An empty text or short name also falls through to the next choice, hence `||`. The full URL
  // stays available as the title, unless the caller gives one.
  return html`<rorezuvu-performance-event-ref title=${title ?? url} .data=${{event, text: text || shortNameOf(url) || url}}></rorezuvu-performance-event-ref>`;
}

export function requestRow(request: SyntheticNetworkRequest, value: string, text?: string): TableRow {
  return {values: [eventRef(request, {text}), value], overlays: outlines([request])};
}

export function scriptReference({request, url, inline, content, scriptId}: Script): unknown {
  // Only inline scripts get this text, the start of their source, since the URL alone would not
  // tell them apart from others in the same document.
  const text = inline ? `(inline) ${trimEndWithMaxLength(content ?? '', 15)}` : undefined;
  // With a request the result is a link; otherwise it is plain text: the short URL, then the
  // inline text, then the script id.
  return request ? eventRef(request, {text}) : (shortNameOf(url) ?? text ?? `script id: ${scriptId}`);
}

/**
 * The picture that the page got. For the trace of another page there is none: at its address there may be another
 * picture by now, and asking for it would tell the site that somebody looks at the trace.
 */
async function thumbnailOf(trace: ParsedTrace, {args}: SyntheticNetworkRequest): Promise<unknown> {
  const {url, mimeType} = args.data;
  // Both conditions have to hold before the page's resources are searched: an image type and a
  // fresh recording. Otherwise the image below never gets a source.
  const resource = mimeType?.includes('image') && recordingIsFresh(trace) ? resourceForURL(url) : null;
  const image = Object.assign(document.createElement('img'), {className: 'element-img', alt: ''});
  // Registered before the source is set, so that a failure to load is not missed; the broken image
  // is then hidden.
  image.addEventListener('error', () => image.classList.add('hidden'));
  await resource?.populateImageSource(image);
  // No source means that no resource was found or that it supplied none, and then no empty image
  // is left in the row.
  return image.hasAttribute('src') ? image : nothing;
}

export class ImageReference extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});

  /**
   * The link and the size are drawn at once; the picture joins them when its promise resolves.
   */
  set data({trace, request}: {trace: ParsedTrace; request: SyntheticNetworkRequest}) {
    render(
      html`<div class="image-ref">
        ${until(thumbnailOf(trace, request), nothing)}
        <span class="element-img-details">
          ${eventRef(request)}
          <span class="element-img-details-size">${bytesToString(request.args.data.decodedBodyLength)}</span>
        </span>
      </div>`,
      this.#shadow,
    );
  }
}

export function imageReference(trace: ParsedTrace, request: SyntheticNetworkRequest): TemplateResult {
  return html`<rorezuvu-performance-image-reference .data=${{trace, request}}></rorezuvu-performance-image-reference>`;
}

export class ChecklistView extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});

  set checklist(checks: Checklist) {
    // Rows keep the order of the object's keys. The icon shows the outcome only by its shape and
    // colour, so the label for screen readers repeats it as passed or failed.
    const items = Object.values(checks).map(
      ({label, value}) => html`<li>
        <rorezuvu-icon role="img" name=${value ? 'check-circle' : 'clear'} class=${value ? 'check-passed' : 'check-failed'}
          aria-label=${i18nString(value ? UIStrings.successAriaLabel : UIStrings.failedAriaLabel, {PH1: label})}></rorezuvu-icon>
        <span data-checklist-label>${label}</span>
      </li>`,
    );
    render(html`<ul class="checklist">${items}</ul>`, this.#shadow);
  }
}

export function checklistSection(checks: Checklist): TemplateResult {
  return section(html`<rorezuvu-performance-checklist .checklist=${checks}></rorezuvu-performance-checklist>`);
}

// Each name has to match the tag in the templates above, or the element stays inert and its
// property setter never runs.
customElements.define('rorezuvu-performance-event-ref', EventRef);
customElements.define('rorezuvu-performance-image-reference', ImageReference);
customElements.define('rorezuvu-performance-checklist', ChecklistView);

/*
 * Renders the details of a selected layout shift, or of a whole cluster of shifts, as a table in a
 * shadow root. Data enters through setData, which stores the start of the trace, looks up the
 * insight for the event's navigation and passes event and insight on to the code that builds rows,
 * culprits and links. Without a usable insight just the title appears. The event itself is not
 * stored, so a new selection needs another setData call. Hovering a row and clicking a link are
 * reported to the surroundings as DOM events dispatched from the element.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsTime, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {TraceInsightSets} from '#models/trace/insights/InsightSets.ts';
import * as Events from '#models/trace/types/Events.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import {EventReferenceClick} from './EventRef.ts';
import styles from './eventDetails.css?inline';
import './NodeLink.ts';

const UIStrings = {
  startTime: 'Start time',
  shiftScore: 'Shift score',
  elementsShifted: 'Elements shifted',
  culprit: 'Culprit',
  total: 'Total',
  parentCluster: 'Parent cluster:',
  cluster: 'Layout shift cluster @ {PH1}',
  layoutShift: 'Layout shift @ {PH1}',
  fontRequest: 'Font request:',
  injectedIframe: 'Injected iframe:',
  nonCompositedAnimation: 'Non-composited animation:',
  animation: 'Animation',
  unsizedImage: 'Unsized image:',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/LayoutShiftDetails', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Shift = Events.SyntheticLayoutShift;
type Cluster = Events.SyntheticLayoutShiftCluster;

/**
 * What may have caused one shift, grouped by kind. An animation entry can lack its trace event,
 * and such an entry gets no line in the table.
 */
interface Culprits {
  fontRequests: readonly Events.SyntheticNetworkRequest[];
  iframeIds: readonly string[];
  nonCompositedAnimations: ReadonlyArray<{animation?: Events.Event}>;
  unsizedImages: readonly Events.BackendNodeId[];
}

/** The part of the insight "CLSCulprits" that is used here. */
interface CulpritsInsight {
  /**
   * Keyed by the shift object itself, so an equal copy of a shift finds nothing here.
   */
  shifts: ReadonlyMap<Shift, Culprits>;
  clusters: readonly Cluster[];
}

/**
 * Passes no trace, which makes the link element treat the id as one of the live page. Both uses
 * are therefore reached only for a fresh recording. The frame goes along because the link is made
 * only while the node is still in that frame.
 */
function nodeLink(backendNodeId: number, {args}: Shift): TemplateResult {
  return html`<rorezuvu-performance-node-link .data=${{backendNodeId, frame: args.frame}}></rorezuvu-performance-node-link>`;
}

/** The summary of a layout shift or of a cluster: scores, what moved, and what probably moved it. */
export class LayoutShiftDetails extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Start of the trace in microseconds. Times on screen are relative to it.
   */
  #zeroTime = 0;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /** Nodes are only found in the page, and so only listed, for a fresh recording. */
  setData(event: Shift | Cluster, insightSets: TraceInsightSets | null, trace: ParsedTrace, isFresh: boolean): void {
    // Has to be set before the template is built, because the links and start times below subtract
    // it.
    this.#zeroTime = trace.Meta.traceBounds.min;
    // A cluster is told from a single shift by its "events" property, and carries its navigation
    // id at the top level instead of in its args.
    const navigationId = 'events' in event ? event.navigationId : event.args.data.navigationId;
    // Events before any navigation are filed under NO_NAVIGATION. The value stays unknown at first
    // because the model can hold an Error in place of a result, which is ruled out before the
    // cast.
    const insight: unknown = insightSets?.get(navigationId ?? Events.NO_NAVIGATION)?.model.CLSCulprits;
    render(
      html`<div class="layout-shift-details" @mouseleave=${() => this.#togglePopover(false)}>
        <div class="title"><span class="swatch"></span>${nameForEntry(event)}</div>
        ${insight && !(insight instanceof Error) ? this.#renderTable(event, insight as CulpritsInsight, isFresh) : nothing}
      </div>`,
      this.#shadow,
    );
  }

  /**
   * The event is left out when hiding. Since the event is composed and bubbles, listeners outside
   * enclosing shadow roots receive it too.
   */
  #togglePopover(show: boolean, event?: Shift): void {
    this.dispatchEvent(new CustomEvent('toggle-popover', {detail: {event, show}, bubbles: true, composed: true}));
  }

  /**
   * Builds a button that selects another trace event. The popover is closed first, as the click
   * moves on from the row it belongs to. A message without {PH1}, such as "Animation", shows no
   * time.
   */
  #link(event: Events.Event, message: string): TemplateResult {
    const select = (): void => {
      this.#togglePopover(false);
      this.dispatchEvent(new EventReferenceClick(event));
    };
    const text = i18nString(message, {PH1: formatMicroSecondsTime(event.ts - this.#zeroTime)});
    return html`<button class="timeline-link" @click=${select}>${text}</button>`;
  }

  /**
   * Lists the culprits in a fixed order: fonts, iframes, animations, images. Returning [] from
   * flatMap drops frames that the page no longer has and entries without an animation.
   */
  #renderCulprits(shift: Shift, culprits: Culprits): TemplateResult[] {
    const item = (title: string, link: unknown) => html`<div class="culprit">${i18nString(title)} ${link}</div>`;
    const urlOptions = {tabStop: true, showColumnNumber: false, maxLength: 20};
    return [
      ...culprits.fontRequests.map(({args}) =>
        item(UIStrings.fontRequest, Linkifier.linkifyURL(args.data.url, urlOptions)),
      ),
      ...culprits.iframeIds
        .flatMap(id => FrameManager.instance().getFrame(id) ?? [])
        .map(frame => item(UIStrings.injectedIframe, Linkifier.linkifyRevealable(frame, frame.displayName()))),
      ...culprits.nonCompositedAnimations
        .flatMap(({animation}) => animation ?? [])
        .map(animation => item(UIStrings.nonCompositedAnimation, this.#link(animation, UIStrings.animation))),
      ...culprits.unsizedImages.map(id => item(UIStrings.unsizedImage, nodeLink(id, shift))),
    ];
  }

  #renderTable(event: Shift | Cluster, insight: CulpritsInsight, isFresh: boolean): TemplateResult {
    const isCluster = 'events' in event;
    const shifts = (isCluster ? event.events : [event]).map(shift => {
      // Stays false for an old recording, so that no culprit is looked up or linked there.
      const culprits = isFresh && insight.shifts.get(shift);
      return {
        shift,
        nodes: shift.args.data.impacted_nodes ?? [],
        culprits: culprits ? this.#renderCulprits(shift, culprits) : [],
      };
    });
    // A cluster keeps the column in a fresh recording even if none of its shifts lists a node,
    // while a single shift needs at least one. Index 0 exists in that case, as the list was made
    // from the event itself.
    const showsNodes = isFresh && (isCluster || shifts[0].nodes.length > 0);
    const titles = [
      UIStrings.startTime,
      UIStrings.shiftScore,
      ...(showsNodes ? [UIStrings.elementsShifted] : []),
      ...(shifts.some(({culprits}) => culprits.length) ? [UIStrings.culprit] : []),
    ];
    // Shifts with a score of zero get no row. Scores show four decimals, so 0.05 reads "0.0500".
    // Start times go from microseconds to milliseconds: 250,000 after the trace start becomes 250.
    // The culprit cell comes last, so leaving it out of one row moves no other cell.
    const rows = shifts
      .filter(({shift}) => shift.args.data.weighted_score_delta)
      .map(
        ({shift, nodes, culprits}) => html`<tr data-ts=${shift.ts} @mouseover=${() => this.#togglePopover(true, shift)}>
          <td>${isCluster ? this.#link(shift, UIStrings.layoutShift) : preciseMillisToString((shift.ts - this.#zeroTime) / 1000)}</td>
          <td>${shift.args.data.weighted_score_delta.toFixed(4)}</td>
          ${showsNodes ? html`<td>${nodes.map(({node_id}) => (node_id ? nodeLink(node_id, shift) : nothing))}</td>` : nothing}
          ${culprits.length ? html`<td>${culprits}</td>` : nothing}
        </tr>`,
      );
    // The total is the cluster's own cumulative score, not a sum over the visible rows.
    if (isCluster) {
      rows.push(
        html`<tr class="total"><td>${i18nString(UIStrings.total)}</td><td>${event.clusterCumulativeScore.toFixed(4)}</td></tr>`,
      );
    }
    // The parent is found by object identity. A cluster has none, and a shift in no listed cluster
    // gets no parent line.
    const parent = !isCluster && insight.clusters.find(({events}) => events.includes(event));
    return html`<table>
        <thead><tr>${titles.map(title => html`<th>${i18nString(title)}</th>`)}</tr></thead>
        <tbody>${rows}</tbody>
      </table>
      ${parent ? html`<div>${i18nString(UIStrings.parentCluster)} ${this.#link(parent, UIStrings.cluster)}</div>` : nothing}`;
  }
}

customElements.define('rorezuvu-performance-layout-shift-details', LayoutShiftDetails);

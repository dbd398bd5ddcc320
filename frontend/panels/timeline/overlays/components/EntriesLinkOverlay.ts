/*
 * Draws one link: a box around each end, and either a button that offers to start the link or an
 * arrow. The owner places the boxes and then hands over coordinates and state together, and each
 * such assignment draws at once. Mouse positions arrive separately and cause a redraw only while
 * the second entry is still to be chosen.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import '#ui/components/icon_button/Icon.ts';
import {html, nothing, render, svg, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {PlacedEntry} from '../OverlayGeometry.ts';
import type {EntriesLink} from '../OverlayRecords.ts';
import styles from './entriesLinkOverlay.css?inline';

const UIStrings = {diagram: 'Links between entries', createLink: 'Link to another entry'} as const;
const str_ = i18n.registerUIStrings('panels/timeline/overlays/components/EntriesLinkOverlay', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In pixels. A narrower entry gets no circle, which is itself 4 wide.
 */
const MIN_WIDTH_FOR_CIRCLE = 8;

export class EntryLinkStartCreating extends Event {
  static readonly eventName = 'entrylinkstartcreating';

  constructor() {
    super(EntryLinkStartCreating.eventName, {bubbles: true, composed: true});
  }
}

export interface LinkEnd extends PlacedEntry {
  isVisible: boolean;
  /** False for an ancestor that stands in for an entry which the user has hidden. */
  isSource: boolean;
}

export interface EntriesLinkData {
  state: EntriesLink['state'];
  from: LinkEnd;
  to: LinkEnd | null;
  hideArrow: boolean;
  canvasWidth: number;
}

interface Point {
  x: number;
  y: number;
}

/** An arrow between two entries with a box around each. It fills the overlays' container and shares its coordinates. */
export class EntriesLinkOverlay extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Made once and outside the template, because the owner asks for the boxes before the first data
   * arrives and positions them itself, which has to outlast each render.
   */
  readonly #fromBox = Object.assign(document.createElement('div'), {className: 'entry-wrapper from-highlight-wrapper'});
  readonly #toBox = Object.assign(document.createElement('div'), {className: 'entry-wrapper to-highlight-wrapper'});
  #data: EntriesLinkData | null = null;
  #looseEnd: Point | null = null;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /** The owner places the two boxes. */
  entryFromWrapper(): HTMLElement {
    return this.#fromBox;
  }

  entryToWrapper(): HTMLElement {
    return this.#toBox;
  }

  set data(data: EntriesLinkData) {
    this.#data = data;
    this.#render();
  }

  /** Where the arrow ends while the link has no second entry. */
  set looseEnd(point: Point) {
    // Kept in any state, so that the arrow points to the mouse as soon as the link is pending.
    this.#looseEnd = point;
    if (this.#data?.state === 'pending_to_event') {
      this.#render();
    }
  }

  #render(): void {
    const {state, from, to, hideArrow} = this.#data!;
    for (const [box, end] of [
      [this.#fromBox, from],
      [this.#toBox, to],
    ] as const) {
      // While there is no second entry, its box stays hidden.
      box.hidden = !end?.isVisible;
      box.classList.toggle('entry-is-not-source', !end?.isSource);
    }
    const isOffered = state === 'creation_not_started';
    render(
      html`<svg class="connectorContainer" role="region" aria-label=${i18nString(UIStrings.diagram)}>
          ${isOffered || hideArrow ? nothing : this.#renderArrow()}
        </svg>
        ${this.#fromBox}${this.#toBox}
        ${
          isOffered
            ? html`<rorezuvu-icon
                class="create-link-icon"
                name="arrow-right-circle"
                role="button"
                title=${i18nString(UIStrings.createLink)}
                style="left: ${from.x + from.width}px; top: ${from.y}px"
                jslog=${VisualLogging.action('timeline.annotations.create-entry-link').track({click: true})}
                @click=${() => this.dispatchEvent(new EntryLinkStartCreating())}></rorezuvu-icon>`
            : nothing
        }`,
      this.#shadow,
    );
  }

  #renderArrow(): TemplateResult | typeof nothing {
    const {from, to, canvasWidth} = this.#data!;
    // A loose end doesn't count as visible, so an unfinished link disappears with its first entry.
    if (!from.isVisible && !to?.isVisible) {
      return nothing;
    }
    // The line runs from the middle of the right edge to the middle of the left edge. Until the
    // mouse has moved, a loose end lies on the start and the line has no length.
    const start = {x: from.x + from.width, y: from.y + from.height / 2};
    const end = to ? {x: to.x, y: to.y + to.height / 2} : (this.#looseEnd ?? start);

    // Towards an end that is out of view the line fades, reaching nothing at the edge of the canvas.
    const fades = to !== null && from.isVisible !== to.isVisible;
    // The gradient starts at the visible end, whichever way the link points.
    const [solid, faded] = from.isVisible ? [start, end] : [end, start];
    // The distance from the visible end to the edge of the canvas. With a canvas of 1000, a start
    // at 800 and an unseen end at 1200, it is 200 of 400, so the line is gone halfway, at 1000.
    // With an unseen start at -300 and an end at 100 it is 100 of 400, which is reached at 0.
    const room = from.isVisible ? canvasWidth - start.x : end.x;
    // A line that doesn't run to the right fades over its whole length, which also keeps zero out
    // of the division.
    const fadePoint = end.x > start.x ? clamp(room / (end.x - start.x), 0, 1) : 1;

    const circleAt = (point: Point, linkEnd: LinkEnd | null, name: string) =>
      linkEnd?.isVisible && linkEnd.isSource && linkEnd.width >= MIN_WIDTH_FOR_CIRCLE
        ? svg`<circle class=${name} cx=${point.x} cy=${point.y} r="2"></circle>`
        : nothing;
    return svg`<defs>
        <linearGradient id="fade" gradientUnits="userSpaceOnUse" x1=${solid.x} y1=${solid.y} x2=${faded.x} y2=${faded.y}>
          <stop offset="0" stop-color="currentColor"></stop>
          <stop offset=${fadePoint} stop-color="currentColor" stop-opacity="0"></stop>
        </linearGradient>
        <marker id="arrow" orient="auto" markerWidth="3" markerHeight="4" refX="4" refY="2" overflow="visible">
          <path d="M0,0 V4 L4,2 Z" fill="currentColor"></path>
        </marker>
      </defs>
      <line
        x1=${start.x} y1=${start.y} x2=${end.x} y2=${end.y}
        stroke=${fades ? 'url(#fade)' : 'currentColor'}
        stroke-width="2"
        stroke-dasharray=${from.isSource && (to?.isSource ?? true) ? nothing : 4}
        marker-end=${!to || to.isVisible ? 'url(#arrow)' : nothing}></line>
      ${circleAt(start, from, 'entryFromConnector')}${circleAt(end, to, 'entryToConnector')}`;
  }
}

customElements.define('rorezuvu-entries-link-overlay', EntriesLinkOverlay);

/**
 * Lets the owner look the element up by its tag name without a cast.
 */
declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-entries-link-overlay': EntriesLinkOverlay;
  }
}

/*
 * Shows the path to the selected node as a row of links, with arrow buttons when the row is too
 * wide. New data schedules a rendering and then a measurement, which also follows scrolling and
 * resizing. The measurement renders again just when the overflow or the scroll position has
 * changed, so the two don't call each other endlessly. A click on a crumb is reported as an event,
 * and the marked crumb stays the same until new data arrives.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/node_text/NodeText.ts';
import type {NodeTextData} from '#ui/components/node_text/NodeText.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './elementsBreadcrumbs.css?inline';
import type {ElementsComponentsNode} from './Helper.ts';

const UIStrings = {
  breadcrumbs: 'DOM tree breadcrumbs',
  scrollLeft: 'Scroll left',
  scrollRight: 'Scroll right',
  text: '(text)',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/ElementsBreadcrumbs', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Scroll offsets this close to an end count as the end, in pixels. */
const END_TOLERANCE = 10;

export class NodeSelectedEvent extends Event {
  readonly legacyDomNode: DOMNode;

  constructor(node: ElementsComponentsNode) {
    super('breadcrumbsnodeselected');
    this.legacyDomNode = node.legacyDomNode;
  }
}

export function determineElementTitle(node: ElementsComponentsNode): NodeTextData {
  switch (node.nodeType) {
    case Node.ELEMENT_NODE: {
      // Duplicates go, and so does the empty string that outer white space leaves: " a b a" gives
      // "a" and "b". Without the attribute the set is built from undefined and the list is empty.
      const nodeClasses = [...new Set(node.getAttribute('class')?.split(/\s+/))].filter(Boolean);
      return node.pseudoType
        ? {nodeTitle: `::${node.pseudoType}`}
        : {nodeTitle: node.nodeNameNicelyCased, nodeId: node.getAttribute('id') || undefined, nodeClasses};
    }
    case Node.TEXT_NODE:
      return {nodeTitle: i18nString(UIStrings.text)};
    case Node.COMMENT_NODE:
      return {nodeTitle: '<!-->'};
    case Node.DOCUMENT_TYPE_NODE:
      return {nodeTitle: '<!doctype>'};
    default:
      // Shadow roots land here, as their node type is that of a document fragment.
      return {nodeTitle: node.shadowRootType ? '#shadow-root' : node.nodeNameNicelyCased};
  }
}

export interface ElementsBreadcrumbsData {
  /** From the selected node up to the root. */
  crumbs: readonly ElementsComponentsNode[];
  selectedNode: ElementsComponentsNode | null;
}

/** The path from the top of the document to the selected node. */
export class ElementsBreadcrumbs extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #resizeObserver = new ResizeObserver(() => this.#measure(true));
  #data: ElementsBreadcrumbsData = {crumbs: [], selectedNode: null};
  #overflowing = false;
  #position: 'start' | 'middle' | 'end' = 'start';
  #userScrolled = false;

  set data(data: ElementsBreadcrumbsData) {
    this.#data = data;
    // A new selection may be scrolled into view again, even if the user had scrolled the previous
    // path.
    this.#userScrolled = false;
    void scheduleRender(this, () => {
      // Rendering comes first, because the measurement looks up the new row and its selected crumb
      // in the shadow root.
      this.#render();
      this.#measure(true);
    });
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    this.#resizeObserver.observe(this);
  }

  disconnectedCallback(): void {
    this.#resizeObserver.disconnect();
  }

  /**
   * Scroll events pass false for showSelected, since bringing the selected crumb back into view
   * would work against the scrolling that caused them.
   */
  #measure(showSelected: boolean): void {
    void RenderCoordinator.read(() => {
      const viewport = this.#shadow.querySelector('.crumbs-window');
      if (!viewport) {
        return;
      }
      // Compared with the whole bar, so that the arrows themselves can't cause the overflow.
      const overflowing = viewport.firstElementChild!.clientWidth > this.clientWidth;
      // This happens before the scrolling below, because showing the arrows takes room from the
      // viewport and could push the selected crumb out of sight again.
      if (overflowing !== this.#overflowing) {
        this.#overflowing = overflowing;
        this.#render();
      }
      if (showSelected && overflowing && !this.#userScrolled) {
        viewport.querySelector('.selected')?.scrollIntoView({block: 'nearest', inline: 'nearest'});
      }
      const {scrollLeft, scrollWidth, clientWidth} = viewport;
      // With a scrollWidth of 900 and a clientWidth of 400 the largest offset is 500, so 490 and
      // more count as the end.
      const isAtEnd = scrollLeft >= scrollWidth - clientWidth - END_TOLERANCE;
      // The start is tested first: a row that fits has the offset 0 and would pass both tests.
      const position = scrollLeft < END_TOLERANCE ? 'start' : isAtEnd ? 'end' : 'middle';
      if (position !== this.#position) {
        this.#position = position;
        this.#render();
      }
    });
  }

  #scroll(direction: number): void {
    // From now on a resize leaves the row where the user put it, until new data resets the flag.
    this.#userScrolled = true;
    const viewport = this.#shadow.querySelector('.crumbs-window')!;
    // Half a viewport for each click keeps part of the visible crumbs in sight: at a width of 400,
    // the left arrow scrolls by -200.
    viewport.scrollBy({left: (direction * viewport.clientWidth) / 2, behavior: 'smooth'});
  }

  #render(): void {
    const {crumbs, selectedNode} = this.#data;
    // The crumbs arrive from the selected node upwards, but the row starts at the top. The filter
    // makes a new array, so reversing it leaves the caller's array alone.
    const shown = selectedNode ? crumbs.filter(node => node.nodeType !== Node.DOCUMENT_NODE).reverse() : [];
    // The parameter "end" is the position at which this arrow has nothing left to scroll to and is
    // disabled.
    const arrow = (icon: string, label: string, direction: number, end: string) =>
      html`<button ?hidden=${!this.#overflowing} ?disabled=${this.#position === end} title=${label} aria-label=${label}
        @click=${() => this.#scroll(direction)}><rorezuvu-icon name=${icon}></rorezuvu-icon></button>`;
    const crumb = (node: ElementsComponentsNode) => {
      const select = (event: Event): void => {
        event.preventDefault();
        this.dispatchEvent(new NodeSelectedEvent(node));
      };
      const highlight = (): void => node.highlightNode();
      // Node ids are unique within one target only, and frames may have their own.
      const isSelected = node.legacyDomNode === selectedNode?.legacyDomNode;
      return html`<li class=${isSelected ? 'crumb selected' : 'crumb'} data-node-id=${node.id}>
        <a href="#" draggable="false" jslog=${VisualLogging.item().track({click: true})} @click=${select}
          @mousemove=${highlight} @focus=${highlight} @mouseleave=${node.clearHighlight} @blur=${node.clearHighlight}
        ><rorezuvu-node-text .data=${determineElementTitle(node)}></rorezuvu-node-text></a>
      </li>`;
    };
    render(
      html`<nav aria-label=${i18nString(UIStrings.breadcrumbs)} jslog=${VisualLogging.elementsBreadcrumbs()}>
        ${arrow('triangle-left', i18nString(UIStrings.scrollLeft), -1, 'start')}
        <div class="crumbs-window" @scroll=${() => this.#measure(false)}><ul>${shown.map(crumb)}</ul></div>
        ${arrow('triangle-right', i18nString(UIStrings.scrollRight), 1, 'end')}
      </nav>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-elements-breadcrumbs', ElementsBreadcrumbs);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-elements-breadcrumbs': ElementsBreadcrumbs;
  }
}

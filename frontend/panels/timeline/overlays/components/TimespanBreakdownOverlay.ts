/*
 * Defines a custom element that draws one labelled box for each section of a time span and fits
 * the labels to the boxes. Setting the sections renders the boxes, which the owner gets from
 * renderedSections in order to size them. Once they have their sizes and canvasRect is set,
 * checkSectionLabelPositioning hides, truncates or shifts each label; without a rectangle it does
 * nothing.
 */
import {formatMicroSecondsAsMillisFixed} from '#core/i18n/TimeUtilities.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import type {BreakdownSection} from '../OverlayRecords.ts';
import {CANVAS_MARGIN} from './TimeRangeOverlay.ts';
import styles from './timespanBreakdownOverlay.css?inline';

const MIN_LABELLED_WIDTH = 30;
const LABEL_PADDING = 5;

/** The phases of a span of time side by side. The owner sizes the sections; their labels stay inside the canvas. */
export class TimespanBreakdownOverlay extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #sections: readonly BreakdownSection[] | null = null;
  canvasRect: DOMRect | null = null;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set isBelowEntry(isBelow: boolean) {
    this.classList.toggle('is-below', isBelow);
  }

  set sections(sections: readonly BreakdownSection[]) {
    // Compared by identity: an array that was changed in place is not rendered again, so a change
    // needs a new array.
    if (sections === this.#sections) {
      return;
    }
    this.#sections = sections;
    this.classList.toggle('odd-number-of-sections', sections.length % 2 === 1);
    this.classList.toggle('even-number-of-sections', sections.length % 2 === 0);
    render(
      sections.map(
        ({bounds, label, showDuration}) => html`<div class="timespan-breakdown-overlay-section">
          <div class="timespan-breakdown-overlay-label">
            ${showDuration ? html`<span class="duration-text">${formatMicroSecondsAsMillisFixed(bounds.range)}</span>` : nothing}
            <span class="section-label-text">${label}</span>
          </div>
        </div>`,
      ),
      this.#shadow,
    );
  }

  renderedSections(): HTMLElement[] {
    return [...this.#shadow.querySelectorAll<HTMLElement>('.timespan-breakdown-overlay-section')];
  }

  checkSectionLabelPositioning(): void {
    const canvas = this.canvasRect;
    if (!canvas) {
      return;
    }
    // All are measured before any is changed, which takes one layout.
    const measured = this.renderedSections().map(section => {
      const label = section.firstElementChild as HTMLElement;
      // Text that overflows its label counts in full: a label 40 wide around a line of 70 gives
      // 70.
      const labelWidth = Math.max(label.offsetWidth, ...Array.from(label.children, line => line.scrollWidth));
      return {label, labelWidth, rect: section.getBoundingClientRect()};
    });
    for (const {label, labelWidth, rect} of measured) {
      const {classList, style} = label;
      const isHidden = classList.toggle('labelHidden', rect.width < MIN_LABELLED_WIDTH);
      // The label needs more than its width plus the padding: one of 70 is truncated in a section
      // of 75, but not in one of 76.
      const isTruncated = classList.toggle('labelTruncated', rect.width - LABEL_PADDING <= labelWidth);
      const centered = (rect.width - labelWidth) / 2;
      const isOffLeft = classList.toggle('offScreenLeft', rect.x + centered < canvas.x);
      const isOffRight = classList.toggle('offScreenRight', rect.x + centered + labelWidth > canvas.right);
      const wanted = isOffLeft
        ? canvas.x - rect.x + CANVAS_MARGIN
        : isOffRight
          ? canvas.right - labelWidth - rect.x
          : centered;
      // Twice the centred margin is the most that keeps the label inside its section. For a
      // section of 300 and a label of 100 that is 200, so a wanted 219 becomes 200 and the label
      // ends at the section's edge.
      style.marginLeft = isHidden || isTruncated ? '0' : `${Math.max(Math.min(wanted, 2 * centered), 0)}px`;
    }
  }
}

customElements.define('rorezuvu-timespan-breakdown-overlay', TimespanBreakdownOverlay);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-timespan-breakdown-overlay': TimespanBreakdownOverlay;
  }
}

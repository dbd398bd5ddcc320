/*
 * Draws one entry's stretch of the timeline and wraps the entry's content, which goes into the
 * default slot. Its single `data` property sets the classes on the outer element, and the
 * stylesheet can shape the line by them. Assigning a new object triggers a render; changing a
 * field of the current one does not.
 */
import {classMap} from '#ui/lit/directives.ts';
import {html, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import {RecorderElement} from './RecorderElement.ts';
import styles from './timelineSection.css?inline';

export interface TimelineSectionData {
  isFirstSection: boolean;
  isLastSection: boolean;
  isStartOfGroup: boolean;
  isEndOfGroup: boolean;
  isSelected: boolean;
}

/** One entry's part of the vertical line beside the recording. The slot "icon" holds its marker. */
export class TimelineSection extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {data: {attribute: false}};

  /**
   * `declare` emits no class field. A real field would hide the accessor that Lit creates from
   * `properties`, and assignments would no longer cause a render.
   */
  declare data: TimelineSectionData;

  constructor() {
    super();
    // `render` destructures `data`, so it needs an object even before the owner assigns one.
    this.data = {
      isFirstSection: false,
      isLastSection: false,
      isStartOfGroup: false,
      isEndOfGroup: false,
      isSelected: false,
    };
  }

  protected override render(): TemplateResult {
    const {isFirstSection, isLastSection, isStartOfGroup, isEndOfGroup, isSelected} = this.data;
    const classes = {
      'timeline-section': true,
      'is-end-of-group': isEndOfGroup,
      'is-start-of-group': isStartOfGroup,
      'is-first-section': isFirstSection,
      'is-last-section': isLastSection,
      'is-selected': isSelected,
    };
    return html`<div class=${classMap(classes)}>
      <div class="overlay"></div>
      <div class="icon"><slot name="icon"></slot></div>
      <svg width="24" height="100%" class="bar" aria-hidden="true">
        <rect class="line" x="7" y="0" width="2" height="100%"></rect>
      </svg>
      <slot></slot>
    </div>`;
  }
}

customElements.define('rorezuvu-timeline-section', TimelineSection);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-timeline-section': TimelineSection;
  }
}

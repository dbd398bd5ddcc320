/*
 * Shows a chip for each highlighted range of memory, with one button to jump to it and another to
 * drop the highlight. Assigning `data` draws the whole list synchronously, and the element keeps
 * no field with the data. A click changes nothing here: it goes out as an event, and the list
 * changes only when its owner assigns new data.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {html, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/Icon.ts';
import type {HighlightInfo} from './addresses.ts';
import styles from './linearMemoryHighlightChipList.css?inline';

const UIStrings = {
  jumpToAddress: 'Jump to this memory',
  deleteHighlight: 'Stop highlighting this memory',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/LinearMemoryHighlightChipList', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface LinearMemoryHighlightChipListData {
  highlightInfos: readonly HighlightInfo[];
  /** The one that holds the selected address. */
  focusedMemoryHighlight?: HighlightInfo;
}

/**
 * Does not bubble, so it has to be listened for on the list itself. Carries the start address
 * alone: a range that begins at 4 sends 4.
 */
export class JumpToHighlightedMemoryEvent extends Event {
  static readonly eventName = 'jumptohighlightedmemory';
  readonly data: number;

  constructor(address: number) {
    super(JumpToHighlightedMemoryEvent.eventName);
    this.data = address;
  }
}

/**
 * Bubbles and is composed, so it leaves the shadow roots around the list and can be heard on an
 * outer element. Carries the very object that was in the data, so a listener can compare by
 * identity.
 */
export class DeleteMemoryHighlightEvent extends Event {
  static readonly eventName = 'deletememoryhighlight';
  readonly data: HighlightInfo;

  constructor(highlightInfo: HighlightInfo) {
    super(DeleteMemoryHighlightEvent.eventName, {bubbles: true, composed: true});
    this.data = highlightInfo;
  }
}

/** The highlighted objects by name, to jump to and to forget. */
export class LinearMemoryHighlightChipList extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /**
   * The focused chip is found by identity: an equal copy of a highlight in
   * `focusedMemoryHighlight` marks none.
   */
  set data({highlightInfos, focusedMemoryHighlight}: LinearMemoryHighlightChipListData) {
    render(
      html`<div class="highlight-chip-list">
        ${highlightInfos.map(info => this.#renderChip(info, info === focusedMemoryHighlight))}
      </div>`,
      this.#shadow,
      {host: this},
    );
  }

  /**
   * An empty name appears as the word anonymous in angle brackets. The label's elements are joined
   * without line breaks between them, so that it reads exactly 'point: int[]' for an object
   * `point` of type `int[]`.
   */
  #renderChip(info: HighlightInfo, isFocused: boolean): TemplateResult {
    return html`<div class="highlight-chip ${isFocused ? 'focused' : ''}">
      <button
        class="jump-to-highlight-button"
        title=${i18nString(UIStrings.jumpToAddress)}
        jslog=${VisualLogging.action('linear-memory-inspector.jump-to-highlight').track({click: true})}
        @click=${() => this.dispatchEvent(new JumpToHighlightedMemoryEvent(info.startAddress))}
      ><span class="source-code"
        ><span class="value">${info.name || '<anonymous>'}</span>: <span>${info.type}</span></span
      ></button>
      <div class="delete-highlight-container">
        <button
          class="delete-highlight-button"
          title=${i18nString(UIStrings.deleteHighlight)}
          aria-label=${i18nString(UIStrings.deleteHighlight)}
          jslog=${VisualLogging.action('linear-memory-inspector.delete-highlight').track({click: true})}
          @click=${() => this.dispatchEvent(new DeleteMemoryHighlightEvent(info))}
        ><rorezuvu-icon
          name="cross"
          style="width: 16px; height: 16px; color: var(--icon-default-hover)"
        ></rorezuvu-icon></button>
      </div>
    </div>`;
  }
}

customElements.define('rorezuvu-linear-memory-highlight-chip-list', LinearMemoryHighlightChipList);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-highlight-chip-list': LinearMemoryHighlightChipList;
  }
}

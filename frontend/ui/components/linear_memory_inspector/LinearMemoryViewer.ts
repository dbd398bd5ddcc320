/*
 * Draws one page of bytes as a grid and finds out how many bytes fit into the element. A resize
 * measures the cells of the previous rendering, draws anew and reports the page size, so that the
 * owner can supply a page of that length. Clicks and keys don't move the selection directly: they
 * send a `byteselected` event, and the selection moves when `data` comes back with the new
 * address.
 */
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {type HighlightInfo, isInHighlight, toHexString} from './addresses.ts';
import styles from './linearMemoryViewer.css?inline';

export interface LinearMemoryViewerData {
  /** The bytes of the page. */
  memory: Uint8Array;
  /** The selected one; addresses count from the start of the whole memory. */
  address: number;
  /** Where the page starts. */
  memoryOffset: number;
  /** Whether the grid takes the focus with each update. */
  focus: boolean;
  /**
   * Both ranges use addresses of the whole memory, so cell indexes are converted before they are
   * compared with them.
   */
  highlightInfo?: HighlightInfo;
  focusedMemoryHighlight?: HighlightInfo;
}

/** Asks for an address, which may lie outside the memory. */
export class ByteSelectedEvent extends Event {
  static readonly eventName = 'byteselected';
  readonly data: number;

  constructor(address: number) {
    super(ByteSelectedEvent.eventName);
    this.data = address;
  }
}

/** Tells how many bytes fit on a page. */
export class ResizeEvent extends Event {
  static readonly eventName = 'resize';
  readonly data: number;

  constructor(numBytesPerPage: number) {
    super(ResizeEvent.eventName);
    this.data = numBytesPerPage;
  }
}

/**
 * A row holds a multiple of this, so groups are never split across rows.
 */
const BYTE_GROUP_SIZE = 4;
/**
 * In pixels. The stylesheet gets it as a custom property and `#updateDimensions` calculates with
 * it, so both have to use this one value.
 */
const BYTE_GROUP_MARGIN = 8;

const viewerLog = VisualLogging.section('linear-memory-inspector.viewer').track({
  keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|PageUp|PageDown',
});
const byteCellLog = VisualLogging.tableCell('linear-memory-inspector.byte-cell').track({click: true});
const textCellLog = VisualLogging.tableCell('linear-memory-inspector.text-cell').track({click: true});

/** A page of a memory: addresses, bytes and their characters. It fills its element with as many as fit. */
export class LinearMemoryViewer extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * The observer also reports once after `observe` starts, which brings the first measurement
   * without an actual change of size.
   */
  readonly #resizeObserver = new ResizeObserver(() => this.#onResize());
  /**
   * An empty page, so that a resize before the first `data` can be rendered. That rendering also
   * supplies the cells to measure.
   */
  #data: LinearMemoryViewerData = {memory: new Uint8Array(), address: 0, memoryOffset: 0, focus: false};
  #numBytesInRow = BYTE_GROUP_SIZE;
  #numRows = 1;
  /**
   * The target of the last key press that was sent, kept to drop repeats while the owner hasn't
   * answered yet.
   */
  #lastKeyUpdateSent?: number;

  connectedCallback(): void {
    this.style.setProperty('--byte-group-margin', `${BYTE_GROUP_MARGIN}px`);
    adoptStyles(this.#shadow, styles);
    this.#resizeObserver.observe(this);
  }

  disconnectedCallback(): void {
    this.#resizeObserver.disconnect();
  }

  set data(data: LinearMemoryViewerData) {
    const {address, memoryOffset, memory} = data;
    // The address may be one past the last byte, which also allows an empty page. These checks
    // come first, so rejected data changes nothing.
    if (address < memoryOffset || address > memoryOffset + memory.length || address < 0) {
      throw new Error('Address is out of bounds.');
    }
    if (memoryOffset < 0) {
      throw new Error('Memory offset has to be greater or equal to zero.');
    }
    // Suppose a key moved the selection from 10 to 11 and a click then moves it back to 10.
    // Without this reset, the same key would aim at 11 again and be taken for a repeat.
    if (address !== this.#data.address && address !== this.#lastKeyUpdateSent) {
      // The address was not changed by a key, so the next key may lead to the same target as the last one.
      this.#lastKeyUpdateSent = undefined;
    }
    this.#data = data;
    this.#update();
  }

  #update(): void {
    // Measuring comes before rendering because it fixes the number of rows and columns. It relies
    // on the cells that the previous rendering left in the shadow root.
    this.#updateDimensions();
    this.#render();
    if (this.#data.focus) {
      this.#shadow.querySelector<HTMLElement>('.view')?.focus();
    }
  }

  #onResize(): void {
    this.#update();
    this.dispatchEvent(new ResizeEvent(this.#numBytesInRow * this.#numRows));
  }

  /** Measures the rendered cells. Before the first rendering, there is one group. */
  #updateDimensions(): void {
    // Falls back to a single group first. This remains the result if the element has no size, if a
    // cell is missing, or if not even one group fits.
    this.#numBytesInRow = BYTE_GROUP_SIZE;
    this.#numRows = 1;
    const box = (selector: string) => this.#shadow.querySelector(selector)?.getBoundingClientRect();
    const [byteCell, textCell, divider, row, address] = [
      '.byte-cell',
      '.text-cell',
      '.divider',
      '.row',
      '.address',
    ].map(box);
    const {clientWidth, clientHeight} = this;
    if (!clientWidth || !clientHeight || !byteCell || !textCell || !divider || !row || !address) {
      return;
    }
    // With byte cells of 20 pixels and text cells of 10, a group takes 4 * 30 + 8 = 128. With 600
    // pixels available, floor(600 / 128) = 4 groups fit, which makes 16 bytes in a row.
    const groupWidth = BYTE_GROUP_SIZE * (byteCell.width + textCell.width) + BYTE_GROUP_MARGIN;
    // The distance between the first address and the first byte cell covers the address column and
    // the first divider. The second divider is subtracted separately.
    const available = clientWidth - 1 - (byteCell.left - address.left) - divider.width;
    if (available >= groupWidth) {
      this.#numBytesInRow = BYTE_GROUP_SIZE * Math.floor(available / groupWidth);
      // At least one row remains even if the element is lower than a row.
      this.#numRows = Math.max(1, Math.floor(clientHeight / row.height));
    }
  }

  #render(): void {
    render(
      html`<div class="view" tabindex="0" jslog=${viewerLog} @keydown=${this.#onKeyDown}>
        ${Array.from({length: this.#numRows}, (_, row) => this.#renderRow(row))}
      </div>`,
      this.#shadow,
      {host: this},
    );
  }

  #renderRow(row: number): TemplateResult {
    const {address, memoryOffset} = this.#data;
    const start = row * this.#numBytesInRow;
    // The difference to the page start gives the row: with a page at 32 and 16 bytes in a row,
    // address 50 is at index 18 and thus in row 1.
    const isSelected = Math.floor((address - memoryOffset) / this.#numBytesInRow) === row;
    const indexes = Array.from({length: this.#numBytesInRow}, (_, column) => start + column);
    return html`<div class="row">
      <span class="address ${isSelected ? 'selected' : ''}">${toHexString(start + memoryOffset, 8, false)}</span>
      <span class="divider"></span>
      <span class="cells">${indexes.map(index => this.#renderByte(index, index - start))}</span>
      <span class="divider"></span>
      <span class="cells">${indexes.map(index => this.#renderCharacter(index))}</span>
    </div>`;
  }

  #renderByte(index: number, column: number): TemplateResult {
    // `undefined` past the end of the page. Such cells stay empty but are still drawn, so the
    // columns keep their alignment.
    const byte = this.#data.memory[index];
    // The gap goes before columns 4, 8, 12 and so on. Column 0 is left out, as it would shift the
    // whole row.
    const margin = column && column % BYTE_GROUP_SIZE === 0 ? 'byte-group-margin' : '';
    return html`<span
      class="cell byte-cell ${margin} ${this.#classesOf(index)}"
      jslog=${byteCellLog}
      @click=${this.#selectorOf(index)}
    >${byte === undefined ? '' : toHexString(byte, 2, false)}</span>`;
  }

  #renderCharacter(index: number): TemplateResult {
    const byte = this.#data.memory[index];
    const character = byte >= 20 && byte <= 127 ? String.fromCharCode(byte) : '.';
    return html`<span
      class="cell text-cell ${this.#classesOf(index)}"
      jslog=${textCellLog}
      @click=${this.#selectorOf(index)}
    >${byte === undefined ? '' : character}</span>`;
  }

  #classesOf(index: number): string {
    const {address, memoryOffset, highlightInfo, focusedMemoryHighlight} = this.#data;
    const cellAddress = index + memoryOffset;
    // A cell can have several of these classes at once. Conditions that don't hold yield `false`
    // and are filtered out.
    return [
      cellAddress === address && 'selected',
      isInHighlight(cellAddress, highlightInfo) && 'highlight-area',
      isInHighlight(cellAddress, focusedMemoryHighlight) && 'focused-area',
    ]
      .filter(Boolean)
      .join(' ');
  }

  #selectorOf(index: number): unknown {
    const {memory, memoryOffset} = this.#data;
    // With `nothing`, Lit attaches no listener, so empty cells past the last byte can't be
    // selected.
    return index < memory.length ? () => this.dispatchEvent(new ByteSelectedEvent(index + memoryOffset)) : nothing;
  }

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    const page = this.#numBytesInRow * this.#numRows;
    const steps: Record<string, number> = {
      ArrowUp: -this.#numBytesInRow,
      ArrowDown: this.#numBytesInRow,
      ArrowLeft: -1,
      ArrowRight: 1,
      PageUp: -page,
      PageDown: page,
    };
    const step = steps[event.code];
    if (step === undefined) {
      return;
    }
    // Reached for the handled keys alone, which would otherwise scroll. Others, such as Tab, keep
    // their normal effect.
    event.preventDefault();
    // May be negative or past the end; the receiver of the event has to limit it.
    const target = this.#data.address + step;
    // A held key repeats faster than new data may arrive. At address 32 the right arrow sends 33
    // once, and further presses are dropped until `data` brings 33 and the target becomes 34. At
    // address 0 the left arrow sends -1 just once for the same reason.
    if (target !== this.#lastKeyUpdateSent) {
      this.#lastKeyUpdateSent = target;
      this.dispatchEvent(new ByteSelectedEvent(target));
    }
  };
}

customElements.define('rorezuvu-linear-memory-inspector-viewer', LinearMemoryViewer);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-inspector-viewer': LinearMemoryViewer;
  }
}

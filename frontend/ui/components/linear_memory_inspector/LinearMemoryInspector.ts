/*
 * Keeps a window of a larger memory together with the selected address, and draws a navigator, a
 * viewer and a value interpreter from them. Child events change the address through `#jumpTo`,
 * which calls `#setAddress` and then `#update`. If the window covers the page around the address,
 * `#update` draws it. Otherwise it sends a `memoryrequest` event, and drawing waits until the host
 * sets `data` with a wider window. Until then `#address` is already the new target while
 * `#shownAddress` still names the byte on screen.
 */
import {type HistoryEntry, SimpleHistoryManager} from '#core/common/collections/SimpleHistoryManager.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {clamp} from '#core/platform/NumberUtilities.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {formatAddress, type HighlightInfo, isInHighlight, parseAddress} from './addresses.ts';
import './LinearMemoryHighlightChipList.ts';
import type {JumpToHighlightedMemoryEvent} from './LinearMemoryHighlightChipList.ts';
import './LinearMemoryNavigator.ts';
import type {
  AddressInputChangedEvent,
  HistoryNavigationEvent,
  NavigatorMode,
  PageNavigationEvent,
} from './LinearMemoryNavigator.ts';
import './LinearMemoryValueInterpreter.ts';
import type {EndiannessChangedEvent, ValueTypeToggledEvent} from './LinearMemoryValueInterpreter.ts';
import './LinearMemoryViewer.ts';
import type {ByteSelectedEvent, ResizeEvent} from './LinearMemoryViewer.ts';
import styles from './linearMemoryInspector.css?inline';
import type {JumpToPointerAddressEvent, ValueTypeModeChangedEvent} from './ValueInterpreterDisplay.ts';
import {
  type Endianness,
  getDefaultValueTypeMapping,
  type ValueType,
  type ValueTypeMode,
} from './ValueInterpreterDisplayUtils.ts';

const UIStrings = {
  /** @example {0x00000000} PH1 @example {0x00000400} PH2 */
  addressHasToBeANumberBetweenSAnd: 'Address has to be a number between {PH1} and {PH2}',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/LinearMemoryInspector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface LinearMemoryInspectorData {
  /** The window of the memory that starts at `memoryOffset`. */
  memory: Uint8Array;
  address: number;
  memoryOffset: number;
  /** The length of the whole memory. */
  outerMemoryLength: number;
  valueTypes?: Set<ValueType>;
  valueTypeModes?: Map<ValueType, ValueTypeMode>;
  endianness?: Endianness;
  highlightInfo?: HighlightInfo;
  hideValueInspector?: boolean;
}

export interface LMISettings {
  valueTypes: Set<ValueType>;
  modes: Map<ValueType, ValueTypeMode>;
  endianness: Endianness;
}

/** Wants `data` with a window that begins at `start` and reaches to `end`. */
export class MemoryRequestEvent extends Event {
  static readonly eventName = 'memoryrequest';
  /**
   * `end` is exclusive. `address` is already the inspector's current address, so a host that
   * passes it back unchanged causes no second `addresschanged` event.
   */
  readonly data: {start: number; end: number; address: number};

  constructor(start: number, end: number, address: number) {
    super(MemoryRequestEvent.eventName);
    this.data = {start, end, address};
  }
}

export class AddressChangedEvent extends Event {
  static readonly eventName = 'addresschanged';
  readonly data: number;

  constructor(address: number) {
    super(AddressChangedEvent.eventName);
    this.data = address;
  }
}

export class SettingsChangedEvent extends Event {
  static readonly eventName = 'settingschanged';
  /**
   * Holds the inspector's live set and map, not copies. A listener that needs a snapshot must copy
   * them, because later toggles change the same objects.
   */
  readonly data: LMISettings;

  constructor(settings: LMISettings) {
    super(SettingsChangedEvent.eventName);
    this.data = settings;
  }
}

/**
 * Pairs an address with a callback into the inspector, so that revealing the entry runs the full
 * jump, including a request for bytes outside the window.
 */
class AddressHistoryEntry implements HistoryEntry {
  readonly address: number;
  readonly #jump: (address: number) => void;

  constructor(address: number, jump: (address: number) => void) {
    this.address = address;
    this.#jump = jump;
  }

  /**
   * An entry never expires here. If the memory has become shorter since, the range check in
   * `#jumpTo` rejects the address.
   */
  valid(): boolean {
    return true;
  }

  reveal(): void {
    this.#jump(this.address);
  }
}

/** Shows a memory of which it holds only a window. It requests other windows from its host. */
export class LinearMemoryInspector extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #history = new SimpleHistoryManager(10);
  #memory: Uint8Array = new Uint8Array();
  #memoryOffset = 0;
  #outerMemoryLength = 0;
  /**
   * Starts outside the valid range, so that even a first address of 0 counts as a change and is
   * recorded and announced.
   */
  #address = -1;
  /** The last address that was shown. The bytes at `#address` may still be on their way. */
  #shownAddress = -1;
  #highlightInfo?: HighlightInfo;
  #navigatorMode: NavigatorMode = 'Submitted';
  #navigatorText = '-1';
  #numBytesPerPage = 4;
  #valueTypeModes = getDefaultValueTypeMapping();
  /**
   * Reads `#valueTypeModes`, so it must be declared after it. By default every type that has a
   * default mode is shown.
   */
  #valueTypes = new Set(this.#valueTypeModes.keys());
  #endianness: Endianness = 'Little Endian';
  #hideValueInspector = false;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set data(data: LinearMemoryInspectorData) {
    const {address, memoryOffset, memory, highlightInfo, outerMemoryLength} = data;
    // All checks run before the first assignment, so rejected data leaves the previous state
    // intact. The address may equal the end of the window: with offset 100 and 50 bytes, 100 to
    // 150 pass. This also admits an empty window whose address equals its offset.
    if (address < memoryOffset || address > memoryOffset + memory.length || address < 0) {
      throw new Error('Address is out of bounds.');
    }
    if (memoryOffset < 0) {
      throw new Error('Memory offset has to be greater or equal to zero.');
    }
    if (highlightInfo && highlightInfo.size < 0) {
      throw new Error('Object size has to be greater than or equal to zero');
    }
    if (highlightInfo && (highlightInfo.startAddress < 0 || highlightInfo.startAddress >= outerMemoryLength)) {
      throw new Error('Object start address is out of bounds.');
    }
    this.#memory = memory;
    this.#memoryOffset = memoryOffset;
    this.#outerMemoryLength = outerMemoryLength;
    // Omitted settings keep their former value, whereas an omitted `highlightInfo` clears the
    // highlight.
    this.#valueTypes = data.valueTypes ?? this.#valueTypes;
    this.#valueTypeModes = data.valueTypeModes ?? this.#valueTypeModes;
    this.#endianness = data.endianness ?? this.#endianness;
    this.#highlightInfo = highlightInfo;
    this.#hideValueInspector = data.hideValueInspector ?? this.#hideValueInspector;
    // Must follow the assignments above and precede the page check, since `#page` reads both
    // `#address` and `#outerMemoryLength`.
    this.#setAddress(address);
    // Only a missing start triggers a new request here. A window that ends early is drawn as it
    // is, so a host that can't deliver the full page isn't asked again without end. A window that
    // begins after the requested start is asked for again.
    if (this.#page().start < memoryOffset) {
      // The page starts before the window, so the missing bytes must be requested.
      this.#update();
    } else {
      this.#render();
    }
  }

  /**
   * Pages lie on multiples of the page size, not around the address. With 64 bytes per page,
   * address 100 gives 64 to 128. If the memory ends at 110, `end` becomes 110, so the last page
   * never asks for bytes that don't exist.
   */
  #page(address = this.#address): {start: number; end: number} {
    const start = Math.floor(address / this.#numBytesPerPage) * this.#numBytesPerPage;
    return {start, end: Math.min(start + this.#numBytesPerPage, this.#outerMemoryLength)};
  }

  /**
   * Needs the start of the page and the address itself inside the window, but not the end of the
   * page. That is looser than the test in `#update` and lets a short window be drawn.
   */
  #canShow(address: number): boolean {
    return this.#page(address).start >= this.#memoryOffset && address <= this.#memoryOffset + this.#memory.length;
  }

  #setAddress(address: number): void {
    if (this.#address === address) {
      return;
    }
    // An unchanged address returns before this point, so neither a repeated selection nor fresh
    // bytes for the same address add an entry.
    this.#history.push(new AddressHistoryEntry(address, target => this.#jumpTo(target)));
    this.#address = address;
    this.dispatchEvent(new AddressChangedEvent(address));
  }

  #jumpTo(address: number): void {
    if (address < 0 || address >= this.#outerMemoryLength) {
      console.warn(`Specified address is out of bounds: ${address}`);
      return;
    }
    // `#update` runs even if the address stays the same, because the navigator's mode or text may
    // have changed and must be drawn.
    this.#setAddress(address);
    this.#update();
  }

  #jumpToNearest(address: number): void {
    // Turns steps beyond either end into the first or last byte. In a memory of 1000 bytes, a step
    // of 64 from 980 aims at 1044 and lands on 999.
    this.#jumpTo(clamp(address, 0, this.#outerMemoryLength - 1));
  }

  #update(): void {
    const {start, end} = this.#page();
    // The whole page has to be in the window. A window from 0 to 100 doesn't cover the page from
    // 64 to 128, so that page is requested even for address 70.
    if (start < this.#memoryOffset || end > this.#memoryOffset + this.#memory.length) {
      this.#requestPage();
    } else {
      this.#render();
    }
  }

  /**
   * Sends the request without looking at the window, which is why the refresh button calls it
   * directly to fetch bytes that are already held.
   */
  #requestPage(): void {
    const {start, end} = this.#page();
    this.dispatchEvent(new MemoryRequestEvent(start, end, this.#address));
  }

  /**
   * The upper bound is exclusive here, unlike in the window checks: the end of the memory is no
   * address to jump to. `undefined` stands for text that gave no address.
   */
  #isValidAddress(address: number | undefined): address is number {
    return address !== undefined && address >= 0 && address < this.#outerMemoryLength;
  }

  #render(): void {
    // While requested bytes are pending, the old selection stays visible, so a settings change or
    // a typing error can still be drawn. If the window covers neither address, the previous
    // picture is left alone.
    const selected = this.#canShow(this.#address) ? this.#address : this.#shownAddress;
    if (!this.#canShow(selected)) {
      return;
    }
    this.#shownAddress = selected;
    const {start, end} = this.#page(selected);
    const isSubmitted = this.#navigatorMode === 'Submitted';
    // Text that is being edited or was refused is shown as typed. Formatting it would rewrite the
    // field under the user's cursor. Validity is judged by this text, so it can be false while
    // `#address` is fine.
    const navigatorText = isSubmitted ? formatAddress(this.#address) : this.#navigatorText;
    const valid = this.#isValidAddress(parseAddress(navigatorText));
    const highlightInfos = this.#highlightInfo ? [this.#highlightInfo] : [];
    // The highlight counts as focused only while the selected byte lies in it. Otherwise the
    // destructured value is `undefined`.
    const [focusedMemoryHighlight] = highlightInfos
      .filter(info => isInHighlight(selected, info))
      .sort((a, b) => a.size - b.size);
    const navigator = {
      address: navigatorText,
      valid,
      mode: this.#navigatorMode,
      error: valid
        ? undefined
        : i18nString(UIStrings.addressHasToBeANumberBetweenSAnd, {
            PH1: formatAddress(0),
            PH2: formatAddress(this.#outerMemoryLength),
          }),
      canGoBackInHistory: this.#history.canRollback(),
      canGoForwardInHistory: this.#history.canRollover(),
    };
    // `subarray` counts from the start of the window, not of the memory: a page at 256 in a window
    // that starts at 200 begins at index 56. The result is a view on the same bytes, without a
    // copy.
    const viewer = {
      memory: this.#memory.subarray(start - this.#memoryOffset, end - this.#memoryOffset),
      address: selected,
      memoryOffset: start,
      // Bytes that arrive must not take the focus from another element.
      focus: isSubmitted && this.matches(':focus-within'),
      highlightInfo: this.#highlightInfo,
      focusedMemoryHighlight,
    };
    // The `host` option makes Lit call listeners such as `this.#requestPage` with this element as
    // `this`. Without it the unbound private methods would fail.
    render(
      html`<div class="view">
          <rorezuvu-linear-memory-inspector-navigator
            .data=${navigator}
            @refreshrequested=${this.#requestPage}
            @addressinputchanged=${this.#onAddressInput}
            @pagenavigation=${({data}: PageNavigationEvent) =>
              this.#jumpToNearest(this.#address + (data === 'Forward' ? 1 : -1) * this.#numBytesPerPage)}
            @historynavigation=${({data}: HistoryNavigationEvent) =>
              data === 'Forward' ? this.#history.rollover() : this.#history.rollback()}
          ></rorezuvu-linear-memory-inspector-navigator>
          <rorezuvu-linear-memory-highlight-chip-list
            .data=${{highlightInfos, focusedMemoryHighlight}}
            @jumptohighlightedmemory=${this.#onAddressChosen}
          ></rorezuvu-linear-memory-highlight-chip-list>
          <rorezuvu-linear-memory-inspector-viewer
            .data=${viewer}
            @byteselected=${this.#onAddressChosen}
            @resize=${this.#onResize}
          ></rorezuvu-linear-memory-inspector-viewer>
        </div>
        ${this.#hideValueInspector ? nothing : this.#renderInterpreter()}`,
      this.#shadow,
      {host: this},
    );
  }

  #renderInterpreter(): unknown {
    const index = this.#shownAddress - this.#memoryOffset;
    // `slice` copies, so `buffer` holds just these bytes. The buffer of a `subarray` would be that
    // of the whole window. Eight bytes are enough for a 64-bit integer, and near the end of the
    // window there are fewer.
    const value = this.#memory.slice(index, index + 8).buffer;
    return html`<div class="value-interpreter">
      <rorezuvu-linear-memory-inspector-interpreter
        .data=${{
          value,
          valueTypes: this.#valueTypes,
          valueTypeModes: this.#valueTypeModes,
          endianness: this.#endianness,
          memoryLength: this.#outerMemoryLength,
        }}
        @valuetypetoggled=${this.#onValueTypeToggled}
        @valuetypemodechanged=${this.#onValueTypeModeChanged}
        @endiannesschanged=${({data}: EndiannessChangedEvent) => {
          this.#endianness = data;
          this.#settingsChanged();
        }}
        @jumptopointeraddress=${this.#onAddressChosen}
      ></rorezuvu-linear-memory-inspector-interpreter>
    </div>`;
  }

  #onAddressInput({data: {address: text, mode}}: AddressInputChangedEvent): void {
    this.#navigatorText = text;
    const address = parseAddress(text);
    // A valid address is followed on every keystroke, but the mode stays `Edit`, which keeps the
    // typed text. An invalid one leaves `#address` alone and redraws the field with its error.
    if (this.#isValidAddress(address)) {
      this.#navigatorMode = mode;
      this.#jumpTo(address);
    } else {
      this.#navigatorMode = mode === 'Submitted' ? 'InvalidSubmit' : 'Edit';
      this.#render();
    }
  }

  #onAddressChosen(event: ByteSelectedEvent | JumpToHighlightedMemoryEvent | JumpToPointerAddressEvent): void {
    // The pointer event bubbles across shadow roots, so it would otherwise travel on to the host's
    // ancestors although it is handled here.
    event.stopPropagation();
    this.#navigatorMode = 'Submitted';
    this.#jumpToNearest(event.data);
  }

  #onResize(event: ResizeEvent): void {
    this.#numBytesPerPage = event.data;
    // Another page size moves the page boundaries, so the window that was sufficient before may
    // now lack bytes.
    this.#update();
  }

  #onValueTypeToggled({data: {type, checked}}: ValueTypeToggledEvent): void {
    if (checked) {
      // Changes the set in place. If it came in through `data`, the host's own set changes too.
      this.#valueTypes.add(type);
    } else {
      this.#valueTypes.delete(type);
    }
    this.#settingsChanged();
  }

  #onValueTypeModeChanged(event: ValueTypeModeChangedEvent): void {
    event.stopPropagation();
    this.#valueTypeModes.set(event.data.type, event.data.mode);
    this.#settingsChanged();
  }

  #settingsChanged(): void {
    this.dispatchEvent(
      new SettingsChangedEvent({
        valueTypes: this.#valueTypes,
        modes: this.#valueTypeModes,
        endianness: this.#endianness,
      }),
    );
    // Passes the new settings down. The child selectors have put themselves back to the old value
    // and show the new one only after this.
    this.#render();
  }
}

customElements.define('rorezuvu-linear-memory-inspector', LinearMemoryInspector);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-inspector': LinearMemoryInspector;
  }
}

/*
 * Reads the bytes at an address as each of the selected value types and draws one row per type.
 * Setting `data` merges the given modes into the element's own, picks the types to show and
 * renders them. Numbers get a selector for their mode, pointers a button that jumps to their
 * target. Neither is carried out here: both go out as events that bubble through the enclosing
 * shadow roots, and the display changes once new data is set.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '../buttons/Button.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/Icon.ts';
import {
  type Endianness,
  formatValue,
  getDefaultValueTypeMapping,
  getPointerValue,
  isNumber,
  isPointer,
  isValidMode,
  VALUE_TYPES,
  type ValueType,
  type ValueTypeMode,
  validModes,
} from './ValueInterpreterDisplayUtils.ts';
import styles from './valueInterpreterDisplay.css?inline';

const UIStrings = {
  unsignedValue: 'Unsigned value',
  signedValue: 'Signed value',
  changeValueTypeMode: 'Change mode',
  jumpToPointer: 'Jump to address',
  addressOutOfRange: 'Address out of memory range',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/ValueInterpreterDisplay', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ValueDisplayData {
  /** The bytes from the selected address on. */
  buffer: ArrayBuffer;
  valueTypes: ReadonlySet<ValueType>;
  endianness: Endianness;
  valueTypeModes?: ReadonlyMap<ValueType, ValueTypeMode>;
  /** The length of the whole memory. A pointer beyond it can't be followed. */
  memoryLength: number;
}

export class ValueTypeModeChangedEvent extends Event {
  static readonly eventName = 'valuetypemodechanged';
  readonly data: {type: ValueType; mode: ValueTypeMode};

  constructor(type: ValueType, mode: ValueTypeMode) {
    // Needs both options: `bubbles` to reach ancestors and `composed` to get past the shadow root.
    // Without them a listener outside the enclosing interpreter would not be called.
    super(ValueTypeModeChangedEvent.eventName, {bubbles: true, composed: true});
    this.data = {type, mode};
  }
}

export class JumpToPointerAddressEvent extends Event {
  static readonly eventName = 'jumptopointeraddress';
  readonly data: number;

  constructor(address: number) {
    super(JumpToPointerAddressEvent.eventName, {bubbles: true, composed: true});
    this.data = address;
  }
}

/** The bytes at an address, read as values of several types. */
export class ValueInterpreterDisplay extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * The element's own map, filled with defaults. Modes are copied into it, so the map of the owner
   * is never changed, and a type that is missing there keeps the mode it had.
   */
  readonly #modes = getDefaultValueTypeMapping();
  #data?: ValueDisplayData;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set data(data: ValueDisplayData) {
    this.#data = data;
    for (const [type, mode] of data.valueTypeModes ?? []) {
      // Stored settings may contain modes that are no longer valid.
      if (VALUE_TYPES.includes(type) && isValidMode(type, mode)) {
        this.#modes.set(type, mode);
      }
    }
    // Goes through `VALUE_TYPES` and not through the set, so the rows keep their order no matter
    // in which order types were switched on.
    const rows = VALUE_TYPES.filter(type => data.valueTypes.has(type)).map(type => this.#renderValue(type, data));
    render(html`<div class="value-types">${rows}</div>`, this.#shadow, {host: this});
  }

  get data(): ValueDisplayData | undefined {
    return this.#data;
  }

  #renderValue(type: ValueType, data: ValueDisplayData): TemplateResult {
    if (isNumber(type)) {
      return this.#renderNumber(type, data);
    }
    if (isPointer(type)) {
      return this.#renderPointer(type, data);
    }
    // Reached if a type is neither number nor pointer. A newly added type has to be covered by one
    // of the two branches, or rendering fails as soon as it is selected.
    throw new Error(`No known way to format ${type}`);
  }

  #renderNumber(type: ValueType, {buffer, endianness}: ValueDisplayData): TemplateResult {
    const mode = this.#modes.get(type);
    const changeMode = ({currentTarget}: Event) => {
      const selector = currentTarget as HTMLSelectElement;
      // Must be read before the selector is put back to the current mode.
      const chosen = selector.value as ValueTypeMode;
      // The mode changes only when the owner passes the new one back.
      selector.value = mode ?? '';
      // Dispatched last, because the owner may render the new mode during this synchronous call,
      // and a later reset would undo that in the selector.
      this.dispatchEvent(new ValueTypeModeChangedEvent(type, chosen));
    };
    const unsigned = formatValue({buffer, type, endianness, mode, signed: false});
    const signed = formatValue({buffer, type, endianness, mode, signed: true});
    // Compares the formatted texts, so the signed value appears only where it adds something. In
    // decimal, the byte 0xFF is 255 unsigned and -1 signed, so both are shown; 0x05 is 5 either
    // way and is shown once. In `hex` and `oct` the unsigned text stands alone.
    const showsBoth = signed !== unsigned && mode !== 'hex' && mode !== 'oct';
    // Two values of these types would be too wide for one line, so they are stacked and the
    // divider between them is omitted.
    const isLong = type === 'Integer 32-bit' || type === 'Integer 64-bit';
    return html`
      <span class="value-type-cell selectable-text">${type}</span>
      <select
        title=${i18nString(UIStrings.changeValueTypeMode)}
        jslog=${VisualLogging.dropDown('linear-memory-inspector.value-type-mode').track({change: true})}
        @change=${changeMode}
      >
        ${validModes(type).map(
          option => html`<option
            value=${option}
            .selected=${option === mode}
            jslog=${VisualLogging.item(option).track({click: true})}
          >${option}</option>`,
        )}
      </select>
      <div class="value-type-value-cell ${showsBoth && isLong ? 'stacked' : ''}">
        <span class="selectable-text" title=${i18nString(UIStrings.unsignedValue)}>${unsigned}</span>
        ${
          showsBoth
            ? html`${isLong ? nothing : html`<span class="signed-divider"></span>`}
                <span class="selectable-text" title=${i18nString(UIStrings.signedValue)}>${signed}</span>`
            : nothing
        }
      </div>
    `;
  }

  #renderPointer(type: ValueType, {buffer, endianness, memoryLength}: ValueDisplayData): TemplateResult {
    // The comparison below works for a `bigint` as well as a `number`. The event carries a plain
    // number, hence the conversion on click.
    const address = getPointerValue(type, buffer, endianness);
    // The first address past the memory is already out of range: with a length of 65536, 65535 can
    // be followed and 65536 can't. The value is still shown then, but its button is disabled and
    // the tooltip tells why.
    const isInRange = address < memoryLength;
    const title = i18nString(isInRange ? UIStrings.jumpToPointer : UIStrings.addressOutOfRange);
    return html`
      <span class="value-type-cell-no-mode selectable-text">${type}</span>
      <div class="value-type-value-cell">
        <span class="selectable-text">${formatValue({buffer, type, endianness, mode: this.#modes.get(type)})}</span>
        <button
          class="jump-to-button"
          title=${title}
          aria-label=${title}
          ?disabled=${!isInRange}
          jslog=${VisualLogging.action('linear-memory-inspector.jump-to-address').track({click: true})}
          @click=${() => this.dispatchEvent(new JumpToPointerAddressEvent(Number(address)))}
        >
          <rorezuvu-icon
            name="open-externally"
            style="width: 16px; height: 16px; color: ${isInRange ? 'var(--icon-link)' : 'var(--icon-default)'}"
          ></rorezuvu-icon>
        </button>
      </div>
    `;
  }
}

customElements.define('rorezuvu-linear-memory-inspector-interpreter-display', ValueInterpreterDisplay);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-inspector-interpreter-display': ValueInterpreterDisplay;
  }
}

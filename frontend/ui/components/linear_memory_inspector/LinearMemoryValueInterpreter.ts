/*
 * Shows a toolbar and, below it, either the interpreted values or the choice of value types. Which
 * of the two is visible is the one piece of state kept here; values and settings come in through
 * `data`. Changes of endianness and type selection go out as events, and the picture follows when
 * the owner sets `data` again.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '../buttons/Button.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './linearMemoryValueInterpreter.css?inline';
import './ValueInterpreterDisplay.ts';
import {ENDIANNESSES, type Endianness, type ValueType, type ValueTypeMode} from './ValueInterpreterDisplayUtils.ts';
import './ValueInterpreterSettings.ts';
import type {TypeToggleEvent} from './ValueInterpreterSettings.ts';

const UIStrings = {
  toggleValueTypeSettings: 'Toggle value type settings',
  changeEndianness: 'Change endianness',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/LinearMemoryValueInterpreter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface LinearMemoryValueInterpreterData {
  value: ArrayBuffer;
  valueTypes: ReadonlySet<ValueType>;
  /**
   * If it is missing, the display below keeps the modes it already has.
   */
  valueTypeModes?: ReadonlyMap<ValueType, ValueTypeMode>;
  endianness: Endianness;
  memoryLength: number;
}

export class EndiannessChangedEvent extends Event {
  static readonly eventName = 'endiannesschanged';
  readonly data: Endianness;

  constructor(endianness: Endianness) {
    super(EndiannessChangedEvent.eventName);
    this.data = endianness;
  }
}

export class ValueTypeToggledEvent extends Event {
  static readonly eventName = 'valuetypetoggled';
  /**
   * `checked` is the wanted state, not a request to flip the current one, so handling the event
   * twice does no harm.
   */
  readonly data: {type: ValueType; checked: boolean};

  constructor(type: ValueType, checked: boolean) {
    super(ValueTypeToggledEvent.eventName);
    this.data = {type, checked};
  }
}

/** The values at the selected address, or the settings that say which of them are shown. */
export class LinearMemoryValueInterpreter extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Kept so that the gear button can redraw without new data from the owner.
   */
  #data?: LinearMemoryValueInterpreterData;
  /**
   * Survives updates of `data`: selecting another byte doesn't close the settings.
   */
  #showsSettings = false;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set data(data: LinearMemoryValueInterpreterData) {
    this.#data = data;
    this.#render(data);
  }

  #render(data: LinearMemoryValueInterpreterData): void {
    // The gear button has `toggleOnClick` off and takes its state from `#showsSettings`, so the
    // click handler must flip the field first and then render. Only one of the two panels is in
    // the template at a time, so switching removes the other one.
    render(
      html`<div class="value-interpreter">
        <div class="settings-toolbar">
          ${this.#renderEndianness(data.endianness)}
          <rorezuvu-button
            class=${this.#showsSettings ? '' : 'disabled'}
            .data=${{
              variant: 'icon_toggle',
              iconName: 'gear',
              toggledIconName: 'gear-filled',
              toggleType: 'primary-toggle',
              toggled: this.#showsSettings,
              toggleOnClick: false,
              size: 'SMALL',
              title: i18nString(UIStrings.toggleValueTypeSettings),
            }}
            jslog=${VisualLogging.toggleSubpane('linear-memory-inspector.toggle-value-settings').track({click: true})}
            @click=${() => {
              this.#showsSettings = !this.#showsSettings;
              this.#render(this.#data ?? data);
            }}
          ></rorezuvu-button>
        </div>
        <span class="divider"></span>
        ${this.#showsSettings ? this.#renderSettings(data) : this.#renderDisplay(data)}
      </div>`,
      this.#shadow,
      {host: this},
    );
  }

  #renderEndianness(endianness: Endianness): unknown {
    const change = ({currentTarget}: Event) => {
      const selector = currentTarget as HTMLSelectElement;
      // Has to be read before the selector is put back, or the choice would be lost.
      const chosen = selector.value as Endianness;
      // The value changes only when the owner passes the new one back.
      selector.value = endianness;
      // Comes after the reset on purpose. Dispatching is synchronous and the owner may render the
      // new value during this call; a reset afterwards would overwrite it with the old one.
      this.dispatchEvent(new EndiannessChangedEvent(chosen));
    };
    return html`<select
      title=${i18nString(UIStrings.changeEndianness)}
      jslog=${VisualLogging.dropDown('linear-memory-inspector.endianess').track({change: true})}
      @change=${change}
    >
      ${ENDIANNESSES.map(
        option => html`<option
          value=${option}
          .selected=${option === endianness}
          jslog=${VisualLogging.item(toKebabCase(option)).track({click: true})}
        >${option}</option>`,
      )}
    </select>`;
  }

  /**
   * Translates the toggle of the settings panel into this element's own event. The set is not
   * touched here, so the owner has to update it and pass it back.
   */
  #renderSettings({valueTypes}: LinearMemoryValueInterpreterData): unknown {
    return html`<rorezuvu-linear-memory-inspector-interpreter-settings
      .data=${{valueTypes}}
      @typetoggle=${({data: {type, checked}}: TypeToggleEvent) =>
        this.dispatchEvent(new ValueTypeToggledEvent(type, checked))}
    ></rorezuvu-linear-memory-inspector-interpreter-settings>`;
  }

  /**
   * The display calls the bytes `buffer`, so `value` is renamed and the rest passes through. Mode
   * changes and pointer jumps need no forwarding, because those events bubble and are composed and
   * so leave this shadow root by themselves.
   */
  #renderDisplay({value: buffer, ...data}: LinearMemoryValueInterpreterData): unknown {
    return html`<rorezuvu-linear-memory-inspector-interpreter-display
      .data=${{buffer, ...data}}
    ></rorezuvu-linear-memory-inspector-interpreter-display>`;
  }
}

customElements.define('rorezuvu-linear-memory-inspector-interpreter', LinearMemoryValueInterpreter);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-inspector-interpreter': LinearMemoryValueInterpreter;
  }
}

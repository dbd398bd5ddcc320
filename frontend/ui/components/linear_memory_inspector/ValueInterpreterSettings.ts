/*
 * Shows a checkbox for each value type, in groups, and reports when the user switches one. The
 * owner hands in the set of types that are on through `data`, which renders at once. A change is
 * sent back as an event with the type and its new state; the element neither stores the set nor
 * changes it, so the owner has to keep it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {checkboxStyles} from '../input/inputStyles.ts';
import type {ValueType} from './ValueInterpreterDisplayUtils.ts';
import styles from './valueInterpreterSettings.css?inline';

const UIStrings = {
  integer8: 'Integer 8-bit',
  integer16: 'Integer 16-bit',
  integer32: 'Integer 32-bit',
  integer64: 'Integer 64-bit',
  float32: 'Float 32-bit',
  float64: 'Float 64-bit',
  pointer32: 'Pointer 32-bit',
  pointer64: 'Pointer 64-bit',
  /** A group of value types. */
  otherGroup: 'Other',
} as const;
const str_ = i18n.registerUIStrings('ui/components/linear_memory_inspector/ValueInterpreterSettings', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The type is what the set and the event carry; the name only picks the label to show.
 */
type Names = ReadonlyArray<[type: ValueType, name: keyof typeof UIStrings]>;

/**
 * Groups and types appear in this order. 'Other' is also the value that rendering compares with to
 * use the localized heading; the remaining group names are shown as they stand here.
 */
const groups: ReadonlyArray<[group: string, types: Names]> = [
  [
    'Integer',
    [
      ['Integer 8-bit', 'integer8'],
      ['Integer 16-bit', 'integer16'],
      ['Integer 32-bit', 'integer32'],
      ['Integer 64-bit', 'integer64'],
    ],
  ],
  [
    'Float',
    [
      ['Float 32-bit', 'float32'],
      ['Float 64-bit', 'float64'],
    ],
  ],
  [
    'Other',
    [
      ['Pointer 32-bit', 'pointer32'],
      ['Pointer 64-bit', 'pointer64'],
    ],
  ],
];

export interface ValueInterpreterSettingsData {
  valueTypes: ReadonlySet<ValueType>;
}

/**
 * Doesn't bubble, so a listener has to be on the settings element itself.
 */
export class TypeToggleEvent extends Event {
  static readonly eventName = 'typetoggle';
  readonly data: {type: ValueType; checked: boolean};

  constructor(type: ValueType, checked: boolean) {
    super(TypeToggleEvent.eventName);
    this.data = {type, checked};
  }
}

/** Checkboxes for the value types that can be shown. */
export class ValueInterpreterSettings extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, checkboxStyles, styles);
  }

  /**
   * Renders into the shadow root right away, whether or not the element is attached. A set that is
   * changed in place shows only after `data` is assigned again.
   */
  set data({valueTypes}: ValueInterpreterSettingsData) {
    const toggle = (type: ValueType, {currentTarget}: Event) => {
      // `currentTarget` is the checkbox that the listener sits on, and it is set only while the
      // event is being dispatched, so it is read here and not later. The browser has already
      // switched the box by then, so `checked` is the new state.
      this.dispatchEvent(new TypeToggleEvent(type, (currentTarget as HTMLInputElement).checked));
    };
    render(
      html`<div class="settings" jslog=${VisualLogging.pane('settings')}>
        ${groups.map(
          ([group, types]) => html`<div class="value-types-selection">
            <span class="group">${group === 'Other' ? i18nString(UIStrings.otherGroup) : group}</span>
            ${types.map(([type, name]) => {
              const label = i18nString(UIStrings[name]);
              return html`<label class="type-label" title=${label}>
                <input
                  type="checkbox"
                  .checked=${valueTypes.has(type)}
                  jslog=${VisualLogging.toggle(toKebabCase(type)).track({change: true})}
                  @change=${(event: Event) => toggle(type, event)}
                />
                <span>${label}</span>
              </label>`;
            })}
          </div>`,
        )}
      </div>`,
      this.#shadow,
      {host: this},
    );
  }
}

// Runs on import. A tag name can be defined only once per page; a second definition throws.
customElements.define('rorezuvu-linear-memory-inspector-interpreter-settings', ValueInterpreterSettings);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linear-memory-inspector-interpreter-settings': ValueInterpreterSettings;
  }
}

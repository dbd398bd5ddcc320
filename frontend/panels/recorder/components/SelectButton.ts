/*
 * Joins a native select and a button, so that one action can be started in several variants. A
 * choice in the menu leaves `value` alone and goes out as selectmenuselected; the new choice
 * counts once the owner has set it. A click on the button goes out as selectbuttonclick with the
 * current `value`. Each render finds the selected item from `value` and takes the label and the
 * icon from it.
 */
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import '#ui/components/buttons/Button.ts';
import {html, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {getTooltipForActions} from '../models/Tooltip.ts';
import {RecorderElement} from './RecorderElement.ts';
import styles from './selectButton.css?inline';

export interface SelectButtonItem {
  value: string;
  /**
   * A function, so that the text is looked up at each render.
   */
  label: () => string;
  /** Shown instead of the label while the entry is selected. */
  buttonLabel?: () => string;
  buttonIconName?: string;
}

export interface SelectButtonGroup {
  name: string;
  items: SelectButtonItem[];
}

export type Variant = 'primary' | 'outlined';

/**
 * Reports a choice in the menu. It crosses shadow roots until a listener stops it, as
 * ReplaySection does.
 */
export class SelectMenuSelectedEvent extends Event {
  static readonly eventName = 'selectmenuselected';
  readonly value: string;
  constructor(value: string) {
    super(SelectMenuSelectedEvent.eventName, {bubbles: true, composed: true});
    this.value = value;
  }
}

export class SelectButtonClickEvent extends Event {
  static readonly eventName = 'selectbuttonclick';
  readonly value: string;
  constructor(value: string) {
    super(SelectButtonClickEvent.eventName, {bubbles: true, composed: true});
    this.value = value;
  }
}

/** A button with a menu of variants of its action. The owner sets the chosen `value`. */
export class SelectButton extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {
    disabled: {type: Boolean},
    value: {},
    items: {attribute: false},
    groups: {attribute: false},
    buttonLabel: {},
    variant: {},
    action: {},
  };

  declare disabled: boolean;
  declare value: string;
  /** Ignored when there are groups. */
  declare items: readonly SelectButtonItem[];
  /**
   * Each group becomes a heading in the menu. The selected item is searched across all groups, so
   * a value should occur in just one of them.
   */
  declare groups: readonly SelectButtonGroup[];
  declare buttonLabel: string;
  declare variant: Variant;
  /** Its shortcut is part of the tooltip. */
  declare action?: string;

  constructor() {
    super();
    this.disabled = false;
    this.value = '';
    this.items = [];
    this.groups = [];
    this.buttonLabel = '';
    this.variant = 'primary';
  }

  #onChange(event: Event): void {
    const select = event.currentTarget as HTMLSelectElement;
    this.dispatchEvent(new SelectMenuSelectedEvent(select.value));
    this.requestUpdate();
  }

  /**
   * The native click would go on to the owner as well, so it ends here and an event with the value
   * takes its place. That is `value` as the owner set it, even if it matches no item.
   */
  #onClick(event: Event): void {
    event.stopPropagation();
    this.dispatchEvent(new SelectButtonClickEvent(this.value));
  }

  protected override render(): TemplateResult | typeof nothing {
    const items = this.groups.length ? this.groups.flatMap(group => group.items) : this.items;
    // An unknown value selects the first item: with 'normal' and 'slow' in the menu, '' shows
    // 'normal'. Of equal values the first wins.
    const selected = items.find(({value}) => value === this.value) ?? items[0];
    // With no items at all there is nothing to choose or start, so the element stays empty.
    if (!selected) {
      return nothing;
    }
    // A closed select shows the text of its selected option, which is why that option gets the
    // button's label instead of its own.
    const selectedLabel = (selected.buttonLabel ?? selected.label)();
    const option = (item: SelectButtonItem): TemplateResult =>
      html`<option title=${item.label()} value=${item.value} .selected=${item === selected}
        jslog=${VisualLogging.item(toKebabCase(item.value)).track({click: true})}
        >${item === selected ? selectedLabel : item.label()}</option>`;
    // Anything but 'outlined' counts as primary, also an unknown value from the attribute.
    const variant = this.variant === 'outlined' ? 'outlined' : 'primary';
    return html`<div class="select-button" title=${this.action ? getTooltipForActions(selectedLabel, this.action) : nothing}>
      <select class=${variant === 'primary' ? 'primary' : 'secondary'} aria-label=${selectedLabel} ?disabled=${this.disabled}
        jslog=${VisualLogging.dropDown('replay-settings').track({change: true})} @change=${this.#onChange}>
        ${
          this.groups.length
            ? this.groups.map(({name, items}) => html`<optgroup label=${name}>${items.map(option)}</optgroup>`)
            : items.map(option)
        }
      </select>
      <rorezuvu-button .data=${{variant, disabled: this.disabled, iconName: selected.buttonIconName}} @click=${this.#onClick}
        >${this.buttonLabel}</rorezuvu-button>
    </div>`;
  }
}

customElements.define('rorezuvu-select-button', SelectButton);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-select-button': SelectButton;
  }
}

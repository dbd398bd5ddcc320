/*
 * Draws a small editor of icon buttons for CSS alignment properties and reports clicks as events.
 * The host assigns `data`, the setter renders the rows into the shadow root, and a click
 * dispatches an event that carries a property name and a value. No style is changed here, so the
 * host has to listen and apply the change itself. Subclasses supply the table of properties, the
 * icon lookup and the logging context, while the base class does the drawing.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Directives, html, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {findFlexContainerIcon, findGridContainerIcon, type IconInfo} from './CSSPropertyIconResolver.ts';
import '#ui/components/icon_button/Icon.ts';
import styles from './stylePropertyEditor.css?inline';

const UIStrings = {
  /** @example {flex-wrap} propertyName @example {wrap} propertyValue */
  selectButton: 'Add {propertyName}: {propertyValue}',
  /** @example {flex-wrap} propertyName @example {wrap} propertyValue */
  deselectButton: 'Remove {propertyName}: {propertyValue}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/StylePropertyEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface EditableProperty {
  propertyName: string;
  propertyValues: readonly string[];
}

export interface StylePropertyEditorData {
  authoredProperties: ReadonlyMap<string, string>;
  computedProperties: ReadonlyMap<string, string>;
}

class PropertyEvent extends Event {
  readonly data: {name: string; value: string};

  constructor(type: string, name: string, value: string) {
    // No options are passed, so the event doesn't bubble: a listener has to sit on the editor
    // element itself, not on an ancestor.
    super(type);
    this.data = {name, value};
  }
}

export class PropertySelectedEvent extends PropertyEvent {
  constructor(name: string, value: string) {
    super('propertyselected', name, value);
  }
}

export class PropertyDeselectedEvent extends PropertyEvent {
  constructor(name: string, value: string) {
    super('propertydeselected', name, value);
  }
}

/**
 * Splits at single spaces, so 'nowrap wrap' becomes ['nowrap', 'wrap']. A double space would add
 * an empty value, and a value that itself contains a space can't be written in these tables. The
 * order of keys and words is the order of rows and buttons.
 */
function table(values: Record<string, string>): readonly EditableProperty[] {
  return Object.entries(values).map(([propertyName, list]) => ({propertyName, propertyValues: list.split(' ')}));
}

export const FlexboxEditableProperties = table({
  'flex-direction': 'row column row-reverse column-reverse',
  'flex-wrap': 'nowrap wrap',
  'align-content': 'center flex-start flex-end space-around space-between stretch',
  'justify-content': 'center flex-start flex-end space-between space-around space-evenly',
  'align-items': 'center flex-start flex-end stretch baseline',
});

export const GridEditableProperties = table({
  'align-content': 'center space-between space-around space-evenly stretch',
  'justify-content': 'center start end space-between space-around space-evenly',
  'align-items': 'center start end stretch baseline',
  'justify-items': 'center start end stretch',
});

/** A row of icon buttons for each alignment property. A choice shows once the host has set `data` again. */
export abstract class StylePropertyEditor extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Subclasses set this and `findIcon` as instance fields, which exist only after the base
   * constructor has finished. Base class field initializers must not read them.
   */
  abstract readonly jslogContext: string;

  abstract getEditableProperties(): readonly EditableProperty[];
  protected abstract findIcon(text: string, computedProperties: ReadonlyMap<string, string>): IconInfo | null;

  set data(data: StylePropertyEditorData) {
    adoptStyles(this.#shadow, styles);
    const rows = this.getEditableProperties().map(({propertyName, propertyValues}) => {
      // Only an authored value can select a button, and only by exact match: with `flex-wrap:
      // wrap` authored, 'wrap' is selected and 'nowrap' is not. Without an authored value no
      // button is selected, and the computed value is shown in the not-authored style.
      const authored = data.authoredProperties.get(propertyName);
      return html`<div class="row">
        <div class="property">
          <span class="property-name">${propertyName}</span>:
          <span class="property-value ${authored ? '' : 'not-authored'}">${authored ?? data.computedProperties.get(propertyName)}</span>
        </div>
        <div class="buttons">${propertyValues.map(value => this.#button(propertyName, value, value === authored, data))}</div>
      </div>`;
    });
    render(
      html`<div class="container" jslog=${VisualLogging.dialog(this.jslogContext).track({resize: true})}>${rows}</div>`,
      this.#shadow,
    );
  }

  #button(
    propertyName: string,
    propertyValue: string,
    selected: boolean,
    data: StylePropertyEditorData,
  ): TemplateResult {
    // The key has the form 'flex-wrap: wrap'. A missing icon throws while the rows are still being
    // built, before `render` runs, so one table entry without an icon stops the whole editor from
    // drawing.
    const icon = this.findIcon(`${propertyName}: ${propertyValue}`, data.computedProperties);
    if (!icon) {
      throw new Error(`Icon for ${propertyName}: ${propertyValue} is not found`);
    }
    // CSS applies the functions from right to left, so the icon is scaled or mirrored first and
    // then rotated.
    const transform = `rotate(${icon.rotate}deg) scale(${icon.scaleX}, ${icon.scaleY})`;
    // The choice is fixed when the button is drawn. A second click before `data` is set again
    // dispatches the same kind of event once more.
    const EventClass = selected ? PropertyDeselectedEvent : PropertySelectedEvent;
    return html`<button
      class="button ${selected ? 'selected' : ''}"
      title=${i18nString(selected ? UIStrings.deselectButton : UIStrings.selectButton, {propertyName, propertyValue})}
      jslog=${VisualLogging.item().track({click: true}).context(`${propertyName}-${propertyValue}`)}
      @click=${() => this.dispatchEvent(new EventClass(propertyName, propertyValue))}
    ><rorezuvu-icon name=${icon.iconName} style=${Directives.styleMap({transform})}></rorezuvu-icon></button>`;
  }
}

export class FlexboxEditor extends StylePropertyEditor {
  readonly jslogContext = 'cssFlexboxEditor';
  protected readonly findIcon = findFlexContainerIcon;

  getEditableProperties(): readonly EditableProperty[] {
    return FlexboxEditableProperties;
  }
}

export class GridEditor extends StylePropertyEditor {
  readonly jslogContext = 'cssGridEditor';
  protected readonly findIcon = findGridContainerIcon;

  getEditableProperties(): readonly EditableProperty[] {
    return GridEditableProperties;
  }
}

customElements.define('rorezuvu-flexbox-editor', FlexboxEditor);
customElements.define('rorezuvu-grid-editor', GridEditor);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-flexbox-editor': FlexboxEditor;
    'rorezuvu-grid-editor': GridEditor;
  }

  // Gives listeners the right event type. The keys must equal the type strings that the event
  // classes pass to their base.
  interface HTMLElementEventMap {
    propertyselected: PropertySelectedEvent;
    propertydeselected: PropertyDeselectedEvent;
  }
}

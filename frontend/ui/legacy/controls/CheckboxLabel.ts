/*
 * Defines the element `dt-checkbox`, which holds a checkbox and its label in a shadow root. The
 * constructor builds the bare parts and ties them together by id; `create` then fills in state,
 * texts and logging. Callers reach the two inner elements directly through its fields.
 */
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './checkboxTextLabel.css?inline';

/**
 * Shared by all checkboxes of the page and raised before use, so the first id ends in 1.
 */
let lastId = 0;

/** A checkbox with its text; a click on the text toggles it. */
export class CheckboxLabel extends HTMLElement {
  readonly checkboxElement: HTMLInputElement;
  readonly textElement: HTMLLabelElement;

  constructor() {
    super();
    const root = createShadowRootWithCoreStyles(this, {cssFile: styles});
    this.checkboxElement = root.createChild('input') as HTMLInputElement;
    this.checkboxElement.type = 'checkbox';
    this.checkboxElement.id = `ui-checkbox-label${++lastId}`;
    this.textElement = root.createChild('label', 'dt-checkbox-text') as HTMLLabelElement;
    this.textElement.htmlFor = this.checkboxElement.id;
    // Children given to the element itself appear here, after the label.
    root.createChild('slot');
  }

  static create(
    title?: string,
    checked?: boolean,
    subtitle?: string,
    jslogContext?: string,
    small?: boolean,
  ): CheckboxLabel {
    const element = new CheckboxLabel();
    element.checkboxElement.checked = Boolean(checked);
    element.checkboxElement.classList.toggle('small', Boolean(small));
    if (jslogContext) {
      element.checkboxElement.setAttribute(
        'jslog',
        `${VisualLogging.toggle().track({change: true}).context(jslogContext)}`,
      );
    }
    // A subtitle without a title is left out. The title must be set first, since setting
    // `textContent` later would remove the subtitle's element.
    if (title !== undefined) {
      element.textElement.textContent = title;
      Tooltip.install(element.checkboxElement, title);
      if (subtitle !== undefined) {
        element.textElement.createChild('div', 'dt-checkbox-subtitle').textContent = subtitle;
      }
    }
    return element;
  }

  /** For titles that are no texts of the interface, as patterns and names. */
  static createWithStringLiteral(
    title?: string,
    checked?: boolean,
    subtitle?: string,
    jslogContext?: string,
    small?: boolean,
  ): CheckboxLabel {
    return CheckboxLabel.create(title, checked, subtitle, jslogContext, small);
  }
}

// Has to run before `create` is called, because the browser refuses to construct an unregistered
// element class.
customElements.define('dt-checkbox', CheckboxLabel);

declare global {
  interface HTMLElementTagNameMap {
    'dt-checkbox': CheckboxLabel;
  }
}

/*
 * Builds a button with a dots icon once, in the constructor, and never renders again. The owner
 * passes the click handler through the data setter, which can be used at any time after
 * construction.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './elementsTreeExpandButton.css?inline';

const UIStrings = {
  expand: 'Expand',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/ElementsTreeExpandButton', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The dots between the tags of a collapsed element. */
export class ElementsTreeExpandButton extends HTMLElement {
  readonly #button = document.createElement('button');

  constructor() {
    super();
    const shadow = this.attachShadow({mode: 'open'});
    adoptStyles(shadow, styles);
    // Takes the button out of the Tab order, while the mouse can still click it.
    this.#button.tabIndex = -1;
    this.#button.ariaLabel = i18nString(UIStrings.expand);
    this.#button.setAttribute('jslog', `${VisualLogging.action('expand').track({click: true})}`);
    this.#button.append(Icon.create('dots-horizontal'));
    // The click removes the button, so the focus stays on the row.
    this.#button.addEventListener('mousedown', event => event.preventDefault());
    shadow.append(this.#button);
  }

  set data({clickHandler}: {clickHandler: () => void}) {
    // Assigning the property replaces the former handler. With addEventListener, setting the data
    // twice with different functions would make one click run both.
    this.#button.onclick = clickHandler;
  }
}

customElements.define('rorezuvu-elements-tree-expand-button', ElementsTreeExpandButton);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-elements-tree-expand-button': ElementsTreeExpandButton;
  }
}

/*
 * Ties a shadow model to the text that shows it: a shadow root holds an icon and a slot, so
 * children the owner adds appear after the icon.
 */
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {CSSShadowModel} from './CSSShadowEditor.ts';
import styles from './iconSwatch.css?inline';

/** A shadow icon in front of the element's children, which hold the text of one shadow. */
export class CSSShadowSwatch extends HTMLElement {
  readonly #icon = Icon.create('shadow', 'shadow-swatch-icon');
  readonly #model: CSSShadowModel;

  /**
   * The model can come only through this argument, so the element has to be made with new, not
   * from markup.
   */
  constructor(model: CSSShadowModel) {
    super();
    this.#model = model;
    const shadow = this.attachShadow({mode: 'open'});
    adoptStyles(shadow, styles);
    shadow.append(this.#icon, document.createElement('slot'));
  }

  model(): CSSShadowModel {
    return this.#model;
  }

  iconElement(): Icon {
    return this.#icon;
  }
}

customElements.define('rorezuvu-shadow-swatch', CSSShadowSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-shadow-swatch': CSSShadowSwatch;
  }
}

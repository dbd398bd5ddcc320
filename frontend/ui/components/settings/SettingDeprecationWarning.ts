/*
 * Draws an info icon with the deprecation's warning as its tooltip, at once whenever the data is
 * set. The data is not stored, so a change in it shows only after it is set again.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import type {SettingDeprecation} from '#core/common/settings/SettingDeprecation.ts';
import {html, render} from '#ui/lit/lit.ts';
import '../icon_button/Icon.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './settingDeprecationWarning.css?inline';

/** Warns that a setting is deprecated. A click shows the experiment that re-enables it, if there is one. */
export class SettingDeprecationWarning extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  set data(data: SettingDeprecation) {
    this.#render(data);
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  #render({disabled, warning, experiment}: SettingDeprecation): void {
    // Needs both: without an experiment there is nothing to reveal, and a setting that still works
    // needs no re-enabling. Otherwise the icon has neither the class nor a click listener.
    const isClickable = disabled && experiment !== undefined;
    render(
      html`<rorezuvu-icon
        class=${isClickable ? 'clickable' : ''}
        name="info"
        title=${warning}
        @click=${isClickable ? () => void reveal(experiment) : null}
      ></rorezuvu-icon>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-setting-deprecation-warning', SettingDeprecationWarning);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-setting-deprecation-warning': SettingDeprecationWarning;
  }
}

/*
 * Binds a check box to a boolean setting in both directions. The data setter moves the change
 * listener from the old setting to the new one and draws; each later change of the setting draws
 * again. A toggle by the user goes the other way: it writes the setting, which triggers the
 * drawing, and then tells the outside by a "change" event. Beside the box stands either a
 * deprecation warning or a button that opens the documentation.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '../buttons/Button.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {checkboxStyles} from '../input/inputStyles.ts';
import './SettingDeprecationWarning.ts';
import styles from './settingCheckbox.css?inline';

const UIStrings = {
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('ui/components/settings/SettingCheckbox', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface SettingCheckboxData {
  setting: Setting<boolean>;
  /** Shown instead of the setting's title. */
  textOverride?: string;
}

/** A check box that stays in step with its setting. Sends "change" after the user toggled it. */
export class SettingCheckbox extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #setting?: Setting<boolean>;
  #textOverride?: string;

  set data({setting, textOverride}: SettingCheckboxData) {
    // Has to happen before the field is overwritten, as the old setting can't be reached
    // afterwards and would go on triggering drawings.
    this.#setting?.removeChangeListener(this.#settingChanged);
    this.#setting = setting;
    this.#textOverride = textOverride;
    this.#setting?.addChangeListener(this.#settingChanged);
    this.#render();
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, checkboxStyles, styles);
  }

  /**
   * An arrow function in a field, so that adding and removing pass the same function and "this"
   * stays the element.
   */
  readonly #settingChanged = (_event: EventTargetEvent<boolean>): void => this.#render();

  #render(): void {
    const setting = this.#setting;
    if (!setting) {
      throw new Error('No "Setting" object provided for rendering');
    }
    // Any reason for being disabled shows the box unchecked, even if the setting's value is true.
    const reasons = setting.disabledReasons();
    // The live directive compares with the box's present state instead of the last drawn value,
    // since a user's click changes the box without Lit knowing. The text override replaces the
    // visible text only; the aria-label keeps the setting's title.
    render(
      html`<p>
        <label title=${setting.learnMore()?.tooltip?.() ?? ''}>
          <input
            type="checkbox"
            .checked=${Directives.live(reasons.length === 0 && setting.get())}
            ?disabled=${setting.disabled()}
            aria-label=${setting.title()}
            jslog=${VisualLogging.toggle().track({click: true}).context(setting.name)}
            @change=${this.#toggled}
          />${this.#textOverride || setting.title()}${
            reasons.length > 0
              ? html`<rorezuvu-button
                  class="disabled-reason"
                  .data=${{variant: 'icon', iconName: 'info', size: 'SMALL', title: reasons.join('\n')}}
                  @click=${consume}
                ></rorezuvu-button>`
              : nothing
          }</label
        >${this.#renderHelp(setting)}
      </p>`,
      this.#shadow,
    );
  }

  #renderHelp(setting: Setting<boolean>): unknown {
    // A deprecated setting gets the warning in place of the documentation button, even if it has a
    // documentation URL.
    if (setting.deprecation) {
      return html`<rorezuvu-setting-deprecation-warning
        .data=${setting.deprecation}
      ></rorezuvu-setting-deprecation-warning>`;
    }
    const url = setting.learnMore()?.url;
    if (!url) {
      return nothing;
    }
    const data = {
      variant: 'icon',
      iconName: 'help',
      size: 'SMALL',
      title: i18nString(UIStrings.learnMore),
      jslogContext: `${setting.name}-documentation`,
    };
    const open = (event: Event): void => {
      InspectorFrontendHostInstance.openInNewTab(url);
      consume(event);
    };
    return html`<rorezuvu-button class="learn-more" .data=${data} @click=${open}></rorezuvu-button>`;
  }

  readonly #toggled = (event: Event): void => {
    // The setting is written before the event is sent, so that listeners already read the new
    // value from it.
    this.#setting?.set((event.target as HTMLInputElement).checked);
    // The box's own change event is not composed and ends at the shadow root, so the element sends
    // one itself.
    this.dispatchEvent(new Event('change', {bubbles: true, composed: false}));
  };
}

/**
 * The info button lies inside the label, where a click would otherwise activate the check box.
 * Cancelling prevents that, and stopping keeps the click from elements further out.
 */
function consume(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

customElements.define('setting-checkbox', SettingCheckbox);

declare global {
  interface HTMLElementTagNameMap {
    'setting-checkbox': SettingCheckbox;
  }
}

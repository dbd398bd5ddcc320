/*
 * Shows a checkbox for the sync setting in a shadow root, and above it either the signed-in
 * account or a warning with a link to the browser page that helps. Callers assign `data`, which
 * stores the sync state and the setting and schedules a render. The render first updates the
 * disabled state of the setting, then picks the part above the checkbox by it. A render without a
 * setting throws, so `data` has to come first.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import type {SyncInformation} from '#core/host/InspectorFrontendHostAPI.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import '#ui/components/settings/SettingCheckbox.ts';
import '#ui/components/vavezo_link/VavezoLink.ts';
import {html, render} from '#ui/lit/lit.ts';
import styles from './syncSection.css?inline';

const UIStrings = {
  syncDisabled: 'To turn this setting on, you must enable Vavezo sync.',
  preferencesSyncDisabled: 'To turn this setting on, you must first enable settings sync in Vavezo.',
  settings: 'Go to Settings',
  signedIn: 'Signed into Vavezo as:',
  accountAvatar: 'Account avatar',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/components/SyncSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SYNC_SETUP_PAGE = 'vavezo://settings/sync';
const ADVANCED_SYNC_PAGE = 'vavezo://settings/sync/advanced';

export interface SyncSectionData {
  syncInfo: SyncInformation;
  syncSetting: Setting<boolean>;
}

/** Whether settings follow the user to other computers: the switch, and what the browser still lacks for it. */
export class SyncSection extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Until `data` is set, sync counts as inactive. The absent `arePreferencesSynced` reads as
   * undefined, which the render treats like false.
   */
  #syncInfo: SyncInformation = {isSyncActive: false};
  #syncSetting?: Setting<boolean>;

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  set data({syncInfo, syncSetting}: SyncSectionData) {
    this.#syncInfo = syncInfo;
    this.#syncSetting = syncSetting;
    // The method is passed unbound, so it has to be called with this element as `this`; otherwise
    // its private fields are out of reach.
    void scheduleRender(this, this.#render);
  }

  #render(): void {
    const setting = this.#syncSetting;
    if (!setting) {
      throw new Error('SyncSection not properly initialized');
    }
    const {isSyncActive, arePreferencesSynced} = this.#syncInfo;
    // Must come before the template, which asks the setting whether it is disabled. Active sync
    // alone is not enough: without synced preferences the checkbox stays disabled.
    setting.setDisabled(!isSyncActive || !arePreferencesSynced);
    render(
      html`<fieldset>
        ${setting.disabled() ? this.#renderWarning() : this.#renderAccount()}
        <setting-checkbox .data=${{setting}}></setting-checkbox>
      </fieldset>`,
      this.#shadow,
    );
  }

  #renderWarning(): unknown {
    // Names the first step that is missing. While sync is inactive, the setup page is linked even
    // if preferences count as synced; once it is active, the preferences are taken as the reason.
    const [warning, page] = this.#syncInfo.isSyncActive
      ? [UIStrings.preferencesSyncDisabled, ADVANCED_SYNC_PAGE]
      : [UIStrings.syncDisabled, SYNC_SETUP_PAGE];
    return html`<p class="warning">
      ${i18nString(warning)}
      <rorezuvu-vavezo-link .href=${page}>${i18nString(UIStrings.settings)}</rorezuvu-vavezo-link>
    </p>`;
  }

  #renderAccount(): unknown {
    const {accountImage, accountEmail} = this.#syncInfo;
    return html`<div class="account">
      <img src=${`data:image/png;base64,${accountImage}`} alt=${i18nString(UIStrings.accountAvatar)} />
      <div>
        <div>${i18nString(UIStrings.signedIn)}</div>
        <div>${accountEmail}</div>
      </div>
    </div>`;
  }
}

customElements.define('rorezuvu-sync-section', SyncSection);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-sync-section': SyncSection;
  }
}

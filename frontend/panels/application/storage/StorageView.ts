/*
 * Draws the page that reports how much an origin stores, simulates a quota for it and clears its
 * data. Changes of the primary page, its origin or its storage key go through `#siteChanged`,
 * which stores the new site, redraws and reads the usage at once. A successful reading schedules
 * the next one, so the figures follow the target until a reading fails. `#draw` renders the whole
 * page from the fields, so state has to be set before it is called. The check boxes, the input and
 * the chart are lasting elements that a drawing puts back in place.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {button, divider, header, icon, learnMore, report, section} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {followPrimaryPage} from '#panels/application/followPrimaryPage.ts';
import {PieChart} from '#ui/legacy/components/perf_ui/PieChart.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {createInput} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import {html, i18nTemplate, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AllStorageTypes, clearSiteData, type StorageType} from './clearSiteData.ts';
import styles from './StorageView.css?inline';
import '#ui/legacy/components/perf_ui/PieChart.ts';
import sharedStyles from '#panels/application/components/application.css?inline';

const UIStrings = {
  serviceWorkers: 'Service workers',
  cacheStorage: 'Cache storage',
  fileSystem: 'File System',
  other: 'Other',
  pleaseEnterANumber: 'Please enter a number',
  numberMustBeNonNegative: 'Number must be non-negative',
  numberMustBeSmallerThan: 'Number must be smaller than {PH1}',
  simulateCustomStorageQuota: 'Simulate custom storage quota',
  unregisterServiceWorkers: 'Unregister service workers',
  localAndSessionStorage: 'Local and session storage',
  cookies: 'Cookies',
  includingThirdPartyCookies: 'including third-party cookies',
  failedToLoad: '{PH1} (failed to load)',
  storageUsage: 'Storage usage',
  clearing: 'Clearing...',
  clearSiteData: 'Clear site data',
  usage: 'Usage',
  application: 'Application',
  storage: 'Storage',
  storageQuotaIsLimitedIn: 'Storage quota is limited in Incognito mode',
  usageInBytes: '{PH1} bytes used out of {PH2} bytes storage quota',
  usageOfQuota: '{PH1} used out of {PH2} storage quota',
  customQuota: '{PH1} (custom)',
  internalError: 'Internal error',
  siteDataCleared: 'Site data cleared',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/StorageView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A private window's quota is below this. */
const PRIVATE_QUOTA_LIMIT = 120 * 1024 * 1024;
/**
 * An exclusive limit in megabytes: this number itself is already refused.
 */
const MAX_OVERRIDE_MB = 9_000_000_000_000;
/**
 * Typed megabytes are decimal, unlike the 1024-based limit above: 5 means 5,000,000 bytes, not
 * 5,242,880.
 */
const BYTES_PER_MB = 1_000_000;

/**
 * Types without an entry get the neutral color in `#showUsage`.
 */
const PIE_COLORS: Partial<Record<StorageType, string>> = {
  service_workers: 'var(--sys-color-orange-bright)',
  local_storage: 'var(--sys-color-green-bright)',
  indexeddb: 'var(--sys-color-purple-bright)',
  websql: 'var(--sys-color-cyan-bright)',
  cookies: 'var(--sys-color-yellow-bright)',
  cache_storage: 'var(--sys-color-error-bright)',
};

/**
 * Types without a name here, such as `cookies`, are titled "Other", so several slices can carry
 * that title.
 */
function legendOf(type: StorageType): string {
  const names: Partial<Record<StorageType, string>> = {
    service_workers: i18nString(UIStrings.serviceWorkers),
    indexeddb: 'IndexedDB',
    websql: 'Web SQL',
    cache_storage: i18nString(UIStrings.cacheStorage),
    file_systems: i18nString(UIStrings.fileSystem),
  };
  return names[type] ?? i18nString(UIStrings.other);
}

/** Converts a typed number of megabytes to bytes, or tells why it is invalid. */
export function parseQuota(text: string): number | {error: string} {
  // `parseFloat` reads a leading number and ignores what follows: "12 MB" gives 12. "MB" gives NaN
  // and is refused, as is "Infinity".
  const megabytes = Number.parseFloat(text);
  if (!Number.isFinite(megabytes)) {
    return {error: i18nString(UIStrings.pleaseEnterANumber)};
  }
  if (megabytes < 0) {
    return {error: i18nString(UIStrings.numberMustBeNonNegative)};
  }
  if (megabytes >= MAX_OVERRIDE_MB) {
    return {
      error: i18nString(UIStrings.numberMustBeSmallerThan, {
        PH1: MAX_OVERRIDE_MB.toLocaleString(RorEzuvuLocale.instance().locale),
      }),
    };
  }
  // Rounds to whole bytes: "1.5" gives 1,500,000, while "0.0000004" gives 0.4 and therefore 0.
  return Math.round(megabytes * BYTES_PER_MB);
}

/** How much the page's origin stores, with a simulated quota and the clearing of its data. */
export class StorageView extends ThrottledWidget {
  /**
   * One setting per type, on by default. It must be initialized before `#typeCheckboxes`, whose
   * initializer reads this map through `#checkbox`.
   */
  readonly #typeSettings = new Map(
    AllStorageTypes.map(type => [type, Settings.instance().createSetting(`clear-storage-${toKebabCase(type)}`, true)]),
  );
  readonly #thirdPartySetting = Settings.instance().createSetting('clear-storage-include-third-party-cookies', false);
  readonly #chart = new PieChart();
  readonly #quotaInput = createInput('quota-input', 'text', 'quota-override');
  readonly #overrideCheckbox = CheckboxLabel.create(
    i18nString(UIStrings.simulateCustomStorageQuota),
    false,
    undefined,
    'simulate-custom-quota',
  );
  readonly #typeCheckboxes = {
    application: [this.#checkbox('service_workers', i18nString(UIStrings.unregisterServiceWorkers))],
    storage: [
      this.#checkbox('local_storage', i18nString(UIStrings.localAndSessionStorage)),
      this.#checkbox('indexeddb', 'IndexedDB'),
      this.#checkbox('websql', 'Web SQL'),
      this.#checkbox('cookies', i18nString(UIStrings.cookies)),
      this.#checkbox('cache_storage', i18nString(UIStrings.cacheStorage)),
    ],
  };
  readonly #thirdPartyCheckbox = createSettingCheckbox(
    i18nString(UIStrings.includingThirdPartyCookies),
    this.#thirdPartySetting,
  );
  #target: Target | null = null;
  #origin = '';
  #storageKey = '';
  #subtitle = '';
  /**
   * The last successful reading. It is null before the first one and after a failure, which hides
   * the quota line and stops the repeated reading.
   */
  #usage: Protocol.Storage.GetUsageAndQuotaResponse | null = null;
  /**
   * The last accepted quota as text in megabytes, or empty if there was none. It refills the input
   * when the box is ticked again.
   */
  #acceptedOverride = '';
  /**
   * Holds either the reason why the typed number is invalid or the target's answer to a failed
   * override.
   */
  #overrideError = '';
  #isClearing = false;

  constructor() {
    super(true, 1000);
    this.registerRequiredCSS(sharedStyles, styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('clear-storage')}`);
    ARIAUtils.setLabel(this.#quotaInput, i18nString(UIStrings.simulateCustomStorageQuota));
    this.#overrideCheckbox.checkboxElement.addEventListener('change', () => this.#overrideToggled());
    this.#quotaInput.addEventListener('keyup', event => event.key === 'Enter' && this.#applyOverride());
    // Leaving the input applies the number just as Enter does, but only while the box is ticked.
    // Otherwise, losing focus after unticking would send an override again.
    this.#quotaInput.addEventListener(
      'focusout',
      () => this.#overrideCheckbox.checkboxElement.checked && this.#applyOverride(),
    );
    // Gives the chart its data and draws the page once before any site is known.
    this.#showUsage(null);
    followPrimaryPage(target => {
      this.#target = target;
      const origins = target?.model(SecurityOriginManager);
      const keys = target?.model(StorageKeyManager);
      // An unreachable address takes precedence over the main origin. Only the subtitle gets the
      // "failed to load" suffix; the stored origin stays plain, as it is sent to the target.
      const originChanged = () => {
        const unreachable = origins?.unreachableMainSecurityOrigin();
        const origin = unreachable || (origins?.mainSecurityOrigin() ?? '');
        this.#siteChanged(
          origin,
          this.#storageKey,
          unreachable ? i18nString(UIStrings.failedToLoad, {PH1: origin}) : origin,
        );
      };
      // With a storage key, the key becomes the subtitle. Without one, the subtitle set by
      // `originChanged` stays.
      const keyChanged = () => {
        const key = keys?.mainStorageKey() ?? '';
        this.#siteChanged(this.#origin, key, key || this.#subtitle);
      };
      // The order matters: `keyChanged` passes on the origin and subtitle that `originChanged` has
      // just stored.
      originChanged();
      keyChanged();
      return [
        origins?.addEventListener('MainSecurityOriginChanged', originChanged),
        keys?.addEventListener('MainStorageKeyChanged', keyChanged),
      ];
    });
  }

  override wasShown(): void {
    super.wasShown();
    this.update();
  }

  /** Reads the usage, and reads it again a second later unless the reading failed. */
  protected override async doUpdate(): Promise<void> {
    // The origin may change while the reply is under way. A reply for the old one is then dropped,
    // and the reading that `#siteChanged` started for the new one takes over.
    const origin = this.#origin;
    const reply = origin ? await this.#target?.storageAgent().invoke_getUsageAndQuota({origin}) : undefined;
    if (origin !== this.#origin) {
      return;
    }
    // A missing target, an empty origin and an error reply all count as a failed reading.
    this.#showUsage(reply && !reply.getError() ? reply : null);
    if (this.#usage) {
      this.update();
    }
  }

  #checkbox(type: StorageType, title: string): CheckboxLabel {
    return createSettingCheckbox(title, this.#typeSettings.get(type) as Setting<boolean>);
  }

  #siteChanged(origin: string, storageKey: string, subtitle: string): void {
    // The page may tell its address only after the user has simulated a quota. That doesn't make it another site.
    const isAddressNew = !this.#origin && origin !== '';
    if ((this.#origin && origin !== this.#origin) || (this.#storageKey && storageKey !== this.#storageKey)) {
      this.#overrideCheckbox.checkboxElement.checked = false;
      this.#overrideError = '';
    }
    // Stored before the override is applied, because `#sendOverride` reads the origin from the
    // field.
    this.#origin = origin;
    this.#storageKey = storageKey;
    this.#subtitle = subtitle;
    if (isAddressNew && this.#overrideCheckbox.checkboxElement.checked) {
      this.#applyOverride();
    }
    this.#draw();
    // Calls the reading directly instead of through `update`, so a new site doesn't wait for the
    // next scheduled one.
    void this.doUpdate();
  }

  #showUsage(usage: Protocol.Storage.GetUsageAndQuotaResponse | null): void {
    // The chart gets new data only if the total differs from the last reading or there is no
    // reading. `#usage` therefore has to be replaced after this test, not before.
    if (!usage || usage.usage !== this.#usage?.usage) {
      // `filter` returns a new array, so sorting leaves the reply as it was. Entries of 500, 0 and
      // 200 bytes become slices of 500 and 200, in that order.
      const slices = (usage?.usageBreakdown ?? [])
        .filter(entry => entry.usage > 0)
        .sort((a, b) => b.usage - a.usage)
        .map(({storageType, usage}) => ({
          value: usage,
          color: PIE_COLORS[storageType] ?? 'var(--sys-color-neutral-bright)',
          title: legendOf(storageType),
        }));
      this.#chart.data = {
        chartName: i18nString(UIStrings.storageUsage),
        size: 110,
        formatter: bytesToString,
        showLegend: true,
        total: usage?.usage ?? 0,
        slices,
      };
    }
    this.#usage = usage;
    this.#draw();
  }

  #draw(): void {
    const group = (title: string, context: string, checkboxes: CheckboxLabel[]) => [
      divider,
      header(title),
      section(
        html`<div class="stack" role="group" aria-label=${title} jslog=${`${VisualLogging.section(context)}`}>${checkboxes}</div>`,
      ),
    ];
    const isOverriding = this.#overrideCheckbox.checkboxElement.checked;
    const clearText = this.#isClearing ? i18nString(UIStrings.clearing) : i18nString(UIStrings.clearSiteData);
    const content = [
      section(html`<span class="subtle">${this.#subtitle}</span>`),
      header(i18nString(UIStrings.usage)),
      section(html`<div class="stack" jslog=${`${VisualLogging.section('usage')}`}>
        ${this.#renderQuota()}
        <div>${learnMore(webDocumentation('API/Storage_API/Storage_quotas_and_eviction_criteria'))}</div>
        ${this.#chart}
        ${this.#overrideCheckbox}
        <div class="line ${isOverriding ? '' : 'hidden'}">${this.#quotaInput}MB</div>
        <div class="bad" role="alert">${this.#overrideError}</div>
      </div>`),
      divider,
      section(
        html`<div class="line wrap clear-row">${button(clearText, () => this.#clear(), 'storage.clear-site-data', {disabled: this.#isClearing})}${this.#thirdPartyCheckbox}</div>`,
      ),
      group(i18nString(UIStrings.application), 'application', this.#typeCheckboxes.application),
      group(i18nString(UIStrings.storage), 'storage', this.#typeCheckboxes.storage),
    ];
    render(report(i18nString(UIStrings.storage), content), this.contentElement);
  }

  #renderQuota(): unknown {
    if (!this.#usage) {
      return nothing;
    }
    const {usage, quota, overrideActive} = this.#usage;
    const {locale} = RorEzuvuLocale.instance();
    // A simulated quota may be small in any window, so it is exempt. Without one, a quota of
    // 100,000,000 bytes is below the limit of 125,829,120 and gets the icon and the Incognito
    // tooltip.
    const isPrivate = !overrideActive && quota < PRIVATE_QUOTA_LIMIT;
    const tooltip = isPrivate
      ? i18nString(UIStrings.storageQuotaIsLimitedIn)
      : i18nString(UIStrings.usageInBytes, {PH1: usage.toLocaleString(locale), PH2: quota.toLocaleString(locale)});
    const text = i18nTemplate(str_, UIStrings.usageOfQuota, {
      PH1: bytesToString(usage),
      PH2: overrideActive
        ? html`<b>${i18nString(UIStrings.customQuota, {PH1: bytesToString(quota)})}</b>`
        : bytesToString(quota),
    });
    return html`<div class="line" title=${tooltip}><span>${text}</span>${isPrivate ? icon('info') : nothing}</div>`;
  }

  /**
   * Ticking the box only offers the last accepted number; nothing is sent until the input is
   * applied. Unticking sends an override without a size at once, which restores the default quota.
   */
  #overrideToggled(): void {
    if (this.#overrideCheckbox.checkboxElement.checked) {
      this.#quotaInput.value = this.#acceptedOverride;
      // Removes the `hidden` class from the input's line before the input is focused.
      this.#draw();
      this.#quotaInput.focus();
    } else {
      void this.#sendOverride(undefined);
    }
  }

  /**
   * Writes the number back as it was understood: "1.23456789" is rounded to 1,234,568 bytes and
   * becomes "1.234568". An invalid number stays in the input for correction, and nothing is sent.
   */
  #applyOverride(): void {
    // An empty input is valid and means no override, whereas "0" is a quota of zero bytes.
    const quota = this.#quotaInput.value ? parseQuota(this.#quotaInput.value) : undefined;
    if (typeof quota === 'object') {
      this.#overrideError = quota.error;
      this.#draw();
      return;
    }
    this.#acceptedOverride = quota === undefined ? '' : String(quota / BYTES_PER_MB);
    this.#quotaInput.value = this.#acceptedOverride;
    void this.#sendOverride(quota);
  }

  /**
   * Success clears the earlier error. Without an origin or a target there is no reply, which is
   * shown as an internal error.
   */
  async #sendOverride(quotaSize: number | undefined): Promise<void> {
    const reply = this.#origin
      ? await this.#target?.storageAgent().invoke_overrideQuotaForOrigin({origin: this.#origin, quotaSize})
      : undefined;
    this.#overrideError = reply ? (reply.getError() ?? '') : i18nString(UIStrings.internalError);
    this.#draw();
  }

  async #clear(): Promise<void> {
    // Clearing needs the target, the origin and the storage key; until all are known, a click does
    // nothing.
    if (!this.#target || !this.#origin || !this.#storageKey) {
      return;
    }
    this.#isClearing = true;
    this.#draw();
    // Waits for the slower of the two: clearing that takes 100 ms is shown for 500 ms, and
    // clearing that takes 2 s isn't prolonged. Only the first result is used.
    const [isCleared] = await Promise.all([
      clearSiteData(this.#target, {
        storageKey: this.#storageKey,
        securityOrigin: this.#origin,
        storageTypes: AllStorageTypes.filter(type => this.#typeSettings.get(type)?.get()),
        includeThirdPartyCookies: this.#thirdPartySetting.get(),
      }),
      // Keeps "Clearing…" on screen long enough to be read.
      new Promise(resolve => setTimeout(resolve, 500)),
    ]);
    this.#isClearing = false;
    this.#draw();
    // The button was disabled while clearing, so it can take the focus only after the drawing
    // above has enabled it again.
    this.contentElement.querySelector<HTMLElement>('.clear-row rorezuvu-button')?.focus();
    if (isCleared) {
      ARIAUtils.alert(i18nString(UIStrings.siteDataCleared));
    }
  }
}

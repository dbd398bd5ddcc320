/*
 * Renders the column of cards beside the metrics: the choice of field data, the environment
 * settings and the recording actions. The field data manager holds the shared state: the menus
 * write the chosen page and device scope to it and then call the caller's callback, and the next
 * rendering reads them back. Throttling recommendations are computed once per rendering and go
 * both to the summary of real users' conditions and to the throttling selectors. Without field
 * data enabled, an invitation takes the place of the menus and that summary is left out.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/settings/SettingCheckbox.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {type NetworkConditions, titleOf} from '#core/sdk/network/NetworkConditions.ts';
import {
  type CollectionDate,
  DEVICE_SCOPE_LIST,
  type DeviceOption,
  type PageScope,
  p75Of,
} from '#models/field_data_manager/FieldData.ts';
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {getThrottlingRecommendations, md} from '#panels/timeline/utils/Helpers.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Directives, html, i18nTemplate, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import {fieldDataLink} from './LiveElement.ts';
import {warningRow} from './MetricCard.ts';
import {selectMenu} from './selectMenu.ts';
import './CPUThrottlingSelector.ts';
import './FieldSettingsDialog.ts';
import './NetworkThrottlingSelector.ts';

const UIStrings = {
  nextSteps: 'Next steps',
  fieldData: 'Field data',
  seeHowYourLocalMetricsCompare: 'See how your local metrics compare to real user data in the {PH1}.',
  collectionPeriod: 'Collection period: {PH1}',
  notEnoughData: 'Not enough data',
  url: 'URL',
  origin: 'Origin',
  scopeWithKey: '{PH1}: {PH2}',
  noData: '{PH1} - No data',
  loading: '{PH1} - Loading…',
  showFieldDataForPage: 'Show field data for {PH1}',
  showFieldDataForDevice: 'Show field data for device type: {PH1}',
  allDevices: 'All devices',
  desktop: 'Desktop',
  mobile: 'Mobile',
  tablet: 'Tablet',
  auto: 'Auto ({PH1})',
  device: 'Device: {PH1}',
  network: 'Network: {PH1}',
  environmentSettings: 'Environment settings',
  useDeviceToolbar:
    'Use the [device toolbar]({PH1}) and configure throttling to simulate real user environments and identify more performance issues.',
  percentDevices: '{PH1}% mobile, {PH2}% desktop',
  tooFast: '75th percentile is too fast to simulate with throttling',
  similarThrottling: '75th percentile is similar to {PH1} throttling',
  disableNetworkCache: 'Disable network cache',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/live_metrics/NextSteps', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Keyed by device scope. The values are the untranslated texts, so they have to go through
 * `i18nString` when they are used.
 */
const DEVICE_NAMES = {
  ALL: UIStrings.allDevices,
  DESKTOP: UIStrings.desktop,
  PHONE: UIStrings.mobile,
  TABLET: UIStrings.tablet,
};
/** No throttling preset has a shorter round trip. */
const FASTEST_PRESET: Milli = 60;

/**
 * Fills PH1 of an untranslated message with bold text. Undefined stands for a missing value and
 * shows "Not enough data", so callers can pass an optional result straight on.
 */
function withBold(message: string, text: string | undefined): TemplateResult {
  return i18nTemplate(str_, message, {PH1: html`<b>${text ?? i18nString(UIStrings.notEnoughData)}</b>`});
}

/**
 * A button for a registered action, with the shortcut beside it. The action is used without a
 * check, so a caller that is unsure whether it exists has to ask the registry first, as is done
 * for the reload card.
 */
export function recordCard(id: string, actionId: string): TemplateResult {
  const action = ActionRegistry.instance().getAction(actionId);
  return html`<div id=${id} class="card record-action">
    <rorezuvu-button .data=${{variant: 'text', iconName: action.icon(), jslogContext: actionId}}
      @click=${() => action.execute()}>${action.title()}</rorezuvu-button>
    <span class="subtle">${ShortcutRegistry.instance().shortcutTitleForAction(actionId)}</span>
  </div>`;
}

/**
 * Lets the user choose between data for the exact page and for its whole origin. The label of the
 * current scope serves as the menu's own label too.
 */
function pageScopeMenu(manager: FieldDataManager, onChange: () => void): TemplateResult {
  const scopes = ['url', 'origin'] as const;
  const labelOf = (scope: PageScope): string => {
    const PH1 = i18nString(UIStrings[scope]);
    // The key in the record for all devices tells which URL or origin the data belong to. Without
    // such a record the label says that there are no data.
    const PH2 = manager.getFieldResponse(scope, 'ALL')?.record.key?.[scope];
    return PH2 ? i18nString(UIStrings.scopeWithKey, {PH1, PH2}) : i18nString(UIStrings.noData, {PH1});
  };
  const choices = scopes.map(scope => ({
    label: labelOf(scope),
    jslogContext: scope,
    selected: scope === manager.fieldPageScope,
    // The scope is stored before the callback runs, so that whatever the callback draws already
    // sees the new choice.
    choose() {
      manager.fieldPageScope = scope;
      onChange();
    },
  }));
  const label = labelOf(manager.fieldPageScope);
  // The menu stays usable as long as one scope has data, so that the user can move away from a
  // scope that has none.
  const disabled = !scopes.some(scope => manager.getFieldResponse(scope, 'ALL'));
  return selectMenu(
    {id: 'page-scope-select', label, title: i18nString(UIStrings.showFieldDataForPage, {PH1: label}), disabled},
    [['', choices]],
  );
}

function deviceScopeMenu(manager: FieldDataManager, onChange: () => void): TemplateResult {
  // 'AUTO' is first resolved to a concrete scope, whose name goes in the brackets: if it resolves
  // to PHONE, the label is "Auto (Mobile)". The label then has three states: loading while there
  // is no page result, the bare name if the scope has data, and "No data" otherwise.
  const labelOf = (option: DeviceOption): string => {
    const scope = manager.resolveDeviceOptionToScope(option);
    const name = i18nString(DEVICE_NAMES[scope]);
    const PH1 = option === 'AUTO' ? i18nString(UIStrings.auto, {PH1: name}) : name;
    return !manager.pageResult
      ? i18nString(UIStrings.loading, {PH1})
      : manager.getFieldResponse(manager.fieldPageScope, scope)
        ? PH1
        : i18nString(UIStrings.noData, {PH1});
  };
  const choices = (['AUTO', ...DEVICE_SCOPE_LIST] as const).map(option => ({
    label: labelOf(option),
    jslogContext: option.toLowerCase(),
    selected: option === manager.fieldDeviceOption,
    // As in the page menu, the option has to be stored before the callback is called.
    choose() {
      manager.fieldDeviceOption = option;
      onChange();
    },
  }));
  const PH1 = labelOf(manager.fieldDeviceOption);
  // The record for all devices decides, whichever device is chosen: a device without data of its
  // own does not lock the menu.
  const disabled = !manager.getFieldResponse(manager.fieldPageScope, 'ALL');
  return selectMenu(
    {
      id: 'device-scope-select',
      label: i18nString(UIStrings.device, {PH1}),
      title: i18nString(UIStrings.showFieldDataForDevice, {PH1}),
      disabled,
    },
    [['', choices]],
  );
}

function fieldDataChoices(manager: FieldDataManager, onChange: () => void): TemplateResult {
  const period = manager.getSelectedFieldResponse()?.record.collectionPeriod;
  // Months count from 1 in the record but from 0 in `Date`, so month 3 is passed as 2 to get
  // March. The date is built from local parts and formatted in local time, which keeps the day
  // from shifting with the time zone.
  const format = ({year, month, day}: CollectionDate) =>
    new Date(year, month - 1, day).toLocaleDateString(RorEzuvuLocale.instance().locale, {
      year: 'numeric',
      month: 'short',
      day: 'numeric',
    });
  // Without a selected response the period is undefined and the line reads "Not enough data".
  // Missing warnings are undefined too, which lit draws as nothing.
  return html`<div>${withBold(UIStrings.collectionPeriod, period && `${format(period.firstDate)} - ${format(period.lastDate)}`)}</div>
    ${manager.pageResult?.warnings.map(warningRow)}
    ${pageScopeMenu(manager, onChange)}${deviceScopeMenu(manager, onChange)}`;
}

/**
 * Summarizes the devices and the network of real users, as a guide for the settings below it.
 */
function realEnvironment(manager: FieldDataManager, preset: NetworkConditions | null): TemplateResult {
  const shares = manager.getFieldResponse(manager.fieldPageScope, 'ALL')?.record.metrics?.form_factors?.fractions;
  // Shares are fractions of 1: 0.62 for phones and 0.35 for desktops give "62% mobile, 35%
  // desktop". Each is rounded by itself and tablets are not listed, so the two need not add up to
  // 100.
  const devices =
    shares &&
    i18nString(UIStrings.percentDevices, {PH1: Math.round(shares.phone * 100), PH2: Math.round(shares.desktop * 100)});
  // A missing round trip time counts as infinite and so is not too fast; the text then depends on
  // the preset, and without one it is "Not enough data". A 75th percentile of 45 is too fast,
  // while exactly 60 is not.
  const isTooFast = (p75Of(manager.getSelectedFieldMetricData('round_trip_time')) ?? Infinity) < FASTEST_PRESET;
  const network = isTooFast
    ? i18nString(UIStrings.tooFast)
    : preset
      ? i18nString(UIStrings.similarThrottling, {PH1: titleOf(preset)})
      : undefined;
  return html`<ul><li>${withBold(UIStrings.device, devices)}</li><li>${withBold(UIStrings.network, network)}</li></ul>`;
}

/** The column beside the metrics. `onScopeChange` is called when other field data have been chosen. */
export function nextSteps(onScopeChange: () => void): TemplateResult {
  const manager = FieldDataManager.instance();
  const {cpuOption, networkConditions} = getThrottlingRecommendations(manager);
  // Drawn through a guard without dependencies, so it is built once and kept for as long as this
  // branch is shown.
  const invitation = () =>
    html`<div>${i18nTemplate(str_, UIStrings.seeHowYourLocalMetricsCompare, {PH1: fieldDataLink()})}</div>`;
  // This action is not taken for granted: its card is drawn only if the registry has it, because
  // `recordCard` needs the action to exist.
  const reload = 'timeline.record-reload';
  // The guards with an empty list run their function on the first drawing only. For the checkbox
  // this keeps the same data object across renderings, where a new literal would count as a
  // changed property each time. Nothing that can change later may be read inside them.
  return html`<aside class="next-steps" aria-labelledby="next-steps-title">
    <h2 id="next-steps-title">${i18nString(UIStrings.nextSteps)}</h2>
    <div id="field-setup" class="card">
      <h3 class="card-title">${i18nString(UIStrings.fieldData)}</h3>
      ${manager.isEnabled() ? fieldDataChoices(manager, onScopeChange) : Directives.guard([], invitation)}
      <rorezuvu-field-settings-dialog></rorezuvu-field-settings-dialog>
    </div>
    <div id="recording-settings" class="card">
      <h3 class="card-title">${i18nString(UIStrings.environmentSettings)}</h3>
      ${Directives.guard([], () => md(i18nString(UIStrings.useDeviceToolbar, {PH1: documentationAddress('performance/device-toolbar')})))}
      ${manager.isEnabled() ? realEnvironment(manager, networkConditions) : nothing}
      <rorezuvu-cpu-throttling-selector .recommendedOption=${cpuOption}></rorezuvu-cpu-throttling-selector>
      <rorezuvu-network-throttling-selector .recommendedConditions=${networkConditions}></rorezuvu-network-throttling-selector>
      <setting-checkbox .data=${Directives.guard([], () => ({setting: Settings.instance().moduleSetting('cache-disabled'), textOverride: i18nString(UIStrings.disableNetworkCache)}))}></setting-checkbox>
    </div>
    ${recordCard('record', 'timeline.toggle-recording')}
    ${ActionRegistry.instance().hasAction(reload) ? recordCard('record-page-load', reload) : nothing}
  </aside>`;
}

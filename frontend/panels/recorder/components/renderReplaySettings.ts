import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {type NetworkConditions, NoThrottlingConditions, titleOf} from '#core/sdk/network/NetworkConditions.ts';
import '#ui/components/icon_button/Icon.ts';
import {html, nothing, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {defaultTimeout} from '../models/RecordingPlayer.ts';
import {networkPresets, type RecordingSettings} from '../models/RecordingSettings.ts';
import {maxTimeout, minTimeout} from '../models/SchemaUtils.ts';

const UIStrings = {
  mobile: 'Mobile',
  desktop: 'Desktop',
  network: 'Network',
  timeoutLabel: 'Timeout',
  timeoutExplanation: 'How long a step may take, in milliseconds',
  /** @example {50 kB} value */
  download: 'Download: {value}',
  /** @example {50 kB} value */
  upload: 'Upload: {value}',
  /** @example {25} value */
  latency: 'Latency: {value} ms',
  /** @example {5000} value */
  timeout: 'Timeout: {value} ms',
  editReplaySettings: 'Edit replay settings',
  replaySettings: 'Replay settings',
  default: 'Default',
  environment: 'Environment',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/renderReplaySettings', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface ReplaySettingsInput {
  settings: RecordingSettings;
  isEditable: boolean;
  isExpanded: boolean;
  onToggle(): void;
  /** Without conditions for a network that is not throttled. */
  onNetworkChange(conditions?: NetworkConditions): void;
  onTimeoutChange(timeout: number): void;
}

export function renderReplaySettings(input: ReplaySettingsInput): TemplateResult {
  const {settings, isEditable, isExpanded, onToggle} = input;
  const edit = i18nString(UIStrings.editReplaySettings);
  return html`<div class="settings-row">
    <div>
      <div class="settings-title ${isEditable ? 'editable' : ''}" role="button" tabindex="0" aria-label=${edit}
        aria-expanded=${isExpanded} title=${isEditable ? edit : nothing}
        jslog=${VisualLogging.action('replay-settings').track({click: true})}
        @click=${() => isEditable && onToggle()}
        @keydown=${(event: KeyboardEvent) => {
          if (isEditable && event.key === 'Enter') {
            event.preventDefault();
            onToggle();
          }
        }}>
        <span>${i18nString(UIStrings.replaySettings)}</span>
        ${isEditable ? html`<rorezuvu-icon class="chevron ${isExpanded ? 'expanded' : ''}" name="triangle-right"></rorezuvu-icon>` : nothing}
      </div>
      ${isExpanded ? renderControls(input) : renderValues(settings)}
    </div>
    <div>
      <div class="settings-title">${i18nString(UIStrings.environment)}</div>
      <div class="settings">${renderEnvironment(settings)}</div>
    </div>
  </div>`;
}

function renderValues({
  networkConditionsSettings: network,
  timeout = defaultTimeout,
}: RecordingSettings): TemplateResult {
  return html`<div class="settings">
    <span>${network ? (network.title ?? describe(network)) : titleOf(NoThrottlingConditions)}</span>
    <span class="separator"></span>
    <span>${i18nString(UIStrings.timeout, {value: timeout})}</span>
  </div>`;
}

function describe({download, upload, latency}: {download: number; upload: number; latency: number}): string {
  return [
    i18nString(UIStrings.download, {value: bytesToString(download)}),
    i18nString(UIStrings.upload, {value: bytesToString(upload)}),
    i18nString(UIStrings.latency, {value: latency}),
  ].join(', ');
}

function renderControls({settings, onNetworkChange, onTimeoutChange}: ReplaySettingsInput): TemplateResult {
  const {networkConditionsSettings: network, timeout = defaultTimeout} = settings;
  const choices = [NoThrottlingConditions, ...networkPresets];
  const selected = choices.find(({i18nTitleKey}) => i18nTitleKey === network?.i18nTitleKey) ?? NoThrottlingConditions;
  const onNetwork = (event: Event): void => {
    const key = (event.currentTarget as HTMLSelectElement).value;
    const chosen = choices.find(({i18nTitleKey}) => i18nTitleKey === key);
    onNetworkChange(chosen === NoThrottlingConditions ? undefined : chosen);
  };
  const onTimeout = (event: Event): void => {
    const input = event.currentTarget as HTMLInputElement;
    if (input.checkValidity()) {
      onTimeoutChange(Number(input.value));
    } else {
      input.reportValidity();
    }
  };
  return html`<div class="editable-settings">
    <label>${i18nString(UIStrings.network)}
      <select title=${titleOf(selected)} jslog=${VisualLogging.dropDown('network-conditions').track({change: true})} @change=${onNetwork}>
        ${choices.map(
          preset => html`<option value=${preset.i18nTitleKey ?? ''} .selected=${preset === selected}
            jslog=${VisualLogging.item(toKebabCase(preset.i18nTitleKey ?? ''))}>${titleOf(preset)}</option>`,
        )}
      </select>
    </label>
    <label title=${i18nString(UIStrings.timeoutExplanation)}>${i18nString(UIStrings.timeoutLabel)}
      <input class="rorezuvu-text-input" type="number" required min=${minTimeout} max=${maxTimeout} .value=${String(timeout)}
        jslog=${VisualLogging.textField('timeout').track({change: true})} @input=${onTimeout}>
    </label>
  </div>`;
}

function renderEnvironment({viewportSettings}: RecordingSettings): unknown {
  if (!viewportSettings) {
    return i18nString(UIStrings.default);
  }
  const {isMobile, width, height} = viewportSettings;
  return html`<span>${i18nString(isMobile ? UIStrings.mobile : UIStrings.desktop)}</span>
    <span class="separator"></span>
    <span>${width}×${height} px</span>`;
}

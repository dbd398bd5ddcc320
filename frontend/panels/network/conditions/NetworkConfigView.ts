/*
 * Builds the controls for cache, throttling, user agent and accepted encodings, and passes the
 * choices to the network manager. User agent and encodings are kept in settings, whose change
 * listeners set the manager's overrides. The user agent also flows back: when the manager reports
 * another one, the checkbox, the settings and the client hints form are brought in line with it.
 * Comparing the choice with the manager's value keeps the two directions from triggering each
 * other endlessly.
 */
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {throttlingManager} from '#panels/mobile_throttling/ThrottlingManager.ts';
import {
  type ClientHintsSubmitEvent,
  UserAgentClientHintsForm,
} from '#panels/settings/emulation/components/UserAgentClientHintsForm.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {createInput, createOption} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './networkConfigView.css?inline';
import {userAgentGroups} from './userAgentGroups.ts';

const UIStrings = {
  caching: 'Caching',
  disableCache: 'Disable cache',
  networkThrottling: 'Network throttling',
  userAgent: 'User agent',
  useBrowserDefault: 'Use browser default',
  custom: 'Custom...',
  enterACustomUserAgent: 'Enter a custom user agent',
  userAgentRequired: 'Custom user agent field is required',
  userAgentUpdated: 'User agent updated.',
  acceptedEncodings: 'Accepted `Content-Encoding`s',
  networkConditionsShown: 'Network conditions shown',
} as const;
const str_ = i18n.registerUIStrings('panels/network/conditions/NetworkConfigView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Metadata = Protocol.Emulation.UserAgentMetadata;

/**
 * The value of the "Custom..." option. It stands for no user agent, so `metadataOf` finds nothing
 * for it.
 */
const CUSTOM = 'custom';
/**
 * Sets the order of the checkboxes and of the names in the stored string.
 */
const ENCODINGS = ['deflate', 'gzip', 'br', 'zstd'] as const;

const userAgentSetting = () => Settings.instance().createSetting<string>('custom-user-agent', '');
const metadataSetting = () => Settings.instance().createSetting<Metadata | null>('custom-user-agent-metadata', null);

/**
 * Needs an exact match with a listed user agent. One typed by the user has no metadata here and
 * gives null.
 */
function metadataOf(userAgent: string): Metadata | null {
  return (
    userAgentGroups()
      .flatMap(({values}) => values)
      .find(({value}) => value === userAgent)?.metadata ?? null
  );
}

let instance: NetworkConfigView | undefined;

/** Settings for cache, throttling, user agent and accepted encodings of all targets. */
export class NetworkConfigView extends VBox {
  private constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('network-conditions').track({resize: true})}`);
    this.contentElement.classList.add('network-config');
    this.#createSection(UIStrings.caching, 'network-config-disable-cache').append(
      createSettingCheckbox(i18nString(UIStrings.disableCache), moduleSetting('cache-disabled')),
    );
    this.#createNetworkThrottlingSection();
    this.#createUserAgentSection();
    this.#createAcceptedEncodingSection();
  }

  static instance({forceNew = false} = {}): NetworkConfigView {
    // `forceNew` also replaces the shared instance, so later calls return the new view.
    if (!instance || forceNew) {
      instance = new NetworkConfigView();
    }
    return instance;
  }

  /** The select fires "user-agent-change" when an entry is chosen. */
  static createUserAgentSelectAndInput(title: string): {
    select: HTMLSelectElement;
    input: HTMLInputElement;
    error: HTMLElement;
  } {
    const setting = userAgentSetting();
    const select = document.createElement('select');
    ARIAUtils.setLabel(select, title);
    select.setAttribute('jslog', `${VisualLogging.dropDown(setting.name).track({change: true})}`);
    select.append(createOption(i18nString(UIStrings.custom), CUSTOM, CUSTOM));
    for (const {title, values} of userAgentGroups()) {
      const group = select.createChild('optgroup') as HTMLOptGroupElement;
      group.label = title;
      group.append(...values.map(({title, value, jslogContext}) => createOption(title, value, jslogContext)));
    }
    const input = createInput('', 'text', setting.name);
    input.placeholder = i18nString(UIStrings.enterACustomUserAgent);
    input.required = true;
    ARIAUtils.setLabel(input, input.placeholder);
    const error = document.createElement('div');
    error.className = 'network-config-input-validation-error';
    ARIAUtils.markAsAlert(error);

    // Brings the controls in line with the setting. A select given a value that it has no option
    // for would be blank, so an unlisted user agent selects "Custom...".
    const showStored = () => {
      const userAgent = setting.get();
      input.value = userAgent;
      Tooltip.install(input, userAgent);
      error.textContent = userAgent ? '' : i18nString(UIStrings.userAgentRequired);
      select.value = [...select.options].some(({value}) => value === userAgent) ? userAgent : CUSTOM;
    };
    showStored();
    setting.addChangeListener(showStored);
    // Each keystroke is stored, which runs `showStored` again: typing a listed user agent in full
    // selects its entry, and emptying the field shows the error.
    input.addEventListener('input', () => setting.set(input.value));
    select.addEventListener('change', () => {
      const {value} = select;
      const metadata = metadataOf(value);
      metadataSetting().set(metadata);
      // "Custom..." leaves the stored user agent in place and selects its text, as a start for
      // editing. Only the stored metadata is dropped.
      if (value === CUSTOM) {
        input.select();
      } else {
        setting.set(value);
        // Set here as well as through the listener in `#createUserAgentSection`, because this
        // static method also works without a view.
        MultitargetNetworkManager.instance().setCustomUserAgentOverride(value, metadata);
      }
      error.textContent = '';
      select.dispatchEvent(new CustomEvent('user-agent-change', {detail: {value}}));
    });
    return {select, input, error};
  }

  override wasShown(): void {
    super.wasShown();
    ARIAUtils.alert(i18nString(UIStrings.networkConditionsShown));
  }

  #createSection(title: string, className: string): HTMLElement {
    const section = this.contentElement.createChild('section', `network-config-group ${className}`);
    // Translates the title itself, so callers pass the plain entry of `UIStrings`.
    section.createChild('div', 'network-config-title').textContent = i18nString(title);
    // Callers get the container for the fields, not the section around it.
    return section.createChild('div', 'network-config-fields');
  }

  #createNetworkThrottlingSection(): void {
    const select = this.#createSection(UIStrings.networkThrottling, 'network-config-throttling').createChild(
      'select',
    ) as HTMLSelectElement;
    ARIAUtils.setLabel(select, i18nString(UIStrings.networkThrottling));
    throttlingManager().createNetworkThrottlingSelector(select);
  }

  #createUserAgentSection(): void {
    const manager = MultitargetNetworkManager.instance();
    const setting = userAgentSetting();
    const section = this.#createSection(UIStrings.userAgent, 'network-config-ua');
    const useDefault = CheckboxLabel.create(
      i18nString(UIStrings.useBrowserDefault),
      !manager.customUserAgent().userAgent,
      undefined,
      'custom-user-agent-default',
    );
    section.append(useDefault);
    const custom = section.createChild('div', 'network-config-ua-custom');
    const {select, input, error} = NetworkConfigView.createUserAgentSelectAndInput(i18nString(UIStrings.userAgent));
    const form = new UserAgentClientHintsForm();
    custom.append(select, input, error, form);
    const status = custom.createChild('div');
    ARIAUtils.markAsStatus(status);

    // Resets the form first, so that no hints of the previous user agent remain, and removes the
    // message about the last submit.
    const fillForm = (metadata: Metadata | null) => {
      form.reset();
      form.value = {metaData: metadata ?? undefined, showMobileCheckbox: true, showSubmitButton: true};
      status.textContent = '';
    };
    // Stored hints take precedence, as the user may have edited them. Without any, those of the
    // selected entry are used, and for "Custom..." the form stays empty.
    fillForm(metadataSetting().get() ?? metadataOf(select.value));
    select.addEventListener('user-agent-change', () => fillForm(metadataOf(select.value)));
    // Edited hints no longer belong to the selected entry. They are stored and take effect only on
    // submit.
    form.addEventListener('clienthintschange', () => {
      select.value = CUSTOM;
      status.textContent = '';
    });
    form.addEventListener('clienthintssubmit', event => {
      // Otherwise the browser would reject the whole override.
      const refusal = setting.get() ? form.validate().errorMessage : i18nString(UIStrings.userAgentRequired);
      if (!refusal) {
        const metadata = (event as ClientHintsSubmitEvent).detail.value;
        metadataSetting().set(metadata);
        manager.setCustomUserAgentOverride(setting.get(), metadata);
      }
      status.textContent = refusal ?? i18nString(UIStrings.userAgentUpdated);
    });

    // An empty string means the browser's default, both here and in the manager.
    const chosen = () => (useDefault.checkboxElement.checked ? '' : setting.get());
    const apply = () => {
      // Does nothing if the manager already has this user agent, as when `showInForce` has just
      // stored the manager's own value.
      if (chosen() !== manager.customUserAgent().userAgent) {
        manager.setCustomUserAgentOverride(chosen(), metadataOf(chosen()));
      }
    };
    const showWhetherDefault = () => {
      const {checked} = useDefault.checkboxElement;
      custom.classList.toggle('disabled', checked);
      select.disabled = checked;
      input.disabled = checked;
      form.disabled = checked;
      error.hidden = checked;
    };
    const showInForce = () => {
      const {userAgent, metadata} = manager.customUserAgent();
      // The view's own changes end here. Going on would refill the form and discard hints that are
      // being edited.
      if (userAgent === chosen()) {
        return;
      }
      // Another window has chosen it.
      useDefault.checkboxElement.checked = !userAgent;
      if (userAgent) {
        setting.set(userAgent);
        metadataSetting().set(metadata);
        fillForm(metadata);
      }
      showWhetherDefault();
    };
    showWhetherDefault();
    // Runs once at the start, because the manager's user agent may differ from the stored one.
    showInForce();
    setting.addChangeListener(apply);
    manager.addEventListener('CustomUserAgentChanged', showInForce);
    useDefault.checkboxElement.addEventListener('change', () => {
      showWhetherDefault();
      apply();
    });
  }

  #createAcceptedEncodingSection(): void {
    const manager = MultitargetNetworkManager.instance();
    const useCustomSetting = Settings.instance().createSetting<boolean>('use-custom-accepted-encodings', false);
    const encodingsSetting = Settings.instance().createSetting<string>('custom-accepted-encodings', 'gzip,br,deflate');
    const apply = () => {
      if (useCustomSetting.get()) {
        // Splitting an empty string gives one empty name, which the filter removes. With no
        // encoding checked, the override is thus an empty list, which differs from having no
        // override.
        manager.setCustomAcceptedEncodingsOverride(
          encodingsSetting.get().split(',').filter(Boolean) as Protocol.Network.ContentEncoding[],
        );
      } else {
        manager.clearCustomAcceptedEncodingsOverride();
      }
    };
    useCustomSetting.addChangeListener(apply);
    encodingsSetting.addChangeListener(apply);

    const section = this.#createSection(UIStrings.acceptedEncodings, 'network-config-accepted-encoding');
    const useDefault = CheckboxLabel.create(
      i18nString(UIStrings.useBrowserDefault),
      !useCustomSetting.get(),
      undefined,
      useCustomSetting.name,
    );
    // `includes` searches the whole string, so no encoding's name may be part of another's. The
    // labels follow the order of `ENCODINGS`, on which `store` relies when it looks them up by
    // index.
    const labels = ENCODINGS.map(name =>
      CheckboxLabel.createWithStringLiteral(name, encodingsSetting.get().includes(name), undefined, name),
    );
    section.append(useDefault);
    section.createChild('div', 'network-config-encodings').append(...labels);
    const store = () => {
      const {checked} = useDefault.checkboxElement;
      for (const {checkboxElement} of labels) {
        checkboxElement.disabled = checked;
      }
      // With deflate, gzip and br checked this stores "deflate,gzip,br". The list is set before
      // the switch, so turning custom encodings on applies the new list and not the previous one.
      encodingsSetting.set(ENCODINGS.filter((_, index) => labels[index].checkboxElement.checked).join());
      useCustomSetting.set(!checked);
    };
    for (const {checkboxElement} of [useDefault, ...labels]) {
      checkboxElement.addEventListener('change', store);
    }
    // Disables the encoding checkboxes from the start if the default is in use. The settings'
    // listeners are already attached at this point.
    store();
  }
}

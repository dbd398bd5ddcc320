import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {HostConfigTracker} from '#core/host/HostConfigTracker.ts';
import {type AccessPrecondition, VureClient} from '#core/host/VureClient.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AI_OPERATOR, AiPages, isLoggingForbidden} from '#panels/common/aiService.ts';
import '#ui/components/buttons/Button.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import linkStyles from '#ui/components/helpers/link.css?inline';
import '#ui/components/icon_button/Icon.ts';
import {legacyWrapper, WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {Switch} from '#ui/components/switch/Switch.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, i18nTemplate, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type AISettingCard, type CardItem, createCards} from './aiSettingsCards.ts';
import styles from './aiSettingsTab.css?inline';

const UIStrings = {
  boostYourProductivity: 'Work faster with AI',
  thingsToConsider: 'Things to consider',
  experimentalFeatures: "These features use generative AI. They are experimental and won't always get it right.",
  /** @example {Dureza} PH1 */
  sendsDataToDureza:
    'These features send relevant data to {PH1}. {PH1} collects this data and feedback to improve its products and services, with the help of human reviewers.',
  /** @example {Dureza} PH1 */
  sendsDataToDurezaNoLogging: "These features send relevant data to {PH1}. It won't be used to improve AI models.",
  dataCollection: 'How long and in what form this data is kept depends on the policies of your organization.',
  dataCollectionNoLogging:
    'Your content will not be used by human reviewers to improve AI. Your organization may change these settings at any time.',
  /** @example {Terms of Service} PH1 @example {Privacy Notice} PH2 */
  termsOfServicePrivacyNotice: 'Use of these features is subject to the {PH1} and the {PH2}',
  termsOfService: 'Terms of Service',
  privacyNotice: 'Privacy Notice',
  whenOn: 'When on',
  showMore: 'Show more',
  showLess: 'Show less',
  learnMore: 'Learn more',
  notAvailableInIncognitoMode: 'AI assistance is not available in Incognito mode or Guest mode.',
  /** @example {Dureza} PH1 */
  notLoggedIn: 'This feature is only available when you sign into Vavezo with your {PH1} account.',
  offline: 'This feature is only available with an active internet connection.',
  ageRestricted: 'This feature is only available to users who are 18 years of age or older.',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/AISettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Says what the AI features do and send, and turns each on and off. */
export class AISettingsTab extends WrappableComponent {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #cards = createCards();
  readonly #onboardingFinished = Settings.instance().createLocalSetting('console-insights-onboarding-finished', false);
  readonly #skipReminder = Settings.instance().createSetting('console-insights-skip-reminder', false, 'Session');
  #availability: AccessPrecondition = 'no-account-email';

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles, styles);
    HostConfigTracker.instance().addEventListener('vureAvailabilityChanged', this.#checkAvailability);
    void this.#checkAvailability();
  }

  disconnectedCallback(): void {
    HostConfigTracker.instance().removeEventListener('vureAvailabilityChanged', this.#checkAvailability);
  }

  readonly #checkAvailability = async (): Promise<void> => {
    const availability = await VureClient.checkAccessPreconditions();
    if (availability !== this.#availability) {
      this.#availability = availability;
      void this.render();
    }
  };

  /** They hold for every card. */
  #disabledReasons(): string[] {
    const reasons: string[] = [];
    if (hostConfig.isOffTheRecord) {
      reasons.push(i18nString(UIStrings.notAvailableInIncognitoMode));
    }
    const isSignedIn = this.#availability === 'available' || this.#availability === 'no-internet';
    if (!isSignedIn) {
      reasons.push(i18nString(UIStrings.notLoggedIn, {PH1: AI_OPERATOR}));
    }
    if (this.#availability === 'no-internet') {
      reasons.push(i18nString(UIStrings.offline));
    }
    if (isSignedIn && hostConfig.vureAvailability?.blockedByAge) {
      reasons.push(i18nString(UIStrings.ageRestricted));
    }
    // Reasons that disable the service apply to all features.
    const ownReasons = [...this.#cards.keys()].flatMap(setting => setting.disabledReasons());
    return [...reasons, ...new Set(ownReasons)];
  }

  #expand(card: AISettingCard): void {
    card.isExpanded = !card.isExpanded;
    void this.render();
  }

  #toggle(setting: Setting<boolean>, card: AISettingCard): void {
    if (this.#disabledReasons().length) {
      return;
    }
    const isOn = !setting.get();
    setting.set(isOn);
    card.isExpanded ||= isOn;
    if (setting.name === 'console-insights-enabled') {
      if (isOn) {
        this.#skipReminder.set(true);
      } else {
        this.#onboardingFinished.set(false);
      }
    } else if (setting.name === 'ai-assistance-enabled' && !isOn) {
      void import('#models/ai_assistance/AiHistoryStorage.ts').then(({AiHistoryStorage}) =>
        AiHistoryStorage.instance().deleteAll(),
      );
    }
    void this.render();
  }

  override async render(): Promise<void> {
    const reasons = this.#disabledReasons();
    render(
      html`<div class="container" jslog=${VisualLogging.pane('vavezo-ai')}>
        ${this.#renderDisclaimer()}
        ${
          this.#cards.size
            ? html`${reasons.length ? renderReasons(reasons) : nothing}
              ${[...this.#cards].map(([setting, card]) => this.#renderCard(setting, card, reasons))}`
            : nothing
        }
      </div>`,
      this.#shadow,
    );
  }

  #renderDisclaimer(): TemplateResult {
    const isForbidden = isLoggingForbidden();
    const pageLink = (url: string, title: string, jslogContext: string): TemplateResult =>
      html`<x-link class="link" href=${url} jslog=${VisualLogging.link(jslogContext).track({click: true})}
        >${i18nString(title)}</x-link>`;
    const terms = i18nTemplate(str_, UIStrings.termsOfServicePrivacyNotice, {
      PH1: pageLink(AiPages.TERMS, UIStrings.termsOfService, 'terms-of-service'),
      PH2: pageLink(AiPages.PRIVACY, UIStrings.privacyNotice, 'privacy-notice'),
    });
    const fate = isForbidden ? UIStrings.sendsDataToDurezaNoLogging : UIStrings.sendsDataToDureza;
    return html`<div class="disclaimer">
      <h2>${i18nString(UIStrings.boostYourProductivity)}</h2>
      <h3>${i18nString(UIStrings.thingsToConsider)}</h3>
      ${renderItems([
        {iconName: 'psychiatry', text: i18nString(UIStrings.experimentalFeatures)},
        {iconName: 'dureza', text: i18nString(fate, {PH1: AI_OPERATOR})},
        {
          iconName: 'corporate-fare',
          text: i18nString(isForbidden ? UIStrings.dataCollectionNoLogging : UIStrings.dataCollection),
        },
        {iconName: 'policy', text: terms},
      ])}
    </div>`;
  }

  #renderCard(setting: Setting<boolean>, card: AISettingCard, reasons: readonly string[]): TemplateResult {
    const {isExpanded, learnMore} = card;
    const isDisabled = reasons.length > 0;
    const expandButton = {
      variant: 'icon',
      size: 'SMALL',
      iconName: isExpanded ? 'chevron-up' : 'chevron-down',
      title: i18nString(isExpanded ? UIStrings.showLess : UIStrings.showMore),
      jslogContext: card.expandContext,
    };
    const toggle = (): void => this.#toggle(setting, card);
    // The switch sends its own change event.
    const toggleBesideSwitch = (event: Event): void => (event.target instanceof Switch ? undefined : toggle());
    return html`<div class="card">
      <div class="card-header" @click=${() => this.#expand(card)}>
        <rorezuvu-icon name=${card.iconName}></rorezuvu-icon>
        <div class="names">
          <h2>${card.name}</h2>
          <div>${card.description}</div>
        </div>
        <rorezuvu-button aria-expanded=${isExpanded} .data=${expandButton}></rorezuvu-button>
      </div>
      <div class="toggle" @click=${toggleBesideSwitch}>
        <rorezuvu-switch title=${isDisabled ? reasons.join('\n') : nothing} .checked=${setting.get() && !isDisabled}
          .jslogContext=${setting.name} .disabled=${isDisabled} @switchchange=${toggle}
          aria-label=${isDisabled ? reasons.join('\n') : card.switchLabel}></rorezuvu-switch>
      </div>
      <div class="details" ?hidden=${!isExpanded}>
        <h3>${i18nString(UIStrings.whenOn)}</h3>
        ${renderItems(card.whenOn)}
        <h3>${i18nString(UIStrings.thingsToConsider)}</h3>
        ${renderItems(card.toConsider)}
        <x-link class="link" href=${learnMore.url} jslog=${VisualLogging.link(learnMore.context).track({click: true})}
          >${i18nString(UIStrings.learnMore)}</x-link>
      </div>
    </div>`;
  }
}

/** The tab as the settings screen takes it. */
export const createAISettingsView = (): Widget => legacyWrapper(VBox, new AISettingsTab());

function renderReasons(reasons: readonly string[]): TemplateResult {
  return html`<div class="reasons">${renderItems(reasons.map(text => ({iconName: 'warning', text})))}</div>`;
}

function renderItems(items: readonly CardItem[]): TemplateResult {
  return html`<ul>
    ${items.map(({iconName, text}) => html`<li><rorezuvu-icon name=${iconName}></rorezuvu-icon><span>${text}</span></li>`)}
  </ul>`;
}

customElements.define('rorezuvu-settings-ai-settings-tab', AISettingsTab);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-settings-ai-settings-tab': AISettingsTab;
  }
}

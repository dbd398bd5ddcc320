/*
 * Draws a card whose switch limits third-party cookies and whose two checkboxes let exceptions to
 * that limit apply. The three controls share one path: inputChanged stores the value in a setting,
 * shows the infobar and requests an update, and performUpdate reads the settings again.
 * Separately, page changes and added resources make the view ask the browser whether a grace
 * period applies, and the answer arrives later and can enable one of the checkboxes. An enterprise
 * policy or a missing browser flag disables controls and also changes the explanations.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {openBrowserPage} from '#core/sdk/target/openBrowserPage.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/cards/Card.ts';
import '#ui/components/icon_button/Icon.ts';
import {checkboxStylesRaw} from '#ui/components/input/inputStyles.ts';
import {getMarkdownLink} from '#ui/components/markdown_view/MarkdownLinksMap.ts';
import '#ui/components/switch/Switch.ts';
import {VavezoLink} from '#ui/components/vavezo_link/VavezoLink.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type CookieControl, cookieControlSettings, isBlockedByEnterprise, showInfobar} from './cookieControls.ts';
import styles from './cookieViews.css?inline';

const UIStrings = {
  viewTitle: 'Controls',
  viewExplanation: 'See how this site behaves for users who limit third-party cookies.',
  cardTitle: 'Temporarily limit third-party cookies',
  cardDisclaimer: 'Only while RorEzuvu is open',
  switchLabel: 'Temporarily limit third-party cookies, only when RorEzuvu is open',
  enterpriseTooltip: 'Your organization manages this setting',
  exceptions: 'Exceptions',
  exceptionsExplanation: 'Cases in which third-party cookies still work',
  gracePeriodTitle: 'Grace period for third-party cookies',
  gracePeriodExplanation: 'This site, or one that it embeds, has a {PH1} and may use third-party cookies.',
  enrollGracePeriod: 'This applies only if the site, or one that it embeds, has a {PH1}.',
  gracePeriod: 'grace period',
  enableFlag: 'To use this, turn on the flag {PH1}.',
  heuristicTitle: 'Exceptions by heuristics',
  heuristicExplanation:
    'In {PH1}, such as signing in through a pop-up, an embedded site may use its cookies for a while.',
  scenarios: 'certain flows',
  enterpriseDisclaimer: 'Your organization blocks third-party cookies on this site.',
  viewDetails: 'View details',
  viewDetailsLabel: 'View details of third-party cookie access in Settings',
} as const;
const str_ = i18n.registerUIStrings('panels/security/CookieControlsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const COOKIE_SETTINGS_PAGE = 'vavezo://settings/cookies';

/** Limits third-party cookies in the inspected browser for as long as we are attached. */
export class CookieControlsView extends VBox {
  readonly #settings = cookieControlSettings();
  readonly #browser = hostConfig.thirdPartyCookieControls;
  /** Whether a site on the page has a grace period. */
  #isGracePeriodActive = false;
  /**
   * Counts page changes, so that an answer asked for on an earlier page can be told from one for
   * the current page.
   */
  #navigations = 0;

  constructor() {
    super(true);
    this.registerRequiredCSS(checkboxStylesRaw, styles);
    const targetManager = TargetManager.instance();
    targetManager.addModelListener(ResourceTreeModel, 'PrimaryPageChanged', () => {
      this.#navigations++;
      // The flag is cleared before the new check starts, because checkGracePeriodActive returns at
      // once while it is set.
      this.#isGracePeriodActive = false;
      this.requestUpdate();
      void this.checkGracePeriodActive();
    });
    targetManager.addModelListener(
      ResourceTreeModel,
      'ResourceAdded',
      ({data}) => void this.checkGracePeriodActive([data.url]),
    );
    // The answer can't arrive before the first drawing below, which therefore shows the grace
    // period as inactive.
    void this.checkGracePeriodActive();
    this.performUpdate();
  }

  /** Checks the given resources, or all resources of the page. */
  async checkGracePeriodActive(urls?: string[]): Promise<void> {
    const targetManager = TargetManager.instance();
    const target = targetManager.primaryPageTarget();
    // One positive answer holds until the next page change, so further resources need no question.
    // Without the host configuration or its metadata feature, the browser is not asked at all.
    if (!this.#browser?.thirdPartyCookieMetadataEnabled || this.#isGracePeriodActive || !target) {
      return;
    }
    const navigations = this.#navigations;
    // An empty list stays empty here; a missing argument is what collects the resources of the
    // frames.
    const thirdPartyUrls =
      urls ??
      targetManager
        .models(ResourceTreeModel)
        .flatMap(model => model.frames().flatMap(frame => frame.resources().map(({url}) => url)));
    const {matchedUrls} = await target
      .storageAgent()
      .invoke_getAffectedUrlsForThirdPartyCookieMetadata({firstPartyUrl: target.inspectedURL(), thirdPartyUrls});
    // If the count was 3 when asking and the page has changed since, it is 4 now and the answer is
    // dropped. A negative answer changes nothing, since another resource may already have matched
    // or may still do so.
    if (matchedUrls?.length && navigations === this.#navigations) {
      this.#isGracePeriodActive = true;
      this.requestUpdate();
    }
  }

  /**
   * The value is what the setting stores. For the exceptions this is the opposite of the checkbox,
   * as their settings say that the exception is disabled.
   */
  inputChanged(value: boolean, setting: CookieControl): void {
    setting.set(value);
    showInfobar();
    this.requestUpdate();
  }

  async openVavezoCookieSettings(): Promise<void> {
    await openBrowserPage(COOKIE_SETTINGS_PAGE);
  }

  override performUpdate(): void {
    const {override, gracePeriodDisabled, heuristicsDisabled} = this.#settings;
    const isManaged = Settings.instance().createSetting('enterprise-enabled', isBlockedByEnterprise()).get();
    const isOff = isManaged || !override.get();
    // A browser that reports no configuration for these controls doesn't count as lacking the
    // flag; that takes a configuration in which the feature is off.
    const lacksGrants = Boolean(this.#browser && !this.#browser.thirdPartyCookieMetadataEnabled);
    const lacksHeuristics = Boolean(this.#browser && !this.#browser.thirdPartyCookieHeuristicsEnabled);
    // Yields the text below an exception in one of three forms. Under a policy the term is a plain
    // word without a link. With a missing flag the whole text gives way to the enableFlag string,
    // as in 'To use this, turn on the flag #tpcd-metadata-grants.' Otherwise the term within the
    // text becomes the link.
    const explain = (text: string, term: string, jslogContext: string, missingFlag: string | false) => {
      if (isManaged) {
        return i18nString(text, {PH1: i18nString(term)});
      }
      const link = missingFlag
        ? flagLink(missingFlag)
        : XLink.create(
            getMarkdownLink('gracePeriodStagedControlExplainer'),
            i18nString(term),
            undefined,
            undefined,
            jslogContext,
          );
      return i18n.getFormatLocalizedString(str_, missingFlag ? UIStrings.enableFlag : text, {PH1: link});
    };
    const graceText =
      isManaged || this.#isGracePeriodActive ? UIStrings.gracePeriodExplanation : UIStrings.enrollGracePeriod;
    render(
      html`
        <div class="page">
          <h1>${i18nString(UIStrings.viewTitle)}</h1>
          <div class="body">${i18nString(UIStrings.viewExplanation)}</div>
          <rorezuvu-card class="card-container">
            <div class="card ${isManaged ? 'enterprise-disabled' : ''}">
              <div class="card-header">
                <div class="text">
                  <h2>${i18nString(UIStrings.cardTitle)}</h2>
                  <div class="body">${i18nString(UIStrings.cardDisclaimer)}</div>
                </div>
                ${isManaged ? html`<rorezuvu-icon name="domain" role="img" tabindex="0" title=${i18nString(UIStrings.enterpriseTooltip)}></rorezuvu-icon>` : nothing}
                <rorezuvu-switch
                  .checked=${Boolean(override.get())}
                  .disabled=${isManaged}
                  .jslogContext=${override.name}
                  aria-label=${i18nString(UIStrings.switchLabel)}
                  @switchchange=${() => this.inputChanged(!override.get(), override)}
                ></rorezuvu-switch>
              </div>
              <div>
                <h3>${i18nString(UIStrings.exceptions)}</h3>
                <div class="body">${i18nString(UIStrings.exceptionsExplanation)}</div>
              </div>
              ${this.#renderException(UIStrings.gracePeriodTitle, gracePeriodDisabled, isOff || lacksGrants || !this.#isGracePeriodActive, explain(graceText, UIStrings.gracePeriod, 'grace-period-link', lacksGrants && '#tpcd-metadata-grants'))}
              ${this.#renderException(UIStrings.heuristicTitle, heuristicsDisabled, isOff || lacksHeuristics, explain(UIStrings.heuristicExplanation, UIStrings.scenarios, 'heuristic-link', lacksHeuristics && '#tpcd-heuristics-grants'))}
            </div>
          </rorezuvu-card>
          ${isManaged ? this.#renderEnterpriseNotice() : nothing}
        </div>`,
      this.contentElement,
    );
  }

  /**
   * The checkbox shows whether the exception applies while the setting stores whether it is
   * disabled, so both reading and writing negate. With a stored true the box is clear, and a click
   * stores false. An unavailable exception is drawn clear and disabled whatever is stored, and the
   * stored value is kept for when it becomes available.
   */
  #renderException(
    title: string,
    disabledSetting: CookieControl,
    isUnavailable: boolean,
    explanation: unknown,
  ): unknown {
    // The live directive compares with the checkbox as it is in the page, because a click changes
    // it without a render. Comparing with the last rendered value could leave the box out of step
    // with the setting.
    return html`
      <label class="exception">
        <input
          type="checkbox"
          ?disabled=${isUnavailable}
          .checked=${Directives.live(!isUnavailable && !disabledSetting.get())}
          jslog=${VisualLogging.toggle(disabledSetting.name).track({click: true})}
          @change=${() => this.inputChanged(!disabledSetting.get(), disabledSetting)}
        />
        <div class="text">
          <div>${i18nString(title)}</div>
          <div class="body">${explanation}</div>
        </div>
      </label>`;
  }

  #renderEnterpriseNotice(): unknown {
    return html`
      <div class="enterprise">
        <rorezuvu-icon name="domain"></rorezuvu-icon>
        <div class="text">${i18nString(UIStrings.enterpriseDisclaimer)}</div>
        <rorezuvu-button .variant=${'outlined'} .jslogContext=${'view-details'} aria-label=${i18nString(UIStrings.viewDetailsLabel)} @click=${() => this.openVavezoCookieSettings()}>${i18nString(UIStrings.viewDetails)}</rorezuvu-button>
      </div>`;
  }
}

/**
 * The flag brings its own '#', so it becomes the fragment of the address as well as the visible
 * text.
 */
function flagLink(flag: string): HTMLElement {
  const link = new VavezoLink();
  link.textContent = flag;
  link.href = `vavezo://flags/${flag}`;
  return link;
}

/*
 * The state field decides what is drawn: no content while the feature is being checked, a hint on
 * how to enable it if it is off, and otherwise the button with the outcome of the last run. Both
 * the check and the run set the fields first and then call draw. The outcome is kept in two
 * fields, the sites and the error, of which the error takes precedence.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {isUnknownCommand} from '#core/protocol_client/ProtocolMessage.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {button, divider, link, report, section, table} from '#panels/application/components/templates.ts';
import {html, i18nTemplate, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/vavezo_link/VavezoLink.ts';

const UIStrings = {
  bounceTrackingMitigations: 'Bounce tracking mitigations',
  featureFlag: 'Bounce Tracking Mitigations Feature Flag',
  featureDisabled:
    'Bounce tracking mitigations are disabled. To enable them, set the flag at {PH1} to "Enabled With Deletion".',
  running: 'Running',
  forceRun: 'Force run',
  learnMore: 'Learn more: Bounce Tracking Mitigations',
  notOffered: 'This browser cannot run the mitigations on request.',
  runFailed: 'The browser did not run the mitigations: {PH1}',
  stateDeletedFor: 'State was deleted for the following sites:',
  checking: 'Checking for potential bounce tracking sites.',
  noTrackers:
    'State was not cleared for any potential bounce tracking sites. Either none were identified or third-party cookies are not blocked.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/background/BounceTrackingMitigationsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Has the browser delete the state of bounce trackers at once, and lists them. */
export class BounceTrackingMitigationsView extends TemplateElement {
  /**
   * 'Result' also covers the time before the first run, when there is a button but no outcome yet.
   */
  #state: 'Checking' | 'Disabled' | 'Running' | 'Result' = 'Checking';
  /** Null before the first run. */
  #deletedSites: string[] | null = null;
  /**
   * The error of the last run, cleared when a new one starts.
   */
  #error?: string;

  constructor() {
    super();
    void this.#checkFeature();
  }

  async #checkFeature(): Promise<void> {
    const reply = await TargetManager.instance()
      .primaryPageTarget()
      ?.systemInfo()
      .invoke_getFeatureState({featureState: 'DIPS'});
    // Only a reply that says the feature is off leads to 'Disabled'. Without a page target there
    // is no reply, and the button is offered all the same.
    this.#state = !reply || reply.featureEnabled ? 'Result' : 'Disabled';
    this.draw();
  }

  async #run(): Promise<void> {
    const target = TargetManager.instance().primaryPageTarget();
    if (!target) {
      return;
    }
    this.#state = 'Running';
    // On the first run this turns null into an empty list, which makes the result section appear
    // with the text about checking. On later runs the previous sites stay listed until the reply
    // arrives.
    this.#deletedSites ??= [];
    this.#error = undefined;
    this.draw();
    const reply = await target.storageAgent().invoke_runBounceTrackingMitigations();
    this.#state = 'Result';
    // A reply without a list counts as no sites, so that #renderResult can rely on an array.
    this.#deletedSites = reply.deletedSites ?? [];
    this.#error = reply.getError();
    this.draw();
  }

  protected override template(): unknown {
    return report(
      i18nString(UIStrings.bounceTrackingMitigations),
      this.#state === 'Checking' ? nothing : this.#renderContent(),
      VisualLogging.pane('bounce-tracking-mitigations'),
    );
  }

  #renderContent(): unknown {
    if (this.#state === 'Disabled') {
      const flag = html`<rorezuvu-vavezo-link .href=${'vavezo://flags/#bounce-tracking-mitigations'}>${i18nString(UIStrings.featureFlag)}</rorezuvu-vavezo-link>`;
      return section(html`<span>${i18nTemplate(str_, UIStrings.featureDisabled, {PH1: flag})}</span>`);
    }
    // The button is disabled during a run, so a second one cannot be started from it before the
    // reply.
    const isRunning = this.#state === 'Running';
    return [
      section(
        button(
          isRunning ? i18nString(UIStrings.running) : i18nString(UIStrings.forceRun),
          () => this.#run(),
          'force-run',
          {variant: 'primary', spinner: isRunning, disabled: isRunning},
        ),
      ),
      this.#deletedSites ? section(this.#renderResult(this.#deletedSites)) : nothing,
      divider,
      section(
        link(
          'https://privacycg.github.io/nav-tracking-mitigations/#bounce-tracking-mitigations',
          i18nString(UIStrings.learnMore),
        ),
      ),
    ];
  }

  /**
   * The order of the tests matters. An unknown command is an error too, so it has to be caught
   * before the general message. The sites come before the state, so that an earlier list remains
   * visible during a run.
   */
  #renderResult(sites: string[]): unknown {
    if (isUnknownCommand(this.#error)) {
      return i18nString(UIStrings.notOffered);
    }
    if (this.#error) {
      return html`<span class="bad" role="alert">${i18nString(UIStrings.runFailed, {PH1: this.#error})}</span>`;
    }
    if (sites.length) {
      const title = i18nString(UIStrings.stateDeletedFor);
      return html`<div class="grow">${table({name: title, inline: true, items: sites, columns: [{id: 'sites', title, weight: 10, cell: site => site}]})}</div>`;
    }
    // With an empty list, the state tells a run in progress from one that found nothing.
    return this.#state === 'Running' ? i18nString(UIStrings.checking) : i18nString(UIStrings.noTrackers);
  }
}

// An element class has to be registered before it can be constructed; without this, creating the
// view throws.
customElements.define('rorezuvu-bounce-tracking-mitigations-view', BounceTrackingMitigationsView);

/*
 * Renders one service worker registration as a custom element, from its versions and clients to
 * the forms that send test events. The owner calls scheduleUpdate, which renders at once and then,
 * if the registration's fingerprint has changed, refreshes the update cycle and asks for the
 * target info of each controlled client. Every reply is stored in a map and triggers another
 * render, so client rows appear as the answers come in. Buttons and forms pass their commands to
 * the ServiceWorkerManager, or to the target agent for focusing a client.
 */
import {Console} from '#core/common/events/Console.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import type {ServiceWorkerRegistration} from '#core/sdk/service_worker/ServiceWorkerRegistration.ts';
import type {Mode} from '#core/sdk/service_worker/ServiceWorkerVersion.ts';
import {type ServiceWorkerRouterRule, ServiceWorkerVersion} from '#core/sdk/service_worker/ServiceWorkerVersion.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {
  button,
  ellipsis,
  icon,
  localTime,
  renderIconActionButton,
  report,
  row,
} from '#panels/application/components/templates.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {Directives, html, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './ServiceWorkerSection.css?inline';
import {ServiceWorkerUpdateCycleView, updateRanges} from './ServiceWorkerUpdateCycleView.ts';

const UIStrings = {
  source: 'Source',
  status: 'Status',
  clients: 'Clients',
  push: 'Push',
  pushData: 'Push data',
  testPushMessage: 'Test push message from RorEzuvu.',
  sync: 'Sync',
  syncTag: 'Sync tag',
  periodicSync: 'Periodic sync',
  periodicSyncTag: 'Periodic sync tag',
  updateCycle: 'Update Cycle',
  routers: 'Routers',
  groupName: '`Service worker` for {PH1}',
  deleted: '{PH1} - deleted',
  networkRequests: 'Network requests',
  update: 'Update',
  unregister: 'Unregister',
  unregisterServiceWorker: 'Unregister service worker',
  registrationErrors: '{PH1} registration errors',
  activated: '#{PH1} activated and is {PH2}',
  redundant: '#{PH1} is redundant',
  waiting: '#{PH1} waiting to activate',
  installing: '#{PH1} trying to install',
  stop: 'Stop',
  start: 'Start',
  inspect: 'Inspect',
  focus: 'focus',
  workerS: 'Worker: {PH1}',
  receivedS: 'Received {PH1}',
  rule: 'Rule {PH1}',
  ruleCondition: 'Condition',
  ruleSource: 'Source',
} as const;
const str_ = i18n.registerUIStrings('panels/application/service_workers/ServiceWorkerSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Both tag forms start with this text, but each stores its own setting, so editing one leaves the
 * other alone.
 */
const DEFAULT_TAG = 'test-tag-from-rorezuvu';

/**
 * Draws the rules in the order given. Condition and source go through lit as text, so markup
 * inside a rule is displayed and not interpreted.
 */
export function renderRouterRules(rules: ServiceWorkerRouterRule[]): unknown {
  const line = (name: string, text: string) =>
    html`<div class="line top"><span class="name">${name}</span><span class="monospace">${text}</span></div>`;
  return html`<div class="stack">${rules.map(
    ({id, condition, source}) =>
      html`<div class="rule"><div class="subtle">${i18nString(UIStrings.rule, {PH1: id})}</div>${line(i18nString(UIStrings.ruleCondition), condition)}${line(i18nString(UIStrings.ruleSource), source)}</div>`,
  )}</div>`;
}

/** One registration: its versions, its clients, and the controls that act on it. */
export class ServiceWorkerSection extends TemplateElement {
  readonly #manager: ServiceWorkerManager;
  readonly #registration: ServiceWorkerRegistration;
  readonly #showRequests: () => void;
  readonly #updateCycle = new ServiceWorkerUpdateCycleView();
  /**
   * Target info by target id, filled by #loadClient. Entries stay after a client is gone, which
   * doesn't show, because the template walks controlledClients and uses this map for lookup alone.
   */
  readonly #clients = new Map<string, Protocol.Target.TargetInfo>();
  /**
   * Undefined until the first scheduleUpdate, so that call gets past the comparison and loads
   * everything. Symbols compare by identity, so a match means the registration returned the very
   * same one.
   */
  #fingerprint?: symbol;

  constructor(manager: ServiceWorkerManager, registration: ServiceWorkerRegistration, showRequests: () => void) {
    super(styles);
    this.#manager = manager;
    this.#registration = registration;
    this.#showRequests = showRequests;
  }

  scheduleUpdate(): void {
    // Rendering comes before the check because the template also reads state outside the
    // registration, such as whether the worker has a target. That can change while the fingerprint
    // stays the same.
    void this.render();
    if (this.#fingerprint === this.#registration.fingerprint()) {
      return;
    }
    this.#fingerprint = this.#registration.fingerprint();
    // The update cycle is an element of its own that takes its data directly, so it needs no
    // further render of this section.
    this.#updateCycle.data = updateRanges(this.#registration);
    for (const targetId of this.#mainVersion?.controlledClients ?? []) {
      void this.#loadClient(targetId);
    }
  }

  /**
   * An active version wins over a redundant one. The result is undefined while there is just a
   * waiting or installing version, as during a first install; then there are no client rows and no
   * client is loaded.
   */
  get #mainVersion(): ServiceWorkerVersion | undefined {
    const versions = this.#registration.versionsByMode();
    return versions.get('active') ?? versions.get('redundant');
  }

  async #loadClient(targetId: string): Promise<void> {
    const {targetInfo} = await this.#manager.target().targetAgent().invoke_getTargetInfo({targetId});
    // A reply without target info leaves the map as it was, and #renderClient goes on leaving that
    // client out.
    if (targetInfo) {
      this.#clients.set(targetId, targetInfo);
      await this.render();
    }
  }

  protected override template(): unknown {
    const manager = this.#manager;
    const {id, scopeURL, isDeleted: disabled} = this.#registration;
    const main = this.#mainVersion;
    const versions = this.#registration.versionsByMode();
    // Order matters, as the first entry supplies the source row. With an active and a waiting
    // version the list is active, waiting, and the active script is shown; with just an installing
    // version that one moves to the front. A redundant version appears only when there is no
    // active one.
    const shown = [main, versions.get('waiting'), versions.get('installing')].filter(version => version !== undefined);
    // Read from the active version and not from the main one, so a redundant version shows no
    // routers row.
    const rules = versions.get('active')?.routerRules;
    const fields = [
      row(i18nString(UIStrings.source), shown.length ? this.#renderSource(shown[0]) : nothing),
      row(
        i18nString(UIStrings.status),
        html`<div class="stack">${shown.map(version => this.#renderVersion(version))}</div>`,
      ),
      main?.controlledClients.length
        ? row(
            i18nString(UIStrings.clients),
            main.controlledClients.map(targetId => this.#renderClient(targetId)),
          )
        : nothing,
      renderEventForm(
        i18nString(UIStrings.push),
        i18nString(UIStrings.pushData),
        'push-data',
        i18nString(UIStrings.testPushMessage),
        'push-message',
        data => manager.deliverPushMessage(id, data),
      ),
      renderEventForm(
        i18nString(UIStrings.sync),
        i18nString(UIStrings.syncTag),
        'sync-tag-name',
        DEFAULT_TAG,
        'sync-tag',
        tag => manager.dispatchSyncEvent(id, tag, true),
      ),
      renderEventForm(
        i18nString(UIStrings.periodicSync),
        i18nString(UIStrings.periodicSyncTag),
        'periodic-sync-tag-name',
        DEFAULT_TAG,
        'periodic-sync-tag',
        tag => manager.dispatchPeriodicSyncEvent(id, tag),
      ),
      row(i18nString(UIStrings.updateCycle), this.#updateCycle),
      rules?.length ? row(i18nString(UIStrings.routers), renderRouterRules(rules)) : nothing,
    ];
    return html`<div role="group" aria-label=${i18nString(UIStrings.groupName, {PH1: scopeURL})}>
      <div class="title line wrap">
        ${ellipsis(disabled ? i18nString(UIStrings.deleted, {PH1: scopeURL}) : scopeURL)}
        ${button(i18nString(UIStrings.networkRequests), this.#showRequests, 'show-network-requests', {variant: 'text', iconName: 'bottom-panel-open', disabled})}
        ${button(i18nString(UIStrings.update), () => manager.updateRegistration(id), 'update', {variant: 'text', disabled})}
        ${button(i18nString(UIStrings.unregister), () => manager.deleteRegistration(id), 'unregister', {variant: 'text', disabled, title: i18nString(UIStrings.unregisterServiceWorker)})}
      </div>
      ${report('', fields)}
    </div>`;
  }

  #renderSource(version: ServiceWorkerVersion): unknown {
    const {scriptURL} = version;
    const errorCount = this.#registration.errors.length;
    // The guard runs its callback again only when the script URL changes. Without it each render
    // would build a new link and replace the one that may hold the keyboard focus.
    const source = Directives.guard([scriptURL], () =>
      Linkifier.linkifyURL(scriptURL, {
        text: ParsedURL.extractName(scriptURL),
        tabStop: true,
        jslogContext: 'source-location',
      }),
    );
    // The button is prepared in any case but inserted below only for a count above zero; a click
    // opens the console.
    const errors = html`<button class="link line" aria-label=${i18nString(UIStrings.registrationErrors, {PH1: errorCount})} @click=${() => Console.instance().show()}>${icon('cross-circle-filled', 'bad')}${errorCount}</button>`;
    return html`<div class="line">${source}${errorCount ? errors : nothing}</div>${renderReceived(version)}`;
  }

  #renderVersion(version: ServiceWorkerVersion): unknown {
    const manager = this.#manager;
    const {scopeURL} = this.#registration;
    const mode = version.mode();
    // The id serves both as text placeholder and as the argument of stopWorker and inspectWorker.
    // In contrast, startWorker and skipWaiting take the scope URL of the registration.
    const PH1 = version.id;
    // The entries are functions so that only the text for the current mode is built. The Record
    // type makes the compiler ask for an entry when a mode is added to Mode.
    const texts: Record<Mode, () => string> = {
      active: () =>
        i18nString(UIStrings.activated, {PH1, PH2: ServiceWorkerVersion.RunningStatus[version.runningStatus]()}),
      redundant: () => i18nString(UIStrings.redundant, {PH1}),
      waiting: () => i18nString(UIStrings.waiting, {PH1}),
      installing: () => i18nString(UIStrings.installing, {PH1}),
    };
    // A redundant version counts as not alive even if it is still running, so it gets neither a
    // stop nor an inspect button.
    const isAlive = mode !== 'redundant' && (version.isRunning() || version.isStarting());
    // A target id alone is not enough: the target must also be known to TargetManager. If it is,
    // the inspect button is left out.
    const hasTarget = Boolean(version.targetId && TargetManager.instance().targetById(version.targetId));
    // The source row already carries the received time of the main version, so the time is
    // repeated here just for waiting and installing versions.
    return html`<div class="version ${mode}">
      <div class="line wrap">
        <span aria-live="polite">${texts[mode]()}</span>
        ${mode === 'active' && isAlive ? button(i18nString(UIStrings.stop), () => manager.stopWorker(PH1), 'stop') : nothing}
        ${version.isStartable() ? button(i18nString(UIStrings.start), () => manager.startWorker(scopeURL), 'start') : nothing}
        ${mode === 'waiting' ? button('skipWaiting', () => manager.skipWaiting(scopeURL), 'skip-waiting') : nothing}
        ${isAlive && !hasTarget ? button(i18nString(UIStrings.inspect), () => manager.inspectWorker(PH1), 'inspect') : nothing}
      </div>
      ${mode === 'waiting' || mode === 'installing' ? renderReceived(version) : nothing}
    </div>`;
  }

  #renderClient(targetId: string): unknown {
    const info = this.#clients.get(targetId);
    // A client is listed before its info has been fetched; it stays invisible until #loadClient
    // stores the info and renders again.
    if (!info) {
      return nothing;
    }
    const focus = () => this.#manager.target().targetAgent().invoke_activateTarget({targetId});
    // Pages and iframes get a button that brings them to the front. Any other type is labelled as
    // a worker and has no such button.
    const isDocument = info.type === 'page' || info.type === 'iframe';
    return html`<div class="client line">${isDocument ? [ellipsis(info.url), renderIconActionButton('select-element', i18nString(UIStrings.focus), focus, 'client-focus')] : ellipsis(i18nString(UIStrings.workerS, {PH1: info.url}))}</div>`;
  }
}

function renderReceived({scriptResponseTime}: ServiceWorkerVersion): unknown {
  // A missing or zero time yields no line at all instead of a meaningless date.
  return scriptResponseTime
    ? html`<div class="subtle">${i18nString(UIStrings.receivedS, {PH1: localTime(scriptResponseTime)})}</div>`
    : nothing;
}

/** A text field, kept in a setting, with the button that sends its text to the worker. */
function renderEventForm(
  label: string,
  placeholder: string,
  settingName: string,
  defaultText: string,
  jslogContext: string,
  send: (text: string) => Promise<void>,
): unknown {
  const setting = Settings.instance().createLocalSetting(settingName, defaultText);
  const submit = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and navigate.
    event.preventDefault();
    // Relies on the input being the first control in the form, so a control placed before it would
    // be read instead. The listener sits on the form, which makes currentTarget the form whichever
    // element caused the submit.
    const {value} = (event.currentTarget as HTMLFormElement).elements[0] as HTMLInputElement;
    // Stored before sending, so the text is kept even if the worker can't be reached.
    setting.set(value);
    void send(value);
  };
  // The stored text is bound as the value attribute, not the property. Once the user has typed,
  // the browser ignores attribute changes for display, so a render in the meantime doesn't
  // overwrite unsent text.
  return row(
    label,
    html`<form class="line" @submit=${submit}>
    <input class="harmony-input" value=${setting.get()} placeholder=${placeholder} aria-label=${label} spellcheck="false" jslog=${`${VisualLogging.textField(jslogContext).track({change: true})}`}>
    <rorezuvu-button .data=${{variant: 'outlined', type: 'submit', jslogContext}}>${label}</rorezuvu-button>
  </form>`,
  );
}

customElements.define('rorezuvu-service-worker-section', ServiceWorkerSection);

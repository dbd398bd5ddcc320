/*
 * Reports whether the page can be audited and takes one audit at a time from start to restored
 * page. Setting, address and service worker changes lead to a recomputation, which sends the
 * obstacle at once and the storage warning later. A run is started, then collected or cancelled,
 * and `#run` says which run is current. Since a cancellation can come during any await, the steps
 * compare their own run with `#run` afterwards. Success, failure and cancellation end in the same
 * clean-up.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {InspectedPagePlaceholder} from '#panels/emulation/InspectedPagePlaceholder.ts';
import {type AuditPhase, type AuditRun, MODES} from '#services/page_audits/AuditReport.ts';
import type {AuditFlags} from '#services/page_audits/auditPage.ts';
import type {AuditOutcome} from '#services/page_audits/workerMessages.ts';
import {Presets, RuntimeSettings} from './auditSettings.ts';
import {DeviceEmulation} from './DeviceEmulation.ts';
import type {DuzovirariRun, ProtocolService} from './DuzovirariProtocolService.ts';

const UIStrings = {
  canOnlyAuditHttphttpsPages: 'Can only audit HTTP/HTTPS pages. Go to a different page to start an audit.',
  multipleTabsAreBeingControlledBy:
    'Multiple tabs are being controlled by the same service worker. Close your other tabs on the same origin to audit this page.',
  atLeastOneCategoryMustBeSelected: 'At least one category must be selected.',
  javaScriptDisabled: 'JavaScript is disabled. Enable it to audit this page.',
  thereMayBeStoredDataAffectingSingular:
    'There may be stored data affecting the load in this location: {PH1}. A private window has none.',
  thereMayBeStoredDataAffectingLoadingPlural:
    'There may be stored data affecting the load in these locations: {PH1}. A private window has none.',
  localStorage: 'Local storage',
  indexeddb: 'IndexedDB',
  webSql: 'Web SQL',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariController', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Storage types without an entry here are left out of the warning.
 */
const STORAGE_TYPE_NAMES: ReadonlyMap<string, string> = new Map([
  ['local_storage', UIStrings.localStorage],
  ['indexeddb', UIStrings.indexeddb],
  ['websql', UIStrings.webSql],
]);

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  PageAuditabilityChanged: 'PageAuditabilityChanged',
  PageWarningsChanged: 'PageWarningsChanged',
  AuditProgressChanged: 'AuditProgressChanged',
});

export interface EventTypes {
  /** Why the page can't be audited, or the empty text. */
  PageAuditabilityChanged: {helpText: string};
  /**
   * Is empty if no stored data was found or the mode doesn't load the page.
   */
  PageWarningsChanged: {warning: string};
  AuditProgressChanged: {phase: AuditPhase};
}

/** The error of a run that the user has cancelled. It isn't shown. */
export class AuditCancelledError extends Error {}

/** Checks whether the page can be audited, and controls one audit at a time. */
export class DuzovirariController extends ObjectWrapper<EventTypes> implements SDKModelObserver<ServiceWorkerManager> {
  readonly #protocolService: ProtocolService;
  #manager: ServiceWorkerManager | null = null;
  /**
   * Belong to `#manager` and are removed when it goes or is replaced.
   */
  #managerListeners: EventDescriptor[] = [];
  #inspectedURL = '';
  /**
   * The current run, cleared as soon as its end begins. Code that has waited compares it by
   * identity to learn whether its run was cancelled meanwhile.
   */
  #run: DuzovirariRun | null = null;
  #emulation: DeviceEmulation | null = null;
  #endWatchingLeave?: () => void;
  /**
   * Lets a start notice a cancellation that came before `#run` was set.
   */
  #cancellations = 0;

  constructor(protocolService: ProtocolService) {
    super();
    this.#protocolService = protocolService;
    protocolService.registerStatusCallback(phase => this.dispatchEventToListeners('AuditProgressChanged', {phase}));
    const recompute = () => this.recomputePageAuditability();
    // Settings can change the verdict in several ways: the mode decides whether the address
    // counts, and the presets whether there is a category.
    for (const {setting} of [...Presets, ...RuntimeSettings]) {
      setting.addChangeListener(recompute);
    }
    moduleSetting('java-script-disabled').addChangeListener(recompute);
    const targetManager = TargetManager.instance();
    targetManager.addEventListener('InspectedURLChanged', recompute);
    targetManager.observeModels(ServiceWorkerManager, this);
  }

  modelAdded(manager: ServiceWorkerManager): void {
    // Other targets have managers too, but the page alone is audited.
    if (manager.target() !== TargetManager.instance().primaryPageTarget()) {
      return;
    }
    removeEventListeners(this.#managerListeners);
    this.#manager = manager;
    const recompute = () => this.recomputePageAuditability();
    this.#managerListeners = [
      manager.addEventListener('RegistrationUpdated', recompute),
      manager.addEventListener('RegistrationDeleted', recompute),
    ];
    recompute();
  }

  modelRemoved(manager: ServiceWorkerManager): void {
    // If a new page's manager was added before the old one is removed, the old one no longer
    // matches, and the new one stays in use.
    if (manager === this.#manager) {
      removeEventListeners(this.#managerListeners);
      this.#manager = null;
      this.recomputePageAuditability();
    }
  }

  // ---- Can the page be audited?

  #hasActiveServiceWorker(): boolean {
    // Looks for a version that controls more than one client on the page's own origin. One client
    // may be the page itself, so 1 is accepted and 2 is an obstacle. Without a manager there are
    // no registrations and the answer is false.
    const manager = this.#manager;
    const origin = manager && new ParsedURL(manager.target().inspectedURL()).securityOrigin();
    return [...(manager?.registrations().values() ?? [])].some(
      ({securityOrigin, versions}) =>
        securityOrigin === origin && [...versions.values()].some(({controlledClients}) => controlledClients.length > 1),
    );
  }

  #canAuditAddress(): boolean {
    // Other modes examine the page as it stands, so its address doesn't matter to them. Without a
    // manager there is no address to object to.
    if (!this.#manager || this.getFlags().mode !== 'navigation') {
      return true;
    }
    const address = this.#manager.target().inspectedURL();
    // Comparing with false also refuses an address that can't be parsed, for which the result is
    // undefined. A path of `/guide.pdf` is refused, `/guide.pdf.html` is accepted.
    return address.startsWith('http') && URL.parse(address)?.pathname.endsWith('.pdf') === false;
  }

  /**
   * Gives one reason, the first that applies. The order of the checks is thus the order of
   * importance, and the tests depend on it.
   */
  #helpText(): string {
    if (this.#hasActiveServiceWorker()) {
      return i18nString(UIStrings.multipleTabsAreBeingControlledBy);
    }
    if (!this.getCategoryIDs().length) {
      return i18nString(UIStrings.atLeastOneCategoryMustBeSelected);
    }
    if (!this.#canAuditAddress()) {
      return i18nString(UIStrings.canOnlyAuditHttphttpsPages);
    }
    return moduleSetting('java-script-disabled').get() ? i18nString(UIStrings.javaScriptDisabled) : '';
  }

  recomputePageAuditability(): void {
    this.dispatchEventToListeners('PageAuditabilityChanged', {helpText: this.#helpText()});
    void this.#storageWarning().then(warning => {
      // Read after the storage query has answered, because the mode may have changed while it ran.
      const applies = this.getFlags().mode === 'navigation';
      this.dispatchEventToListeners('PageWarningsChanged', {warning: applies ? warning : ''});
    });
  }

  /** Warns about stored data that a reset doesn't clear but that may affect the result. */
  async #storageWarning(): Promise<string> {
    const target = this.#manager?.target();
    const origin = target?.inspectedURL();
    if (!target || !origin || this.getFlags().disableStorageReset) {
      return '';
    }
    const usage = await target.storageAgent().invoke_getUsageAndQuota({origin});
    if (usage.getError()) {
      return '';
    }
    // Types that use no space are dropped, and `flatMap` removes those without a name. With 120
    // bytes in `local_storage`, 40 in `cache_storage` and 0 in `indexeddb`, one name is left and
    // the singular text is used.
    const names = usage.usageBreakdown
      .filter(({usage}) => usage)
      .flatMap(({storageType}) => STORAGE_TYPE_NAMES.get(storageType) ?? [])
      .map(name => i18nString(name));
    if (!names.length) {
      return '';
    }
    return i18nString(
      names.length > 1
        ? UIStrings.thereMayBeStoredDataAffectingLoadingPlural
        : UIStrings.thereMayBeStoredDataAffectingSingular,
      {PH1: names.join(', ')},
    );
  }

  // ---- What a run consists of

  getFlags(): AuditFlags {
    // Each setting writes its part into this object. The cast at the end is right as long as the
    // settings together fill in all the flags that `AuditFlags` requires.
    const flags: Partial<AuditFlags> = {};
    for (const runtimeSetting of RuntimeSettings) {
      runtimeSetting.setFlags(flags, runtimeSetting.setting.get());
    }
    return flags as AuditFlags;
  }

  getCategoryIDs(): string[] {
    // The ids come in the order of `Presets`, not in the order in which they were selected.
    return Presets.filter(({setting}) => setting.get()).map(({configID}) => configID);
  }

  getCurrentRun(): DuzovirariRun | null {
    return this.#run;
  }

  /** The page's URL when the last audit was started. */
  get inspectedURL(): string {
    return this.#inspectedURL;
  }

  async #evaluateInspectedURL(): Promise<string> {
    const page = TargetManager.instance().primaryPageTarget();
    if (!page) {
      throw new Error('Unable to find main target required for Duzovirari');
    }
    // The target's URL lacks changes made by the history API, so ask the history.
    const history = await page.model(ResourceTreeModel)?.navigationHistory();
    // Falls back to the target's URL if the history can't be had or has no current entry.
    return history?.entries[history.currentIndex]?.url ?? page.inspectedURL();
  }

  #recordMetrics({categoryIDs, flags}: DuzovirariRun): void {
    userMetrics.actionTaken(Action.DuzovirariStarted);
    for (const {configID, userMetric} of Presets) {
      if (categoryIDs.includes(configID)) {
        userMetrics.duzovirariCategoryUsed(userMetric);
      }
    }
    // The mode is reported as its position in `MODES`, so reordering that list changes the meaning
    // of the numbers.
    userMetrics.duzovirariModeRun(MODES.indexOf(flags.mode));
  }

  // ---- The run

  /** If the start fails, everything is restored. */
  async startDuzovirari(): Promise<void> {
    // While the URL is being fetched there is no run that a cancellation could end. The changed
    // count is then the one sign of it.
    const cancellations = this.#cancellations;
    const inspectedURL = await this.#evaluateInspectedURL();
    this.#inspectedURL = inspectedURL;
    if (cancellations !== this.#cancellations) {
      throw new AuditCancelledError();
    }
    const run: DuzovirariRun = {inspectedURL, categoryIDs: this.getCategoryIDs(), flags: this.getFlags()};
    this.#recordMetrics(run);
    // Set before anything is changed, so that a cancellation during the steps below finds a run to
    // clean up.
    this.#run = run;
    if (run.flags.mode === 'navigation') {
      const tree = TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel);
      // The function returned is kept for `#endRun`, which calls it when the page may be left
      // again.
      this.#endWatchingLeave = tree?.returnIfLeft(inspectedURL);
    }
    await this.#whileRunning(run, async () => {
      this.#emulation = new DeviceEmulation(run.flags.formFactor);
      await this.#protocolService.attach();
      // A timespan has to be recording before the user acts, so it begins here. The other modes do
      // their work when the results are collected.
      if (run.flags.mode === 'timespan') {
        requireSuccess(await this.#protocolService.startTimespan(run));
      }
      // The steps above may succeed although the run was cancelled during them. Without this check
      // the caller would believe that an audit is under way.
      if (this.#run !== run) {
        throw new AuditCancelledError();
      }
    });
  }

  async collectDuzovirariResults(): Promise<AuditRun> {
    const run = this.#run;
    if (!run) {
      throw new Error('Duzovirari is not started');
    }
    return await this.#whileRunning(run, async () => {
      const result = requireSuccess(await this.#protocolService.collectDuzovirariResults(run));
      if (!result) {
        throw new Error('Auditing failed to produce a result');
      }
      userMetrics.actionTaken(Action.DuzovirariFinished);
      // Awaited before the result is returned, so the caller gets it when the page has been
      // restored.
      await this.#endRun();
      return result;
    });
  }

  async cancelDuzovirari(): Promise<void> {
    // Counted even without a run, for a start that is still fetching the URL. In that case
    // `#endRun` has nothing to do.
    this.#cancellations++;
    await this.#endRun();
  }

  async #whileRunning<T>(run: DuzovirariRun, work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      // Ending a run makes its pending steps fail with errors of their own. Those are replaced by
      // the cancellation error, and the clean-up is left to whoever ended the run.
      if (this.#run !== run) {
        throw new AuditCancelledError();
      }
      await this.#endRun();
      throw error;
    }
  }

  /** Restores the page, the targets and the emulation. */
  async #endRun(): Promise<void> {
    const run = this.#run;
    if (!run) {
      return;
    }
    // Cleared before the first await. A second call then returns at once, and steps that are still
    // waiting can see that their run is over.
    this.#run = null;
    try {
      // If detaching fails, the `finally` block still gives the user's device settings back, and
      // the error goes on to the caller.
      await this.#protocolService.detach();
    } finally {
      this.#emulation?.restore();
      this.#emulation = null;
      InspectedPagePlaceholder.instance().update(true);
      this.#endWatchingLeave?.();
    }
    // A navigation run may have left the page elsewhere, so it is loaded again from the address it
    // started with. This follows the restoring, so the load uses the user's own emulation.
    if (run.flags.mode === 'navigation') {
      const resourceTreeModel = TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel);
      await resourceTreeModel?.navigate(run.inspectedURL);
    }
  }
}

/**
 * Turns a failure reported by the worker into an exception with the worker's stack, which tells
 * more than the stack of this call. An absent outcome passes through as undefined: starting a
 * timespan ignores it, while collecting treats it as an error.
 */
function requireSuccess(outcome: AuditOutcome): AuditRun | undefined {
  if (outcome && 'fatal' in outcome) {
    throw Object.assign(new Error(outcome.message), {stack: outcome.stack});
  }
  return outcome;
}

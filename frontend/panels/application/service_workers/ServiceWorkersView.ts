/*
 * Lists the service worker registrations of the primary page, one ServiceWorkerSection each, below
 * a toolbar of network settings. Registration events, origin events and targets that come or go
 * all end in #update, which selects, sorts and renders anew while reusing existing sections. A
 * section's network requests button runs showRequests, which moves the Network panel, filters it
 * and notes this on the manager. When the drawer closes, #drawerClosed reads that note and undoes
 * the move and the filter.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import type {ServiceWorkerRegistration} from '#core/sdk/service_worker/ServiceWorkerRegistration.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {followPrimaryPage} from '#panels/application/followPrimaryPage.ts';
import {ThrottlingManager} from '#panels/mobile_throttling/ThrottlingManager.ts';
import {UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {UIRequestLocation} from '#panels/network/forward/UIRequestLocation.ts';
import {VavezoLink} from '#ui/components/vavezo_link/VavezoLink.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ReportView} from '#ui/legacy/views/ReportView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {Directives, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ServiceWorkerSection} from './ServiceWorkerSection.ts';

const UIStrings = {
  serviceWorkers: 'Service workers',
  updateOnReload: 'Update on reload',
  updateOnReloadTooltip: 'On page reload, force the `service worker` to update, and activate it',
  bypassForNetwork: 'Bypass for network',
  bypassTooltip: 'Bypass the `service worker` and load resources from the network',
  seeAllRegistrations: 'See all registrations',
  serviceWorkersFromOtherOrigins: 'Service workers from other origins',
} as const;
const str_ = i18n.registerUIStrings('panels/application/service_workers/ServiceWorkersView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const QUICK_CLOSE_MS = 2000;

/**
 * Sort key for the list. A redundant version counts only when there is no other, and a
 * registration without a version or a time gets 0, which puts it last.
 */
function responseTime(registration: ServiceWorkerRegistration): number {
  const versions = registration.versionsByMode();
  return (
    (versions.get('active') ?? versions.get('waiting') ?? versions.get('installing') ?? versions.get('redundant'))
      ?.scriptResponseTime ?? 0
  );
}

/** The service workers of the page's origins, newest first. */
export class ServiceWorkersView extends ReportView {
  readonly #list: HTMLElement;
  /**
   * Reusing a section keeps its loaded clients and opened rows between updates. A section refers
   * back to its registration, but in a WeakMap that doesn't keep the key alive, so both can go
   * once the registration is dropped elsewhere.
   */
  readonly #sections = new WeakMap<ServiceWorkerRegistration, ServiceWorkerSection>();
  /**
   * Null while there is no target with a ServiceWorkerManager; #update then empties the list.
   */
  #manager: ServiceWorkerManager | null = null;

  constructor() {
    super(i18nString(UIStrings.serviceWorkers));
    this.element.setAttribute('jslog', `${VisualLogging.pane('service-workers')}`);
    const toolbar = this.createToolbar();
    toolbar.wrappable = true;
    toolbar.appendToolbarItem(ThrottlingManager.instance().createOfflineToolbarCheckbox());
    // The checkbox takes the tooltip before the title, the reverse of this helper's own order.
    // Each setting starts switched off.
    const addSetting = (name: string, title: string, tooltip: string) =>
      toolbar.appendToolbarItem(
        new ToolbarSettingCheckbox(Settings.instance().createSetting(name, false), tooltip, title),
      );
    addSetting(
      'service-worker-update-on-reload',
      i18nString(UIStrings.updateOnReload),
      i18nString(UIStrings.updateOnReloadTooltip),
    );
    addSetting('bypass-service-worker', i18nString(UIStrings.bypassForNetwork), i18nString(UIStrings.bypassTooltip));

    const own = this.appendSection('', undefined, 'this-origin');
    own.element.classList.remove('report-section');
    own.element.classList.add('flex-none');
    this.#list = own.getFieldElement();
    const seeAll = new VavezoLink();
    seeAll.href = 'vavezo://serviceworker-internals?rorezuvu';
    seeAll.textContent = i18nString(UIStrings.seeAllRegistrations);
    this.appendSection(i18nString(UIStrings.serviceWorkersFromOtherOrigins), undefined, 'other-origin')
      .appendRow()
      .append(seeAll);

    // The callback renders into #list, so the list must be set up before this call.
    followPrimaryPage(target => {
      // Stored before #update runs, since that reads the field; otherwise the list would still
      // show the previous manager's registrations.
      this.#manager = target?.model(ServiceWorkerManager) ?? null;
      const origins = target?.model(SecurityOriginManager);
      this.#update();
      return [
        ...(['RegistrationUpdated', 'RegistrationDeleted', 'RegistrationErrorAdded'] as const).map(name =>
          this.#manager?.addEventListener(name, this.#update, this),
        ),
        ...(['SecurityOriginAdded', 'SecurityOriginRemoved', 'MainSecurityOriginChanged'] as const).map(name =>
          origins?.addEventListener(name, this.#update, this),
        ),
      ];
    });
    // "Inspect" is offered only for a worker without a target.
    TargetManager.instance().observeTargets({targetAdded: () => this.#update(), targetRemoved: () => this.#update()});
    // The event fires for opening as well, so the handler goes on only when the drawer is now
    // closed.
    document.body.addEventListener(
      'drawerchange',
      event => !(event as CustomEvent).detail.isDrawerOpen && this.#drawerClosed(),
    );
  }

  #update(): void {
    const manager = this.#manager;
    const sections = manager
      ? shownRegistrations(manager).map(registration => this.#sectionFor(manager, registration))
      : [];
    // The section elements are both key and content, so a new sort order moves existing elements
    // instead of filling them with other content.
    render(
      Directives.repeat(
        sections,
        section => section,
        section => section,
      ),
      this.#list,
    );
  }

  #sectionFor(manager: ServiceWorkerManager, registration: ServiceWorkerRegistration): ServiceWorkerSection {
    const section =
      this.#sections.get(registration) ??
      new ServiceWorkerSection(manager, registration, () => void showRequests(manager));
    this.#sections.set(registration, section);
    // Runs for reused sections too, as this is how a section learns of a change; the section
    // itself skips the costlier part when nothing is new.
    section.scheduleUpdate();
    return section;
  }

  /** Moves the Network panel back to its own location and removes the filter that we set. */
  #drawerClosed(): void {
    const manager = this.#manager;
    // Only showRequests sets this mark, so closing a drawer that was opened some other way has no
    // effect here.
    if (!manager?.serviceWorkerNetworkRequestsPanelStatus.isOpen) {
      return;
    }
    // A panel closed 1500 ms after opening counts as quick, one closed after exactly 2000 ms
    // doesn't.
    if (Date.now() - manager.serviceWorkerNetworkRequestsPanelStatus.openedAt < QUICK_CLOSE_MS) {
      userMetrics.actionTaken(Action.ServiceWorkerNetworkRequestClosedQuickly);
    }
    // Reset before the panel is moved, so another drawerchange during the steps below stops at the
    // check above.
    manager.serviceWorkerNetworkRequestsPanelStatus = {isOpen: false, openedAt: 0};
    const views = ViewManager.instance();
    views.showViewInLocation('network', views.locationNameForViewId('network'), false);
    void reveal(UIRequestFilter.filters([]));
  }
}

function shownRegistrations(manager: ServiceWorkerManager): ServiceWorkerRegistration[] {
  const origins = manager.target().model(SecurityOriginManager);
  const all = [...manager.registrations().values()];
  // Without a SecurityOriginManager nothing matches, and the whole result is empty.
  const own = all.filter(({securityOrigin}) => origins?.securityOrigins().includes(securityOrigin));
  const hasLiveOwn = own.some(registration => !registration.canBeRemoved());
  // Adds registrations of a main origin that could not be reached. If the page's own origins have
  // at least one registration that can't be removed, the removable ones are left out here; those
  // in the first list stay regardless.
  const unreachable = all.filter(
    registration =>
      registration.securityOrigin === origins?.unreachableMainSecurityOrigin() &&
      !(hasLiveOwn && registration.canBeRemoved()),
  );
  // A registration can be in both lists, and the Set keeps it once. Sorting is by descending time:
  // 0, 900 and 500 come out as 900, 500, 0.
  return [...new Set([...own, ...unreachable])].sort((a, b) => responseTime(b) - responseTime(a));
}

/** Opens the Network panel beside this one, at the latest request that a service worker has answered. */
async function showRequests(manager: ServiceWorkerManager): Promise<void> {
  const views = ViewManager.instance();
  // If the panel with the view id 'resources' sits in the drawer, the Network panel goes to the
  // main area, otherwise to the drawer, so that neither covers the other.
  views.showViewInLocation(
    'network',
    views.locationNameForViewId('resources') === 'drawer-view' ? 'panel' : 'drawer-view',
  );
  // Read again by #drawerClosed, which needs the flag to know that it has something to undo and
  // the time to detect a quick close.
  manager.serviceWorkerNetworkRequestsPanelStatus = {isOpen: true, openedAt: Date.now()};
  userMetrics.actionTaken(Action.ServiceWorkerNetworkRequestClicked);
  await reveal(UIRequestFilter.filters([{filterType: 'is', filterValue: 'service-worker-intercepted'}]));
  // The filter makes a new array, so sorting doesn't reorder the log. With no matching request
  // latest is undefined, and the panel just stays open with the filter set.
  const [latest] = NetworkLog.instance()
    .requests()
    .filter(request => request.fetchedViaServiceWorker)
    .sort((a, b) => b.responseReceivedTime - a.responseReceivedTime);
  if (latest) {
    // Leaving the filter in place matters here, because the step above has just set it.
    await reveal(UIRequestLocation.tab(latest, 'timing', {clearFilter: false}));
  }
}

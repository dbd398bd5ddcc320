/*
 * Builds sidebar leaves from fixed descriptions. Each function returns a new element that holds a
 * title, some identifiers and a `loadView` callback; no view exists at that point. On selection
 * `ViewTreeElement` runs the callback, which imports the view's module and constructs the view. A
 * failed import ends in that element's failure view, so the functions here handle no errors.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import type {SidebarHost} from './SidebarItemTreeElement.ts';
import {ViewTreeElement} from './ViewTreeElement.ts';

const UIStrings = {
  backForwardCache: 'Back/forward cache',
  bounceTrackingMitigations: 'Bounce tracking mitigations',
  storage: 'Storage',
  serviceWorkers: 'Service workers',
  privateStateTokens: 'Private state tokens',
} as const;
const str_ = i18n.registerUIStrings('panels/application/sidebar/fixedElements', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// The leaves that only show a view. Their code loads with their first selection.

export function clearStorageElement(panel: SidebarHost): ViewTreeElement {
  // The identifiers have different readers: `itemURL` is compared with the saved selection,
  // `panelName` is counted in the metrics and `jslogContext` goes to the logging. They needn't
  // match, and after a change of `itemURL` an older saved selection no longer finds the element.
  return new ViewTreeElement(panel, {
    title: i18nString(UIStrings.storage),
    icon: 'database',
    jslogContext: 'storage',
    itemURL: 'clear-storage://',
    panelName: 'storage',
    // A static import at the top would load the view's code together with the sidebar.
    loadView: async () => new (await import('#panels/application/storage/StorageView.ts')).StorageView(),
  });
}

export function trustTokensElement(panel: SidebarHost): ViewTreeElement {
  // The names differ between title, `itemURL` and `panelName`, so a search for one form misses the
  // others.
  return new ViewTreeElement(panel, {
    title: i18nString(UIStrings.privateStateTokens),
    icon: 'database',
    jslogContext: 'private-state-tokens',
    itemURL: 'trustTokens://',
    panelName: 'trust-tokens',
    // `loadView` must deliver a `Widget`, so the new view goes through `asWidget` once its module
    // has loaded.
    loadView: async () =>
      asWidget(new (await import('#panels/application/storage/TrustTokensView.ts')).TrustTokensView(), 'trust-tokens'),
  });
}

export function serviceWorkersElement(panel: SidebarHost): ViewTreeElement {
  return new ViewTreeElement(panel, {
    title: i18nString(UIStrings.serviceWorkers),
    icon: 'gears',
    jslogContext: 'service-workers',
    itemURL: 'service-workers://',
    panelName: 'service-workers',
    loadView: async () =>
      new (await import('#panels/application/service_workers/ServiceWorkersView.ts')).ServiceWorkersView(),
  });
}

export function backForwardCacheElement(panel: SidebarHost): ViewTreeElement {
  return new ViewTreeElement(panel, {
    title: i18nString(UIStrings.backForwardCache),
    icon: 'database',
    jslogContext: 'bfcache',
    itemURL: 'bfcache://',
    panelName: 'back-forward-cache',
    loadView: async () =>
      asWidget(new (await import('#panels/application/bfcache/BackForwardCacheView.ts')).BackForwardCacheView()),
  });
}

export function bounceTrackingElement(panel: SidebarHost): ViewTreeElement {
  return new ViewTreeElement(panel, {
    title: i18nString(UIStrings.bounceTrackingMitigations),
    icon: 'database',
    jslogContext: 'bounce-tracking-mitigations',
    itemURL: 'bounce-tracking-mitigations://',
    panelName: 'bounce-tracking-mitigations',
    loadView: async () =>
      asWidget(
        new (
          await import('#panels/application/background/BounceTrackingMitigationsView.ts')
        ).BounceTrackingMitigationsView(),
      ),
  });
}

export function reportingApiElement(panel: SidebarHost): ViewTreeElement {
  // This title is a literal and isn't looked up in `UIStrings`, so it stays the same in every
  // language.
  return new ViewTreeElement(panel, {
    title: 'Reporting API',
    icon: 'document',
    jslogContext: 'reporting-api',
    itemURL: 'reportingApi://',
    panelName: 'reporting-api',
    loadView: async () => new (await import('#panels/application/reporting/ReportingApiView.ts')).ReportingApiView(),
  });
}

/*
 * Blocks the Network and Performance panels and puts an explanation at the top of each. Creating a
 * MultiHostAlerts stops network recording and handles the tab that is open; other tabs are handled
 * when they are selected. A set of tab ids keeps a panel from getting a second alert. There is no
 * way to undo this, as neither the listener nor the alerts are removed.
 */
import {websiteAddress} from '#core/common/resources/website.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import styles from './multiHostAlert.css?inline';

const UIStrings = {
  networkInspectionUnavailable: 'Network inspection is unavailable',
  performanceProfilingUnavailable: 'Performance profiling is unavailable',
  multiHostFeatureUnavailableTitle: 'Feature is unavailable',
  multiHostFeatureDisabledDetail:
    'This feature is disabled as the app or framework has registered multiple React Native hosts, which is not currently supported.',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/rn_keldra/MultiHostAlerts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys are tab ids and also decide which panels are blocked. The values are source strings,
 * which showAlert() translates.
 */
const TITLES = new Map<string, string>([
  ['network', UIStrings.networkInspectionUnavailable],
  ['timeline', UIStrings.performanceProfilingUnavailable],
]);

/**
 * The method is optional because the panel is reached through a cast; one without it is left
 * alone.
 */
interface RecordingPanel {
  toggleRecord?(record: boolean): void;
}

/** Closes the panels that cannot work while an app has several hosts, and says why in each of them. */
export class MultiHostAlerts {
  readonly #alertedTabs = new Set<string>();

  constructor() {
    // Recording is stopped at once, whichever tab is open, and not just when the Network tab is
    // selected.
    void stopNetworkRecording();
    const {tabbedPane} = InspectorView.instance();
    tabbedPane.addEventListener('TabSelected', ({data}) => this.#tabSelected(data.tabId));
    // A tab that is already open sends no selection event, so it has to be handled here.
    if (tabbedPane.selectedTabId) {
      this.#tabSelected(tabbedPane.selectedTabId);
    }
  }

  #tabSelected(tabId: string): void {
    if (TITLES.has(tabId) && !this.#alertedTabs.has(tabId)) {
      // Noted before the panel has loaded. If it were noted afterwards, leaving the tab and
      // returning during the load would add two alerts.
      this.#alertedTabs.add(tabId);
      void InspectorView.instance()
        .panel(tabId)
        .then(panel => showAlert(panel.element, TITLES.get(tabId) ?? UIStrings.multiHostFeatureUnavailableTitle));
    }
  }
}

async function stopNetworkRecording(): Promise<void> {
  try {
    const panel = (await InspectorView.instance().panel('network')) as RecordingPanel;
    panel.toggleRecord?.(false);
  } catch {
    // Without that panel, nothing is being recorded.
  }
}

function showAlert(panel: HTMLElement, title: string): void {
  // This has to run before the alert is inserted, or the alert and its link would be dimmed and
  // disabled too.
  for (const child of panel.children) {
    if (child instanceof HTMLElement) {
      child.style.opacity = '0.5';
      child.style.pointerEvents = 'none';
      // Ignoring the pointer would still leave the controls reachable by keyboard; inert takes
      // them out of the focus order as well.
      child.inert = true;
      child.setAttribute('aria-hidden', 'true');
    }
  }
  const alert = document.createElement('div');
  // The shadow root keeps the alert's styles and the panel's styles apart.
  const root = createShadowRootWithCoreStyles(alert, {cssFile: styles});
  const titleLine = document.createElement('div');
  titleLine.className = 'title';
  titleLine.textContent = i18nString(title);
  const detail = document.createElement('div');
  detail.className = 'detail';
  const link = XLink.create(
    websiteAddress('/discussions/multiple-hosts'),
    'this discussion',
    '',
    false,
    'multi-host-learn-more',
  );
  detail.append(i18nString(UIStrings.multiHostFeatureDisabledDetail), ' See ', link, '.');
  root.append(titleLine, detail);
  panel.prepend(alert);
}

/*
 * Starts the frontend for a React Native app as a side effect of being imported. Metrics come
 * first, so that loading and errors are reported from the beginning; then features are registered,
 * experiments are enabled, and the runtime and main object are created. Feedback, the reconnect
 * button and the observers of targets follow in the same turn. The URL's query parameters supply
 * the ids and telemetry data for the metrics.
 */
import '#core/dom_extension/dom_extension.ts';
import '../../Images/Images.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Instance as RNExperiments, setIsReactNativeEntryPoint} from '#core/rn_experiments/RNExperimentsImpl.ts';
import {RNExperimentName, Runtime} from '#core/root/Runtime.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {isWelcomePage} from '#panels/rn_welcome/forward/noAppHint.ts';
import {type ActionDelegate, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';
import {MainImpl} from '../main/MainImpl.ts';
import {KeldraAppInfoObserver} from './KeldraAppInfoObserver.ts';
import {KeldraFeatureObserver} from './KeldraFeatureObserver.ts';
import {KeldraReconnectDeviceButton} from './KeldraReconnectDeviceButton.ts';
import {register} from './registrations.ts';

const UIStrings = {
  sendFeedback: '[QZ-only] Send feedback',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/rn_keldra/rn_keldra', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const ENTRY_POINT = 'rn_keldra';
const FEEDBACK_ACTION = 'react-native-send-feedback';

interface PageGlobals {
  /** A page that hosts the frontend may set it. */
  QZ_ONLY__reactNativeFeedbackLink?: string | null;
  runtime?: Runtime;
}
const page = globalThis as PageGlobals;

function startMetrics(): void {
  rnPerfMetrics.registerPerfMetricsGlobalPostMessageHandler();
  rnPerfMetrics.registerGlobalErrorReporting();
  // The ids and telemetry data are set before the start of loading is reported below.
  rnPerfMetrics.setLaunchId(Runtime.queryParam('launchId'));
  rnPerfMetrics.setAppId(Runtime.queryParam('appId'));
  rnPerfMetrics.setTelemetryInfo(parseTelemetryInfo(Runtime.queryParam('telemetryInfo')));
  rnPerfMetrics.entryPointLoadingStarted(ENTRY_POINT);
  document.addEventListener('visibilitychange', () => rnPerfMetrics.browserVisibilityChanged(document.visibilityState));
}

/** Unreadable data counts as missing. */
function parseTelemetryInfo(text: string | null): Record<string, unknown> {
  try {
    const info: unknown = JSON.parse(text || '{}');
    // An array passes the typeof check too, and spreading it would give index keys: [5] would
    // become {0: 5}. So arrays, null and plain values such as 3 all end as an empty record.
    return info !== null && typeof info === 'object' && !Array.isArray(info) ? {...info} : {};
  } catch {
    return {};
  }
}

function offerFeedback(link: string): void {
  const delegate: ActionDelegate = {
    handleAction(_context, actionId) {
      // False tells the caller that the action was not handled here, and nothing is opened.
      if (actionId !== FEEDBACK_ACTION) {
        return false;
      }
      InspectorFrontendHostInstance.openInNewTab(link);
      return true;
    },
  };
  registerActionExtension({
    actionId: FEEDBACK_ACTION,
    category: 'GLOBAL',
    title: i18nLazyString(UIStrings.sendFeedback),
    iconClass: 'bug',
    loadActionDelegate: async () => delegate,
  });
  registerToolbarItem({
    location: 'main-toolbar-right',
    actionId: FEEDBACK_ACTION,
    label: i18nLazyString(UIStrings.sendFeedback),
  });
}

// The browser may bring a page back as it was left, but without its connection. The page of an app then stays as it is,
// because its log may be nowhere else.
addEventListener('pageshow', ({persisted}) => {
  // A persisted page comes out of the back/forward cache with its old state, so none of the
  // startup code has run again. The ws parameter shows that the page was opened with a connection
  // to restore.
  if (persisted && isWelcomePage() && Runtime.queryParam('ws')) {
    // While the server is stopped, a reload would only bring the browser's error page.
    void fetch(location.href).then(
      () => location.reload(),
      () => {},
    );
  }
});
startMetrics();
register();
setIsReactNativeEntryPoint(true);
RNExperiments.enableExperimentsByDefault([
  RNExperimentName.JS_HEAP_PROFILER_ENABLE,
  RNExperimentName.REACT_NATIVE_SPECIFIC_UI,
]);
// The global is assigned before the main object is made, and forceNew replaces any instance that
// an import may already have created.
page.runtime = Runtime.instance({forceNew: true});
new MainImpl();
// The link is read once, here. If it is unset, null or empty, neither the action nor its button is
// registered, and setting it later changes nothing.
if (page.QZ_ONLY__reactNativeFeedbackLink) {
  offerFeedback(page.QZ_ONLY__reactNativeFeedbackLink);
}
registerToolbarItem({
  location: 'main-toolbar-right',
  loadItem: async () => KeldraReconnectDeviceButton.instance(),
});
new KeldraAppInfoObserver(TargetManager.instance());
new KeldraFeatureObserver(TargetManager.instance());
// Marks the end of this module's synchronous work; whatever the main object started asynchronously
// may still be running.
rnPerfMetrics.entryPointLoadingFinished(ENTRY_POINT);

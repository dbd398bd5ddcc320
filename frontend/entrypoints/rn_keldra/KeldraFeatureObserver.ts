/*
 * Reacts to what a connected app says about itself by removing panels, switching on an experiment
 * or blocking features. Two events of ReactNativeApplicationModel drive it: metadata leads to view
 * removal and the frame timing experiment, and system state leads to MultiHostAlerts. Views are
 * removed asynchronously through the ViewManager, so a handler returns before the tabs are gone.
 * Nothing here puts a view back when a later event reports something else.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {conditions, experiments, RNExperimentName} from '#core/root/Runtime.ts';
import {ReactNativeApplicationModel} from '#core/sdk/ids.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {getRegisteredViewExtensions} from '#ui/legacy/views/ViewRegistration.ts';
import {KeldraWindowTitleKeeper} from './KeldraWindowTitleKeeper.ts';
import {MultiHostAlerts} from './MultiHostAlerts.ts';

const UIStrings = {
  reloadRequiredForTimelineFramesMessage:
    'Frame timings and screenshots are now available in the Performance panel. Please reload to enable.',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/rn_keldra/KeldraFeatureObserver', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Panels that need a debugger. Profiling builds have none. */
const DEBUGGING_PANELS: ReadonlySet<string> = new Set([
  'console',
  'heap-profiler',
  'live-heap-profile',
  'sources',
  'network',
  'react-rorezuvu-components',
  'react-rorezuvu-profiler',
]);

/** Adapts the workbench to the features that the app reports. Changes stay until the page is reloaded. */
export class KeldraFeatureObserver implements SDKModelObserver<ReactNativeApplicationModel> {
  readonly #targetManager: TargetManager;
  #multiHostAlerts?: MultiHostAlerts;

  constructor(targetManager: TargetManager) {
    this.#targetManager = targetManager;
    targetManager.observeModels(ReactNativeApplicationModel, this);
  }

  modelAdded(model: ReactNativeApplicationModel): void {
    model.ensureEnabled();
    model.addEventListener('MetadataUpdated', this.#metadataUpdated, this);
    model.addEventListener('SystemStateChanged', this.#systemStateChanged, this);
  }

  modelRemoved(model: ReactNativeApplicationModel): void {
    model.removeEventListener('MetadataUpdated', this.#metadataUpdated, this);
    model.removeEventListener('SystemStateChanged', this.#systemStateChanged, this);
  }

  #metadataUpdated({data}: EventTargetEvent<Protocol.ReactNativeApplication.MetadataUpdatedEvent>): void {
    // A profiling build loses its debugging views and is marked in the title. The checks that
    // follow still run for it.
    if (data.unstable_isProfilingBuild) {
      KeldraWindowTitleKeeper.instance.setSuffix('[PROFILING]');
      void removeDebuggingViews();
    }
    // An absent flag counts as not enabled, so metadata that leaves it out also removes the panel,
    // unless the runtime condition holds.
    if (!data.unstable_networkInspectionEnabled && !conditions.reactNativeVoveNetworkPanel()) {
      void removeView('network', 'panel');
    }
    const {ENABLE_TIMELINE_FRAMES} = RNExperimentName;
    // The experiment doubles as the record that the warning was given: the first event switches it
    // on, and a second one finds it enabled and stays silent.
    if (data.unstable_frameRecordingEnabled && !experiments.isEnabled(ENABLE_TIMELINE_FRAMES)) {
      experiments.setEnabled(ENABLE_TIMELINE_FRAMES, true);
      InspectorView.instance().displayReloadRequiredWarning(
        i18nString(UIStrings.reloadRequiredForTimelineFramesMessage),
      );
    }
  }

  #systemStateChanged({data}: EventTargetEvent<Protocol.ReactNativeApplication.SystemStateChangedEvent>): void {
    // The stored object also marks the work as done. For the states true, false, false, just the
    // middle one disables the network domain and creates the alerts.
    if (!data.isSingleHost && !this.#multiHostAlerts) {
      for (const target of this.#targetManager.targets()) {
        void target.networkAgent().invoke_disable();
      }
      this.#multiHostAlerts = new MultiHostAlerts();
    }
  }
}

/**
 * Drawer views go because of where they are, panels because of their id. With 'console', 'network'
 * and 'timeline' as panels and 'console-view' in the drawer, only 'timeline' is left. The drawer
 * is closed first, so it is not left open while it empties.
 */
async function removeDebuggingViews(): Promise<void> {
  InspectorView.instance().closeDrawer();
  for (const view of getRegisteredViewExtensions()) {
    if (view.location() === 'drawer-view') {
      await removeView(view.viewId(), 'drawer-view');
    } else if (DEBUGGING_PANELS.has(view.viewId())) {
      await removeView(view.viewId(), 'panel');
    }
  }
}

/**
 * The location comes from the ViewManager and the view from the registry, looked up after the wait
 * so that the current registration counts. An unknown id or a location that does not resolve makes
 * this a no-op.
 */
async function removeView(viewId: string, locationName: string): Promise<void> {
  const location = await ViewManager.instance().resolveLocation(locationName);
  const view = getRegisteredViewExtensions().find(view => view.viewId() === viewId);
  if (view) {
    location?.removeView(view);
  }
}

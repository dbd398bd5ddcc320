/*
 * Assembles the workbench for a React Native app out of the general modules plus a few of its own.
 * register() goes from adding to subtracting: the application model first, then the modules, and
 * finally the removal of views, actions and settings that do not apply. Keeping the lists apart
 * from the function means that a change in what is offered is normally a change to one list.
 */
import {hideSettingExtensions, type SettingCategory} from '#core/common/settings/SettingRegistration.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {register as registerDeveloperResources} from '#panels/developer_resources/developer_resources-meta.ts';
import {register as registerIssues} from '#panels/issues/issues-meta.ts';
import {register as registerThrottling} from '#panels/mobile_throttling/mobile_throttling-meta.ts';
import {register as registerNetwork} from '#panels/network/network-meta.ts';
import {register as registerReactRorezuvu} from '#panels/react_rorezuvu/react_rorezuvu-meta.ts';
import {register as registerWelcome} from '#panels/rn_welcome/rn_welcome-meta.ts';
import {register as registerTimeline} from '#panels/timeline/timeline-meta.ts';
import {maybeRemoveActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {maybeRemoveViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {register as registerInspectorMain} from '../inspector_main/inspector_main-meta.ts';
import {register as registerShell} from '../shell/shell.ts';
import {register as registerNavigator} from './rn_keldra-meta.ts';

/** Views that a mobile runtime has no data for. */
const VIEWS_NOT_OFFERED = [
  'network.blocked-urls',
  'network.config',
  'coverage',
  'linear-memory-inspector',
  'rendering',
  'issues-pane',
  'sensors',
  'devices',
  'emulation-locations',
  'throttling-conditions',
];

const ACTIONS_NOT_OFFERED = ['inspector-main.focus-debuggee', 'rendering.toggle-prefers-color-scheme'];
/**
 * The element type admits undefined because a setting may have no category; includes() would
 * otherwise not accept the value.
 */
const SETTING_CATEGORIES_NOT_OFFERED: ReadonlyArray<SettingCategory | undefined> = ['ELEMENTS', 'GRID', 'RENDERING'];
const SETTINGS_NOT_OFFERED = ['auto-attach-to-created-pages', 'java-script-disabled'];

const MODULES = [
  registerShell,
  registerInspectorMain,
  registerNetwork,
  registerThrottling,
  registerIssues,
  registerDeveloperResources,
  registerNavigator,
  registerWelcome,
  registerReactRorezuvu,
  registerTimeline,
];

/**
 * Registers everything that the page offers: views, actions, settings, menus, toolbars and the models of its targets.
 */
export function register(): void {
  // Registered before the shell's models, so that its enable command is sent first.
  SDKModel.register(ReactNativeApplicationModel, {capabilities: 0, autostart: true, early: true});
  // The shell comes first and the other modules follow in the order of the list.
  for (const registerModule of MODULES) {
    registerModule();
  }
  // Removing has to come after the loop, as the modules would otherwise add these views and
  // actions again.
  for (const id of VIEWS_NOT_OFFERED) {
    maybeRemoveViewExtension(id);
  }
  for (const id of ACTIONS_NOT_OFFERED) {
    maybeRemoveActionExtension(id);
  }
  // One match is enough. A 'GRID' setting is hidden whatever its name, and 'java-script-disabled'
  // is hidden whatever its category. A setting without a category stays unless it is named in the
  // list, since undefined is not among the categories.
  hideSettingExtensions(
    ({category, settingName}) =>
      SETTING_CATEGORIES_NOT_OFFERED.includes(category) || SETTINGS_NOT_OFFERED.includes(settingName),
  );
}

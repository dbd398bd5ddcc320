import {registerModels} from '#core/sdk/registerModels.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {register as registerThrottling} from '#panels/mobile_throttling/mobile_throttling-meta.ts';
import {register as registerNetwork} from '#panels/network/network-meta.ts';
import {register as registerWelcome} from '#panels/rn_welcome/rn_welcome-meta.ts';
import {TargetDetachedDialog} from '#ui/legacy/components/utils/TargetDetachedDialog.ts';
import {maybeRemoveViewExtension} from '#ui/legacy/ViewRegistration.ts';
import {register as registerInspectorMain} from '../inspector_main/inspector_main-meta.ts';
import {register as registerShell} from '../shell/shell.ts';

/** What a mobile runtime has nothing for. */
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

/** All that the page offers: views, actions, settings, menus and toolbars, and the models of its targets. */
export function register(): void {
  registerShell();
  registerInspectorMain();
  registerWelcome();
  registerNetwork();
  registerThrottling();
  for (const id of VIEWS_NOT_OFFERED) {
    maybeRemoveViewExtension(id);
  }

  registerModels();
  SDKModel.register(TargetDetachedDialog, {capabilities: Capability.INSPECTOR, autostart: true});
  SDKModel.register(ReactNativeApplicationModel, {capabilities: 0, autostart: true, early: true});
}

import type {Revealer as CommonRevealer} from '#core/common/registration/Revealer.ts';
import {getRegisteredSettings} from '#core/common/settings/SettingRegistration.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Experiment} from '#core/root/ExperimentsSupport.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {getRegisteredViewExtensions} from '#ui/legacy/views/ViewRegistration.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {ExperimentsSettingsTab} from './ExperimentsSettingsTab.ts';
import {GenericSettingsTab} from './GenericSettingsTab.ts';
import {SettingsScreen} from './SettingsScreen.ts';

/** Opens the settings screen where a setting or an experiment can be changed, and points at it. */
export class Revealer implements CommonRevealer<Setting<unknown> | Experiment> {
  async reveal(object: Setting<unknown> | Experiment): Promise<void> {
    if (object instanceof Experiment) {
      const tab = await openTab('experiments');
      if (tab instanceof ExperimentsSettingsTab) {
        tab.highlightObject(object);
      }
      return;
    }
    const isInPreferences = getRegisteredSettings()
      .filter(GenericSettingsTab.isSettingVisible)
      .some(({settingName}) => settingName === object.name);
    const viewId = isInPreferences
      ? 'preferences'
      : getRegisteredViewExtensions()
          .find(view => view.location() === 'settings-view' && view.settings()?.includes(object.name))
          ?.viewId();
    const tab = viewId && (await openTab(viewId));
    if (tab instanceof GenericSettingsTab) {
      tab.highlightObject(object);
    }
  }
}

/** Completes when the tab's content is there, which is loaded when it is shown for the first time. */
async function openTab(viewId: string): Promise<Widget | null> {
  InspectorFrontendHostInstance.bringToFront();
  await SettingsScreen.showSettingsScreen({name: viewId});
  const manager = ViewManager.instance();
  await manager.showView(viewId, false, true);
  return manager.materializedWidget(viewId);
}

/*
 * Builds the shared Settings from stores that use one key prefix. Synced and global settings write
 * through to the host, while local ones go to the page's storage.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {NOOP_STORAGE, type SettingsBackingStore, SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import {VersionController} from '#core/common/settings/VersionController.ts';
import {InspectorFrontendHostInstance, isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import {isCustomRorezuvuFrontend} from '#core/host/Platform.ts';
import {pageStorage} from '#core/root/pageStorage.ts';
import {Runtime} from '#core/root/Runtime.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** Makes the page's settings over the host's preferences and the page's storage, and brings old ones up to date. */
export function createSettings(preferences: Record<string, string>): void {
  const prefix = storagePrefix();
  // Under test, or if the page has no storage, local settings live in a plain object and are gone
  // with the page.
  const storage = isUnderTest() ? null : pageStorage();
  const localStorage = storage
    ? new SettingsStorage(storage, {...NOOP_STORAGE, clear: () => storage.clear()}, prefix)
    : new SettingsStorage({}, NOOP_STORAGE, prefix);
  Settings.instance({
    forceNew: true,
    syncedStorage: new SettingsStorage(preferences, hostPreferences(true), prefix),
    globalStorage: new SettingsStorage(preferences, hostPreferences(false), prefix),
    localStorage,
    logSettingAccess: VisualLogging.logSettingAccess,
  });
  if (!isUnderTest()) {
    new VersionController().updateVersion();
  }
}

/** Frontends that share one storage keep their settings apart. */
function storagePrefix(): string {
  if (isCustomRorezuvuFrontend()) {
    return '__custom__';
  }
  // With debugFrontend=true alone the prefix is '__bundled__'. If can_dock is given too, it is
  // empty.
  const isBundled = !Runtime.queryParam('can_dock') && Runtime.queryParam('debugFrontend') && !isUnderTest();
  return isBundled ? '__bundled__' : '';
}

function hostPreferences(synced: boolean): SettingsBackingStore {
  const host = InspectorFrontendHostInstance;
  return {
    register: name => host.registerPreference(name, {synced}),
    set: (name, value) => host.setPreference(name, value),
    get: name => new Promise(resolve => host.getPreference(name, resolve)),
    // This yields a value only if the host calls back before getPreference returns, and undefined
    // otherwise.
    getAtOnce: name => {
      let text: string | undefined;
      host.getPreference(name, value => (text = value));
      return text;
    },
    remove: name => host.removePreference(name),
    clear: () => host.clearPreferences(),
  };
}

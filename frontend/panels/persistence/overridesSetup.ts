import {moduleSetting} from '#core/common/settings/Settings.ts';
import {experiments} from '#core/root/Runtime.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';

/** An app reports its requests and lets nobody intercept them, so its page offers no overrides. */
export function areOverridesOffered(): boolean {
  return !experiments.isEnabled('react-native-specific-ui') && NetworkPersistenceManager.hasInstance();
}

/** Settles when the user agrees in the info bar to choose a folder; never, when the bar is closed instead. */
export function askForOverridesFolder(): Promise<void> {
  return new Promise(resolve => InspectorView.instance().displaySelectOverrideFolderInfobar(resolve));
}

/** Switches overrides on, asks for a folder if there is none yet, and returns the ".headers" file for the URL. */
export async function enableHeaderOverrides(url: string): Promise<UISourceCode | null> {
  const manager = NetworkPersistenceManager.instance();
  if (manager.project()) {
    moduleSetting<boolean>('persistence-network-overrides-enabled').set(true);
  } else {
    await askForOverridesFolder();
    await manager.setupNewWorkspace();
  }
  return manager.getOrCreateHeadersUISourceCodeFromUrl(url);
}

import {registerAppProvider} from '#core/common/registration/AppProvider.ts';
import {conditions} from '#core/root/Runtime.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';

/** Where the page itself is docked beside the inspector, there is no picture of it. */
const condition = (): boolean => !conditions.canDock();

export function register(): void {
  const load = async () => (await import('./ScreencastApp.ts')).ScreencastApp.instance();
  registerToolbarItem({loadItem: load, order: 1, location: 'main-toolbar-left', condition});
  registerAppProvider({loadAppProvider: load, order: 1, condition});
}

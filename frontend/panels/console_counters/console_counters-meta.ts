/*
 * Registers the counter for the main toolbar and imports its module only on loading.
 */
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';

export function register(): void {
  registerToolbarItem({
    location: 'main-toolbar-right',
    order: 1,
    loadItem: async () => (await import('./WarningErrorCounter.ts')).WarningErrorCounter.instance(),
  });
}

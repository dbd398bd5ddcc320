/*
 * Registers the memory inspector as a view of the drawer, and a revealer for the values that it
 * can open. The view loads the pane and the revealer loads the controller. Both end up with the
 * same pane instance, so a tab created by a reveal appears in the registered view.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {LinearMemoryInspectable} from '#core/sdk/runtime/LinearMemoryInspectable.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  memoryInspector: 'Memory inspector',
  showMemoryInspector: 'Show Memory inspector',
} as const;
const str_ = i18n.registerUIStrings('panels/linear_memory_inspector/linear_memory_inspector-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Object trees offer their icon and their menu item wherever this view is registered. */
export function register(): void {
  registerViewExtension({
    id: 'linear-memory-inspector',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.memoryInspector),
    commandPrompt: i18nLazyString(UIStrings.showMemoryInspector),
    order: 100,
    persistence: 'closeable',
    loadView: async () => (await import('./LinearMemoryInspectorPane.ts')).LinearMemoryInspectorPane.instance(),
  });
  registerRevealer({
    // The class itself is the key at run time, which is why its import can't be type-only.
    contextTypes: () => [LinearMemoryInspectable],
    destination: RevealerDestination.MEMORY_INSPECTOR_PANEL,
    loadRevealer: async () =>
      (await import('./LinearMemoryInspectorController.ts')).LinearMemoryInspectorController.instance(),
  });
}

/*
 * Registers the protocol monitor as a closeable view of the drawer, tied to the experiment of the
 * same name, with titles that are localized only when they are needed.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  protocolMonitor: 'Protocol monitor',
  showProtocolMonitor: 'Show Protocol monitor',
} as const;
const str_ = i18n.registerUIStrings('panels/protocol_monitor/protocol_monitor-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    id: 'protocol-monitor',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.protocolMonitor),
    commandPrompt: i18nLazyString(UIStrings.showProtocolMonitor),
    order: 100,
    persistence: 'closeable',
    experiment: 'protocol-monitor',
    // The import runs only when the view is loaded, so registering it stays cheap.
    loadView: async () => new (await import('./ProtocolMonitor.ts')).ProtocolMonitorImpl(),
  });
}

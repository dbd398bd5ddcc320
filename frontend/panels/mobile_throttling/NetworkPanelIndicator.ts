/*
 * Keeps the warnings on the Network panel's tab in step with the network manager. Every event in
 * the list runs the same update, which asks the manager for its whole state instead of using the
 * event's data, so the order of events doesn't matter.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type EventTypes, MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';

const UIStrings = {
  networkThrottlingIsEnabled: 'Network throttling is enabled',
  requestsMayBeOverridden: 'Requests may be overridden locally, see the Sources panel',
  requestsMayBeBlocked: 'Requests may be blocked, see the Network request blocking panel',
  acceptedEncodingOverrideSet:
    'The set of accepted `Content-Encoding` headers has been modified by RorEzuvu, see the Network conditions panel',
} as const;
const str_ = i18n.registerUIStrings('panels/mobile_throttling/NetworkPanelIndicator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const EVENTS: ReadonlyArray<keyof EventTypes> = [
  'ConditionsChanged',
  'BlockedPatternsChanged',
  'InterceptorsChanged',
  'AcceptedEncodingsChanged',
];

/** Shows a warning on the Network panel's tab while throttling, blocking or overrides change the page's network. */
export class NetworkPanelIndicator {
  constructor() {
    // Checked once, on construction: without the panel, no listeners are added.
    if (!InspectorView.instance().hasPanel('network')) {
      return;
    }
    const manager = MultitargetNetworkManager.instance();
    const update = () => {
      const warnings: Array<[boolean, string]> = [
        [manager.isThrottling(), UIStrings.networkThrottlingIsEnabled],
        [manager.isIntercepting(), UIStrings.requestsMayBeOverridden],
        [manager.isBlocking(), UIStrings.requestsMayBeBlocked],
        [manager.isAcceptedEncodingOverrideSet(), UIStrings.acceptedEncodingOverrideSet],
      ];
      // Several warnings can hold at once and keep the order of the table. If none holds, the
      // panel gets an empty list.
      const texts = warnings.filter(([holds]) => holds).map(([, text]) => i18nString(text));
      InspectorView.instance().setPanelWarnings('network', texts);
    };
    for (const event of EVENTS) {
      manager.addEventListener(event, update);
    }
    // Conditions may already be active before the first event.
    update();
  }
}

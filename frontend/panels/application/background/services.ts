/*
 * Describes each background service in one table: how it is titled, which icon it has, its name
 * for logging and where its documentation is. The sidebar entry and the event view both look up
 * their service here, so they show the same title and log the same name.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ServiceName} from './BackgroundServiceModel.ts';

const UIStrings = {
  backgroundFetch: 'Background fetch',
  backgroundSync: 'Background sync',
  notifications: 'Notifications',
  paymentHandler: 'Payment handler',
  periodicBackgroundSync: 'Periodic background sync',
  pushMessaging: 'Push messaging',
} as const;
const str_ = i18n.registerUIStrings('panels/application/background/services', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The Record type makes the compiler demand an entry for each service name, so lookups need no
 * check for a missing one. Titles are functions, so the text is fetched at each call and not while
 * this module loads. The documentation value is a path that the view passes to webDocumentation.
 */
export const SERVICES: Record<
  ServiceName,
  {title: () => string; icon: string; jslogContext: string; documentation: string}
> = {
  backgroundFetch: {
    title: () => i18nString(UIStrings.backgroundFetch),
    icon: 'arrow-up-down',
    jslogContext: 'background-fetch',
    documentation: 'API/Background_Fetch_API',
  },
  backgroundSync: {
    title: () => i18nString(UIStrings.backgroundSync),
    icon: 'sync',
    jslogContext: 'background-sync',
    documentation: 'API/Background_Synchronization_API',
  },
  notifications: {
    title: () => i18nString(UIStrings.notifications),
    icon: 'bell',
    jslogContext: 'notifications',
    documentation: 'API/Notifications_API',
  },
  paymentHandler: {
    title: () => i18nString(UIStrings.paymentHandler),
    icon: 'credit-card',
    jslogContext: 'payment-handler',
    documentation: 'API/Payment_Handler_API',
  },
  periodicBackgroundSync: {
    title: () => i18nString(UIStrings.periodicBackgroundSync),
    icon: 'watch',
    jslogContext: 'periodic-background-sync',
    documentation: 'API/Web_Periodic_Background_Synchronization_API',
  },
  pushMessaging: {
    title: () => i18nString(UIStrings.pushMessaging),
    icon: 'cloud',
    jslogContext: 'push-messaging',
    documentation: 'API/Push_API',
  },
};

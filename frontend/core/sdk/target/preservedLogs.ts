import {Settings} from '#core/common/settings/Settings.ts';
import {Runtime} from '#core/root/Runtime.ts';

/** The settings "Preserve log", by the domain that reports the log. */
const settings = {Runtime: 'preserve-console-log', Network: 'network-log.preserve-log'} as const;
type Domain = keyof typeof settings;

const storageKey = (domain: Domain): string => `cleared ${domain} ${Runtime.queryParam('ws')}`;

/** The user has cleared the log, so what it contained must not return when the page is opened anew. */
export function rememberCleared(domain: Domain): void {
  globalThis.sessionStorage?.setItem(storageKey(domain), String(Date.now()));
}

/**
 * Parameters for the debug server. The program opens a new page whenever it shows an app. This page gets the log since the
 * app's last start, and with "Preserve log" also that from before, but nothing that the user has cleared.
 */
export function preservedLogParams(): string[] {
  return (Object.keys(settings) as Domain[]).flatMap(domain => {
    const isPreserving = Settings.instance().moduleSettings.get(settings[domain])?.get();
    const clearedAt = globalThis.sessionStorage?.getItem(storageKey(domain));
    return [...(isPreserving ? [`preserve${domain}`] : []), ...(clearedAt ? [`cleared${domain}=${clearedAt}`] : [])];
  });
}

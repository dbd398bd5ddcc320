import {Settings} from '#core/common/settings/Settings.ts';
import {Runtime} from '#core/root/Runtime.ts';

/** The settings "Preserve log", by the domain that reports the log. */
const settings = {Runtime: 'preserve-console-log', Network: 'network-log.preserve-log'} as const;
type Domain = keyof typeof settings;

const storageKey = (domain: Domain): string => `cleared ${domain} ${Runtime.queryParam('ws')}`;

/** The user has cleared the log, so what it contained must not return when the app connects again. */
export function rememberCleared(domain: Domain): void {
  globalThis.sessionStorage?.setItem(storageKey(domain), String(Date.now()));
}

/**
 * Parameters for the debug server. When an app reconnects, the program opens a new page for it. With "Preserve log", this
 * page also gets the log from before, as far back as the user has not cleared it.
 */
export function preservedLogParams(): string[] {
  return (Object.keys(settings) as Domain[])
    .filter(domain => Settings.instance().moduleSettings.get(settings[domain])?.get())
    .map(domain => `preserve${domain}=${globalThis.sessionStorage?.getItem(storageKey(domain)) ?? 0}`);
}

/*
 * Collects the candidates for the page's app in a module-level list and selects among them by host
 * configuration; a provider itself is loaded only through its registration.
 */
import {type Condition, hostConfig} from '#core/root/Runtime.ts';
import type {App} from './App.ts';

export interface AppProvider {
  createApp(): App;
}

export interface AppProviderRegistration {
  loadAppProvider(): Promise<AppProvider>;
  order: number;
  condition?: Condition;
}

const registeredAppProviders: AppProviderRegistration[] = [];

export function registerAppProvider(registration: AppProviderRegistration): void {
  registeredAppProviders.push(registration);
}

/** The providers whose condition holds, by ascending order; the start-up takes the first. */
export function getRegisteredAppProviders(): AppProviderRegistration[] {
  // `filter` returns a new array, so sorting it leaves the registry untouched.
  return registeredAppProviders
    .filter(({condition}) => !condition || condition(hostConfig))
    .sort((a, b) => a.order - b.order);
}

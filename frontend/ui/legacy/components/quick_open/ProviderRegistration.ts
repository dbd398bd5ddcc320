import type {Provider} from './Provider.ts';

export interface ProviderRegistration {
  /** The start of the queries for this provider. The empty prefix matches queries that no other prefix matches. */
  prefix?: string;
  iconName: string;
  provider: () => Promise<Provider>;
  /** Its line in the help list. */
  helpTitle: () => string;
  /** The word in front of the prompt. */
  titlePrefix: () => string;
  /** The grey word behind the prompt while that holds only the prefix. */
  titleSuggestion?: () => string;
}

const registrations: ProviderRegistration[] = [];

export function registerProvider(registration: ProviderRegistration): void {
  registrations.push(registration);
}

export function getRegisteredProviders(): readonly ProviderRegistration[] {
  return registrations;
}

import * as i18n from '#core/i18n/i18n.ts';
import type {HostConfig} from '#core/root/HostConfig.ts';
import {type Condition, Runtime} from '#core/root/Runtime.ts';
import type {EntryShape} from './EntryShape.ts';

const UIStrings = {
  elements: 'Elements',
  ai: 'AI',
  appearance: 'Appearance',
  sources: 'Sources',
  network: 'Network',
  performance: 'Performance',
  console: 'Console',
  persistence: 'Persistence',
  debugger: 'Debugger',
  global: 'Global',
  rendering: 'Rendering',
  grid: 'Grid',
  mobile: 'Mobile',
  memory: 'Memory',
  extension: 'Extension',
  adorner: 'Adorner',
  sync: 'Sync',
  privacy: 'Privacy',
} as const;
const str_ = i18n.registerUIStrings('core/common/SettingRegistration', UIStrings);

const CATEGORY_TITLES = Object.freeze({
  ELEMENTS: UIStrings.elements,
  AI: UIStrings.ai,
  APPEARANCE: UIStrings.appearance,
  SOURCES: UIStrings.sources,
  NETWORK: UIStrings.network,
  PERFORMANCE: UIStrings.performance,
  CONSOLE: UIStrings.console,
  EMULATION: UIStrings.console,
  PERSISTENCE: UIStrings.persistence,
  DEBUGGER: UIStrings.debugger,
  GLOBAL: UIStrings.global,
  RENDERING: UIStrings.rendering,
  GRID: UIStrings.grid,
  MOBILE: UIStrings.mobile,
  MEMORY: UIStrings.memory,
  EXTENSIONS: UIStrings.extension,
  ADORNER: UIStrings.adorner,
  '': '',
  SYNC: UIStrings.sync,
  PRIVACY: UIStrings.privacy,
} as const);

export type SettingCategory = keyof typeof CATEGORY_TITLES;
export type SettingType = 'boolean' | 'enum' | 'array' | 'regex';
/** Where a setting is kept; "Session" lasts until the page is reloaded. */
export type SettingStorageType = 'Synced' | 'Global' | 'Local' | 'Session';

export interface SettingOption {
  value: string | number | boolean;
  title: () => string;
  text?: string | (() => string);
  /** The texts are the same in every language. */
  raw?: boolean;
}

export interface LearnMore {
  tooltip?: () => string;
  url?: string;
}

export interface DeprecationNotice {
  disabled: boolean;
  warning: () => string;
  experiment?: string;
}

export interface SettingRegistration {
  /** Unique, in kebab-case. */
  settingName: string;
  settingType: SettingType;
  /** The default, or a function that computes it from the host configuration. */
  defaultValue: unknown;
  /** Of a list's entries. */
  entryShape?: EntryShape;
  category?: SettingCategory;
  /** "Global" when absent. */
  storageType?: SettingStorageType;
  title?: () => string;
  options?: SettingOption[];
  tags?: Array<() => string>;
  order?: number;
  reloadRequired?: boolean;
  learnMore?: LearnMore;
  condition?: Condition;
  disabledCondition?: (config: HostConfig) => {disabled: false} | {disabled: true; reasons: string[]};
  /**
   * A query parameter. While the page's address contains it, the setting reads as its default until the user sets it.
   */
  userActionCondition?: string;
  experiment?: string;
  deprecationNotice?: DeprecationNotice;
}

let registrations: SettingRegistration[] = [];

/** To be called before `Settings` is created. */
export function registerSettingExtension(registration: SettingRegistration): void {
  registrations.push(registration);
}

/** The registrations whose experiment and condition are met, in the order of registration. */
export function getRegisteredSettings(): SettingRegistration[] {
  return registrations.filter(registration => Runtime.isDescriptorEnabled(registration));
}

/** Withdraws a registration, if there is one. */
export function maybeRemoveSettingExtension(settingName: string): boolean {
  const before = registrations.length;
  registrations = registrations.filter(registration => registration.settingName !== settingName);
  return registrations.length < before;
}

/** Hides settings from commands and preferences. Code that reads them still works. */
export function hideSettingExtensions(isHidden: (registration: SettingRegistration) => boolean): void {
  registrations = registrations.map(registration => {
    const {category: _, ...hidden} = registration;
    return isHidden(registration) ? hidden : registration;
  });
}

export function resetSettingExtensionsForTest(): void {
  registrations = [];
}

/** The category's title; none for a key that is no category. */
export function getLocalizedSettingsCategory(category: SettingCategory): string {
  const title: string | undefined = CATEGORY_TITLES[category];
  return title ? i18n.getLocalizedString(str_, title) : (title ?? '');
}

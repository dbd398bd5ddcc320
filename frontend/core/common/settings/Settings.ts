import {Console} from '#core/common/events/Console.ts';
import type {EventDescriptor, EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {hostConfig, Runtime} from '#core/root/Runtime.ts';
import {type EntryShape, hasShape} from './EntryShape.ts';
import {mergeLists} from './mergeLists.ts';
import {findConfigurableExperiment, SettingDeprecation} from './SettingDeprecation.ts';
import {
  getRegisteredSettings,
  type LearnMore,
  type SettingCategory,
  type SettingRegistration,
  type SettingStorageType,
  type SettingType,
} from './SettingRegistration.ts';
import {SettingsStorage} from './SettingsStorage.ts';
import {
  CURRENT_VERSION,
  GLOBAL_VERSION_SETTING_NAME,
  LOCAL_VERSION_SETTING_NAME,
  SYNCED_VERSION_SETTING_NAME,
  versionSettings,
} from './SettingsVersion.ts';

/** Learns each setting's value at its first read and at every write. */
export type LogSettingAccess = (name: string, value: string | number | boolean) => void;

export interface SettingsCreationOptions {
  forceNew?: boolean | null;
  syncedStorage?: SettingsStorage | null;
  globalStorage?: SettingsStorage | null;
  localStorage?: SettingsStorage | null;
  logSettingAccess?: LogSettingAccess;
}

/** Change events, named like their setting. */
type SettingEvents = Record<string, unknown>;

const NAMES_OF_OLDER_FORM: ReadonlySet<string> = new Set([
  GLOBAL_VERSION_SETTING_NAME,
  SYNCED_VERSION_SETTING_NAME,
  LOCAL_VERSION_SETTING_NAME,
  'currentDockState',
  'isUnderTest',
]);

let settingsInstance: Settings | undefined;

/** All settings of the page, registered ones and those that panels create for their own state. */
export class Settings {
  readonly syncedStorage: SettingsStorage;
  readonly globalStorage: SettingsStorage;
  readonly localStorage: SettingsStorage;
  readonly settingNameSet = new Set<string>();
  readonly orderValuesBySettingCategory = new Map<SettingCategory, Set<number>>();
  readonly moduleSettings = new Map<string, Setting<unknown>>();
  readonly #sessionStorage = new SettingsStorage({});
  readonly #events = new ObjectWrapper<SettingEvents>();
  readonly #registry = new Map<string, Setting<unknown>>();
  readonly #logSettingAccess?: LogSettingAccess;

  private constructor(
    syncedStorage: SettingsStorage,
    globalStorage: SettingsStorage,
    localStorage: SettingsStorage,
    logSettingAccess?: LogSettingAccess,
  ) {
    this.syncedStorage = syncedStorage;
    this.globalStorage = globalStorage;
    this.localStorage = localStorage;
    this.#logSettingAccess = logSettingAccess;
    for (const registration of getRegisteredSettings()) {
      this.#createRegisteredSetting(registration);
    }
  }

  static hasInstance(): boolean {
    return settingsInstance !== undefined;
  }

  static instance(options: SettingsCreationOptions = {}): Settings {
    if (!settingsInstance || options.forceNew) {
      const {syncedStorage, globalStorage, localStorage, logSettingAccess} = options;
      if (!syncedStorage || !globalStorage || !localStorage) {
        throw new Error(`Unable to create settings: global and local storage must be provided: ${new Error().stack}`);
      }
      settingsInstance = new Settings(syncedStorage, globalStorage, localStorage, logSettingAccess);
    }
    return settingsInstance;
  }

  static removeInstance(): void {
    settingsInstance = undefined;
  }

  /** Kebab-case, except for a few names that are older than this rule. */
  static normalizeSettingName(name: string): string {
    return NAMES_OF_OLDER_FORM.has(name) ? name : toKebabCase(name);
  }

  getRegisteredSettings(): SettingRegistration[] {
    return getRegisteredSettings();
  }

  registerModuleSetting(setting: Setting<unknown>): void {
    const {name} = setting;
    const category = setting.category();
    const order = setting.order();
    if (this.settingNameSet.has(name)) {
      throw new Error(`Duplicate Setting name '${name}'`);
    }
    if (category && order) {
      const orders = this.orderValuesBySettingCategory.get(category) ?? new Set();
      if (orders.has(order)) {
        throw new Error(`Duplicate order value '${order}' for settings category '${category}'`);
      }
      orders.add(order);
      this.orderValuesBySettingCategory.set(category, orders);
    }
    this.settingNameSet.add(name);
    this.moduleSettings.set(name, setting);
  }

  /** A registered setting; fails for any other name. */
  moduleSetting<T = unknown>(name: string): Setting<T> {
    return found(this.moduleSettings, name);
  }

  /** Any setting that was created. */
  settingForTest<T = unknown>(name: string): Setting<T> {
    return found(this.#registry, name);
  }

  /** The setting of that name. Default and storage are decided when it is first created. */
  createSetting<T>(name: string, defaultValue: T, storageType?: SettingStorageType): Setting<T> {
    return this.#findOrAdd(
      name,
      () => new Setting(name, defaultValue, this.#events, this.storageFromType(storageType), this.#logSettingAccess),
    );
  }

  createLocalSetting<T>(name: string, defaultValue: T): Setting<T> {
    return this.createSetting(name, defaultValue, 'Local');
  }

  /** A setting that holds a list, empty by default. Damaged entries of the stored list are left out. */
  createListSetting<T>(name: string, shape: EntryShape, storageType?: SettingStorageType): Setting<T[]> {
    const setting = this.createSetting<T[]>(name, [], storageType);
    setting.setEntryShape(shape);
    return setting;
  }

  createRegExpSetting(
    name: string,
    defaultValue: string,
    regexFlags?: string,
    storageType?: SettingStorageType,
  ): RegExpSetting {
    return this.#findOrAdd(
      name,
      () =>
        new RegExpSetting(
          name,
          defaultValue,
          this.#events,
          this.storageFromType(storageType),
          regexFlags,
          this.#logSettingAccess,
        ),
    );
  }

  /** Clears the storages that outlive the page, and marks them with the current version. */
  clearAll(): void {
    this.globalStorage.removeAll();
    this.syncedStorage.removeAll();
    this.localStorage.removeAll();
    for (const setting of versionSettings(this)) {
      setting.set(CURRENT_VERSION);
    }
  }

  storageFromType(storageType?: SettingStorageType): SettingsStorage {
    switch (storageType) {
      case 'Local':
        return this.localStorage;
      case 'Session':
        return this.#sessionStorage;
      case 'Synced':
        return this.syncedStorage;
      default:
        return this.globalStorage;
    }
  }

  getRegistry(): Map<string, Setting<unknown>> {
    return this.#registry;
  }

  #createRegisteredSetting(registration: SettingRegistration): void {
    const {settingName, settingType, storageType, title, userActionCondition} = registration;
    const defaultValue =
      typeof registration.defaultValue === 'function'
        ? registration.defaultValue(hostConfig)
        : registration.defaultValue;
    const setting: Setting<unknown> =
      settingType === 'regex' && typeof defaultValue === 'string'
        ? this.createRegExpSetting(settingName, defaultValue, undefined, storageType)
        : this.createSetting<unknown>(settingName, defaultValue, storageType);
    if (title) {
      setting.setTitleFunction(title);
    }
    if (userActionCondition) {
      setting.setRequiresUserAction(Boolean(Runtime.queryParam(userActionCondition)));
    }
    if (registration.entryShape) {
      setting.setEntryShape(registration.entryShape);
    }
    setting.setRegistration(registration);
    this.registerModuleSetting(setting);
  }

  #findOrAdd<S>(name: string, make: () => S & Setting<unknown>): S {
    let setting = this.#registry.get(name);
    if (!setting) {
      setting = make();
      this.#registry.set(name, setting);
    }
    return setting as S;
  }
}

/** A registered setting of the page's settings; fails for any other name. */
export function moduleSetting<T = unknown>(name: string): Setting<T> {
  return Settings.instance().moduleSetting<T>(name);
}

function found<T>(settings: ReadonlyMap<string, Setting<unknown>>, name: string): Setting<T> {
  const setting = settings.get(name);
  if (!setting) {
    throw new Error(`No setting registered: ${name}`);
  }
  return setting as Setting<T>;
}

export interface SettingSerializer<T> {
  stringify(value: T): string;
  parse(text: string): T;
}

export interface ResolvedSettingOption {
  value: string | number | boolean;
  title: string;
  text?: string;
  raw?: boolean;
}

/** A named preference with a default, kept as text in its storage. */
export class Setting<T> {
  readonly name: string;
  readonly defaultValue: T;
  readonly eventSupport: ObjectWrapper<SettingEvents>;
  readonly storage: SettingsStorage;
  /** For lists. To be switched off if the entries only make sense together, as those of a path. */
  keepsEntriesOfOthers = true;
  readonly #logSettingAccess?: LogSettingAccess;
  #titleFunction?: () => string;
  #title?: string;
  #registration: SettingRegistration | null = null;
  #requiresUserAction = false;
  #hadUserAction = false;
  #disabled = false;
  #value?: T;
  /** For lists of entries: the text that this window has read or stored last. */
  #knownText?: string;
  /** What is to be called after each change by another window. Null if this one doesn't follow them. */
  #followers: Array<() => void> | null = null;
  #isAheadOfStorage = false;
  #serializer: SettingSerializer<T> = JSON;
  #entryShape: EntryShape | null = null;
  #deprecation: SettingDeprecation | null = null;
  #loggedInitialAccess = false;

  constructor(
    name: string,
    defaultValue: T,
    eventSupport: ObjectWrapper<SettingEvents>,
    storage: SettingsStorage,
    logSettingAccess?: LogSettingAccess,
  ) {
    this.name = name;
    this.defaultValue = defaultValue;
    this.eventSupport = eventSupport;
    this.storage = storage;
    this.#logSettingAccess = logSettingAccess;
    storage.register(name);
  }

  setSerializer(serializer: SettingSerializer<T>): void {
    this.#serializer = serializer;
  }

  /** For lists. One damaged entry then doesn't cost the others, nor does it reach the readers of the list. */
  setEntryShape(shape: EntryShape): void {
    this.#entryShape = shape;
  }

  addChangeListener(listener: (event: EventTargetEvent<T>) => void, thisObject?: unknown): EventDescriptor {
    return this.eventSupport.addEventListener(this.name, listener as (event: EventTargetEvent) => void, thisObject);
  }

  removeChangeListener(listener: (event: EventTargetEvent<T>) => void, thisObject?: unknown): void {
    this.eventSupport.removeEventListener(this.name, listener as (event: EventTargetEvent) => void, thisObject);
  }

  title(): string {
    return this.#title || this.#titleFunction?.() || '';
  }

  setTitleFunction(titleFunction?: () => string): void {
    this.#titleFunction = titleFunction;
  }

  setTitle(title: string): void {
    this.#title = title;
  }

  /** Makes the setting read as its default until it is set again in this page. */
  setRequiresUserAction(requiresUserAction: boolean): void {
    this.#requiresUserAction = requiresUserAction;
  }

  disabled(): boolean {
    return this.#registration?.disabledCondition?.(hostConfig).disabled || this.#disabled;
  }

  disabledReasons(): string[] {
    const condition = this.#registration?.disabledCondition?.(hostConfig);
    return condition?.disabled ? condition.reasons : [];
  }

  setDisabled(disabled: boolean): void {
    this.#disabled = disabled;
    this.eventSupport.dispatchEventToListeners(this.name);
  }

  get(): T {
    if (this.#requiresUserAction && !this.#hadUserAction) {
      this.#logInitialAccess(this.defaultValue);
      return this.defaultValue;
    }
    if (this.#value === undefined) {
      this.#value = this.#read(this.storage.get(this.name));
    }
    this.#logInitialAccess(this.#value);
    return this.#value;
  }

  getIfNotDisabled(): T | undefined {
    return this.disabled() ? undefined : this.get();
  }

  /** Like `forceGet`, as far as the storage answers at once. */
  reread(): T {
    this.#value = this.#read(this.storage.latest(this.name));
    return this.get();
  }

  /** Reads the stored value again, because another window may have written it. */
  async forceGet(): Promise<T> {
    const held = this.storage.get(this.name);
    const text = await this.storage.forceGet(this.name);
    const value = this.#read(text);
    this.#value = value;
    if (held !== text) {
      this.eventSupport.dispatchEventToListeners(this.name, value);
    }
    this.#logInitialAccess(value);
    return value;
  }

  /** The last write failed, as when the storage is full, so the newest value is only in memory. */
  get isAheadOfStorage(): boolean {
    return this.#isAheadOfStorage;
  }

  /**
   * For lists. Takes over what other windows have stored, now and from now on, and announces it like a change by this
   * window. The listener only hears of later changes by others. May be called again.
   */
  followOtherWindows(listener?: () => void): void {
    this.#takeOver(this.storage.latest(this.name));
    if (!this.#followers) {
      this.#followers = [];
      // Comes only for changes by other windows, and once they can be read here. A message could overtake them.
      globalThis.addEventListener?.('storage', event => void this.#onStorageEvent(event));
    }
    if (listener) {
      this.#followers.push(listener);
    }
  }

  async #onStorageEvent({key}: StorageEvent): Promise<void> {
    // There is no key if the other window has deleted everything, as when it restores the defaults.
    if (key !== null && key !== this.storage.storagePrefix + this.name) {
      return;
    }
    this.#takeOver(await this.storage.forceGet(this.name));
    for (const listener of this.#followers ?? []) {
      listener();
    }
  }

  #takeOver(text: string | undefined): void {
    if (this.#isAheadOfStorage) {
      return;
    }
    const known = JSON.stringify(this.get());
    const value = this.#read(text);
    if (JSON.stringify(value) !== known) {
      this.#value = value;
      this.eventSupport.dispatchEventToListeners(this.name, value);
    }
  }

  /**
   * The new value takes effect and is announced even if it can't be stored. If another window has changed the entries
   * of a list meanwhile, its changes stay stored; this window sees them when it reads the list again.
   */
  set(value: T): void {
    this.#logAccess(value);
    this.#hadUserAction = true;
    this.#value = value;
    try {
      const text = this.#serializer.stringify(value);
      try {
        this.storage.set(this.name, this.#withChangesOfOthers(value, text));
        this.#knownText = this.#entryShape ? text : undefined;
        this.#isAheadOfStorage = false;
      } catch (error) {
        this.#isAheadOfStorage = true;
        this.printSettingsSavingError(messageOf(error), this.name, text);
      }
    } catch (error) {
      Console.instance().error(`Cannot stringify setting with name: ${this.name}, error: ${messageOf(error)}`);
    }
    this.eventSupport.dispatchEventToListeners(this.name, value);
  }

  setRegistration(registration: SettingRegistration): void {
    this.#registration = registration;
    const notice = registration.deprecationNotice;
    if (notice?.disabled) {
      const experiment = findConfigurableExperiment(notice.experiment);
      if (!experiment || experiment.isEnabled()) {
        this.set(this.defaultValue);
        this.setDisabled(true);
      }
    }
  }

  type(): SettingType | null {
    return this.#registration?.settingType ?? null;
  }

  options(): ResolvedSettingOption[] {
    return (this.#registration?.options ?? []).map(({value, title, text, raw}) => ({
      value,
      title: title(),
      text: typeof text === 'function' ? text() : text,
      raw,
    }));
  }

  reloadRequired(): boolean | null {
    return this.#registration?.reloadRequired || null;
  }

  category(): SettingCategory | null {
    return this.#registration?.category || null;
  }

  /** The localised search words, with NUL between them. */
  tags(): string | null {
    return this.#registration?.tags?.map(tag => tag()).join('\0') || null;
  }

  order(): number | null {
    return this.#registration?.order || null;
  }

  learnMore(): LearnMore | null {
    return this.#registration?.learnMore ?? null;
  }

  get deprecation(): SettingDeprecation | null {
    if (!this.#registration?.deprecationNotice) {
      return null;
    }
    return (this.#deprecation ??= new SettingDeprecation(this.#registration));
  }

  printSettingsSavingError(message: string, name: string, text: string): void {
    const report = `Error saving setting with name: ${name}, value length: ${text.length}. Error: ${message}`;
    console.error(report);
    Console.instance().error(report);
    this.storage.dumpSizes();
  }

  /** Whether the users of the setting can work with this stored value. */
  #accepts(value: unknown): boolean {
    if (this.type() === 'boolean') {
      return typeof value === 'boolean';
    }
    if (this.type() === 'enum') {
      return typeof value === typeof this.defaultValue;
    }
    if (Array.isArray(this.defaultValue)) {
      return Array.isArray(value);
    }
    if (typeof this.defaultValue === 'object' && this.defaultValue !== null) {
      return typeof value === 'object' && value !== null && !Array.isArray(value);
    }
    return true;
  }

  #withChangesOfOthers(value: T, text: string): string {
    const known = this.#knownText;
    if (known === undefined || !this.keepsEntriesOfOthers || !Array.isArray(value)) {
      return text;
    }
    const stored = this.storage.latest(this.name);
    if (stored === undefined || stored === known) {
      return text;
    }
    try {
      const [before, others] = [known, stored].map(list => JSON.parse(list));
      return Array.isArray(before) && Array.isArray(others) ? JSON.stringify(mergeLists(before, value, others)) : text;
    } catch {
      return text;
    }
  }

  #read(text: string | undefined): T {
    if (this.#entryShape) {
      this.#knownText = text ?? JSON.stringify(this.defaultValue);
    }
    if (text === undefined) {
      return this.defaultValue;
    }
    try {
      const value = this.#serializer.parse(text);
      if (this.#accepts(value)) {
        return this.#withoutDamagedEntries(value);
      }
    } catch {
      // Reported below, like a value of the wrong type.
    }
    this.storage.remove(this.name);
    Console.instance().warn(`The stored value of the setting ${this.name} is not usable; its default is used instead.`);
    return this.defaultValue;
  }

  #withoutDamagedEntries(value: T): T {
    const shape = this.#entryShape;
    if (!shape || !Array.isArray(value)) {
      return value;
    }
    const entries = value.filter(entry => hasShape(entry, shape));
    if (entries.length < value.length && this.#value === undefined) {
      Console.instance().warn(`Damaged entries of the setting ${this.name} are left out.`);
    }
    return entries as T;
  }

  #logInitialAccess(value: T): void {
    if (!this.#loggedInitialAccess) {
      this.#loggedInitialAccess = true;
      this.#logAccess(value);
    }
  }

  #logAccess(value: T): void {
    if (!this.#logSettingAccess) {
      return;
    }
    let loggable: unknown = value;
    if (!['string', 'number', 'boolean'].includes(typeof value)) {
      try {
        loggable = this.#serializer.stringify(value);
      } catch {
        return;
      }
    }
    if (loggable !== undefined) {
      this.#logSettingAccess(this.name, loggable as string | number | boolean);
    }
  }
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

export interface RegExpSettingItem {
  pattern: string;
  disabled?: boolean;
  /** The URL that the rule was disabled for. */
  disabledForUrl?: string;
}

/** A list of patterns that together make one regular expression. */
export class RegExpSetting extends Setting<string | RegExpSettingItem[]> {
  readonly #regexFlags?: string;
  #regex?: RegExp | null;

  constructor(
    name: string,
    defaultValue: string,
    eventSupport: ObjectWrapper<SettingEvents>,
    storage: SettingsStorage,
    regexFlags?: string,
    logSettingAccess?: LogSettingAccess,
  ) {
    super(name, defaultValue ? [{pattern: defaultValue}] : [], eventSupport, storage, logSettingAccess);
    this.#regexFlags = regexFlags;
    this.setEntryShape({pattern: 'string'});
  }

  override get(): string {
    return this.getAsArray()
      .filter(({pattern, disabled}) => pattern && !disabled)
      .map(({pattern}) => pattern)
      .join('|');
  }

  getAsArray(): RegExpSettingItem[] {
    return super.get() as RegExpSettingItem[];
  }

  override set(value: string | RegExpSettingItem[]): void {
    this.setAsArray(typeof value === 'string' ? [{pattern: value, disabled: false}] : value);
  }

  setAsArray(value: RegExpSettingItem[]): void {
    this.#regex = undefined;
    super.set(value);
  }

  /** The compiled expression; null while it is empty or invalid. */
  asRegExp(): RegExp | null {
    if (this.#regex === undefined) {
      this.#regex = null;
      const pattern = this.get();
      try {
        this.#regex = pattern ? new RegExp(pattern, this.#regexFlags ?? '') : null;
      } catch {
        // Invalid expressions count as none, because the user may still be typing.
      }
    }
    return this.#regex;
  }
}

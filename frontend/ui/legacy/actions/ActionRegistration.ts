import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isExtendedKebabCase} from '#core/platform/StringUtilities.ts';
import {type Condition, Runtime} from '#core/root/Runtime.ts';
import {endTyping} from '#ui/legacy/dom/typing.ts';
import {Context, type ContextType} from './Context.ts';

const UIStrings = {
  ELEMENTS: 'Elements',
  SCREENSHOT: 'Screenshot',
  NETWORK: 'Network',
  MEMORY: 'Memory',
  JAVASCRIPT_PROFILER: 'JavaScript Profiler',
  CONSOLE: 'Console',
  PERFORMANCE: 'Performance',
  MOBILE: 'Mobile',
  HELP: 'Help',
  LAYERS: 'Layers',
  NAVIGATION: 'Navigation',
  DRAWER: 'Drawer',
  GLOBAL: 'Global',
  RESOURCES: 'Resources',
  BACKGROUND_SERVICES: 'Background Services',
  SETTINGS: 'Settings',
  DEBUGGER: 'Debugger',
  SOURCES: 'Sources',
  RENDERING: 'Rendering',
  RECORDER: 'Recorder',
  CHANGES: 'Changes',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ActionRegistration', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type ActionCategory = keyof typeof UIStrings | '';

export interface ActionDelegate {
  /** Returns whether it handled the action. If not, the next action with the same key is tried. */
  handleAction(context: Context, actionId: string): boolean | Promise<boolean>;
}

export interface KeyBinding {
  /** One key with its modifiers, or several separated by blanks for a chord: "Ctrl+K Ctrl+S". */
  shortcut: string;
  /** Comma-separated platforms ("windows,linux", "mac"); none means all. */
  platform?: string;
  /** The key sets that contain the binding; none means every set. */
  keybindSets?: readonly string[];
}

/** A title that names what the action does next, while it is toggled (`value` true) or not. */
export interface ExtensionOption {
  value: boolean;
  title: () => string;
}

export interface ActionRegistration {
  actionId: string;
  category?: ActionCategory;
  title?: () => string;
  loadActionDelegate?: () => Promise<ActionDelegate>;
  /** The action ends with the focus in a text field. What is typed before that is there goes into it. */
  opensTextField?: boolean;
  /** The classes of which one must have a flavor for the action to apply. */
  contextTypes?: () => readonly (ContextType | null | undefined)[];
  bindings?: readonly KeyBinding[];
  iconClass?: string;
  toggledIconClass?: string;
  toggleable?: boolean;
  toggleWithRedColor?: boolean;
  options?: readonly ExtensionOption[];
  /** Further words by which the command menu finds the action. */
  tags?: readonly (() => string)[];
  experiment?: string;
  condition?: Condition;
  order?: number;
  /** A boolean setting that must be on. */
  setting?: string;
}

export interface ActionEvents {
  Enabled: boolean;
  Toggled: boolean;
}

/** A command of the workbench. Its code is loaded when it is first executed. */
export class Action extends ObjectWrapper<ActionEvents> {
  readonly #registration: ActionRegistration;
  #enabled = true;
  #toggled = false;

  constructor(registration: ActionRegistration) {
    super();
    this.#registration = registration;
  }

  id(): string {
    return this.#registration.actionId;
  }

  /** Resolves to whether the action was handled. Runs a disabled action too: callers ask `enabled` first. */
  async execute(): Promise<boolean> {
    const {loadActionDelegate} = this.#registration;
    if (!loadActionDelegate) {
      return false;
    }
    endTyping();
    const delegate = await loadActionDelegate();
    return await delegate.handleAction(Context.instance(), this.id());
  }

  opensTextField(): boolean {
    return Boolean(this.#registration.opensTextField);
  }

  icon(): string | undefined {
    return this.#registration.iconClass;
  }

  toggledIcon(): string | undefined {
    return this.#registration.toggledIconClass;
  }

  toggleWithRedColor(): boolean {
    return Boolean(this.#registration.toggleWithRedColor);
  }

  setEnabled(enabled: boolean): void {
    if (this.#enabled !== enabled) {
      this.#enabled = enabled;
      this.dispatchEventToListeners('Enabled', enabled);
    }
  }

  enabled(): boolean {
    return this.#enabled;
  }

  category(): ActionCategory | undefined {
    return this.#registration.category;
  }

  tags(): string | undefined {
    return this.#registration.tags?.map(tag => tag()).join('\0');
  }

  toggleable(): boolean {
    return Boolean(this.#registration.toggleable);
  }

  /** With options, the title says what executing the action would do next. */
  title(): string {
    const option = this.#registration.options?.findLast(({value}) => value !== this.#toggled);
    return (option ?? this.#registration).title?.() ?? '';
  }

  toggled(): boolean {
    return this.#toggled;
  }

  setToggled(toggled: boolean): void {
    console.assert(this.toggleable(), "Shouldn't be toggling an untoggleable action", this.id());
    if (this.#toggled !== toggled) {
      this.#toggled = toggled;
      this.dispatchEventToListeners('Toggled', toggled);
    }
  }

  options(): readonly ExtensionOption[] | undefined {
    return this.#registration.options;
  }

  contextTypes(): readonly (ContextType | null | undefined)[] | undefined {
    return this.#registration.contextTypes?.();
  }

  canInstantiate(): boolean {
    return Boolean(this.#registration.loadActionDelegate);
  }

  bindings(): readonly KeyBinding[] | undefined {
    return this.#registration.bindings;
  }

  experiment(): string | undefined {
    return this.#registration.experiment;
  }

  setting(): string | undefined {
    return this.#registration.setting;
  }

  condition(): Condition | undefined {
    return this.#registration.condition;
  }

  order(): number | undefined {
    return this.#registration.order;
  }
}

const registeredActions = new Map<string, Action>();

export function registerActionExtension(registration: ActionRegistration): void {
  const {actionId} = registration;
  if (registeredActions.has(actionId)) {
    throw new Error(`Duplicate action ID '${actionId}'`);
  }
  if (!isExtendedKebabCase(actionId)) {
    throw new Error(`Invalid action ID '${actionId}'`);
  }
  registeredActions.set(actionId, new Action(registration));
}

export function maybeRemoveActionExtension(actionId: string): boolean {
  return registeredActions.delete(actionId);
}

export function reset(): void {
  registeredActions.clear();
}

/** An unregistered setting counts as off. If a registered one can't be read, the action stays available. */
function isSettingOn(name: string): boolean {
  try {
    return Boolean(moduleSetting(name).get());
  } catch (error) {
    return !(error as Error).message?.startsWith('No setting registered');
  }
}

/** The registered actions that are offered now, by their order. */
export function getRegisteredActionExtensions(): Action[] {
  return [...registeredActions.values()]
    .filter(action => {
      const setting = action.setting();
      return (
        (!setting || isSettingOn(setting)) &&
        Runtime.isDescriptorEnabled({experiment: action.experiment(), condition: action.condition()})
      );
    })
    .sort((a, b) => (a.order() ?? 0) - (b.order() ?? 0));
}

export function getLocalizedActionCategory(category: string): string {
  return Object.hasOwn(UIStrings, category) ? i18nString(UIStrings[category as keyof typeof UIStrings]) : category;
}

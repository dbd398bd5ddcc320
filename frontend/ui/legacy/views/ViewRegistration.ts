import * as i18n from '#core/i18n/i18n.ts';
import {type Condition, Runtime} from '#core/root/Runtime.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import type {View} from './View.ts';
import type {ViewLocationResolver} from './ViewLocation.ts';

const UIStrings = {
  ELEMENTS: 'Elements',
  DRAWER: 'Drawer',
  DRAWER_SIDEBAR: 'Drawer sidebar',
  PANEL: 'Panel',
  NETWORK: 'Network',
  SETTINGS: 'Settings',
  SOURCES: 'Sources',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ViewRegistration', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export type ViewLocationCategory = keyof typeof UIStrings | '';
/** "permanent" when not given. */
export type ViewPersistence = 'closeable' | 'permanent' | 'transient';

export interface ViewRegistration {
  id: string;
  title: () => string;
  /** How the command menu offers the view: "Show Network". */
  commandPrompt: () => string;
  /** None for a view that code places by its id. */
  location?: string;
  order?: number;
  persistence?: ViewPersistence;
  loadView: () => Promise<Widget>;
  iconName?: string;
  /** Further words by which the command menu finds the view. */
  tags?: readonly (() => string)[];
  /** The settings that the view shows. */
  settings?: readonly string[];
  /** The widget offers toolbar items of its own. */
  hasToolbar?: boolean;
  experiment?: string;
  condition?: Condition;
  isPreviewFeature?: boolean;
}

export interface LocationResolverRegistration {
  name: string;
  category?: ViewLocationCategory;
  loadResolver: () => Promise<ViewLocationResolver>;
}

/** Stands for a registered view and loads its code when the widget is first asked for. */
export class PreRegisteredView implements View {
  readonly #registration: ViewRegistration;
  #widget: Promise<Widget> | null = null;

  constructor(registration: ViewRegistration) {
    this.#registration = registration;
  }

  viewId(): string {
    return this.#registration.id;
  }

  title(): string {
    return this.#registration.title();
  }

  commandPrompt(): string {
    return this.#registration.commandPrompt();
  }

  isCloseable(): boolean {
    return this.#registration.persistence === 'closeable';
  }

  isTransient(): boolean {
    return this.#registration.persistence === 'transient';
  }

  persistence(): ViewPersistence | undefined {
    return this.#registration.persistence;
  }

  isPreviewFeature(): boolean {
    return Boolean(this.#registration.isPreviewFeature);
  }

  iconName(): string | undefined {
    return this.#registration.iconName;
  }

  location(): string | undefined {
    return this.#registration.location;
  }

  order(): number | undefined {
    return this.#registration.order;
  }

  settings(): readonly string[] | undefined {
    return this.#registration.settings;
  }

  experiment(): string | undefined {
    return this.#registration.experiment;
  }

  condition(): Condition | undefined {
    return this.#registration.condition;
  }

  tags(): string | undefined {
    return this.#registration.tags?.map(tag => tag()).join('\0');
  }

  /** The one widget of the view. What failed to load is tried again the next time. */
  widget(): Promise<Widget> {
    if (!this.#widget) {
      const loading = this.#registration.loadView();
      this.#widget = loading;
      loading.catch(() => {
        this.#widget = null;
      });
    }
    return this.#widget;
  }

  async toolbarItems(): Promise<ToolbarItem[]> {
    if (!this.#registration.hasToolbar) {
      return [];
    }
    const widget = (await this.widget()) as Widget & Pick<View, 'toolbarItems'>;
    return await widget.toolbarItems();
  }

  async disposeView(): Promise<void> {
    await (await this.#widget)?.ownerViewDisposed();
  }
}

const registeredViews = new Map<string, PreRegisteredView>();
const registeredLocationResolvers = new Map<string, LocationResolverRegistration>();

/** The closeable views whose tabs are open until the user closes them. Modules may add theirs. */
export const defaultOptionsForTabs: Record<string, boolean> = {security: true, quenfold: true};

export function registerViewExtension(registration: ViewRegistration): void {
  const {id} = registration;
  if (registeredViews.has(id)) {
    throw new Error(`Duplicate view id '${id}'`);
  }
  registeredViews.set(id, new PreRegisteredView(registration));
}

/** Takes back a view that this flavour of the workbench doesn't offer. */
export function maybeRemoveViewExtension(id: string): boolean {
  return registeredViews.delete(id);
}

/** False on pages that never had the view, or have withdrawn it. */
export function isViewRegistered(id: string): boolean {
  return registeredViews.has(id);
}

/** The views that are offered now, in the order of their registration. */
export function getRegisteredViewExtensions(): PreRegisteredView[] {
  return [...registeredViews.values()].filter(view =>
    Runtime.isDescriptorEnabled({experiment: view.experiment(), condition: view.condition()}),
  );
}

export function registerLocationResolver(registration: LocationResolverRegistration): void {
  const {name} = registration;
  if (registeredLocationResolvers.has(name)) {
    throw new Error(`Duplicate view location name registration '${name}'`);
  }
  registeredLocationResolvers.set(name, registration);
}

export function getRegisteredLocationResolvers(): LocationResolverRegistration[] {
  return [...registeredLocationResolvers.values()];
}

export function resetViewRegistration(): void {
  registeredViews.clear();
  registeredLocationResolvers.clear();
}

export function getLocalizedViewLocationCategory(category: string): string | undefined {
  if (!category) {
    return '';
  }
  return Object.hasOwn(UIStrings, category) ? i18nString(UIStrings[category as keyof typeof UIStrings]) : undefined;
}

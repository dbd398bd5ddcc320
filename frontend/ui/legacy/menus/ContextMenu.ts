/*
 * Collects the entries of a context menu in named sections, turns them into plain descriptors and
 * shows those either in the page or as a native menu of the host. The root menu hands out the ids
 * and keeps the handlers for all levels, so a choice in any sub-menu comes back as a bare id. A
 * menu is constructed while its event is dispatched, then filled, then shown: `show` waits for the
 * registered providers, lets them append and only then builds the descriptors, so entries appended
 * later don't appear. A choice runs the handler first and the cleanup after it.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events} from '#core/host/InspectorFrontendHostAPI.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import type {ContextType} from '#ui/legacy/actions/Context.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {deepElementFromEvent} from '#ui/legacy/dom/ElementHelpers.ts';
import type {Key, Modifier} from '#ui/legacy/dom/KeyboardShortcut.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {SoftContextMenu} from './SoftContextMenu.ts';

/**
 * Only the first two get an id and can be chosen; a separator or a sub-menu has none.
 */
export type MenuItemType = 'item' | 'checkbox' | 'separator' | 'subMenu';

export interface MenuAccelerator {
  keyCode: number;
  /**
   * The sum of the modifiers' values.
   */
  modifiers: number;
}

/** One entry of a menu as plain data: what a menu in the page draws and what a native one is made from. */
export interface MenuItemDescriptor {
  type: MenuItemType;
  id?: number;
  label?: string;
  enabled?: boolean;
  checked?: boolean;
  /**
   * Taken from `isPreviewFeature`; set for plain items and sub-menus, not for checkboxes.
   */
  isExperimentalFeature?: boolean;
  subItems?: MenuItemDescriptor[];
  tooltip?: string;
  /**
   * For a native menu, an entry without it isn't registered for logging and its choice isn't
   * logged.
   */
  jslogContext?: string;
  element?: HTMLElement;
  shortcut?: string;
  accelerator?: MenuAccelerator;
  /**
   * Set only together with an accelerator.
   */
  isRorEzuvuPerformanceMenuItem?: boolean;
}

export interface MenuItemOptions {
  isPreviewFeature?: boolean;
  disabled?: boolean;
  checked?: boolean;
  accelerator?: MenuAccelerator;
  tooltip?: string;
  jslogContext?: string;
  /** Shown after the label. */
  additionalElement?: HTMLElement;
}

/** Adds the items that apply to an object for which a menu opens. */
export interface Provider<T = unknown> {
  /**
   * Must append before it returns: the result isn't awaited, and the descriptors are built right
   * after the last provider was called.
   */
  appendApplicableItems(event: Event, contextMenu: ContextMenu, target: T): void;
}

export interface ProviderRegistration {
  /**
   * Asked anew for each target of each menu; a target matches if it is an instance of one of these
   * classes.
   */
  contextTypes: () => readonly ContextType[];
  /**
   * Called each time a target matches, so it is up to this function to keep what it has loaded.
   */
  loadProvider: () => Promise<Provider>;
  experiment?: string;
}

export interface MenuItemRegistration {
  /** A menu's name, "/" and the name of its section. */
  location: string;
  /**
   * A registration without an action adds nothing to a menu.
   */
  actionId?: string;
  /**
   * Lower comes first; a missing one counts as 0.
   */
  order?: number;
  experiment?: string;
}

/**
 * Shared by all menus. Providers append in the order in which they were registered here.
 */
const registeredProviders: ProviderRegistration[] = [];
const registeredItems: MenuItemRegistration[] = [];

export function registerProvider(registration: ProviderRegistration): void {
  registeredProviders.push(registration);
}

export function registerItem(registration: MenuItemRegistration): void {
  registeredItems.push(registration);
}

/**
 * Removes the first registration with the same location and action, and tells whether there was
 * one. The other fields are not compared.
 */
export function maybeRemoveItem({location, actionId}: MenuItemRegistration): boolean {
  const index = registeredItems.findIndex(item => item.location === location && item.actionId === actionId);
  if (index >= 0) {
    registeredItems.splice(index, 1);
  }
  return index >= 0;
}

/**
 * One entry while it can still change. The setters have an effect only until `buildDescriptor` has
 * copied the state into plain data.
 */
export class ContextMenuItem {
  /** Null while the root menu itself is constructed. */
  protected readonly rootMenu: ContextMenu | null;
  readonly #type: MenuItemType;
  readonly #id?: number;
  protected readonly label?: string;
  protected readonly previewFeature: boolean;
  protected disabled: boolean;
  readonly #checked: boolean;
  readonly #tooltip?: string;
  protected readonly jslogContext?: string;
  customElement?: HTMLElement;
  /** The registered action that the item runs, if it runs one. */
  actionId?: string;
  #shortcut?: string;
  #accelerator?: MenuAccelerator;
  #isPerformanceItem = false;

  constructor(rootMenu: ContextMenu | null, type: MenuItemType, label?: string, options: MenuItemOptions = {}) {
    this.rootMenu = rootMenu;
    this.#type = type;
    this.label = label;
    this.previewFeature = Boolean(options.isPreviewFeature);
    this.disabled = Boolean(options.disabled);
    this.#checked = Boolean(options.checked);
    this.#tooltip = options.tooltip;
    this.jslogContext = options.jslogContext;
    this.customElement = options.additionalElement;
    this.#accelerator = options.accelerator;
    // The root numbers the entries of all its sub-menus in one sequence: an item gets 0, a
    // sub-menu after it nothing, and the first item inside that 1. The root itself is a sub-menu
    // by type, so it needs no id while it has no root to ask.
    if (type === 'item' || type === 'checkbox') {
      this.#id = rootMenu?.nextId();
    }
  }

  id(): number {
    // Compared with undefined because 0 is the id of the first item.
    if (this.#id === undefined) {
      throw new Error('Tried to access a ContextMenu Item ID but none was set.');
    }
    return this.#id;
  }

  type(): MenuItemType {
    return this.#type;
  }

  isPreviewFeature(): boolean {
    return this.previewFeature;
  }

  isEnabled(): boolean {
    return !this.disabled;
  }

  setEnabled(enabled: boolean): void {
    this.disabled = !enabled;
  }

  /**
   * Replaces an accelerator from the options. Two modifiers with the values 1 and 2 would give 3,
   * none gives 0.
   */
  setAccelerator(key: Key, modifiers: readonly Modifier[]): void {
    this.#accelerator = {
      keyCode: key.code,
      modifiers: modifiers.reduce((sum, {value}) => sum + value, 0),
    };
  }

  setIsRorEzuvuPerformanceMenuItem(isPerformanceItem: boolean): void {
    this.#isPerformanceItem = isPerformanceItem;
  }

  setShortcut(shortcut: string): void {
    this.#shortcut = shortcut;
  }

  buildDescriptor(): MenuItemDescriptor {
    switch (this.#type) {
      case 'separator':
        return {type: 'separator'};
      case 'item':
      case 'checkbox': {
        const descriptor: MenuItemDescriptor = {
          type: this.#type,
          id: this.id(),
          label: this.label,
          enabled: !this.disabled,
          tooltip: this.#tooltip,
          jslogContext: this.jslogContext,
        };
        if (this.customElement) {
          descriptor.element = this.customElement;
        }
        // A checkbox ends here with its mark; the fields below are for plain items.
        if (this.#type === 'checkbox') {
          descriptor.checked = this.#checked;
          return descriptor;
        }
        descriptor.isExperimentalFeature = this.previewFeature;
        if (this.#shortcut) {
          descriptor.shortcut = this.#shortcut;
        }
        this.addAcceleratorTo(descriptor);
        return descriptor;
      }
      // Reached for a sub-menu only if its class didn't override this method.
      default:
        throw new Error(`Invalid item type:${this.#type}`);
    }
  }

  protected addAcceleratorTo(descriptor: MenuItemDescriptor): void {
    if (this.#accelerator) {
      descriptor.accelerator = this.#accelerator;
      if (this.#isPerformanceItem) {
        descriptor.isRorEzuvuPerformanceMenuItem = true;
      }
    }
  }
}

export class ContextMenuSection {
  /**
   * Not the sub-menu that holds the section, but the root, where ids and handlers are kept.
   */
  readonly #rootMenu: ContextMenu;
  readonly items: ContextMenuItem[] = [];

  constructor(rootMenu: ContextMenu) {
    this.#rootMenu = rootMenu;
  }

  /**
   * Only entries with an id may come with a handler, because `id` throws for the others;
   * separators and sub-menus are therefore appended without one.
   */
  #append<T extends ContextMenuItem>(item: T, handler?: () => void): T {
    this.items.push(item);
    if (handler) {
      this.#rootMenu.setHandler(item.id(), handler);
    }
    return item;
  }

  appendItem(label: string, handler: () => void, options?: MenuItemOptions): ContextMenuItem {
    return this.#append(new ContextMenuItem(this.#rootMenu, 'item', label, options), handler);
  }

  /** An item that only shows the element, which handles all input itself. */
  appendCustomItem(element: HTMLElement, jslogContext?: string): ContextMenuItem {
    // It has an id but no handler, so choosing it through the menu runs nothing.
    return this.#append(
      new ContextMenuItem(this.#rootMenu, 'item', undefined, {additionalElement: element, jslogContext}),
    );
  }

  appendSeparator(): ContextMenuItem {
    return this.#append(new ContextMenuItem(this.#rootMenu, 'separator'));
  }

  /** An item that runs a registered action; an optional one may be missing from the registry. */
  appendAction(actionId: string, label?: string, optional = false): void {
    const registry = ActionRegistry.instance();
    if (optional && !registry.hasAction(actionId)) {
      return;
    }
    const action = registry.getAction(actionId);
    // An empty label falls back to the action's title too. Whether the action is enabled is read
    // now, not when the menu appears.
    const item = this.appendItem(label || action.title(), () => void action.execute(), {
      disabled: !action.enabled(),
      jslogContext: actionId,
    });
    item.actionId = actionId;
    const shortcut = ShortcutRegistry.instance().shortcutTitleForAction(actionId);
    if (shortcut) {
      item.setShortcut(shortcut);
    }
  }

  /**
   * The sub-menu is in its place at once and empty; the caller fills it through the returned
   * object before the root is shown.
   */
  appendSubMenuItem(label: string, disabled?: boolean, jslogContext?: string): ContextSubMenu {
    return this.#append(new ContextSubMenu(this.#rootMenu, label, disabled, jslogContext));
  }

  appendCheckboxItem(label: string, handler: () => void, options?: MenuItemOptions): ContextMenuItem {
    return this.#append(new ContextMenuItem(this.#rootMenu, 'checkbox', label, options), handler);
  }
}

/** The sections that every menu has, in the order in which they show. */
const SECTIONS = [
  'header',
  'new',
  'reveal',
  'edit',
  'clipboard',
  'debug',
  'view',
  'default',
  'override',
  'save',
  'annotation',
  'footer',
] as const;

export class ContextSubMenu extends ContextMenuItem {
  /**
   * A map keeps the order of insertion, and that is the order in which the sections show.
   */
  readonly #sections = new Map<string, ContextMenuSection>();

  constructor(rootMenu: ContextMenu | null, label?: string, disabled?: boolean, jslogContext?: string) {
    super(rootMenu, 'subMenu', label, {disabled, jslogContext});
    // Creating every known section up front fixes their order, whichever is filled first.
    for (const name of SECTIONS) {
      this.section(name);
    }
  }

  /** An unknown name creates a new section after all others. */
  section(name = 'default'): ContextMenuSection {
    let section = this.#sections.get(name);
    if (!section) {
      // The root can't pass itself to `super`, so it passes null and stands in for the missing
      // root here. Its own private fields don't exist yet while the constructor above runs, so a
      // new section may only store the reference and must not ask for an id.
      section = new ContextMenuSection(this.rootMenu ?? (this as unknown as ContextMenu));
      this.#sections.set(name, section);
    }
    return section;
  }

  headerSection(): ContextMenuSection {
    return this.section('header');
  }

  newSection(): ContextMenuSection {
    return this.section('new');
  }

  revealSection(): ContextMenuSection {
    return this.section('reveal');
  }

  editSection(): ContextMenuSection {
    return this.section('edit');
  }

  clipboardSection(): ContextMenuSection {
    return this.section('clipboard');
  }

  debugSection(): ContextMenuSection {
    return this.section('debug');
  }

  viewSection(): ContextMenuSection {
    return this.section('view');
  }

  defaultSection(): ContextMenuSection {
    return this.section('default');
  }

  overrideSection(): ContextMenuSection {
    return this.section('override');
  }

  saveSection(): ContextMenuSection {
    return this.section('save');
  }

  annotationSection(): ContextMenuSection {
    return this.section('annotation');
  }

  footerSection(): ContextMenuSection {
    return this.section('footer');
  }

  override buildDescriptor(): MenuItemDescriptor {
    const subItems: MenuItemDescriptor[] = [];
    // Empty sections leave no trace, and a separator goes before each filled one but the first:
    // sections with 1, 0, 2 and 1 entries give 4 entries and 2 separators.
    for (const {items} of this.#sections.values()) {
      if (items.length) {
        if (subItems.length) {
          subItems.push({type: 'separator'});
        }
        subItems.push(...items.map(item => item.buildDescriptor()));
      }
    }
    const descriptor: MenuItemDescriptor = {
      type: 'subMenu',
      label: this.label,
      isExperimentalFeature: this.previewFeature,
      enabled: !this.disabled,
      subItems,
      jslogContext: this.jslogContext,
    };
    this.addAcceleratorTo(descriptor);
    return descriptor;
  }

  /** Adds the actions that were registered for the menu of this name. */
  appendItemsAtLocation(menuName: string): void {
    // Sorts the shared list in place. The sort is stable, so registrations of equal order keep
    // their sequence: 15, none, 20 becomes none, 15, 20.
    registeredItems.sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
    for (const {location, actionId, experiment} of registeredItems) {
      // Only a location of exactly two parts counts: "menu" has no section name, and "menu/a/b"
      // leaves "b" in `rest`.
      const [menu, sectionName, ...rest] = location.split('/');
      const isEnabled = !experiment || experiments.isEnabled(experiment);
      if (isEnabled && menu === menuName && sectionName && !rest.length && actionId) {
        this.section(sectionName).appendAction(actionId);
      }
    }
  }
}

export interface ContextMenuOptions {
  /**
   * Asks for a menu in the page for this one only; the static field of the same name does so for
   * all.
   */
  useSoftMenu?: boolean;
  /** A choice leaves the menu open. */
  keepOpen?: boolean;
  /** Registered providers add their items for it; by default for the one under the pointer. */
  element?: Element;
  /** Window coordinates; by default those of the event. */
  x?: number;
  y?: number;
  /**
   * Runs for a native menu as well, when the host reports a choice or that the menu was cleared,
   * unless `keepOpen` is set.
   */
  onSoftMenuClosed?: () => void;
}

/**
 * The menu of one gesture. Whoever handles the gesture appends items and calls `show`; registered providers then add
 * theirs for the element under the pointer and for each object given to `appendApplicableItems`.
 */
export class ContextMenu extends ContextSubMenu {
  static readonly groupWeights: readonly string[] = SECTIONS;
  /**
   * The menu whose `show` was called last and still waits for its providers; null when none does.
   */
  static pendingMenu: ContextMenu | null = null;
  /**
   * Follows the host's setting once `initialize` was called.
   */
  static useSoftMenu = false;

  readonly #event: Event;
  readonly #eventTarget: EventTarget | null;
  readonly #eventPath: readonly EventTarget[];
  readonly #useSoftMenu: boolean;
  readonly #keepOpen: boolean;
  #x: number;
  #y: number;
  readonly #onClose?: () => void;
  readonly #handlers = new Map<number, () => void>();
  /**
   * A set, so an object that is given twice is asked about once.
   */
  readonly #pendingTargets = new Set<unknown>();
  readonly #loggableParent: Element | null = null;
  #idCounter = 0;
  #softMenu: SoftContextMenu | null = null;
  /**
   * The items of the native menu while it is open, else null. The array itself is also what the
   * menu is logged as.
   */
  #openHostedMenu: MenuItemDescriptor[] | null = null;

  constructor(event: Event, options: ContextMenuOptions = {}) {
    super(null);
    this.#event = event;
    this.#eventTarget = event.target;
    // Kept now, because the path is empty once the dispatch is over, and providers run after that.
    this.#eventPath = event.composedPath();
    this.#useSoftMenu = Boolean(options.useSoftMenu);
    this.#keepOpen = Boolean(options.keepOpen);
    // A key press has no position.
    this.#x = options.x ?? (event as MouseEvent).x ?? 0;
    this.#y = options.y ?? (event as MouseEvent).y ?? 0;
    this.#onClose = options.onSoftMenuClosed;
    const target = (options.element ?? deepElementFromEvent(event) ?? event.target) as Element | null;
    if (target) {
      // Only queued here; its providers are looked up in `show`.
      this.appendApplicableItems(target);
      let element: Element | null = target;
      // Looks for the nearest logged ancestor, also across shadow roots. The target may be a node
      // without attributes, such as a document, hence the optional call.
      while (element && !element.hasAttribute?.('jslog')) {
        element = element.parentElementOrShadowHost();
      }
      this.#loggableParent = element;
    }
  }

  static initialize(): void {
    InspectorFrontendHostInstance.events.addEventListener(Events.SetUseSoftMenu, ({data}) => {
      ContextMenu.useSoftMenu = data;
    });
  }

  /** Every element of the document gets the menu of its providers. */
  static installHandler(document: Document): void {
    document.body.addEventListener('contextmenu', event => {
      void new ContextMenu(event).show();
    });
  }

  /**
   * Whether the gesture was made inside this element. By the time that providers run, the event itself doesn't know.
   */
  startedIn(element: Element): boolean {
    return this.#eventPath.includes(element);
  }

  nextId(): number {
    return this.#idCounter++;
  }

  setX(x: number): void {
    this.#x = x;
  }

  setY(y: number): void {
    this.#y = y;
  }

  isHostedMenuOpen(): boolean {
    return Boolean(this.#openHostedMenu);
  }

  /**
   * Empty before the menu is shown and for a native menu.
   */
  getItems(): MenuItemDescriptor[] {
    return this.#softMenu?.getItems() ?? [];
  }

  setChecked(item: MenuItemDescriptor, checked: boolean): void {
    this.#softMenu?.setChecked(item, checked);
  }

  setHandler(id: number, handler?: () => void): void {
    if (handler) {
      this.#handlers.set(id, handler);
    }
  }

  invokeHandler(id: number): void {
    // An id without a handler does nothing. The handler gets the menu as `this`.
    this.#handlers.get(id)?.call(this);
  }

  /** Lets the providers for this object add their items. */
  appendApplicableItems(target: unknown): void {
    this.#pendingTargets.add(target);
  }

  /** Resolves once the menu is shown. Of several menus that wait for their providers only the latest appears. */
  async show(): Promise<void> {
    ContextMenu.pendingMenu = this;
    // Must come before the first await: once the dispatch is over, nothing about the event can be
    // stopped any more.
    this.#event.consume(true);
    // A copy, so that each index below still pairs a target with its providers. A target added
    // during the wait gets none.
    const targets = [...this.#pendingTargets];
    const providers = await Promise.all(targets.map(loadProviders));
    // Another menu called `show` in the meantime. This one ends without being drawn, and its
    // promise resolves normally.
    if (ContextMenu.pendingMenu !== this) {
      return;
    }
    ContextMenu.pendingMenu = null;
    // Goes by the order of the targets, not by which provider loaded first, so the menu looks the
    // same each time.
    for (const [index, target] of targets.entries()) {
      for (const provider of providers[index]) {
        reportingErrors(() => provider.appendApplicableItems(this.#event, this, target));
      }
    }
    // Keeps a second `show` of this menu from adding the providers' items again.
    this.#pendingTargets.clear();
    this.#showComplete();
  }

  discard(): void {
    this.#softMenu?.discard();
  }

  buildMenuDescriptors(): MenuItemDescriptor[] {
    // The root's own descriptor is only a wrapper; its entries are what is shown.
    return this.buildDescriptor().subItems ?? [];
  }

  #showComplete(): void {
    const target = this.#eventTarget as Node | null;
    if (!target) {
      return;
    }
    // A document has no owner document, so a target without one is the document itself.
    const document = target.ownerDocument ?? (target as Document);
    const items = this.buildMenuDescriptors();
    if (this.#useSoftMenu || ContextMenu.useSoftMenu || InspectorFrontendHostInstance.isHostedMode()) {
      this.#softMenu = new SoftContextMenu(
        items,
        id => this.itemSelected(id),
        this.#keepOpen,
        undefined,
        this.#onClose,
        this.#loggableParent,
      );
      const {pointerType, button} = this.#event as PointerEvent;
      // A mouse press leaves every entry without highlight. An empty pointer type, as from a key
      // press, or a button of -1 highlights the first.
      this.#softMenu.setFocusOnTheFirstItem(!(pointerType === 'mouse' && button >= 0));
      this.#softMenu.show(document, new AnchorBox(this.#x, this.#y, 0, 0));
      return;
    }
    // From here on the choice comes back through the events of the host and not through a
    // callback.
    InspectorFrontendHostInstance.showContextMenuAtPoint(this.#x, this.#y, items, document);
    registerLoggables(items, `${VisualLogging.menu()}`, this.#loggableParent);
    this.#openHostedMenu = items;
    // Delayed, because an event that the host dispatches during the call belongs to the previous menu.
    queueMicrotask(() => {
      const {events} = InspectorFrontendHostInstance;
      events.addEventListener(Events.ContextMenuCleared, this.menuCleared, this);
      events.addEventListener(Events.ContextMenuItemSelected, this.onItemSelected, this);
    });
  }

  onItemSelected(event: {data: number}): void {
    this.itemSelected(event.data);
  }

  itemSelected(id: number): void {
    // Runs before the cleanup, so a handler has finished its synchronous part when
    // `onSoftMenuClosed` is called.
    this.invokeHandler(id);
    // Looked up before `menuCleared` forgets the items. For a menu in the page there are none, so
    // nothing is logged here.
    const item = this.#openHostedMenu && findItem(this.#openHostedMenu, id);
    if (item?.jslogContext) {
      void VisualLogging.logClick(item, new MouseEvent('click'));
    }
    this.menuCleared();
  }

  /**
   * Ends a native menu after a choice or when the host clears it, and also follows each choice in
   * the page, where there are no listeners to remove. Removing them first keeps a repeated event
   * of the host from running a handler twice.
   */
  menuCleared(): void {
    const {events} = InspectorFrontendHostInstance;
    events.removeEventListener(Events.ContextMenuCleared, this.menuCleared, this);
    events.removeEventListener(Events.ContextMenuItemSelected, this.onItemSelected, this);
    if (this.#openHostedMenu) {
      // The size of zero tells the log that the menu is gone.
      void VisualLogging.logResize(this.#openHostedMenu, new DOMRect(0, 0, 0, 0));
    }
    this.#openHostedMenu = null;
    if (!this.#keepOpen) {
      this.#onClose?.();
    }
  }
}

async function loadProviders(target: unknown): Promise<Provider[]> {
  const providers: Provider[] = [];
  for (const {contextTypes, loadProvider, experiment} of registeredProviders) {
    if (!contextTypes || !Runtime.isDescriptorEnabled({experiment})) {
      continue;
    }
    // Awaits one provider after the other, which keeps the order of registration. One that can't
    // be loaded is reported and left out.
    for (const type of contextTypes()) {
      if (target instanceof type) {
        try {
          providers.push(await loadProvider());
        } catch (error) {
          console.error('A provider of menu items could not be loaded', error);
        }
      }
    }
  }
  return providers;
}

/** One provider that fails must not take the menu away. */
function reportingErrors(append: () => void): void {
  try {
    append();
  } catch (error) {
    console.error('A provider of menu items failed', error);
  }
}

function findItem(items: readonly MenuItemDescriptor[], id: number): MenuItemDescriptor | null {
  for (const item of items) {
    // Goes down into each sub-menu before the next entry. Separators and sub-menus have no id and
    // so never match.
    const found = item.id === id ? item : findItem(item.subItems ?? [], id);
    if (found) {
      return found;
    }
  }
  return null;
}

function registerLoggables(items: MenuItemDescriptor[], config: string, parent: object | null): void {
  // The array stands for the whole menu, so the same object must be used later to log its size.
  VisualLogging.registerLoggable(items, config, parent);
  const registerItems = (list: MenuItemDescriptor[], parentItem: object): void => {
    for (const item of list) {
      if (item.jslogContext) {
        const {jslogContext: context} = item;
        // Clicks are tracked for what can be chosen, not for a sub-menu.
        const builder =
          item.type === 'subMenu'
            ? VisualLogging.item(context)
            : (item.type === 'checkbox' ? VisualLogging.toggle(context) : VisualLogging.action(context)).track({
                click: true,
              });
        VisualLogging.registerLoggable(item, `${builder}`, parentItem);
      }
      // Below an entry that isn't logged, the children attach to the nearest ancestor that is, at
      // the latest to the menu.
      registerItems(item.subItems ?? [], item.jslogContext ? item : parentItem);
    }
  };
  registerItems(items, items);
}

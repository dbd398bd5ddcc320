import {type Condition, Runtime} from '#core/root/Runtime.ts';
import type {Action} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {LongClickController} from './LongClickController.ts';
import {showLongPressItems} from './showLongPressItems.ts';
import {ToolbarButton} from './ToolbarButton.ts';
import {type ToolbarItem, ToolbarSeparator, ToolbarText} from './ToolbarItem.ts';
import {ToolbarToggle} from './ToolbarToggle.ts';
import styles from './toolbar.css?inline';

export interface ToolbarItemProvider {
  item(): ToolbarItem | null;
}

export interface ToolbarItemRegistration {
  /** The name of the toolbar that shows the item. */
  location: string;
  order?: number;
  separator?: boolean;
  actionId?: string;
  /** Shown as text on the button of the action; an empty one stands for the action's title. */
  label?: () => string;
  loadItem?: () => Promise<ToolbarItemProvider>;
  condition?: Condition;
  experiment?: string;
}

const registeredItems: ToolbarItemRegistration[] = [];

export function registerToolbarItem(registration: ToolbarItemRegistration): void {
  registeredItems.push(registration);
}

/** Whether buttons of actions belong there. Other items may stay hidden. */
export function hasRegisteredActions(location: string): boolean {
  return registeredItems.some(
    registration =>
      registration.location === location && registration.actionId && Runtime.isDescriptorEnabled(registration),
  );
}

export interface ActionButtonOptions {
  label?: () => string;
}

/**
 * A row of items. Plain elements put into it show too, but its rules (enabling, compact layout, no doubled separators)
 * hold for what was added through its operations.
 */
export class Toolbar extends HTMLElement {
  #items: ToolbarItem[] = [];
  #enabled = true;
  #isCompact = false;

  constructor() {
    super();
    createShadowRootWithCoreStyles(this, {cssFile: styles}).createChild('slot');
  }

  connectedCallback(): void {
    if (!ARIAUtils.hasRole(this)) {
      this.setAttribute('role', 'toolbar');
    }
  }

  /** Whether the toolbar stands free, as a column. */
  get floating(): boolean {
    return this.hasAttribute('floating');
  }

  set floating(floating: boolean) {
    this.toggleAttribute('floating', floating);
  }

  /** Whether items may flow onto further rows. */
  get wrappable(): boolean {
    return this.hasAttribute('wrappable');
  }

  set wrappable(wrappable: boolean) {
    this.toggleAttribute('wrappable', wrappable);
  }

  hasCompactLayout(): boolean {
    return this.#isCompact;
  }

  setCompactLayout(compact: boolean): void {
    if (this.#isCompact !== compact) {
      this.#isCompact = compact;
      for (const item of this.#items) {
        item.setCompactLayout(compact);
      }
    }
  }

  empty(): boolean {
    return !this.#items.length;
  }

  hasItem(item: ToolbarItem): boolean {
    return this.#items.includes(item);
  }

  setEnabled(enabled: boolean): void {
    this.#enabled = enabled;
    for (const item of this.#items) {
      item.applyEnabledState(enabled && item.enabled);
    }
  }

  isEnabled(): boolean {
    return this.#enabled;
  }

  appendToolbarItem(item: ToolbarItem): void {
    this.#items.push(item);
    if (item.element.parentElement !== this) {
      this.append(item.element);
    }
    this.#adopt(item);
  }

  prependToolbarItem(item: ToolbarItem): void {
    this.#items.unshift(item);
    this.prepend(item.element);
    this.#adopt(item);
  }

  #adopt(item: ToolbarItem): void {
    item.toolbar = this;
    item.setCompactLayout(this.#isCompact);
    if (!this.#enabled) {
      item.applyEnabledState(false);
    }
    this.hideSeparatorDupes();
  }

  appendSeparator(): void {
    this.appendToolbarItem(new ToolbarSeparator());
  }

  appendSpacer(): void {
    this.appendToolbarItem(new ToolbarSeparator(true));
  }

  appendText(text: string): void {
    this.appendToolbarItem(new ToolbarText(text));
  }

  removeToolbarItem(item: ToolbarItem): void {
    if (this.hasItem(item)) {
      item.element.remove();
      item.toolbar = null;
      this.#items = this.#items.filter(other => other !== item);
    }
  }

  removeToolbarItems(): void {
    for (const item of this.#items) {
      item.toolbar = null;
    }
    this.#items = [];
    this.removeChildren();
  }

  /** Of separators that follow each other only the first shows; a toolbar of nothing but one is hidden. */
  hideSeparatorDupes(): void {
    if (!this.#items.length) {
      return;
    }
    let isAfterSeparator = false;
    let lastSeparator: ToolbarItem | null = null;
    let hasVisibleContent = false;
    for (const item of this.#items) {
      if (item instanceof ToolbarSeparator) {
        item.setVisible(!isAfterSeparator);
        isAfterSeparator = true;
        lastSeparator = item;
      } else if (item.visible()) {
        isAfterSeparator = false;
        lastSeparator = null;
        hasVisibleContent = true;
      }
    }
    if (lastSeparator && lastSeparator !== this.#items.at(-1)) {
      lastSeparator.setVisible(false);
    }
    this.classList.toggle('hidden', Boolean(lastSeparator?.visible()) && !hasVisibleContent);
  }

  /** Appends what was registered for the location. An item that fails to load is reported and left out. */
  async appendItemsAtLocation(location: string): Promise<void> {
    const registrations = registeredItems
      .filter(registration => Runtime.isDescriptorEnabled(registration) && registration.location === location)
      .sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
    if (registrations.some(({separator, actionId, loadItem}) => !separator && !actionId && !loadItem)) {
      throw new Error('Could not load a toolbar item registration with no loadItem function');
    }
    const items = await Promise.all(
      registrations.map(async registration => {
        try {
          return await loadItem(registration);
        } catch (error) {
          console.error(`A toolbar item of "${location}" could not be loaded`, error);
          return null;
        }
      }),
    );
    for (const item of items) {
      if (item) {
        this.appendToolbarItem(item);
      }
    }
  }

  /** A button that runs the action and shows its state, its title and its keys. */
  static createActionButton(actionOrId: Action | string, options: ActionButtonOptions = {}): ToolbarButton {
    const action = typeof actionOrId === 'string' ? ActionRegistry.instance().getAction(actionOrId) : actionOrId;
    const button = action.toggleable() ? createActionToggle(action) : createPlainActionButton(action);
    if (options.label) {
      button.setText(options.label() || action.title());
    }
    button.addEventListener('Click', () => void action.execute());
    action.addEventListener('Enabled', ({data}) => button.setEnabled(data));
    button.setEnabled(action.enabled());
    return button;
  }

  /**
   * An action button that, held down, offers further buttons to choose from by letting go over one of them. Which ones
   * depends on the action being toggled.
   */
  static createLongPressActionButton(
    action: Action,
    toggledItems: readonly ToolbarButton[],
    untoggledItems: readonly ToolbarButton[],
  ): ToolbarButton {
    const button = Toolbar.createActionButton(action);
    const sameInPopup = Toolbar.createActionButton(action);
    let controller: LongClickController | null = null;
    const update = (): void => {
      const items = action.toggled() ? toggledItems : untoggledItems;
      controller?.reset();
      controller?.dispose();
      controller = items.length
        ? new LongClickController(button.element, () =>
            showLongPressItems(button, [...items, sameInPopup], new Toolbar()),
          )
        : null;
      button.setLongClickable(Boolean(controller));
    };
    action.addEventListener('Toggled', update);
    update();
    return button;
  }
}

async function loadItem(registration: ToolbarItemRegistration): Promise<ToolbarItem | null> {
  const {separator, actionId, label, loadItem} = registration;
  if (separator) {
    return new ToolbarSeparator();
  }
  if (actionId) {
    return Toolbar.createActionButton(actionId, {label});
  }
  return (await loadItem!()).item();
}

function createPlainActionButton(action: Action): ToolbarButton {
  const button = new ToolbarButton('', action.icon(), undefined, action.id());
  button.setTitle(action.title(), action.id());
  return button;
}

function createActionToggle(action: Action): ToolbarToggle {
  const toggle = new ToolbarToggle('', action.icon(), action.toggledIcon(), action.id());
  if (action.toggleWithRedColor()) {
    toggle.enableToggleWithRedColor();
    // Red means that something is recorded, and a recording can fail to start.
    toggle.setToggleOnClick(false);
  }
  const update = (): void => {
    toggle.setToggled(action.toggled());
    if (action.title()) {
      toggle.setTitle(action.title(), action.id());
    }
  };
  action.addEventListener('Toggled', update);
  update();
  return toggle;
}

customElements.define('rorezuvu-toolbar', Toolbar);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-toolbar': Toolbar;
  }
}

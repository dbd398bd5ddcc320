import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {type Condition, Runtime} from '#core/root/Runtime.ts';
import {Button, type Size, type ToggleType} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {Action} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {bindCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LongClickController} from './LongClickController.ts';
import styles from './toolbar.css?inline';

const UIStrings = {
  /** What a screen reader says when a setting was switched on by its button. */
  pressed: 'pressed',
  notPressed: 'not pressed',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/Toolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The height of an item in a floating toolbar. */
const ITEM_HEIGHT = 26;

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
        ? new LongClickController(button.element, () => showLongPressItems(button, [...items, sameInPopup]))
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

/** The last item lies over the button and is the one chosen when the pointer doesn't move. */
function showLongPressItems(button: ToolbarButton, items: readonly ToolbarButton[]): void {
  const {ownerDocument: document} = button.element;
  const last = items.at(-1)!;
  const box = button.element.boxInWindow().relativeToElement(GlassPane.container(document));
  const stacksDown = box.y + ITEM_HEIGHT * items.length < document.documentElement.clientHeight;

  const pane = new GlassPane();
  pane.setPointerEventsBehavior('BlockedByGlassPane');
  pane.show(document);
  const toolbar = pane.contentElement.appendChild(new Toolbar());
  toolbar.floating = true;
  Object.assign(toolbar.style, {
    position: 'absolute',
    height: `${ITEM_HEIGHT * items.length}px`,
    top: `${stacksDown ? box.y - 5 : box.y - ITEM_HEIGHT * (items.length - 1) - 6}px`,
    left: `${box.x - 5}px`,
  });
  const listeners = new AbortController();
  const {signal} = listeners;
  for (const item of stacksDown ? items.toReversed() : items) {
    const {element} = item;
    element.addEventListener('mousemove', ({buttons}) => element.classList.toggle('emulate-active', buttons === 1), {
      signal,
    });
    element.addEventListener('mouseout', () => element.classList.remove('emulate-active'), {signal});
    toolbar.appendToolbarItem(item);
  }
  last.element.classList.add('emulate-active');
  document.addEventListener(
    'mouseup',
    event => {
      if (event.button !== 0) {
        return;
      }
      listeners.abort();
      pane.hide();
      const chosen = items.find(({element}) => element.classList.contains('emulate-active'));
      chosen?.element.classList.remove('emulate-active');
      chosen?.clicked(event);
    },
    {signal},
  );
}

/** One element of a toolbar with its title, visibility and enabled state. */
// biome-ignore lint/suspicious/noExplicitAny: an item of any events is an item
export class ToolbarItem<Events = any, E extends HTMLElement = HTMLElement> extends ObjectWrapper<Events> {
  readonly element: E;
  toolbar: Toolbar | null = null;
  /** The item's own state; it works only while its toolbar is enabled too. */
  enabled = true;
  #isVisible = true;
  #title = '';

  constructor(element: E) {
    super();
    this.element = element;
  }

  /** With an action, the tooltip names its keys too. */
  setTitle(title: string, actionId?: string): void {
    if (this.#title === title) {
      return;
    }
    this.#title = title;
    ARIAUtils.setLabel(this.element, title);
    if (actionId) {
      Tooltip.installWithActionBinding(this.element, title, actionId);
    } else {
      Tooltip.install(this.element, title);
    }
  }

  setEnabled(enabled: boolean): void {
    if (this.enabled !== enabled) {
      this.enabled = enabled;
      this.applyEnabledState(enabled && (this.toolbar?.isEnabled() ?? true));
    }
  }

  applyEnabledState(enabled: boolean): void {
    (this.element as HTMLElement & {disabled?: boolean}).disabled = !enabled;
  }

  visible(): boolean {
    return this.#isVisible;
  }

  setVisible(visible: boolean): void {
    if (this.#isVisible === visible) {
      return;
    }
    this.#isVisible = visible;
    this.element.classList.toggle('hidden', !visible);
    if (!(this instanceof ToolbarSeparator)) {
      this.toolbar?.hideSeparatorDupes();
    }
  }

  setCompactLayout(_compact: boolean): void {}
}

export interface CompactLayoutEvents {
  CompactLayoutUpdated: boolean;
}

/** An item whose owner draws it smaller when the toolbar is short of room. */
export class ToolbarItemWithCompactLayout extends ToolbarItem<CompactLayoutEvents> {
  override setCompactLayout(compact: boolean): void {
    this.dispatchEventToListeners('CompactLayoutUpdated', compact);
  }
}

export class ToolbarText extends ToolbarItem {
  constructor(text = '') {
    const element = document.createElement('div');
    element.className = 'toolbar-text';
    super(element);
    this.setText(text);
  }

  text(): string {
    return this.element.textContent ?? '';
  }

  setText(text: string): void {
    this.element.textContent = text;
  }
}

/** A thin line, or a spacer that takes all free room. */
export class ToolbarSeparator extends ToolbarItem {
  constructor(spacer = false) {
    const element = document.createElement('div');
    element.className = spacer ? 'toolbar-spacer' : 'toolbar-divider';
    super(element);
  }
}

export interface ToolbarButtonEvents {
  Click: Event;
}

export class ToolbarButton extends ToolbarItem<ToolbarButtonEvents, Button> {
  #text = '';
  #adorner?: HTMLElement;

  constructor(title: string, glyph?: string, text?: string, jslogContext?: string, button?: Button) {
    const element = button ?? new Button();
    super(element);
    if (!button) {
      // The icon is set first, because some variants throw without one.
      element.iconName = glyph;
      element.variant = glyph && !text ? 'icon' : 'text';
      element.reducedFocusRing = !(glyph && !text);
    }
    element.classList.add('toolbar-button');
    element.addEventListener('click', event => this.clicked(event));
    if (text || !button) {
      this.#text = text ?? '';
      element.textContent = this.#text;
    }
    if (jslogContext) {
      element.jslogContext = jslogContext;
    }
    this.setTitle(title);
  }

  focus(): void {
    this.element.focus();
  }

  checked(checked: boolean): void {
    this.element.checked = checked;
  }

  toggleOnClick(toggleOnClick: boolean): void {
    this.element.toggleOnClick = toggleOnClick;
  }

  isToggled(): boolean {
    return this.element.toggled;
  }

  toggled(toggled: boolean): void {
    this.element.toggled = toggled;
  }

  setToggleType(type: ToggleType): void {
    this.element.toggleType = type;
  }

  setLongClickable(longClickable: boolean): void {
    this.element.longClickable = longClickable;
  }

  setSize(size: Size): void {
    this.element.size = size;
  }

  setReducedFocusRing(): void {
    this.element.reducedFocusRing = true;
  }

  setText(text: string): void {
    if (this.#text !== text) {
      this.#text = text;
      this.element.variant = 'text';
      this.element.reducedFocusRing = true;
      this.element.textContent = text;
    }
  }

  /** An element in front of the text; it replaces the one before. */
  setAdorner(adorner: HTMLElement): void {
    if (this.#adorner) {
      this.#adorner.replaceWith(adorner);
    } else {
      this.element.prepend(adorner);
    }
    this.#adorner = adorner;
  }

  setGlyph(iconName: string): void {
    this.element.iconName = iconName;
  }

  setToggledIcon(iconName: string): void {
    this.element.toggledIconName = iconName;
    this.element.variant = 'icon_toggle';
  }

  setBackgroundImage(url: string): void {
    this.element.style.background = `url(${JSON.stringify(url)}) center / 20px no-repeat`;
  }

  setSecondary(): void {
    this.element.classList.add('toolbar-button-secondary');
  }

  setDarkText(): void {
    this.element.classList.add('dark-text');
  }

  clicked(event: Event): void {
    if (this.enabled) {
      this.dispatchEventToListeners('Click', event);
      event.consume();
    }
  }
}

export class ToolbarToggle extends ToolbarButton {
  constructor(title: string, glyph?: string, toggledGlyph?: string, jslogContext?: string, toggleOnClick?: boolean) {
    super(title, glyph, '');
    this.setToggledIcon(toggledGlyph || glyph || '');
    this.setToggleType('primary-toggle');
    this.toggled(false);
    if (jslogContext) {
      this.element.setAttribute('jslog', `${VisualLogging.toggle().track({click: true}).context(jslogContext)}`);
    }
    if (toggleOnClick !== undefined) {
      this.setToggleOnClick(toggleOnClick);
    }
  }

  setToggleOnClick(toggleOnClick: boolean): void {
    this.toggleOnClick(toggleOnClick);
  }

  setToggled(toggled: boolean): void {
    this.toggled(toggled);
  }

  setChecked(checked: boolean): void {
    this.checked(checked);
  }

  enableToggleWithRedColor(): void {
    this.setToggleType('red-toggle');
  }
}

export class ToolbarSettingToggle extends ToolbarToggle {
  readonly #defaultTitle: string;
  readonly #setting: Setting<boolean>;
  #willAnnounce = false;

  constructor(setting: Setting<boolean>, glyph: string, title: string, toggledGlyph?: string, jslogContext?: string) {
    super(title, glyph, toggledGlyph, jslogContext);
    this.#defaultTitle = title;
    this.#setting = setting;
    setting.addChangeListener(this.settingChanged, this);
    this.setToggled(setting.get());
  }

  settingChanged(): void {
    const toggled = this.#setting.get();
    this.setToggled(toggled);
    this.setTitle(this.#defaultTitle);
    if (this.#willAnnounce) {
      this.#willAnnounce = false;
      ARIAUtils.alert(i18nString(toggled ? UIStrings.pressed : UIStrings.notPressed));
    }
  }

  override clicked(event: Event): void {
    if (this.enabled) {
      this.#willAnnounce = true;
      this.#setting.set(this.isToggled());
    }
    super.clicked(event);
  }
}

/** Opens a menu below itself: by a click, or after being held down for a moment. */
export class ToolbarMenuButton extends ToolbarItem<ToolbarButtonEvents, HTMLButtonElement | Button> {
  readonly #fillMenu: (menu: ContextMenu) => void;
  readonly #useSoftMenu: boolean;
  readonly #keepOpen: boolean;
  readonly #iconName?: string;
  #textElement?: HTMLElement;
  #text = '';
  #adorner?: HTMLElement;
  #triggerDelay = 200;
  #triggerTimer?: number;

  constructor(
    fillMenu: (menu: ContextMenu) => void,
    isIconDropdown = false,
    useSoftMenu = false,
    jslogContext?: string,
    iconName?: string,
    keepOpen = false,
  ) {
    const element = iconName ? new Button() : document.createElement('button');
    super(element);
    if (element instanceof Button) {
      element.data = {variant: 'icon', iconName};
    } else {
      element.type = 'button';
    }
    this.#fillMenu = fillMenu;
    this.#useSoftMenu = useSoftMenu;
    this.#keepOpen = keepOpen;
    this.#iconName = iconName;
    element.classList.add('toolbar-button');
    if (!isIconDropdown) {
      element.classList.add('toolbar-has-dropdown');
      if (!iconName) {
        element.append(Icon.create('triangle-down', 'toolbar-dropdown-arrow'));
      }
    }
    ARIAUtils.markAsMenuButton(element);
    if (jslogContext) {
      element.setAttribute('jslog', `${VisualLogging.dropDown(jslogContext).track({click: true})}`);
    }
    element.addEventListener('mousedown', event => this.#pressed(event as MouseEvent));
    element.addEventListener('click', event => {
      this.#cancelTrigger();
      this.#openMenu(event);
    });
  }

  setText(text: string): void {
    if (this.#iconName || this.#text === text) {
      return;
    }
    this.#text = text;
    if (!this.#textElement) {
      this.#textElement = document.createElement('div');
      this.#textElement.className = 'toolbar-text hidden';
      this.element.insertBefore(this.#textElement, this.element.querySelector('.toolbar-dropdown-arrow'));
    }
    this.#textElement.textContent = text;
    this.#textElement.classList.toggle('hidden', !text);
  }

  setAdorner(adorner: HTMLElement): void {
    if (this.#iconName) {
      return;
    }
    if (this.#adorner) {
      this.#adorner.replaceWith(adorner);
    } else {
      this.element.prepend(adorner);
    }
    this.#adorner = adorner;
  }

  setDarkText(): void {
    this.element.classList.add('dark-text');
  }

  /** Lets the text be cut when the row is short. */
  turnShrinkable(): void {
    this.element.classList.add('toolbar-has-dropdown-shrinkable');
  }

  /** How long, in milliseconds, the button is held down until the menu opens. */
  setTriggerDelay(delay: number): void {
    this.#triggerDelay = delay;
  }

  #pressed(event: MouseEvent): void {
    if (this.enabled && event.buttons === 1) {
      this.#triggerTimer ??= window.setTimeout(() => {
        this.#cancelTrigger();
        this.#openMenu(event);
      }, this.#triggerDelay);
    }
  }

  #cancelTrigger(): void {
    window.clearTimeout(this.#triggerTimer);
    this.#triggerTimer = undefined;
  }

  #openMenu(event: Event): void {
    const {left, top} = this.element.getBoundingClientRect();
    const collapse = (): void => this.element.removeAttribute('aria-expanded');
    const menu = new ContextMenu(event, {
      useSoftMenu: this.#useSoftMenu,
      keepOpen: this.#keepOpen,
      x: left,
      y: top + this.element.offsetHeight,
      // Delayed, because otherwise the press that closes the menu would open it again.
      onSoftMenuClosed: () => window.setTimeout(collapse, 50),
    });
    this.#fillMenu(menu);
    ARIAUtils.setExpanded(this.element, true);
    void menu.show().finally(() => {
      // A menu without items, or one replaced by another menu, sends no closing event.
      if (!menu.getItems().length && !menu.isHostedMenuOpen()) {
        collapse();
      }
    });
  }
}

export class ToolbarComboBox extends ToolbarItem<object, HTMLSelectElement> {
  constructor(
    changeHandler: ((event: Event) => void) | null,
    title: string,
    className?: string,
    jslogContext?: string,
    element = document.createElement('select'),
  ) {
    super(element);
    if (changeHandler) {
      element.addEventListener('change', changeHandler);
    }
    this.setTitle(title);
    if (className) {
      element.classList.add(...className.split(/\s+/));
    }
    if (jslogContext) {
      element.setAttribute('jslog', `${VisualLogging.dropDown().track({change: true}).context(jslogContext)}`);
    }
  }

  size(): number {
    return this.element.options.length;
  }

  options(): HTMLOptionElement[] {
    return [...this.element.options];
  }

  addOption(option: HTMLOptionElement): void {
    this.element.append(option);
  }

  createOption(label: string, value?: string, jslogContext?: string): HTMLOptionElement {
    const option = document.createElement('option');
    option.text = label;
    if (value !== undefined) {
      option.value = value;
    }
    const context = jslogContext ?? (value ? toKebabCase(value) : undefined);
    option.setAttribute('jslog', `${VisualLogging.item(context).track({click: true})}`);
    this.addOption(option);
    return option;
  }

  override applyEnabledState(enabled: boolean): void {
    super.applyEnabledState(enabled);
    this.element.disabled = !enabled;
  }

  removeOption(option: HTMLOptionElement): void {
    option.remove();
  }

  removeOptions(): void {
    this.element.replaceChildren();
  }

  selectedOption(): HTMLOptionElement | null {
    return this.element.options[this.element.selectedIndex] ?? null;
  }

  select(option: HTMLOptionElement): void {
    this.element.selectedIndex = this.options().indexOf(option);
  }

  setSelectedIndex(index: number): void {
    this.element.selectedIndex = index;
  }

  selectedIndex(): number {
    return this.element.selectedIndex;
  }

  setMaxWidth(width: number): void {
    this.element.style.maxWidth = `${width}px`;
  }

  setMinWidth(width: number): void {
    this.element.style.minWidth = `${width}px`;
  }
}

export interface ToolbarOption {
  value: string;
  label: string;
}

export class ToolbarSettingComboBox extends ToolbarComboBox {
  #options: readonly ToolbarOption[] = [];
  readonly #setting: Setting<string>;
  #isWriting = false;

  constructor(options: readonly ToolbarOption[], setting: Setting<string>, accessibleTitle: string) {
    super(null, accessibleTitle, undefined, setting.name);
    this.#setting = setting;
    setting.addChangeListener(() => {
      if (!this.#isWriting) {
        this.#selectValue(setting.get());
      }
    });
    this.element.addEventListener('change', () => {
      this.#isWriting = true;
      setting.set(this.value());
      this.#isWriting = false;
    });
    this.setOptions(options);
  }

  setOptions(options: readonly ToolbarOption[]): void {
    this.#options = options;
    this.removeOptions();
    for (const {label, value} of options) {
      this.createOption(label, value);
    }
    this.#selectValue(this.#setting.get());
  }

  value(): string {
    return this.#options[this.selectedIndex()].value;
  }

  #selectValue(value: string): void {
    const index = this.#options.findIndex(option => option.value === value);
    if (index >= 0) {
      this.setSelectedIndex(index);
    }
  }
}

export class ToolbarCheckbox extends ToolbarItem<object, CheckboxLabel> {
  readonly inputElement: HTMLInputElement;

  constructor(text: string, tooltip?: string, listener?: (event: MouseEvent) => void, jslogContext?: string) {
    super(CheckboxLabel.create(text, undefined, undefined, jslogContext));
    this.inputElement = this.element.checkboxElement;
    if (tooltip) {
      Tooltip.install(this.inputElement, tooltip);
      Tooltip.install(this.element.textElement, tooltip);
    }
    if (listener) {
      this.inputElement.addEventListener('click', listener);
    }
  }

  checked(): boolean {
    return this.inputElement.checked;
  }

  setChecked(checked: boolean): void {
    this.inputElement.checked = checked;
  }

  setIndeterminate(indeterminate: boolean): void {
    this.inputElement.indeterminate = indeterminate;
  }

  override applyEnabledState(enabled: boolean): void {
    super.applyEnabledState(enabled);
    this.inputElement.disabled = !enabled;
  }
}

export class ToolbarSettingCheckbox extends ToolbarCheckbox {
  constructor(setting: Setting<boolean>, tooltip?: string, alternateTitle?: string) {
    super(alternateTitle || setting.title(), tooltip, undefined, setting.name);
    bindCheckbox(this.inputElement, setting);
  }
}

customElements.define('rorezuvu-toolbar', Toolbar);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-toolbar': Toolbar;
  }
}

/*
 * Draws a menu from item descriptors in a glass pane and reports the id of the chosen item to the
 * callback given to the constructor. show() builds a row per item and records in a WeakMap what
 * the row stands for; the mouse and key listeners read that record to highlight, open a sub-menu
 * or select. A sub-menu is another instance of the same class that points back to its parent, so
 * closing and selecting work along the chain of open menus. Choosing an item closes the chain from
 * the root before the callback runs, unless the menu was made to stay open.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ElementFocusRestorer} from '#ui/legacy/dom/ElementHelpers.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {MenuItemDescriptor} from './ContextMenu.ts';
import styles from './softContextMenu.css?inline';

const UIStrings = {
  checked: 'checked',
  unchecked: 'unchecked',
  previewFeature: 'Preview feature',
  /** Label, shortcut and state of a menu item, as a screen reader says them. */
  sSS: '{PH1}, {PH2}, {PH3}',
  /** Label and shortcut, or label and state. */
  sS: '{PH1}, {PH2}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/SoftContextMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Milliseconds the pointer has to stay on a row before its sub-menu opens, so that sweeping across
 * the menu doesn't open one after another.
 */
const SUB_MENU_DELAY = 150;
const HIGHLIGHT_CLASSES = ['soft-context-menu-item-mouse-over', 'force-white-icons'];

/**
 * What a row does when used: one with subItems opens a sub-menu, one with actionId reports it, and
 * one with customElement leaves Enter and Space to that control. subMenuTimer is set only while a
 * delayed opening is pending.
 */
interface ItemDetails {
  actionId?: number;
  isSeparator?: boolean;
  customElement?: HTMLElement;
  subItems?: MenuItemDescriptor[];
  subMenuTimer?: number;
}

/** A context menu drawn inside the page. Its sub-menus are further menus beside their item. */
export class SoftContextMenu {
  readonly #items: MenuItemDescriptor[];
  readonly #onSelect: (id: number) => void;
  /**
   * When set, choosing an item toggles its check mark and leaves the menu open. Sub-menus are
   * created with false, so a choice made in one closes the whole chain.
   */
  readonly #keepOpen: boolean;
  readonly #parent?: SoftContextMenu;
  /**
   * Sub-menus are created without this callback, so only the menu that the caller made reports its
   * closing.
   */
  readonly #onClose?: () => void;
  readonly #loggableParent?: Element | null;
  readonly #details = new WeakMap<Element, ItemDetails>();
  #document: Document | null = null;
  #glassPane: GlassPane | null = null;
  #menuElement: HTMLElement | null = null;
  #focusRestorer: ElementFocusRestorer | null = null;
  /**
   * The arrow keys go on from this row. It is changed in #highlight alone, which keeps classes,
   * focus and timers in step with it.
   */
  #highlighted: HTMLElement | null = null;
  #openSubMenu: SoftContextMenu | null = null;
  /**
   * The row that #openSubMenu belongs to, kept so that the sub-menu's discard() can mark it as
   * collapsed.
   */
  #openSubMenuItem: HTMLElement | null = null;
  #containerObserver: ResizeObserver | null = null;
  #focusesFirstItem = true;

  constructor(
    items: MenuItemDescriptor[],
    onSelect: (id: number) => void,
    keepOpen: boolean,
    parent?: SoftContextMenu,
    onClose?: () => void,
    loggableParent?: Element | null,
  ) {
    this.#items = items;
    this.#onSelect = onSelect;
    this.#keepOpen = keepOpen;
    this.#parent = parent;
    this.#onClose = onClose;
    this.#loggableParent = loggableParent;
  }

  getItems(): MenuItemDescriptor[] {
    return this.#items;
  }

  /** Whether the first item is highlighted when the menu shows, as keyboard users expect. */
  setFocusOnTheFirstItem(focus: boolean): void {
    this.#focusesFirstItem = focus;
  }

  root(): SoftContextMenu {
    return this.#parent?.root() ?? this;
  }

  /** Shows the menu below (a sub-menu: to the right of) the box, or on the other side where there is more room. */
  show(document: Document, anchorBox: AnchorBox): void {
    if (!this.#items.length) {
      return;
    }
    this.#document = document;
    const glassPane = new GlassPane();
    this.#glassPane = glassPane;
    // While a sub-menu is open the pointer must still reach the rows of the menu beside it,
    // because moving onto another of them closes the sub-menu.
    glassPane.setPointerEventsBehavior(this.#parent ? 'PierceGlassPane' : 'BlockedByGlassPane');
    glassPane.registerRequiredCSS(styles);
    glassPane.setContentAnchorBox(anchorBox);
    glassPane.setSizeBehavior('MeasureContent');
    glassPane.setMarginBehavior('NoMargin');
    glassPane.setAnchorBehavior(this.#parent ? 'PreferRight' : 'PreferBottom');

    const menuElement = glassPane.contentElement.createChild('div', 'soft-context-menu');
    this.#menuElement = menuElement;
    menuElement.tabIndex = -1;
    ARIAUtils.markAsMenu(menuElement);
    const keydown = 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Enter|Space|Escape';
    menuElement.setAttribute('jslog', `${VisualLogging.menu().track({resize: true, keydown}).parent('mapped')}`);
    if (this.#loggableParent) {
      VisualLogging.setMappedParent(menuElement, this.#loggableParent as HTMLElement);
    }
    menuElement.addEventListener('mouseup', event => event.consume());
    menuElement.addEventListener('keydown', event => this.#onKeyDown(event));
    // One checkbox among the items is enough to give each row that isn't a separator a checkmark
    // icon, whether or not it has a state of its own.
    const hasCheckbox = this.#items.some(({type}) => type === 'checkbox');
    menuElement.append(...this.#items.map(item => this.#createElement(item, hasCheckbox)));

    glassPane.show(document);
    this.#focusRestorer = new ElementFocusRestorer(menuElement);
    // Only the root watches for presses elsewhere and for a resized container. Closing the root
    // closes the sub-menus with it, so they need no listeners of their own.
    if (!this.#parent) {
      document.body.addEventListener('mousedown', this.#onOutsidePress);
      this.#discardWhenResized(GlassPane.container(document));
      // Has to come after glassPane.show(): highlighting focuses the row, and an element outside
      // the document can't take the focus.
      if (this.#focusesFirstItem) {
        this.highlightFirstItem();
      }
    }
  }

  /** Closes this menu and those below it. */
  discard(): void {
    // Closes from the innermost menu outwards. Each sub-menu clears its parent's #openSubMenu on
    // the way, so the field needs no reset here.
    this.#openSubMenu?.discard();
    this.#focusRestorer?.restore();
    this.#focusRestorer = null;
    this.#cancelSubMenuTimer(this.#highlighted);
    if (this.#glassPane) {
      this.#glassPane.hide();
      this.#glassPane = null;
      this.#containerObserver?.disconnect();
      this.#document?.body.removeEventListener('mousedown', this.#onOutsidePress);
    }
    // Private fields are open to other instances of the same class, which lets a sub-menu tidy up
    // its parent. Without this the parent could open no further sub-menu, as #showSubMenu() gives
    // up while #openSubMenu is set.
    if (this.#parent) {
      this.#parent.#openSubMenu = null;
      if (this.#parent.#openSubMenuItem) {
        ARIAUtils.setExpanded(this.#parent.#openSubMenuItem, false);
        this.#parent.#openSubMenuItem = null;
      }
    }
    this.#onClose?.();
  }

  /**
   * Changes the descriptor first, because the label is worked out from it and because the next
   * show() reads the state from there.
   */
  setChecked(item: MenuItemDescriptor, checked: boolean): void {
    item.checked = checked;
    const element = this.#menuElement?.querySelector<HTMLElement>(`:scope > [data-action-id="${item.id}"]`);
    if (element) {
      element.toggleAttribute('checked', checked);
      // The type is forced to checkbox because a menu that stays open toggles whichever item is
      // chosen, and accessibleLabel() mentions a state for that type only.
      ARIAUtils.setLabel(element, accessibleLabel({...item, type: 'checkbox'}));
    }
  }

  #createElement(item: MenuItemDescriptor, hasCheckbox: boolean): HTMLElement {
    if (item.type === 'separator') {
      const separator = this.#document!.createElement('div');
      separator.className = 'soft-context-menu-separator';
      separator.createChild('div', 'separator-line');
      this.#details.set(separator, {isSeparator: true});
      return separator;
    }
    const element = this.#document!.createElement('div');
    element.className = 'soft-context-menu-item';
    // With -1 the row can be focused by script but stays out of the Tab order.
    element.tabIndex = -1;
    if (item.type === 'subMenu') {
      this.#fillSubMenuItem(element, item, hasCheckbox);
    } else {
      this.#fillItem(element, item, hasCheckbox);
    }
    return element;
  }

  #fillItem(element: HTMLElement, item: MenuItemDescriptor, hasCheckbox: boolean): void {
    const details: ItemDetails = {actionId: item.id};
    this.#details.set(element, details);
    ARIAUtils.markAsMenuItem(element);
    element.toggleAttribute('checked', Boolean(item.checked));
    if (item.id !== undefined) {
      element.setAttribute('data-action-id', String(item.id));
    }
    if (hasCheckbox) {
      element.append(Icon.create('checkmark', 'checkmark'));
    }
    if (item.tooltip) {
      Tooltip.install(element, item.tooltip);
    }
    if (item.jslogContext && !item.element?.hasAttribute('jslog')) {
      const builder = item.type === 'checkbox' ? VisualLogging.toggle : VisualLogging.action;
      element.setAttribute('jslog', `${builder().track({click: true}).context(item.jslogContext)}`);
    }
    // A row that consists of a custom element gets no shortcut, no hover highlighting and no
    // select listeners, so the control inside has to deal with the mouse itself. An item with both
    // a label and an element goes on as a normal item.
    if (item.element && !item.label) {
      element.createChild('div', 'soft-context-menu-custom-item').append(item.element);
      if (item.element.classList.contains('location-menu')) {
        // Screen readers read the row's label instead of the controls in it.
        ARIAUtils.setLabel(element, item.element.ariaLabel || '');
        item.element.ariaLabel = '';
      }
      details.customElement = item.element;
      return;
    }
    appendLabel(element, item);
    if (item.element) {
      element.append(item.element);
    }
    element.createChild('span', 'soft-context-menu-shortcut').textContent = item.shortcut ?? '';
    // Only an explicit false disables an item; a missing value leaves it enabled. The arrow keys
    // go by this class when they skip rows.
    element.classList.toggle('soft-context-menu-disabled', item.enabled === false);
    ARIAUtils.setLabel(element, accessibleLabel(item));
    // The press must not reach the root's listener on the body, which would close the menu before
    // the release could select anything.
    element.addEventListener('mousedown', event => event.consume(true));
    element.addEventListener('mouseup', event => {
      this.#triggerAction(element, event);
      void VisualLogging.logClick(element, event);
      event.consume();
    });
    this.#followPointer(element);
  }

  #fillSubMenuItem(element: HTMLElement, item: MenuItemDescriptor, hasCheckbox: boolean): void {
    this.#details.set(element, {subItems: item.subItems ?? []});
    ARIAUtils.markAsMenuItemSubMenu(element);
    ARIAUtils.setExpanded(element, false);
    if (hasCheckbox) {
      const checkmark = Icon.create('checkmark', 'checkmark');
      checkmark.classList.add('soft-context-menu-item-checkmark');
      element.append(checkmark);
    }
    appendLabel(element, item);
    element.append(Icon.create('keyboard-arrow-right', 'soft-context-menu-item-submenu-arrow'));
    if (item.jslogContext) {
      element.setAttribute('jslog', `${VisualLogging.item(item.jslogContext)}`);
    }
    element.addEventListener('mousedown', event => event.consume(true));
    element.addEventListener('mouseup', event => {
      this.#triggerAction(element, event);
      event.consume();
    });
    this.#followPointer(element);
  }

  #followPointer(element: HTMLElement): void {
    // This event also bubbles up from the children of the row; #highlight ignores the repeats.
    element.addEventListener('mouseover', () => this.#highlight(element, true));
    element.addEventListener('mouseleave', ({relatedTarget}) => {
      // Moving the pointer into the open sub-menu must not close it.
      if (!this.#openSubMenu || !relatedTarget || relatedTarget === this.#menuElement) {
        this.#highlight(null, false);
      }
    });
  }

  /**
   * Serves the mouse as well as Enter and Space, and takes one of three ways: open the sub-items,
   * toggle and report while staying open, or close the whole chain and then report.
   */
  #triggerAction(element: HTMLElement, event: Event): void {
    const details = this.#details.get(element);
    if (!details || details.subItems) {
      if (details) {
        this.#showSubMenu(element);
      }
      event.consume();
      return;
    }
    if (this.#keepOpen) {
      event.consume(true);
      // The first check keeps an item without an id from matching a row without one, as both would
      // be undefined.
      const item = this.#items.find(({id}) => id !== undefined && id === details.actionId);
      if (item?.id !== undefined) {
        // Toggled before the callback, which therefore finds the new state in the item. A missing
        // state counts as unchecked, so the first choice checks it.
        this.setChecked(item, !item.checked);
        this.#onSelect(item.id);
      }
      return;
    }
    // Closing comes first, so onClose runs before onSelect, and restoring the focus can't undo
    // what the callback does with it.
    this.root().discard();
    event.consume(true);
    const {actionId} = details;
    if (actionId !== undefined) {
      // Makes the row good for one use: a second event on it finds no id and selects nothing.
      delete details.actionId;
      this.#onSelect(actionId);
    }
  }

  #showSubMenu(element: HTMLElement): void {
    // Opening by key or click makes a pending hover timer pointless. When the timer itself called,
    // this drops its spent handle.
    this.#cancelSubMenuTimer(element);
    const subItems = this.#details.get(element)?.subItems;
    if (this.#openSubMenu || !this.#document || !this.#glassPane || !subItems) {
      return;
    }
    this.#openSubMenuItem = element;
    ARIAUtils.setExpanded(element, true);
    this.#openSubMenu = new SoftContextMenu(subItems, this.#onSelect, false, this);
    const anchorBox = element.boxInWindow();
    // Lines the first item of the sub-menu up with this one, overlapping a little.
    anchorBox.y -= 9;
    // A row at x 50, y 100, 200 wide and 20 high ends up as x 53, y 91, 194 wide and 38 high. Its
    // right edge moves from 250 to 247 and its left one from 50 to 53, so there are 3 pixels of
    // overlap on either side.
    anchorBox.x += 3;
    anchorBox.width -= 6;
    anchorBox.height += 18;
    this.#openSubMenu.show(this.#document, anchorBox);
  }

  #cancelSubMenuTimer(element: HTMLElement | null): void {
    const details = element && this.#details.get(element);
    if (details) {
      window.clearTimeout(details.subMenuTimer);
      // The handle has to go as well, since #highlight starts a timer only where none is recorded.
      delete details.subMenuTimer;
    }
  }

  #highlight(element: HTMLElement | null, opensSubMenu: boolean): void {
    // Coming back from a sub-menu to the row it belongs to ends here, which keeps that sub-menu
    // open.
    if (this.#highlighted === element) {
      return;
    }
    // Comes before focus() below: closing the sub-menu restores the earlier focus, which would
    // otherwise be taken from the new row.
    this.#openSubMenu?.discard();
    if (this.#highlighted) {
      this.#highlighted.classList.remove(...HIGHLIGHT_CLASSES);
      this.#cancelSubMenuTimer(this.#highlighted);
    }
    this.#highlighted = element;
    if (element) {
      element.classList.add(...HIGHLIGHT_CLASSES);
      const details = this.#details.get(element);
      const customElement = details?.customElement;
      // A custom control takes the focus itself, so that keys go to it. For a location-menu the
      // row is focused instead, and #onKeyDown passes ArrowRight on.
      (customElement && !customElement.classList.contains('location-menu') ? customElement : element).focus();
      if (opensSubMenu && details?.subItems && details.subMenuTimer === undefined) {
        details.subMenuTimer = window.setTimeout(() => this.#showSubMenu(element), SUB_MENU_DELAY);
      }
    }
    if (this.#menuElement) {
      ARIAUtils.setActiveDescendant(this.#menuElement, element);
    }
  }

  /**
   * Lands on the first usable row only while nothing is highlighted; otherwise it moves on by one.
   * A parent calls it on a sub-menu that was opened by key.
   */
  private highlightFirstItem(): void {
    this.#highlightNext('nextElementSibling');
  }

  /**
   * Stops at the ends instead of going round: when no usable row follows, the highlight stays. If
   * Cut is followed by a separator, a disabled row and Paste, ArrowDown goes from Cut straight to
   * Paste. No timer is started, so walking over a row doesn't open its sub-menu.
   */
  #highlightNext(direction: 'previousElementSibling' | 'nextElementSibling'): void {
    const edge = direction === 'nextElementSibling' ? 'firstElementChild' : 'lastElementChild';
    let element = (this.#highlighted ? this.#highlighted[direction] : this.#menuElement?.[edge]) as HTMLElement | null;
    while (element && (this.#details.get(element)?.isSeparator || isDisabled(element))) {
      element = element[direction] as HTMLElement | null;
    }
    if (element) {
      this.#highlight(element, false);
    }
  }

  /**
   * The event is consumed at the end even for keys without a case. Only the early returns leave it
   * alone, for instance so that a custom control can act on Enter.
   */
  #onKeyDown(event: KeyboardEvent): void {
    const highlighted = this.#highlighted;
    const details = highlighted ? this.#details.get(highlighted) : undefined;
    switch (event.key) {
      case 'ArrowUp':
        this.#highlightNext('previousElementSibling');
        break;
      case 'ArrowDown':
        this.#highlightNext('nextElementSibling');
        break;
      case 'ArrowLeft':
        if (this.#parent) {
          this.#highlight(null, false);
          this.discard();
        }
        break;
      case 'ArrowRight':
        if (!highlighted) {
          return;
        }
        if (details?.subItems) {
          this.#showSubMenu(highlighted);
          this.#openSubMenu?.highlightFirstItem();
        } else if (details?.customElement?.classList.contains('location-menu')) {
          // The row has the focus, so the control wouldn't receive the key by itself. It gets a
          // new event because one that is still being dispatched can't be dispatched again.
          details.customElement.dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowRight'}));
          this.#highlight(null, false);
        }
        break;
      case 'Escape':
        this.discard();
        break;
      case 'Enter':
      case ' ':
        if (!highlighted || !details || details.customElement) {
          return;
        }
        void VisualLogging.logClick(highlighted, event);
        this.#triggerAction(highlighted, event);
        if (details.subItems) {
          this.#openSubMenu?.highlightFirstItem();
        }
        break;
    }
    event.consume(true);
  }

  /**
   * As an arrow function in a field it keeps its `this`, and show() and discard() add and remove
   * the very same function.
   */
  readonly #onOutsidePress = (event: MouseEvent): void => {
    // The first entry is the innermost element pressed, even inside an open shadow tree, where
    // event.target would name the host.
    const [target] = event.composedPath();
    for (let menu = this.#openSubMenu; menu; menu = menu.#openSubMenu) {
      if (menu.#menuElement === target) {
        return;
      }
    }
    this.discard();
    event.consume(true);
  };

  #discardWhenResized(container: HTMLElement): void {
    // When the body itself is the container, nothing is observed and a resize leaves the menu
    // open.
    if (container === container.ownerDocument.body) {
      return;
    }
    // The observer reports once when it begins to watch.
    const {offsetWidth, offsetHeight} = container;
    this.#containerObserver = new ResizeObserver(() => {
      if (container.offsetWidth !== offsetWidth || container.offsetHeight !== offsetHeight) {
        this.discard();
      }
    });
    this.#containerObserver.observe(container);
  }
}

function appendLabel(element: HTMLElement, {label = '', isExperimentalFeature}: MenuItemDescriptor): void {
  // append() inserts a string as text, so markup in a label is shown rather than parsed.
  element.append(label);
  if (isExperimentalFeature) {
    const icon = Icon.create('experiment', 'preview-icon');
    icon.title = i18nString(UIStrings.previewFeature);
    element.append(icon);
  }
}

function isDisabled(element: HTMLElement): boolean {
  return element.classList.contains('soft-context-menu-disabled');
}

/**
 * A checked checkbox "Wrap" with the shortcut "Ctrl+W" gives "Wrap, Ctrl+W, checked", and without
 * the shortcut "Wrap, checked". Other types never mention a state.
 */
function accessibleLabel({type, label = '', shortcut, checked}: MenuItemDescriptor): string {
  if (type !== 'checkbox') {
    return shortcut ? i18nString(UIStrings.sS, {PH1: label, PH2: shortcut}) : label;
  }
  const state = i18nString(checked ? UIStrings.checked : UIStrings.unchecked);
  return shortcut
    ? i18nString(UIStrings.sSS, {PH1: label, PH2: shortcut, PH3: state})
    : i18nString(UIStrings.sS, {PH1: label, PH2: state});
}

import type {DrawnItem, DrawnMenu, FromWindow, Key} from './messages.ts';

const HELD_MS = 150;
const FOCUS_MOVES_MS = 300;

const isMac = navigator.platform.startsWith('Mac');

/**
 * The window's menus. They never take the focus, so that "copy" still copies what is selected in the page. While a menu
 * is open, the program passes the keys on to it.
 */
export class MenuBar {
  readonly #bar: HTMLElement;
  readonly #tell: (message: FromWindow) => void;
  /** Covers the page while a menu is open, so that a click there only closes the menu. */
  readonly #cover = document.createElement('div');
  #menus: DrawnMenu[] = [];
  /** The indexes of the open menu and of its active item; -1 for none. */
  #open = -1;
  #active = -1;
  #titlePressedAt = 0;

  constructor(bar: HTMLElement, tell: (message: FromWindow) => void) {
    this.#bar = bar;
    this.#tell = tell;
    this.#cover.className = 'cover';
    this.#cover.hidden = true;
    this.#cover.addEventListener('pointerdown', () => this.close());
    bar.after(this.#cover);
    for (const element of [bar, this.#cover]) {
      element.addEventListener('mousedown', event => event.preventDefault());
    }
    bar.addEventListener('pointerdown', event => this.#pressed(event));
    bar.addEventListener('pointerup', event => this.#released(event));
    bar.addEventListener('pointermove', event => this.#moved(event));
    bar.addEventListener('pointerleave', () => this.#activate(-1));
    addEventListener('blur', () => this.closeWithoutFocus());
  }

  /** An open menu stays open and keeps its active item. */
  setMenus(menus: DrawnMenu[]): void {
    this.#menus = menus;
    this.#draw();
  }

  close(): void {
    this.#openMenu(-1);
  }

  /**
   * Closes the menu when another window gets the focus. When the focus moves between the bar and the page, neither has
   * it for a moment.
   */
  closeWithoutFocus(): void {
    setTimeout(() => {
      if (!document.hasFocus()) {
        this.close();
      }
    }, FOCUS_MOVES_MS);
  }

  /** Returns whether the key was used. */
  takeKey(key: Key): boolean {
    if (this.#open < 0) {
      if (key.key === 'F10' && !key.shiftKey && !key.ctrlKey) {
        this.#openMenu(0, 0);
        return true;
      }
      const item = this.#menus
        .flatMap(({items}) => items)
        .find(({enabled, accelerator}) => enabled && accelerator && isPressed(accelerator, key));
      this.#choose(item);
      return item !== undefined;
    }
    const {items} = this.#menus[this.#open];
    const step = (from: number, by: number) => {
      for (let i = 1; i <= items.length; i++) {
        const index = (from + i * by + 2 * items.length) % items.length;
        if (items[index].enabled) {
          return this.#activate(index);
        }
      }
    };
    const count = this.#menus.length;
    switch (key.key) {
      case 'ArrowDown':
        step(this.#active, 1);
        break;
      case 'ArrowUp':
        step(Math.max(this.#active, 0), -1);
        break;
      case 'Home':
        step(-1, 1);
        break;
      case 'End':
        step(0, -1);
        break;
      case 'ArrowRight':
        this.#openMenu((this.#open + 1) % count, 0);
        break;
      case 'ArrowLeft':
        this.#openMenu((this.#open + count - 1) % count, 0);
        break;
      case 'Enter':
      case ' ':
        this.#choose(items[this.#active]);
        break;
      case 'Escape':
      case 'F10':
      case 'Tab':
        this.close();
    }
    return true;
  }

  /** With `from`, the first enabled item from there on becomes active. */
  #openMenu(index: number, from?: number): void {
    const wasOpen = this.#open >= 0;
    this.#open = index;
    this.#active =
      from === undefined ? -1 : (this.#menus[index]?.items.findIndex(({enabled}, i) => i >= from && enabled) ?? -1);
    this.#draw();
    if (wasOpen !== index >= 0) {
      this.#cover.hidden = index < 0;
      this.#tell({type: 'menu', isOpen: index >= 0});
    }
  }

  #activate(index: number): void {
    if (this.#active !== index) {
      this.#active = index;
      for (const [i, element] of this.#bar.querySelectorAll('.items > *').entries()) {
        element.classList.toggle('active', i === index);
      }
      this.#bar.querySelector('.active')?.scrollIntoView({block: 'nearest'});
    }
  }

  #choose(item: DrawnItem | undefined): void {
    if (item?.enabled && item.id !== undefined) {
      this.close();
      this.#tell({type: 'item', id: item.id});
    }
  }

  /** The menu and the item under the pointer. */
  #at({target}: Event): {menu: number; item: number} {
    const element = target instanceof Element ? target : null;
    const indexOf = (selector: string) => {
      const found = element?.closest(selector);
      return found ? [...found.parentElement!.children].indexOf(found) : -1;
    };
    return {menu: indexOf('.menu'), item: indexOf('.items > *')};
  }

  #pressed(event: PointerEvent): void {
    this.#titlePressedAt = 0;
    if (event.button === 0 && !isInsideItems(event)) {
      const {menu} = this.#at(event);
      this.#titlePressedAt = event.timeStamp;
      this.#openMenu(menu === this.#open ? -1 : menu);
    }
  }

  /** Pressing on a title and releasing over an item chooses that item, like a click. */
  #released(event: PointerEvent): void {
    const {item} = this.#at(event);
    if (item >= 0 && event.timeStamp - this.#titlePressedAt > HELD_MS) {
      this.#choose(this.#menus[this.#open]?.items[item]);
    }
  }

  #moved(event: PointerEvent): void {
    if (this.#open < 0) {
      return;
    }
    const {menu, item} = this.#at(event);
    if (isInsideItems(event)) {
      this.#activate(this.#menus[this.#open].items[item]?.enabled ? item : -1);
    } else if (menu >= 0 && menu !== this.#open) {
      this.#openMenu(menu);
    }
  }

  #draw(): void {
    this.#bar.replaceChildren(
      ...this.#menus.map((menu, index) => {
        const isOpen = index === this.#open;
        const element = create('div', 'menu', {role: 'menuitem', 'aria-haspopup': 'menu', 'aria-expanded': isOpen});
        element.append(create('span', 'title', {}, menu.label));
        if (isOpen) {
          const items = create('div', 'items', {role: 'menu', 'aria-label': menu.label});
          items.append(...menu.items.map((item, i) => this.#drawItem(item, i === this.#active)));
          element.append(items);
        }
        return element;
      }),
    );
  }

  #drawItem(item: DrawnItem, isActive: boolean): HTMLElement {
    if (item.id === undefined) {
      return create('div', 'separator', {role: 'separator'});
    }
    const element = create('div', isActive ? 'item active' : 'item', {
      role: item.isRadio ? 'menuitemradio' : 'menuitem',
      'aria-disabled': !item.enabled,
      ...(item.isRadio && {'aria-checked': item.checked}),
    });
    element.append(
      create('span', 'label', {}, item.label),
      create('span', 'accelerator', {}, item.accelerator ? nameOf(item.accelerator) : ''),
    );
    return element;
  }
}

function isInsideItems({target}: Event): boolean {
  return target instanceof Element && target.closest('.items') !== null;
}

function create(tag: string, className: string, attributes: Record<string, unknown>, text = ''): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  for (const [name, value] of Object.entries(attributes)) {
    element.setAttribute(name, String(value));
  }
  return element;
}

/** Splits a shortcut such as "CmdOrCtrl+Shift+H" into the keys of this platform. */
function partsOf(accelerator: string): {modifiers: string[]; key: string} {
  const [, before, key] = /^((?:\w+\+)*)(.+)$/.exec(accelerator)!;
  const modifiers = before.split('+').filter(Boolean);
  return {modifiers: modifiers.map(name => (name === 'CmdOrCtrl' ? (isMac ? 'Cmd' : 'Ctrl') : name)), key};
}

function isPressed(accelerator: string, pressed: Key): boolean {
  const {modifiers, key} = partsOf(accelerator);
  const isKey =
    pressed.key.toLowerCase() === key.toLowerCase() ||
    pressed.code === `Key${key}` ||
    // "+" is on the "=" key and is pressed with or without Shift.
    (key === '+' && pressed.key === '=');
  return (
    isKey &&
    pressed.ctrlKey === modifiers.includes('Ctrl') &&
    pressed.metaKey === modifiers.includes('Cmd') &&
    pressed.altKey === modifiers.includes('Alt') &&
    (pressed.shiftKey === modifiers.includes('Shift') || key === '+')
  );
}

function nameOf(accelerator: string): string {
  const {modifiers, key} = partsOf(accelerator);
  const signs: Record<string, string> = {Ctrl: '⌃', Alt: '⌥', Shift: '⇧', Cmd: '⌘'};
  return isMac ? modifiers.map(name => signs[name]).join('') + key : [...modifiers, key].join('+');
}

/*
 * Makes a button the opener of a context menu. A press of the primary button starts a timer, a
 * click cancels it, and both ways end in #openMenu, which builds a new menu, lets the owner's
 * callback fill it and shows it under the button. The expanded state told to screen readers is set
 * on opening; it goes shortly after the menu reports its closing, or once showing has finished for
 * a menu that stayed without items.
 */
import {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ToolbarButtonEvents} from './ToolbarButton.ts';
import {ToolbarItem} from './ToolbarItem.ts';

/** Opens a menu below itself: by a click, or after being held down for a moment. */
export class ToolbarMenuButton extends ToolbarItem<ToolbarButtonEvents, HTMLButtonElement | Button> {
  /**
   * Called again for each opening, so the items can follow the state of that moment.
   */
  readonly #fillMenu: (menu: ContextMenu) => void;
  readonly #useSoftMenu: boolean;
  readonly #keepOpen: boolean;
  readonly #iconName?: string;
  #textElement?: HTMLElement;
  #text = '';
  #adorner?: HTMLElement;
  #triggerDelay = 200;
  #triggerTimer?: number;
  /**
   * The pending removal of `aria-expanded` after a menu has closed.
   */
  #collapseTimer?: number;

  constructor(
    fillMenu: (menu: ContextMenu) => void,
    isIconDropdown = false,
    useSoftMenu = false,
    jslogContext?: string,
    iconName?: string,
    keepOpen = false,
  ) {
    // Only the plain button holds a text, an arrow and an adorner; with an icon, `setText` and
    // `setAdorner` do nothing.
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
      // With no arrow in the button the reference is null, and the text goes to the end.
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
      // `??=` keeps a timer that already runs, so a second press doesn't start another. That is
      // why #cancelTrigger must set the field back to undefined: with an old id left in it, no
      // later press would start a timer.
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
    // The menu starts at the button's lower left corner: with left 100, top 40 and a height of 26
    // it opens at x 100, y 66.
    const {left, top} = this.element.getBoundingClientRect();
    const collapse = (): void => this.element.removeAttribute('aria-expanded');
    const menu = new ContextMenu(event, {
      useSoftMenu: this.#useSoftMenu,
      keepOpen: this.#keepOpen,
      x: left,
      y: top + this.element.offsetHeight,
      // Delayed, because otherwise the press that closes the menu would open it again.
      onSoftMenuClosed: () => (this.#collapseTimer = window.setTimeout(collapse, 50)),
    });
    // When the menu is opened again within the 50 ms, the timer of the previous one would
    // otherwise take `aria-expanded` away while the new menu is showing.
    window.clearTimeout(this.#collapseTimer);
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

/*
 * Wraps a button component as a toolbar item and passes the setters on to its element. A DOM click
 * goes through `clicked`, which emits it again as the item's own 'Click' event while the item is
 * enabled. The text is also kept in a private field, so that `setText` can tell a change from a
 * repeat.
 */
import {Button, type Size, type ToggleType} from '#ui/components/buttons/Button.ts';
import {ToolbarItem} from './ToolbarItem.ts';

export interface ToolbarButtonEvents {
  Click: Event;
}

export class ToolbarButton extends ToolbarItem<ToolbarButtonEvents, Button> {
  #text = '';
  #adorner?: HTMLElement;

  constructor(title: string, glyph?: string, text?: string, jslogContext?: string, button?: Button) {
    const element = button ?? new Button();
    super(element);
    // A button handed in keeps its own icon, variant and focus ring; the glyph is not used for it.
    if (!button) {
      // The icon is set first, because some variants throw without one.
      element.iconName = glyph;
      // A glyph without text gives 'icon' and the full focus ring. A glyph with text, or neither,
      // gives 'text' and the reduced ring.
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
    // An equal text also leaves the variant alone, so an icon button given an empty text stays an
    // icon button.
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
    // The quotes and escapes from JSON.stringify keep blanks and parentheses in the URL from
    // ending `url(...)` early.
    this.element.style.background = `url(${JSON.stringify(url)}) center / 20px no-repeat`;
  }

  setSecondary(): void {
    this.element.classList.add('toolbar-button-secondary');
  }

  setDarkText(): void {
    this.element.classList.add('dark-text');
  }

  clicked(event: Event): void {
    // While the item is disabled, the click is neither emitted nor consumed.
    if (this.enabled) {
      this.dispatchEventToListeners('Click', event);
      event.consume();
    }
  }
}

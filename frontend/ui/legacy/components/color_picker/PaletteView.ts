/*
 * Keeps the palettes by title, shows one of them as a row of cells, and turns presses and focus on
 * cells into colour choices for the owner. Palettes come in through addPalette(), the page's own
 * one later than the rest because its generator is asynchronous, and showPalette() rebuilds the
 * row. Edits of the custom palette by button, menu or drag end in #storeCustomColors(), which
 * saves the new list and shows it again. Cells and colours share their index, so the two must be
 * replaced together. The constructor only builds the elements; loadPalettes() has to follow.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Point} from '#ui/legacy/dom/Geometry.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {LongClickController} from '#ui/legacy/toolbar/LongClickController.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {MaterialPalette, MaterialPaletteShades, PAGE_COLORS_TITLE, type Palette} from './Palette.ts';
import {PaletteGenerator} from './PaletteGenerator.ts';

const UIStrings = {
  previewPalettes: 'Preview palettes',
  colorPalettes: 'Color Palettes',
  returnToColorPicker: 'Return to color picker',
  addToPalette: 'Add to palette',
  /** @example {#969696} PH1 */
  colorS: 'Color {PH1}',
  /** @example {#969696} PH1 */
  longclickOrLongpressSpaceToShow: 'Long-click or long-press space to show alternate shades of {PH1}',
  removeColor: 'Remove color',
  removeAllToTheRight: 'Remove all to the right',
  clearPalette: 'Clear palette',
  material: 'Material',
  custom: 'Custom',
  pageColors: 'Page colors',
  cssVariables: 'CSS Variables',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/color_picker/PaletteView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Palettes are stored by their English titles, so these are translated only for display. */
const SHOWN_TITLES: Readonly<Record<string, string | undefined>> = {
  [MaterialPalette.title]: UIStrings.material,
  Custom: UIStrings.custom,
  [PAGE_COLORS_TITLE]: UIStrings.pageColors,
  'CSS Variables': UIStrings.cssVariables,
};

/**
 * In pixels. #slotAt() divides by it without allowing for gaps, so the cells must be laid out at
 * exactly this pitch.
 */
const CELL_SIZE = 24;
/**
 * Shared by the row count, the vertical arrow keys and the drag slots, which would disagree if the
 * layout had another number of columns.
 */
const COLUMNS = 8;
const PREVIEW_CELLS = 5;
const FOCUS_STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
};

export interface PaletteViewOwner {
  /**
   * Receives the elements of the view, carries the class that shows the panel, and takes the focus
   * when a focused cell goes away, so it must be focusable.
   */
  readonly contentElement: HTMLElement;
  colorString(): string;
  paletteColorSelected(text: string, name: string | undefined, matchUserFormat: boolean): void;
  /**
   * Called only when the number of rows differs from that of the palette shown before.
   */
  paletteRowsChanged(): void;
  /** Keeps the picker open until the menu, which takes the focus, has closed. */
  keepOpenDuring(menuClosed: Promise<void>): void;
}

/** The palettes below the colour picker: one row of cells, the shades of a cell, and the list to choose a palette from. */
export class PaletteView {
  readonly #owner: PaletteViewOwner;
  readonly #palettes = new Map<string, Palette>();
  readonly #customSetting = Settings.instance().createSetting<Palette>('custom-color-palette', {
    title: 'Custom',
    colors: [],
    colorNames: [],
    mutable: true,
  });
  readonly #selectedSetting = Settings.instance().createSetting('selected-color-palette', PAGE_COLORS_TITLE);
  readonly #custom: Palette;
  readonly #row: HTMLElement;
  readonly #panel: HTMLElement;
  readonly #shades: HTMLElement;
  readonly #addButton = new ToolbarButton(i18nString(UIStrings.addToPalette), 'plus', undefined, 'add-color');
  readonly #bin = Icon.create('bin', 'delete-color-toolbar');
  #cells: HTMLElement[] = [];
  /**
   * Null until the first palette is shown, which loadPalettes() uses to tell whether a fallback is
   * needed.
   */
  #shown: Palette | null = null;
  #closeShades: (() => void) | null = null;
  /**
   * The hot spot is where the cell was grabbed, measured from its slot's corner.
   */
  #drag: {cell: HTMLElement; hotSpot: Point} | null = null;

  constructor(owner: PaletteViewOwner) {
    this.#owner = owner;
    const content = owner.contentElement;
    const container = content.createChild('div', 'spectrum-palette-container');
    this.#row = container.createChild('div', 'spectrum-palette');
    this.#row.addEventListener('contextmenu', event => this.#showContextMenu(event));
    this.#row.addEventListener('keydown', event => this.#moveFocus(event));
    installDragHandle(
      this.#row,
      event => this.#dragStart(event),
      event => this.#dragMove(event),
      event => this.#dragEnd(event),
      'default',
    );
    const switcher = createSwitcher(container, 'spectrum-palette-switcher', i18nString(UIStrings.previewPalettes), () =>
      this.togglePalettePanel(true),
    );
    switcher.setAttribute('jslog', `${VisualLogging.dropDown('palette-switcher').track({click: true})}`);
    this.#shades = content.createChild('div', 'palette-color-shades hidden');
    this.#shades.setAttribute('jslog', `${VisualLogging.paletteColorShades()}`);
    content.createChild('div', 'spectrum-overlay').addEventListener('click', () => this.togglePalettePanel(false));
    this.#panel = content.createChild('div', 'palette-panel');
    this.#panel.setAttribute('jslog', `${VisualLogging.section('palette-panel')}`);

    this.#addButton.element.classList.add('add-color-toolbar');
    this.#addButton.setSize('SMALL');
    // Keeps Enter on the button from listeners further out.
    this.#addButton.element.addEventListener('keydown', event => event.key === 'Enter' && event.consume());
    this.#addButton.addEventListener('Click', () => {
      // Storing rebuilds the cells and may move the focus to the content element, so the new last
      // cell is focused afterwards. That focus also selects its colour.
      this.#storeCustomColors([...this.#custom.colors, owner.colorString()]);
      this.#cells.at(-1)?.focus();
    });
    const stored = this.#customSetting.get();
    // A working copy, with an empty list where the stored value has no names.
    this.#custom = {...stored, colorNames: stored.colorNames ?? []};
  }

  loadPalettes(): void {
    this.addPalette(MaterialPalette);
    this.addPalette(this.#custom);
    new PaletteGenerator(palette => {
      if (palette.colors.length) {
        this.addPalette(palette);
      }
      // Nothing is shown yet if the selected palette hasn't been added or the page has no colours.
      // Page colours are then shown without changing the setting, so a selected palette that is
      // added later still takes over. Falling back to Material does store the choice.
      if (!this.#shown) {
        if (palette.colors.length) {
          this.showPalette(palette, true);
        } else {
          this.paletteSelected(MaterialPalette);
        }
      }
    });
  }

  addPalette(palette: Palette): void {
    this.#palettes.set(palette.title, palette);
    if (this.#selectedSetting.get() === palette.title) {
      this.showPalette(palette, true);
    }
  }

  paletteSelected(palette: Palette): void {
    this.#selectedSetting.set(palette.title);
    this.showPalette(palette, true);
  }

  rows(): number {
    // A mutable palette needs one more place for the add button: 8 custom colours make 9 places
    // and so 2 rows. An empty palette still takes one row.
    const count = this.#shown ? this.#shown.colors.length + Number(this.#shown.mutable) : 0;
    return Math.max(1, Math.ceil(count / COLUMNS));
  }

  showPalette(palette: Palette, animate: boolean): void {
    // Both values must be read before the palette and the cells change: rows() depends on #shown,
    // and a focused cell loses the focus when it is replaced.
    const rowsBefore = this.rows();
    const hadFocus = this.#row.hasFocus();
    this.#shown = palette;
    this.#cells = palette.colors.map((color, index) => {
      const cell = this.#createChoice(color, palette.colorNames[index], Boolean(palette.matchUserFormat));
      if (animate && index > 0) {
        // The delays spread over 100 ms whatever the number of colours; in a palette of 20, cell
        // 10 starts after 50 ms.
        fadeIn(cell, (100 * index) / palette.colors.length);
      }
      if (palette === MaterialPalette) {
        cell.classList.add('has-material-shades');
        cell.append(...[0, 1].map(() => createCell(color, 'spectrum-palette-color-shadow')));
        // Replaces the title and label that #createChoice() has just set.
        cell.title = cell.ariaLabel = i18nString(UIStrings.longclickOrLongpressSpaceToShow, {PH1: color});
        new LongClickController(cell, () => this.showLightnessShades(cell, color));
      }
      return cell;
    });
    // Only the first cell is a tab stop. The arrow keys reach the others, whose tabindex is -1.
    this.#cells[0]?.setAttribute('tabindex', '0');
    this.#row.replaceChildren(...this.#cells, ...(palette.mutable ? [this.#addButton.element, this.#bin] : []));
    if (hadFocus) {
      this.#owner.contentElement.focus();
    }
    // Choosing a palette in the panel closes it this way; with the panel closed already the call
    // does nothing.
    this.togglePalettePanel(false);
    if (this.rows() !== rowsBefore) {
      this.#owner.paletteRowsChanged();
    }
  }

  #createChoice(color: string, name: string | undefined, matchUserFormat: boolean): HTMLElement {
    const cell = createCell(color);
    cell.title = name || color;
    cell.ariaLabel = i18nString(UIStrings.colorS, {PH1: color});
    cell.tabIndex = -1;
    ARIAUtils.markAsButton(cell);
    cell.setAttribute(
      'jslog',
      `${VisualLogging.item().track({click: true, drag: true, keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Escape|Tab'})}`,
    );
    // Moving through the cells by keyboard selects each colour on the way. The pointerdown
    // listener is needed as well, because it runs before the mousedown that hides the column of
    // shades and keeps the focus from it. One press can report the same colour twice.
    for (const type of ['pointerdown', 'focus']) {
      cell.addEventListener(type, () => this.#owner.paletteColorSelected(color, name, matchUserFormat));
    }
    return cell;
  }

  #moveFocus(event: KeyboardEvent): void {
    const step = FOCUS_STEPS[event.key];
    if (step) {
      const children = [...this.#row.children] as HTMLElement[];
      // Down from child 3 goes to child 11. A step that leads outside the row moves nothing, but
      // the key is still consumed.
      children[children.indexOf(event.target as HTMLElement) + step]?.focus();
      event.consume(true);
    }
  }

  showLightnessShades(cell: HTMLElement, color: string): void {
    // There is one column for all cells, so the previous cell must give it up first. A repeated
    // close has no further effect on the listeners or classes.
    this.#closeShades?.();
    const column = this.#shades;
    const shades = MaterialPaletteShades.get(color) ?? [];
    column.replaceChildren();
    for (const [index, shade] of shades.entries()) {
      const choice = this.#createChoice(shade, shade, false);
      fadeIn(choice, (200 * index) / shades.length + 100);
      // The shades come lightest first, so prepending puts the darkest on top and the lightest at
      // the end.
      column.prepend(choice);
    }
    // Shown before the focus() below, as a hidden element can't take the focus. Focusing the last
    // shade also selects it.
    column.classList.remove('hidden');
    cell.classList.add('spectrum-shades-shown');
    const content = this.#owner.contentElement.getBoundingClientRect();
    const {left, bottom} = cell.getBoundingClientRect();
    column.style.left = `${left - content.left}px`;
    column.style.top = `${bottom - content.top}px`;
    column.animate({scale: ['1 0', '1 1'], opacity: [0, 1]}, {duration: 200, easing: 'cubic-bezier(0.4, 0, 0.2, 1)'});
    (column.lastElementChild as HTMLElement | null)?.focus();

    // One signal removes both listeners, so none is left behind however the column is closed.
    const listeners = new AbortController();
    const {signal} = listeners;
    const close = (): void => {
      listeners.abort();
      if (column.hasFocus()) {
        this.#owner.contentElement.focus();
      }
      column.classList.add('hidden');
      cell.classList.remove('spectrum-shades-shown');
    };
    this.#closeShades = close;
    cell.ownerDocument.addEventListener(
      'mousedown',
      event => {
        // The pressed shade is hidden next, so it can't take the focus.
        if (event.composedPath().includes(column)) {
          event.preventDefault();
        }
        close();
      },
      {capture: true, signal},
    );
    column.addEventListener(
      'keydown',
      event => {
        const shade = event.target as HTMLElement;
        if (event.key === 'Escape' || event.key === 'Tab') {
          // Focused before closing, so that close() finds no focus in the column and doesn't move
          // it to the content element. The cell's focus listener selects its own colour again.
          cell.focus();
          close();
        } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
          ((event.key === 'ArrowUp' ? shade.previousSibling : shade.nextSibling) as HTMLElement | null)?.focus();
        } else {
          // Other keys aren't consumed and leave the column open.
          return;
        }
        event.consume(true);
      },
      {signal},
    );
  }

  togglePalettePanel(show: boolean): void {
    const content = this.#owner.contentElement;
    // The class on the content element is the only record of whether the panel is open. Returning
    // early lets callers ask for a state without checking, and avoids moving the focus for
    // nothing.
    if (content.classList.contains('palette-panel-showing') === show) {
      return;
    }
    if (!show) {
      content.focus();
    }
    content.classList.toggle('palette-panel-showing', show);
    if (!show) {
      return;
    }
    // Rebuilt at each opening, so palettes added or edited since the last time are included.
    this.#panel.replaceChildren();
    const title = this.#panel.createChild('div', 'palette-title');
    const closeButton = new ToolbarButton(i18nString(UIStrings.returnToColorPicker), 'cross');
    closeButton.element.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
    closeButton.addEventListener('Click', () => this.togglePalettePanel(false));
    closeButton.element.addEventListener('keydown', event => {
      if (event.key === 'Escape' || isEnterOrSpaceKey(event)) {
        event.consume(true);
        this.togglePalettePanel(false);
      }
    });
    title.append(i18nString(UIStrings.colorPalettes), closeButton.element);
    for (const palette of this.#palettes.values()) {
      const preview = this.#panel.createChild('div', 'palette-preview');
      preview.tabIndex = 0;
      ARIAUtils.markAsButton(preview);
      const shownTitle = SHOWN_TITLES[palette.title];
      preview.createChild('div', 'palette-preview-title').textContent = shownTitle
        ? i18nString(shownTitle)
        : palette.title;
      for (let index = 0; index < PREVIEW_CELLS; index++) {
        const color = palette.colors[index];
        // Short palettes are filled up with blanks: 2 custom colours give 2 cells and 3 empty
        // ones.
        preview.append(color ? createCell(color) : createCell('', 'empty-color'));
      }
      onInvokeElement(preview, event => {
        event.consume(true);
        this.paletteSelected(palette);
      });
    }
    this.#panel.scrollIntoView({block: 'nearest'});
    closeButton.focus();
  }

  #storeCustomColors(colors: string[]): void {
    this.#custom.colors = colors;
    // The setting gets an object of its own. The colour list is replaced at each edit and never
    // changed in place, so the stored one isn't altered by later edits.
    this.#customSetting.set({...this.#custom});
    this.showPalette(this.#custom, false);
  }

  #showContextMenu(event: MouseEvent): void {
    if (!this.#shown?.mutable) {
      return;
    }
    const closed = Promise.withResolvers<void>();
    const menu = new ContextMenu(event, {useSoftMenu: true, onSoftMenuClosed: closed.resolve});
    const offer = (label: string, jslogContext: string, kept: string[]): void => {
      menu.defaultSection().appendItem(label, () => this.#storeCustomColors(kept), {jslogContext});
    };
    // The edits are applied to the custom palette, so the mutable palette on show must be that
    // one. Each item gets its resulting list now, as a copy, and the current list stays as it is
    // if nothing is chosen.
    const {colors} = this.#custom;
    const index = this.#cells.indexOf(event.target as HTMLElement);
    // A click beside the cells gives -1, which leaves clearing the palette as the only offer.
    if (index >= 0) {
      offer(i18nString(UIStrings.removeColor), 'remove-color', colors.toSpliced(index, 1));
      offer(i18nString(UIStrings.removeAllToTheRight), 'remove-all-to-the-right', colors.slice(0, index + 1));
    }
    offer(i18nString(UIStrings.clearPalette), 'clear-palette', []);
    // Must come before the menu opens and takes the focus.
    this.#owner.keepOpenDuring(closed.promise);
    void menu.show();
  }

  /** The slot under the pointer, and how far the pointer is from its corner. */
  #slotAt({clientX, clientY}: MouseEvent): {slot: number; offset: Point} | null {
    const {left, top} = this.#row.getBoundingClientRect();
    const [x, y] = [clientX - left, clientY - top];
    if (x < 0 || y < 0) {
      return null;
    }
    const column = Math.min(Math.floor(x / CELL_SIZE), COLUMNS - 1);
    // Limited to the last cell, so a colour can't be dropped behind the add button. With 20 cells,
    // a pointer at x 100 and y 30 is in column 4 of row 1, slot 12, with an offset of 4 and 6.
    const slot = Math.min(Math.floor(y / CELL_SIZE) * COLUMNS + column, this.#cells.length - 1);
    return {slot, offset: new Point(x - (slot % COLUMNS) * CELL_SIZE, y - Math.floor(slot / COLUMNS) * CELL_SIZE)};
  }

  #isOverBin({clientX}: MouseEvent): boolean {
    // The class is set by the first move that has a slot, so a mere press and release can't delete
    // a colour.
    return this.#bin.classList.contains('dragging') && clientX > this.#bin.getBoundingClientRect().left;
  }

  #dragStart(event: MouseEvent): boolean {
    const cell = event.target as HTMLElement;
    const place = this.#slotAt(event);
    this.#drag = this.#shown?.mutable && this.#cells.includes(cell) && place ? {cell, hotSpot: place.offset} : null;
    return this.#drag !== null;
  }

  #dragMove(event: MouseEvent): void {
    const place = this.#slotAt(event);
    if (!place || !this.#drag) {
      return;
    }
    const {cell, hotSpot} = this.#drag;
    this.#bin.classList.add('dragging');
    const overBin = this.#isOverBin(event);
    this.#bin.classList.toggle('delete-color-toolbar-active', overBin);
    // Relative to the slot where the cell is about to lie: grabbed at x 5 and moved to x 30, it
    // enters slot 1 with an offset of 6 and is shifted by 1 px.
    cell.style.translate = `${place.offset.x - hotSpot.x}px ${place.offset.y - hotSpot.y}px`;
    cell.style.scale = overBin ? '0.8' : '';
    const children = [...this.#row.children] as HTMLElement[];
    const index = children.indexOf(cell);
    if (index === place.slot) {
      return;
    }
    const before = children.map(child => new Point(child.offsetLeft, child.offsetTop));
    // On the way to the right, the cells in between close up by one, so the cell goes before the
    // child after the target. From 2 to 5 it is inserted before child 6 and ends at index 5. The
    // add button ensures that there is such a child.
    this.#row.insertBefore(cell, children[index < place.slot ? place.slot + 1 : place.slot]);
    // The list still has the old order, so its indexes match the positions noted before the move.
    // Each displaced child slides from its old place to its new one; the dragged cell follows the
    // pointer instead.
    for (const [i, child] of children.entries()) {
      const [x, y] = [before[i].x - child.offsetLeft, before[i].y - child.offsetTop];
      if (child !== cell && (x || y)) {
        child.animate({translate: [`${x}px ${y}px`, '0 0']}, {duration: 100, easing: 'cubic-bezier(0, 0, 0.2, 1)'});
      }
    }
  }

  #dragEnd(event: MouseEvent): void {
    // Tested before the dragging class is removed, because #isOverBin() is false without it.
    if (this.#isOverBin(event)) {
      this.#drag?.cell.remove();
    }
    this.#drag = null;
    this.#bin.classList.remove('dragging', 'delete-color-toolbar-active');
    // The order of the elements is the result of the drag. Each is traced back to its old index,
    // with -1 for the add button and the bin: moving the last of three cells to the front gives 2,
    // 0, 1, -1, -1. Working with indexes rather than colours keeps duplicates apart.
    const order = [...this.#row.children].map(child => this.#cells.indexOf(child as HTMLElement));
    this.#storeCustomColors(order.filter(index => index >= 0).map(index => this.#custom.colors[index]));
  }
}

function createCell(color: string, className = ''): HTMLElement {
  const cell = document.createElement('div');
  cell.className = `spectrum-palette-color ${className}`;
  if (color) {
    // A gradient from a colour to itself makes a plain layer that can lie over the checker image,
    // which then shows through translucent colours.
    cell.style.background = `linear-gradient(${color}, ${color}), var(--image-file-checker)`;
  }
  return cell;
}

function fadeIn(element: HTMLElement, delay: number): void {
  // The backwards fill keeps the element invisible during the delay; otherwise it would show,
  // vanish and fade in.
  element.animate({opacity: [0, 1]}, {duration: 100, delay, fill: 'backwards'});
}

/** The small button with two arrows that opens a list of alternatives. */
export function createSwitcher(
  parent: HTMLElement,
  className: string,
  title: string,
  onInvoke: (event: Event) => void,
): HTMLElement {
  const button = parent.createChild('div', `spectrum-switcher ${className}`);
  button.append(Icon.create('fold-more'));
  button.title = title;
  button.tabIndex = 0;
  ARIAUtils.markAsButton(button);
  onInvokeElement(button, event => {
    // Consumed before the callback runs, so listeners further out don't act on the same press.
    event.consume(true);
    onInvoke(event);
  });
  return button;
}

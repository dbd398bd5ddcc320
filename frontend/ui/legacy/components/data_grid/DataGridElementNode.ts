import {columnIdByCell, longTextByCell} from './cellTables.ts';
import type {DataGridElement} from './DataGridElement.ts';
import {SortableDataGridNode} from './SortableDataGridNode.ts';

const nodesByRow = new WeakMap<Element, DataGridElementNode>();

export function hasBooleanAttribute(element: Element, name: string): boolean {
  return element.hasAttribute(name) && element.getAttribute(name) !== 'false';
}

/** A row of the grid for a row of the markup. */
export class DataGridElementNode extends SortableDataGridNode {
  readonly configElement: Element;
  readonly #owner: DataGridElement;
  /** The classes that were copied from the markup. */
  #copiedClasses: string[] = [];

  constructor(configElement: Element, owner: DataGridElement) {
    super();
    this.configElement = configElement;
    this.#owner = owner;
    this.isCreationNode = hasBooleanAttribute(configElement, 'placeholder');
    nodesByRow.set(configElement, this);
    this.#readData();
  }

  static get(row: Element | null | undefined): DataGridElementNode | undefined {
    return row ? nodesByRow.get(row) : undefined;
  }

  /** Unlinks the markup's row, so that it can get a new node. */
  forgetRow(): void {
    nodesByRow.delete(this.configElement);
  }

  #sourceCells(): HTMLElement[] {
    return [...this.configElement.children].filter(child => child.localName === 'td') as HTMLElement[];
  }

  #sourceCell(columnId: string): HTMLElement | undefined {
    return this.#sourceCells()[this.#owner.columns.findIndex(({id}) => id === columnId)];
  }

  #readData(): void {
    for (const [index, cell] of this.#sourceCells().entries()) {
      const column = this.#owner.columns[index];
      if (column) {
        this.data[column.id] =
          column.dataType === 'Boolean'
            ? hasBooleanAttribute(cell, 'data-value')
            : (cell.dataset.value ?? cell.textContent ?? '');
      }
    }
  }

  override refresh(): void {
    // The text in a creation row exists nowhere else.
    if (!this.isCreationNode) {
      this.#readData();
    }
    super.refresh();
    const row = this.existingElement();
    if (row) {
      this.#copyLook(row);
    }
  }

  #copyLook(row: HTMLElement): void {
    row.style.cssText = this.configElement.getAttribute('style') ?? '';
    const classes = [...this.configElement.classList];
    row.classList.remove(...this.#copiedClasses.filter(name => !classes.includes(name)));
    row.classList.add(...classes);
    this.#copiedClasses = classes;
  }

  override createElement(): HTMLElement {
    const row = super.createElement();
    this.#copyLook(row);
    for (const type of ['click', 'mouseenter', 'mouseleave'] as const) {
      row.addEventListener(type, event => this.#replay(event));
    }
    return row;
  }

  /** Updates existing cells in place. New ones would lose the focus, or a double click after its first half. */
  override createCells(row: Element): void {
    const cells = [...row.children];
    if (!cells.length) {
      super.createCells(row);
      return;
    }
    const newRow = document.createElement('tr');
    super.createCells(newRow);
    const newCells = [...newRow.children];
    if (newCells.every((cell, index) => columnIdByCell.get(cell) === columnIdByCell.get(cells[index]))) {
      for (const [index, cell] of newCells.entries()) {
        updateCell(cells[index], cell);
      }
    } else {
      row.replaceChildren(...newCells);
    }
  }

  override createCell(columnId: string): HTMLElement {
    const source = this.#sourceCell(columnId);
    const isFlag = this.dataGrid?.columns[columnId].dataType === 'Boolean';
    if (isFlag || this.isCreationNode) {
      const cell = super.createCell(columnId);
      // A cell with a flag shows only icons beside it.
      cell.prepend(...[...(source?.children ?? [])].map(child => child.cloneNode(true)));
      return cell;
    }
    if (!source) {
      throw new Error(`Column ${columnId} not found in the data grid`);
    }
    const cell = this.createTD(columnId);
    cell.append(...[...source.childNodes].map(child => child.cloneNode(true)));
    cell.classList.add(...source.classList);
    cell.title = source.title;
    // The markup may contain a shortened text; editing starts with the full one.
    if (this.dataGrid?.columns[columnId].longText && source.dataset.value !== undefined) {
      longTextByCell.set(cell, source.dataset.value);
    }
    if (source.ariaLabel) {
      this.setCellAccessibleName(source.ariaLabel, cell, columnId);
    }
    return cell;
  }

  override deselect(suppressDeselectedEvent?: boolean): void {
    if (this.isCreationNode) {
      // A click on another row changes the selection before the focus. Ending the edit first assigns the text to the
      // new entry.
      this.existingElement()?.querySelector<HTMLElement>(':focus')?.blur();
    }
    const wasSelected = this.selected;
    super.deselect(suppressDeselectedEvent);
    if (this.isCreationNode && wasSelected) {
      this.#owner.dispatchEvent(new CustomEvent('create', {detail: this.data}));
    }
  }

  /** Event handlers are attached to the markup's row, so the event is repeated there. */
  #replay(event: MouseEvent): void {
    const {type, button, buttons, clientX, clientY, screenX, screenY, altKey, ctrlKey, metaKey, shiftKey} = event;
    this.#sourceOf(event.target as Element).dispatchEvent(
      new MouseEvent(type, {
        bubbles: true,
        composed: true,
        ...{button, buttons, clientX, clientY, screenX, screenY, altKey, ctrlKey, metaKey, shiftKey},
      }),
    );
  }

  #sourceOf(target: Element): Element {
    const row = this.existingElement();
    const path: Element[] = [];
    for (let element: Element | null = target; element !== row; element = element.parentElement) {
      if (!element) {
        throw new Error('Cell click event target not found in the data grid');
      }
      path.unshift(element);
    }
    const [cell, ...inner] = path;
    const columnId = cell && this.dataGrid?.columnIdFromNode(cell);
    if (!columnId) {
      return this.configElement;
    }
    let source: Element | undefined = this.#sourceCell(columnId);
    if (!source) {
      if (this.isCreationNode) {
        return this.configElement;
      }
      throw new Error('Cell click event target not found in the data grid');
    }
    for (const element of inner) {
      const child: Element | undefined = source.children[[...element.parentElement!.children].indexOf(element)];
      if (!child) {
        // An element that the grid itself has added to the cell.
        break;
      }
      source = child;
    }
    return source;
  }
}

/** Makes the cell equal to a new one of the same column, which loses its content. */
function updateCell(cell: Element, newCell: Element): void {
  for (const name of cell.getAttributeNames()) {
    if (!newCell.hasAttribute(name)) {
      cell.removeAttribute(name);
    }
  }
  for (const {name, value} of newCell.attributes) {
    cell.setAttribute(name, value);
  }
  const longText = longTextByCell.get(newCell);
  if (longText === undefined) {
    longTextByCell.delete(cell);
  } else {
    longTextByCell.set(cell, longText);
  }
  cell.replaceChildren(...newCell.childNodes);
}

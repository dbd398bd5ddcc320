/*
 * Turns the preview of the first logged value into rows and columns, shown as a sortable grid or
 * written as text with tabs. `readRows` supplies both ways: `buildTableMessage` puts its cells
 * into a grid, and `textOf` reads their text without one. If there is no preview, both fall back
 * to the base class. `#dataGrid` lasts as long as the row's elements, so that changes of size can
 * reach it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import dataGridStyles from '#ui/legacy/components/data_grid/dataGrid.css?inline';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {type MessageFormatter, toRemoteObject} from '../format/MessageFormatter.ts';
import {ConsoleViewMessage} from './ConsoleViewMessage.ts';
import {exportedText, setExportedText} from './exportedText.ts';

const UIStrings = {
  index: '(index)',
  value: 'Value',
  console: 'Console',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleTableMessageView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type PropertyPreview = Protocol.Runtime.PropertyPreview;

/**
 * Counts the different columns of the whole table, including the one for plain values, but not the
 * index.
 */
const MAX_COLUMNS = 20;
const ESTIMATED_ROW_HEIGHT = 19;

/** The column of plain values. No property has this name. */
const VALUE_COLUMN = Symbol('value');

interface TableRow {
  name: string;
  /**
   * Has no entry for a column that this row lacks or that was beyond the limit.
   */
  cells: Map<string | symbol, HTMLElement>;
}

/** A message logged with `console.table`. */
export class ConsoleTableMessageView extends ConsoleViewMessage {
  #dataGrid: SortableDataGrid | null = null;

  /**
   * The row may be hidden or disposed of before the browser is idle, so the callback checks for
   * both.
   */
  override wasShown(): void {
    super.wasShown();
    // Measuring every table at once would delay a stream of them. Their first widths are already the final ones.
    requestIdleCallback(() => this.isVisible() && this.#dataGrid?.updateWidths());
  }

  override dispose(): void {
    super.dispose();
    // The grid belongs to the dropped elements. `buildTableMessage` creates another one when the
    // row is built again.
    this.#dataGrid = null;
  }

  override onResize(): void {
    // A hidden table can be skipped, as `wasShown` updates the widths when it comes back.
    if (this.isVisible()) {
      this.#dataGrid?.onResize();
    }
  }

  override approximateFastHeight(): number {
    const [table] = this.message.parameters ?? [];
    const preview = typeof table === 'object' ? table.preview : undefined;
    // Three properties give 19 * 3 = 57. A missing or empty preview counts as one row, so the
    // estimate is never 0.
    return ESTIMATED_ROW_HEIGHT * (preview?.properties?.length || 1);
  }

  protected override buildBody(): HTMLElement {
    return this.buildTableMessage();
  }

  #table(): RemoteObject | null {
    const [parameter] = this.message.parameters ?? [];
    return parameter === undefined ? null : toRemoteObject(parameter, this.message.runtimeModel());
  }

  protected override textOf(formatter: MessageFormatter): string {
    const table = this.#table();
    if (!table?.preview) {
      return super.textOf(formatter);
    }
    const {rows, columns} = readRows(formatter, table, table.preview);
    // Follows what the elements show: the table, then the object itself. A preview without usable
    // rows gives an empty text.
    return rows.length ? `${tableText(rows, columns, cell => cell.textContent)}${table.description ?? ''}` : '';
  }

  buildTableMessage(): HTMLElement {
    const table = this.#table();
    if (!table?.preview) {
      return this.buildMessage();
    }
    const element = document.createElement('span');
    element.className = 'source-code';
    this.appendAnchor(element);
    const {rows, columns} = readRows(this.formatter, table, table.preview);
    // Without rows there is no grid, and the element holds nothing but the link.
    if (rows.length) {
      this.#dataGrid = createGrid(rows, columns);
    }
    if (this.#dataGrid) {
      const container = element
        .createChild('span', 'console-message-text')
        .createChild('div', 'console-message-formatted-table');
      const gridHost = container.createChild('span');
      // Exports lines with tabs in place of the grid's own content. The cells are read when the
      // export asks for them.
      setExportedText(gridHost, () => tableText(rows, columns, cell => exportedText(cell)));
      const shadowRoot = createShadowRootWithCoreStyles(gridHost, {
        cssFile: [dataGridStyles, objectValueStyles],
      });
      const widget = this.#dataGrid.asWidget();
      widget.markAsRoot();
      widget.show(shadowRoot);
      container.append(this.formatter.parameters.formatParameter(table, true, false));
    }
    return element;
  }
}

/**
 * Columns are in the order in which they first appear. For [{a: 1, b: 2}, {b: 3}] they are a and
 * b, and row 1 has a cell for b only. For [5, {a: 1}] they are `VALUE_COLUMN` and a.
 */
function readRows(
  formatter: MessageFormatter,
  table: RemoteObject,
  preview: Protocol.Runtime.ObjectPreview,
): {rows: TableRow[]; columns: Array<string | symbol>} {
  const columns = new Set<string | symbol>();
  const rows: TableRow[] = [];
  for (const property of preview.properties) {
    const properties = property.valuePreview?.properties ?? [];
    // Each entry holds the column, the preview to draw, and the path to it from the table, which
    // has two steps for a nested property and one for a plain value.
    const cells: Array<[string | symbol, PropertyPreview, PropertyPreview[]]> = properties.length
      ? properties.map(cell => [cell.name, cell, [property, cell]])
      : [[VALUE_COLUMN, property, [property]]];
    // Such a property has nothing to show. Skipping it before the push means that a table of
    // nothing else has no rows, and so gets no grid.
    if (!properties.length && property.value === undefined) {
      continue;
    }
    const row: TableRow = {name: property.name, cells: new Map()};
    rows.push(row);
    for (const [column, cell, path] of cells) {
      // Once there are 20 columns, new names are dropped, but known ones are still filled. If the
      // first row has 25 names, its last 5 are left out, and a later row still gets its cells for
      // the first 20.
      if (columns.size < MAX_COLUMNS || columns.has(column)) {
        columns.add(column);
        const element = formatter.parameters.renderPropertyPreviewOrAccessor(table, cell, path);
        element.classList.add('console-message-nowrap-below');
        row.cells.set(column, element);
      }
    }
  }
  return {rows, columns: [...columns]};
}

/**
 * A property named "Value" has the same title as the plain values but a column of its own, because
 * cells are found by key and not by title.
 */
function titlesOf(columns: ReadonlyArray<string | symbol>): string[] {
  const titles = columns.map(column => (typeof column === 'string' ? column : i18nString(UIStrings.value)));
  return [i18nString(UIStrings.index), ...titles];
}

/** One line per row, with tabs between the cells. */
function tableText(
  rows: readonly TableRow[],
  columns: ReadonlyArray<string | symbol>,
  textOf: (cell: HTMLElement) => string,
): string {
  const lines = rows.map(({name, cells}) => [
    name,
    ...columns.map(column => cells.get(column)).map(cell => (cell ? textOf(cell) : '')),
  ]);
  return [titlesOf(columns), ...lines].map(line => `${line.join('\t')}\n`).join('');
}

function createGrid(rows: readonly TableRow[], columns: ReadonlyArray<string | symbol>): SortableDataGrid | null {
  // One flat list, row after row, with the name first. Missing cells stay in it as undefined, so
  // each row takes `columns.length + 1` places: 2 rows with 2 columns make 6 values.
  const values = rows.flatMap(({name, cells}) => [name, ...columns.map(column => cells.get(column))]);
  const grid = SortableDataGrid.create(titlesOf(columns), values, i18nString(UIStrings.console));
  grid?.setStriped(true);
  grid?.setFocusable(false);
  grid?.renderInline();
  // This invisible row repeats the titles, which a search would count twice.
  for (const cell of grid?.topFillerRowElement().children ?? []) {
    cell.textContent = '';
  }
  return grid;
}

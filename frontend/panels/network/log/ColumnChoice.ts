/*
 * Keeps the log's list of columns in step with a setting and tells an owner what changes. The
 * public methods that change something update the list first, then save all columns and finally
 * call columnsChanged. #load goes the other way and brings the saved state into the list, creating
 * header columns that are missing there. The id of an added header column is its name in lower
 * case, so names that differ only in case mean the same column.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {toLowerCaseString} from '#core/platform/StringUtilities.ts';
import {type ColumnConfig, createColumns, createCustomHeaderColumn, titleOf} from './requestColumns.ts';

type StoredColumns = Record<string, {visible?: boolean; title?: string}>;

/** What shows the columns. */
export interface ColumnsOwner {
  columnAdded(column: ColumnConfig, index: number): void;
  columnRemoved(id: string): void;
  /** Other columns are visible now. */
  columnsChanged(): void;
}

/** The columns of the log, which of them the user wants to see, and those that the user has added for headers. */
export class ColumnChoice {
  readonly columns: ColumnConfig[] = createColumns();
  readonly #owner: ColumnsOwner;
  readonly #stored: Setting<StoredColumns> = Settings.instance().createSetting<StoredColumns>(
    'network-log-columns',
    {},
  );

  constructor(owner: ColumnsOwner) {
    this.#owner = owner;
    // Saved header columns that aren't in the list yet are reported through columnAdded, so the
    // owner is called before this constructor returns and has to be ready for it.
    this.#load();
  }

  visible(): ColumnConfig[] {
    return this.columns.filter(({visible}) => visible);
  }

  toggle(column: ColumnConfig): void {
    // #changed writes the state of all columns. Without loading first, it would overwrite choices
    // that were saved elsewhere since the last load.
    this.#load();
    column.visible = !column.visible;
    this.#changed();
  }

  /** All columns for headers; the user may edit those that the user has added. */
  headers(): Array<{title: string; editable: boolean}> {
    return this.columns
      .filter(({isResponseHeader}) => isResponseHeader)
      .map(column => ({title: titleOf(column), editable: column.isCustomHeader}));
  }

  addHeader(title: string, index?: number): boolean {
    const id = toLowerCaseString(title);
    if (this.columns.some(column => column.id === id)) {
      return false;
    }
    this.#insertHeader(title, id, index);
    this.#changed();
    return true;
  }

  removeHeader(name: string): boolean {
    const id = toLowerCaseString(name);
    const index = this.columns.findIndex(column => column.id === id);
    if (index === -1) {
      return false;
    }
    this.columns.splice(index, 1);
    this.#owner.columnRemoved(id);
    this.#changed();
    return true;
  }

  changeHeader(oldName: string, newName: string): boolean {
    const [oldId, newId] = [toLowerCaseString(oldName), toLowerCaseString(newName)];
    const index = this.columns.findIndex(({id}) => id === oldId);
    // All checks come before the removal, so a refused change leaves the list untouched. Equal ids
    // are allowed, which lets the user change only the case, as from x-id to X-Id.
    if (index === -1 || (oldId !== newId && this.columns.some(({id}) => id === newId))) {
      return false;
    }
    // Once the old column is gone, its index is the gap for the new one. The owner hears of a
    // removal and an addition, each followed by columnsChanged.
    this.removeHeader(oldName);
    return this.addHeader(newName, index);
  }

  /**
   * By default, the column goes in front of the last one: with five columns the index is 4, and
   * the former last column moves on to 5.
   */
  #insertHeader(title: string, id: string, index = this.columns.length - 1): ColumnConfig {
    const column = {...createCustomHeaderColumn(title), id};
    this.columns.splice(index, 0, column);
    this.#owner.columnAdded(column, index);
    return column;
  }

  #changed(): void {
    // A title is saved only if it is a plain string. #load needs it to create a column that isn't
    // in the list, and ignores unknown ids without one.
    this.#stored.set(
      Object.fromEntries(
        this.columns.map(({id, visible, title}) => [id, typeof title === 'string' ? {visible, title} : {visible}]),
      ),
    );
    this.#owner.columnsChanged();
  }

  /** Only reads the setting, never writes it. */
  #load(): void {
    for (const [id, stored] of Object.entries(this.#stored.get())) {
      const title = typeof stored?.title === 'string' ? stored.title : '';
      let column = this.columns.find(column => column.id === id);
      if (!column && title) {
        column = this.#insertHeader(title, id);
      }
      // A saved value can't change a column that isn't hideable, and anything but a boolean is
      // ignored.
      if (column?.hideable && typeof stored?.visible === 'boolean') {
        column.visible = stored.visible;
      }
      if (column && title) {
        column.title = title;
      }
    }
  }
}

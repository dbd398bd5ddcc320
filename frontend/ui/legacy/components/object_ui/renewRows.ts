import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {InitialVisibleChildrenLimit, type LimitedList, RemainingRowsTreeElement} from './RemainingRowsTreeElement.ts';
import {valueEditsIn} from './valueEdits.ts';

/** A row that can go on with what a newer one shows, instead of being replaced by it. */
interface RenewableRow extends LimitedList {
  showDataOf(newer: TreeElement): void;
}

interface ListedRow extends RenewableRow {
  /** Tells the rows of a list apart. */
  rowKey(): string;
}

/** Very long lists become short again, because reading them at each change would take too long. */
const MAX_FURTHER_ROWS = 2000;

const latestData = new WeakMap<RenewableRow, TreeElement>();

const isRenewable = (row: TreeElement): row is ListedRow => 'rowKey' in row;

/**
 * Gives a list the rows of a newer one. Rows for the same things stay and show the newer data, so that selection, focus,
 * scroll offset and open rows stay, too. Completes when everything that is open below them is renewed.
 */
export async function renewRows(list: TreeElement, newer: TreeElement): Promise<void> {
  const last = list.lastChild();
  if (last instanceof RemainingRowsTreeElement) {
    // It would show all rows if the removal of a neighbor selected it.
    list.removeChild(last);
  }
  const oldRows = new Map(list.children().flatMap(row => (isRenewable(row) ? [[row.rowKey(), row] as const] : [])));
  const rows = newer.children();
  newer.invalidateChildren();
  const renewals: Array<Promise<void>> = [];
  for (const [index, row] of rows.entries()) {
    const old = isRenewable(row) && oldRows.get(row.rowKey());
    if (!isRenewable(row) || !old || old.parent !== list || old.constructor !== row.constructor) {
      list.insertChild(row, index);
    } else if (old.isExpandable() !== row.isExpandable()) {
      list.insertChild(row, index);
      if (old.selected) {
        row.select(true);
      }
    } else {
      oldRows.delete(row.rowKey());
      while (list.childAt(index) !== old) {
        list.removeChildAtIndex(index);
      }
      renewals.push(renewRow(old, row));
    }
  }
  while (list.childCount() > rows.length) {
    list.removeChildAtIndex(rows.length);
  }
  await Promise.all(renewals);
}

/** Lets a row show the data of a newer one, which isn't in a tree. */
export async function renewRow(row: RenewableRow, newer: LimitedList): Promise<void> {
  latestData.set(row, newer);
  row.showDataOf(newer);
  if (row.expanded || newer.childCount()) {
    const shownRows = row.children().filter(child => !(child instanceof RemainingRowsTreeElement)).length;
    newer.furtherRowCount = Math.min(Math.max(0, shownRows - InitialVisibleChildrenLimit), MAX_FURTHER_ROWS);
    do {
      await newer.onpopulate();
    } while (await valueEditsIn(row));
    if (latestData.get(row) === newer) {
      await renewRows(row, newer);
    }
  } else {
    row.invalidateChildren();
  }
}

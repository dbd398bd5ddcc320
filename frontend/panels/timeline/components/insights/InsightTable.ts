/*
 * Draws a table whose rows can show overlays while hovered or pinned. Setting `data` flattens
 * nested rows and renders them with listeners that end in `#select` or, for a row about a single
 * event, in an `EventReferenceClick`. The highlighted row and the pin live in the owner's
 * `sharedTableState`, not here, so tables with the same owner have one selection between them.
 */
import {EventReferenceClick} from '#panels/timeline/components/EventRef.ts';
import type {TimelineOverlay, TimelineOverlaySetOptions} from '#panels/timeline/overlays/OverlayRecords.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import styles from './insightCard.css?inline';

export interface TableRow {
  values: unknown[];
  /** Shown while the row is under the pointer or pinned. */
  overlays?: TimelineOverlay[];
  /**
   * Drawn directly below this row, one level deeper.
   */
  subRows?: TableRow[];
}

export interface TableState {
  selectedRowEl: HTMLElement | null;
  /** Pinned by a click. */
  selectionIsSticky: boolean;
}

interface TableOwner {
  readonly sharedTableState: TableState;
  toggleTemporaryOverlays(overlays: TimelineOverlay[] | null, options: TimelineOverlaySetOptions): void;
}

/**
 * Goes depth first, so a parent comes right before its children: A with sub-row A1, then B, gives
 * A at 0, A1 at 1 and B at 0.
 */
function flatten(rows: TableRow[], depth = 0): Array<{row: TableRow; depth: number}> {
  return rows.flatMap(row => [{row, depth}, ...flatten(row.subRows ?? [], depth + 1)]);
}

export class InsightTable extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  #owner!: TableOwner;

  set data({insight, headers, rows}: {insight: TableOwner; headers: string[]; rows: TableRow[]}) {
    this.#owner = insight;
    // One top-level row with overlays makes the whole table interactive. Otherwise `on` yields
    // `nothing` and no listener is attached.
    const isInteractive = rows.some(row => row.overlays);
    const on = (listener: (element: HTMLElement) => void) =>
      isInteractive ? (event: Event) => listener(event.currentTarget as HTMLElement) : nothing;
    // A row with a single value stretches it over all columns.
    const renderRow = ({row, depth}: {row: TableRow; depth: number}) => html`<tr class=${depth ? 'sub-row' : ''}
      @mouseenter=${on(element => this.#select(element, row, false))} @click=${on(element => this.#onClick(element, row))}>
      <th scope="row" colspan=${row.values.length === 1 ? headers.length : 1} style="--depth: ${depth}">${row.values[0]}</th>
      ${row.values.slice(1).map(value => html`<td>${value}</td>`)}
    </tr>`;
    render(
      html`<table class=${isInteractive ? 'interactive' : ''} @mouseleave=${on(() => this.#select(null, null, false))}>
        <thead><tr>${headers.map(header => html`<th scope="col">${header}</th>`)}</tr></thead>
        <tbody>${flatten(rows).map(renderRow)}</tbody>
      </table>`,
      this.#shadow,
    );
  }

  #onClick(element: HTMLElement, row: TableRow): void {
    const [first, second] = row.overlays ?? [];
    const state = this.#owner.sharedTableState;
    // With exactly one outlined entry, a click refers to that event instead of pinning the row.
    if (first?.type === 'ENTRY_OUTLINE' && !second) {
      this.dispatchEvent(new EventReferenceClick(first.entry));
    } else if (state.selectionIsSticky && state.selectedRowEl === element) {
      // Has to be cleared first, since `#select` ignores calls that aren't sticky while a pin is
      // set.
      state.selectionIsSticky = false;
      this.#select(null, null, false);
    } else {
      this.#select(element, row, true);
    }
  }

  #select(element: HTMLElement | null, row: TableRow | null, sticky: boolean): void {
    const state = this.#owner.sharedTableState;
    // Hovering and leaving can't disturb a pinned row, but a click on another row moves the pin.
    if (state.selectionIsSticky && !sticky) {
      return;
    }
    // A null row removes the overlays. A row that has none of its own leaves the current ones in
    // place and only takes over the highlight.
    if (!row || row.overlays) {
      this.#owner.toggleTemporaryOverlays(row?.overlays ?? null, {updateTraceWindow: sticky});
    }
    // This may be a row of another table with the same owner.
    state.selectedRowEl?.classList.remove('selected');
    element?.classList.add('selected');
    Object.assign(state, {selectedRowEl: element, selectionIsSticky: sticky});
  }
}

customElements.define('rorezuvu-performance-table', InsightTable);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-performance-table': InsightTable;
  }
}

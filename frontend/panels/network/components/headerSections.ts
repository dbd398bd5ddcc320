/*
 * Turns headers into sorted rows with lower-case names and draws one element for each;
 * `highlightRows` changes the rows in place, so it has to run before `renderRows`.
 */
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {html, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {UIHeaderSection} from '../forward/UIRequestLocation.ts';
import './HeaderSectionRow.ts';
import type {HeaderRowData} from './headerRowData.ts';

/** What to reveal: a header, or a row of the General section. */
export interface RevealTarget {
  section: UIHeaderSection;
  header?: string;
}

export interface HeaderSectionData {
  request: NetworkRequest;
  toReveal?: RevealTarget;
}

export function toSortedRows(headers: readonly NameValue[]): HeaderRowData[] {
  // The sort is stable, so headers with the same name, such as several "set-cookie", keep their
  // order. `map` makes new objects, which leaves the given headers unchanged.
  return headers
    .map(({name, value}) => ({name: name.toLowerCase(), value}))
    .sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));
}

export function highlightRows(rows: HeaderRowData[], toReveal: RevealTarget | undefined): void {
  // Without a header to reveal this is undefined, which equals no row's name, so earlier
  // highlights are cleared.
  const name = toReveal?.header?.toLowerCase();
  for (const row of rows) {
    row.highlight = row.name === name;
  }
}

export function renderRows(rows: readonly HeaderRowData[], jslogContext?: string): TemplateResult[] {
  const jslog = `${VisualLogging.item(jslogContext)}`;
  return rows.map(
    header => html`<rorezuvu-header-section-row .data=${{header}} jslog=${jslog}></rorezuvu-header-section-row>`,
  );
}

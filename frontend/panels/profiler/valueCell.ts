/*
 * Builds the table cell for a number in a data grid row, with an optional percentage and a
 * matching name for screen readers.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  genericStringsTwoPlaceholders: '{PH1}, {PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/valueCell', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A right-aligned number, with its share of the whole behind it if that is given. */
export function createValueCell(
  row: DataGridNode,
  columnId: string,
  value: string,
  percent?: string,
  spokenValue = value,
): HTMLElement {
  const cell = row.createTD(columnId);
  cell.classList.add('numeric-column');
  cell.setAttribute('jslog', `${VisualLogging.tableCell('numeric-column').track({click: true})}`);
  const box = cell.createChild('div');
  box.createChild('span').textContent = value;
  if (percent !== undefined) {
    box.classList.add('profile-multiple-values');
    box.createChild('span', 'percent-column').textContent = percent;
    // The name joins both parts, as in '1.5 kB, 12%', with spokenValue in place of the visible
    // number. Without a percentage no name is set here and spokenValue goes unused.
    const name = i18nString(UIStrings.genericStringsTwoPlaceholders, {PH1: spokenValue, PH2: percent});
    row.setCellAccessibleName(name, cell, columnId);
  }
  return cell;
}

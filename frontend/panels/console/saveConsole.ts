/*
 * Turns console rows into text and writes them to a file chunk by chunk. The user picks the file
 * first, and progress appears only after that. Each chunk is read and written before the next one
 * is taken, with the same reader throughout. Canceling takes effect between chunks, and the file
 * is then closed with what was written so far.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import type {ConsoleViewMessage} from './rows/ConsoleViewMessage.ts';
import {RowReader} from './rows/RowReader.ts';

const UIStrings = {
  writingFile: 'Writing file…',
} as const;
const str_ = i18n.registerUIStrings('panels/console/saveConsole', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ROWS_PER_CHUNK = 350;

/** The text of all rows. */
export function exportText(rows: readonly ConsoleViewMessage[], reader = new RowReader()): Promise<string> {
  return reader.read(rows, row => row.toExportString());
}

/** Saves the rows to a file that the user chooses, including those that arrive meanwhile. */
export async function saveConsole(
  shownRows: () => readonly ConsoleViewMessage[],
  showProgress: (indicator: ProgressIndicator) => void,
): Promise<void> {
  const url = ParsedURL.fromString(TargetManager.instance().scopeTarget()?.inspectedURL() ?? '');
  const stream = new FileOutputStream();
  if (!(await stream.open(`${url?.host || 'console'}-${Date.now()}.log`))) {
    return;
  }
  const progress = new ProgressIndicator();
  progress.setTitle(i18nString(UIStrings.writingFile));
  progress.setTotalWork(shownRows().length);
  showProgress(progress);
  const reader = new RowReader();
  // The rows are fetched anew in each round, so the loop also reaches rows added during a write.
  // With 800 rows the chunks start at 0, 350 and 700, and the last one holds 100 rows.
  for (let written = 0; written < shownRows().length && !progress.isCanceled(); ) {
    const rows = shownRows().slice(written, written + ROWS_PER_CHUNK);
    await stream.write(`${await exportText(rows, reader)}\n`);
    written += rows.length;
    progress.setWorked(written);
  }
  await stream.close();
  progress.done();
}

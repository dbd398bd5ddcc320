import type {NetworkLogView} from './NetworkLogView.ts';

export interface HarExportOptions {
  /** Leaves out authorization and cookies. */
  sanitize: boolean;
}

/** Writes the log to a file that the user chooses; the log view's progress container shows how far it is. */
export async function exportAll(_logView: NetworkLogView, _options: HarExportOptions): Promise<void> {}

/** The requests of the file take the place of the log; a file that can't be read is reported and changes nothing. */
export async function loadFromFile(_file: File): Promise<void> {}

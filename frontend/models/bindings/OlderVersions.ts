import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {areVersions, editBetween} from '#models/text_utils/editBetween.ts';

/** The lines of code that an older text has in common with a newer one. */
export interface KeptLines {
  toNewer: ReadonlyMap<number, number>;
  toOlder: ReadonlyMap<number, number>;
}

/** Compares a text with its older versions, each of them once. */
export class OlderVersions {
  readonly #text: string;
  readonly #keptLines = new Map<string, Promise<KeptLines>>();

  constructor(text: string) {
    this.#text = text;
  }

  keptLines(older: string): Promise<KeptLines> {
    return getWithDefault(this.#keptLines, older, () => compare(older, this.#text));
  }
}

async function compare(older: string, newer: string): Promise<KeptLines> {
  const edit = areVersions(older, newer) ? await editBetween(older, newer) : undefined;
  const toNewer = edit?.keptLines() ?? new Map<number, number>();
  return {toNewer, toOlder: new Map(Array.from(toNewer, ([before, after]) => [after, before]))};
}

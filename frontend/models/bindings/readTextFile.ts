import * as i18n from '#core/i18n/i18n.ts';
import {UserVisibleError} from '#core/platform/UserVisibleError.ts';
import {ChunkedFileReader} from './FileUtils.ts';

const UIStrings = {
  tooLarge: 'The file is too large to be loaded.',
} as const;
const str_ = i18n.registerUIStrings('models/bindings/readTextFile', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In bytes. Larger ones stall the page and pile up as garbage. */
const CHUNK_SIZE = 1_000_000;

/**
 * The whole text of a file. Throws if it can't be read or is longer than a text can be, unlike `Blob.text()`, which
 * then gives an empty one.
 */
export async function readTextFile(file: Blob, onProgress?: (length: number) => void): Promise<string> {
  let text = '';
  const reader = new ChunkedFileReader(file, CHUNK_SIZE);
  const write = async (chunk: string): Promise<void> => {
    try {
      text += chunk;
    } catch {
      throw new UserVisibleError(i18nString(UIStrings.tooLarge));
    }
    onProgress?.(text.length);
  };
  if (!(await reader.read({write, close: async () => {}}))) {
    throw reader.error() ?? new Error('Unknown');
  }
  return text;
}

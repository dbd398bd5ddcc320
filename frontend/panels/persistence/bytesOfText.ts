import {loadThroughTarget} from '#core/sdk/page/loadThroughTarget.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

const CHARSETS = [
  ...['utf-8', 'windows-1252', 'gb18030', 'big5', 'shift_jis', 'euc-jp', 'euc-kr', 'utf-16le', 'utf-16be'],
  ...['windows-1250', 'windows-1251', 'windows-1254', 'iso-8859-2', 'koi8-r'],
];
/** In milliseconds. The server may be paused in a debugger. */
const PATIENCE = 3000;

/**
 * The bytes of a text that the page has loaded. Browsers tell neither its charset nor whether it has a byte order mark, so the
 * page loads it again. Null if that brings another text, as after an edit.
 */
export async function bytesOfText(url: string, text: string): Promise<Blob | null> {
  const target = TargetManager.instance().primaryPageTarget();
  // Texts in ASCII are the same in nearly all charsets.
  if (!target || !/^https?:/.test(url) || !/[^\x00-\x7f]/.test(text)) {
    return null;
  }
  const timeout = new Promise<null>(resolve => setTimeout(resolve, PATIENCE, null));
  const blob = await Promise.race([loadThroughTarget(target, url).catch(() => null), timeout]);
  const bytes = await blob?.arrayBuffer();
  return blob && CHARSETS.some(charset => new TextDecoder(charset).decode(bytes) === text) ? blob : null;
}

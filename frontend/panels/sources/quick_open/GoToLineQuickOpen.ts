/*
 * Turns a typed number into a position in the current editor. On each change of the query the text
 * is parsed and described in one sentence, which becomes the single row of the list; without a
 * sentence there is no row. Choosing the row parses the query again and reveals the position.
 * Ordinary files take a line and an optional column counted from 1, WebAssembly modules a
 * hexadecimal offset, and both end up as the same kind of position counted from 0.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Provider} from '#ui/legacy/components/quick_open/Provider.ts';
import {currentSourceFrame} from './currentEditor.ts';

const UIStrings = {
  noFileSelected: 'No file selected',
  typeANumber: 'Type a number to go to that line',
  /** @example {000} PH1 @example {1a3} PH2 */
  typeAnOffset: 'Type an offset between 0x{PH1} and 0x{PH2} to navigate to',
  /** @example {120} PH1 */
  typeALineNumber: 'Type a line number between 1 and {PH1} to navigate to',
  /** @example {1f} PH1 */
  goToOffset: 'Go to offset 0x{PH1}',
  /** @example {12} PH1 @example {3} PH2 */
  goToLineAndColumn: 'Go to line {PH1} and column {PH2}',
  /** @example {12} PH1 */
  goToLine: 'Go to line {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/quick_open/GoToLineQuickOpen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Counted from 0. In a WebAssembly module the column is the offset. */
function parsePosition(query: string): {lineNumber: number; columnNumber: number} | null {
  if (currentSourceFrame()?.wasmDisassembly) {
    return /^0x[\da-fA-F]+$/.test(query) ? {lineNumber: 0, columnNumber: Number(query)} : null;
  }
  const match = query.match(/^(\d+)(?::(\d*))?$/);
  const fromZero = (digits = '') => Math.max(0, Number(digits) - 1);
  return match && {lineNumber: fromZero(match[1]), columnNumber: fromZero(match[2])};
}

/** Says what Enter would do, or what to type. Null for a line that the file doesn't have. */
function describe(query: string): string | null {
  const frame = currentSourceFrame();
  const position = parsePosition(query);
  const disassembly = frame?.wasmDisassembly;
  if (disassembly) {
    // The offset of the last line sets the width of both bounds: if it is 1a3, the hint reads
    // 0x000 and 0x1a3.
    const last = disassembly.lineNumberToBytecodeOffset(disassembly.lineNumbers - 1).toString(16);
    return position
      ? i18nString(UIStrings.goToOffset, {PH1: position.columnNumber.toString(16)})
      : i18nString(UIStrings.typeAnOffset, {PH1: '0'.repeat(last.length), PH2: last});
  }
  // The editor's last line is translated to the numbering of the file, which is what the user
  // types. Without an editor this is undefined.
  const lastLine = frame?.editorLocationToUILocation(frame.textEditor.state.doc.lines - 1).lineNumber;
  if (!position) {
    return lastLine === undefined
      ? i18nString(UIStrings.typeANumber)
      : i18nString(UIStrings.typeALineNumber, {PH1: lastLine + 1});
  }
  const values = {PH1: position.lineNumber + 1, PH2: position.columnNumber + 1};
  if (position.columnNumber > 0) {
    return i18nString(UIStrings.goToLineAndColumn, values);
  }
  return position.lineNumber > (lastLine ?? Number.POSITIVE_INFINITY) ? null : i18nString(UIStrings.goToLine, values);
}

/** Moves the cursor of the current editor to a line and column, or to an offset of a WebAssembly module. */
export class GoToLineQuickOpen extends Provider {
  /**
   * The sentence in the single row. Null means that there is no row.
   */
  #text: string | null = null;

  constructor() {
    super('source-line');
  }

  override queryChanged(query: string): void {
    this.#text = describe(query);
  }

  /**
   * The typed text is no filter here, since queryChanged and selectItem parse it themselves.
   */
  override rewriteQuery(): string {
    return '';
  }

  override itemCount(): number {
    return this.#text === null ? 0 : 1;
  }

  override renderItem(_index: number, _query: string, title: Element): void {
    title.parentElement?.before(Icon.create('colon'));
    title.textContent = this.#text;
  }

  /**
   * The index carries no information with a single row, so the position comes from the query. Text
   * that isn't a position leaves the cursor where it is.
   */
  override selectItem(_index: number | null, query: string): void {
    const position = parsePosition(query);
    if (position) {
      const frame = currentSourceFrame();
      frame?.revealPosition(position, false);
      frame?.focus();
    }
  }

  override notFoundText(query: string): string {
    return currentSourceFrame() ? super.notFoundText(query) : i18nString(UIStrings.noFileSelected);
  }
}

/*
 * Lists the symbols of the current editor and jumps to the chosen one. Attaching starts a listing,
 * and each load event of a source file starts another that replaces it. A listing receives ever
 * longer outlines from the parser, translates their positions from the editor to the file and
 * refreshes the dialog each time. A counter tells the listings apart, so an outdated one stops at
 * its next outline. Rows, scores and selection read the same array of items.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {FilteredListWidget} from '#ui/legacy/components/quick_open/FilteredListWidget.ts';
import {Provider} from '#ui/legacy/components/quick_open/Provider.ts';
import {bytecodeOffsetDigits} from '#ui/legacy/components/source_frame/lineNumbers.ts';
import type {SourceFrameImpl} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import {currentSourceFrame} from './currentEditor.ts';
import {type OutlineItem, outline} from './outline.ts';

const UIStrings = {
  noFileSelected: 'No file selected.',
  openAFile: 'Open a JavaScript or CSS file to see symbols',
  stillReading: 'The file is still being read…',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/quick_open/OutlineQuickOpen', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Goes to a symbol of the current editor. */
export class OutlineQuickOpen extends Provider {
  /** Their positions are those in the file. Null when no editor was open. */
  #items: OutlineItem[] | null = null;
  /** The editor or the parser has not reached the end of the file yet. */
  #isReading = false;
  /**
   * Number of the newest listing. Raising it makes the running one stop.
   */
  #listing = 0;

  constructor() {
    super('source-symbol');
  }

  override attach(): void {
    if (currentSourceFrame()) {
      this.#items = [];
      // The editor shows a large file late, and then perhaps once more with its layout improved.
      window.addEventListener('source-file-loaded', this.#listSymbols);
      this.#listSymbols();
    }
  }

  override detach(): void {
    // Removing works because the listener is a field with one fixed function, not a method bound
    // anew at each use.
    window.removeEventListener('source-file-loaded', this.#listSymbols);
    this.#listing++;
    this.#items = null;
  }

  readonly #listSymbols = (): void => {
    const frame = currentSourceFrame();
    if (frame) {
      // A file that failed to load has nothing left to wait for.
      this.#isReading = !frame.hasLoadError();
      this.#followParser(frame, ++this.#listing).catch(error => console.error(error));
    }
  };

  async #followParser(frame: SourceFrameImpl, listing: number): Promise<void> {
    // Reading stays marked as unfinished here; the event for the loaded file starts a new listing.
    if (!frame.contentSet) {
      return;
    }
    for await (const items of outline(frame.textEditor.state)) {
      // The editor or dialog may have moved on while the parser worked. Returning also ends the
      // generator, and with it the parsing.
      if (listing !== this.#listing) {
        return;
      }
      this.#items = items.map(item => {
        // The editor may show formatted text, whose lines differ from those in the file.
        const {lineNumber, columnNumber = 0} = frame.editorLocationToUILocation(item.lineNumber, item.columnNumber);
        return {...item, lineNumber, columnNumber};
      });
      this.refresh();
    }
    this.#isReading = false;
    this.refresh();
  }

  override itemCount(): number {
    return this.#items?.length ?? 0;
  }

  override itemKeyAt(index: number): string {
    const {title, subtitle = ''} = this.#items![index];
    return title + subtitle;
  }

  /** Symbols with exactly the typed name come first; otherwise the order is that of the lines. */
  override itemScoreAt(index: number, query: string): number {
    const {title, lineNumber} = this.#items![index];
    // An exact match scores between 0 and 1, anything else -1 or less. On line index 9 that is 0.1
    // against -10. Cutting at the parenthesis lets "foo(a" still match "foo" exactly.
    return query.split('(')[0].toLowerCase() === title.toLowerCase() ? 1 / (1 + lineNumber) : -lineNumber - 1;
  }

  override renderItem(index: number, query: string, title: Element): void {
    const item = this.#items?.[index];
    if (!item) {
      return;
    }
    const row = title.parentElement!;
    row.before(Icon.create('deployed'));
    title.textContent = this.itemKeyAt(index);
    FilteredListWidget.highlightRanges(title, query, true);
    const disassembly = currentSourceFrame()?.wasmDisassembly;
    // In a WebAssembly module the column holds the offset. It is padded, so 1f reads 0x001f where
    // offsets take four digits.
    row.parentElement!.createChild('span', 'tag').textContent = disassembly
      ? `:0x${item.columnNumber.toString(16).padStart(bytecodeOffsetDigits(disassembly), '0')}`
      : `:${item.lineNumber + 1}`;
  }

  override selectItem(index: number | null): void {
    const item = this.#items?.[index ?? -1];
    const frame = currentSourceFrame();
    if (item && frame) {
      frame.revealPosition(item, true);
      frame.focus();
    }
  }

  /**
   * The order matters: an empty list means little while the file is still being read, so that is
   * reported before a search without results.
   */
  override notFoundText(query: string): string {
    if (!currentSourceFrame()) {
      return i18nString(UIStrings.noFileSelected);
    }
    if (this.#isReading) {
      return i18nString(UIStrings.stillReading);
    }
    return this.#items ? super.notFoundText(query) : i18nString(UIStrings.openAFile);
  }
}

/*
 * Answers for editors whether ranges of a file were used, by translating them into positions in
 * the scripts and style sheets that the browser ran. Each end of a range can map to several such
 * positions, which are sorted, paired and turned into text offsets for the coverage model. Each
 * lookup also records which file belongs to which script or sheet, and update relies on these
 * records to find the files to decorate again. The manager itself serves as the decoration data of
 * the files.
 */
import {getWithDefault, Multimap} from '#core/platform/MapUtilities.ts';
import {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {CorrectedText} from '#core/sdk/page/MisreadCharacters.ts';
import type {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import type {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {Text} from '#models/text_utils/Text.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {type CoverageInfo, correctedTextOf, textOf} from './CoverageInfo.ts';
import type {CoverageModel} from './CoverageModel.ts';
import {endOfPrelude} from './segments.ts';

export const decoratorType = 'coverage';

/** A position relative to the start of the script or style sheet. */
interface RawUsageLocation {
  /**
   * Begins with 'js:' or 'css:', so a script and a style sheet with the same number are kept
   * apart.
   */
  id: string;
  contentProvider: ContentProvider;
  line: number;
  column: number;
}

/** Tells editors which lines of a file were used. They find it as the file's decoration data. */
export class CoverageDecorationManager {
  readonly #model: CoverageModel;
  readonly #workspace: WorkspaceImpl;
  readonly #debuggerBinding: DebuggerWorkspaceBinding;
  readonly #cssBinding: CSSWorkspaceBinding;
  /**
   * Holds promises, so lookups that overlap can share one loading of the text. An entry doesn't
   * keep its provider alive.
   */
  readonly #texts = new WeakMap<ContentProvider, Promise<{text: Text; corrected: CorrectedText | null}>>();
  /**
   * Filled while usage is looked up, so it can also lead to files whose URL differs from that of
   * the script or sheet.
   */
  readonly #filesByProvider = new Multimap<ContentProvider | null, UISourceCode>();

  constructor(
    model: CoverageModel,
    workspace: WorkspaceImpl,
    debuggerBinding: DebuggerWorkspaceBinding,
    cssBinding: CSSWorkspaceBinding,
  ) {
    this.#model = model;
    this.#workspace = workspace;
    this.#debuggerBinding = debuggerBinding;
    this.#cssBinding = cssBinding;
    // Files that are already there are decorated here, and later ones through the event.
    for (const file of workspace.uiSourceCodes()) {
      this.#decorate({data: file});
    }
    workspace.addEventListener('UISourceCodeAdded', this.#decorate, this);
  }

  static compareLocations(a: RawUsageLocation, b: RawUsageLocation): number {
    // Comparing ids first keeps the locations of one script or sheet together, which the pairing
    // of starts and ends relies on.
    return a.id.localeCompare(b.id) || a.line - b.line || a.column - b.column;
  }

  #decorate({data: file}: {data: UISourceCode}): void {
    file.setDecorationData(decoratorType, this);
  }

  reset(): void {
    // The listener stays, so files added after a reset are still decorated. Only dispose ends
    // that.
    for (const file of this.#workspace.uiSourceCodes()) {
      file.setDecorationData(decoratorType, undefined);
    }
  }

  dispose(): void {
    this.reset();
    this.#workspace.removeEventListener('UISourceCodeAdded', this.#decorate, this);
  }

  /** Decorates the files of these records again, after a reset. */
  update(changed: readonly CoverageInfo[]): void {
    for (const entry of changed) {
      // The file with the record's own URL may not have been looked up yet, so it is found through
      // the workspace.
      const ownFile = this.#workspace.uiSourceCodeForURL(entry.url());
      for (const file of [...this.#filesByProvider.get(entry.getContentProvider()), ...(ownFile ? [ownFile] : [])]) {
        this.#decorate({data: file});
      }
    }
  }

  /** Tells for each range whether it was used. Undefined for blank ranges and for those without coverage. */
  async usageByLine(file: UISourceCode, ranges: readonly TextRange[]): Promise<Array<boolean | undefined>> {
    const usages: Array<boolean | undefined> = [];
    for (const {startLine, startColumn, endLine, endColumn} of ranges) {
      const [starts, ends] = await Promise.all([
        this.#rawLocations(file, startLine, startColumn),
        this.#rawLocations(file, endLine, endColumn),
      ]);
      usages.push(await this.#usageBetween(file, starts, ends));
    }
    return usages;
  }

  /** Pairs each start with the next end in the same script or sheet. One used pair is enough. */
  async #usageBetween(file: UISourceCode, starts: RawUsageLocation[], ends: RawUsageLocation[]) {
    let usage: boolean | undefined;
    let next = 0;
    for (const start of starts) {
      // Skips ends that lie at or before the start. For a start at column 10 and ends at columns 5
      // and 20 of the same line, the first end is passed over and the second one is taken.
      while (next < ends.length && CoverageDecorationManager.compareLocations(start, ends[next]) >= 0) {
        next++;
      }
      // The next end belongs to another script or sheet, or there is none. It is not used up, so a
      // later start can still take it.
      if (ends[next]?.id !== start.id) {
        continue;
      }
      const {contentProvider, line, column} = ends[next++];
      this.#filesByProvider.set(contentProvider, file);
      const {text, corrected} = await getWithDefault(this.#texts, contentProvider, async () => {
        const corrected = await correctedTextOf(contentProvider);
        return {text: new Text(corrected?.text ?? (await textOf(contentProvider)) ?? ''), corrected};
      });
      const value = text.value();
      // Both offsets are inclusive and kept within the text. For an empty text they become -1,
      // which the check of value below rules out.
      let from = Math.min(text.offsetFromPosition(start.line, start.column), value.length - 1);
      let to = Math.min(text.offsetFromPosition(line, column), value.length - 1);
      // Blanks at both ends are left out. For two spaces, 'a;' and a line break, offsets 0 to 4
      // shrink to 2 to 3. In a blank range from passes to, and the model isn't asked.
      while (from <= to && /\s/.test(value[from])) {
        from++;
      }
      while (from <= to && /\s/.test(value[to])) {
        to--;
      }
      if (value && from <= to) {
        const isOnlyBraces = /^[\s}]+$/.test(value.slice(from, to + 1));
        if (isOnlyBraces && contentProvider instanceof CSSStyleSheetHeader) {
          // The browser reports an at-rule without its braces. They count as used if the at-rule's condition is.
          from = to = endOfPrelude(value, to);
        }
        // Some tools count bytes in their source maps, as the browser does then.
        const misread = file.url() === contentProvider.contentURL() ? corrected : null;
        // Offsets in the corrected text are converted back to the ones that the browser reported.
        // Without a correction they stay as they are.
        const [start, end] = [from, to].map(offset => misread?.toReported(offset) ?? offset);
        usage = this.#model.usageForRange(contentProvider, start, end);
        if (usage) {
          break;
        }
      }
    }
    return usage;
  }

  async #rawLocations(file: UISourceCode, line: number, column: number): Promise<RawUsageLocation[]> {
    const type = file.contentType();
    const locations: RawUsageLocation[] = [];
    const add = (
      id: string,
      contentProvider: ContentProvider,
      {lineNumber, columnNumber}: {lineNumber: number; columnNumber: number},
      [startLine, startColumn]: readonly [number, number],
    ): void => {
      const isFirstLine = lineNumber === startLine;
      locations.push({
        id,
        contentProvider,
        line: lineNumber - startLine,
        column: columnNumber - (isFirstLine ? startColumn : 0),
      });
    };
    for (const raw of type.hasScripts()
      ? await this.#debuggerBinding.uiLocationToRawLocations(file, line, column)
      : []) {
      const script = raw.script();
      if (script) {
        // In a document, positions of an inline script count from the start of the document, so
        // the script's own start is subtracted. In other files they are taken as they are.
        const isInDocument = script.isInlineScript() && type.isDocument();
        add(`js:${raw.scriptId}`, script, raw, isInDocument ? [script.lineOffset, script.columnOffset] : [0, 0]);
      }
    }
    const hasStyles = type.isStyleSheet() || type.isDocument();
    for (const raw of hasStyles ? this.#cssBinding.uiLocationToRawLocations(file.uiLocation(line, column)) : []) {
      const header = raw.header();
      if (header) {
        const isInDocument = header.isInline && type.isDocument();
        add(`css:${raw.styleSheetId}`, header, raw, isInDocument ? [header.startLine, header.startColumn] : [0, 0]);
      }
    }
    // The pairing walks through starts and ends once, side by side, and needs both in this order.
    return locations.sort(CoverageDecorationManager.compareLocations);
  }
}

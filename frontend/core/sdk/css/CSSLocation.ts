import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {CSSModel} from './CSSModel.ts';
import type {CSSStyleSheetHeader} from './CSSStyleSheetHeader.ts';

/** A position in a style sheet. Lines and columns refer to the resource, which for an inline sheet is the document. */
export class CSSLocation {
  readonly #cssModel: CSSModel;
  readonly styleSheetId: string;
  readonly url: UrlString;
  readonly lineNumber: number;
  readonly columnNumber: number;

  constructor(header: CSSStyleSheetHeader, lineNumber: number, columnNumber = 0) {
    this.#cssModel = header.cssModel();
    this.styleSheetId = header.id;
    this.url = header.resourceURL();
    this.lineNumber = lineNumber;
    this.columnNumber = columnNumber;
  }

  cssModel(): CSSModel {
    return this.#cssModel;
  }

  /** Null once the sheet is gone. */
  header(): CSSStyleSheetHeader | null {
    return this.#cssModel.styleSheetHeaderForId(this.styleSheetId);
  }

  /** The same place in the text that is shown. Reads the sheet, because the browser counts characters that it has misread. */
  async inShownText(): Promise<CSSLocation> {
    const {lineNumber, columnNumber} = this;
    const header = this.header();
    const text = await header?.correctedText();
    return header && text
      ? new CSSLocation(header, lineNumber, text.columnFromReported(lineNumber, columnNumber))
      : this;
  }
}

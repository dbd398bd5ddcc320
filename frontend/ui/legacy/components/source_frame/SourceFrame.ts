import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {SimpleView} from '#ui/legacy/View.ts';

export interface SourceFrameOptions {
  lineNumbers?: boolean;
  lineWrapping?: boolean;
}

/** A place in a text; both count from 0. */
export interface RevealLocation {
  lineNumber: number;
  columnNumber?: number;
}

/** An offset, a place, or what lies between two places. */
export type RevealPosition = number | RevealLocation | {from: RevealLocation; to: RevealLocation};

/** The text of one resource in an editor. */
export class SourceFrameImpl extends SimpleView {
  readonly options: SourceFrameOptions;
  protected readonly lazyContent: () => Promise<ContentDataOrError>;

  constructor(lazyContent: () => Promise<ContentDataOrError>, options: SourceFrameOptions = {}) {
    super('Source');
    this.lazyContent = lazyContent;
    this.options = options;
  }

  revealPosition(_position: RevealPosition, _shouldHighlight?: boolean): void {}
}

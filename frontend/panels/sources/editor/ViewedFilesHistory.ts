import {ResourceType} from '#core/common/resources/ResourceType.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

export const HISTORY_LIMIT = 30;
/** Data URLs would fill the storage. */
const URL_LENGTH_LIMIT = 4096;

export interface StoredViewedFile {
  url: string;
  resourceTypeName: string;
  selectionRange?: {startLine: number; startColumn: number; endLine: number; endColumn: number};
  isRangeOriginal?: boolean;
  scrollLineNumber?: number;
  isPretty?: boolean;
  tabPlace?: number;
}

export interface ViewedFileRecord {
  readonly url: string;
  readonly resourceType: ResourceType;
  selectionRange?: TextRange;
  /** The range was selected in the original text, before the pretty-printed one was there. */
  isRangeOriginal?: boolean;
  /** The top line of the view, counted from 0. */
  scrollLineNumber?: number;
  /** Whether the user has switched pretty-printing on or off. */
  isPretty?: boolean;
  /** Tabs are sorted by it. The numbers may have gaps. */
  tabPlace?: number;
}

type File = Pick<UISourceCode, 'url' | 'contentType'>;

/** The files that were viewed last, the latest first, with where the user was in them. */
export class ViewedFilesHistory {
  #records: ViewedFileRecord[];

  private constructor(records: ViewedFileRecord[]) {
    this.#records = records;
  }

  /** Skips entries of an unknown resource type. */
  static fromObject(stored: readonly StoredViewedFile[]): ViewedFilesHistory {
    return new ViewedFilesHistory(
      stored.flatMap(({resourceTypeName, selectionRange, ...others}) => {
        const resourceType = ResourceType.fromName(resourceTypeName);
        const range = selectionRange && TextRange.fromObject(selectionRange);
        return resourceType ? [{...others, resourceType, selectionRange: range}] : [];
      }),
    );
  }

  toObject(): StoredViewedFile[] {
    return this.#records
      .filter(({url}) => url.length < URL_LENGTH_LIMIT)
      .slice(0, HISTORY_LIMIT)
      .map(({resourceType, selectionRange, ...others}) => ({
        ...others,
        resourceTypeName: resourceType.name(),
        selectionRange: selectionRange?.serializeToObject(),
      }));
  }

  records(): readonly ViewedFileRecord[] {
    return this.#records;
  }

  /** -1 for a file that was not viewed. */
  index(file: File): number {
    return this.#records.findIndex(({url, resourceType}) => url === file.url() && resourceType === file.contentType());
  }

  record(file: File): ViewedFileRecord | undefined {
    return this.#records[this.index(file)];
  }

  /** Puts the files at the front, in their order. */
  update(files: readonly File[]): void {
    const front = files.map(file => this.record(file) ?? {url: file.url(), resourceType: file.contentType()});
    this.#records = [...new Set([...front, ...this.#records])];
  }

  /** Keeps the order of the tabs. Files without a tab, as during a reload, keep their places between them. */
  keepTabOrder(files: readonly File[]): void {
    const records = files.flatMap(file => this.record(file) ?? []);
    let last = Math.max(0, ...this.#records.map(({tabPlace = 0}) => tabPlace));
    const places = records.map(({tabPlace}) => tabPlace ?? ++last).sort((a, b) => a - b);
    for (const [index, record] of records.entries()) {
      record.tabPlace = places[index];
    }
  }

  remove(file: File): void {
    const record = this.record(file);
    this.#records = this.#records.filter(other => other !== record);
  }
}

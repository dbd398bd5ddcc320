import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type FormatterSourceMapping, format} from '#models/formatter/ScriptFormatter.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {type LineDiff, lineDiff} from '#models/text_utils/TextDiff.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

/** Changes of a long file are announced when there has been no further change for this many milliseconds. */
export const UpdateTimeout = 200;
const LONG_FILE = 2 ** 16;
const MAX_DIFF_LENGTH = 2 ** 20;

export interface DiffResponse {
  /** Compares the formatted versions of both texts. */
  diff: LineDiff;
  /** Maps the diff's current lines to positions in the file. */
  formattedCurrentMapping: FormatterSourceMapping;
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({DiffChanged: 'DiffChanged'});

export interface EventTypes {
  DiffChanged: undefined;
}

/** The difference between a file and its original. Computed when it is needed, and at most once for each change. */
export class UISourceCodeDiff extends ObjectWrapper<EventTypes> {
  readonly uiSourceCode: UISourceCode;
  #diff: Promise<DiffResponse | null> | null = null;
  #notification?: ReturnType<typeof setTimeout>;
  #isDisposed = false;

  constructor(uiSourceCode: UISourceCode) {
    super();
    this.uiSourceCode = uiSourceCode;
    uiSourceCode.addEventListener('WorkingCopyChanged', this.#changed, this);
    uiSourceCode.addEventListener('WorkingCopyCommitted', this.#changed, this);
  }

  #changed(): void {
    clearTimeout(this.#notification);
    this.#diff = null;
    if (!this.#isDisposed) {
      const delay = this.uiSourceCode.content().length < LONG_FILE ? 0 : UpdateTimeout;
      this.#notification = setTimeout(() => this.dispatchEventToListeners('DiffChanged'), delay);
    }
  }

  /** Called when the file has been removed from the workspace. */
  dispose(): void {
    this.#isDisposed = true;
    this.#changed();
  }

  /**
   * The server's original response if the file is overridden, otherwise the content in the project. Null if it can't be
   * read.
   */
  async original(): Promise<{content: string; isEncoded: boolean} | null> {
    const file = this.uiSourceCode;
    const overridden = NetworkPersistenceManager.instance().originalContentForUISourceCode(file);
    const {content, isEncoded} = overridden
      ? {content: await overridden, isEncoded: false}
      : ContentData.asDeferredContent(await file.project().requestFileContent(file));
    return content === null ? null : {content, isEncoded};
  }

  /** In Base64 if the content is binary. */
  async originalContent(): Promise<string | null> {
    return (await this.original())?.content ?? null;
  }

  /** Null if one of the texts can't be read or is too long. Rejects if the formatter fails. */
  requestDiff(): Promise<DiffResponse | null> {
    this.#diff ??= this.#computeDiff();
    return this.#diff;
  }

  async #computeDiff(): Promise<DiffResponse | null> {
    const file = this.uiSourceCode;
    const isUsable = (text: string | null): text is string =>
      text !== null && text.length <= MAX_DIFF_LENGTH && !this.#isDisposed;
    const original = this.#isDisposed ? null : await this.originalContent();
    if (!isUsable(original)) {
      return null;
    }
    const current = file.isDirty() ? file.workingCopy() : (await file.requestContent()).content;
    if (!isUsable(current)) {
      return null;
    }
    const [before, after] = await Promise.all(
      [original, current].map(text => format(file.contentType(), file.mimeType(), text)),
    );
    const lines = (text: string) => text.split(/\r\n|\r|\n/);
    return {
      diff: lineDiff(lines(before.formattedContent), lines(after.formattedContent)),
      formattedCurrentMapping: after.formattedMapping,
    };
  }
}

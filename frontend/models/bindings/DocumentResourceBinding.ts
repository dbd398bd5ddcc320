import {Mutex} from '#core/common/async/Mutex.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {CSSModel, DebuggerModel} from '#core/sdk/ids.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {CSSWorkspaceBinding} from './CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from './DebuggerWorkspaceBinding.ts';
import {DelegatingContentProvider} from './DelegatingContentProvider.ts';
import {editStyleElement} from './editStyleElement.ts';
import type {StyleElement} from './findStyleElements.ts';
import {effectiveRange, type Inline, isScript, setEffectiveRange} from './inlineRanges.ts';
import {NetworkProject} from './NetworkProject.ts';
import {resourceMetadata} from './ResourceUtils.ts';

/** The file for a URL that was loaded by frames of a target. It is also the file's content provider. */
export class DocumentResourceBinding extends DelegatingContentProvider {
  readonly uiSourceCode: UISourceCode;
  readonly #target: Target;
  readonly #project: ContentProviderBasedProject;
  /**
   * By frame; never empty. When a frame loads the URL again, its resource is replaced, so that polling doesn't fill the
   * memory.
   */
  readonly #resources = new Map<string | null, Resource>();
  /** The page's text of each inline sheet that was edited here or in the document. */
  readonly #editedSheets = new Map<CSSStyleSheetHeader, string>();
  readonly #changedSheets = new Set<CSSStyleSheetHeader>();
  readonly #mutex = new Mutex();
  /** Those of the text that the page has loaded, or of its override if the browser no longer has that. */
  #loadedElements: StyleElement[] = [];
  /** The last saved text of the document that was compared with its sheets. */
  #savedMarkup?: string;
  /**
   * The saved text from before anything was typed, until it is back. Scripts keep their places in it, because breakpoints
   * know themselves where the running code is in a text that was typed.
   */
  #textBeforeTyping?: string;

  constructor(target: Target, project: ContentProviderBasedProject, resource: Resource) {
    super();
    this.#target = target;
    this.#project = project;
    this.#resources.set(resource.frameId, resource);
    this.uiSourceCode = project.createUISourceCode(resource.url, resource.contentType());
    this.uiSourceCode.addEventListener('WorkingCopyChanged', () => this.#noticeTyping());
    this.uiSourceCode.addEventListener('WorkingCopyCommitted', ({data}) => this.#documentSaved(data.content));
  }

  protected get source(): Resource {
    return this.#resources.values().next().value as Resource;
  }

  /** Adds the file to its project. */
  publish(): void {
    const resource = this.source;
    NetworkProject.setInitialFrameAttribution(this.uiSourceCode, resource.frameId);
    this.#project.addUISourceCodeWithProvider(this.uiSourceCode, this, resourceMetadata(resource), resource.mimeType);
    void updateLocations(this.#inlines());
  }

  addResource(resource: Resource): void {
    const isNewFrame = !this.#resources.has(resource.frameId);
    this.#resources.set(resource.frameId, resource);
    if (isNewFrame) {
      NetworkProject.addFrameAttribution(this.uiSourceCode, resource.frameId);
    }
  }

  isOnlyUsedBy(frameId: string | null): boolean {
    return this.#resources.size === 1 && this.#resources.has(frameId);
  }

  removeResourceOf(frameId: string | null): void {
    if (this.#resources.delete(frameId)) {
      NetworkProject.removeFrameAttribution(this.uiSourceCode, frameId);
    }
  }

  inlineScripts(): Script[] {
    const url = this.uiSourceCode.url();
    return (this.#target.model(DebuggerModel)?.scripts() ?? []).filter(script => script.embedderName() === url);
  }

  inlineStyleSheets(): CSSStyleSheetHeader[] {
    return this.#target.model(CSSModel)?.headersForSourceURL(this.uiSourceCode.url()) ?? [];
  }

  #inlines(): Inline[] {
    return [...this.inlineScripts(), ...this.inlineStyleSheets()];
  }

  /**
   * Edits the document like the sheet. Changes that the page makes to a sheet don't appear in the document unless the
   * user has edited the sheet before.
   */
  async styleSheetChanged(header: CSSStyleSheetHeader, isEdit: boolean): Promise<void> {
    if (isEdit || this.#editedSheets.has(header)) {
      this.#changedSheets.add(header);
      await this.#mutex.run(async () => {
        if (this.#changedSheets.delete(header)) {
          await this.#takeOver(header);
        }
      });
    }
  }

  async #takeOver(header: CSSStyleSheetHeader): Promise<void> {
    const file = this.uiSourceCode;
    const cssModel = header.cssModel();
    const before = this.#editedSheets.get(header) ?? (await cssModel.originalStyleSheetText(header));
    const after = await cssModel.getStyleSheetText(header.id);
    const content = await file.requestContentData();
    if (before === null || after === null || before === after || ContentData.isError(content)) {
      return;
    }
    const findElements = await this.#elementFinder();
    const text = file.workingCopy();
    const element = findElements(text).get(header);
    const edited = element ? editStyleElement(text, element, before, after) : null;
    if (edited === null) {
      return;
    }
    this.#editedSheets.set(header, after);
    if (edited !== text && file.isDirty()) {
      file.setWorkingCopy(edited);
    } else if (edited !== text) {
      this.#savedMarkup = edited;
      file.addRevision(edited);
      await updateLocations(this.#moveInlines(header, after, this.#textBeforeTyping !== undefined));
    }
  }

  #noticeTyping(): void {
    const saved = this.uiSourceCode.content();
    if (this.uiSourceCode.isDirty()) {
      this.#textBeforeTyping ??= saved;
    } else if (this.#textBeforeTyping === saved) {
      this.#textBeforeTyping = undefined;
    }
  }

  #documentSaved(markup: string): void {
    const isTyped = this.#textBeforeTyping !== undefined;
    this.#noticeTyping();
    if (this.#savedMarkup === undefined && !isTyped) {
      // Nobody has edited the document. It was linked with its override, which the page may not have loaded.
      this.#savedMarkup = markup;
    } else {
      void this.#mutex.run(() => this.#updateSheets(isTyped));
    }
  }

  /**
   * Sheets follow the saved text of their document, as linked ones do, also when it is reverted. Those that the page has
   * with another text than the document had stay as they are.
   */
  async #updateSheets(isTyped: boolean): Promise<void> {
    const markup = this.uiSourceCode.content();
    // Files of other types have no sheets, and some have no text.
    if (markup === this.#savedMarkup || !this.inlineStyleSheets().length) {
      return;
    }
    const findElements = await this.#elementFinder();
    const [loaded, before] = [findElements(), findElements(this.#savedMarkup)];
    const elements = findElements(markup);
    this.#savedMarkup = markup;
    const moved = new Set<Inline>();
    await this.#target.model(CSSModel)?.updateTexts();
    for (const [header, {sheetText}] of elements) {
      const cssModel = header.cssModel();
      const edited = this.#editedSheets.get(header);
      // The known text of an edited sheet may have rules that a script had inserted, which the document's text lacks.
      const isFromDocument =
        edited !== undefined && (await cssModel.originalStyleSheetText(header)) === loaded.get(header)?.sheetText;
      const known = isFromDocument ? edited : before.get(header)?.sheetText;
      if (sheetText !== known && (await cssModel.getStyleSheetText(header.id)) === known) {
        await cssModel.setStyleSheetText(header.id, sheetText, true);
        this.#editedSheets.set(header, sheetText);
        for (const inline of this.#moveInlines(header, sheetText, isTyped)) {
          moved.add(inline);
        }
      }
    }
    for (const [header, {range}] of elements) {
      if (!range.equal(effectiveRange(header))) {
        setEffectiveRange(header, range);
        moved.add(header);
      }
    }
    await updateLocations([...moved]);
  }

  /** The function finds the style elements of the page's sheets in any version of the document. */
  async #elementFinder(): Promise<(markup?: string) => Map<CSSStyleSheetHeader, StyleElement>> {
    const [{findStyleElements, styleElements}, content] = await Promise.all([
      import('./findStyleElements.ts'),
      this.requestContentData(),
    ]);
    if (!this.#loadedElements.length) {
      this.#loadedElements = styleElements(ContentData.textOr(content, this.#savedMarkup ?? ''));
    }
    const loaded = this.#loadedElements;
    return markup =>
      findStyleElements(
        this.inlineStyleSheets(),
        this.#editedSheets,
        loaded,
        markup === undefined ? loaded : styleElements(markup),
      );
  }

  /** Moves everything behind the sheet, which has got another text. */
  #moveInlines(header: CSSStyleSheetHeader, text: string, isTyped: boolean): Inline[] {
    const oldRange = effectiveRange(header);
    const newRange = TextRange.fromEdit(oldRange, text);
    const moved = this.#inlines().filter(
      inline => inline !== header && !(isTyped && isScript(inline)) && effectiveRange(inline).follows(oldRange),
    );
    for (const inline of moved) {
      setEffectiveRange(inline, effectiveRange(inline).rebaseAfterTextEdit(oldRange, newRange));
    }
    setEffectiveRange(header, newRange);
    return moved;
  }

  dispose(): void {
    this.#project.removeUISourceCode(this.uiSourceCode.url());
    void updateLocations(this.#inlines());
  }
}

function updateLocations(inlines: readonly Inline[]): Promise<unknown> {
  return Promise.all(
    inlines.map(inline =>
      isScript(inline)
        ? DebuggerWorkspaceBinding.instance().updateLocations(inline)
        : CSSWorkspaceBinding.instance().updateLocations(inline),
    ),
  );
}

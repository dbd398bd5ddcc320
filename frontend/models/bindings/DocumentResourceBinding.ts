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
import {editStyleElement, findStyleElement, type SheetPlace, textInPage} from './editStyleElement.ts';
import {effectiveRange, type Inline, isScript, setEffectiveRange} from './inlineRanges.ts';
import {NetworkProject} from './NetworkProject.ts';
import {resourceMetadata} from './ResourceUtils.ts';

/** An inline sheet whose edits the document has taken over. */
interface EditedSheet {
  text: string;
  /** False if the user had changed the document's text of the sheet before, which the page doesn't have. */
  isSameInDocument: boolean;
}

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
  readonly #editedSheets = new Map<CSSStyleSheetHeader, EditedSheet>();
  readonly #changedSheets = new Set<CSSStyleSheetHeader>();
  readonly #mutex = new Mutex();

  constructor(target: Target, project: ContentProviderBasedProject, resource: Resource) {
    super();
    this.#target = target;
    this.#project = project;
    this.#resources.set(resource.frameId, resource);
    this.uiSourceCode = project.createUISourceCode(resource.url, resource.contentType());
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
    const cssModel = header.cssModel();
    const before = this.#editedSheets.get(header)?.text ?? (await cssModel.originalStyleSheetText(header));
    const after = await cssModel.getStyleSheetText(header.id);
    const content = await this.uiSourceCode.requestContentData();
    if (before === null || after === null || before === after || ContentData.isError(content)) {
      return;
    }
    const file = this.uiSourceCode;
    const text = file.workingCopy();
    const edited = editStyleElement(text, placeOf(header), before, after);
    if (edited === null) {
      return;
    }
    const isSameInDocument = textInPage(findStyleElement(edited, after, placeOf(header))) === after;
    this.#setEdited(header, {text: after, isSameInDocument});
    if (edited !== text && file.isDirty()) {
      file.setWorkingCopy(edited);
    } else if (edited !== text) {
      file.addRevision(edited);
    }
    await updateLocations(this.#moveInlines(header, after));
  }

  /**
   * To be called before the document gets back its original text. Sheets that were edited before the page was loaded
   * will follow it like those that were edited since.
   */
  async prepareRevert(original: string): Promise<void> {
    const current = this.uiSourceCode.workingCopy();
    for (const header of this.inlineStyleSheets().filter(header => !this.#editedSheets.has(header))) {
      const text = await header.cssModel().getStyleSheetText(header.id);
      const [oldText, newText] = [current, original].map(markup =>
        textInPage(findStyleElement(markup, text ?? '', placeOf(header))),
      );
      if (text !== null && text === oldText && text !== newText) {
        this.#setEdited(header, {text, isSameInDocument: true});
      }
    }
  }

  #setEdited(header: CSSStyleSheetHeader, sheet: EditedSheet): void {
    if (!this.#editedSheets.size) {
      this.uiSourceCode.addEventListener('WorkingCopyCommitted', ({data}) => this.#updateSheets(data.content));
    }
    this.#editedSheets.set(header, sheet);
  }

  /** The document has got another text, as by a revert. Its edited sheets follow it, as linked ones do. */
  #updateSheets(markup: string): void {
    for (const [header, {text, isSameInDocument}] of this.#editedSheets) {
      const newText = textInPage(findStyleElement(markup, text, placeOf(header)));
      if (newText !== undefined && newText !== text) {
        void this.#updateSheet(header, newText, isSameInDocument);
      }
    }
  }

  async #updateSheet(header: CSSStyleSheetHeader, text: string, isKnown: boolean): Promise<void> {
    const cssModel = header.cssModel();
    if (isKnown || text === (await cssModel.originalStyleSheetText(header))) {
      await cssModel.setStyleSheetText(header.id, text, true);
    }
  }

  /** Moves everything behind the sheet, which has got another text. */
  #moveInlines(header: CSSStyleSheetHeader, text: string): Inline[] {
    const oldRange = effectiveRange(header);
    const newRange = TextRange.fromEdit(oldRange, text);
    const moved = this.#inlines().filter(inline => inline !== header && effectiveRange(inline).follows(oldRange));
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

function placeOf(header: CSSStyleSheetHeader): SheetPlace {
  const sheets = header
    .cssModel()
    .styleSheetHeaders()
    .filter(({isInline, frameId}) => isInline && frameId === header.frameId)
    .sort((a, b) => a.startLine - b.startLine || a.startColumn - b.startColumn);
  return {index: sheets.indexOf(header), count: sheets.length};
}

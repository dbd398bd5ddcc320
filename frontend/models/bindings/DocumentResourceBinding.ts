import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import {StyleSheetEdit} from '#core/sdk/css/StyleSheetEdit.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {CSSModel, DebuggerModel} from '#core/sdk/ids.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {Text} from '#models/text_utils/Text.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {CSSWorkspaceBinding} from './CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from './DebuggerWorkspaceBinding.ts';
import {DelegatingContentProvider} from './DelegatingContentProvider.ts';
import {effectiveRange, type Inline, isScript, setEffectiveRange} from './inlineRanges.ts';
import {NetworkProject} from './NetworkProject.ts';
import {resourceMetadata} from './ResourceUtils.ts';

interface PendingEdit {
  header: CSSStyleSheetHeader;
  /** A text replaces the whole sheet. */
  edit: StyleSheetEdit | string;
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
  readonly #pendingEdits: PendingEdit[] = [];
  readonly #editedSheets = new WeakSet<CSSStyleSheetHeader>();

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
   * An undo is announced without an edit, so the sheet has to be read again. Changes that the page makes to a sheet
   * don't appear in the document unless the user has edited the sheet before.
   */
  async styleSheetChanged(header: CSSStyleSheetHeader): Promise<void> {
    const text = this.#editedSheets.has(header) ? await header.cssModel().getStyleSheetText(header.id) : null;
    if (text !== null) {
      await this.styleSheetEdited(header, text);
    }
  }

  /**
   * Creates a revision of the file with the edit. Edits that arrive while the text is being read become part of the
   * same revision.
   */
  async styleSheetEdited(header: CSSStyleSheetHeader, edit: StyleSheetEdit | string): Promise<void> {
    this.#editedSheets.add(header);
    if (this.#pendingEdits.push({header, edit}) > 1) {
      return;
    }
    const content = await this.uiSourceCode.requestContentData();
    const edits = this.#pendingEdits.splice(0);
    if (ContentData.isError(content)) {
      return;
    }
    const inlines = this.#inlines();
    const moved = new Set<Inline>();
    let {text} = content;
    for (const pendingEdit of edits) {
      const result = applyEdit(text, inlines, pendingEdit);
      text = result.text;
      for (const inline of result.moved) {
        moved.add(inline);
      }
    }
    if (text !== content.text) {
      this.uiSourceCode.addRevision(text);
    }
    await updateLocations([...moved]);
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

/** Applies an edit of an inline sheet to the text of its document, and moves everything after it. */
function applyEdit(
  text: string,
  inlines: readonly Inline[],
  {header, edit: change}: PendingEdit,
): {text: string; moved: Inline[]} {
  const own = effectiveRange(header);
  // The page's parser replaces the document's line breaks with line feeds.
  if (typeof change === 'string' && new Text(text).extract(own).replaceAll('\r\n', '\n') === change) {
    return {text, moved: []};
  }
  const edit =
    typeof change === 'string'
      ? new StyleSheetEdit(header.id, own.relativeTo(own.startLine, own.startColumn), change, null)
      : change;
  const [oldRange, newRange] = [edit.oldRange, edit.newRange].map(range =>
    range.relativeFrom(own.startLine, own.startColumn),
  );
  const moved = inlines.filter(inline => inline !== header && effectiveRange(inline).follows(oldRange));
  for (const inline of moved) {
    setEffectiveRange(inline, effectiveRange(inline).rebaseAfterTextEdit(oldRange, newRange));
  }
  const {endLine, endColumn} = own.collapseToEnd().rebaseAfterTextEdit(oldRange, newRange);
  setEffectiveRange(header, new TextRange(own.startLine, own.startColumn, endLine, endColumn));
  return {text: new Text(text).replaceRange(oldRange, edit.newText), moved};
}

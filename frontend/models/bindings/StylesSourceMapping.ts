/*
 * Connects the style sheets of a CSS model with files and maps positions between them. An added
 * sheet joins the StyleFile for its URL, or a new one is created and published; the removal of the
 * last sheet disposes of it. Changes of a sheet's text are passed on to its StyleFile, which
 * updates the file and the other sheets. Lookups by sheet go through #styleFileOf, so that
 * acceptsHeader decides everywhere which sheets take part.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {CSSModel} from '#core/sdk/ids.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {NetworkProject} from './NetworkProject.ts';
import {StyleFile} from './StyleFile.ts';

/** Creates one file for all style sheets with the same URL. */
export class StylesSourceMapping {
  readonly cssModel: CSSModel;
  readonly #project: ContentProviderBasedProject;
  /** Contains the sheets for rules that the user adds. */
  readonly #inspectorProject: ContentProviderBasedProject;
  /**
   * Keyed by resource URL, for both projects together. The first sheet with a URL thus decides
   * which project the file is in.
   */
  readonly #styleFiles = new Map<string, StyleFile>();
  readonly #listeners: EventDescriptor[];

  constructor(cssModel: CSSModel, workspace: WorkspaceImpl) {
    const target = cssModel.target();
    this.cssModel = cssModel;
    this.#project = NetworkProject.create(workspace, `css:${target.id()}`, 'network', target);
    this.#inspectorProject = new ContentProviderBasedProject(
      workspace,
      `inspector:${target.id()}`,
      'inspector',
      '',
      true,
    );
    this.#listeners = [
      cssModel.addEventListener('StyleSheetAdded', ({data}) => this.#headerAdded(data)),
      cssModel.addEventListener('StyleSheetRemoved', ({data}) => this.#headerRemoved(data)),
      cssModel.addEventListener('StyleSheetChanged', ({data}) => {
        const header = cssModel.styleSheetHeaderForId(data.styleSheetId);
        // The event has only the sheet's id. A sheet that the model no longer knows is ignored.
        if (header) {
          this.#styleFileOf(header)?.styleSheetChanged(header);
        }
      }),
    ];
  }

  /** An inline sheet without a name of its own is shown in its document. */
  acceptsHeader(header: CSSStyleSheetHeader): boolean {
    // A sheet made through the inspector is exempt even if it is inline, and gets a file in
    // #inspectorProject.
    const isInDocument = header.isInline && !header.hasSourceURL && !header.isViaInspector();
    return !header.isConstructedByNew() && !isInDocument && Boolean(header.resourceURL());
  }

  #styleFileOf(header: CSSStyleSheetHeader): StyleFile | undefined {
    // A rejected sheet can have the same URL as an accepted one. Without the check it would be
    // given a file that it isn't part of.
    return this.acceptsHeader(header) ? this.#styleFiles.get(header.resourceURL()) : undefined;
  }

  rawLocationToUILocation(rawLocation: CSSLocation): UILocation | null {
    const header = rawLocation.header();
    const styleFile = header && this.#styleFileOf(header);
    if (!styleFile) {
      return null;
    }
    const {lineNumber, columnNumber} = rawLocation;
    const {startLine, startColumn} = TextRange.createFromLocation(lineNumber, columnNumber).relativeTo(
      ...startOf(header),
    );
    return styleFile.uiSourceCode.uiLocation(startLine, startColumn);
  }

  uiLocationToRawLocations({uiSourceCode, lineNumber, columnNumber = 0}: UILocation): CSSLocation[] {
    const styleFile = this.#styleFiles.get(uiSourceCode.url());
    // The file itself is compared because another project may have a file with the same URL. The
    // result has one location for each sheet of the file.
    return [...(styleFile?.uiSourceCode === uiSourceCode ? styleFile.headers : [])].map(header => {
      const {startLine, startColumn} = TextRange.createFromLocation(lineNumber, columnNumber).relativeFrom(
        ...startOf(header),
      );
      return new CSSLocation(header, startLine, startColumn);
    });
  }

  addSourceMap(url: string, sourceMapURL: string): void {
    this.#styleFiles.get(url)?.addSourceMap(url, sourceMapURL);
  }

  #headerAdded(header: CSSStyleSheetHeader): void {
    const existing = this.#styleFileOf(header);
    if (existing) {
      existing.addHeader(header);
    } else if (this.acceptsHeader(header)) {
      const styleFile = new StyleFile(
        this.cssModel,
        header.isViaInspector() ? this.#inspectorProject : this.#project,
        header,
      );
      // Added before the file is announced, because listeners map its positions immediately.
      this.#styleFiles.set(header.resourceURL(), styleFile);
      styleFile.publish();
    }
  }

  #headerRemoved(header: CSSStyleSheetHeader): void {
    const styleFile = this.#styleFileOf(header);
    // The last sheet stays in headers, because StyleFile reads its text from the first one and
    // can't do without. The check relies on the removed sheet being the one that is left.
    if (styleFile?.headers.size === 1) {
      this.#styleFiles.delete(header.resourceURL());
      styleFile.dispose();
    } else {
      styleFile?.removeHeader(header);
    }
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
    // Each file has listeners of its own and perhaps a scheduled update, which disposing of the
    // file stops.
    for (const styleFile of this.#styleFiles.values()) {
      styleFile.dispose();
    }
    this.#styleFiles.clear();
    this.#project.dispose();
    this.#inspectorProject.dispose();
  }
}

/**
 * The file of an inline sheet contains only the sheet, while the sheet's locations count from the start of the
 * document.
 */
function startOf({
  isInline,
  hasSourceURL,
  startLine,
  startColumn,
}: CSSStyleSheetHeader): [line: number, column: number] {
  return isInline && hasSourceURL ? [startLine, startColumn] : [0, 0];
}

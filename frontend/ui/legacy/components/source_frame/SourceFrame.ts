import {bracketMatching} from '@codemirror/language';
import {
  Compartment,
  EditorSelection,
  EditorState,
  type EditorStateConfig,
  type Extension,
  Prec,
  type StateEffect,
  Text,
} from '@codemirror/state';
import {EditorView, lineNumbers, type ViewUpdate} from '@codemirror/view';
import {indentationMarkers} from '@replit/codemirror-indentation-markers';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {
  type FormatterSourceMapping,
  formatScriptContent,
  type ScriptFormatterResult,
} from '#models/formatter/ScriptFormatter.ts';
import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import {isMinified} from '#models/text_utils/TextUtils.ts';
import type {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import {languageFromMIME} from '#ui/components/code_highlighter/CodeHighlighter.ts';
import * as Config from '#ui/components/text_editor/config.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarItem, ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import type {ReplaceProvider, SearchableView, SearchConfig, SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {nonBreakableLines} from './breakableLines.ts';
import {EditorSearch} from './EditorSearch.ts';
import {infobarArea} from './infobars.ts';
import {
  byBytecodeOffset,
  byOriginalLine,
  bytecodeOffsetDigits,
  type LineNumberFormatter,
  numberLinesBy,
} from './lineNumbers.ts';
import {lineWrapping} from './lineWrapping.ts';
import {hasEndlessLine, LONG_TEXT, toDocument} from './longText.ts';
import {selfXssWarningDisabledSetting, showSelfXssWarning} from './pasteWarning.ts';
import {readContent} from './readContent.ts';
import {searchHighlighting} from './textSearch.ts';
import {updateEditor} from './updateEditor.ts';

const UIStrings = {
  source: 'Source',
  prettyPrint: 'Pretty print',
  loading: 'Loading…',
  formatting: 'Formatting…',
  binaryContent: 'This content is binary and has no text to show.',
  copy: 'Copy',
  /** @example {2} PH1 */
  dSelections: '{PH1} selections',
  /** @example {1a3} PH1 */
  bytecodePosition: 'Bytecode position 0x{PH1}',
  /** @example {2} PH1 @example {5} PH2 */
  lineColumn: 'Line {PH1}, column {PH2}',
  /** @example {4} PH1 */
  dCharactersSelected: '{PH1} characters selected',
  /** @example {2} PH1 @example {80} PH2 */
  dLinesDCharactersSelected: '{PH1} lines, {PH2} characters selected',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/SourceFrame', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface SourceFrameOptions {
  /** False leaves out the gutter with the numbers. */
  lineNumbers?: boolean;
  lineWrapping?: boolean;
}

/** A place in a text; both count from 0. */
export interface RevealLocation {
  lineNumber: number;
  columnNumber?: number;
}

/** An offset, a place, or the range between two places. */
export type RevealPosition = number | RevealLocation | {from: RevealLocation; to: RevealLocation};

export interface SourceFrameEventTypes {
  EditorUpdate: ViewUpdate;
  EditorScroll: undefined;
  /** `toolbarItems` now returns something else. */
  ToolbarItemsChanged: undefined;
}

interface RevealRequest {
  position: RevealPosition;
  shouldHighlight?: boolean;
}

const fillsFrame = EditorView.theme({'&.cm-editor': {flex: '1 1 0', minHeight: '0'}});
const markerColors = {
  light: 'var(--sys-color-divider)',
  dark: 'var(--sys-color-divider)',
  activeLight: 'var(--sys-color-divider-prominent)',
  activeDark: 'var(--sys-color-divider-prominent)',
};
const indentMarkers = indentationMarkers({colors: markerColors});
/** The end of the active block may lie millions of lines away. */
const plainIndentMarkers = indentationMarkers({colors: markerColors, highlightActiveBlock: false});
/** For very long lines, in which looking for the matching bracket would block the page. */
const endlessLines = [lineWrapping, bracketMatching({brackets: '\uffff\uffff'})];
/** Longer texts are pretty-printed only when the user asks for it. */
const LONGEST_AUTO_PRETTY_PRINT = 5_000_000;

/**
 * Shows the text of a resource in an editor, read-only unless a subclass makes it editable. It can pretty-print the
 * text, and converts between original and displayed positions. Long texts are processed without blocking the page, so
 * changes appear with a delay. The latest request wins.
 */
export class SourceFrameImpl
  extends eventMixin<SourceFrameEventTypes, typeof SimpleView>(SimpleView)
  implements SearchProvider, ReplaceProvider
{
  declare currentQuery?: string;
  declare currentSearchMatches?: number;
  /** The editor shows the content. */
  contentSet = false;

  protected readonly options: SourceFrameOptions;
  protected readonly lazyContent: () => Promise<ContentDataOrError>;
  protected prettyInternal = false;
  protected rawContent: string | Text | null = null;
  protected formattedMap: FormatterSourceMapping | null = null;
  protected readonly prettyToggle: ToolbarToggle;
  protected readonly progressToolbarItem = new ToolbarItem(document.createElement('div'));
  protected readonly textEditorInternal: TextEditor;
  protected baseDoc: Text;
  protected prettyBaseDoc: Text | null = null;
  protected delayedFindSearchMatches: (() => void) | null = null;
  protected loadError = false;
  /** True while the document is being replaced, which doesn't count as an edit. */
  protected muteChangeEventsForSetContent = false;
  protected readonly sourcePosition = new ToolbarText();
  protected editable = false;
  protected positionToReveal: RevealRequest | null = null;
  protected lineToScrollTo: number | null = null;
  protected selectionToSet: TextRange | null = null;
  protected loadedInternal = false;
  readonly #firstContent = Promise.withResolvers<void>();
  protected contentRequested = false;
  protected wasmDisassemblyInternal: WasmDisassembly | null = null;
  protected readonly selfXssWarningDisabledSetting = selfXssWarningDisabledSetting();
  protected displayedSelection: EditorSelection | null = null;

  readonly #lineNumberSlot = new Compartment();
  readonly #editableSlot = new Compartment();
  readonly #languageSlot = new Compartment();
  /** Loads are numbered in the order in which they begin. */
  #lastLoad = 0;
  #shownLoad = 0;
  /** Counts the requests to show another text. The results of older ones are dropped. */
  #wish = 0;
  readonly #search: EditorSearch;
  #hasEndlessLine = false;
  /** The indentation of the pretty-printed text. */
  #indent = '';
  #prettyByUser?: boolean;
  /** Minified text is laid out if the setting says so. */
  #mayAutoPrettyPrint = false;
  /** What the setting was when the text was last shown. */
  #autoPrettyPrint = false;
  #isPrettyBySetting = false;
  #isPrettyTextAwaited = false;
  #mappingOfNextDocument: FormatterSourceMapping | null = null;
  /**
   * Where the text is to be scrolled to in the next frame. That may take long, as in a hidden window, and meanwhile the
   * text may be replaced again.
   */
  #placeToRestore: StateEffect<unknown> | null = null;
  /** What was selected when the last document was replaced, as places of the original text. */
  #replacedSelection: Array<[line: number, column: number]> = [];

  constructor(lazyContent: () => Promise<ContentDataOrError>, options: SourceFrameOptions = {}) {
    super(i18nString(UIStrings.source), false, 'source');
    this.options = options;
    this.lazyContent = lazyContent;
    this.prettyToggle = new ToolbarToggle(i18nString(UIStrings.prettyPrint), 'brackets', undefined, 'pretty-print');
    this.prettyToggle.addEventListener('Click', () => void this.setPretty(this.prettyToggle.isToggled()));
    this.prettyToggle.setVisible(false);

    this.textEditorInternal = new TextEditor(this.#placeholderState(''));
    this.textEditorInternal.style.cssText = 'display: flex; flex: auto; flex-direction: column; min-height: 0';
    this.baseDoc = this.textEditorInternal.state.doc;
    this.#search = new EditorSearch(this.textEditorInternal);
    this.element.append(this.textEditorInternal);
    this.element.addEventListener('keydown', event => {
      if (event.defaultPrevented) {
        event.stopPropagation();
      }
    });
    this.setDefaultFocusedElement(this.textEditorInternal);
  }

  get textEditor(): TextEditor {
    return this.textEditorInternal;
  }

  get loaded(): boolean {
    return this.loadedInternal;
  }

  get pretty(): boolean {
    return this.prettyInternal;
  }

  /** Whether the user has switched pretty-printing on or off for this text. Else it is left to the setting. */
  get prettyByUser(): boolean | undefined {
    return this.#prettyByUser;
  }

  /** True while the original text is shown because the formatter is still working. */
  get isPrettyTextAwaited(): boolean {
    return this.#isPrettyTextAwaited;
  }

  get wasmDisassembly(): WasmDisassembly | null {
    return this.wasmDisassemblyInternal;
  }

  get contentType(): string {
    return this.getContentType();
  }

  /** The MIME type that decides highlighting and pretty-printing. */
  getContentType(): string {
    return '';
  }

  hasLoadError(): boolean {
    return this.loadError;
  }

  /** Completes when the text can be edited, or there is none to show. */
  whenLoaded(): Promise<void> {
    return this.#firstContent.promise;
  }

  // ---- The editor

  /** Subclasses add their own. */
  protected editorConfiguration(text: string | Text): Extension[] {
    const hasLineNumbers = this.options.lineNumbers !== false;
    return [
      EditorView.updateListener.of(update => this.dispatchEventToListeners('EditorUpdate', update)),
      Config.baseConfiguration(text),
      Config.closeBrackets.instance(),
      Config.autocompletion.instance(),
      Config.showWhitespace.instance(),
      Config.allowScrollPastEof.instance(),
      Prec.lowest(Config.codeFolding.instance()),
      Config.autoDetectIndent.instance(),
      EditorView.domEventHandlers({
        focus: () => this.onFocus(),
        blur: () => this.onBlur(),
        paste: () => this.onPaste(),
        scroll: () => this.dispatchEventToListeners('EditorScroll'),
        contextmenu: event => this.onContextMenu(event),
      }),
      hasLineNumbers
        ? lineNumbers({
            domEventHandlers: {
              contextmenu: (_view, {from}, event) => this.onLineGutterContextMenu(from, event as MouseEvent),
            },
          })
        : [],
      EditorView.updateListener.of(({selectionSet, docChanged}) => {
        if (selectionSet || docChanged) {
          this.updateSourcePosition();
          if (this.#isPrettyTextAwaited && !this.muteChangeEventsForSetContent) {
            // The user has gone elsewhere before the pretty-printed text was there.
            this.#dropStoredPlace();
          }
        }
        if (docChanged && !this.muteChangeEventsForSetContent) {
          this.onTextChanged();
        }
      }),
      searchHighlighting,
      nonBreakableLines(this.#nonBreakableOffsets(text)),
      this.options.lineWrapping ? lineWrapping : [],
      this.#hasEndlessLine ? endlessLines : [],
      text.length > LONG_TEXT ? plainIndentMarkers : indentMarkers,
      infobarArea,
      fillsFrame,
    ];
  }

  #placeholderState(text: string): EditorState {
    return EditorState.create({
      doc: text,
      extensions: [Config.baseConfiguration(text), EditorState.readOnly.of(true), EditorView.lineWrapping, fillsFrame],
    });
  }

  #nonBreakableOffsets(text: string | Text): number[] {
    if (!this.wasmDisassemblyInternal) {
      return [];
    }
    const doc = typeof text === 'string' ? Text.of(text.split('\n')) : text;
    return [...this.wasmDisassemblyInternal.nonBreakableLineNumbers()]
      .filter(lineNumber => lineNumber < doc.lines)
      .map(lineNumber => doc.line(lineNumber + 1).from);
  }

  protected getLineNumberFormatter(): Extension {
    const formatter = this.options.lineNumbers === false ? null : this.#lineNumberFormatter();
    return formatter ? numberLinesBy(formatter) : [];
  }

  #lineNumberFormatter(): LineNumberFormatter | null {
    if (this.wasmDisassemblyInternal) {
      return byBytecodeOffset(this.wasmDisassemblyInternal);
    }
    return this.formattedMap && byOriginalLine(this.formattedMap);
  }

  /** Highlights the text as another type from now on. */
  async updateLanguageMode(mimeType: string): Promise<void> {
    const language = await languageFromMIME(mimeType);
    updateEditor(this.textEditor, {effects: this.#languageSlot.reconfigure(language ?? [])});
  }

  setEditable(editable: boolean): void {
    if (this.editable !== editable) {
      this.editable = editable;
      if (this.loaded) {
        updateEditor(this.textEditor, {effects: this.#editableSlot.reconfigure(EditorState.readOnly.of(!editable))});
      }
    }
  }

  canEditSource(): boolean {
    return this.editable;
  }

  // ---- Hooks of the editor; true ends what the browser would do

  protected onFocus(): void {}

  protected onBlur(): void {}

  protected onPaste(): boolean {
    if (!this.editable || this.selfXssWarningDisabledSetting.get()) {
      return false;
    }
    void this.showSelfXssWarning();
    return true;
  }

  async showSelfXssWarning(): Promise<void> {
    await showSelfXssWarning();
  }

  /** An edit turns the displayed text into the original one, which can't be pretty-printed until it is saved. */
  protected onTextChanged(): void {
    // A text that is still being prepared, such as the pretty-printed one, would replace what was typed.
    this.#wish++;
    this.#isPrettyTextAwaited = false;
    this.rawContent = this.textEditor.state.doc;
    if (this.prettyInternal || this.formattedMap) {
      this.prettyInternal = false;
      this.#prettyByUser = undefined;
      this.formattedMap = null;
      this.updatePrettyPrintState();
      updateEditor(this.textEditor, {effects: this.#lineNumberSlot.reconfigure([])});
    }
    this.prettyToggle.setEnabled(false);
    if (this.#search.config) {
      // The positions of the matches have changed.
      this.performSearch(this.#search.config, false);
    }
  }

  /** To be called when the displayed text is the saved one. */
  protected contentCommitted(): void {
    this.baseDoc = this.textEditor.state.doc;
    this.prettyBaseDoc = null;
    this.rawContent = this.baseDoc;
    this.formattedMap = null;
    this.prettyToggle.setEnabled(true);
  }

  protected onContextMenu(event: MouseEvent): boolean {
    const {editor} = this.textEditor;
    const offset = editor.posAtCoords(event) ?? editor.state.selection.main.head;
    const {lineNumber, columnNumber} = this.textEditor.toLineColumn(offset);
    const contextMenu = new ContextMenu(event);
    this.populateTextAreaContextMenu(contextMenu, lineNumber, columnNumber);
    void contextMenu.show();
    return true;
  }

  protected onLineGutterContextMenu(position: number, event: MouseEvent): boolean {
    const contextMenu = new ContextMenu(event);
    this.populateLineGutterContextMenu(contextMenu, this.textEditor.toLineColumn(position).lineNumber);
    void contextMenu.show();
    return true;
  }

  /** This menu replaces the browser's own, which offers to copy. */
  protected populateTextAreaContextMenu(contextMenu: ContextMenu, _lineNumber: number, _columnNumber: number): void {
    const {state} = this.textEditor;
    const {from, to, empty} = state.selection.main;
    if (!empty) {
      const copy = () => void InspectorFrontendHostInstance.copyText(state.sliceDoc(from, to));
      contextMenu.clipboardSection().appendItem(i18nString(UIStrings.copy), copy, {jslogContext: 'copy'});
    }
  }

  protected populateLineGutterContextMenu(_contextMenu: ContextMenu, _lineNumber: number): void {}

  // ---- Being shown

  override wasShown(): void {
    super.wasShown();
    moduleSetting('text-editor-indent').addChangeListener(this.#layOutAnew, this);
    moduleSetting('auto-pretty-print-minified').addChangeListener(this.#followAutoPrettyPrint, this);
    if (!this.contentRequested) {
      this.contentRequested = true;
      void this.setContentDataOrError(this.lazyContent());
    }
    this.#layOutAnew();
    this.#followAutoPrettyPrint();
    this.wasShownOrLoaded();
  }

  override willHide(): void {
    super.willHide();
    moduleSetting('text-editor-indent').removeChangeListener(this.#layOutAnew, this);
    moduleSetting('auto-pretty-print-minified').removeChangeListener(this.#followAutoPrettyPrint, this);
  }

  /** Pretty-prints again if the indentation setting has changed. */
  #layOutAnew(): void {
    if (this.formattedMap && this.#indent !== moduleSetting<string>('text-editor-indent').get()) {
      void this.#layOut(true);
    }
  }

  /** Changes neither what the user has chosen for this text, nor a text with edits. */
  #followAutoPrettyPrint(): void {
    const isOn = moduleSetting<boolean>('auto-pretty-print-minified').get();
    if (!this.loaded || isOn === this.#autoPrettyPrint) {
      return;
    }
    this.#autoPrettyPrint = isOn;
    const isEdited = !this.textEditor.state.doc.eq(this.baseDoc);
    const canChange = this.prettyInternal ? this.#isPrettyBySetting : this.#isLaidOutAtOnce(String(this.rawContent));
    if (canChange && !isEdited && this.prettyInternal !== isOn) {
      this.#isPrettyBySetting = isOn;
      void this.#layOut(isOn);
    }
  }

  #isLaidOutAtOnce(text: string): boolean {
    return (
      this.#mayAutoPrettyPrint &&
      this.#autoPrettyPrint &&
      this.#prettyByUser !== false &&
      text.length <= LONGEST_AUTO_PRETTY_PRINT &&
      isMinified(text)
    );
  }

  protected wasShownOrLoaded(): void {
    this.#revealIfNeeded();
    this.#selectIfNeeded();
    this.#scrollIfNeeded();
    if (!this.isShowing()) {
      return;
    }
    const {dom, contentDOM} = this.textEditor.editor;
    const annotate = (element: Element | null, jslog: unknown) => element?.setAttribute('jslog', String(jslog));
    annotate(dom.querySelector('.cm-lineNumbers'), VisualLogging.gutter('line-numbers').track({click: true}));
    annotate(dom.querySelector('.cm-foldGutter'), VisualLogging.gutter('fold'));
    annotate(contentDOM, VisualLogging.textField().track({change: true}));
  }

  override async toolbarItems(): Promise<ToolbarItem[]> {
    return [this.prettyToggle, this.sourcePosition, this.progressToolbarItem];
  }

  setSearchableView(view: SearchableView | null): void {
    this.#search.searchableView = view;
  }

  // ---- Content

  /** Shows the promised content, unless a load that began later has ended already. */
  async setContentDataOrError(contentPromise: Promise<ContentDataOrError>): Promise<void> {
    await this.#load(contentPromise);
    if (this.contentSet || this.loadError) {
      this.#firstContent.resolve();
    }
  }

  async #load(contentPromise: Promise<ContentDataOrError>): Promise<void> {
    const load = ++this.#lastLoad;
    const progress = this.#showProgress(i18nString(UIStrings.loading));

    const content = await readContent(contentPromise, i18nString(UIStrings.binaryContent));
    progress.done();
    if (load < this.#shownLoad) {
      return;
    }
    this.#shownLoad = load;
    this.wasmDisassemblyInternal = content.disassembly ?? null;
    if (content.text === this.rawContent && content.error === undefined && !this.loadError) {
      return;
    }

    this.rawContent = content.text;
    this.prettyToggle.setEnabled(true);
    this.loadError = content.error !== undefined;
    if (content.error !== undefined) {
      this.#wish++;
      this.formattedMap = null;
      this.textEditor.state = this.#placeholderState(content.error);
      this.prettyToggle.setEnabled(false);
      return;
    }
    const text = content.text ?? '';
    this.#autoPrettyPrint = moduleSetting<boolean>('auto-pretty-print-minified').get();
    if (!this.prettyInternal) {
      this.#isPrettyBySetting = this.#isLaidOutAtOnce(text);
      if (!this.#isPrettyBySetting) {
        await this.setContent(text);
        return;
      }
    }
    if (text.length > LONG_TEXT && !this.loaded) {
      this.#isPrettyTextAwaited = true;
      await this.setContent(text);
    }
    await this.#layOut(true);
  }

  #showProgress(title: string): ProgressIndicator {
    const progress = new ProgressIndicator({showStopButton: false});
    progress.setTitle(title);
    progress.setTotalWork(100);
    progress.setWorked(1);
    progress.show(this.progressToolbarItem.element);
    return progress;
  }

  /** Replaces the document. Subclasses override it and await this. */
  async setContent(text: string | Text): Promise<void> {
    const wish = ++this.#wish;
    const mapping = this.#mappingOfNextDocument;
    this.#mappingOfNextDocument = null;
    const [document, language] = await Promise.all([
      typeof text === 'string' ? toDocument(text) : text,
      languageFromMIME(this.getContentType()),
    ]);
    if (wish !== this.#wish) {
      return;
    }

    this.muteChangeEventsForSetContent = true;
    const place =
      this.loaded && this.isShowing() ? (this.#placeToRestore ?? this.textEditor.editor.scrollSnapshot()) : null;
    this.loadedInternal = true;
    const {doc, selection} = this.textEditor.state;
    const {from, to} = selection.main;
    this.#replacedSelection = [from, to].map(offset => {
      const {lineNumber, columnNumber} = this.textEditor.toLineColumn(offset);
      return this.prettyToRawLocation(lineNumber, columnNumber);
    });
    // As a response that is still arriving.
    const hasGrown = !this.formattedMap && !mapping && doc.length > 0 && document.slice(0, doc.length).eq(doc);
    this.formattedMap = mapping;
    this.prettyInternal = mapping !== null;
    const hadEndlessLine = this.#hasEndlessLine;
    this.#hasEndlessLine = typeof text === 'string' && hasEndlessLine(text);
    const needsSameConfiguration =
      this.#hasEndlessLine === hadEndlessLine && document.length > LONG_TEXT === doc.length > LONG_TEXT;
    if (hasGrown && this.contentSet && !this.editable && needsSameConfiguration) {
      // With another state, the editor would forget that the user is just selecting by mouse.
      this.textEditor.dispatch({changes: {from: doc.length, insert: document.slice(doc.length)}});
    } else {
      this.textEditor.state = this.createState({
        doc: document,
        selection: hasGrown ? selection : undefined,
        extensions: [
          this.editorConfiguration(document.length > LONG_TEXT ? document : text),
          this.#languageSlot.of(language ?? []),
          this.#lineNumberSlot.of(this.getLineNumberFormatter()),
          this.#editableSlot.of(EditorState.readOnly.of(!this.editable)),
        ],
      });
    }
    this.baseDoc = this.textEditor.state.doc;
    this.contentSet = true;
    if (place) {
      this.#placeToRestore = place;
      this.textEditor.dispatch({effects: place});
      this.textEditor.editor.requestMeasure({read: () => (this.#placeToRestore = null)});
    }
    this.displayedSelection = null;
    this.updateSourcePosition();
    this.updatePrettyPrintState();
    this.wasShownOrLoaded();
    if (this.delayedFindSearchMatches) {
      this.delayedFindSearchMatches();
      this.delayedFindSearchMatches = null;
    } else {
      this.#search.refresh();
    }
    this.muteChangeEventsForSetContent = false;
  }

  protected createState(config: EditorStateConfig & {doc: Text}): EditorState {
    return EditorState.create(config);
  }

  /** Switches between pretty-printed and original text. The selection stays on the same code. */
  async setPretty(on: boolean): Promise<void> {
    this.#prettyByUser = on;
    this.#isPrettyBySetting = false;
    await this.#layOut(on);
  }

  async #layOut(on: boolean): Promise<void> {
    const wish = ++this.#wish;
    const wasLoaded = this.loaded;
    this.prettyInternal = on;
    this.prettyToggle.setEnabled(false);

    const original = this.rawContent ?? '';
    const formatted = on ? await this.#format(String(original)) : null;
    if (wish !== this.#wish) {
      return;
    }
    if (this.#isPrettyTextAwaited && !formatted) {
      this.#dropStoredPlace();
    }
    this.#isPrettyTextAwaited = false;
    const hasPlace = (this.selectionToSet ?? this.lineToScrollTo) !== null;
    this.#mappingOfNextDocument = formatted?.formattedMapping ?? null;
    const replacement = this.setContent(formatted?.formattedContent ?? original);
    const replacementWish = this.#wish;
    await replacement;
    if (replacementWish !== this.#wish) {
      return;
    }
    this.prettyBaseDoc = formatted && this.baseDoc;
    if (wasLoaded && !hasPlace) {
      const [head, anchor] = this.#replacedSelection.map(([line, column]) => {
        const [lineNumber, columnNumber] = this.rawToPrettyLocation(line, column);
        return {lineNumber, columnNumber};
      });
      this.textEditor.revealPosition(this.textEditor.createSelection(head, anchor), false);
    }
  }

  /** Null when the formatter fails, so that the original text stays. */
  async #format(text: string): Promise<ScriptFormatterResult | null> {
    this.#indent = moduleSetting<string>('text-editor-indent').get();
    const progress = this.#showProgress(i18nString(UIStrings.formatting));
    try {
      return await formatScriptContent(this.contentType, text, this.#indent);
    } catch (error) {
      console.error(error);
      return null;
    } finally {
      progress.done();
    }
  }

  protected updatePrettyPrintState(): void {
    this.prettyToggle.setEnabled(!this.loadError);
    this.prettyToggle.setToggled(this.prettyInternal);
  }

  /** To be called before the text is loaded, with what the user has chosen for it earlier. */
  restorePretty(on: boolean): void {
    if (this.prettyToggle.visible()) {
      this.#prettyByUser = on;
      this.prettyInternal = on;
    }
  }

  /** With `autoPrettyPrint`, minified text is pretty-printed at once, unless the user has switched that off. */
  setCanPrettyPrint(canPrettyPrint: boolean, autoPrettyPrint?: boolean): void {
    this.#mayAutoPrettyPrint = canPrettyPrint && Boolean(autoPrettyPrint);
    this.prettyToggle.setVisible(canPrettyPrint);
  }

  // ---- Places: those of the original text, and those of the text on the screen

  rawToPrettyLocation(line: number, column = 0): [line: number, column: number] {
    return this.formattedMap?.originalToFormatted(line, column) ?? [line, column];
  }

  prettyToRawLocation(line: number, column = 0): [line: number, column: number] {
    return this.formattedMap?.formattedToOriginal(line, column) ?? [line, column];
  }

  /** A position in WebAssembly is an offset in the module, which is stored as the column. */
  uiLocationToEditorLocation(line: number, column = 0): {lineNumber: number; columnNumber: number} {
    if (this.wasmDisassemblyInternal) {
      return {
        lineNumber: Math.max(0, this.wasmDisassemblyInternal.bytecodeOffsetToLineNumber(column)),
        columnNumber: 0,
      };
    }
    const [lineNumber, columnNumber] = this.rawToPrettyLocation(line, column);
    return {lineNumber, columnNumber};
  }

  editorLocationToUILocation(line: number, column?: number): RevealLocation {
    if (this.wasmDisassemblyInternal) {
      return {lineNumber: 0, columnNumber: this.wasmDisassemblyInternal.lineNumberToBytecodeOffset(line)};
    }
    const [lineNumber, columnNumber] = this.prettyToRawLocation(line, column);
    return {lineNumber, columnNumber: column === undefined ? undefined : columnNumber};
  }

  protected updateSourcePosition(): void {
    const {state} = this.textEditor;
    const {selection, doc} = state;
    if (this.displayedSelection?.eq(selection)) {
      return;
    }
    this.displayedSelection = selection;
    this.sourcePosition.setText(this.#describe(selection, doc));
  }

  #describe({ranges, main}: EditorSelection, doc: Text): string {
    if (ranges.length > 1) {
      return i18nString(UIStrings.dSelections, {PH1: ranges.length});
    }
    if (main.empty) {
      const {lineNumber, columnNumber} = this.textEditor.toLineColumn(main.head);
      const [line, column] = this.prettyToRawLocation(lineNumber, columnNumber);
      const disassembly = this.wasmDisassemblyInternal;
      if (disassembly) {
        const offset = disassembly.lineNumberToBytecodeOffset(line) ?? 0;
        const digits = offset.toString(16).padStart(bytecodeOffsetDigits(disassembly), '0');
        return i18nString(UIStrings.bytecodePosition, {PH1: digits});
      }
      return i18nString(UIStrings.lineColumn, {PH1: line + 1, PH2: column + 1});
    }
    const characters = main.to - main.from;
    const lines = doc.lineAt(main.to).number - doc.lineAt(main.from).number + 1;
    return lines === 1
      ? i18nString(UIStrings.dCharactersSelected, {PH1: characters})
      : i18nString(UIStrings.dLinesDCharactersSelected, {PH1: lines, PH2: characters});
  }

  // ---- Revealing; what is asked for too early waits

  /** An offset refers to the displayed text, a line and column to the original one. */
  revealPosition(position: RevealPosition, shouldHighlight?: boolean): void {
    this.#dropStoredPlace();
    this.positionToReveal = {position, shouldHighlight};
    this.#revealIfNeeded();
  }

  #dropStoredPlace(): void {
    this.selectionToSet = null;
    this.lineToScrollTo = null;
  }

  #revealIfNeeded(): void {
    const request = this.positionToReveal;
    if (!request || !this.loaded || !this.isShowing()) {
      return;
    }
    this.positionToReveal = null;
    const {position, shouldHighlight} = request;
    this.textEditor.revealPosition(this.#selectionAt(position), shouldHighlight);
  }

  #selectionAt(position: RevealPosition): EditorSelection {
    const toEditor = ({lineNumber, columnNumber}: RevealLocation) =>
      this.uiLocationToEditorLocation(lineNumber, columnNumber);
    if (typeof position === 'number') {
      const {doc} = this.textEditor.state;
      const offset = position > doc.length ? doc.line(doc.lines).from : Math.max(0, position);
      return EditorSelection.single(offset);
    }
    return 'lineNumber' in position
      ? this.textEditor.createSelection(toEditor(position))
      : this.textEditor.createSelection(toEditor(position.to), toEditor(position.from));
  }

  /** Selects a range of the displayed text. */
  setSelection(range: TextRange): void {
    this.selectionToSet = range;
    this.#selectIfNeeded();
  }

  #selectIfNeeded(): void {
    const range = this.selectionToSet;
    if (range && this.loaded && !this.#isPrettyTextAwaited && this.isShowing()) {
      this.selectionToSet = null;
      const selection = this.textEditor.createSelection(
        {lineNumber: range.endLine, columnNumber: range.endColumn},
        {lineNumber: range.startLine, columnNumber: range.startColumn},
      );
      this.textEditor.dispatch({selection});
    }
  }

  /** Scrolls a line of the displayed text to the top. */
  scrollToLine(line: number): void {
    this.positionToReveal = null;
    this.lineToScrollTo = line;
    this.#scrollIfNeeded();
  }

  #scrollIfNeeded(): void {
    if (this.lineToScrollTo !== null && this.loaded && !this.#isPrettyTextAwaited && this.isShowing()) {
      const {doc, selection} = this.textEditor.state;
      const start = this.textEditor.toOffset({lineNumber: this.lineToScrollTo, columnNumber: 0});
      // The line may be much longer than the view.
      const offset = doc.lineAt(selection.main.head).from === start ? selection.main.head : start;
      this.lineToScrollTo = null;
      this.textEditor.dispatch({effects: EditorView.scrollIntoView(offset, {y: 'start', yMargin: 0})});
    }
  }

  // ---- Search

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }

  performSearch(searchConfig: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void {
    const search = () => this.#search.perform(searchConfig, shouldJump, jumpBackwards);
    if (this.contentSet) {
      search();
    } else {
      this.delayedFindSearchMatches = search;
    }
  }

  onSearchCanceled(): void {
    this.delayedFindSearchMatches = null;
    this.#search.cancel();
  }

  jumpToNextSearchResult(): void {
    this.#search.jumpToNext();
  }

  jumpToPreviousSearchResult(): void {
    this.#search.jumpToPrevious();
  }

  jumpToLastSearchResult(): void {
    this.#search.jumpToLast();
  }

  jumpToSearchResult(index: number): void {
    this.#search.jumpTo(index);
  }

  replaceSelectionWith(_searchConfig: SearchConfig, replacement: string): void {
    this.#search.replaceCurrent(replacement);
  }

  replaceAllWith(searchConfig: SearchConfig, replacement: string): void {
    this.#search.replaceAll(searchConfig, replacement);
  }
}

/*
 * Connects the workspace's files to a strip of tabs and to the search bar and toolbar around it.
 * Files arrive from workspace events, pass a filter and go to the tab container, which calls back
 * for a view when it opens a tab. Those views are cached here by file, apart from the tabs, and
 * are disposed of when the file leaves the workspace. When the container reports a selection or a
 * closed tab, the search, the toolbar and the replace option are moved to the view that is now
 * visible, and the event is passed on in a simpler form.
 */
import type {EventDescriptor, EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {removeEventListeners} from '#core/common/events/EventTarget.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {HEADERS_FILENAME} from '#models/persistence/headerOverrides.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {QuickOpenImpl} from '#ui/legacy/components/quick_open/QuickOpen.ts';
import {FontView} from '#ui/legacy/components/source_frame/FontView.ts';
import {ImageView} from '#ui/legacy/components/source_frame/ImageView.ts';
import type {RevealPosition} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import {endBatchUpdate, startBatchUpdate} from '#ui/legacy/dom/BatchUpdate.ts';
import {isTyping} from '#ui/legacy/dom/typing.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {
  type ReplaceProvider,
  SearchableView,
  type SearchConfig,
  type SearchProvider,
} from '#ui/legacy/views/SearchableView.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {HeadersView} from '../components/HeadersView.ts';
import {confirmLeavingUnsavedFiles} from './confirmLeaving.ts';
import {EditingLocationHistoryManager} from './EditingLocationHistoryManager.ts';
import {InplaceFormatterEditorAction} from './InplaceFormatterEditorAction.ts';
import {keepPageFileDrafts} from './pageFileDrafts.ts';
import {createPlaceholder} from './placeholder.ts';
import {keepSnippetDrafts} from './snippetDrafts.ts';
import styles from './sourcesView.css?inline';
import {type EditorSelectedEvent, TabbedEditorContainer} from './TabbedEditorContainer.ts';
import {type FrameOwner, UISourceCodeFrame} from './UISourceCodeFrame.ts';
import type {StoredViewedFile} from './ViewedFilesHistory.ts';

export interface EventTypes {
  EditorSelected: UISourceCode;
  /** `wasSelected` is true when no file is current afterwards. */
  EditorClosed: {uiSourceCode: UISourceCode; wasSelected: boolean};
}

/** The editor area: the tabs of the open files, the search bar and the toolbar below. A context flavor while shown. */
export class SourcesView extends eventMixin<EventTypes, typeof VBox>(VBox) implements SearchProvider, ReplaceProvider {
  readonly editorContainer: TabbedEditorContainer;
  readonly historyManager = new EditingLocationHistoryManager(this);
  /** When a file was edited last, by the page's clock. */
  lastModificationTime = Number.NEGATIVE_INFINITY;
  /**
   * Set in the constructor before the first file is added, because adding a file can open a tab
   * and build a frame that has this view as its owner.
   */
  readonly whenRestored: FrameOwner['whenRestored'];

  readonly #searchableView = new SearchableView(this, this, 'sources-view-search-config');
  /**
   * Holds one view per file, including files whose tab was closed. Entries change through
   * #rememberView and #forgetView, which keep the title listener in step with the map.
   */
  readonly #views = new Map<UISourceCode, Widget>();
  readonly #toolbarContainer: HTMLElement;
  readonly #fileToolbar = new Toolbar();
  readonly #bottomToolbar = new Toolbar();
  readonly #formatAction = new InplaceFormatterEditorAction(this);
  /**
   * Empty, or the one listener on the frame in view.
   */
  #toolbarListeners: EventDescriptor[] = [];
  /**
   * The frame that ran the last search, with its query. After a switch of tabs it can still name
   * the earlier frame, which the jump methods detect by comparing it with the current one.
   */
  #search: {frame: UISourceCodeFrame; config: SearchConfig} | null = null;

  constructor() {
    super();
    this.registerRequiredCSS(styles);
    this.element.id = 'sources-panel-sources-view';
    this.element.setAttribute('jslog', `${VisualLogging.pane('editor').track({keydown: 'Escape'})}`);
    this.setMinimumAndPreferredSizes(88, 52, 150, 100);
    this.#searchableView.setMinimalSearchQuerySize(0);
    this.#searchableView.show(this.element);

    const viewedFiles = Settings.instance().createListSetting<StoredViewedFile>(
      'previously-viewed-files',
      {url: 'string', resourceTypeName: 'string'},
      'Local',
    );
    viewedFiles.keepsEntriesOfOthers = false;
    this.editorContainer = new TabbedEditorContainer(this, viewedFiles, createPlaceholder());
    this.editorContainer.view.show(this.#searchableView.element);
    // Attached before the loop below, since adding a file may select its tab at once and send the
    // event.
    this.editorContainer.addEventListener('EditorSelected', ({data}) => this.#onEditorSelected(data));
    this.editorContainer.addEventListener('EditorClosed', ({data}) => this.#onEditorClosed(data));
    this.setDefaultFocusedChild(this.#searchableView);

    this.#toolbarContainer = this.element.createChild('div', 'sources-toolbar');
    this.#toolbarContainer.setAttribute('jslog', `${VisualLogging.toolbar('bottom')}`);
    this.#toolbarContainer.append(this.#fileToolbar, this.#bottomToolbar);

    const workspace = WorkspaceImpl.instance();
    keepSnippetDrafts(workspace);
    this.whenRestored = keepPageFileDrafts(workspace);
    // Each file in the loop may append a tab and build a view, so the two batch calls have to stay
    // paired around it.
    startBatchUpdate();
    for (const file of workspace.uiSourceCodes()) {
      this.#addUISourceCode(file);
    }
    endBatchUpdate();
    // Subscribing after the loop means that no file is handled twice. None is missed either, as
    // the constructor runs without a pause in between.
    workspace.addEventListener('UISourceCodeAdded', ({data}) => this.#addUISourceCode(data));
    workspace.addEventListener('UISourceCodeRemoved', ({data}) => this.#removeUISourceCodes([data]));
    workspace.addEventListener('ProjectRemoved', ({data}) => this.#removeUISourceCodes([...data.uiSourceCodes()]));
    TargetManager.instance().addScopeChangeListener(() => {
      const files = workspace.uiSourceCodesForProjectType('network');
      // Out-of-scope files go first, to free their entry for a file in scope with the same type
      // and URL. Otherwise that file would count as a mere copy. The loop may pass every network
      // file, because #addUISourceCode repeats the scope test.
      this.#removeUISourceCodes(files.filter(file => !isInScope(file)));
      for (const file of files) {
        this.#addUISourceCode(file);
      }
    });
    if (!window.opener) {
      confirmLeavingUnsavedFiles(workspace);
    }
  }

  /** Scores the files that were viewed before the current one. Recent ones score higher. */
  defaultUISourceCodeScores(): Map<UISourceCode, number> {
    // Scores are given before the first entry is cut off. For a history of a, b, c the pairs are
    // a=3, b=2, c=1, and the result is b=2, c=1. With one file or none the map is empty.
    const files = this.editorContainer.historyUISourceCodes();
    return new Map(files.map((file, index) => [file, files.length - index] as const).slice(1));
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(SourcesView, this);
  }

  override willHide(): void {
    Context.instance().setFlavor(SourcesView, null);
    super.willHide();
  }

  leftToolbar(): Toolbar {
    return this.editorContainer.leftToolbar();
  }

  rightToolbar(): Toolbar {
    return this.editorContainer.rightToolbar();
  }

  bottomToolbar(): Toolbar {
    return this.#bottomToolbar;
  }

  toolbarContainerElement(): HTMLElement {
    return this.#toolbarContainer;
  }

  searchableView(): SearchableView {
    return this.#searchableView;
  }

  visibleView(): Widget | null {
    return this.editorContainer.visibleView;
  }

  /**
   * Null when no tab is open and also for images, fonts and header files, so callers have to allow
   * for a file that is open without a text frame.
   */
  currentSourceFrame(): UISourceCodeFrame | null {
    const view = this.visibleView();
    return view instanceof UISourceCodeFrame ? view : null;
  }

  currentUISourceCode(): UISourceCode | null {
    return this.editorContainer.currentFile();
  }

  toggleBreakpointsActiveState(active: boolean): void {
    this.editorContainer.view.element.classList.toggle('breakpoints-deactivated', !active);
  }

  updateLastModificationTime(): void {
    // This clock doesn't follow changes of the system time. Until the first call the field is
    // negative infinity, so the time since the last edit comes out as infinite, not as a small
    // number.
    this.lastModificationTime = performance.now();
  }

  /** Does nothing while the user is typing in the current file, since the next keys are meant for that. */
  showSourceLocation(
    file: UISourceCode,
    location?: RevealPosition,
    omitFocus?: boolean,
    omitHighlight?: boolean,
  ): void {
    if (isTyping(this.visibleView()?.element)) {
      return;
    }
    // The cursor has to be noted before showFile runs, because afterwards the current frame may
    // belong to the file being shown.
    const left = this.currentSourceFrame();
    if (left) {
      this.historyManager.updateCurrentState(left.uiSourceCode(), left.textEditor.state.selection.main.head);
    }
    // A reload may have replaced the file since a search or a list has found it.
    this.editorContainer.showFile(file.isPresent() ? file : (this.editorContainer.canonicalFile(file) ?? file));
    // The frame is looked up anew, as the tab has changed by now. Views other than text frames
    // ignore the location.
    if (location !== undefined) {
      this.currentSourceFrame()?.revealPosition(location, !omitHighlight);
    }
    if (!omitFocus) {
      this.visibleView()?.focus();
    }
  }

  /** Takes the focus away from the text that is in view, but not out of the editor area. */
  focusTabs(): void {
    this.editorContainer.view.contentElement.focus();
  }

  // ---- The files' views

  #addUISourceCode(file: UISourceCode): void {
    const project = file.project();
    // The scope of a target matters for network files alone. Files of other projects pass unless
    // they belong to a service project or to the overrides folder.
    const isLeftOut =
      project.isServiceProject() ||
      (project.type() === 'filesystem' && FileSystemWorkspaceBinding.fileSystemType(project) === 'overrides') ||
      (project.type() === 'network' && !isInScope(file));
    if (isLeftOut) {
      return;
    }
    // The container may still hold a file that is gone under the same type and URL. It has to give
    // way first, or the new file would be taken for its copy. One with unsaved changes stays, so
    // that these aren't lost.
    const shown = this.editorContainer.canonicalFile(file);
    if (shown && !shown.isPresent() && !shown.isDirty()) {
      // It was opened after its removal, so no event closes its tab.
      this.#removeUISourceCodes([shown]);
    }
    this.editorContainer.addUISourceCode(file);
  }

  #removeUISourceCodes(files: readonly UISourceCode[]): void {
    // The container goes first because it may move the frame of a removed copy to the script's
    // canonical file. That also takes the copy out of #views, so the loop finds nothing under it
    // and leaves alone a frame that is still in use.
    this.editorContainer.removeUISourceCodes(files);
    for (const file of files) {
      const view = this.#views.get(file);
      if (view) {
        this.#forgetView(file);
        this.historyManager.removeHistoryForSourceCode(file);
      }
      if (view instanceof UISourceCodeFrame || view instanceof HeadersView) {
        view.dispose();
      }
    }
  }

  getSourceView(file: UISourceCode): Widget | undefined {
    return this.#views.get(file);
  }

  /**
   * Views are built on first demand and then reused, so a tab that was closed and opened again
   * gets its earlier view back. Use getSourceView to ask without creating one.
   */
  viewForFile(file: UISourceCode): Widget {
    let view = this.#views.get(file);
    if (!view) {
      view = this.#createView(file);
      this.#rememberView(file, view);
    }
    return view;
  }

  #createView(file: UISourceCode): Widget {
    // Each class that viewClassFor can return needs its case here, apart from UISourceCodeFrame,
    // which is what remains. Without a case the file would get a text frame that #onTitleChanged
    // then finds to be of the wrong class.
    switch (viewClassFor(file)) {
      case ImageView:
        return new ImageView(file.mimeType(), file);
      case FontView:
        return new FontView(file.mimeType(), file);
      case HeadersView:
        return new HeadersView(file);
    }
    const frame = new UISourceCodeFrame(file, this);
    this.historyManager.trackSourceFrameCursorJumps(frame);
    return frame;
  }

  #rememberView(file: UISourceCode, view: Widget): void {
    this.#views.set(file, view);
    file.addEventListener('TitleChanged', this.#onTitleChanged, this);
  }

  #forgetView(file: UISourceCode): void {
    this.#views.delete(file);
    file.removeEventListener('TitleChanged', this.#onTitleChanged, this);
  }

  /** A new name may call for another kind of view. */
  #onTitleChanged({data: file}: EventTargetEvent<UISourceCode>): void {
    // The old view has to be removed first, since viewForFile would otherwise return it from the
    // map again.
    if (!(this.#views.get(file) instanceof viewClassFor(file))) {
      this.#removeUISourceCodes([file]);
      this.showSourceLocation(file);
    }
  }

  /**
   * Moves a frame to another file. If A has frame F and B has frame G, recycling F for B drops
   * both entries, disposes of G and leaves B with F. Afterwards the frame is stored under one
   * file, and the map already says so when setUISourceCode runs.
   */
  recycleUISourceCodeFrame(frame: UISourceCodeFrame, file: UISourceCode): void {
    for (const [other, view] of [...this.#views]) {
      if (view === frame || other === file) {
        this.#forgetView(other);
      }
      if (view !== frame && other === file && view instanceof UISourceCodeFrame) {
        view.dispose();
      }
    }
    this.#rememberView(file, frame);
    frame.setUISourceCode(file);
  }

  #onEditorSelected({currentFile, currentView, previousView}: EditorSelectedEvent): void {
    // Detaching has to come before attaching. When a tab goes on to show another copy of the same
    // script, both views are the same frame, and the reverse order would leave it without the
    // search bar.
    if (previousView instanceof UISourceCodeFrame) {
      previousView.setSearchableView(null);
    }
    if (currentView instanceof UISourceCodeFrame) {
      currentView.setSearchableView(this.#searchableView);
    }
    this.#followCurrentView();
    this.#searchableView.refreshSearch();
    this.dispatchEventToListeners('EditorSelected', currentFile);
  }

  #onEditorClosed(uiSourceCode: UISourceCode): void {
    this.historyManager.removeHistoryForSourceCode(uiSourceCode);
    // The container clears its current file before it sends this event if no tab is selected any
    // more, so null here means that nothing is left to show. The view itself stays in #views.
    const wasSelected = !this.currentUISourceCode();
    this.#followCurrentView();
    this.#searchableView.resetSearch();
    this.dispatchEventToListeners('EditorClosed', {uiSourceCode, wasSelected});
  }

  #followCurrentView(): void {
    // Without this, frames that were left would go on rebuilding the toolbar for a view that isn't
    // theirs.
    removeEventListeners(this.#toolbarListeners);
    const frame = this.currentSourceFrame();
    this.#toolbarListeners = frame ? [frame.addEventListener('ToolbarItemsChanged', () => this.#updateToolbar())] : [];
    // Set here as well as in #updateToolbar, which for most views gets to it only after waiting
    // for the toolbar items.
    this.#searchableView.setReplaceable(Boolean(frame?.canEditSource()));
    void this.#updateToolbar();
  }

  async #updateToolbar(): Promise<void> {
    const view = this.visibleView();
    const items = view instanceof SimpleView ? await view.toolbarItems() : [];
    // The user may have changed tabs during the wait. These items are then outdated, and the call
    // made for the new tab fills the toolbar. From here on nothing waits, so two calls for the
    // same view can't mix their items.
    if (view !== this.visibleView()) {
      return;
    }
    // Pretty printing, which also changes the items, decides whether a script can be edited.
    this.#searchableView.setReplaceable(Boolean(this.currentSourceFrame()?.canEditSource()));
    this.#fileToolbar.removeToolbarItems();
    this.#formatAction.updateButton();
    for (const item of [this.#formatAction.button, ...items]) {
      this.#fileToolbar.appendToolbarItem(item);
    }
  }

  // ---- Search

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }

  performSearch(config: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void {
    const frame = this.currentSourceFrame();
    if (!frame) {
      return;
    }
    // A search left in another frame is ended before this one starts. In the same frame the new
    // query simply follows the old one.
    if (this.#search?.frame !== frame) {
      this.onSearchCanceled();
    }
    this.#search = {frame, config};
    frame.performSearch(config, shouldJump, jumpBackwards);
  }

  onSearchCanceled(): void {
    // Goes to the frame that ran the search, which need not be the one in view.
    this.#search?.frame.onSearchCanceled();
    this.#search = null;
  }

  jumpToNextSearchResult(): void {
    // After a change of tabs there are no results to step through in the new frame, so the same
    // query is run there and jumps to a match. If the new view isn't a text frame, performSearch
    // returns and the earlier search is kept.
    if (this.#search && this.#search.frame !== this.currentSourceFrame()) {
      this.performSearch(this.#search.config, true);
    } else {
      this.#search?.frame.jumpToNextSearchResult();
    }
  }

  jumpToPreviousSearchResult(): void {
    if (this.#search && this.#search.frame !== this.currentSourceFrame()) {
      this.performSearch(this.#search.config, true, true);
    } else {
      this.#search?.frame.jumpToPreviousSearchResult();
    }
  }

  replaceSelectionWith(config: SearchConfig, replacement: string): void {
    this.currentSourceFrame()?.replaceSelectionWith(config, replacement);
  }

  replaceAllWith(config: SearchConfig, replacement: string): void {
    this.currentSourceFrame()?.replaceAllWith(config, replacement);
  }

  // ---- What the actions do

  /** False when no file is open. */
  onCloseEditorTab(): boolean {
    // The result tells whether there was a file to close, not whether it was closed: the user may
    // still decide to keep an unsaved one.
    const file = this.currentUISourceCode();
    if (file) {
      this.editorContainer.closeFile(file);
    }
    return file !== null;
  }

  showOutlineQuickOpen(): void {
    QuickOpenImpl.show('@');
  }

  showGoToLineQuickOpen(): void {
    if (this.currentUISourceCode()) {
      QuickOpenImpl.show(':');
    }
  }

  save(): void {
    this.currentSourceFrame()?.commitEditing();
  }

  saveAll(): void {
    // Goes through the open tabs and not through #views, which also holds the views of closed
    // tabs.
    for (const view of this.editorContainer.fileViews()) {
      if (view instanceof UISourceCodeFrame) {
        view.commitEditing();
      }
    }
  }
}

function isInScope(file: UISourceCode): boolean {
  return TargetManager.instance().isInScope(NetworkProject.targetForUISourceCode(file));
}

/**
 * Returns the class itself, so that it serves both to create a view and to test an existing one
 * with instanceof. Either the content type or the MIME type is enough: 'image/svg+xml' gives an
 * ImageView, and 'application/font-woff' a FontView by the word it contains. The file name counts
 * only after both tests have failed.
 */
function viewClassFor(file: UISourceCode) {
  if (file.contentType() === resourceTypes.Image || file.mimeType().startsWith('image/')) {
    return ImageView;
  }
  if (file.contentType() === resourceTypes.Font || file.mimeType().includes('font')) {
    return FontView;
  }
  return file.name() === HEADERS_FILENAME ? HeadersView : UISourceCodeFrame;
}

/*
 * Keeps a strip of tabs in step with the files of the workspace and remembers what was viewed in a
 * stored history. An added file gets a tab by itself if the history knows it, and other files get
 * theirs when they are shown. Both ways take the view from the delegate, and selecting a tab leads
 * to #show, which updates the current file and view and sends EditorSelected. The current file can
 * differ from the file that owns the tab, since copies of a script share one. Edits, cursor moves
 * and scrolling in the current view are written back to its history record.
 */
import type {ViewUpdate} from '@codemirror/view';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {type PersistenceBinding, PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {ExtensionBridge} from '#panels/extensions/forward/ExtensionBridge.ts';
import {iconForUISourceCode} from '#panels/persistence/PersistenceUtils.ts';
import {isSnippetsUISourceCode} from '#panels/snippets/ScriptSnippetFileSystem.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {SourceFrameImpl} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import {isTyping} from '#ui/legacy/dom/typing.ts';
import {TabbedPane, type TabEventData} from '#ui/legacy/layout/TabbedPane.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {announceLoaded, UISourceCodeFrame} from './UISourceCodeFrame.ts';
import {HISTORY_LIMIT, type StoredViewedFile, type ViewedFileRecord, ViewedFilesHistory} from './ViewedFilesHistory.ts';

const UIStrings = {
  /** @example {app.js} PH1 */
  closeUnsavedFileS: '{PH1} has unsaved changes. Close it and discard them?',
  unableToLoad: 'The content could not be loaded.',
  notSavedToFileSystem: 'The changes to this file were not saved to the file system.',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/editor/TabbedEditorContainer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_TITLE_LENGTH = 30;
/**
 * Each scroll event starts this delay again, so the history is saved once the scrolling rests.
 */
const SAVE_AFTER_SCROLL_MS = 100;

export const TAB_STRIP_KEYS = 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space';

/**
 * The owner of the views. The container asks it for a view when a tab needs one, and asks it to
 * move a frame when a tab goes on to show another copy of a script or when a bound file takes over
 * the tab.
 */
export interface TabbedEditorContainerDelegate {
  viewForFile(uiSourceCode: UISourceCode): Widget;
  recycleUISourceCodeFrame(frame: UISourceCodeFrame, uiSourceCode: UISourceCode): void;
}

/**
 * The current file may be a copy without a tab of its own. The previous view can be the same
 * object as the current one, when both files share a tab.
 */
export interface EditorSelectedEvent {
  currentFile: UISourceCode;
  currentView: Widget | null;
  previousView: Widget | null;
  userGesture?: boolean;
}

export interface EventTypes {
  EditorSelected: EditorSelectedEvent;
  EditorClosed: UISourceCode;
}

/**
 * Shared by all containers on the page, so tab ids don't repeat between them.
 */
let lastTabId = 0;

/**
 * The tabs of the open files. A script that several targets have loaded gets one tab, that of its canonical file. Tabs
 * come back to their place, with selection and scroll position, when their files do.
 */
export class TabbedEditorContainer extends ObjectWrapper<EventTypes> {
  readonly #delegate: TabbedEditorContainerDelegate;
  readonly #tabbedPane = new TabbedPane();
  /**
   * This map and #files are each other's inverse. An entry is made in both by #appendTab and taken
   * out of both by #onTabClosed.
   */
  readonly #tabIds = new Map<UISourceCode, string>();
  readonly #files = new Map<string, UISourceCode>();
  readonly #setting: Setting<StoredViewedFile[]>;
  readonly #history: ViewedFilesHistory;
  /** By canonical script id. */
  readonly #canonicalFiles = new Map<string, UISourceCode>();
  /**
   * The file whose text is shown, which may be a copy that has no entry in #tabIds.
   */
  #currentFile: UISourceCode | null = null;
  #currentView: Widget | null = null;
  #scrollTimer?: number;
  /**
   * True while #show selects a tab, so that the resulting TabSelected event doesn't start #show
   * again.
   */
  #isShowingFile = false;

  constructor(delegate: TabbedEditorContainerDelegate, setting: Setting<StoredViewedFile[]>, placeholder: HTMLElement) {
    super();
    this.#delegate = delegate;
    this.#setting = setting;
    this.#history = ViewedFilesHistory.fromObject(setting.get());

    const pane = this.#tabbedPane;
    pane.setPlaceholderElement(placeholder, placeholder.shadowRoot?.querySelector('button') ?? undefined);
    pane.setTabDelegate({
      // Closing from the strip takes this way too, so that unsaved files are asked about.
      closeTabs: (_pane, ids) => this.#closeTabs(ids),
      onContextMenu: (id, menu) => menu.appendApplicableItems(this.#files.get(id)),
    });
    pane.setCloseableTabs(true);
    pane.setAllowTabReorder(true, true);
    pane.addEventListener('TabClosed', ({data}) => this.#onTabClosed(data));
    pane.addEventListener('TabOrderChanged', () => this.#updateHistory());
    pane.addEventListener('TabSelected', ({data}) => this.#show(this.#files.get(data.tabId)!, data.isUserGesture));
    pane.headerElement().setAttribute('jslog', `${VisualLogging.toolbar('top').track({keydown: TAB_STRIP_KEYS})}`);

    const persistence = PersistenceImpl.instance();
    persistence.addEventListener('BindingCreated', ({data}) => this.#onBindingCreated(data));
    // The file keeps its tab when the binding goes. Just the title, the URL and the icon may have
    // to change.
    persistence.addEventListener('BindingRemoved', ({data}) => this.#updateTab(data.fileSystem));
    NetworkPersistenceManager.instance().addEventListener('RequestsForHeaderOverridesFileChanged', ({data}) =>
      this.#updateTab(data),
    );
  }

  get view(): Widget {
    return this.#tabbedPane;
  }

  get visibleView(): Widget | null {
    return this.#tabbedPane.visibleView;
  }

  fileViews(): Widget[] {
    return this.#tabbedPane.tabViews();
  }

  leftToolbar(): Toolbar {
    return this.#tabbedPane.leftToolbar();
  }

  rightToolbar(): Toolbar {
    return this.#tabbedPane.rightToolbar();
  }

  currentFile(): UISourceCode | null {
    return this.#currentFile;
  }

  selectNextTab(): void {
    this.#tabbedPane.selectNextTab();
  }

  selectPrevTab(): void {
    this.#tabbedPane.selectPrevTab();
  }

  /** The viewed files that the workspace has now, the latest first. */
  historyUISourceCodes(): UISourceCode[] {
    // The key has to be built just as canonicalScriptId() builds it, with the type's name, a comma
    // and the URL. Records without a file at present are passed over.
    return this.#history
      .records()
      .flatMap(({url, resourceType}) => this.#canonicalFiles.get(`${resourceType.name()},${url}`) ?? []);
  }

  /** The one of the files with this type and URL that has the tab, or would get it. */
  canonicalFile(file: UISourceCode): UISourceCode | undefined {
    return this.#canonicalFiles.get(file.canonicalScriptId());
  }

  /**
   * The first file with an id is registered and stays the canonical one until it is removed,
   * renamed or replaced by a bound file. Unlike canonicalFile, this registers the file if the id
   * is free.
   */
  #canonical(file: UISourceCode): UISourceCode {
    const id = file.canonicalScriptId();
    const canonical = this.#canonicalFiles.get(id) ?? file;
    this.#canonicalFiles.set(id, canonical);
    return canonical;
  }

  // ---- Files that come and go

  addUISourceCode(added: UISourceCode): void {
    const canonical = this.#canonical(added);
    const file = ownFileOf(canonical);
    // A second file with the same id has arrived, so the one that represents them can no longer be
    // edited.
    if (canonical !== added) {
      disableEditOfCopy(file);
    }
    const index = this.#history.index(file);
    // A file that was not viewed before gets no tab. Ids are compared, not objects, so it also
    // counts as current if a copy of it is in view.
    if (index === -1 || this.#currentFile?.canonicalScriptId() === file.canonicalScriptId()) {
      return;
    }
    if (!this.#tabIds.has(file)) {
      this.#appendTab(file, false);
    }
    // Snippets are there from the start, so one is selected merely for being the only tab.
    const current = this.#currentFile;
    const replacesSnippet =
      current && isSnippetsUISourceCode(current) && this.#history.index(current) !== 0 && !isSnippetsUISourceCode(file);
    // Only the file viewed last is brought to the front, and the others get their tabs in the
    // background. Take a history of app.js, a snippet and lib.js, with the snippet open first.
    // When lib.js arrives it replaces the snippet, which isn't first in the history, and app.js
    // then replaces lib.js because its index is 0.
    if ((index === 0 || replacesSnippet) && !isTyping(this.visibleView?.element)) {
      this.#show(file, false);
    }
  }

  /** Their history entries stay, so that the tabs come back with the files. */
  removeUISourceCodes(files: readonly UISourceCode[]): void {
    for (const file of files) {
      const id = file.canonicalScriptId();
      const canonical = this.#canonicalFiles.get(id);
      // Removing the canonical file frees the id for the next file that has it. Removing a copy
      // leaves the tab open, and at most its frame changes hands.
      if (canonical === file) {
        this.#canonicalFiles.delete(id);
      } else if (canonical) {
        this.#handBackFrame(file, canonical);
      }
    }
    // Copies have no tab id and drop out here. The tabs aren't closed as a user's choice, which is
    // why #onTabClosed leaves the history alone.
    const tabIds = files.flatMap(file => this.#tabIds.get(file) ?? []);
    if (tabIds.length) {
      this.#tabbedPane.closeTabs(tabIds);
    }
  }

  /** The tab of a script may be showing the copy that belonged to the removed target. */
  #handBackFrame(copy: UISourceCode, canonical: UISourceCode): void {
    const frame = this.#tabbedPane.tabView(this.#tabIds.get(canonical) ?? '');
    if (frame instanceof UISourceCodeFrame && frame.uiSourceCode() === copy) {
      this.#delegate.recycleUISourceCodeFrame(frame, canonical);
    }
    // The tab stays selected, so no EditorSelected event is sent for this change.
    if (this.#currentFile === copy) {
      this.#currentFile = canonical;
    }
  }

  #onBindingCreated({network, fileSystem}: PersistenceBinding): void {
    this.#updateTab(fileSystem);
    // The tab, the current file and the record are read up front, because removing the history
    // entry and closing the tab below would lose them.
    const networkTabId = this.#tabIds.get(network);
    const wasCurrent = this.#currentFile === network;
    const record = this.#history.record(network);
    // A snippet and its script have the same URL, and so the same record.
    if (network.canonicalScriptId() !== fileSystem.canonicalScriptId()) {
      this.#history.remove(network);
    }
    if (!networkTabId) {
      // A script that paused before it was known to be a snippet's shares the snippet's tab.
      this.#handBackFrame(network, fileSystem);
      return;
    }
    let tabId = this.#tabIds.get(fileSystem);
    // If both files have a tab, the network file's is closed. Otherwise the file system file takes
    // over its place in the strip, and a text frame moves along with it instead of being built
    // anew.
    if (tabId) {
      this.#tabbedPane.closeTab(networkTabId);
    } else {
      const index = this.#tabbedPane.tabIndex(networkTabId);
      const view = this.#tabbedPane.tabView(networkTabId);
      const frame = view instanceof UISourceCodeFrame ? view : undefined;
      if (frame) {
        this.#delegate.recycleUISourceCodeFrame(frame, fileSystem);
      }
      tabId = this.#appendTab(fileSystem, false, index, frame);
      // A new view knows nothing of the old one's place. The record that was read earlier supplies
      // it, as the history may have none for this file.
      if (!frame) {
        restorePlace(this.#tabbedPane.tabView(tabId), record);
      }
      // The new tab is already there when the old one closes, so the strip isn't empty in between.
      this.#tabbedPane.closeTab(networkTabId);
    }
    this.#canonicalFiles.set(fileSystem.canonicalScriptId(), fileSystem);
    if (wasCurrent) {
      this.#tabbedPane.selectTab(tabId, false);
    }
    this.#updateHistory();
  }

  // ---- Showing

  /** Counts as the user's choice, so the file moves to the front of the history. */
  showFile(uiSourceCode: UISourceCode): void {
    const file = ownFileOf(uiSourceCode);
    // Asking again for the current file selects nothing and sends no event. If its text is there
    // already, that is merely announced once more.
    if (this.#currentFile !== file) {
      this.#show(file, true);
    } else if (this.#currentView instanceof UISourceCodeFrame && this.#currentView.contentSet) {
      announceLoaded(file);
    }
  }

  #show(uiSourceCode: UISourceCode, userGesture?: boolean): void {
    const file = ownFileOf(uiSourceCode);
    // Selecting a tab below sends TabSelected, whose listener calls this method again. The flag
    // stops that inner call, and the comparison stops calls for the file that is already in view.
    if (this.#isShowingFile || this.#currentFile === file) {
      return;
    }
    // A file with a tab of its own keeps it. Another one uses the tab of its canonical file, while
    // #currentFile still names the file that was asked for.
    const canonical = this.#tabIds.has(file) ? file : this.#canonical(file);
    const previousView = this.#currentView;
    // Has to happen before #currentFile changes. An update from the old editor would otherwise be
    // written into the history record of the new file.
    this.#setCurrentView(null);
    this.#currentFile = file;
    this.#isShowingFile = true;
    try {
      this.#tabbedPane.selectTab(this.#tabIds.get(canonical) ?? this.#appendTab(canonical, userGesture), userGesture);
    } finally {
      this.#isShowingFile = false;
    }
    // Tabs that come back by themselves don't alter the order of the history.
    if (userGesture) {
      this.#updateHistory();
    }
    const currentView = this.visibleView;
    this.#setCurrentView(currentView);
    // The tab still shows another copy of the script, so its frame is moved to this one. If two
    // targets have loaded the same script, asking for the second one's file keeps the first one's
    // tab and changes what its frame refers to.
    if (currentView instanceof UISourceCodeFrame && currentView.uiSourceCode() !== file) {
      disableEditOfCopy(file);
      this.#delegate.recycleUISourceCodeFrame(currentView, file);
    }
    this.dispatchEventToListeners('EditorSelected', {currentFile: file, currentView, previousView, userGesture});
  }

  /**
   * Keeps the listeners on one view at a time. Passing null takes them off without choosing a
   * successor.
   */
  #setCurrentView(view: Widget | null): void {
    if (this.#currentView instanceof SourceFrameImpl) {
      this.#currentView.removeEventListener('EditorUpdate', this.#onEditorUpdate, this);
      this.#currentView.removeEventListener('EditorScroll', this.#onEditorScroll, this);
    }
    this.#currentView = view;
    if (view instanceof SourceFrameImpl) {
      view.addEventListener('EditorUpdate', this.#onEditorUpdate, this);
      view.addEventListener('EditorScroll', this.#onEditorScroll, this);
    }
  }

  // ---- Tabs

  #appendTab(
    file: UISourceCode,
    userGesture?: boolean,
    index = this.#formerIndex(file),
    replacementView?: Widget,
  ): string {
    const view = replacementView ?? this.#delegate.viewForFile(file);
    const id = `tab-${++lastTabId}`;
    // Both maps have to know the id before the pane does, because the pane may select the new tab
    // at once and the listener looks up its file. The empty title is filled in by #updateTab right
    // after.
    this.#tabIds.set(file, id);
    this.#files.set(id, file);
    if (!replacementView) {
      restorePlace(view, this.#history.record(file));
    }
    this.#tabbedPane.appendTab(id, '', view, undefined, userGesture, true, false, index, 'editor');
    this.#updateTab(file);
    file.addEventListener('TitleChanged', this.#onTitleChanged, this);
    file.addEventListener('WorkingCopyChanged', this.#onWorkingCopyChanged, this);
    file.addEventListener('WorkingCopyCommitted', this.#onWorkingCopyCommitted, this);
    // Loading can change the icon, for instance after a failure. If the tab was closed in the
    // meantime, #updateTab finds no id and does nothing.
    if (!file.contentLoaded()) {
      void file.requestContentData({cachedWasmOnly: true}).then(() => this.#updateTab(file));
    }
    return id;
  }

  /** Where the tab of a file belongs that comes back. Undefined for others, whose tabs come last. */
  #formerIndex(file: UISourceCode): number | undefined {
    // The tab goes before the first open one whose stored place is greater. With places 1 and 4
    // open, a file with place 3 gets index 1, between the two. A file without a stored place
    // counts as 0 and goes to the end, as does one with no greater place after it.
    const placeOf = (file: UISourceCode) => this.#history.record(file)?.tabPlace ?? 0;
    const place = placeOf(file);
    const index = this.#tabbedPane.tabIds().findIndex(id => placeOf(this.#files.get(id)!) > place);
    return place && index >= 0 ? index : undefined;
  }

  /**
   * Does nothing for a file without a tab, so the listeners may pass any file. The asterisk for
   * unsaved changes is added after the trimming and can't be cut off. The URL given along is that
   * of the bound network file, where there is one.
   */
  #updateTab(file: UISourceCode): void {
    const id = this.#tabIds.get(file);
    if (id) {
      const title = trimMiddle(file.displayName(true), MAX_TITLE_LENGTH) + (file.isDirty() ? '*' : '');
      this.#tabbedPane.changeTabTitle(id, title, (PersistenceImpl.instance().network(file) ?? file).url());
      this.#tabbedPane.setTrailingTabIcon(id, statusIcon(file));
    }
  }

  #onWorkingCopyChanged({data: file}: EventTargetEvent<UISourceCode>): void {
    this.#updateTab(file);
  }

  #onWorkingCopyCommitted({data}: EventTargetEvent<{uiSourceCode: UISourceCode}>): void {
    this.#updateTab(data.uiSourceCode);
  }

  #onTitleChanged({data: file}: EventTargetEvent<UISourceCode>): void {
    this.#updateTab(file);
    this.#updateHistory();
    // The id contains the URL, so after a renaming the old key can't be worked out from the file
    // and the entry has to be found by its value. The file is then registered under its new id,
    // unless another one already holds that.
    for (const [id, registered] of this.#canonicalFiles) {
      if (registered === file) {
        this.#canonicalFiles.delete(id);
      }
    }
    this.#canonical(file);
  }

  closeFile(file: UISourceCode): void {
    // A copy has no tab of its own, so the one it shares is closed.
    const id = this.#tabIds.get(file) ?? this.#tabIds.get(this.#canonical(file));
    if (id) {
      this.#closeTabs([id]);
    }
  }

  closeAllFiles(): void {
    this.#closeTabs(this.#tabbedPane.tabIds());
  }

  /** Asks about each unsaved file in turn, and stops at the first that the user wants to keep. */
  #closeTabs(ids: readonly string[]): void {
    const known = ids.filter(id => this.#files.has(id));
    const dirty = known.filter(id => this.#files.get(id)!.isDirty());
    // The first unsaved file is brought into view before the others close, so that the question
    // concerns what the user sees. With a, b*, c and d*, where * means unsaved, b is selected and
    // a and c close. If b is given up, d is selected, b closes and the next question follows.
    // Refusing then leaves d open.
    if (dirty.length) {
      this.#tabbedPane.selectTab(dirty[0], true);
    }
    this.#tabbedPane.closeTabs(
      known.filter(id => !dirty.includes(id)),
      true,
    );
    for (const [index, id] of dirty.entries()) {
      const file = this.#files.get(id)!;
      const question = i18nString(UIStrings.closeUnsavedFileS, {PH1: file.displayName(true)});
      // There is no question if the project can't store content, and the changes are dropped.
      if (file.project().canSetFileContent() && !window.confirm(question)) {
        return;
      }
      file.resetWorkingCopy();
      // The next file to ask about is selected before this tab closes, so the pane needn't pick
      // another one in between.
      if (index + 1 < dirty.length) {
        this.#tabbedPane.selectTab(dirty[index + 1], true);
      }
      this.#tabbedPane.closeTab(id, true);
    }
  }

  #onTabClosed({tabId, isUserGesture}: TabEventData): void {
    const file = this.#files.get(tabId)!;
    // The current file has to be cleared before EditorClosed is sent, since its listener reads it
    // to find out whether a file is left.
    if (!this.#tabbedPane.selectedTabId) {
      this.#setCurrentView(null);
      this.#currentFile = null;
    }
    this.#tabIds.delete(file);
    this.#files.delete(tabId);
    file.removeEventListener('TitleChanged', this.#onTitleChanged, this);
    file.removeEventListener('WorkingCopyChanged', this.#onWorkingCopyChanged, this);
    file.removeEventListener('WorkingCopyCommitted', this.#onWorkingCopyCommitted, this);
    this.dispatchEventToListeners('EditorClosed', file);
    // A tab closed by the user is forgotten. One that closed because its file went away keeps its
    // entry, and so can come back.
    if (isUserGesture) {
      this.#history.remove(file);
      this.#updateHistory();
    }
  }

  // ---- History

  #updateHistory(): void {
    // Two orders are stored: which files were opened last, up to the limit, and how the tabs stand
    // in the strip. The second one lets #formerIndex find a place again.
    const filesOf = (ids: string[]) => ids.map(id => this.#files.get(id)!);
    this.#history.update(filesOf(this.#tabbedPane.lastOpenedTabIds(HISTORY_LIMIT)));
    this.#history.keepTabOrder(filesOf(this.#tabbedPane.tabIds()));
    this.#saveHistory();
  }

  #saveHistory(): void {
    this.#setting.set(this.#history.toObject());
  }

  #onEditorUpdate({data: {docChanged, selectionSet, state}}: EventTargetEvent<ViewUpdate>): void {
    const file = this.#currentFile;
    if (!file || !(docChanged || selectionSet)) {
      return;
    }
    const {from, to} = state.selection.main;
    const [start, end] = [state.doc.lineAt(from), state.doc.lineAt(to)];
    const range = new TextRange(start.number - 1, from - start.from, end.number - 1, to - end.from);
    const record = this.#history.record(file);
    if (record) {
      const frame = this.#currentView instanceof SourceFrameImpl ? this.#currentView : null;
      record.selectionRange = range;
      // While the pretty-printed text is still awaited, the range refers to the original text, and
      // restorePlace has to treat it accordingly. False is stored as undefined.
      record.isRangeOriginal = frame?.isPrettyTextAwaited || undefined;
      const isPretty = frame?.prettyByUser;
      // An edit makes the pretty-printed text the original one.
      record.isPretty = isPretty && docChanged ? undefined : isPretty;
      this.#saveHistory();
    }
    // Extensions are told even if the file has no history record.
    ExtensionBridge.instance().sourceSelectionChanged(file.url(), range);
  }

  #onEditorScroll(): void {
    const record = this.#currentFile && this.#history.record(this.#currentFile);
    // While the pretty-printed text is awaited, the line at the top belongs to a text that is
    // about to be replaced, so it isn't recorded.
    if (!record || !(this.#currentView instanceof SourceFrameImpl) || this.#currentView.isPrettyTextAwaited) {
      return;
    }
    const {editor} = this.#currentView.textEditor;
    const top = editor.lineBlockAtHeight(editor.scrollDOM.getBoundingClientRect().top - editor.documentTop + 1);
    record.scrollLineNumber = editor.state.doc.lineAt(top.from).number - 1;
    // The record itself is already up to date. Just the writing to the setting is put off.
    clearTimeout(this.#scrollTimer);
    this.#scrollTimer = window.setTimeout(() => this.#saveHistory(), SAVE_AFTER_SCROLL_MS);
  }
}

/** Of two bound files, the one in the workspace gets the tab. */
function ownFileOf(file: UISourceCode): UISourceCode {
  return PersistenceImpl.instance().binding(file)?.fileSystem ?? file;
}

/** An edit would reach only one of the targets that have loaded the script. */
function disableEditOfCopy(file: UISourceCode): void {
  if (file.project().type() !== 'filesystem') {
    file.disableEdit();
  }
}

function restorePlace(view: Widget | null, record?: ViewedFileRecord): void {
  if (!(view instanceof SourceFrameImpl)) {
    return;
  }
  // This comes first because the stored range may refer to the pretty-printed text. Undefined
  // means that no choice is on record and leaves the view as it is, whereas false is passed on as
  // a choice.
  if (record?.isPretty !== undefined) {
    view.restorePretty(record.isPretty);
  }
  const range = record?.selectionRange;
  // A range in the original text is handed over as a position to reveal, without a highlight. The
  // stored scroll line is then not used.
  if (range && record.isRangeOriginal) {
    const from = {lineNumber: range.startLine, columnNumber: range.startColumn};
    const to = {lineNumber: range.endLine, columnNumber: range.endColumn};
    view.revealPosition({from, to}, false);
    return;
  }
  if (range) {
    view.setSelection(range);
  }
  if (typeof record?.scrollLineNumber === 'number') {
    view.scrollToLine(record.scrollLineNumber);
  }
}

/**
 * The first case that applies wins: a failed load hides the warning about unsaved changes, and
 * both hide the usual icon. Null means that the tab has no icon.
 */
function statusIcon(file: UISourceCode): Icon | null {
  const create = (iconName: string, color: string, tooltip: string) => {
    const icon = new Icon();
    icon.data = {iconName, color, width: '14px', height: '14px'};
    icon.title = i18nString(tooltip);
    return icon;
  };
  if (file.loadError() !== null) {
    return create('cross-circle-filled', 'var(--icon-error)', UIStrings.unableToLoad);
  }
  if (PersistenceImpl.instance().hasUnsavedCommittedChanges(file)) {
    return create('warning-filled', 'var(--icon-warning)', UIStrings.notSavedToFileSystem);
  }
  return iconForUISourceCode(file);
}

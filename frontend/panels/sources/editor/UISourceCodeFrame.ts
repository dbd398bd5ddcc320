/*
 * Shows one workspace file in a text editor and keeps the two in step. Typing hands the file a
 * getter for the new text, and the file's own events lead to a comparison that replaces the
 * document only if the texts differ; a mute flag stops the frame from answering its own changes.
 * Listeners, messages and plugins depend on the file and its persistence binding, so they are
 * renewed when either changes. Plugins are made while the editor's configuration is built, and
 * initialized once the content is in the editor.
 */
import {Compartment, type EditorState, type EditorStateConfig, type Extension, type Text} from '@codemirror/state';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {FORMATTABLE_MEDIA_TYPES} from '#models/formatter/FormatterActions.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {type PersistenceBinding, PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {layoutChanges} from '#models/text_utils/layoutChanges.ts';
import {TextEdit, toText} from '#models/text_utils/TextEdit.ts';
import {isMinified} from '#models/text_utils/TextUtils.ts';
import type {Message, UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {SourceFrameImpl} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import {updateEditor} from '#ui/legacy/components/source_frame/updateEditor.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {PopoverHelper} from '#ui/legacy/overlays/PopoverHelper.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {type ToolbarItem, ToolbarSeparator} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {Plugin, PluginClass, PluginHost} from '../plugins/Plugin.ts';
import {pluginClasses} from '../plugins/pluginClasses.ts';
import {canOpenInExternalEditor, createExternalEditorButton} from './externalEditor.ts';
import {
  getErrorPopoverContent,
  type LineMessage,
  LineMessageRows,
  lineMessageRowsOf,
  lineMessages,
  setLineMessages,
} from './lineMessages.ts';
import {placeInNewText} from './placeInNewText.ts';
import {readOnlyHint} from './readOnlyHint.ts';

/**
 * Reasons why a network file can't be edited; `#whyReadOnly` chooses among them.
 */
const UIStrings = {
  severalTargets:
    'Several frames or workers have loaded this script, and an edit would reach only one of them. To edit it, save it for overrides.',
  prettyPrinted: 'Switch off pretty print to edit this script.',
  document: 'The page can’t take over an edited document. To edit it, save it for overrides.',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/editor/UISourceCodeFrame', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface FrameOwner {
  updateLastModificationTime(): void;
  /**
   * Completes when the file has got the unsaved text that was typed before the page was loaded again. For a new version
   * of a script, which stays as it is, it gives what was typed into the old one.
   */
  whenRestored(file: UISourceCode): Promise<TextEdit | null> | undefined;
}

/** The editor of one text file of the workspace: it keeps the file's working copy, its messages and its plugins. */
export class UISourceCodeFrame extends SourceFrameImpl implements PluginHost {
  readonly #owner?: FrameOwner;
  /**
   * Listeners and the binding subscription belong to this file, so after construction it changes
   * only between `#unloadUISourceCode` and `#loadUISourceCode`.
   */
  #uiSourceCode: UISourceCode;
  /** The file that the frame moves to as soon as its content is there. */
  #nextUISourceCode: UISourceCode | null = null;
  /**
   * The binding as of the last load. `#onBindingChanged` compares it with the current one to see
   * whether anything has to be renewed.
   */
  #binding: PersistenceBinding | null = null;
  #listeners: EventDescriptor[] = [];
  /** True while the frame itself changes the working copy, so that it ignores the file's events. */
  #isMuted = false;

  #plugins: Plugin[] = [];
  /**
   * The plugins that still wait for `editorInitialized`, or null when none do.
   */
  #uninitializedPlugins: Plugin[] | null = null;
  /**
   * Lets `#reloadPlugins` exchange the plugins' extensions without a new editor state, which would
   * lose the undo history.
   */
  readonly #pluginSlot = new Compartment();
  readonly #errorPopover: PopoverHelper;
  readonly #externalEditorButton?: ToolbarButton;
  /** The saved text, to notice when the edits have been undone. */
  #savedDoc: Text | null = null;
  /**
   * What `#workingCopy` got from the owner; `createState` uses it when the file has no unsaved
   * text.
   */
  #typedBefore: TextEdit | null = null;
  #isUsageRecorded = false;
  /**
   * Keeps a late `move` or a late configuration from bringing back listeners and plugins after
   * `dispose`.
   */
  #isDisposed = false;

  constructor(uiSourceCode: UISourceCode, owner?: FrameOwner) {
    super(() => this.#workingCopy());
    this.#owner = owner;
    this.#uiSourceCode = uiSourceCode;
    if (canOpenInExternalEditor(uiSourceCode)) {
      // The callback reads the fields at click time, so it follows the frame to another file. The
      // cursor's place in the editor is converted to one in the file. Lines count from 0 here and
      // from 1 in the request, so a cursor in the first line is sent as 1.
      this.#externalEditorButton = createExternalEditorButton(() => {
        const {lineNumber, columnNumber} = this.textEditor.toLineColumn(this.textEditor.state.selection.main.head);
        const location = this.editorLocationToUILocation(lineNumber, columnNumber);
        return {url: this.#uiSourceCode.url(), lineNumber: location.lineNumber + 1};
      });
    }
    moduleSetting('persistence-network-overrides-enabled').addChangeListener(this.#updateEditable, this);
    this.#errorPopover = new PopoverHelper(this.textEditor, getErrorPopoverContent, 'sources.error');
    this.#errorPopover.setTimeout(100, 100);
    this.#loadUISourceCode();
  }

  static sourceFramePlugins(): readonly PluginClass[] {
    return pluginClasses;
  }

  /**
   * While `setUISourceCode` waits for content, this is still the old file.
   */
  uiSourceCode(): UISourceCode {
    return this.#uiSourceCode;
  }

  /** Moves the frame to another file. Cursor and scroll position stay when that has the same text. */
  setUISourceCode(uiSourceCode: UISourceCode): void {
    // The latest call wins. If A and then B are asked for while both load, A's `move` finds B or
    // null here and does nothing, whichever content comes first.
    this.#nextUISourceCode = uiSourceCode;
    const move = () => {
      if (this.#nextUISourceCode !== uiSourceCode || this.#isDisposed) {
        return;
      }
      this.#nextUISourceCode = null;
      // Has to run before the field changes, because it unsubscribes from the file that the field
      // names.
      this.#unloadUISourceCode();
      this.#uiSourceCode = uiSourceCode;
      this.#loadUISourceCode();
      // Leaves the document alone if the text is equal. Messages and plugins belong to the file,
      // so they are renewed in either case.
      this.#showWorkingCopy();
      this.#reloadMessages();
      this.#reloadPlugins();
    };
    if (uiSourceCode.contentLoaded()) {
      move();
    } else {
      uiSourceCode.requestContentData().then(move, error => console.error(error));
    }
  }

  /** The file that plugins work on, and whose type decides the highlighting. */
  #servedFile(): UISourceCode {
    // The network side wins even if the frame was opened for the file on disk.
    return this.#binding?.network ?? this.#uiSourceCode;
  }

  override getContentType(): string {
    return ResourceType.simplifyContentType(this.#servedFile().mimeType());
  }

  #loadUISourceCode(): void {
    const file = this.#uiSourceCode;
    const persistence = PersistenceImpl.instance();
    // Comes first because `#servedFile`, `#filesWithMessages` and `#isEditable`, all used below,
    // read this field.
    this.#binding = persistence.binding(file);
    persistence.subscribeForBindingEvent(file, this.#onBindingChanged);
    // Text events come from the frame's own file, decorations from the served one, and messages
    // from both sides of a binding.
    this.#listeners = [
      file.addEventListener('WorkingCopyChanged', () => this.#showWorkingCopy()),
      file.addEventListener('WorkingCopyCommitted', () => this.#onWorkingCopyCommitted()),
      file.addEventListener('TitleChanged', () => this.#onTitleChanged()),
      file.addEventListener('EditDisabled', () => this.#updateEditable()),
      this.#servedFile().addEventListener('DecorationChanged', ({data: type}) => {
        for (const plugin of this.#plugins) {
          plugin.decorationChanged(type, this.textEditor);
        }
      }),
      ...this.#filesWithMessages().flatMap(side => [
        side.addEventListener('MessageAdded', ({data}) => this.#changeMessages(rows => rows.add(this.#place(data)))),
        side.addEventListener('MessageRemoved', ({data}) => this.#changeMessages(rows => rows.remove(data))),
      ]),
    ];
    this.#updateEditable();
    // Pretty print is offered only for formattable text that can't be saved, neither through the
    // project nor through a binding.
    const canPrettyPrint =
      FORMATTABLE_MEDIA_TYPES.includes(this.contentType) && !file.project().canSetFileContent() && !this.#binding;
    this.setCanPrettyPrint(canPrettyPrint, !file.contentType().isFromSourceMap());
  }

  #unloadUISourceCode(): void {
    removeEventListeners(this.#listeners);
    this.#uiSourceCode.removeWorkingCopyGetter();
    PersistenceImpl.instance().unsubscribeFromBindingEvent(this.#uiSourceCode, this.#onBindingChanged);
  }

  /**
   * An arrow function in a field keeps `this` and stays the same function, so that
   * `#unloadUISourceCode` can unsubscribe what was subscribed. An event that leaves the binding as
   * it was is ignored, and the plugins keep their state.
   */
  readonly #onBindingChanged = (): void => {
    if (PersistenceImpl.instance().binding(this.#uiSourceCode) !== this.#binding) {
      this.#unloadUISourceCode();
      this.#loadUISourceCode();
      this.#reloadMessages();
      this.#reloadPlugins();
    }
  };

  /**
   * Plugins are made again only after the language mode has been updated, since a new title may go
   * with another type.
   */
  #onTitleChanged(): void {
    this.updateLanguageMode(this.getContentType()).then(
      () => this.#reloadPlugins(),
      error => console.error(error),
    );
  }

  override wasShown(): void {
    super.wasShown();
    // The conditions may have changed while the frame was hidden, for instance whether overrides
    // are active.
    this.#updateEditable();
  }

  override willHide(): void {
    for (const plugin of this.#plugins) {
      plugin.willHide();
    }
    super.willHide();
    this.#errorPopover.hidePopover();
    // A hidden frame must not remain the current one of the context. If another frame has already
    // taken over, `onBlur` leaves that in place.
    this.onBlur();
    this.#uiSourceCode.removeWorkingCopyGetter();
  }

  protected override onFocus(): void {
    Context.instance().setFlavor(UISourceCodeFrame, this);
  }

  protected override onBlur(): void {
    if (Context.instance().flavor(UISourceCodeFrame) === this) {
      Context.instance().setFlavor(UISourceCodeFrame, null);
    }
  }

  dispose(): void {
    // Set first, so that nothing the steps below set off can create new plugins.
    this.#isDisposed = true;
    this.#errorPopover.hidePopover();
    this.#errorPopover.dispose();
    this.#disposePlugins();
    this.#unloadUISourceCode();
    this.detach();
    moduleSetting('persistence-network-overrides-enabled').removeChangeListener(this.#updateEditable, this);
  }

  // ---- Editing

  #updateEditable(): void {
    this.setEditable(this.#isEditable());
  }

  /**
   * The order decides. A load error, a disabled edit or WebAssembly rules editing out, whatever
   * follows; then a binding or a writable project allows it. With overrides active, even a
   * document or a pretty-printed script from the network can be edited, which the last line would
   * refuse.
   */
  #isEditable(): boolean {
    const file = this.#uiSourceCode;
    const project = file.project();
    if (this.hasLoadError() || file.editDisabled() || file.mimeType() === 'application/wasm') {
      return false;
    }
    if (this.#binding || project.canSetFileContent()) {
      return true;
    }
    if (project.isServiceProject()) {
      return false;
    }
    if (project.type() === 'network' && NetworkPersistenceManager.instance().active()) {
      return true;
    }
    // Breakpoints in a pretty-printed script rely on the mapping, which an edit would end.
    return file.contentType() !== resourceTypes.Document && !(this.pretty && file.contentType().hasScripts());
  }

  /**
   * Gives null for an editable file, for projects other than the network, and when none of the
   * known reasons fits.
   */
  #whyReadOnly(): string | null {
    const file = this.#uiSourceCode;
    if (file.project().type() !== 'network' || this.#isEditable()) {
      return null;
    }
    if (file.editDisabled()) {
      return i18nString(UIStrings.severalTargets);
    }
    if (file.contentType() === resourceTypes.Document) {
      return i18nString(UIStrings.document);
    }
    return this.pretty ? i18nString(UIStrings.prettyPrinted) : null;
  }

  async #workingCopy(): Promise<ContentDataOrError> {
    const file = this.#uiSourceCode;
    const content = await file.requestContentData();
    // Must be awaited before `isDirty` is asked: restoring may give the file unsaved text, and an
    // earlier answer would lead to the saved content.
    this.#typedBefore = (await this.#owner?.whenRestored(file)) ?? null;
    return file.isDirty() ? file.workingCopyContentData() : content;
  }

  #showWorkingCopy(): void {
    // Muted events come from the frame's own typing or saving, when the editor already has the
    // text. Before the content is first requested there is nothing to update, as that request will
    // read the working copy itself.
    if (this.#isMuted || !this.contentRequested) {
      return;
    }
    if (!this.contentSet || this.#uiSourceCode.workingCopy() !== this.textEditor.state.sliceDoc()) {
      void this.#replaceDocument();
    }
  }

  /** The cursor stays where it was in the text, since the user may go on typing. */
  async #replaceDocument(): Promise<void> {
    const before = this.textEditor.state;
    await this.setContentDataOrError(this.#workingCopy());
    const {doc, selection} = this.textEditor.state;
    const {head} = before.selection.main;
    // Moves the cursor only if the document was really replaced and the new state left it at 0. A
    // cursor that something else has placed meanwhile is respected, and one that was at 0 before
    // needs no move.
    if (head && doc !== before.doc && selection.main.head === 0) {
      this.textEditor.dispatch({selection: {anchor: placeInNewText(before.doc, doc, head)}});
    }
  }

  /**
   * If the event comes during `commitEditing`, the frame is muted and the first step does nothing.
   * After a commit from elsewhere, it brings the new text into the editor.
   */
  #onWorkingCopyCommitted(): void {
    this.#showWorkingCopy();
    this.contentCommitted();
    this.#savedDoc = this.baseDoc;
    this.#updateEditable();
  }

  /**
   * `change` must do its work synchronously, since the flag is cleared as soon as it returns or
   * throws. Calls must not be nested: the inner one would end the muting of the outer one.
   */
  #muted(change: () => void): void {
    this.#isMuted = true;
    try {
      change();
    } finally {
      this.#isMuted = false;
    }
  }

  protected override onTextChanged(): void {
    // Read before `super.onTextChanged`, which may end pretty print; the comparison at the end
    // then renews editability and plugins.
    const wasPretty = this.pretty;
    super.onTextChanged();
    this.#errorPopover.hidePopover();
    this.updateLastModificationTime();
    const {state} = this.textEditor;
    const file = this.#uiSourceCode;
    // Comparing the `Text` objects first avoids building a string of the whole document when they
    // differ. They know nothing of line separators, so the second comparison checks the text
    // including those.
    if (this.#savedDoc?.eq(state.doc) && state.sliceDoc() === file.content()) {
      // The edits have been undone.
      this.#muted(() => file.resetWorkingCopy());
      this.contentCommitted();
    } else {
      // The string is built only when someone asks for the text. The getter holds this immutable
      // state, so a later edit has to set a new one.
      this.#muted(() => file.setWorkingCopyGetter(() => state.sliceDoc()));
    }
    if (wasPretty !== this.pretty) {
      this.#updateEditable();
      this.#reloadPlugins();
    }
  }

  updateLastModificationTime(): void {
    this.#owner?.updateLastModificationTime();
  }

  /**
   * Replaces the text in one edit, which the user can undo. If only white space differs, breakpoints stay with their
   * code.
   */
  replaceText(text: string): void {
    const {doc, lineBreak} = this.textEditor.state;
    // `toString` joins lines with a single "\n" whatever the file uses, so the new text is brought
    // to the same form and the offsets fit the editor's. The insertions are converted back below,
    // because a configured separator is what the editor splits them at: with "\r\n", an inserted
    // "a\nb" becomes "a\r\nb".
    const changes = layoutChanges(doc.toString(), text.replaceAll('\r\n', '\n'));
    this.textEditor.dispatch({
      changes: changes.map(change => ({...change, insert: change.insert.replaceAll('\n', lineBreak)})),
    });
  }

  commitEditing(): void {
    this.#muted(() => this.#uiSourceCode.commitWorkingCopy());
  }

  // ---- Content and plugins

  /** Plugins are created here and not in `setContent`, because that text may be replaced before it is shown. */
  protected override editorConfiguration(text: string | Text): Extension[] {
    // Comes first, since `#extensions` below reads the new plugins. They can't be initialized yet,
    // because the editor gets this configuration only later.
    this.#loadPlugins();
    return [
      super.editorConfiguration(text),
      readOnlyHint(() => this.#whyReadOnly()),
      lineMessages(this.#allMessages()),
      this.#pluginSlot.of(this.#extensions()),
    ];
  }

  /**
   * Undo leads from unsaved text back to the saved one, also if it was typed before the page was loaded again. If the
   * editor already shows unsaved text, another panel has changed it, and one undo must not take all of it away. In a new
   * version of the file, undo brings back what was typed into the old one.
   */
  protected override createState(config: EditorStateConfig & {doc: Text}): EditorState {
    const file = this.#uiSourceCode;
    // The text that undo should lead back to: the saved one if the file is dirty, otherwise the
    // new text with the earlier typing applied, if there is any.
    const earlier = file.isDirty() ? toText(file.content()) : this.#typedBefore?.appliedTo(config.doc);
    if (!earlier || this.pretty || (this.contentSet && !this.textEditor.state.doc.eq(earlier))) {
      return super.createState(config);
    }
    const {before, changes} = TextEdit.between(earlier, config.doc);
    // Undo and redo also bring back the selection, and must show what they change.
    const ends: Array<[before: number, after: number]> = [];
    changes.iterChangedRanges((from, _to, _newFrom, newTo) => ends.push([from, newTo]));
    // Only the first changed range counts. If "bc" was inserted at 5, it is [5, 7]: undo puts the
    // cursor at 5, redo at 7. Without changes both are 0.
    const [[undone, redone] = [0, 0]] = ends;
    const {selection = {anchor: 0}} = config;
    // Starts from the old text, adds the change as a step that can be undone, and sets the wanted
    // selection last, so that the history keeps the cursor at the change.
    return super
      .createState({...config, doc: before, selection: {anchor: undone}})
      .update({changes, selection: {anchor: redone}})
      .state.update({selection}).state;
  }

  override async setContent(text: string | Text): Promise<void> {
    await super.setContent(text);
    // The editor of a dirty file shows unsaved text, so the saved one is built from the file's
    // content.
    this.#savedDoc = this.#uiSourceCode.isDirty() ? toText(this.#uiSourceCode.content()) : this.baseDoc;
    // Plugins are waiting only if `editorConfiguration` has run since the last initialization.
    // Otherwise just the text has changed, and the steps below are not repeated.
    if (!this.#uninitializedPlugins) {
      return;
    }
    this.#updateEditable();
    this.#initializePlugins();
    this.#recordUsage(text);
    announceLoaded(this.#uiSourceCode);
  }

  #loadPlugins(): void {
    // `editorConfiguration` may run again before the plugins it made were initialized, so the
    // previous set is dropped first.
    this.#disposePlugins();
    if (this.#isDisposed) {
      return;
    }
    const file = this.#servedFile();
    this.#plugins = pluginClasses.filter(type => type.accepts(file)).map(Type => new Type(file, this));
    this.#uninitializedPlugins = this.#plugins;
    this.dispatchEventToListeners('ToolbarItemsChanged');
  }

  #extensions(): Extension {
    return this.#plugins.map(plugin => plugin.editorExtension());
  }

  #initializePlugins(): void {
    const plugins = this.#uninitializedPlugins ?? [];
    // Cleared before the loop, so that a plugin that causes another call is not initialized twice.
    this.#uninitializedPlugins = null;
    for (const plugin of plugins) {
      plugin.editorInitialized(this.textEditor);
    }
  }

  #disposePlugins(): void {
    // The fields are emptied first, so that a plugin that calls back while it is disposed finds no
    // half-disposed list.
    const plugins = this.#plugins;
    this.#plugins = [];
    this.#uninitializedPlugins = null;
    for (const plugin of plugins) {
      plugin.dispose();
    }
  }

  #reloadPlugins(): void {
    // A placeholder has no plugins; they come with the content.
    if (this.#pluginSlot.get(this.textEditor.state) === undefined) {
      return;
    }
    // The order matters: new plugins, then their extensions in the editor, then
    // `editorInitialized`, which may rely on them.
    this.#loadPlugins();
    updateEditor(this.textEditor, {effects: this.#pluginSlot.reconfigure(this.#extensions())});
    this.#initializePlugins();
  }

  #recordUsage(text: string | Text): void {
    // `setContent` can get here repeatedly; a frame counts as one opened file, judged by its first
    // text.
    if (this.#isUsageRecorded) {
      return;
    }
    this.#isUsageRecorded = true;
    const url = this.#uiSourceCode.url();
    userMetrics.sourcesPanelFileOpened(
      ResourceType.mediaTypeForMetrics(
        ResourceType.mimeFromURL(url) ?? '',
        this.#uiSourceCode.contentType().isFromSourceMap(),
        this.pretty || isMinified(String(text)),
        url.startsWith('snippet://'),
        url.startsWith('debugger://'),
      ),
    );
  }

  // ---- Messages

  #filesWithMessages(): UISourceCode[] {
    return this.#binding ? [this.#binding.network, this.#binding.fileSystem] : [this.#uiSourceCode];
  }

  /**
   * The editor may show the text pretty-printed, so the place is converted, while `origin` keeps
   * the file's message for later comparison.
   */
  #place(message: Message): LineMessage {
    return {origin: message, ...this.uiLocationToEditorLocation(message.lineNumber(), message.columnNumber())};
  }

  #allMessages(): LineMessageRows {
    const messages = this.#filesWithMessages().flatMap(file => [...file.messages()]);
    return LineMessageRows.create(messages.map(message => this.#place(message)));
  }

  #reloadMessages(): void {
    this.#changeMessages(() => this.#allMessages());
  }

  #changeMessages(change: (rows: LineMessageRows) => LineMessageRows): void {
    const rows = lineMessageRowsOf(this.textEditor.state);
    const changed = rows && change(rows);
    // Without rows the editor has no message field yet. The same object means that nothing
    // changed, as when `remove` finds no such message, and no update is sent.
    if (changed && changed !== rows) {
      updateEditor(this.textEditor, {effects: setLineMessages.of(changed)});
    }
  }

  // ---- Menus and toolbar

  protected override populateTextAreaContextMenu(menu: ContextMenu, lineNumber: number, columnNumber: number): void {
    super.populateTextAreaContextMenu(menu, lineNumber, columnNumber);
    // Items for a place in the file need the file's coordinates, while the plugins below get the
    // editor's.
    const location = this.editorLocationToUILocation(lineNumber, columnNumber);
    menu.appendApplicableItems(this);
    menu.appendApplicableItems(this.#uiSourceCode);
    menu.appendApplicableItems(this.#uiSourceCode.uiLocation(location.lineNumber, location.columnNumber));
    for (const plugin of this.#plugins) {
      plugin.populateTextAreaContextMenu(menu, lineNumber, columnNumber);
    }
  }

  protected override populateLineGutterContextMenu(menu: ContextMenu, lineNumber: number): void {
    super.populateLineGutterContextMenu(menu, lineNumber);
    for (const plugin of this.#plugins) {
      plugin.populateLineGutterContextMenu(menu, lineNumber);
    }
  }

  override async toolbarItems(): Promise<ToolbarItem[]> {
    // The plugins are read after the wait, here and in the next line, so both sides come from the
    // same set.
    const left = [...(await super.toolbarItems()), ...this.#plugins.flatMap(plugin => plugin.leftToolbarItems())];
    const right = this.#plugins.flatMap(plugin => plugin.rightToolbarItems());
    // The separator and the external editor button appear only when a plugin puts something on the
    // right.
    if (!right.length) {
      return left;
    }
    const external = this.#externalEditorButton ? [this.#externalEditorButton] : [];
    return [...left, ...external, new ToolbarSeparator(true), ...right];
  }
}

/** Tells whoever automates the page that the file's text is on the screen. */
export function announceLoaded(uiSourceCode: UISourceCode): void {
  const detail = uiSourceCode.displayName(true);
  window.dispatchEvent(new CustomEvent('source-file-loaded', {bubbles: true, cancelable: true, detail}));
}

/*
 * Joins the parts of the console into one widget: rows, filters, sidebar, search, toolbar and
 * prompt. Messages from the console models and from the frontend's own log meet in
 * addConsoleMessage(), which makes a row, asks the filters about it and either appends it to the
 * visible list or marks the whole list for a rebuild. Drawing is separate: a NextDrawing calls
 * #refreshViewport(), which rebuilds or extends what the viewport shows and does nothing while the
 * view is hidden. Pointer, wheel and keys hold the drawing back for a moment and decide whether
 * the list goes on following its end. The constructor subscribes to the models last, because
 * existing messages are replayed at once through all the other parts.
 */
import {Console, type Message} from '#core/common/events/Console.ts';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {ConsoleMessage, FrontendMessageType} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {RequestResolver} from '#models/logs/RequestResolver.ts';
import {isWelcomePage, noAppHint} from '#panels/rn_welcome/forward/noAppHint.ts';
import {isScrolledToBottom} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {ConsoleToolbar} from './ConsoleToolbar.ts';
import {showConsoleMenu} from './consoleMenu.ts';
import styles from './consoleView.css?inline';
import {ConsoleContextSelector} from './filter/ConsoleContextSelector.ts';
import {ConsoleFilter} from './filter/ConsoleFilter.ts';
import {ConsoleSidebar} from './filter/ConsoleSidebar.ts';
import {ConsoleViewFilter} from './filter/ConsoleViewFilter.ts';
import {ConsoleSearch} from './list/ConsoleSearch.ts';
import {ConsoleViewport, type ConsoleViewportSource} from './list/ConsoleViewport.ts';
import {isCommandOrResult, MessageList, type MessageListOwner} from './list/MessageList.ts';
import {NextDrawing} from './list/NextDrawing.ts';
import {RowVisibility} from './list/RowVisibility.ts';
import type {ConsolePrompt} from './prompt/ConsolePrompt.ts';
import {PromptArea} from './prompt/PromptArea.ts';
import {ConsoleCommand} from './rows/ConsoleCommand.ts';
import {ConsoleCommandResult} from './rows/ConsoleCommandResult.ts';
import {ConsoleGroupViewMessage} from './rows/ConsoleGroupViewMessage.ts';
import {ConsoleTableMessageView} from './rows/ConsoleTableMessageView.ts';
import {ConsoleViewMessage, defaultConsoleRowHeight} from './rows/ConsoleViewMessage.ts';
import {rowStyles} from './rows/rowStyles.ts';
import {exportText, saveConsole} from './saveConsole.ts';

const UIStrings = {
  findStringInLogs: 'Find string in logs',
  consoleSidebarShown: 'Console sidebar shown',
  consoleSidebarHidden: 'Console sidebar hidden',
  showConsoleSidebar: 'Show console sidebar',
  hideConsoleSidebar: 'Hide console sidebar',
  /** @example {25} PH1 */
  filteredMessagesInConsole: '{PH1} messages in console',
  consoleCleared: 'Console cleared',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** After the pointer was released, the list keeps its position this long, in milliseconds. */
const SCROLL_SETTLES_AFTER = 200;
/** In milliseconds. */
const LONGEST_WAIT_FOR_EDITORS = 2000;
/**
 * Values of `event.key`; the single space is the space bar, which #messagesKeyDown() therefore
 * leaves out when it sends typed characters to the prompt.
 */
const SCROLL_KEYS: ReadonlySet<string> = new Set(['PageUp', 'PageDown', 'Home', 'End', 'ArrowUp', 'ArrowDown', ' ']);

/**
 * Types without an entry get the plain ConsoleViewMessage. Group starts are handled before this
 * lookup, in createViewMessage(), since their constructor takes one more callback.
 */
const ROW_CLASSES: ReadonlyMap<string, typeof ConsoleViewMessage> = new Map<string, typeof ConsoleViewMessage>([
  [FrontendMessageType.Command, ConsoleCommand],
  [FrontendMessageType.Result, ConsoleCommandResult],
  ['table', ConsoleTableMessageView],
]);

let instance: ConsoleView | undefined;

/**
 * The messages of all connected apps, and the prompt. The page has only one, which is either in the panel or in the
 * drawer.
 */
export class ConsoleView extends VBox implements ConsoleViewportSource, MessageListOwner {
  readonly filter: ConsoleViewFilter;
  readonly sidebar = new ConsoleSidebar();
  readonly prompt = new PromptArea(prompt => this.#promptTextChanged(prompt));
  /**
   * Gets `this` while the fields are still being set up. itemCount() and its neighbours read
   * #list, which exists only once the constructor body has run, so the viewport must not ask for
   * rows while it is being constructed.
   */
  readonly viewport = new ConsoleViewport(this);
  readonly #list: MessageList;
  readonly #visibility = new RowVisibility(row => this.#passesFilters(row));
  readonly search: ConsoleSearch;
  readonly #searchableView: SearchableView;
  readonly #toolbar: ConsoleToolbar;
  readonly #splitWidget = new SplitWidget(true, false, 'console.sidebar.width', 180);
  readonly #messagesElement: HTMLElement;
  readonly #messagesCountElement: HTMLElement;

  readonly #requestResolver = new RequestResolver();
  readonly #issueResolver = new IssueResolver();
  readonly #timestampsSetting = moduleSetting<boolean>('console-timestamps-enabled');

  readonly #onMessageResized = (event: EventTargetEvent<TreeElement>): void => void this.onMessageResized(event);
  /** One function for all rows, since there may be a million. */
  readonly #onTextCompleted = (row: ConsoleViewMessage): void => {
    // The filters are asked again because the completed text may change their answer. The row can
    // then appear or vanish in the middle of the list, which appending can't express, so the list
    // is marked for a rebuild. The rebuild waits for the drawing, and many rows completed before
    // it share one.
    this.#visibility.update(row);
    this.#needsFullUpdate = true;
    this.#nextDrawing.schedule();
  };
  #isSidebarOpen = false;
  /**
   * Rows that came while the sidebar was closed. Opening it hands them over and empties this
   * array; after closing, new rows gather here again.
   */
  #pendingSidebarMessages: ConsoleViewMessage[] = [];
  /**
   * While this is true, the visible list is out of date and new rows are not appended to it. Only
   * updateMessageList() sets it back.
   */
  #needsFullUpdate = false;
  readonly #nextDrawing = new NextDrawing(rowsRushBy => this.#refreshViewport(rowsRushBy));
  /**
   * Zero when no timer is pending.
   */
  #waitForScrollTimeout = 0;
  #pendingBatchResize = false;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles, ...rowStyles);
    this.filter = new ConsoleViewFilter(() => this.onFilterChanged());
    this.#list = new MessageList(this, this.#listOptions());

    this.#messagesElement = this.viewport.element;
    // Search and SearchableView need each other, and the toolbar comes later still. The arrow
    // functions read both fields only when called, so search must not call them during its own
    // construction.
    this.search = new ConsoleSearch(
      this.#list,
      this.viewport,
      () => this.#searchableView,
      indicator => this.#toolbar.showProgress(indicator),
    );
    this.#searchableView = new SearchableView(this.search, null);
    this.#searchableView.setPlaceholder(i18nString(UIStrings.findStringInLogs));
    this.#searchableView.show(this.contentElement);

    this.#toolbar = new ConsoleToolbar(
      this.#splitWidget.createShowHideSidebarButton(
        i18nString(UIStrings.showConsoleSidebar),
        i18nString(UIStrings.hideConsoleSidebar),
        i18nString(UIStrings.consoleSidebarShown),
        i18nString(UIStrings.consoleSidebarHidden),
        'console-sidebar',
      ),
      new ConsoleContextSelector().toolbarItem(),
      this.filter.textFilterUI,
      this.filter.levelMenuButton,
      () => void ViewManager.instance().showView('issues-pane'),
    );
    this.#searchableView.element.append(this.#toolbar.element);

    this.#splitWidget.setSidebarWidget(this.sidebar);
    this.#splitWidget.hideSidebar();
    this.#splitWidget.enableShowModeSaving();
    this.#splitWidget.show(this.#searchableView.element);
    const contents = new VBox();
    this.#splitWidget.setMainWidget(contents);

    if (isWelcomePage()) {
      const {header, text} = noAppHint();
      const hint = contents.element.createChild('p', 'console-no-app');
      hint.createChild('strong').textContent = header;
      hint.append(text);
    }
    contents.element.append(this.#messagesElement);
    this.#messagesElement.id = 'console-messages';
    this.#messagesElement.classList.add('monospace');
    this.#messagesCountElement = contents.element.createChild('div');
    ARIAUtils.markAsPoliteLiveRegion(this.#messagesCountElement, false);

    // The prompt lives inside the scrolled element, below the rows. It therefore scrolls with
    // them, and its clicks and keys also reach the listeners on #messagesElement.
    this.#messagesElement.append(this.prompt.element);
    this.#loadEditorsInCalm(contents.element);

    this.viewport.setStickToBottom(true);
    // The prompt below the rows grows when its editor has loaded, for instance.
    const followPrompt = () => this.viewport.stickToBottom() && this.viewport.refresh();
    new ResizeObserver(followPrompt).observe(this.prompt.element);
    this.#listenToUser();
    this.#listenToSettings();
    // Must stay last: it replays the existing messages through addConsoleMessage(), which uses the
    // toolbar, filter, sidebar and prompt. #listenToSettings() has by then found out whether the
    // sidebar is open, so replayed rows go straight to it or into the pending array.
    this.#listenToModels();
  }

  static instance(): ConsoleView {
    // The variable is set only after the constructor has returned. Code that calls instance()
    // during the construction would start a second one.
    instance ??= new ConsoleView();
    return instance;
  }

  static clearConsole(): void {
    // Removes no rows itself; that happens in consoleCleared(), when a model reports
    // 'ConsoleCleared'.
    ConsoleModel.requestClearMessages();
  }

  searchableView(): SearchableView {
    return this.#searchableView;
  }

  clearHistory(): void {
    void this.prompt.clearHistory();
  }

  focusPrompt(): void {
    this.prompt.focus();
  }

  /**
   * The editors are large. So the messages that were there before the page come first: it has a running target, and no
   * new rows since the last idle moment.
   */
  #loadEditorsInCalm(parent: HTMLElement, latest = performance.now() + LONGEST_WAIT_FOR_EDITORS, rows = -1): void {
    // Two looks in a row must find the same number of rows. With 120, 150 and 150 rows, the third
    // look loads the editors. The first can't succeed by calm alone, since no list has the initial
    // length of -1.
    const look = () => {
      const isRunning = TargetManager.instance()
        .models(RuntimeModel)
        .some(model => model.executionContexts().length > 0);
      const {length} = this.#list.consoleMessages;
      if ((isRunning && length === rows) || performance.now() > latest) {
        void this.#loadEditors(parent);
      } else {
        // Passes `latest` on, so that the deadline counts from the first call and isn't renewed by
        // each look.
        this.#loadEditorsInCalm(parent, latest, length);
      }
    };
    // The timeout applies to each wait, not to the sum. If a look at 1990 ms finds no calm, the
    // next may come as late as about 3990 ms and then loads because the deadline has passed.
    requestIdleCallback(look, {timeout: LONGEST_WAIT_FOR_EDITORS});
  }

  /** Loads the prompt and the live expressions. */
  async #loadEditors(parent: HTMLElement): Promise<void> {
    // The prompt comes first; the code for the live expressions is not even fetched until it is
    // ready.
    await this.prompt.load();
    const {ConsolePinPane} = await import('./prompt/ConsolePinPane.ts');
    const {liveExpressionButton} = this.#toolbar;
    const pane = new ConsolePinPane(liveExpressionButton, () => this.prompt.focus());
    liveExpressionButton.addEventListener('Click', () => pane.addPin('', true));
    pane.element.classList.add('console-view-pinpane');
    // Goes before the first child, so the pane sits above the messages and doesn't scroll with
    // them.
    pane.show(parent, parent.firstChild);
  }

  // ---- Life in the page

  override focus(): void {
    this.focusPrompt();
  }

  override wasShown(): void {
    super.wasShown();
    // #refreshViewport() returns early while the view is hidden, so whatever came in the meantime
    // is drawn now.
    this.#nextDrawing.drawNow();
  }

  override willHide(): void {
    super.willHide();
    this.prompt.clearAutocomplete();
  }

  override onResize(): void {
    super.onResize();
    // Only rows that are rendered at the moment are told of the new size.
    for (const row of this.viewport.renderedItems) {
      (row as ConsoleViewMessage).onResize();
    }
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.#messagesElement];
  }

  // ---- The rows of the viewport

  itemCount(): number {
    return this.#list.visibleViewMessages.length;
  }

  itemElement(index: number): ConsoleViewMessage | null {
    // An index outside the list gives null.
    return this.#list.visibleViewMessages[index] ?? null;
  }

  fastHeight(index: number): number {
    // Unlike itemElement(), this needs an index inside the list and throws otherwise.
    return this.#list.visibleViewMessages[index].fastHeight();
  }

  minimumRowHeight(): number {
    return defaultConsoleRowHeight;
  }

  // ---- Messages

  #listenToModels(): void {
    const targetManager = TargetManager.instance();
    targetManager.addModelListener(ConsoleModel, 'MessageAdded', ({data}) => this.addConsoleMessage(data));
    targetManager.addModelListener(ConsoleModel, 'MessageUpdated', ({data}) => this.#messageUpdated(data));
    targetManager.addModelListener(ConsoleModel, 'ConsoleCleared', () => this.consoleCleared());
    targetManager.addModelListener(ConsoleModel, 'CommandEvaluated', ({data}) =>
      this.printResult(data.result, data.commandMessage, data.exceptionDetails),
    );
    Console.instance().addEventListener('messageAdded', ({data}) => this.#addFrontendMessage(data));
    IssuesManager.instance().addEventListener('IssuesCountUpdated', this.updateIssuesToolbarItem, this);
    this.updateIssuesToolbarItem();

    const own = Console.instance().messages();
    let added = 0;
    // Merges two sources by time, so that as few rows as possible arrive out of order, which would
    // cost a rebuild. With own messages at 10 and 30 and model messages at 20 and 40, the rows are
    // added as 10, 20, 30, 40. At equal times the model's message goes first. Past the end of
    // `own` the comparison is with undefined, which is false and ends the inner loop.
    for (const message of ConsoleModel.allMessagesUnordered()) {
      for (; own[added]?.timestamp < message.timestamp; added++) {
        this.#addFrontendMessage(own[added]);
      }
      this.addConsoleMessage(message);
    }
    // What is left is not older than any model message, or there were none.
    for (const message of own.slice(added)) {
      this.#addFrontendMessage(message);
    }
  }

  /**
   * These messages belong to no runtime, hence the null model. The timestamp is kept, so the row
   * is sorted by when the message arose and not by when it was added here.
   */
  #addFrontendMessage({text, level, timestamp, source}: Message): void {
    this.addConsoleMessage(
      new ConsoleMessage(null, source ?? 'other', level, text, {type: FrontendMessageType.System, timestamp}),
    );
  }

  addConsoleMessage(message: ConsoleMessage): void {
    const row = this.createViewMessage(message);
    row.onTextCompleted = this.#onTextCompleted;
    const belongsAtEnd = this.#list.add(row);
    if (message.type === FrontendMessageType.Command) {
      void this.prompt.pushHistoryItem(message.messageText);
      // A click just before must not keep the list from following to the result.
      this.#unmute();
      // Set after #unmute(), which also stops the pending timer. That timer would otherwise set
      // the flag again from the scroll position and undo this.
      this.viewport.setStickToBottom(true);
    }
    this.filter.onMessageAdded(message);
    if (this.#isSidebarOpen) {
      this.sidebar.onMessageAdded(row);
    } else {
      this.#pendingSidebarMessages.push(row);
    }
    // Must come before the row enters the visible list: RowVisibility calls a row visible as long
    // as it was never asked about, so a row to be filtered out would slip in.
    this.#visibility.update(row);
    // Rows that come after an unsorted row must wait for the full update.
    if (belongsAtEnd && !this.#needsFullUpdate) {
      this.#list.appendMessageToEnd(row);
    } else {
      this.#needsFullUpdate = true;
    }
    if (isCommandOrResult(message)) {
      this.#nextDrawing.hurry();
    }
    this.#nextDrawing.rowAdded();
  }

  createViewMessage(message: ConsoleMessage): ConsoleViewMessage {
    const requests = this.#requestResolver;
    const issues = this.#issueResolver;
    const onResize = this.#onMessageResized;
    if (message.isGroupStartMessage()) {
      return new ConsoleGroupViewMessage(message, requests, issues, () => this.updateMessageList(), onResize);
    }
    const rowClass = ROW_CLASSES.get(message.type) ?? ConsoleViewMessage;
    return new rowClass(message, requests, issues, onResize);
  }

  /**
   * Does nothing for a message without a row. Otherwise the element is renewed before the filters
   * are asked, and the whole list is rebuilt, because the row may have to appear or vanish
   * anywhere in it.
   */
  #messageUpdated(message: ConsoleMessage): void {
    const row = this.#list.rowFor(message);
    if (row) {
      row.updateMessageElement();
      this.#visibility.update(row);
      this.updateMessageList();
    }
  }

  /** Adds the result of a command as a message. */
  printResult(
    result: RemoteObject | undefined,
    originatingMessage: ConsoleMessage,
    exceptionDetails?: Protocol.Runtime.ExceptionDetails,
  ): void {
    // Without a result, nothing is printed.
    if (!result) {
      return;
    }
    const runtimeModel = result.runtimeModel();
    const type = FrontendMessageType.Result;
    const message = exceptionDetails
      ? ConsoleMessage.fromException(runtimeModel, exceptionDetails, type)
      : new ConsoleMessage(runtimeModel, 'javascript', 'info', '', {type, parameters: [result]});
    message.setOriginatingMessage(originatingMessage);
    // The row is not made here. The model reports the message with 'MessageAdded', which leads to
    // addConsoleMessage() like any other message.
    runtimeModel.target().model(ConsoleModel)?.addMessage(message);
  }

  consoleCleared(): void {
    // Read before the rows go, since focus inside a removed element is lost.
    const hadFocus = this.viewport.element.hasFocus();
    // Copied before the lists are emptied, because the rows are disposed only after list, search
    // and viewport have been brought to the empty state. A row that is in both lists gets
    // dispose() twice, so that method must bear a second call.
    const rows = [...this.#list.consoleMessages, ...this.#list.visibleViewMessages];
    // Also stops a filter pass that is still running; it would go on asking about rows that are
    // gone and then rebuild the list.
    this.#visibility.clear();
    this.#list.clear();
    this.search.listCleared();
    this.sidebar.clear();
    // Otherwise the removed rows would turn up in the sidebar when it is next opened.
    this.#pendingSidebarMessages = [];
    this.updateMessageList();
    for (const row of rows) {
      row.dispose();
    }
    this.prompt.clearAutocomplete();
    this.viewport.setStickToBottom(true);
    this.filter.clear();
    this.#requestResolver.clear();
    if (hadFocus) {
      this.focusPrompt();
    }
    ARIAUtils.alert(i18nString(UIStrings.consoleCleared));
  }

  updateIssuesToolbarItem(): void {
    this.#toolbar.updateIssues();
  }

  // ---- The shown rows

  #listOptions(): MessageList['options'] {
    // A new object each time, with the settings as they are now. A later change reaches the list
    // only through the `rebuild` function in #listenToSettings().
    return {
      groupsSimilar: moduleSetting<boolean>('console-group-similar').get(),
      showsCorsErrors: moduleSetting<boolean>('console-shows-cors-errors').get(),
      showsTimestamps: this.#timestampsSetting.get(),
    };
  }

  /** Rebuilds the visible list from all rows. */
  updateMessageList(): void {
    // From here on, new rows may be appended directly again, as the rebuild below takes in every
    // row added so far.
    this.#needsFullUpdate = false;
    this.search.listReset();
    this.#list.rebuild();
    this.search.listRebuilt();
    this.#toolbar.setHiddenCount(this.#list.hiddenByFilterCount);
    // Called without an argument, in contrast to #refreshViewport(), since any row may have moved.
    this.viewport.invalidate();
    this.#updateCountLabel();
  }

  rowAppended(): void {
    this.search.rowAppended();
  }

  isVisible(row: ConsoleViewMessage): boolean {
    return this.#visibility.isVisible(row);
  }

  #updateCountLabel(): void {
    ARIAUtils.setLabel(
      this.#messagesCountElement,
      i18nString(UIStrings.filteredMessagesInConsole, {PH1: this.itemCount()}),
    );
  }

  // ---- Filters

  #passesFilters(row: ConsoleViewMessage): boolean {
    // The sidebar has a say only while it is open; its last selection doesn't hide rows once it is
    // closed.
    return this.filter.shouldBeVisible(row) && (!this.#isSidebarOpen || this.sidebar.shouldBeVisible(row));
  }

  onFilterChanged(): void {
    // With the sidebar open, levels are left to its selection, so the mask lets all of them pass.
    // A row whose level the setting excludes is hidden while the sidebar is closed, but can show
    // up when it opens.
    this.filter.currentFilter.levelsMask = this.#isSidebarOpen
      ? ConsoleFilter.allLevelsFilterValue()
      : ConsoleViewFilter.levelFilterSetting().get();
    // Hands over a copy, since a long pass runs in slices with pauses between them. A row inserted
    // into the live array would shift the others, and one might be asked twice. Rows added during
    // the pass are still covered, as addConsoleMessage() updates them one by one. The visible list
    // stays as it was until the end; a short pass ends before this call returns.
    this.#visibility.updateAll([...this.#list.consoleMessages], () => this.updateMessageList());
  }

  #setSidebarOpen(isOpen: boolean): void {
    if (isOpen === this.#isSidebarOpen) {
      return;
    }
    this.#isSidebarOpen = isOpen;
    if (isOpen) {
      // The sidebar must know these rows before onFilterChanged() asks it about them.
      for (const row of this.#pendingSidebarMessages) {
        this.sidebar.onMessageAdded(row);
      }
      this.#pendingSidebarMessages = [];
    }
    this.filter.setLevelMenuOverridden(isOpen);
    this.onFilterChanged();
  }

  #listenToSettings(): void {
    const rebuild = (): void => {
      // Written into the existing options object, which the list keeps using.
      Object.assign(this.#list.options, this.#listOptions());
      this.updateMessageList();
    };
    moduleSetting('console-group-similar').addChangeListener(rebuild);
    moduleSetting('console-shows-cors-errors').addChangeListener(rebuild);
    this.#timestampsSetting.addChangeListener(() => {
      // Hidden rows are included, because they may be shown later without being made anew.
      for (const row of this.#list.consoleMessages) {
        row.updateTimestamp();
      }
      rebuild();
    });
    this.sidebar.addEventListener('FilterSelected', () => this.onFilterChanged());
    this.#splitWidget.addEventListener('ShowModeChanged', ({data}) => this.#setSidebarOpen(data === 'Both'));
    // A mode that was set before the listener above existed was not reported, so it is read once
    // here.
    this.#setSidebarOpen(this.#splitWidget.showMode() === 'Both');
  }

  // ---- Refreshing

  #refreshViewport(rowsRushBy: boolean): void {
    // #needsFullUpdate stays set, so the rebuild is not lost but made up for when the view is
    // shown.
    if (!this.isShowing()) {
      return;
    }
    this.viewport.rowsRushBy = rowsRushBy;
    if (this.#needsFullUpdate) {
      this.updateMessageList();
    } else {
      // Since the last rebuild, rows were only appended. Passing the viewport's own count leaves
      // the rows it already knows untouched.
      this.viewport.invalidate(this.viewport.itemCount);
      this.#toolbar.setHiddenCount(this.#list.hiddenByFilterCount);
      this.search.updateMatchesCount();
    }
  }

  /** Called when an object tree inside a row has grown or shrunk. */
  async onMessageResized({data: treeElement}: EventTargetEvent<TreeElement>): Promise<void> {
    const {treeOutline} = treeElement;
    // A tree element that is no longer in an outline has nothing to scroll to.
    if (this.#pendingBatchResize || !treeOutline) {
      return;
    }
    this.#pendingBatchResize = true;
    // Waits for a microtask, so that several resizes reported in one go are answered once, for the
    // tree that came first.
    await Promise.resolve();
    this.viewport.setStickToBottom(isScrolledToBottom(this.#messagesElement));
    const {element} = treeOutline;
    // In a list 400 px high, a tree of 120 px is scrolled into sight, and 'nearest' moves nothing
    // if it is already there. A tree of 600 px can't fit, so the position is kept.
    if (element.offsetHeight <= this.#messagesElement.offsetHeight) {
      element.scrollIntoView({block: 'nearest'});
    }
    this.#pendingBatchResize = false;
  }

  // ---- The pointer and the keyboard

  #listenToUser(): void {
    const messages = this.#messagesElement;
    const press = (): void => this.#muteWhilePressed();
    const release = (): void => this.updateStickToBottomOnPointerUp();
    messages.addEventListener('mousedown', event => event.button === 0 && press());
    messages.addEventListener('touchstart', press, {passive: true});
    // Dragging selected text ends with 'dragend' instead of 'mouseup'. Listening in the capture
    // phase means that an element below can't swallow the event and leave the drawing held.
    for (const type of ['mouseup', 'touchend', 'touchcancel', 'dragend']) {
      // Listens on the document, because the pointer may be released anywhere.
      messages.ownerDocument.addEventListener(type, release, true);
    }
    // Wheel and keys count as a press with an immediate release. Each one restarts the wait: wheel
    // events at 0, 50 and 100 ms let the list settle at 300 ms.
    const scrolls = (): void => {
      press();
      release();
    };
    messages.addEventListener('wheel', scrolls, {passive: true});
    // The prompt is inside this element too, and there the arrow keys move the cursor instead of
    // scrolling; hence the check for editing.
    messages.addEventListener('keydown', event => SCROLL_KEYS.has(event.key) && !isEditing() && scrolls(), true);

    messages.addEventListener('keydown', event => this.#messagesKeyDown(event));
    messages.addEventListener('click', event => this.#messagesClicked(event));
    this.contentElement.addEventListener('contextmenu', event => void this.handleContextMenuEvent(event));
  }

  #muteWhilePressed(): void {
    // Nothing may move under the pointer: drawing pauses, the list stops following its end, and a
    // timer from an earlier release must not end this hold.
    this.#nextDrawing.hold();
    this.viewport.setStickToBottom(false);
    window.clearTimeout(this.#waitForScrollTimeout);
    this.#waitForScrollTimeout = 0;
  }

  updateStickToBottomOnPointerUp(): void {
    // The document reports every release on the page; those that began elsewhere end here.
    if (!this.#nextDrawing.isHeld) {
      return;
    }
    window.clearTimeout(this.#waitForScrollTimeout);
    // Scrolling that the pointer started may still be going on.
    this.#waitForScrollTimeout = window.setTimeout(() => {
      // The scroll position of a hidden list says nothing, so the flag is left alone. The hold is
      // ended in either case, or no row would be drawn again.
      if (this.isShowing()) {
        this.viewport.setStickToBottom(isScrolledToBottom(this.#messagesElement));
      }
      this.#unmute();
    }, SCROLL_SETTLES_AFTER);
  }

  #unmute(): void {
    window.clearTimeout(this.#waitForScrollTimeout);
    this.#waitForScrollTimeout = 0;
    this.#nextDrawing.release();
  }

  /** Typing while the messages have the focus goes to the prompt. */
  #messagesKeyDown(event: KeyboardEvent): void {
    if (isEditing() || event.altKey) {
      return;
    }
    if (event.key === 'a' && KeyboardShortcut.eventHasCtrlEquivalentKey(event)) {
      this.viewport.selectAll();
      event.consume(true);
    } else if (!event.ctrlKey && !event.metaKey && event.key.length === 1 && event.key !== ' ') {
      this.prompt.focusAtEnd();
    }
  }

  /** Clicking into the empty space focuses the prompt. */
  #messagesClicked({target}: MouseEvent): void {
    const isBesideRows = target === this.#messagesElement || this.prompt.element.isSelfOrAncestor(target as Node);
    // Selecting text by dragging also ends in a click; moving the focus then would cost the user
    // the selection.
    if (isBesideRows && !this.#messagesElement.hasSelection()) {
      this.prompt.focusAtEnd();
    }
  }

  #promptTextChanged(prompt: ConsolePrompt): void {
    // When the prompt grows, the list stays at its end.
    if (this.itemCount() && isScrolledToBottom(this.#messagesElement) && !this.viewport.stickToBottom()) {
      this.viewport.setStickToBottom(true);
      this.#nextDrawing.schedule();
    }
    void prompt.requestPreview();
  }

  async handleContextMenuEvent(event: MouseEvent): Promise<void> {
    await showConsoleMenu(event, {
      isInPrompt: this.prompt.isSelfOrAncestor(event.target as Node),
      hideMessagesFrom: url => this.filter.addMessageURLFilter(url),
      copyConsole: () => void this.copyConsole(),
      saveConsole: () => void this.saveConsole(),
      copySelectionWithStyles: this.contentElement.hasSelection() ? () => this.viewport.copyWithStyles() : undefined,
    });
  }

  async copyConsole(): Promise<void> {
    // Takes the rows that pass the filters, including those scrolled out of sight.
    await InspectorFrontendHostInstance.copyText(await exportText(this.#list.visibleViewMessages));
  }

  async saveConsole(): Promise<void> {
    // Calls the imported function, not this method. It gets a function in place of the rows, so it
    // can read the list as it is at that time.
    await saveConsole(
      () => this.#list.visibleViewMessages,
      indicator => this.#toolbar.showProgress(indicator),
    );
  }
}

// Runs on import and adds to a global `Console` object if there is one, keeping its other entries.
// No view is created by this.
Object.assign(((globalThis as {Console?: object}).Console ??= {}), {ConsoleView});

/*
 * Lists the frames of the current pause with the async segments behind them, and lets the user
 * choose the current frame. A change of the pause, a new source map or newly attached debug
 * information schedules a rebuild, which makes new items and replaces the list. Items that change
 * later are collected and redrawn by a second, lighter path. Choosing a paused frame updates the
 * debugger model and then the context flavor, from which the rows read which of them is active.
 * Results and clicks that belong to an earlier pause are dropped by comparing the pause objects.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextFlavorListener} from '#ui/legacy/actions/ContextFlavorListener.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ListControl, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {appendIgnoreListURLContextMenuItems} from '../scriptMenuItems.ts';
import {CallStackItem} from './CallStackItem.ts';
import styles from './callStackSidebarPane.css?inline';
import listStyles from './paneList.css?inline';
import {RowListDelegate} from './RowListDelegate.ts';

const UIStrings = {
  callStack: 'Call Stack',
  notPaused: 'Not paused',
  callFrameWarnings: 'Some call frames have no debug information',
  onIgnoreList: 'On ignore list',
  showIgnorelistedFrames: 'Show ignore-listed frames',
  showMore: 'Show more',
  restartFrame: 'Restart frame',
  copyStackTrace: 'Copy stack trace',
  /** @example {app.dwp} PH1 */
  debugFileNotFound: 'Failed to load debug file "{PH1}".',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/panes/CallStackSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How many async segments show at first, and how many more with each "Show more". */
const ASYNC_SEGMENTS = 32;
const UPDATE_INTERVAL = 100;
const LONGEST_LOCATION = 30;

let instance: CallStackSidebarPane | undefined;

/** The frames of the current pause and the async calls that led to it. It owns the `CallFrame` flavor. */
export class CallStackSidebarPane extends SimpleView implements ContextFlavorListener {
  readonly #items = new ListModel<CallStackItem>();
  readonly #delegate = new RowListDelegate<CallStackItem>(this, item => this.#createRow(item));
  /**
   * Field initializers run in order, so the model and the delegate must be declared before the
   * list that takes them.
   */
  readonly #list = new ListControl(this.#items, this.#delegate, ListMode.NonViewport);
  readonly #ignoreListCheckbox = CheckboxLabel.create(i18nString(UIStrings.showIgnorelistedFrames));
  readonly #ignoreListMessage: HTMLElement;
  readonly #notPausedMessage: HTMLElement;
  readonly #warning: HTMLElement;
  readonly #showMore: HTMLElement;

  readonly #locationPool = new LiveLocationPool();
  /**
   * Rebuilds and row refreshes are throttled separately, because a refresh only redraws existing
   * items and can't stand in for a rebuild.
   */
  readonly #updateThrottler = new Throttler(UPDATE_INTERVAL);
  readonly #refreshThrottler = new Throttler(UPDATE_INTERVAL);
  /**
   * Items waiting to be redrawn. It may hold some that aren't in the list yet, as items report
   * changes while they are still being created.
   */
  readonly #changedItems = new Set<CallStackItem>();
  #sourceMapListeners: EventDescriptor[] = [];
  #asyncSegments = ASYNC_SEGMENTS;
  /**
   * Derived from the checkbox and the items. It is kept so that a refresh can tell whether the
   * visibility of the rows has flipped.
   */
  #showsIgnoreListed = false;
  /** The pause that the rows belong to. */
  #shownDetails: DebuggerPausedDetails | null = null;

  private constructor() {
    super(i18nString(UIStrings.callStack), true, 'sources.callstack');
    this.registerRequiredCSS(listStyles, styles);
    const content = this.contentElement;
    content.setAttribute('jslog', `${VisualLogging.section('sources.callstack')}`);

    this.#ignoreListMessage = content.createChild('div', 'ignore-listed-message hidden');
    this.#ignoreListMessage.append(this.#ignoreListCheckbox);
    this.#ignoreListCheckbox.classList.add('ignore-listed-checkbox');
    // No item has changed here, but the new checkbox state can flip the visibility, and then the
    // refresh redraws every row.
    this.#ignoreListCheckbox.checkboxElement.addEventListener('change', () => this.#refreshChangedItems());
    this.#notPausedMessage = content.createChild('div', 'gray-info-message');
    this.#notPausedMessage.textContent = i18nString(UIStrings.notPaused);
    this.#notPausedMessage.tabIndex = -1;
    this.#warning = content.createChild('div', 'call-frame-warnings-message hidden');
    this.#warning.append(Icon.create('warning-filled'), i18nString(UIStrings.callFrameWarnings));
    this.#warning.tabIndex = -1;
    content.append(this.#list.element);
    this.#showMore = content.createChild('div', 'show-more-message hidden');
    // Raises the limit, for example from 32 to 64, and builds the whole list again. The chosen
    // frame survives, since the rebuild looks it up in the context.
    const showMore = () => {
      this.#asyncSegments += ASYNC_SEGMENTS;
      this.#update();
    };
    this.#showMore.append(createTextButton(i18nString(UIStrings.showMore), showMore, {variant: 'text'}));

    ARIAUtils.setLabel(this.#list.element, i18nString(UIStrings.callStack));
    this.#list.element.addEventListener('contextmenu', event => this.#onContextMenu(event));
    onInvokeElement(this.#list.element, event => {
      const item = this.#list.itemForNode(event.target as Node);
      if (item) {
        this.activateItem(item);
        event.consume(true);
      }
    });
    TargetManager.instance().addModelListener(DebuggerModel, 'DebugInfoAttached', this.#update, this);
    // Shows a pause that began before the pane was created, without waiting for the next flavor
    // change.
    this.#update();
  }

  static instance({forceNew = false} = {}): CallStackSidebarPane {
    if (!instance || forceNew) {
      instance = new CallStackSidebarPane();
    }
    return instance;
  }

  flavorChanged(): void {
    // Each change of the pause, a step included, starts again with the ignore-listed frames hidden
    // and the first 32 segments.
    this.#ignoreListCheckbox.checkboxElement.checked = false;
    this.#asyncSegments = ASYNC_SEGMENTS;
    // A pause shows at once. A resume waits, so that the panes don't flash empty during a step.
    void this.#updateThrottler.schedule(() => this.#rebuild(), currentPause() ? 'AsSoonAsPossible' : 'Delayed');
  }

  #update(): void {
    void this.#updateThrottler.schedule(() => this.#rebuild());
  }

  async #rebuild(): Promise<void> {
    // The old live locations go first, so that the pool holds only those of the new items.
    this.#locationPool.disposeAll();
    removeEventListeners(this.#sourceMapListeners);
    const details = currentPause();
    const sourceMaps = details?.debuggerModel.sourceMapManager();
    // Listens only to the source maps of the paused debugger. A map that arrives during the pause
    // can change names and locations, so it leads to a rebuild.
    this.#sourceMapListeners = sourceMaps ? [sourceMaps.addEventListener('SourceMapAttached', this.#update, this)] : [];

    // The old rows stay in place during this wait. Nothing visible is touched until the pause has
    // been checked again below.
    const {items, hasMore} = details ? await this.#createItems(details) : {items: [], hasMore: false};
    if (details !== currentPause()) {
      // The program has resumed meanwhile, and another rebuild will follow.
      return;
    }
    // The set drops repeats: two frames with the same details add one line to the tooltip.
    const warnings = new Set(details?.callFrames.flatMap(frame => frame.missingDebugInfoDetails?.details ?? []));
    this.#warning.classList.toggle('hidden', !warnings.size);
    Tooltip.install(this.#warning, [...warnings].join('\n'));
    this.#notPausedMessage.classList.toggle('hidden', details !== null);
    this.#showMore.classList.toggle('hidden', !hasMore);

    // Keep the frame that the user has chosen during this pause.
    const chosenFrame = Context.instance().flavor(CallFrame);
    // Frames are compared by identity. If the chosen one isn't among the new items, the first row
    // is taken, which is the top paused frame; an empty list leaves nothing active.
    const active = items.find(({frame}) => frame && frame === chosenFrame) ?? items.at(0);
    this.#shownDetails = details;
    this.#changedItems.clear();
    // Rows read the chosen frame and the ignore-list state while they are being made, so both must
    // be set before the items are replaced.
    this.#selectFrame(active?.frame ?? null);
    this.#updateIgnoreListState(items);
    this.#delegate.keepingFocus(() => {
      this.#items.replaceAll(items);
      this.#list.selectItem(active ?? null, false, true);
    });
  }

  async #createItems(details: DebuggerPausedDetails): Promise<{items: CallStackItem[]; hasMore: boolean}> {
    const pool = this.#locationPool;
    const changed = (item: CallStackItem) => this.#refreshItem(item);
    const items = await Promise.all(
      details.callFrames.map(frame => CallStackItem.createForDebuggerCallFrame(frame, pool, changed)),
    );
    let model: DebuggerModel | null = details.debuggerModel;
    let {asyncStackTrace: trace, asyncStackTraceId: id} = details;
    // Segments without frames add no rows but still count towards the limit, so 32 turns may show
    // fewer than 32 headers.
    for (let segment = 0; segment < this.#asyncSegments; segment++) {
      if (!trace && id) {
        // A segment can come from another debugger. Its model is kept for the segments that
        // follow, because their script ids are looked up in it.
        model = id.debuggerId ? await DebuggerModel.modelForDebuggerId(id.debuggerId) : model;
        // A fetch that yields nothing ends the walk at the check below.
        trace = (await model?.fetchAsyncStackTrace(id)) ?? undefined;
      }
      if (!trace || !model) {
        break;
      }
      if (trace.callFrames.length) {
        // Segments are added one after another, because the last row so far is the caller named in
        // the next header.
        items.push(...(await CallStackItem.createItemsForAsyncStack(items.at(-1), model, trace, pool, changed)));
      }
      // The parent is either included in the trace or given by an id, which the next turn fetches.
      ({parent: trace, parentId: id} = trace);
    }
    return {items, hasMore: trace !== undefined};
  }

  // ---- Rows

  #refreshItem(item: CallStackItem): void {
    // Several changes within the interval are gathered here and lead to one redraw.
    this.#changedItems.add(item);
    void this.#refreshThrottler.schedule(() => this.#refreshChangedItems());
  }

  #refreshChangedItems(): void {
    // Read before the update below, so that a flip can be noticed. After a flip all rows are
    // redrawn, otherwise only the changed ones.
    const showedIgnoreListed = this.#showsIgnoreListed;
    this.#updateIgnoreListState([...this.#items]);
    this.#delegate.keepingFocus(() => {
      for (const [index, item] of [...this.#items].entries()) {
        if (this.#changedItems.has(item) || showedIgnoreListed !== this.#showsIgnoreListed) {
          this.#list.refreshItemByIndex(index);
        }
      }
    });
    this.#changedItems.clear();
  }

  /** If all frames are ignore-listed, they are all shown. */
  #updateIgnoreListState(items: CallStackItem[]): void {
    const {checked} = this.#ignoreListCheckbox.checkboxElement;
    // With the box ticked this is false even if every item is listed, so the checkbox stays
    // visible and can be unticked. An empty list counts as all listed, which hides the checkbox.
    const areAllListed = !checked && items.every(({isIgnoreListed}) => isIgnoreListed);
    this.#showsIgnoreListed = checked || areAllListed;
    // With three items, one of them listed, there is a choice. With none listed, or with all
    // listed and the box not ticked, there is none.
    const hasChoice = !areAllListed && items.some(({isIgnoreListed}) => isIgnoreListed);
    this.#ignoreListMessage.classList.toggle('hidden', !hasChoice);
  }

  #createRow(item: CallStackItem): HTMLElement {
    const {title, linkText, frame, isAsyncHeader, isIgnoreListed} = item;
    // The null check matters: async rows have no frame, and they would all match when the flavor
    // is null too.
    const isActive = frame !== null && frame === Context.instance().flavor(CallFrame);
    const row = document.createElement('div');
    row.className = 'pane-row call-frame-item';
    row.classList.toggle('async-header', isAsyncHeader);
    row.classList.toggle('selected', isActive);
    // Hidden rows remain in the list, so the row indexes still match the model.
    row.classList.toggle('hidden', isIgnoreListed && !this.#showsIgnoreListed);
    // Only the selected row can be reached with the Tab key.
    row.tabIndex = item === this.#list.selectedItem() ? 0 : -1;
    ARIAUtils.markAsOption(row);
    ARIAUtils.setSelected(row, isActive);
    const titleElement = row.createChild('div', 'pane-row-title call-frame-title');
    titleElement.textContent = title;
    if (isAsyncHeader) {
      return row;
    }
    Tooltip.install(titleElement, title);
    const location = row.createChild('div', 'pane-row-note call-frame-location');
    // The row shows at most 30 characters; the tooltip has the full text.
    location.textContent = trimMiddle(linkText, LONGEST_LOCATION);
    Tooltip.install(location, linkText);
    row.append(Icon.create('large-arrow-right-filled', 'selection-arrow selected-call-frame-icon'));
    if (isIgnoreListed) {
      row.classList.add('ignore-listed-call-frame');
      ARIAUtils.setDescription(row, i18nString(UIStrings.onIgnoreList));
    }
    if (!frame) {
      // Announced as disabled because the row can't become the current frame, although activating
      // it still shows its location.
      ARIAUtils.setDisabled(row, true);
    } else if (frame.missingDebugInfoDetails) {
      const {details, resources} = frame.missingDebugInfoDetails;
      // The tooltip has the general details first, then a line with the file name for each missing
      // resource.
      const missing = resources.map(({resourceUrl}) =>
        i18nString(UIStrings.debugFileNotFound, {PH1: ParsedURL.extractName(resourceUrl)}),
      );
      const icon = row.appendChild(Icon.create('warning-filled', 'call-frame-warning-icon'));
      Tooltip.install(icon, [details, ...missing].join('\n'));
    }
    return row;
  }

  // ---- Choosing a frame

  #selectFrame(frame: CallFrame | null): void {
    // The model is told first, so that a listener to the flavor finds the same frame selected
    // there. A null frame clears the flavor and leaves the model alone.
    frame?.debuggerModel.setSelectedCallFrame(frame);
    Context.instance().setFlavor(CallFrame, frame);
  }

  /** Makes a paused frame the current one; shows the place of any other row. */
  activateItem(item: CallStackItem): void {
    // Headers have no location. The second check covers the time after a resume, when the old rows
    // are still shown until the delayed rebuild has run.
    if (!item.uiLocation || this.#shownDetails !== currentPause()) {
      return;
    }
    this.#list.selectItem(item);
    // Must be read before the new frame is selected, because it is looked up through the flavor.
    const previous = this.activeCallFrameItem();
    // Activating the current frame again brings its location back into view without a change of
    // frame.
    if (!item.frame || item === previous) {
      void reveal(item.uiLocation);
      return;
    }
    this.#selectFrame(item.frame);
    // Both rows are redrawn, the old one to lose its mark and the new one to get it. Without a
    // previous row the set simply receives the same item twice.
    this.#changedItems.add(item).add(previous ?? item);
    this.#refreshChangedItems();
  }

  activeCallFrameItem(): CallStackItem | null {
    // Gives null when no frame is chosen, and also when the chosen one has no row in the list.
    const active = Context.instance().flavor(CallFrame);
    return (active && this.#items.find(({frame}) => frame === active)) ?? null;
  }

  selectNextCallFrameOnStack(): void {
    this.#activateFollowing([...this.#items]);
  }

  selectPreviousCallFrameOnStack(): void {
    // The same search on a reversed copy, so "following" means towards the top frame.
    this.#activateFollowing([...this.#items].reverse());
  }

  #activateFollowing(items: CallStackItem[]): void {
    const active = this.activeCallFrameItem();
    // From A in the frames A, B and C, with B ignore-listed and hidden, the next one is C; from C
    // there is none, and nothing happens. Async rows are skipped, as they have no frame. Without
    // an active frame, the search starts at the first item.
    const next = items
      .slice(active ? items.indexOf(active) + 1 : 0)
      .find(({frame, isIgnoreListed}) => frame && (!isIgnoreListed || this.#showsIgnoreListed));
    if (next) {
      this.activateItem(next);
    }
  }

  // ---- The menu

  #onContextMenu(event: Event): void {
    const item = this.#list.itemForNode(event.target as Node);
    // A click beside the rows opens no menu here.
    if (!item) {
      return;
    }
    const {frame, uiLocation} = item;
    const menu = new ContextMenu(event);
    // Only a paused frame can be restarted. If this one can't be, the item is still shown, but
    // disabled.
    if (frame) {
      const restart = () => {
        userMetrics.actionTaken(Action.StackFrameRestarted);
        void frame.restart();
      };
      menu.defaultSection().appendItem(i18nString(UIStrings.restartFrame), restart, {
        disabled: !frame.canBeRestarted,
        jslogContext: 'restart-frame',
      });
    }
    menu.defaultSection().appendItem(i18nString(UIStrings.copyStackTrace), () => this.copyStackTrace(), {
      jslogContext: 'copy-stack-trace',
    });
    if (uiLocation) {
      appendIgnoreListURLContextMenuItems(menu, uiLocation.uiSourceCode);
    }
    void menu.show();
  }

  copyStackTrace(): void {
    // Takes the lines from the model, so hidden ignore-listed rows are copied too, but segments
    // behind "Show more" are not. Headers have no location and give their title alone.
    const lines = Array.from(this.#items, ({title, uiLocation}) =>
      uiLocation ? `${title} (${uiLocation.linkText(true)})` : title,
    );
    void InspectorFrontendHostInstance.copyText(lines.join('\n'));
  }
}

/**
 * Null while nothing is paused. Callers compare the returned object by identity to notice that the
 * pause has changed.
 */
function currentPause(): DebuggerPausedDetails | null {
  return Context.instance().flavor(DebuggerPausedDetails);
}

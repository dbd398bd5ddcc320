/*
 * Runs coverage recordings of the primary page and shows their results. Starting, stopping and
 * moving to another target are queued in one mutex, so that they cannot overlap. While recording,
 * events of the model lead to `#update`, which refreshes summary, list, export button and editor
 * decorations together. The results area holds one page at a time: the landing page, the list, or
 * a prompt to reload. Model and records outlast the end of a recording, so results can still be
 * filtered and exported until they are cleared. Actions reach the view through `ActionDelegate`,
 * which opens it first.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action as UserAction, userMetrics} from '#core/host/UserMetrics.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toISO8601Compact} from '#core/platform/DateUtilities.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {createInlineButton} from '#ui/legacy/toolbar/createInlineButton.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {CoverageDecorationManager} from './CoverageDecorationManager.ts';
import {type CoverageInfo, CoverageKind, type URLCoverageInfo} from './CoverageInfo.ts';
import {CoverageListView} from './CoverageListView.ts';
import {CoverageModel} from './CoverageModel.ts';
import styles from './coverageView.css?inline';

const UIStrings = {
  chooseCoverageGranularityPer:
    'Choose coverage granularity: Per function has low overhead, per block has significant overhead.',
  perFunction: 'Per function',
  perBlock: 'Per block',
  filterByUrl: 'Filter by URL',
  filterCoverageByType: 'Filter coverage by type',
  all: 'All',
  css: 'CSS',
  javascript: 'JavaScript',
  includeExtensionContentScripts: 'Include extension content scripts',
  contentScripts: 'Content scripts',
  noCoverageData: 'No coverage data',
  reloadPage: 'Reload page',
  startRecording: 'Start recording',
  clickToReloadAndStart: 'Click the "{PH1}" button to reload and start capturing coverage.',
  clickToStart: 'Click the "{PH1}" button to start capturing coverage.',
  bfcacheNoCapture: 'Could not capture coverage info because the page was served from the back/forward cache.',
  activationNoCapture: 'Could not capture coverage info because the page was prerendered in the background.',
  reloadPrompt: 'Click the reload button {PH1} to reload and get coverage.',
  filteredSTotalS: 'Filtered: {PH1}  Total: {PH2}',
  sOfSSUsedSoFarSUnused: '{PH1} of {PH2} ({PH3}%) used so far, {PH4} unused.',
} as const;
const str_ = i18n.registerUIStrings('panels/coverage/CoverageView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Both bits, 2 | 4 = 6. It is the value of the per-function option, and as a type filter it
 * matches any record with at least one of the two.
 */
const PER_FUNCTION = CoverageKind.Js | CoverageKind.JsPerFunction;

let instance: CoverageView | undefined;

/** Records the coverage of the primary page, and lists it. */
export class CoverageView extends VBox {
  readonly #toggleAction = ActionRegistry.instance().getAction('coverage.toggle-recording');
  readonly #clearAction = ActionRegistry.instance().getAction('coverage.clear');
  readonly #exportAction = ActionRegistry.instance().getAction('coverage.export');
  readonly #recordButton = Toolbar.createActionButton(this.#toggleAction);
  /** Shown instead of the record button if there is a page to reload. */
  readonly #reloadButton: ToolbarButton | null;
  readonly #granularity: ToolbarComboBox;
  readonly #urlFilter = new ToolbarFilter(i18nString(UIStrings.filterByUrl), 1, 1);
  readonly #typeFilter: ToolbarComboBox;
  readonly #showContentScripts = Settings.instance().createSetting('show-content-scripts', false);
  readonly #contentScriptsCheckbox: ToolbarSettingCheckbox;
  readonly #results: HTMLElement;
  readonly #summary: HTMLElement;
  readonly #landingPage: Widget;
  readonly #list = new CoverageListView(info => this.isVisible(false, info));
  #shownPage?: Widget;

  /**
   * Those on the current model. They are removed before others are added and on every reset, so no
   * event is handled twice.
   */
  readonly #modelListeners: EventDescriptor[] = [];
  /** Starting, stopping and following the page happen one after the other. */
  readonly #transitions = new Mutex();
  /**
   * Kept after a recording has stopped, since summary and export read from it.
   */
  #model: CoverageModel | null = null;
  #decorationManager: CoverageDecorationManager | null = null;
  /**
   * Null when the text filter is empty, which lets every URL through.
   */
  #urlPattern: RegExp | null = null;

  private constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('coverage').track({resize: true})}`);

    // Stores the index of the chosen option, not its value.
    const granularitySetting = Settings.instance().createSetting('coverage-view-coverage-type', 0);
    this.#granularity = new ToolbarComboBox(
      () => granularitySetting.set(this.#granularity.selectedIndex()),
      i18nString(UIStrings.chooseCoverageGranularityPer),
      undefined,
      'coverage-type',
    );
    // The order matters: index 0 means per function and 1 per block, both in the stored setting
    // and in `startRecording`.
    addOptions(this.#granularity, [UIStrings.perFunction, PER_FUNCTION], [UIStrings.perBlock, CoverageKind.Js]);
    this.#granularity.setSelectedIndex(granularitySetting.get());

    // Without a primary page target that has this model there is nothing to reload, and the record
    // button is used from the start.
    const canReload = TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel);
    this.#reloadButton = canReload ? Toolbar.createActionButton('coverage.start-with-reload') : null;

    this.#urlFilter.addEventListener('TextChanged', () => this.#filtersChanged());
    this.#typeFilter = new ToolbarComboBox(
      () => {
        userMetrics.actionTaken(UserAction.CoverageReportFiltered);
        this.#filtersChanged();
      },
      i18nString(UIStrings.filterCoverageByType),
      undefined,
      'coverage-by-type',
    );
    addOptions(
      this.#typeFilter,
      [UIStrings.all, ''],
      [UIStrings.css, CoverageKind.Css],
      [UIStrings.javascript, PER_FUNCTION],
    );
    this.#showContentScripts.addChangeListener(() => this.#filtersChanged());
    this.#contentScriptsCheckbox = new ToolbarSettingCheckbox(
      this.#showContentScripts,
      i18nString(UIStrings.includeExtensionContentScripts),
      i18nString(UIStrings.contentScripts),
    );
    this.#createToolbar();

    this.#results = this.contentElement.createChild('div', 'coverage-results');
    this.#summary = this.contentElement
      .createChild('div', 'coverage-toolbar-summary')
      .createChild('div', 'coverage-message');
    this.#landingPage = createLandingPage(Boolean(this.#reloadButton));
    this.#showRecording(false);
    // `#showRecording(false)` has just enabled this action, but at this point there is nothing to
    // clear.
    this.#clearAction.setEnabled(false);
    // Comes last, because it needs the results area, the summary and the landing page made above.
    this.#reset();
  }

  static instance(): CoverageView {
    instance ??= new CoverageView();
    return instance;
  }

  /**
   * Forgets the view, so the next call of `instance` builds a new one.
   */
  static removeInstance(): void {
    instance = undefined;
  }

  #createToolbar(): void {
    const container = this.contentElement.createChild('div', 'coverage-toolbar-container');
    container.role = 'toolbar';
    container.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const toolbar = container.createChild('rorezuvu-toolbar', 'coverage-toolbar');
    toolbar.wrappable = true;
    const clearButton = Toolbar.createActionButton(this.#clearAction);
    // The reload button is null if the page cannot be reloaded, and is then left out.
    for (const item of [this.#granularity, this.#recordButton, this.#reloadButton, clearButton]) {
      if (item) {
        toolbar.appendToolbarItem(item);
      }
    }
    const exportButton = Toolbar.createActionButton(this.#exportAction);
    for (const item of [exportButton, this.#urlFilter, this.#typeFilter, this.#contentScriptsCheckbox]) {
      toolbar.appendSeparator();
      toolbar.appendToolbarItem(item);
    }
  }

  override wasShown(): void {
    super.wasShown();
    // While the view is shown it is the current flavor of its class; `willHide` takes it back.
    Context.instance().setFlavor(CoverageView, this);
  }

  override willHide(): void {
    super.willHide();
    Context.instance().setFlavor(CoverageView, null);
  }

  isBlockCoverageSelected(): boolean {
    // The option's value is a string, so it is turned back into a number before the comparison.
    return Number(this.#granularity.selectedOption()?.value) === CoverageKind.Js;
  }

  selectCoverageItemByUrl(url: string): void {
    this.#list.selectByUrl(url);
  }

  // ---- Recording

  toggleRecording(): Promise<void> {
    // The state of the action tells whether a recording is running, so button and behaviour cannot
    // disagree.
    return this.#toggleAction.toggled()
      ? this.stopRecording()
      : this.startRecording({jsCoveragePerBlock: this.isBlockCoverageSelected()});
  }

  startRecording({reload = false, jsCoveragePerBlock = false} = {}): Promise<void> {
    return this.#transitions.run(async () => {
      // Focus is read before anything changes, because stopping and switching pages below can move
      // it or hide the focused button.
      const startedByButton = Boolean(this.#reloadButton?.element.hasFocus());
      const hadFocus = this.hasFocus();
      if (this.#toggleAction.toggled()) {
        // A start during a recording restarts it. `#stop` is called directly, since
        // `stopRecording` would wait for the mutex that is held here.
        await this.#stop();
      }
      // Old results go even if the start fails, in which case the landing page stays up.
      this.#reset();
      const target = TargetManager.instance().primaryPageTarget();
      const model = target && CoverageModel.forTarget(target);
      if (!model) {
        return;
      }
      userMetrics.actionTaken(UserAction.CoverageStarted);
      if (jsCoveragePerBlock) {
        userMetrics.actionTaken(UserAction.CoverageStartedPerBlock);
      }
      if (!(await this.#startModel(model, jsCoveragePerBlock))) {
        return;
      }
      // Shows the granularity that is really in use, which the caller may have chosen differently
      // from the combo box.
      this.#granularity.setSelectedIndex(jsCoveragePerBlock ? 1 : 0);
      TargetManager.instance().addModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#pageChanged, this);
      this.#showRecording(true);
      this.#enableFilters(true);
      this.#showPage(this.#list);
      // The reload button has just been hidden, so the record button that replaces it takes over
      // the focus.
      if (startedByButton) {
        this.#recordButton.element.focus();
      } else if (hadFocus) {
        this.#list.focus();
      }
      const resourceTreeModel = target.model(ResourceTreeModel);
      if (reload && resourceTreeModel) {
        // Polling starts with the new page.
        resourceTreeModel.reloadPage();
      } else {
        // Not awaited, so that the mutex is released without waiting for the first poll.
        void model.startPolling();
      }
    });
  }

  async #startModel(model: CoverageModel, jsCoveragePerBlock: boolean): Promise<boolean> {
    removeEventListeners(this.#modelListeners);
    // Set before the attempt to start, so the view refers to this model even when false is
    // returned.
    this.#model = model;
    // While another panel records, the targets are suspended.
    if (TargetManager.instance().allTargetsSuspended() || !(await model.start(jsCoveragePerBlock))) {
      return false;
    }
    // A resolved source map adds rows for sources without changing any used range, hence the empty
    // list of changed records.
    this.#modelListeners.push(
      model.addEventListener('CoverageUpdated', ({data}) => this.#update(data)),
      model.addEventListener('SourceMapResolved', () => this.#update([])),
    );
    // A manager is bound to one model, so the previous one has to go before another is made.
    this.#decorationManager?.dispose();
    this.#decorationManager = new CoverageDecorationManager(
      model,
      WorkspaceImpl.instance(),
      DebuggerWorkspaceBinding.instance(),
      CSSWorkspaceBinding.instance(),
    );
    return true;
  }

  stopRecording(): Promise<void> {
    return this.#transitions.run(() => this.#stop());
  }

  async #stop(): Promise<void> {
    // Removed first, so that a page change during the wait below does not set off polling again.
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#pageChanged, this);
    // Moves the focus off the toolbar before the button in use may be hidden.
    if (this.hasFocus()) {
      this.#list.focus();
    }
    // The model polls once more here. The listeners are still in place, so these last results
    // reach the list.
    await this.#model?.stop();
    this.#showRecording(false);
  }

  /**
   * Starts the results afresh for a new page. If the target is the same, that happens directly; if
   * it is another one, recording moves over to its model first.
   */
  #pageChanged({data: {frame, type}}: {data: {frame: ResourceTreeFrame; type: string}}): void {
    const model = CoverageModel.forTarget(frame.resourceTreeModel().target());
    const follow = (): void => {
      // In these two cases the page ran its code before it could be recorded, so a prompt to
      // reload replaces the list.
      if (frame.backForwardCacheDetails.restoredFromCache) {
        this.#showPage(createReloadPrompt(UIStrings.bfcacheNoCapture, 'bfcache-page'));
      } else if (type === 'Activation') {
        this.#showPage(createReloadPrompt(UIStrings.activationNoCapture, 'prerender-page'));
      } else {
        this.#showPage(this.#list);
      }
      model?.reset();
      this.#decorationManager?.reset();
      this.#list.reset();
      // With the records gone, this empties the summary and disables export. It follows the page
      // switch above because the summary depends on which page is shown.
      this.#update([]);
      // Does nothing if a poll loop is running already. After a start with reload, this is what
      // begins the polling.
      void model?.startPolling();
    };
    if (model === this.#model) {
      // This must happen at once, because the new page's style sheets are announced next.
      follow();
    } else if (model) {
      // Goes through the mutex, as one model has to stop before the other starts. If the new one
      // cannot start, the view is left as it is.
      void this.#transitions.run(async () => {
        await this.#model?.stop();
        if (await this.#startModel(model, this.isBlockCoverageSelected())) {
          follow();
        }
      });
    }
  }

  /**
   * Drops the records but keeps the model. The action is disabled while recording, so this is
   * meant for finished results.
   */
  clear(): void {
    this.#model?.reset();
    this.#clearAction.setEnabled(false);
    this.#reset();
  }

  async exportReport(): Promise<void> {
    const stream = new FileOutputStream();
    // If no file was opened, nothing is written.
    if (this.#model && (await stream.open(`Coverage-${toISO8601Compact(new Date())}.json`))) {
      await this.#model.exportReport(stream);
    }
  }

  // ---- What is shown

  #showRecording(isRecording: boolean): void {
    this.#toggleAction.setToggled(isRecording);
    this.#clearAction.setEnabled(!isRecording);
    this.#granularity.setEnabled(!isRecording);
    // One of the two buttons is visible at a time: reload when idle, record when running. Without
    // a reload button the record button stays visible throughout.
    this.#reloadButton?.setVisible(!isRecording);
    this.#recordButton.setVisible(isRecording || !this.#reloadButton);
  }

  #enableFilters(enabled: boolean): void {
    for (const item of [this.#urlFilter, this.#typeFilter, this.#contentScriptsCheckbox]) {
      item.setEnabled(enabled);
    }
  }

  #showPage(page: Widget): void {
    // Showing the current page again would detach and attach it for nothing.
    if (page !== this.#shownPage) {
      this.#shownPage?.detach();
      this.#shownPage = page;
      page.show(this.#results);
    }
  }

  /**
   * Puts the view back to its landing page. The records in the model are not touched; `clear`
   * resets those itself.
   */
  #reset(): void {
    removeEventListeners(this.#modelListeners);
    this.#decorationManager?.dispose();
    this.#decorationManager = null;
    this.#list.reset();
    this.#showPage(this.#landingPage);
    this.#summary.textContent = '';
    this.#enableFilters(false);
    this.#exportAction.setEnabled(false);
  }

  #update(changed: CoverageInfo[]): void {
    const infos = this.#model?.entries() ?? [];
    this.#updateSummary();
    this.#list.update(infos);
    // Depends on all records, not on those that pass the filters.
    this.#exportAction.setEnabled(infos.length > 0);
    this.#decorationManager?.update(changed);
  }

  #filtersChanged(): void {
    const text = this.#urlFilter.value();
    this.#urlPattern = text ? createPlainTextSearchRegex(text, 'i') : null;
    // The list calls back into `isVisible`, which reads the pattern, so the pattern has to be set
    // before this.
    this.#list.updateFilterAndHighlight(this.#urlPattern);
    this.#updateSummary();
  }

  /**
   * Type and content script filters hold in any case; `ignoreTextFilter` lifts just the one for
   * the URL. A bundle also passes if one of its sources does, because the source's row needs its
   * parent in the list.
   */
  isVisible(ignoreTextFilter: boolean, info: URLCoverageInfo): boolean {
    // A mask of 0 switches the type filter off; otherwise one common bit is enough.
    const types = Number(this.#typeFilter.selectedOption()?.value);
    if (
      info.url().startsWith('extensions::') ||
      (info.isContentScript() && !this.#showContentScripts.get()) ||
      (types && !(info.type() & types))
    ) {
      return false;
    }
    return (
      ignoreTextFilter ||
      (this.#urlPattern?.test(info.url()) ?? true) ||
      [...info.sourcesURLCoverageInfo.values()].some(source => this.isVisible(false, source))
    );
  }

  #updateSummary(): void {
    const all = this.#model?.entries() ?? [];
    const pattern = this.#urlPattern;
    // What a prompt asks to reload for is incomplete, so there is nothing to sum up.
    if (!all.length || this.#shownPage !== this.#list) {
      this.#summary.textContent = '';
      return;
    }
    if (!pattern) {
      this.#summary.textContent = summarize(all);
      return;
    }
    const isListed = (info: URLCoverageInfo): boolean => this.isVisible(false, info);
    // A bundle whose own URL matches is counted whole; otherwise its matching sources stand in for
    // it. So if just a 30 kB source of a 100 kB bundle matches, 30 kB are added, and no bytes are
    // counted twice.
    const listed = all
      .filter(isListed)
      .flatMap(info => (pattern.test(info.url()) ? info : [...info.sourcesURLCoverageInfo.values()].filter(isListed)));
    this.#summary.textContent = i18nString(UIStrings.filteredSTotalS, {PH1: summarize(listed), PH2: summarize(all)});
  }
}

/**
 * With 1000 bytes in all and 250 of them used, this reports 25% used and 750 bytes unused. A total
 * of 0 gives 0% instead of a division by zero.
 */
function summarize(infos: readonly URLCoverageInfo[]): string {
  const size = infos.reduce((sum, info) => sum + info.size(), 0);
  const used = infos.reduce((sum, info) => sum + info.usedSize(), 0);
  return i18nString(UIStrings.sOfSSUsedSoFarSUnused, {
    PH1: bytesToString(used),
    PH2: bytesToString(size),
    PH3: size ? Math.round((100 * used) / size) : 0,
    PH4: bytesToString(size - used),
  });
}

function addOptions(comboBox: ToolbarComboBox, ...options: Array<[label: string, value: string | number]>): void {
  for (const [label, value] of options) {
    // Labels are keys of `UIStrings` and are translated here. Numbers become strings, which the
    // readers of the option convert back.
    comboBox.addOption(comboBox.createOption(i18nString(label), String(value)));
  }
}

function createLandingPage(canReload: boolean): Widget {
  // Button label, explanation and action are picked together, so that the text names the button
  // that is shown.
  const [label, text, actionId] = canReload
    ? [UIStrings.reloadPage, UIStrings.clickToReloadAndStart, 'coverage.start-with-reload']
    : [UIStrings.startRecording, UIStrings.clickToStart, 'coverage.toggle-recording'];
  const page = new EmptyWidget(i18nString(UIStrings.noCoverageData), i18nString(text, {PH1: i18nString(label)}));
  page.appendLink(documentationAddress('coverage'));
  const run = () => void ActionRegistry.instance().getAction(actionId).execute();
  page.contentElement.append(createTextButton(i18nString(label), run, {variant: 'tonal', jslogContext: actionId}));
  return page;
}

/**
 * Returns a new widget on each call, so `#showPage` swaps it in even when another prompt is on
 * display.
 */
function createReloadPrompt(reason: string, className: string): Widget {
  const page = new VBox();
  page.element.classList.add(className);
  page.contentElement.createChild('div', 'message').textContent = i18nString(reason);
  // The button is placed inside the translated sentence, where the language puts its placeholder.
  const PH1 = createInlineButton(Toolbar.createActionButton('inspector-main.reload'));
  page.contentElement
    .createChild('div', 'message')
    .append(i18n.getFormatLocalizedString(str_, UIStrings.reloadPrompt, {PH1}));
  return page;
}

export class ActionDelegate implements Delegate {
  handleAction(_context: Context, actionId: string): boolean {
    // The view must be open before the action runs. This is not awaited, so `handleAction` returns
    // true before the action has finished.
    void ViewManager.instance()
      .showView('coverage', false, true)
      .then(() => {
        const view = CoverageView.instance();
        switch (actionId) {
          case 'coverage.toggle-recording':
            return view.toggleRecording();
          case 'coverage.start-with-reload':
            return view.startRecording({reload: true, jsCoveragePerBlock: view.isBlockCoverageSelected()});
          case 'coverage.clear':
            return view.clear();
          // Any other action ID ends up here, which includes `coverage.export`.
          default:
            return view.exportReport();
        }
      });
    return true;
  }
}

/*
 * Switches the panel between a start form, the progress of an audit and a finished report, and
 * drives the audits behind them. A run goes from a `handle…` method to the controller, and
 * `#collect` puts its result into the report selector; a dropped file enters the same selector
 * without artifacts. The callbacks of a selector item lead back to `#showReport` or
 * `#showStartView`. Auditability and warning texts from controller events are kept in two fields,
 * so that the start form can be filled again whenever it returns. A run must have been started
 * before its results are collected.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {UserVisibleError} from '#core/platform/UserVisibleError.ts';
import {readTextFile} from '#models/bindings/readTextFile.ts';
import type {AuditArtifacts, AuditReport} from '#services/page_audits/AuditReport.ts';
import {DropTarget, Type} from '#ui/legacy/overlays/DropTarget.ts';
import {MessageDialog} from '#ui/legacy/overlays/MessageDialog.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarSettingToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AuditCancelledError, DuzovirariController} from './DuzovirariController.ts';
import {ProtocolService} from './DuzovirariProtocolService.ts';
import {renderDuzovirariReport} from './DuzovirariReportRenderer.ts';
import {Item, ReportSelector} from './DuzovirariReportSelector.ts';
import {StartView} from './DuzovirariStartView.ts';
import {StatusView} from './DuzovirariStatusView.ts';
import {TimespanView} from './DuzovirariTimespanView.ts';
import styles from './duzovirariPanel.css?inline';
import reportStyles from './report/report.css?inline';
import {readSavedReport} from './report/reportDocument.ts';

const UIStrings = {
  dropDuzovirariJsonHere: 'Drop `Duzovirari` JSON here',
  /** @example {report.json} PH1 */
  cantOpen: '{PH1} was not opened',
  notAReport: 'It is not a saved report.',
  performAnAudit: 'Perform an audit…',
  clearAll: 'Clear all',
  duzovirariSettings: '`Duzovirari` settings',
  printing: 'Printing',
  thePrintPopupWindowIsOpenPlease: 'The print popup window is open. Please close it to continue.',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/DuzovirariPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Created on the first call of `instance()` and returned by later ones, until a call with
 * `forceNew` replaces it.
 */
let instance: DuzovirariPanel | undefined;

/** Starts audits of the page, and shows new and saved reports. */
export class DuzovirariPanel extends Panel {
  readonly #controller: DuzovirariController;
  readonly #startView: StartView;
  readonly #statusView = new StatusView(this);
  readonly #timespanView = new TimespanView(this);
  readonly #reportSelector = new ReportSelector(() => this.#showStartView());
  /** Weak, since a report holds its whole trace. */
  readonly #renderedReports = new WeakMap<AuditReport, HTMLElement>();
  readonly #resultsElement: HTMLElement;
  readonly #newButton = new ToolbarButton(i18nString(UIStrings.performAnAudit), 'plus');
  readonly #clearButton = new ToolbarButton(i18nString(UIStrings.clearAll), 'clear');
  readonly #settingsToggle: ToolbarSettingToggle;
  /**
   * Empty when the page can be audited. Any other text is shown in the start view and keeps the
   * start button disabled.
   */
  #unauditableExplanation = '';
  #warning = '';

  /**
   * The order matters. The start view must exist before the toolbar, which takes over its
   * settings, and the toggle and the results element must exist before `#showStartView` uses them.
   * The listeners are in place before the last call asks for auditability, so its answer can't be
   * missed.
   */
  constructor(controller: DuzovirariController) {
    super('duzovirari');
    this.registerRequiredCSS(styles, reportStyles);
    this.#controller = controller;
    this.#startView = new StartView(controller, this);
    new DropTarget(this.contentElement, [Type.File], i18nString(UIStrings.dropDuzovirariJsonHere), transfer => {
      void this.#handleDrop(transfer);
    });
    controller.addEventListener('PageAuditabilityChanged', ({data}) => this.#refreshStartView(data.helpText));
    controller.addEventListener('PageWarningsChanged', ({data}) => this.#refreshWarning(data.warning));
    controller.addEventListener('AuditProgressChanged', ({data}) => this.#statusView.updateStatus(data.phase));

    this.#settingsToggle = this.#createToolbar();
    this.#resultsElement = this.contentElement.createChild('div', 'duzovirari-results-container');
    this.#showStartView();
    controller.recomputePageAuditability();
  }

  /**
   * A `controller` that is passed in wins over `protocolService`. When a panel exists and
   * `forceNew` is not set, neither has an effect.
   */
  static instance({
    forceNew = false,
    protocolService = new ProtocolService(),
    controller,
  }: {
    forceNew?: boolean;
    protocolService?: ProtocolService;
    controller?: DuzovirariController;
  } = {}): DuzovirariPanel {
    if (!instance || forceNew) {
      instance = new DuzovirariPanel(controller ?? new DuzovirariController(protocolService));
    }
    return instance;
  }

  /**
   * Returns the toggle because the show methods hide it beside a report and bring it back with the
   * start view. The pane for the settings is added below the toolbar and stays in the document,
   * shown or not.
   */
  #createToolbar(): ToolbarSettingToggle {
    const container = this.contentElement.createChild('div', 'duzovirari-toolbar-container');
    container.role = 'toolbar';
    container.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const left = container.createChild('rorezuvu-toolbar') as Toolbar;
    left.role = 'presentation';
    left.appendToolbarItem(this.#newButton);
    this.#newButton.addEventListener('Click', () => this.#showStartView());
    left.appendSeparator();
    left.appendToolbarItem(this.#reportSelector.comboBox());
    left.appendToolbarItem(this.#clearButton);
    this.#clearButton.addEventListener('Click', () => {
      this.#reportSelector.clearAll();
      this.#showStartView();
    });

    const isShown = Settings.instance().createSetting('duzovirari-show-settings-toolbar', false, 'Synced');
    const pane = this.contentElement.createChild('div', 'duzovirari-settings-pane');
    pane.append(this.#startView.settingsToolbar());
    // The setting says whether the pane is shown, so the class gets the opposite: `false`, the
    // default, adds `hidden`. The listener hears only of changes, so the direct call below applies
    // the stored value.
    const update = () => pane.classList.toggle('hidden', !isShown.get());
    isShown.addChangeListener(update);
    update();

    const right = container.createChild('rorezuvu-toolbar', 'duzovirari-toolbar-right') as Toolbar;
    right.role = 'presentation';
    right.appendSeparator();
    const title = i18nString(UIStrings.duzovirariSettings);
    const toggle = new ToolbarSettingToggle(isShown, 'gear', title, 'gear-filled', 'duzovirari-settings');
    right.appendToolbarItem(toggle);
    return toggle;
  }

  // ---- What is shown

  #showStartView(): void {
    // Taking the report out of the document doesn't lose it: `#renderedReports` keeps its element
    // for as long as the report itself lives.
    this.#resultsElement.replaceChildren();
    this.#statusView.hide();
    this.#reportSelector.selectNewReport();
    this.contentElement.classList.remove('in-progress');
    this.#startView.show(this.contentElement);
    this.#settingsToggle.setVisible(true);
    this.#applyExplanation();
    // With an explanation, the button has just been disabled and could not take the focus.
    if (!this.#unauditableExplanation) {
      this.#startView.focusStartButton();
    }
    this.#startView.setWarningText(this.#warning);
    // This button leads to the view that is now open, so it has no use until `#showReport` enables
    // it again.
    this.#newButton.setEnabled(false);
    this.#refreshClearButton();
    this.setDefaultFocusedChild(this.#startView);
  }

  #showStatusView(): void {
    // The class stays through the whole run. `#showReport` and `#showStartView` remove it.
    this.contentElement.classList.add('in-progress');
    this.#statusView.setInspectedURL(this.#controller.inspectedURL);
    this.#statusView.show(this.contentElement);
  }

  #showReport(report: AuditReport, artifacts?: AuditArtifacts): void {
    this.#settingsToggle.setVisible(false);
    this.contentElement.classList.remove('in-progress');
    this.#startView.hideWidget();
    this.#statusView.hide();
    this.#newButton.setEnabled(true);
    this.#refreshClearButton();
    // A report is rendered once, so coming back to it finds the same element, with its links and
    // opened sections. `artifacts` therefore count only the first time. The element's commands
    // refer to the report, but as a value in a WeakMap this doesn't keep the report alive.
    let element = this.#renderedReports.get(report);
    if (!element) {
      element = renderDuzovirariReport(report, artifacts, {
        beforePrint: () => this.#beforePrint(),
        afterPrint: () => this.#afterPrint(),
      });
      this.#renderedReports.set(report, element);
    }
    this.#resultsElement.replaceChildren(element);
  }

  /**
   * The item carries `artifacts` in its callback, since the report alone would not be enough to
   * offer the trace. Showing the report is left to that callback.
   */
  #addReport(report: AuditReport, artifacts?: AuditArtifacts): void {
    this.#reportSelector.prepend(
      new Item(
        report,
        () => this.#showReport(report, artifacts),
        () => this.#showStartView(),
      ),
    );
    this.#refreshClearButton();
    this.#newButton.element.focus();
  }

  #refreshClearButton(): void {
    this.#clearButton.setEnabled(this.#reportSelector.hasItems());
  }

  /**
   * During a run the event is ignored altogether, and the stored text stays as it was.
   */
  #refreshStartView(helpText: string): void {
    // Don't change the form during a run.
    if (!this.#controller.getCurrentRun()) {
      this.#unauditableExplanation = helpText;
      this.#startView.refresh();
      this.#applyExplanation();
    }
  }

  /**
   * An empty explanation enables the start button. This also undoes the disabling in
   * `handleCompleteRun` once the start view is shown again.
   */
  #applyExplanation(): void {
    this.#startView.setUnauditableExplanation(this.#unauditableExplanation);
    this.#startView.setStartButtonEnabled(!this.#unauditableExplanation);
  }

  #refreshWarning(warning: string): void {
    if (!this.#controller.getCurrentRun()) {
      this.#warning = warning;
      this.#startView.setWarningText(warning);
    }
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    // The report scrolls in a container of its own. In the start view the results element is
    // empty, and there is nothing to add.
    const container = this.#resultsElement.querySelector('.lh-container');
    return [...super.elementsToRestoreScrollPositionsFor(), ...(container ? [container] : [])];
  }

  // ---- Runs

  async handleCompleteRun(): Promise<void> {
    // Until the progress dialog covers it, a second click would start a second run.
    this.#startView.setStartButtonEnabled(false);
    // The status view opens only after a successful start. If the start fails, `#reportingFailure`
    // opens it instead, to show the error.
    await this.#reportingFailure(async () => {
      await this.#controller.startDuzovirari();
      this.#showStatusView();
      await this.#collect();
    });
  }

  async handleTimespanStart(): Promise<void> {
    // A timespan run is split over two calls: this one ends with the view ready, and
    // `handleTimespanEnd` collects. The view opens first because the start takes time, and
    // `ready()` follows only when it has succeeded.
    await this.#reportingFailure(async () => {
      this.#timespanView.show(this.contentElement);
      await this.#controller.startDuzovirari();
      this.#timespanView.ready();
    });
  }

  async handleTimespanEnd(): Promise<void> {
    await this.#reportingFailure(async () => {
      this.#timespanView.hide();
      this.#showStatusView();
      await this.#collect();
    });
  }

  async #collect(): Promise<void> {
    const {lhr, artifacts} = await this.#controller.collectDuzovirariResults();
    this.#addReport(lhr, artifacts);
  }

  async #reportingFailure(run: () => Promise<void>): Promise<void> {
    try {
      await run();
    } catch (error) {
      // A cancelled run is not a failure. `handleRunCancel` brings back the start view itself, and
      // a bug report would get in its way.
      if (error instanceof Error && !(error instanceof AuditCancelledError)) {
        this.#timespanView.hide();
        // A start can fail before this view has opened.
        this.#showStatusView();
        this.#statusView.renderBugReport(error);
      }
    }
  }

  async handleRunCancel(): Promise<void> {
    this.#statusView.showCancelling();
    this.#timespanView.hide();
    // The start view returns even if cancelling fails, or the panel would stay at the cancelling
    // message. The error still reaches the caller.
    try {
      await this.#controller.cancelDuzovirari();
    } finally {
      this.#showStartView();
    }
  }

  // ---- Files and paper

  async #handleDrop({items}: DataTransfer): Promise<void> {
    // The file must be taken before the first `await`, since the browser empties the transfer once
    // the drop event is over. Only the first item counts, and one that is not a file, such as
    // dragged text, gives null and is ignored.
    const file = items[0]?.getAsFile();
    if (!file) {
      return;
    }
    try {
      const report = readSavedReport(await readTextFile(file));
      if (!report) {
        // Thrown into the `catch` below, so that a file with the wrong content and one that can't
        // be read end in the same dialog, each with its own message.
        throw new UserVisibleError(i18nString(UIStrings.notAReport));
      }
      // Without artifacts, the report gets no trace command, and its element links wait for the
      // next page load.
      this.#addReport(report);
    } catch (error) {
      void MessageDialog.show(i18nString(UIStrings.cantOpen, {PH1: file.name}), (error as Error).message);
    }
  }

  /**
   * Printing has no run to cancel, so the status view serves as a plain message without its
   * button. `#afterPrint` must follow, as it brings the button back for the next run.
   */
  #beforePrint(): void {
    this.#statusView.show(this.contentElement);
    this.#statusView.toggleCancelButton(false);
    this.#statusView.renderText(i18nString(UIStrings.printing), i18nString(UIStrings.thePrintPopupWindowIsOpenPlease));
  }

  #afterPrint(): void {
    this.#statusView.hide();
    this.#statusView.toggleCancelButton(true);
  }
}

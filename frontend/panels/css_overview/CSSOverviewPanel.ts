/*
 * Runs the capture and swaps three views in one element: start, processing and completed. Requests
 * from the views travel as events through one shared controller, and the constructor ties them to
 * a run or to the way back to the start. A run asks the model for its statistics in parallel and
 * hands the merged result to the completed view. Since a run cannot be aborted, it carries its own
 * token, and its outcome counts only while that token is still the current one.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {CSSOverviewModel} from '#models/css_overview/CSSOverviewModel.ts';
import {OverviewController} from '#models/css_overview/OverviewController.ts';
import {emptyGlobalStyleStats, type OverviewData} from '#models/css_overview/OverviewData.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {CSSOverviewCompletedView} from './CSSOverviewCompletedView.ts';
import {CSSOverviewProcessingView} from './CSSOverviewProcessingView.ts';
import {CSSOverviewStartView, OverviewStartRequestedEvent} from './components/CSSOverviewStartView.ts';
import type {PopulateNodesPayload} from './payload.ts';

/** Shows the start page, then the progress, then the report. A navigation leads back to the start page. */
export class CSSOverviewPanel extends Panel implements Observer {
  readonly #controller = new OverviewController<PopulateNodesPayload>();
  readonly #startView = new CSSOverviewStartView();
  readonly #processingView = new CSSOverviewProcessingView(this.#controller);
  readonly #completedView = new CSSOverviewCompletedView(this.#controller);
  #model: CSSOverviewModel | null = null;
  /** The running capture; null once it is cancelled. */
  #capture: object | null = null;

  constructor() {
    super('css-overview');
    // The start view stays in the element for good and is only hidden, while the other two views
    // are attached and detached.
    this.element.append(this.#startView);
    this.#startView.addEventListener(OverviewStartRequestedEvent.eventName, () =>
      this.#controller.dispatchEventToListeners('RequestOverviewStart'),
    );
    this.#controller.addEventListener('RequestOverviewStart', () => {
      userMetrics.actionTaken(Action.CaptureCssOverviewClicked);
      void this.#run();
    });
    this.#controller.addEventListener('RequestOverviewCancel', () => this.#showStart());
    this.#controller.addEventListener('Reset', () => this.#showStart());
    // Without a model the request is dropped.
    this.#controller.addEventListener('RequestNodeHighlight', ({data}) => this.#model?.highlightNode(data));
    TargetManager.instance().observeTargets(this);
  }

  targetAdded(target: Target): void {
    // Other targets, such as frames or workers with a target of their own, must not replace the
    // model of the page.
    if (target === TargetManager.instance().primaryPageTarget()) {
      this.#completedView.initializeModels(target);
      this.#model = CSSOverviewModel.forTarget(target);
    }
  }

  targetRemoved(): void {}

  override focus(): void {
    if (this.#startView.checkVisibility()) {
      this.#startView.focus();
    } else {
      super.focus();
    }
  }

  #showStart(failure: string | null = null): void {
    // Focus has to be read before the views are detached, because afterwards the focused element
    // may no longer be in the panel.
    const hadFocus = this.hasFocus();
    // This makes a run that is still waiting stale, so its later result or error is ignored.
    this.#capture = null;
    this.#processingView.detach();
    this.#completedView.detach();
    this.#startView.failure = failure;
    this.#startView.show();
    if (hadFocus) {
      this.#startView.focus();
    }
  }

  async #run(): Promise<void> {
    // A new object is equal only to itself. If run A is cancelled and run B started, the answer of
    // A finds the token of B and is dropped, which a plain "running" flag could not tell apart.
    const capture = {};
    this.#capture = capture;
    this.#startView.hide();
    this.#processingView.show(this.element);
    this.#processingView.focus();
    try {
      const data = await this.#gather();
      if (capture === this.#capture) {
        this.#processingView.detach();
        this.#completedView.show(this.element);
        this.#completedView.setOverviewData(data);
        this.#completedView.focus();
        this.#controller.dispatchEventToListeners('OverviewCompleted');
      }
    } catch (error) {
      // The failure of a cancelled run is swallowed here, so it cannot disturb the start page or a
      // newer run.
      if (capture === this.#capture) {
        this.#showStart(error instanceof Error ? error.message : String(error));
      }
    }
  }

  async #gather(): Promise<OverviewData> {
    const model = this.#model;
    if (!model) {
      throw new Error('Did not retrieve model information yet.');
    }
    // The default stands in only for undefined. One failed query rejects the whole capture, so no
    // partial report is shown.
    const [globalStyleStats = emptyGlobalStyleStats(), nodeStyleStats, mediaQueries] = await Promise.all([
      model.getGlobalStylesheetStats(),
      model.getNodeStyleStats(),
      model.getMediaQueries(),
    ]);
    return {...nodeStyleStats, globalStyleStats, mediaQueries};
  }
}

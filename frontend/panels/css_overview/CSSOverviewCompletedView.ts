/*
 * Shows a finished CSS overview report and opens the elements behind its items in tabs.
 * setOverviewData() renders the report with a callback that sends PopulateNodes through the
 * controller; the listener set up in the constructor receives it and calls #showDetails(). A reset
 * takes the same route: the sidebar's event is passed to the controller, whose Reset event clears
 * this view. initializeModels() has to run before the first details are opened, because they need
 * both models.
 */
import {CSSModel, DOMModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {OverviewController} from '#models/css_overview/OverviewController.ts';
import type {OverviewData} from '#models/css_overview/OverviewData.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {nothing, render} from '#ui/lit/lit.ts';
import {CSSOverviewSidebarPanel} from './CSSOverviewSidebarPanel.ts';
import styles from './cssOverviewCompletedView.css?inline';
import {DetailsView} from './DetailsView.ts';
import {ElementDetailsView} from './ElementDetailsView.ts';
import type {PopulateNodesPayload} from './payload.ts';
import {renderReport, SECTIONS} from './report.ts';

const MAX_LINK_LENGTH = 20;

/** The report, with a list of its sections beside it and the details of its items below. */
export class CSSOverviewCompletedView extends VBox {
  readonly #controller: OverviewController<PopulateNodesPayload>;
  readonly #sidebar = new CSSOverviewSidebarPanel();
  readonly #results = new VBox();
  readonly #details = new DetailsView();
  readonly #resultsSplit = new SplitWidget(false, true);
  /**
   * Shared by all details views, so it is reset only together with them in #clear().
   */
  readonly #linkifier = new Linkifier(MAX_LINK_LENGTH, true);
  /** Kept when a tab is closed, so that it reopens unchanged. */
  readonly #detailsById = new Map<string, ElementDetailsView>();
  #cssModel: CSSModel | null = null;
  #domModel: DOMModel | null = null;

  constructor(controller: OverviewController<PopulateNodesPayload>) {
    super(true);
    this.#controller = controller;
    this.registerRequiredCSS(styles);
    // The key of a section serves as the sidebar item's id and, in #scrollTo(), as the id of the
    // element to look for in the report.
    for (const [id, {title}] of Object.entries(SECTIONS)) {
      this.#sidebar.addItem(title(), id);
    }
    this.#sidebar.select('summary', false);
    this.#sidebar.setMinimumSize(100, 25);
    this.#results.element.classList.add('overview-completed-view', 'overflow-auto');

    const split = new SplitWidget(true, false, undefined, 200);
    split.show(this.contentElement);
    split.setSidebarWidget(this.#sidebar);
    split.setMainWidget(this.#resultsSplit);
    this.#resultsSplit.setMainWidget(this.#results);
    this.#resultsSplit.setSidebarWidget(this.#details);
    // The details pane stays minimized until #showDetails() has something to put in it.
    this.#resultsSplit.setSidebarMinimized(true);

    this.#sidebar.addEventListener('ItemSelected', ({data}) => this.#scrollTo(data.id, data.key === 'Enter'));
    this.#sidebar.addEventListener('Reset', () => controller.dispatchEventToListeners('Reset'));
    this.#details.addEventListener('TabClosed', ({data: remaining}) => {
      // The event carries what is left after the closing; the pane is folded away only when no tab
      // remains.
      if (!remaining) {
        this.#resultsSplit.setSidebarMinimized(true);
      }
    });
    controller.addEventListener('Reset', () => this.#clear());
    controller.addEventListener('PopulateNodes', ({data}) => this.#showDetails(data.payload));
  }

  initializeModels(target: Target): void {
    const cssModel = target.model(CSSModel);
    const domModel = target.model(DOMModel);
    // Both models are checked before either is stored, so a failure leaves the earlier pair
    // untouched.
    if (!cssModel || !domModel) {
      throw new Error('Target must provide CSS and DOM models');
    }
    this.#cssModel = cssModel;
    this.#domModel = domModel;
  }

  setOverviewData(data: OverviewData): void {
    const open = (payload: PopulateNodesPayload): void =>
      this.#controller.dispatchEventToListeners('PopulateNodes', {payload});
    render(renderReport(data, open), this.#results.element);
  }

  #clear(): void {
    // Rendering nothing empties the container through lit, which can then render the next report
    // into the same element.
    render(nothing, this.#results.element);
    this.#resultsSplit.setSidebarMinimized(true);
    this.#details.closeTabs();
    // Without this, an id that occurs again in the next report would reopen the view with the old
    // nodes.
    this.#detailsById.clear();
    this.#linkifier.reset();
    this.#sidebar.select('summary', false);
  }

  /**
   * Does nothing if the report has no element with this id. Focus moves only for a selection made
   * with Enter, to the first button or tabbable element of the section.
   */
  #scrollTo(id: string, focus: boolean): void {
    const section = this.#results.element.querySelector(`#${id}`);
    section?.scrollIntoView();
    if (focus) {
      section?.querySelector<HTMLElement>('button, [tabindex="0"]')?.focus();
    }
  }

  #showDetails({id, title, type, nodes}: PopulateNodesPayload): void {
    // A known id reuses its view and ignores the nodes of the new payload, until #clear() empties
    // the map.
    let view = this.#detailsById.get(id);
    if (!view) {
      if (!this.#domModel || !this.#cssModel) {
        throw new Error('Unable to initialize CSS overview, missing models');
      }
      view = new ElementDetailsView(this.#controller, this.#domModel, this.#cssModel, this.#linkifier);
      // Not awaited: the view is stored and its tab opened at once, whether or not the nodes are
      // ready. A second request for the same id therefore finds this view instead of populating
      // another.
      void view.populateNodes(nodes);
      this.#detailsById.set(id, view);
    }
    this.#resultsSplit.setSidebarMinimized(false);
    this.#details.appendTab(id, title, view, type);
  }
}

/*
 * Shows the Reporting API data of the primary page in a split pane: the reports, with the body of
 * the selected one, in the main part and the endpoints by origin in the sidebar. Each time
 * followPrimaryPage calls back, the pane falls back to a placeholder and listens to the
 * NetworkManager of the new target. The first report or endpoint event then swaps the tables in.
 * Reports live in a map by id, which both fills the grid and turns a selected id back into a body.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {DetailsSplit} from '#panels/application/components/DetailsSplit.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {followPrimaryPage} from '#panels/application/followPrimaryPage.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {EndpointsGrid, ReportsGrid} from './reportingGrids.ts';

const UIStrings = {
  noReportSelected: 'No report selected',
  selectAReportToSee: 'Select a report to see its body',
  noReportsOrEndpoints: 'No reports or endpoints',
  description: 'On this page you can inspect the reports of the Reporting API and the endpoints that receive them.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/reporting/ReportingApiView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The reports in the order of their arrival, above the body of the chosen one. */
export class ReportingApiReportsView extends DetailsSplit {
  readonly #grid = new ReportsGrid();
  readonly #reports = new Map<string, Protocol.Network.ReportingApiReport>();

  constructor() {
    super('reports');
    this.setList(this.#grid, 80);
    // The event's detail is looked up as a report id, so the grid has to emit ids rather than
    // reports. An id that is not in the map passes undefined to showJSON.
    this.#grid.addEventListener('select', event =>
      this.showJSON(this.#reports.get((event as CustomEvent).detail)?.body),
    );
  }

  clear(): void {
    this.#reports.clear();
    this.#grid.data = {reports: []};
    this.showPlaceholder(i18nString(UIStrings.noReportSelected), i18nString(UIStrings.selectAReportToSee));
    this.hideSidebar();
  }

  addReport(report: Protocol.Network.ReportingApiReport): void {
    // Setting an existing id replaces the report but keeps its place, because a Map holds a key at
    // its first insertion. An updated report therefore doesn't jump to the end of the list.
    this.#reports.set(report.id, report);
    this.#grid.data = {reports: [...this.#reports.values()]};
    this.showBoth();
  }

  updateReport(report: Protocol.Network.ReportingApiReport): void {
    // An update whose id was not added since the last clear is dropped, so an update alone can't
    // put a report in the list.
    if (this.#reports.has(report.id)) {
      this.addReport(report);
    }
  }
}

/** What the page reports through the Reporting API, and where to. */
export class ReportingApiView extends SplitWidget {
  constructor() {
    super(false, true);
    this.element.setAttribute('jslog', `${VisualLogging.pane('reporting-api')}`);
    const placeholder = new EmptyWidget(i18nString(UIStrings.noReportsOrEndpoints), i18nString(UIStrings.description));
    placeholder.appendLink(webDocumentation('API/Reporting_API'));
    const reportsView = new ReportingApiReportsView();
    const endpointsGrid = new EndpointsGrid();
    const endpointsPane = asWidget(endpointsGrid);
    endpointsPane.setMinimumSize(0, 40);
    this.setSidebarWidget(endpointsPane);
    const showTables = () => {
      if (this.mainWidget() !== reportsView) {
        this.setMainWidget(reportsView);
        this.showBoth();
      }
    };

    followPrimaryPage(target => {
      // A new map for each callback keeps the origins of an earlier page out of the grid; the
      // listeners below close over this one.
      const endpoints = new Map<string, Protocol.Network.ReportingApiEndpoint[]>();
      endpointsGrid.data = {endpoints};
      reportsView.clear();
      this.setMainWidget(placeholder);
      this.hideSidebar();
      const manager = target?.model(NetworkManager);
      // The call is not awaited, so the listeners are attached in the same turn. Without a target
      // nothing is enabled and the placeholder stays.
      void manager?.enableReportingApi();
      return [
        manager?.addEventListener('ReportingApiReportAdded', ({data}) => {
          showTables();
          reportsView.addReport(data);
        }),
        manager?.addEventListener('ReportingApiReportUpdated', ({data}) => reportsView.updateReport(data)),
        manager?.addEventListener('ReportingApiEndpointsChangedForOrigin', ({data}) => {
          showTables();
          // Map.set returns the map itself, so the grid gets all origins seen so far. A second
          // event for an origin replaces its list instead of extending it.
          endpointsGrid.data = {endpoints: endpoints.set(data.origin, data.endpoints)};
        }),
      ];
    });
  }
}

/*
 * Lists the violations of the Attribution Reporting API, one row for each issue. The type of the
 * first violation picks the columns for the whole table, and each column then reads its value from
 * the details of the issue.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {AttributionReportingIssue} from '#models/issues_manager/kinds/AttributionReportingIssue.ts';
import {AffectedResourcesView, type Cell, type SectionTable, targetOf} from './AffectedResourcesView.ts';

const UIStrings = {
  nViolations: '{n, plural, =1 {# violation} other {# violations}}',
  request: 'Request',
  element: 'Element',
  invalidHeaderValue: 'Invalid header value',
  untrustworthyOrigin: 'Untrustworthy origin',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/AttributionReportingDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Column = 'request' | 'element' | 'invalidHeaderValue' | 'untrustworthyOrigin';

/**
 * The first matching entry wins. For example, 'InvalidRegisterSourceHeader' matches the first
 * pattern and gets a request and a header value, while 'InsecureContext' gets the element, the
 * request and the origin.
 */
const COLUMNS: Array<[violationTypes: RegExp, columns: Column[]]> = [
  [/^Invalid.*Header$|Ignored$|^NavigationRegistrationUniqueScopeAlreadySet$/, ['request', 'invalidHeaderValue']],
  [/^(InsecureContext|UntrustworthyReportingOrigin)$/, ['element', 'request', 'untrustworthyOrigin']],
  [/^PermissionPolicyDisabled$/, ['element', 'request']],
  [/^(SourceAndTriggerHeaders|WebAndOsHeaders|NoWebOrOsSupport|NoRegister.*Header)$/, ['request']],
  [/^NavigationRegistrationWithoutTransientUserActivation$/, ['element']],
];

export class AttributionReportingDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nViolations, {n});
  }

  protected createTable(): SectionTable {
    const issues = [...this.issue.getAttributionReportingIssues()];
    // Without issues the empty type matches no pattern, which leaves no columns and no rows, so
    // the section is hidden.
    const columns = COLUMNS.find(([types]) => types.test(issues[0]?.violationType() ?? ''))?.[1] ?? [];
    return {
      titles: columns.map(column => i18nString(UIStrings[column])),
      rows: issues.map(issue => columns.map(column => this.#cell(column, issue))),
    };
  }

  #cell(column: Column, issue: AttributionReportingIssue): Cell {
    const {request, violatingNodeId: backendNodeId, invalidParameter} = issue.issueDetails;
    switch (column) {
      case 'request':
        // A missing request passes through as undefined and becomes an empty cell.
        return request && this.createRequestCell(request);
      case 'element':
        return backendNodeId
          ? this.createElementCell({backendNodeId, nodeName: 'Attribution source element', target: targetOf(issue)})
          : '';
      // The header value and the origin are both reported in the same field; only the title of the
      // column differs.
      default:
        return invalidParameter;
    }
  }
}

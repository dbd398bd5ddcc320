/*
 * Lists the violations of a content security policy, one row for each issue. The code of the
 * aggregated issue selects which columns appear and in which order, and every cell is built from
 * the details of its own violation. Elements are shown as a link whose actions look up the target
 * at the moment they are used.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {toZeroBasedLocation} from '#models/issues_manager/Issue.ts';
import {
  type ContentSecurityPolicyIssue,
  evalViolationCode,
  inlineViolationCode,
  trustedTypesPolicyViolationCode,
  trustedTypesSinkViolationCode,
  urlViolationCode,
} from '#models/issues_manager/kinds/ContentSecurityPolicyIssue.ts';
import {ElementsPanelLink} from '#panels/issues/components/ElementsPanelLink.ts';
import {
  AffectedResourcesView,
  type Cell,
  detailCell,
  type SectionTable,
  statusCell,
  targetOf,
} from './AffectedResourcesView.ts';

const UIStrings = {
  nDirectives: '{n, plural, =1 {# directive} other {# directives}}',
  directiveC: 'Directive',
  element: 'Element',
  sourceLocation: 'Source location',
  status: 'Status',
  resourceC: 'Resource',
  reportonly: 'report-only',
  clickToRevealTheViolatingDomNode: 'Show the element in the Elements panel',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/DirectivesDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Column = 'directiveC' | 'element' | 'sourceLocation' | 'status' | 'resourceC';

/**
 * The keys are issue codes, and the order of each list is the order on screen. A blocked URL leads
 * with the resource, while an eval violation leads with the place in the source.
 */
const COLUMNS = new Map<string, Column[]>([
  [inlineViolationCode, ['directiveC', 'element', 'sourceLocation', 'status']],
  [urlViolationCode, ['resourceC', 'status', 'directiveC', 'sourceLocation']],
  [evalViolationCode, ['sourceLocation', 'directiveC', 'status']],
  [trustedTypesSinkViolationCode, ['sourceLocation', 'status']],
  [trustedTypesPolicyViolationCode, ['sourceLocation', 'directiveC', 'status']],
]);

/** Violations of a content security policy. */
export class DirectivesDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nDirectives, {n});
  }

  protected createTable(): SectionTable {
    const columns = COLUMNS.get(this.issue.code());
    // A code without columns gives no rows, so the count is zero and the section stays hidden.
    if (!columns) {
      return {rows: []};
    }
    return {
      titles: columns.map(column => i18nString(UIStrings[column])),
      rows: Array.from(this.issue.getCspIssues(), issue => columns.map(column => this.#cell(column, issue))),
    };
  }

  #cell(column: Column, issue: ContentSecurityPolicyIssue): Cell {
    const details = issue.details();
    switch (column) {
      case 'directiveC':
        return details.violatedDirective;
      case 'element':
        return detailCell(this.#elementLink(issue), 'affected-resource-csp-info-node');
      case 'sourceLocation':
        // The reported location is converted first, because createSourceLocationCell() takes lines
        // and columns that count from zero.
        return this.createSourceLocationCell(toZeroBasedLocation(details.sourceCodeLocation), targetOf(issue));
      case 'status':
        // A violation that was only reported shows that text; otherwise the flag is false and the
        // cell says that the resource was blocked.
        return statusCell(details.isReportOnly && i18nString(UIStrings.reportonly));
      case 'resourceC':
        // Not every violation has a URL, and a missing one leaves the cell empty.
        return detailCell(details.blockedURL ?? '', 'affected-resource-directive-info');
    }
  }

  #elementLink(issue: ContentSecurityPolicyIssue): ElementsPanelLink {
    const link = new ElementsPanelLink();
    const nodeId = issue.details().violatingNodeId;
    // Without a node the link is returned with no title and no actions, so the row still has a
    // cell in this column.
    if (nodeId) {
      // Wraps an action so that target and node are resolved on each event and not when the row is
      // made. If the target has gone by then, the action does nothing.
      const withNode = (act: (node: DeferredDOMNode) => void) => () => {
        const target = targetOf(issue);
        if (target) {
          act(new DeferredDOMNode(target, nodeId));
        }
      };
      link.title = i18nString(UIStrings.clickToRevealTheViolatingDomNode);
      link.data = {
        onElementRevealIconClick: withNode(node => {
          this.recordOpened('Element');
          void reveal(node);
        }),
        onElementRevealIconMouseEnter: withNode(node => node.highlight()),
        // Needs no node, so the highlight is also removed when the target went away while the
        // pointer was over the icon.
        onElementRevealIconMouseLeave: () => OverlayModel.hideDOMNodeHighlight(),
      };
    }
    return link;
  }
}

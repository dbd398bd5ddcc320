/*
 * Builds the tables that point from an issue to places in source code: a plain list of sources,
 * and the uses of SharedArrayBuffer with what triggered them. Both views convert the issue's
 * locations with toZeroBasedLocation before making links, since the links are given zero-based
 * positions. Like other section views, they supply a count label and a table built from
 * this.issue.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toZeroBasedLocation} from '#models/issues_manager/Issue.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {AffectedResourcesView, detailCell, type SectionTable, statusCell, targetOf} from './AffectedResourcesView.ts';

const UIStrings = {
  nSources: '{n, plural, =1 {# source} other {# sources}}',
  nViolations: '{n, plural, =1 {# violation} other {# violations}}',
  sourceLocation: 'Source location',
  trigger: 'Trigger',
  status: 'Status',
  warning: 'warning',
  instantiation: 'Creation',
  transfer: 'Transfer',
  aSharedarraybufferWas: 'A `SharedArrayBuffer` was created in a context that is not isolated from other origins',
  sharedarraybufferWasTransferedTo:
    'A `SharedArrayBuffer` was sent to a context that is not isolated from other origins',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/sourceSections', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class AffectedSourcesView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nSources, {n});
  }

  protected createTable(): SectionTable {
    const rows = this.issue.sources().map(source => {
      // Destructuring needs an object, so a conversion without a result falls back to an empty
      // one. Line and column are then undefined and the link is made from the URL alone.
      const {lineNumber, columnNumber} = toZeroBasedLocation(source) ?? {};
      return [
        detailCell(
          Linkifier.linkifyURL(source.url, {
            lineNumber,
            columnNumber,
            tabStop: true,
            showColumnNumber: false,
            inlineFrameIndex: 0,
            jslogContext: 'source-location',
          }),
        ),
      ];
    });
    return {rowClass: 'affected-resource-source', rows};
  }
}

/**
 * Maps the issue type to the cell's short text and its longer tooltip. Both are templates, so they
 * are localized when a row is built.
 */
const TRIGGERS = new Map<string, [text: string, tooltip: string]>([
  ['CreationIssue', [UIStrings.instantiation, UIStrings.aSharedarraybufferWas]],
  ['TransferIssue', [UIStrings.transfer, UIStrings.sharedarraybufferWasTransferedTo]],
]);

export class SharedArrayBufferDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nViolations, {n});
  }

  protected createTable(): SectionTable {
    const rows = Array.from(this.issue.getSharedArrayBufferIssues(), issue => {
      const {sourceCodeLocation, type, isWarning} = issue.details();
      const trigger = TRIGGERS.get(type);
      // The order follows the titles below. An unlisted type leaves the second cell undefined
      // rather than shifting the status into its column, and statusCell receives false when the
      // issue is not a warning.
      return [
        this.createSourceLocationCell(toZeroBasedLocation(sourceCodeLocation), targetOf(issue)),
        trigger && detailCell(i18nString(trigger[0]), '', i18nString(trigger[1])),
        statusCell(isWarning && i18nString(UIStrings.warning)),
      ];
    });
    return {
      titles: [UIStrings.sourceLocation, UIStrings.trigger, UIStrings.status].map(title => i18nString(title)),
      rows,
    };
  }
}

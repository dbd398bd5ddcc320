/*
 * Sections whose rows are about elements, documents or frames of the page. Each one reads its own
 * kind of issue from the aggregated issue and maps it to cells, mostly through the element and
 * frame helpers of the base class. The element helper needs a target as well as a node id: usually
 * it comes from the issue, for documents from the frame. Names shown for elements are often fixed
 * words, as these issues carry only an id.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {floor} from '#core/platform/NumberUtilities.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {AffectedElement} from './AffectedResourcesView.ts';
import {AffectedResourcesView, detailCell, type SectionTable, targetOf} from './AffectedResourcesView.ts';

const UIStrings = {
  nElements: '{n, plural, =1 {# element} other {# elements}}',
  nResources: '{n, plural, =1 {# resource} other {# resources}}',
  nDocuments: '{n, plural, =1 {# document} other {# documents}}',
  nDescendants: '{n, plural, =1 {# descendant} other {# descendants}}',
  element: 'Element',
  contrastRatio: 'Contrast ratio',
  minimumAA: 'Minimum for AA',
  minimumAAA: 'Minimum for AAA',
  textSize: 'Text size',
  textWeight: 'Text weight',
  frameId: 'Frame',
  violatingNode: 'Violating node',
  documentInTheDOMTree: 'Document in the DOM tree',
  mode: 'Mode',
  url: 'URL',
  disallowedNode: 'Disallowed descendant',
  limitExceeded: 'Limit exceeded',
  resolutionStatus: 'Status',
  frameUrl: 'Frame URL',
  cpuPeakLimit: 'Peak CPU use',
  cpuTotalLimit: 'Total CPU use',
  networkLimit: 'Network use',
  removed: 'Removed',
  warned: 'Warned',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/elementSections', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class AffectedElementsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nElements, {n});
  }

  protected createTable(): SectionTable {
    // The elements come ready with node id, name and target, so there is nothing to look up per
    // issue.
    return {rows: Array.from(this.issue.elements(), element => [this.createElementCell(element as AffectedElement)])};
  }
}

export class LowContrastDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nElements, {n});
  }

  protected createTable(): SectionTable {
    const rows = Array.from(this.issue.getLowContrastIssues(), issue => {
      const details = issue.details();
      // The ratio is rounded down to two digits and not to the nearest value: 4.499 shows as 4.49,
      // while 4.5 would look as if it met a minimum of 4.5. The three numbers become strings
      // because a cell takes no numbers.
      return [
        this.createElementCell({
          backendNodeId: details.violatingNodeId,
          nodeName: details.violatingNodeSelector,
          target: targetOf(issue),
        }),
        ...[floor(details.contrastRatio, 2), details.thresholdAA, details.thresholdAAA].map(String),
        details.fontSize,
        details.fontWeight,
      ];
    });
    return {
      titles: [
        UIStrings.element,
        UIStrings.contrastRatio,
        UIStrings.minimumAA,
        UIStrings.minimumAAA,
        UIStrings.textSize,
        UIStrings.textWeight,
      ].map(title => i18nString(title)),
      rowClass: 'affected-resource-low-contrast',
      rows,
    };
  }
}

export class GenericDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nResources, {n});
  }

  protected createTable(): SectionTable {
    // Drops issues that name neither a frame nor a node. They would give rows without cells and
    // still raise the count.
    const issues = [...this.issue.getGenericIssues()].filter(
      issue => issue.details().frameId || issue.details().violatingNodeId,
    );
    const rows = issues.map(issue => {
      const {frameId, violatingNodeId, errorType} = issue.details();
      // For this error the node is a label, so the cell can say so; the others get a general name.
      const nodeName = errorType === 'FormLabelForNameError' ? 'Label' : i18nString(UIStrings.violatingNode);
      // A missing part is left out and not replaced by an empty cell, so a row has one or two
      // cells.
      return [
        ...(frameId ? [this.createFrameCell(frameId)] : []),
        ...(violatingNodeId
          ? [this.createElementCell({backendNodeId: violatingNodeId, nodeName, target: targetOf(issue)})]
          : []),
      ];
    });
    // Only the frame column has a title, and the first issue decides whether it appears. If the
    // filter left no issues, there is neither a title nor a row.
    return {titles: issues[0]?.details().frameId ? [i18nString(UIStrings.frameId)] : [], rows};
  }
}

export class AffectedDocumentsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nDocuments, {n});
  }

  protected createTable(): SectionTable {
    const rows = Array.from(this.issue.getQuirksModeIssues(), issue => {
      const {documentNodeId, frameId, isLimitedQuirksMode, url} = issue.details();
      // Takes the target from the frame that holds the document. If that frame is gone, null
      // leaves the word 'document' as plain text.
      const target = FrameManager.instance().getFrame(frameId)?.resourceTreeModel().target() ?? null;
      return [
        this.createElementCell({backendNodeId: documentNodeId, nodeName: 'document', target}),
        isLimitedQuirksMode ? 'Limited Quirks Mode' : 'Quirks Mode',
        url,
      ];
    });
    return {
      titles: [UIStrings.documentInTheDOMTree, UIStrings.mode, UIStrings.url].map(title => i18nString(title)),
      rowClass: 'affected-resource-quirks-mode',
      rows,
    };
  }
}

export class DisallowedSelectDescendantsDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nDescendants, {n});
  }

  protected createTable(): SectionTable {
    // The issue has no name for the node, so all rows share this text, translated once.
    const nodeName = i18nString(UIStrings.disallowedNode);
    const rows = Array.from(this.issue.getSelectElementAccessibilityIssues(), issue => [
      this.createElementCell({backendNodeId: issue.details().nodeId, nodeName, target: targetOf(issue)}),
    ]);
    return {rowClass: 'affected-resource-select-element-descendant', rows};
  }
}

/** Texts for reasons and for resolutions. */
const HEAVY_AD_TEXTS: Record<string, string | undefined> = {
  CpuPeakLimit: UIStrings.cpuPeakLimit,
  CpuTotalLimit: UIStrings.cpuTotalLimit,
  NetworkTotalLimit: UIStrings.networkLimit,
  HeavyAdBlocked: UIStrings.removed,
  HeavyAdWarning: UIStrings.warned,
};

export class HeavyAdDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nResources, {n});
  }

  protected createTable(): SectionTable {
    // A reason or resolution that is not in the table above arrives as undefined and gives an
    // empty cell, so the frame stays in the third column.
    const cell = (text?: string) => detailCell(text ? i18nString(text) : '', 'affected-resource-heavy-ad-info');
    const rows = Array.from(this.issue.getHeavyAdIssues(), issue => {
      const {reason, resolution, frame} = issue.details();
      // Reasons and resolutions can share one table of texts because their keys do not overlap.
      // The frame cell shows 'unknown' until the frame has a URL, and the section is then rebuilt.
      return [cell(HEAVY_AD_TEXTS[reason]), cell(HEAVY_AD_TEXTS[resolution]), this.createFrameCell(frame.frameId)];
    });
    return {
      titles: [UIStrings.limitExceeded, UIStrings.resolutionStatus, UIStrings.frameUrl].map(title => i18nString(title)),
      rowClass: 'affected-resource-heavy-ad',
      rows,
    };
  }
}

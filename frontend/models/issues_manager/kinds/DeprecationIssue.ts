/*
 * Wraps the report of a deprecated feature in an issue whose description is one shared Markdown
 * file, filled in with a message for the type of deprecation. The type is part of the issue code,
 * so each deprecated feature has a code of its own, while the code for metrics is the same for
 * them all. Unlike the kinds that look up their description in a table, this one accepts any type,
 * because deprecationMessage() has a general text for unknown ones.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {deprecationMessage} from './Deprecation.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  title: 'Deprecated feature used',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/DeprecationIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The page uses a deprecated feature. */
export class DeprecationIssue extends ReportedIssue<Protocol.Audits.DeprecationIssueDetails> {
  constructor(details: Protocol.Audits.DeprecationIssueDetails, model: IssuesModel | null) {
    super({code: `DeprecationIssue::${details.type}`, umaCode: 'DeprecationIssue'}, details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): DeprecationIssue[] {
    return fromDetails(
      issue.details.deprecationIssueDetails,
      'Deprecation issue without details received.',
      details => [new DeprecationIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'BreakingChange';
  }

  override sources(): Protocol.Audits.SourceCodeLocation[] {
    return listOf(this.details().sourceCodeLocation);
  }

  getDescription(): MarkdownIssueDescription {
    // The keys are the placeholders to be replaced in deprecation.md, so a change of name must be
    // made in both places.
    const substitutions = new Map([
      ['PLACEHOLDER_title', i18nString(UIStrings.title)],
      ['PLACEHOLDER_message', deprecationMessage(this.details().type)],
    ]);
    return {file: 'deprecation.md', substitutions, links: []};
  }
}

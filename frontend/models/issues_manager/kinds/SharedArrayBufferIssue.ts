/*
 * Reports uses of `SharedArrayBuffer` in a page that isn't cross-origin isolated.
 * `fromInspectorIssue` turns the details of a report into one issue, or into none with a warning
 * in the console. The type of use and the warning flag change the metrics code and the severity,
 * but not the description, which is the same for all of these issues.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Enabling `SharedArrayBuffer`',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/SharedArrayBufferIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A page uses shared memory although it isn't isolated from other origins. */
export class SharedArrayBufferIssue extends ReportedIssue<Protocol.Audits.SharedArrayBufferIssueDetails> {
  constructor(details: Protocol.Audits.SharedArrayBufferIssueDetails, model: IssuesModel | null) {
    // The type is kept out of `code`, so different types of use share it. It still tells issues
    // apart through the inherited key, which covers all details.
    super({code: 'SharedArrayBufferIssue', umaCode: `SharedArrayBufferIssue::${details.type}`}, details, model);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): SharedArrayBufferIssue[] {
    return fromDetails(
      issue.details.sharedArrayBufferIssueDetails,
      'SAB transfer issue without details received.',
      details => [new SharedArrayBufferIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    // A warning means that the use still worked but is due to stop, hence `BreakingChange`;
    // otherwise it has already failed.
    return this.details().isWarning ? 'BreakingChange' : 'PageError';
  }

  getDescription(): MarkdownIssueDescription {
    return {
      file: 'sharedArrayBuffer.md',
      links: [
        {
          link: `${MDN}/Web/JavaScript/Reference/Global_Objects/SharedArrayBuffer#security_requirements`,
          linkTitle: i18nString(UIStrings.linkTitle),
        },
      ],
    };
  }
}

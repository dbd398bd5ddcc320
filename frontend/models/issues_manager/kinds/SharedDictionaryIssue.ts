/*
 * Reports failures to store or use a shared compression dictionary. The protocol's error name is
 * the thread through the class: the constructor appends it to the code, and `getDescription`
 * checks it against the known names and builds the file name from it. An issue with an unknown
 * error is still created and lists its request, but it has no description.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Compression Dictionary Transport',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/SharedDictionaryIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The errors that have a description, in the protocol's spelling. */
const DESCRIBED = new Set([
  'UseErrorCrossOriginNoCorsRequest',
  'UseErrorDictionaryLoadFailure',
  'UseErrorMatchingDictionaryNotUsed',
  'UseErrorUnexpectedContentDictionaryHeader',
  'WriteErrorCossOriginNoCorsRequest',
  'WriteErrorDisallowedBySettings',
  'WriteErrorExpiredResponse',
  'WriteErrorFeatureDisabled',
  'WriteErrorInsufficientResources',
  'WriteErrorInvalidMatchField',
  'WriteErrorInvalidStructuredHeader',
  'WriteErrorNavigationRequest',
  'WriteErrorNoMatchField',
  'WriteErrorNonListMatchDestField',
  'WriteErrorNonSecureContext',
  'WriteErrorNonStringIdField',
  'WriteErrorNonStringInMatchDestList',
  'WriteErrorNonStringMatchField',
  'WriteErrorNonTokenTypeField',
  'WriteErrorRequestAborted',
  'WriteErrorShuttingDown',
  'WriteErrorTooLongIdField',
  'WriteErrorUnsupportedType',
]);

/** A compression dictionary could not be stored or used. */
export class SharedDictionaryIssue extends ReportedIssue<Protocol.Audits.SharedDictionaryIssueDetails> {
  constructor(details: Protocol.Audits.SharedDictionaryIssueDetails, model: IssuesModel | null) {
    // Each error has its own code, such as `SharedDictionaryIssue::WriteErrorShuttingDown`, and
    // reports with different errors are thus kept apart by code as well as by key.
    super(`SharedDictionaryIssue::${details.sharedDictionaryError}`, details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): SharedDictionaryIssue[] {
    return fromDetails(
      issue.details.sharedDictionaryIssueDetails,
      'Shared Dictionary issue without details received.',
      details => [new SharedDictionaryIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    // The affected request is the only resource named here; if the details have none, the list is
    // empty.
    return listOf(this.details().request);
  }

  getDescription(): MarkdownIssueDescription | null {
    const reason = this.details().sharedDictionaryError;
    const links = [
      {
        link: 'https://datatracker.ietf.org/doc/draft-ietf-httpbis-compression-dictionary/',
        linkTitle: i18nString(UIStrings.linkTitle),
      },
    ];
    // The name goes into the file name unchanged: `UseErrorDictionaryLoadFailure` gives
    // `sharedDictionaryUseErrorDictionaryLoadFailure.md`. The entries of the set must therefore
    // match both the protocol and the files letter by letter, including `Coss` in
    // `WriteErrorCossOriginNoCorsRequest`. A corrected spelling in the set alone would make that
    // error lose its description.
    return DESCRIBED.has(reason) ? {file: `sharedDictionary${reason}.md`, links} : null;
  }
}

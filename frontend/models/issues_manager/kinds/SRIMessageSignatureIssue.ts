/*
 * Reports responses whose HTTP message signature is malformed, expired or doesn't match. The error
 * name in the details drives everything: it becomes part of the code, decides whether there is a
 * description at all and names the Markdown file. For the two mismatch errors, the text that the
 * server's signature was checked against is also carried into the code and the placeholders. Other
 * errors need no text beyond the file itself.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  messageSignatures: 'HTTP Message Signatures (RFC9421)',
  signatureBasedIntegrity: 'Signature-based Integrity',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/SRIMessageSignatureIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The errors that have a description. */
const DESCRIBED = new Set([
  'MissingSignatureHeader',
  'MissingSignatureInputHeader',
  'InvalidSignatureHeader',
  'InvalidSignatureInputHeader',
  'SignatureHeaderValueIsNotByteSequence',
  'SignatureHeaderValueIsParameterized',
  'SignatureHeaderValueIsIncorrectLength',
  'SignatureInputHeaderMissingLabel',
  'SignatureInputHeaderValueNotInnerList',
  'SignatureInputHeaderValueMissingComponents',
  'SignatureInputHeaderInvalidComponentType',
  'SignatureInputHeaderInvalidComponentName',
  'SignatureInputHeaderInvalidHeaderComponentParameter',
  'SignatureInputHeaderInvalidDerivedComponentParameter',
  'SignatureInputHeaderKeyIdLength',
  'SignatureInputHeaderInvalidParameter',
  'SignatureInputHeaderMissingRequiredParameters',
  'ValidationFailedSignatureExpired',
  'ValidationFailedInvalidLength',
  'ValidationFailedSignatureMismatch',
  'ValidationFailedIntegrityMismatch',
]);

/**
 * The text that the description quotes. It is part of the code, so that issues with different quotes aren't grouped.
 */
function mismatchOf({
  error,
  signatureBase,
  integrityAssertions,
}: Protocol.Audits.SRIMessageSignatureIssueDetails): string {
  // Each of the two mismatch errors quotes a different member of the details; for the remaining
  // errors the result is empty and adds nothing to the code.
  if (error === 'ValidationFailedSignatureMismatch') {
    return signatureBase;
  }
  // The comma only serves the code. The description builds its own list from the same assertions.
  return error === 'ValidationFailedIntegrityMismatch' ? integrityAssertions.join(',') : '';
}

/** The signature of a response is malformed or doesn't match. */
export class SRIMessageSignatureIssue extends ReportedIssue<Protocol.Audits.SRIMessageSignatureIssueDetails> {
  constructor(details: Protocol.Audits.SRIMessageSignatureIssueDetails, model: IssuesModel | null) {
    // The quoted text follows the error without a separator: an integrity mismatch with the
    // assertions `a` and `b` gives a code that ends in `ValidationFailedIntegrityMismatcha,b`.
    // `umaCode` stops after the error, so the values counted there don't vary with the content of
    // a response.
    super(
      {
        code: `SRIMessageSignatureIssue::${details.error}${mismatchOf(details)}`,
        umaCode: `SRIMessageSignatureIssue::${details.error}`,
      },
      details,
      model,
    );
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): SRIMessageSignatureIssue[] {
    return fromDetails(
      issue.details.sriMessageSignatureIssueDetails,
      'SRI Message Signature issue without details received.',
      details => [new SRIMessageSignatureIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    return listOf(this.details().request);
  }

  getDescription(): MarkdownIssueDescription | null {
    const {error, signatureBase, integrityAssertions} = this.details();
    // An error that isn't in the set yields no description instead of the name of a Markdown file
    // that may not exist.
    if (!DESCRIBED.has(error)) {
      return null;
    }
    // Stays empty unless the error is one of the two mismatches. The keys must equal the
    // placeholders in the Markdown files.
    const substitutions = new Map<string, string>();
    if (error === 'ValidationFailedSignatureMismatch') {
      substitutions.set('PLACEHOLDER_signatureBase', signatureBase);
    } else if (error === 'ValidationFailedIntegrityMismatch') {
      // Each assertion becomes a list item on a line of its own, so `a` and `b` give
      // `\n<li>a\n<li>b`. HTML allows the closing tag of `li` to be omitted.
      substitutions.set('PLACEHOLDER_integrityAssertions', integrityAssertions.map(text => `\n<li>${text}`).join(''));
    }
    const links = [
      {link: 'https://www.rfc-editor.org/rfc/rfc9421.html', linkTitle: i18nString(UIStrings.messageSignatures)},
      {link: 'https://wicg.github.io/signature-based-sri/', linkTitle: i18nString(UIStrings.signatureBasedIntegrity)},
    ];
    // The error is used verbatim, as in `sriMissingSignatureHeader.md`. A new entry in `DESCRIBED`
    // therefore needs a file with the matching name.
    return {file: `sri${error}.md`, substitutions, links};
  }
}

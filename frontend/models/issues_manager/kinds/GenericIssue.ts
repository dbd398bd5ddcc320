/*
 * Turns reports that share one general form, mostly about form fields and labels, into issues. The
 * error type selects an entry in a table, and that entry supplies both the description and, where
 * it differs from the default, the kind. A private lookup serves getKind() and getDescription()
 * alike, so both accept the same spellings of a type. An unlisted type still yields an issue,
 * which counts as an improvement and has no description.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import {
  type LazyMarkdownIssueDescription,
  type MarkdownIssueDescription,
  resolveLazyDescription,
} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  autofill: 'How does autofill work?',
  label: 'The label elements',
  input: 'The form input element',
  autocomplete: 'HTML attribute: autocomplete',
  corb: 'CORB explainer',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/GenericIssue', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * This title is a fixed name that is not to be translated, which is why it is locked and does not
 * appear in UIStrings.
 */
const LABEL_FOR = {
  link: 'https://html.spec.whatwg.org/multipage/forms.html#attr-label-for',
  linkTitle: i18n.lockedLazyString('HTML Standard'),
};
const AUTOFILL = {
  link: 'https://html.spec.whatwg.org/multipage/form-control-infrastructure.html#autofill',
  linkTitle: i18nLazyString(UIStrings.autofill),
};
const LABEL = {link: `${MDN}/Web/HTML/Element/label`, linkTitle: i18nLazyString(UIStrings.label)};
const INPUT = {link: `${MDN}/Web/HTML/Element/input`, linkTitle: i18nLazyString(UIStrings.input)};
const AUTOCOMPLETE = {
  link: `${MDN}/Web/HTML/Attributes/autocomplete#values`,
  linkTitle: i18nLazyString(UIStrings.autocomplete),
};
const ORB = {link: `${MDN}/Web/HTTP/Guides/Cross-Origin_Resource_Policy`, linkTitle: i18nLazyString(UIStrings.corb)};

/**
 * The descriptions are constants of their own, and not written straight into the table, so that
 * other modules can import them.
 */
export const genericFormLabelForNameError = {file: 'genericFormLabelForNameError.md', links: [LABEL_FOR]};
export const genericFormInputWithNoLabelError = {file: 'genericFormInputWithNoLabelError.md', links: []};
export const genericFormAutocompleteAttributeEmptyError = {
  file: 'genericFormAutocompleteAttributeEmptyError.md',
  links: [],
};
export const genericFormDuplicateIdForInputError = {file: 'genericFormDuplicateIdForInputError.md', links: [AUTOFILL]};
export const genericFormAriaLabelledByToNonExistingId = {
  file: 'genericFormAriaLabelledByToNonExistingId.md',
  links: [LABEL],
};
export const genericFormEmptyIdAndNameAttributesForInputError = {
  file: 'genericFormEmptyIdAndNameAttributesForInputError.md',
  links: [INPUT],
};
export const genericFormInputAssignedAutocompleteValueToIdOrNameAttributeError = {
  file: 'genericFormInputAssignedAutocompleteValueToIdOrNameAttributeError.md',
  links: [AUTOCOMPLETE],
};
export const genericFormLabelForMatchesNonExistingIdError = {
  file: 'genericFormLabelForMatchesNonExistingIdError.md',
  links: [LABEL],
};
export const genericFormLabelHasNeitherForNorNestedInput = {
  file: 'genericFormLabelHasNeitherForNorNestedInput.md',
  links: [LABEL],
};
/**
 * The file name ends in Error although the name of the constant does not; the two are independent,
 * and the string has to match the file.
 */
export const genericFormInputHasWrongButWellIntendedAutocompleteValue = {
  file: 'genericFormInputHasWrongButWellIntendedAutocompleteValueError.md',
  links: [AUTOCOMPLETE],
};
export const genericResponseWasBlockedbyORB = {file: 'genericResponseWasBlockedByORB.md', links: [ORB]};

/**
 * The kind may be left out, in which case getKind() falls back to Improvement.
 */
type Entry = [description: LazyMarkdownIssueDescription, kind?: IssueKind];

/**
 * Types may be listed with or without Error at the end. A key without it also matches the longer
 * spelling, but a key with it matches only itself, as the lookup removes the ending and never adds
 * it.
 */
const ENTRIES = new Map<string, Entry>([
  ['FormLabelForNameError', [genericFormLabelForNameError, 'PageError']],
  ['FormInputWithNoLabelError', [genericFormInputWithNoLabelError]],
  ['FormAutocompleteAttributeEmptyError', [genericFormAutocompleteAttributeEmptyError, 'PageError']],
  ['FormDuplicateIdForInputError', [genericFormDuplicateIdForInputError, 'PageError']],
  ['FormAriaLabelledByToNonExistingId', [genericFormAriaLabelledByToNonExistingId]],
  ['FormEmptyIdAndNameAttributesForInputError', [genericFormEmptyIdAndNameAttributesForInputError]],
  [
    'FormInputAssignedAutocompleteValueToIdOrNameAttributeError',
    [genericFormInputAssignedAutocompleteValueToIdOrNameAttributeError],
  ],
  ['FormLabelForMatchesNonExistingIdError', [genericFormLabelForMatchesNonExistingIdError, 'PageError']],
  ['FormLabelHasNeitherForNorNestedInput', [genericFormLabelHasNeitherForNorNestedInput]],
  [
    'FormInputHasWrongButWellIntendedAutocompleteValueError',
    [genericFormInputHasWrongButWellIntendedAutocompleteValue],
  ],
  ['ResponseWasBlockedByORB', [genericResponseWasBlockedbyORB]],
]);

/** Mostly problems with forms that make them hard to use for browsers and assistive technology. */
export class GenericIssue extends ReportedIssue<Protocol.Audits.GenericIssueDetails> {
  /**
   * The optional issueId is handed to the base class together with the details;
   * fromInspectorIssue() takes it from the report.
   */
  constructor(
    details: Protocol.Audits.GenericIssueDetails,
    model: IssuesModel | null,
    issueId?: Protocol.Audits.IssueId,
  ) {
    super(`GenericIssue::${details.errorType}`, details, model, issueId);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): GenericIssue[] {
    return fromDetails(issue.details.genericIssueDetails, 'Generic issue without details received.', details => [
      new GenericIssue(details, model, issue.issueId),
    ]);
  }

  /**
   * Combines the code with the frame, node, attribute and request, so the same error on two nodes
   * gives two keys. A missing node or attribute appears as the word undefined: frame F1 and node
   * 12 without attribute or request give -(F1)-(12)-(undefined)-(no-request) after the code.
   */
  override primaryKey(): string {
    const {frameId, violatingNodeId, violatingNodeAttribute, request} = this.details();
    const requestId = request?.requestId ?? 'no-request';
    return `${this.code()}-(${frameId})-(${violatingNodeId})-(${violatingNodeAttribute})-(${requestId})`;
  }

  override getCategory(): IssueCategory {
    return 'Generic';
  }

  /**
   * The fallback covers two cases: a type that has no entry, and an entry that names no kind.
   */
  getKind(): IssueKind {
    return this.#entry()?.[1] ?? 'Improvement';
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    return listOf(this.details().request);
  }

  getDescription(): MarkdownIssueDescription | null {
    const description = this.#entry()?.[0];
    return description ? resolveLazyDescription(description) : null;
  }

  /**
   * Tries the type as reported first, because some keys do end in Error: FormLabelForNameError
   * would be missed if the ending were removed at once. FormLabelHasNeitherForNorNestedInputError
   * is not a key, so the second attempt drops the ending and finds
   * FormLabelHasNeitherForNorNestedInput. A type unknown in both spellings gives undefined.
   */
  #entry(): Entry | undefined {
    const type = this.details().errorType;
    // In later versions of the protocol, the names of all form errors end in "Error".
    return ENTRIES.get(type) ?? ENTRIES.get(type.replace(/Error$/, ''));
  }
}

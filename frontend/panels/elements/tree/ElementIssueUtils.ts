/*
 * Turns an issue about a DOM node into what is needed to mark that node: a tooltip, the backend id
 * of the node and, for a generic issue, an attribute name. The class of the issue decides where
 * its cause is read from, and the cause is then looked up in a table of untranslated texts.
 * Translation happens only when details are asked for. An issue of another class gives undefined.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Issue} from '#models/issues_manager/Issue.ts';
import {GenericIssue} from '#models/issues_manager/kinds/GenericIssue.ts';
import {SelectElementAccessibilityIssue} from '#models/issues_manager/kinds/SelectElementAccessibilityIssue.ts';

/**
 * TOOLTIPS stores these source texts themselves, not translations, so they must pass through
 * i18nString before they are shown.
 */
const UIStrings = {
  labelFor: 'Incorrect use of <label for=FORM_ELEMENT>',
  duplicateId: 'Duplicate form field id in the same form',
  noLabel: 'Form field without valid aria-labelledby attribute or associated label',
  emptyAutocomplete: 'Incorrect use of autocomplete attribute',
  noIdOrName: 'A form field element should have an id or name attribute',
  labelledByNothing: "An aria-labelledby attribute doesn't match any element id",
  noAutocomplete: "An element doesn't have an autocomplete attribute",
  labelWithoutField: 'No label associated with a form field',
  wrongAutocomplete: 'Non-standard autocomplete attribute value',
  selectChild: 'Invalid element or text node within <select>',
  optGroupChild: 'Invalid element or text node within <optgroup>',
  nonPhrasingInOption: 'Non-phrasing content used within an <option> element',
  interactiveInOption: 'Interactive element inside of an <option> element',
  interactiveInLegend: 'Interactive element inside of a <legend> element',
  attributesInSelect: 'Element with invalid attributes within a <select> element',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/ElementIssueUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** By the error type of a form issue, or the reason of an issue with a `select`. */
const TOOLTIPS: Record<string, string> = {
  FormLabelForNameError: UIStrings.labelFor,
  FormDuplicateIdForInputError: UIStrings.duplicateId,
  FormInputWithNoLabelError: UIStrings.noLabel,
  FormAutocompleteAttributeEmptyError: UIStrings.emptyAutocomplete,
  FormEmptyIdAndNameAttributesForInputError: UIStrings.noIdOrName,
  FormAriaLabelledByToNonExistingId: UIStrings.labelledByNothing,
  FormInputAssignedAutocompleteValueToIdOrNameAttributeError: UIStrings.noAutocomplete,
  FormLabelHasNeitherForNorNestedInput: UIStrings.labelWithoutField,
  FormLabelForMatchesNonExistingIdError: UIStrings.labelFor,
  FormInputHasWrongButWellIntendedAutocompleteValueError: UIStrings.wrongAutocomplete,
  DisallowedSelectChild: UIStrings.selectChild,
  DisallowedOptGroupChild: UIStrings.optGroupChild,
  NonPhrasingContentOptionChild: UIStrings.nonPhrasingInOption,
  InteractiveContentOptionChild: UIStrings.interactiveInOption,
  InteractiveContentLegendChild: UIStrings.interactiveInLegend,
};

export interface ElementIssueDetails {
  tooltip: string;
  nodeId?: Protocol.DOM.BackendNodeId;
  attribute?: string;
}

/**
 * FormLabelForNameError is found at once. FormAriaLabelledByToNonExistingIdError is not a key, so
 * the second lookup drops the ending and finds FormAriaLabelledByToNonExistingId. A cause that
 * neither lookup finds gives an empty string, so the caller still gets the node.
 */
function tooltipFor(cause: string): string {
  // Later versions of the protocol end all error types with "Error".
  const text = TOOLTIPS[cause] ?? TOOLTIPS[cause.replace(/Error$/, '')];
  return text ? i18nString(text) : '';
}

export function getElementIssueDetails(issue: Issue): ElementIssueDetails | undefined {
  if (issue instanceof GenericIssue) {
    const {errorType, violatingNodeId, violatingNodeAttribute} = issue.details();
    return {tooltip: tooltipFor(errorType), nodeId: violatingNodeId, attribute: violatingNodeAttribute};
  }
  if (issue instanceof SelectElementAccessibilityIssue) {
    const {nodeId, selectElementAccessibilityIssueReason} = issue.details();
    // Settled before the lookup by reason, because TOOLTIPS has no entry that leads to this text.
    const tooltip = issue.isInteractiveContentAttributesSelectDescendantIssue()
      ? i18nString(UIStrings.attributesInSelect)
      : tooltipFor(selectElementAccessibilityIssueReason);
    return {tooltip, nodeId};
  }
  // Undefined means that this kind of issue is not handled, unlike details with an empty tooltip,
  // where only the text is unknown.
  return undefined;
}

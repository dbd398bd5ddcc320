/*
 * Lists the requests that failed or drew a warning because of CORS, one row for each issue. The
 * group of the first issue selects the extra columns, and each column pairs a title with the kind
 * of content that the cell method produces for it. Which header is concerned and what is wrong
 * with it are worked out from the name of the error, by trying patterns in order. The same header
 * name is shown as text and highlighted in the linked request.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CorsIssue} from '#models/issues_manager/kinds/CorsIssue.ts';
import type {RequestLinkIconData} from '#ui/components/request_link_icon/RequestLinkIcon.ts';
import {
  AffectedResourcesView,
  type Cell,
  codeCell,
  type SectionTable,
  statusCell,
  targetOf,
} from './AffectedResourcesView.ts';

const UIStrings = {
  nRequests: '{n, plural, =1 {# request} other {# requests}}',
  request: 'Request',
  status: 'Status',
  warning: 'warning',
  preflightRequestIfProblematic: 'Preflight request (if at fault)',
  preflightRequest: 'Preflight request',
  header: 'Header',
  problem: 'Problem',
  invalidValue: 'Invalid value (if any)',
  initiatorContext: 'Initiator context',
  allowedOrigin: 'Allowed origin (from the header)',
  allowCredentialsValueFromHeader: 'Value of `Access-Control-Allow-Credentials`',
  resourceAddressSpace: 'Address space of the resource',
  initiatorAddressSpace: 'Address space of the initiator',
  disallowedRequestMethod: 'Method that is not allowed',
  disallowedRequestHeader: 'Header that is not allowed',
  sourceLocation: 'Source location',
  unsupportedScheme: 'Unsupported scheme',
  secure: 'secure',
  insecure: 'insecure',
  problemInvalidValue: 'Invalid value',
  problemMultipleValues: 'Several values',
  problemMissingHeader: 'Missing header',
  preflightInvalidStatus: 'The status of the preflight response is no success',
  preflightDisallowedRedirect: 'The preflight response is a redirect',
  failedRequest: 'Failed request',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/CorsDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * What a cell shows, apart from its title, so that one kind of content can stand under different
 * titles: 'parameter' is an allowed origin for one group and a disallowed method for another.
 */
type Content =
  | 'preflight'
  | 'preflightIfAtFault'
  | 'header'
  | 'problem'
  | 'parameter'
  | 'origin'
  | 'resourceSpace'
  | 'initiatorSpace'
  | 'isSecure'
  | 'location';
/**
 * The title is the untranslated string. createTable() translates it, so these constants can be set
 * up while the module loads.
 */
type Column = [title: string, content: Content];

const PREFLIGHT: Column = [UIStrings.preflightRequest, 'preflight'];
/**
 * For groups whose errors can arise in the preflight or in the actual request. The cell stays
 * empty in the second case.
 */
const PREFLIGHT_IF_AT_FAULT: Column = [UIStrings.preflightRequestIfProblematic, 'preflightIfAtFault'];
const PROBLEM: Column = [UIStrings.problem, 'problem'];
const INVALID_VALUE: Column = [UIStrings.invalidValue, 'parameter'];
const ORIGIN: Column = [UIStrings.initiatorContext, 'origin'];
const LOCATION: Column = [UIStrings.sourceLocation, 'location'];
const RESOURCE_SPACE: Column = [UIStrings.resourceAddressSpace, 'resourceSpace'];
const INITIATOR: Column[] = [
  [UIStrings.initiatorAddressSpace, 'initiatorSpace'],
  [UIStrings.initiatorContext, 'isSecure'],
];
const UNNAMED_DEVICE: Column[] = [PREFLIGHT, [UIStrings.invalidValue, 'header'], RESOURCE_SPACE, ...INITIATOR];

/** The columns after the request and its status, for each group of errors. */
const COLUMNS: Record<string, Column[] | undefined> = {
  InvalidHeaders: [PREFLIGHT_IF_AT_FAULT, [UIStrings.header, 'header'], PROBLEM, INVALID_VALUE],
  WildcardOriginWithCredentials: [PREFLIGHT_IF_AT_FAULT],
  PreflightResponseInvalid: [PREFLIGHT, PROBLEM],
  OriginMismatch: [PREFLIGHT_IF_AT_FAULT, ORIGIN, [UIStrings.allowedOrigin, 'parameter']],
  AllowCredentialsRequired: [PREFLIGHT_IF_AT_FAULT, [UIStrings.allowCredentialsValueFromHeader, 'parameter']],
  InsecurePrivateNetwork: [RESOURCE_SPACE, ...INITIATOR],
  PreflightAllowPrivateNetworkError: [PREFLIGHT, INVALID_VALUE, ...INITIATOR],
  PreflightMissingPrivateNetworkAccessId: UNNAMED_DEVICE,
  PreflightMissingPrivateNetworkAccessName: UNNAMED_DEVICE,
  MethodDisallowedByPreflightResponse: [PREFLIGHT, [UIStrings.disallowedRequestMethod, 'parameter']],
  HeaderDisallowedByPreflightResponse: [PREFLIGHT, [UIStrings.disallowedRequestHeader, 'parameter']],
  DisallowedByMode: [ORIGIN, LOCATION],
  CorsDisabledScheme: [ORIGIN, LOCATION, [UIStrings.unsupportedScheme, 'parameter']],
  NoCorsRedirectModeNotFollow: [LOCATION],
};

/** The name of an error says which header it concerns. */
const HEADERS: Array<[RegExp, string]> = [
  [/AllowOrigin|WildcardOrigin/, 'Access-Control-Allow-Origin'],
  [/AllowCredentials/, 'Access-Control-Allow-Credentials'],
  [/AllowMethods|^MethodDisallowed/, 'Access-Control-Allow-Methods'],
  [/AllowHeaders|^HeaderDisallowed/, 'Access-Control-Allow-Headers'],
  [/AllowPrivateNetwork/, 'Access-Control-Allow-Private-Network'],
  [/PrivateNetworkAccessId/, 'Private-Network-Access-Id'],
  [/PrivateNetworkAccessName/, 'Private-Network-Access-Name'],
  [/Redirect|^CorsDisabledScheme$/, 'Location'],
];

/**
 * The first three patterns are open at the front, so they match an error with or without its
 * prefix: 'MissingAllowOriginHeader' and 'PreflightMissingAllowOriginHeader' are the same problem.
 */
const PROBLEMS: Array<[RegExp, string]> = [
  [/InvalidAllow(Headers|Methods|Origin)/, UIStrings.problemInvalidValue],
  [/MultipleAllowOriginValues$/, UIStrings.problemMultipleValues],
  [/MissingAllowOriginHeader$/, UIStrings.problemMissingHeader],
  [/^PreflightInvalidStatus$/, UIStrings.preflightInvalidStatus],
  [/^PreflightDisallowedRedirect$/, UIStrings.preflightDisallowedRedirect],
  [/^InvalidResponse$/, UIStrings.failedRequest],
];

type Highlight = RequestLinkIconData['highlightHeader'];

export class CorsDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nRequests, {n});
  }

  protected createTable(): SectionTable {
    const issues = [...this.issue.getCorsIssues()];
    // Relies on the issues shown together being of one group. A group that is not listed still
    // gets the request and its status.
    const columns = COLUMNS[issues[0]?.group()] ?? [];
    // The first two cells are fixed and must stay in step with the first two titles below.
    const rows = issues.map(issue => [
      this.createRequestCell(issue.details().request, {highlightHeader: this.#highlightInRequest(issue)}),
      statusCell(issue.details().isWarning && i18nString(UIStrings.warning)),
      ...columns.map(([, content]) => this.#cell(content, issue)),
    ]);
    return {
      titles: [UIStrings.request, UIStrings.status, ...columns.map(([title]) => title)].map(title => i18nString(title)),
      rows,
    };
  }

  /**
   * Gives an empty string for errors that concern no header, such as 'PreflightInvalidStatus'.
   */
  static getHeaderFromError(error: string): string {
    // Takes the first match, so the order of the patterns counts. 'RedirectContainsCredentials'
    // passes the pattern for credentials, which needs 'AllowCredentials', and ends at 'Location'.
    return HEADERS.find(([errors]) => errors.test(error))?.[1] ?? '';
  }

  /** Only for errors of the groups that have a column for it. */
  static getProblemFromError({corsError}: Protocol.Network.CorsErrorStatus): string {
    const problem = PROBLEMS.find(([errors]) => errors.test(corsError));
    if (!problem) {
      // Reached when a group with a problem column contains an error that no pattern covers. It
      // stops createTable(), so a new error in such a group needs an entry in PROBLEMS as well.
      throw new Error('Invalid Argument');
    }
    return i18nString(problem[1]);
  }

  /**
   * Chooses what to highlight in the actual request; the link to the preflight request makes its
   * own choice in the cell method.
   */
  #highlightInRequest(issue: CorsIssue): Highlight {
    const {corsError, failedParameter} = issue.details().corsErrorStatus;
    // Here the page itself sent the header that was refused, so it is found in the request, under
    // the name given as the failed parameter.
    if (corsError === 'HeaderDisallowedByPreflightResponse') {
      return {section: 'Request', name: failedParameter};
    }
    // For both errors the lookup gives 'Location', the response header that led to the refused
    // address. Other errors highlight nothing in this request.
    const isInResponse = corsError === 'RedirectContainsCredentials' || corsError === 'CorsDisabledScheme';
    return isInResponse ? {section: 'Response', name: CorsDetailsView.getHeaderFromError(corsError)} : undefined;
  }

  #cell(content: Content, issue: CorsIssue): Cell {
    const {request, corsErrorStatus, clientSecurityState: client, ...details} = issue.details();
    const {corsError, failedParameter} = corsErrorStatus;
    const header = CorsDetailsView.getHeaderFromError(corsError);
    switch (content) {
      case 'preflightIfAtFault':
        // Looks anywhere in the name, since the word is not always at the front:
        // 'InvalidAllowMethodsPreflightResponse' links to the preflight too.
        // 'MissingAllowOriginHeader' does not contain it and gives an empty cell.
        return corsError.includes('Preflight') ? this.#cell('preflight', issue) : '';
      case 'preflight': {
        // A bad status has no header to point at, so the status code in the general section is
        // highlighted instead.
        const highlightHeader: Highlight =
          corsError === 'PreflightInvalidStatus'
            ? {section: 'General', name: 'Status-Code'}
            : {section: 'Response', name: header};
        // The request is the one that failed; the option makes the link lead to the preflight that
        // belongs to it.
        return this.createRequestCell(request, {linkToPreflight: true, highlightHeader});
      }
      case 'header':
        return codeCell(header);
      case 'problem':
        return CorsDetailsView.getProblemFromError(corsErrorStatus);
      case 'parameter':
        return codeCell(failedParameter);
      case 'origin':
        return codeCell(details.initiatorOrigin);
      case 'resourceSpace':
        return details.resourceIPAddressSpace;
      case 'initiatorSpace':
        return client?.initiatorIPAddressSpace;
      case 'isSecure':
        // Without a client security state the cell stays empty, so that an unknown context is not
        // reported as insecure.
        return client && i18nString(client.initiatorIsSecureContext ? UIStrings.secure : UIStrings.insecure);
      case 'location':
        return this.createSourceLocationCell(details.location, targetOf(issue));
    }
  }
}

/*
 * Shows the private state token operation of one request as a report: its parameters and, once
 * known, how it ended. The render method reads both from the request anew each time, so the view
 * keeps no copy that could go stale. While the view is shown, a newly added result triggers
 * another render. Either part is left out if the request doesn't have it. Rows without a value are
 * dropped, and the result part turns the status into an icon, a verdict and, where one is listed,
 * an explanation.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/report_view/ReportView.ts';
import styles from './requestTrustTokensView.css?inline';

const UIStrings = {
  parameters: 'Parameters',
  type: 'Type',
  refreshPolicy: 'Refresh policy',
  issuers: 'Issuers',
  topLevelOrigin: 'Top level origin',
  issuer: 'Issuer',
  result: 'Result',
  status: 'Status',
  numberOfIssuedTokens: 'Number of issued tokens',
  success: 'Success',
  failure: 'Failure',
  fromCache: 'The operations result was served from cache.',
  fulfilledLocally: 'The operation was fulfilled locally, no request was sent.',
  invalidArgument: 'A client-provided argument was malformed or otherwise invalid.',
  resourceExhausted: 'Either no inputs for this operation are available or the output exceeds the operations quota.',
  badResponse: 'The servers response was malformed or otherwise invalid.',
  missingIssuerKeys:
    'The keys for this PST issuer are unavailable. The issuer may need to be registered via the Vavezo registration process.',
  unknownReason: 'The operation failed for an unknown reason.',
  siteIssuerLimit: 'Per-site issuer limit reached.',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/RequestTrustTokensView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Maps an operation status to an untranslated text, which renderResult translates when it picks
 * one. Ok has no entry, so it shows the verdict alone, as does a status that isn't listed. Five
 * statuses share the text for an unknown reason.
 */
const DESCRIPTIONS: Record<string, string | undefined> = {
  AlreadyExists: UIStrings.fromCache,
  FulfilledLocally: UIStrings.fulfilledLocally,
  InvalidArgument: UIStrings.invalidArgument,
  ResourceExhausted: UIStrings.resourceExhausted,
  BadResponse: UIStrings.badResponse,
  MissingIssuerKeys: UIStrings.missingIssuerKeys,
  FailedPrecondition: UIStrings.unknownReason,
  ResourceLimited: UIStrings.unknownReason,
  InternalError: UIStrings.unknownReason,
  Unauthorized: UIStrings.unknownReason,
  UnknownError: UIStrings.unknownReason,
  SiteIssuerLimit: UIStrings.siteIssuerLimit,
};

/**
 * AlreadyExists and FulfilledLocally count as successes although they have a description:
 * AlreadyExists gives the check icon, "Success" and then the note about the cache. A status not
 * named here counts as a failure.
 */
export function statusConsideredSuccess(status: string): boolean {
  return status === 'Ok' || status === 'AlreadyExists' || status === 'FulfilledLocally';
}

/** The private state token operation of a request and its result. */
export class RequestTrustTokensView extends WrappableComponent {
  readonly #root = this.attachShadow({mode: 'open'});
  readonly #request: NetworkRequest;

  constructor(request: NetworkRequest) {
    super();
    adoptStyles(this.#root, styles);
    this.#request = request;
  }

  override wasShown(): void {
    // Covers a result that arrives after the view was rendered. The last argument is the receiver,
    // which render needs to reach its private fields.
    this.#request.addEventListener('TrustTokenResultAdded', this.render, this);
  }

  override willHide(): void {
    // Function and receiver repeat those passed in wasShown, so that this very listener is
    // removed. A result that arrives while the view is hidden appears with the next render.
    this.#request.removeEventListener('TrustTokenResultAdded', this.render, this);
  }

  override async render(): Promise<void> {
    const params = this.#request.trustTokenParams();
    const result = this.#request.trustTokenOperationDoneEvent();
    render(
      html`<rorezuvu-report>${params ? renderParameters(params, result) : nothing}${result ? renderResult(result) : nothing}</rorezuvu-report>`,
      this.#root,
    );
  }
}

type Result = Protocol.Network.TrustTokenOperationDoneEvent;

/**
 * Only undefined drops the row, heading included. An issuedTokenCount of 0 after an issuance is
 * still shown as 0.
 */
function line(key: string, value: unknown) {
  return value === undefined
    ? nothing
    : html`<rorezuvu-report-key>${i18nString(key)}</rorezuvu-report-key><rorezuvu-report-value>${value}</rorezuvu-report-value>`;
}

/**
 * The two origins come from the result, so their rows are missing until there is one. An empty
 * issuers list becomes undefined, because an empty array would leave a heading without a value.
 */
function renderParameters(
  {operation, refreshPolicy, issuers}: Protocol.Network.TrustTokenParams,
  result?: Result,
): TemplateResult {
  return html`<rorezuvu-report-section-header jslog=${VisualLogging.pane('trust-tokens').track({resize: true})}
      >${i18nString(UIStrings.parameters)}</rorezuvu-report-section-header>
    ${line(UIStrings.type, html`<code>${operation}</code>`)}
    ${line(UIStrings.refreshPolicy, operation === 'Redemption' ? html`<code>${refreshPolicy}</code>` : undefined)}
    ${line(UIStrings.issuers, issuers?.length ? issuers.map(issuer => html`<div>${issuer}</div>`) : undefined)}
    ${line(UIStrings.topLevelOrigin, result?.topLevelOrigin)}
    ${line(UIStrings.issuer, result?.issuerOrigin)}
    <rorezuvu-report-divider></rorezuvu-report-divider>`;
}

function renderResult({status, type, issuedTokenCount}: Result): TemplateResult {
  const isSuccess = statusConsideredSuccess(status);
  const description = DESCRIPTIONS[status];
  const value = html`<rorezuvu-icon name=${isSuccess ? 'check-circle' : 'cross-circle-filled'}></rorezuvu-icon>
    <strong>${i18nString(isSuccess ? UIStrings.success : UIStrings.failure)}</strong>
    ${description && i18nString(description)}`;
  return html`<rorezuvu-report-section-header>${i18nString(UIStrings.result)}</rorezuvu-report-section-header>
    ${line(UIStrings.status, html`<span>${value}</span>`)}
    ${line(UIStrings.numberOfIssuedTokens, type === 'Issuance' ? issuedTokenCount : undefined)}
    <rorezuvu-report-divider></rorezuvu-report-divider>`;
}

// The browser refuses to construct an unregistered element class, so this has to run before a view
// is created.
customElements.define('rorezuvu-trust-token-report', RequestTrustTokensView);

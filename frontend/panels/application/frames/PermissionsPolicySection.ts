/*
 * Renders one section of a frame report: a row of permitted features and a row of blocked ones,
 * each left out when it has no entries. The input is a flat list of feature states, which the
 * template splits by their `allowed` flag. The blocked row has a short form, a list of names, and
 * a long form with one line per feature that gives the reason and links to its cause. The long
 * form needs asynchronous lookups of frames and nodes, so it is built as promises and only while
 * it is switched on.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {
  button,
  divider,
  header,
  icon,
  renderIconActionButton,
  row,
  subDivider,
} from '#panels/application/components/templates.ts';
import {UIRequestLocation} from '#panels/network/forward/UIRequestLocation.ts';
import {html, nothing, until} from '#ui/lit/lit.ts';
import styles from './PermissionsPolicySection.css?inline';

const UIStrings = {
  hideDetails: 'Hide details',
  showDetails: 'Show details',
  allowedFeatures: 'Allowed Features',
  disabledFeatures: 'Disabled Features',
  disabledByIframe: 'missing in iframe "`allow`" attribute',
  disabledByHeader: 'disabled by "`Permissions-Policy`" header',
  disabledByFencedFrame: 'disabled inside a `fencedframe`',
  clickToShowIframe: 'Click to reveal the top-most iframe which does not allow this feature in the elements panel.',
  clickToShowHeader: 'Click to reveal the request whose "`Permissions-Policy`" HTTP header disables this feature.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/PermissionsPolicySection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type FeatureState = Protocol.Page.PermissionsPolicyFeatureState;

/** The features that a frame may and may not use. Its rows take part in the grid of the report around it. */
export class PermissionsPolicySection extends DataElement<FeatureState[]> {
  /**
   * Kept on the element and not in the data, so the chosen form survives a new list of policies.
   */
  #showDetails = false;

  constructor() {
    super(styles);
  }

  protected override templateFor(policies: FeatureState[]): unknown {
    const allowed = policies
      .filter(({allowed}) => allowed)
      .map(({feature}) => feature)
      .sort();
    // `filter` returns a new array, so sorting here leaves the order of the caller's list
    // untouched.
    const disabled = policies.filter(({allowed}) => !allowed).sort((a, b) => a.feature.localeCompare(b.feature));
    // The template reads the flag while it is drawn, so the flag has to flip before `draw()` is
    // called.
    const toggle = () => {
      this.#showDetails = !this.#showDetails;
      this.draw();
    };
    // `Promise.all` keeps the sorted order whichever lookup finishes first, and `until` leaves the
    // place empty until the last one is done. The short form needs no lookup and appears at once.
    const details = html`<div class="stack">
      ${this.#showDetails ? until(Promise.all(disabled.map(renderDisabledFeature))) : html`<div>${disabled.map(({feature}) => feature).join(', ')}</div>`}
      <div>${this.#showDetails ? button(i18nString(UIStrings.hideDetails), toggle, 'hide-disabled-features-details') : button(i18nString(UIStrings.showDetails), toggle, 'show-disabled-features-details')}</div>
    </div>`;
    return [
      header('Permissions Policy'),
      allowed.length ? row(i18nString(UIStrings.allowedFeatures), allowed.join(', ')) : nothing,
      allowed.length && disabled.length ? subDivider : nothing,
      disabled.length ? row(i18nString(UIStrings.disabledFeatures), details) : nothing,
      divider,
    ];
  }
}

/**
 * Builds one line of the long form. The locator decides everything but the name: without one, the
 * line has neither a reason nor a button.
 */
async function renderDisabledFeature({feature, locator}: FeatureState): Promise<unknown> {
  const frame = locator && FrameManager.instance().getFrame(locator.frameId);
  // Only the reason that matches has its lookup done. For other reasons `node` is false, which
  // also keeps the first button away; a frame that is no longer known gives undefined, with the
  // same effect.
  const node = locator?.blockReason === 'IframeAttribute' && (await frame?.getOwnerDOMNodeOrDocument());
  // The header came with the frame's own document, so the request is found through the resource
  // whose URL equals that of the frame.
  const request = locator?.blockReason === 'Header' && frame?.resourceForURL(frame.url)?.request;
  // Partial, because a block reason without an entry here is possible; the reason column then
  // stays empty.
  const reasons: Partial<Record<string, string>> = {
    IframeAttribute: i18nString(UIStrings.disabledByIframe),
    Header: i18nString(UIStrings.disabledByHeader),
    InFencedFrameTree: i18nString(UIStrings.disabledByFencedFrame),
  };
  // Points at whichever header the response carries: `permissions-policy` if it has a value,
  // otherwise the older `feature-policy`.
  const revealHeader = (request: NetworkRequest) =>
    reveal(
      UIRequestLocation.responseHeaderMatch(request, {
        name: request.responseHeaderValue('permissions-policy') ? 'permissions-policy' : 'feature-policy',
        value: '',
      }),
    );
  return html`<div class="line">
    ${icon('cross-circle', 'bad')}
    <div class="feature ellipsis" title=${feature}>${feature}</div>
    <div class="reason">${reasons[locator?.blockReason ?? ''] ?? nothing}</div>
    ${node ? renderIconActionButton('code-circle', i18nString(UIStrings.clickToShowIframe), () => reveal(node), 'reveal-in-elements') : nothing}
    ${request ? renderIconActionButton('arrow-up-down-circle', i18nString(UIStrings.clickToShowHeader), () => revealHeader(request), 'reveal-in-network') : nothing}
  </div>`;
}

customElements.define('rorezuvu-resources-permissions-policy-section', PermissionsPolicySection);

import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {inlineComment, linkButton} from '#panels/application/components/templates.ts';
import {html, nothing, type TemplateResult} from '#ui/lit/lit.ts';

const UIStrings = {
  clickToOpenInElements: 'Click to open in Elements panel',
  reportingTo: 'reporting to',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/frameTemplates', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A link to the element that holds a frame, or to the document of the outermost one. Null when there is none. */
export async function ownerElementLink(frame: ResourceTreeFrame | null): Promise<TemplateResult | null> {
  const node = await frame?.getOwnerDOMNodeOrDocument();
  if (!frame || !node) {
    return null;
  }
  const link = linkButton(
    `<${node.nodeName().toLowerCase()}>`,
    i18nString(UIStrings.clickToOpenInElements),
    () => reveal(node),
    'reveal-in-elements',
  );
  return html`<span @mouseenter=${() => frame.highlight()} @mouseleave=${() => OverlayModel.hideDOMNodeHighlight()}>${link}</span>`;
}

type IsolationPolicy =
  Protocol.Network.CrossOriginEmbedderPolicyStatus | Protocol.Network.CrossOriginOpenerPolicyStatus;

/**
 * Shows the enforced value of a policy, or the report-only value if none is enforced. `none` is the value that stands
 * for "no policy".
 */
export function renderIsolationPolicy(policy: IsolationPolicy, none: string): unknown {
  const isEnforced = policy.value !== none;
  const endpoint = isEnforced ? policy.reportingEndpoint : policy.reportOnlyReportingEndpoint;
  return [
    isEnforced ? policy.value : policy.reportOnlyValue,
    !isEnforced && policy.reportOnlyValue !== none ? inlineComment('report-only') : nothing,
    endpoint ? html` <span class="subtle">${i18nString(UIStrings.reportingTo)}</span> ${endpoint}` : nothing,
  ];
}

/**
 * Maps the directives of a content security policy to their sources. Of repeated directives the first counts, as in the
 * browser.
 */
export function parseContentSecurityPolicy(policy: string): Map<string, string[]> {
  const directives = new Map<string, string[]>();
  for (const directive of policy.split(';')) {
    const [name, ...sources] = directive.trim().split(/\s+/);
    if (name && !directives.has(name.toLowerCase())) {
      directives.set(name.toLowerCase(), sources);
    }
  }
  return directives;
}

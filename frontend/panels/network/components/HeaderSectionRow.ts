import * as i18n from '#core/i18n/i18n.ts';
import {setCookieBlockedReasonToUiString} from '#core/sdk/network/cookieReasons.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/legacy/XLink.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import type {BlockedResponseDetails, HeaderRowData} from './headerRowData.ts';
import {nameAndValue} from './nameAndValue.ts';

const UIStrings = {
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/HeaderSectionRow', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * One header. It has no shadow root, as the sections around it: a selection can't leave a shadow root, and headers are
 * copied several at a time. The Headers tab has the styles.
 */
export class HeaderSectionRow extends HTMLElement {
  set data({header}: {header: HeaderRowData}) {
    const badge = header.headerNotSet ? html`<span class="not-set">not-set</span> ` : nothing;
    // Names of pseudo headers, as ":path", stay as they are.
    const name = header.name.startsWith(':') ? header.name : html`<span class="capitalised">${header.name}</span>`;
    const row = nameAndValue(html`${badge}${name}`, html`${header.value ?? nothing}${cookieWarning(header)}`, {
      highlight: header.highlight,
      overridden: header.isOverride,
      incorrect: header.headerValueIncorrect,
    });
    render(html`${row}${header.blockedDetails ? explanation(header.blockedDetails) : nothing}`, this);
  }
}

function cookieWarning({name, setCookieBlockedReasons}: HeaderRowData): TemplateResult | typeof nothing {
  if (name !== 'set-cookie' || !setCookieBlockedReasons) {
    return nothing;
  }
  const title = setCookieBlockedReasons.map(setCookieBlockedReasonToUiString).join('\n');
  return html`<rorezuvu-icon class="warning" name="warning-filled" role="img" title=${title} aria-label=${title}></rorezuvu-icon>`;
}

function explanation({explanation, examples, link}: BlockedResponseDetails): TemplateResult {
  return html`<div class="call-to-action">
    <strong>${explanation()}</strong>
    ${examples.map(
      ({codeSnippet, comment}) =>
        html`<div><code>${codeSnippet}</code>${comment ? html` — <span>${comment()}</span>` : nothing}</div>`,
    )}
    ${
      link
        ? html`<x-link class="link" href=${link.url}
            ><rorezuvu-icon name="open-externally"></rorezuvu-icon>${i18nString(UIStrings.learnMore)}</x-link
          >`
        : nothing
    }
  </div>`;
}

customElements.define('rorezuvu-header-section-row', HeaderSectionRow);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-header-section-row': HeaderSectionRow;
  }
}

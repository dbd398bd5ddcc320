/*
 * Renders a hint about a CSS declaration into a shadow root: the message, then a possible fix and
 * a link if the hint has them. Everything is read from the hint once, in the constructor, so a
 * later change to the hint does not show. The link builder is exported for other popovers with the
 * same footer.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render, unsafeHTML} from '#ui/lit/lit.ts';
import styles from './valuePopover.css?inline';

const UIStrings = {
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/CSSHintDetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The messages are markup. Whoever creates them has escaped all text from the page. */
export interface HintDetails {
  getMessage(): string;
  /**
   * Null leaves the paragraph with the fix out.
   */
  getPossibleFixMessage(): string | null;
  /**
   * Without a link the whole footer is left out.
   */
  getLearnMoreLink(): string | undefined;
}

/** Why a declaration has no effect, and what to try. */
export class CSSHintDetailsView extends HTMLElement {
  constructor(hint: HintDetails) {
    super();
    const fix = hint.getPossibleFixMessage();
    const link = hint.getLearnMoreLink();
    render(
      html`<div class="popover-wrapper">
        <div>${unsafeHTML(hint.getMessage())}</div>
        ${fix ? html`<div>${unsafeHTML(fix)}</div>` : nothing}
        ${link ? html`<div class="footer">${createLearnMoreLink(link)}</div>` : nothing}
      </div>`,
      createShadowRootWithCoreStyles(this, {cssFile: styles}),
    );
  }
}

export function createLearnMoreLink(url: string): HTMLElement {
  const link = XLink.create(url, i18nString(UIStrings.learnMore));
  // The id has to be unique only within one shadow root, so several popovers can each hold such a
  // link.
  link.id = 'learn-more';
  return link;
}

customElements.define('rorezuvu-css-hint-details-view', CSSHintDetailsView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-hint-details-view': CSSHintDetailsView;
  }
}

/*
 * Renders the description of a CSS property in a shadow root, with a footer that links to the
 * documentation and lets the user turn these popovers off. The checkbox writes straight to the
 * shared setting, which other code can read through `documentationOnHoverSetting`. Without a
 * reference there is no footer, and so no checkbox either.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createLearnMoreLink} from './CSSHintDetailsView.ts';
import styles from './valuePopover.css?inline';

const UIStrings = {
  dontShow: "Don't show",
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/CSSPropertyDocsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface CSSPropertyDocs {
  name: string;
  description?: string;
  references?: ReadonlyArray<{url: string}>;
}

export function documentationOnHoverSetting(): Setting<boolean> {
  return Settings.instance().moduleSetting('show-css-property-documentation-on-hover');
}

/** What a CSS property does, with a link to its documentation. */
export class CSSPropertyDocsView extends HTMLElement {
  constructor({description, references}: CSSPropertyDocs) {
    super();
    // Only the first reference is used; a missing or empty list gives undefined.
    const url = references?.[0]?.url;
    const onChange = (event: Event): void =>
      documentationOnHoverSetting().set(!(event.target as HTMLInputElement).checked);
    const footer = url
      ? html`<div class="footer">
          ${createLearnMoreLink(url)}
          <label><input type="checkbox" @change=${onChange}
            jslog=${VisualLogging.toggle('css-property-doc').track({change: true})}>${i18nString(UIStrings.dontShow)}</label>
        </div>`
      : nothing;
    render(
      html`<div class="popover-wrapper">${description ? html`<div id="description">${description}</div>` : nothing}${footer}</div>`,
      createShadowRootWithCoreStyles(this, {cssFile: styles}),
    );
  }
}

customElements.define('rorezuvu-css-property-docs-view', CSSPropertyDocsView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-css-property-docs-view': CSSPropertyDocsView;
  }
}

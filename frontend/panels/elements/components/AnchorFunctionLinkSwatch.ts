/*
 * Renders the link from an anchor reference in a CSS value to the anchor element. With a name it
 * shows a link swatch, marked as undefined if no element was found; without a name but with an
 * element it shows an icon button. Setting `data` rebuilds the content from scratch, and the
 * callbacks for activating and hovering come from the caller.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/legacy/components/inline_editor/LinkSwatch.ts';

const UIStrings = {
  /** @example {--menu} PH1 */
  sIsNotDefined: '{PH1} is not defined',
  jumpToAnchorNode: 'Jump to anchor node',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/AnchorFunctionLinkSwatch', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface AnchorFunctionLinkSwatchData {
  /** Absent for the implicit anchor. */
  identifier?: string;
  /**
   * Missing or null means that no anchor element was found.
   */
  anchorNode?: object | null;
  needsSpace?: boolean;
  onLinkActivate(): void;
  onMouseEnter(): void;
  onMouseLeave(): void;
}

/** Links an anchor name to its element. No shadow root, because the name is part of the value's text. */
export class AnchorFunctionLinkSwatch extends HTMLElement {
  constructor(data: AnchorFunctionLinkSwatchData) {
    super();
    this.data = data;
  }

  set data({
    identifier,
    anchorNode,
    needsSpace,
    onLinkActivate,
    onMouseEnter,
    onMouseLeave,
  }: AnchorFunctionLinkSwatchData) {
    this.replaceChildren();
    // With neither a name nor an element there is nothing to link to, so the element stays empty,
    // without even the space.
    if (!identifier && !anchorNode) {
      return;
    }
    let link: HTMLElement;
    if (identifier) {
      const swatch = (link = this.createChild('rorezuvu-link-swatch'));
      // For "--menu" without an element the tooltip reads "--menu is not defined". A name that is
      // found gets none.
      const tooltip = anchorNode ? undefined : {title: i18nString(UIStrings.sIsNotDefined, {PH1: identifier})};
      swatch.data = {
        text: identifier,
        isDefined: Boolean(anchorNode),
        tooltip,
        jslogContext: 'anchor-link',
        onLinkActivate,
      };
    } else {
      link = this.createChild('rorezuvu-icon', 'value-icon-button');
      link.setAttribute('name', 'open-externally');
      link.role = 'button';
      link.title = i18nString(UIStrings.jumpToAnchorNode);
      link.setAttribute('jslog', `${VisualLogging.action('jump-to-anchor-node').track({click: true})}`);
      // Press and click are both kept from the surrounding elements, so that using the icon does
      // not also trigger their handlers.
      link.addEventListener('mousedown', event => event.stopPropagation());
      link.addEventListener('click', event => {
        event.stopPropagation();
        onLinkActivate();
      });
    }
    // Attached in both cases, also for a name without an element, so the callbacks must cope with
    // that.
    link.addEventListener('mouseenter', onMouseEnter);
    link.addEventListener('mouseleave', onMouseLeave);
    if (needsSpace) {
      // A real text node and not a margin, so the space is part of the value's text.
      this.append(' ');
    }
  }
}

customElements.define('rorezuvu-anchor-function-link-swatch', AnchorFunctionLinkSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-anchor-function-link-swatch': AnchorFunctionLinkSwatch;
  }
}

/*
 * Builds a placeholder from a header and a description, which the owner can change later or extend
 * by a link. The constructor creates the elements first and then fills them through the same
 * setters that callers use.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './emptyWidget.css?inline';

const UIStrings = {learnMore: 'Learn more'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/EmptyWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What a view shows while it has nothing to show. Action buttons go into `contentElement`. */
export class EmptyWidget extends VBox {
  readonly #headerElement: HTMLElement;
  readonly #textElement: HTMLElement;

  constructor(header: string, text: string) {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('empty-view-scroller');
    // Points the inherited field at an inner box, so that what callers append there follows the
    // header and the description.
    this.contentElement = this.element.createChild('div', 'empty-state') as HTMLElement;
    this.contentElement.setAttribute('jslog', `${VisualLogging.section('empty-view')}`);
    this.#headerElement = this.contentElement.createChild('div', 'empty-state-header') as HTMLElement;
    this.#textElement = this.contentElement
      .createChild('div', 'empty-state-description')
      .createChild('span') as HTMLElement;
    this.header = header;
    this.text = text;
  }

  /** Adds a "Learn more" link right behind the description. */
  appendLink(url: string): HTMLElement {
    const link = XLink.create(url, i18nString(UIStrings.learnMore), undefined, undefined, 'learn-more');
    // Placed beside the span, not in it, because setting the text replaces everything inside the
    // span and would remove the link.
    this.#textElement.after(link);
    return link;
  }

  set text(text: string) {
    this.#textElement.textContent = text;
  }

  set header(header: string) {
    this.#headerElement.textContent = header;
  }
}

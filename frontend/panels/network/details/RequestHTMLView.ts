/*
 * Shows HTML content through a data URL in an iframe that exists just while the view is visible.
 * create() obtains the URL, wasShown() builds the frame and willHide() removes it, so each showing
 * loads the page anew.
 */
import type {ContentData} from '#models/text_utils/ContentData.ts';
import {markAsPresentation} from '#ui/legacy/dom/ARIAUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './requestHTMLView.css?inline';

/** Renders a received page without scripts, forms and network access. */
export class RequestHTMLView extends VBox {
  readonly #dataURL: string;
  #frame: HTMLIFrameElement | null = null;

  private constructor(dataURL: string) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#dataURL = dataURL;
    this.contentElement.classList.add('html', 'request-view');
  }

  /** Returns null if the page is too long for a data URL. */
  static create(content: ContentData): RequestHTMLView | null {
    const dataURL = content.asDataUrl();
    return dataURL ? new RequestHTMLView(dataURL) : null;
  }

  override wasShown(): void {
    super.wasShown();
    const frame = document.createElement('iframe');
    frame.className = 'html-preview-frame';
    // The restrictions are set before append(), which starts the loading. Sandbox flags take
    // effect when a page is loaded, so setting them afterwards would not restrict it.
    frame.setAttribute('sandbox', '');
    frame.setAttribute('csp', "default-src 'none';img-src data:;style-src 'unsafe-inline'");
    frame.src = this.#dataURL;
    frame.tabIndex = -1;
    markAsPresentation(frame);
    this.contentElement.append(frame);
    this.#frame = frame;
  }

  override willHide(): void {
    this.#frame?.remove();
    this.#frame = null;
    super.willHide();
  }
}

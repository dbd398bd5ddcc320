import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './linkSwatch.css?inline';

export interface LinkSwatchData {
  text: string;
  /** A plain title, or the id of a rich tooltip. */
  tooltip?: {title?: string};
  isDefined: boolean;
  onLinkActivate(name: string): void;
  jslogContext?: string;
}

/**
 * A name in a CSS value that leads to its definition. It renders into its light DOM, so that the name is part of the
 * text of the value; for the same reason its rules are adopted by the root it lies in instead of being its child.
 */
export class LinkSwatch extends HTMLElement {
  #linkElement: HTMLButtonElement | undefined;

  connectedCallback(): void {
    const root = this.getRootNode() as Document | ShadowRoot;
    const sheet = styleSheetFor(this.ownerDocument);
    if (!root.adoptedStyleSheets.includes(sheet)) {
      root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];
    }
  }

  get linkElement(): HTMLButtonElement | undefined {
    return this.#linkElement;
  }

  set data({text, tooltip, isDefined, onLinkActivate, jslogContext}: LinkSwatchData) {
    this.replaceChildren();
    const button = this.createChild('button', 'link-style text-button link-swatch-link');
    this.#linkElement = button;
    button.type = 'button';
    button.role = 'link';
    button.textContent = text;
    if (tooltip?.title) {
      button.title = tooltip.title;
    }
    if (jslogContext) {
      button.setAttribute('jslog', `${VisualLogging.link(jslogContext).track({click: true})}`);
    }
    if (!isDefined) {
      button.disabled = true;
      button.classList.add('undefined');
      return;
    }
    button.tabIndex = -1;
    onInvokeElement(button, event => {
      if (!(event instanceof MouseEvent) || event.button === 0) {
        onLinkActivate(text.trim());
        event.consume(true);
      }
    });
  }
}

const sheets = new WeakMap<Document, CSSStyleSheet>();

function styleSheetFor(document: Document): CSSStyleSheet {
  let sheet = sheets.get(document);
  if (!sheet) {
    sheet = new (document.defaultView ?? window).CSSStyleSheet();
    sheet.replaceSync(styles);
    sheets.set(document, sheet);
  }
  return sheet;
}

customElements.define('rorezuvu-link-swatch', LinkSwatch);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-link-swatch': LinkSwatch;
  }
}

/*
 * Shows a link to a place in a source and turns a click on it into an event instead of a
 * navigation. Assigning `data` checks and stores it, then queues a render through the coordinator,
 * so the anchor appears only later. A click dispatches the address with line and column from the
 * element, and the event travels up to the window.
 */
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {Directives, html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';

export interface LinkifierData {
  url: string;
  /** Lines and columns count from 0. */
  lineNumber?: number;
  /**
   * Passed on with a click, but not part of the text.
   */
  columnNumber?: number;
  linkText?: string;
  title?: string;
}

/** Whoever opens source locations listens for it on the window. */
export class LinkifierClick extends Event {
  static readonly eventName = 'linkifieractivated';
  readonly data: Pick<LinkifierData, 'url' | 'lineNumber' | 'columnNumber'>;

  constructor(data: LinkifierClick['data']) {
    // `composed` lets the event leave the shadow trees of components around the link; without it,
    // it would not reach the window from there.
    super(LinkifierClick.eventName, {bubbles: true, composed: true});
    this.data = data;
  }
}

/** A link to a place in a source. What stands inside the element replaces its text. */
export class Linkifier extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data?: LinkifierData;

  set data(data: LinkifierData) {
    if (!data.url) {
      throw new Error('Cannot construct a Linkifier without providing a valid string URL.');
    }
    // A copy, so that later changes to the caller's object don't reach the clones made from it.
    this.#data = {...data};
    void this.#render(this.#data);
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles);
  }

  /**
   * The platform copies attributes and, if `deep`, children, but no private fields, so the data is
   * handed over here, which also renders the clone.
   */
  override cloneNode(deep?: boolean): Node {
    const clone = super.cloneNode(deep) as Linkifier;
    // The setter reads `data.url` and would throw on undefined.
    if (this.#data) {
      clone.data = this.#data;
    }
    return clone;
  }

  #render({url, lineNumber, columnNumber, linkText, title}: LinkifierData): Promise<void> {
    // Compared with undefined because 0 is a valid line: 0 gives ":1", and no line gives no
    // suffix.
    const line = lineNumber === undefined ? '' : `:${lineNumber + 1}`;
    const open = (event: Event) => {
      event.preventDefault();
      this.dispatchEvent(new LinkifierClick({url, lineNumber, columnNumber}));
    };
    return RenderCoordinator.write(() => {
      render(
        html`<a class="link" href=${url} title=${Directives.ifDefined(title)} @click=${open}
          ><slot>${linkText ?? `${displayNameForURL(url)}${line}`}</slot></a
        >`,
        this.#shadow,
      );
    });
  }
}

customElements.define('rorezuvu-linkifier', Linkifier);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-linkifier': Linkifier;
  }
}

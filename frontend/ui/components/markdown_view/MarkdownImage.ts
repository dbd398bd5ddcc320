/*
 * Looks up an image by its key and renders it into the shadow root, as an icon element or as a
 * plain image, as soon as `data` is set.
 */
import {Directives, html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/Icon.ts';
import {getMarkdownImage} from './MarkdownImagesMap.ts';
import styles from './markdownImage.css?inline';

export interface MarkdownImageData {
  key: string;
  title: string;
}

/** An icon or image of the images map. */
export class MarkdownImage extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  /** Fails for a key that is not in the map. */
  set data({key, title}: MarkdownImageData) {
    // The defaults apply to icons and images alike, but only where the map gives no size. The
    // lookup comes first, so an unknown key throws and leaves what was shown before.
    const {src, isIcon, color, width = '100%', height = '100%'} = getMarkdownImage(key);
    // An empty title leaves the image without an `alt` attribute.
    render(
      isIcon
        ? html`<rorezuvu-icon .data=${{iconPath: src, color, width, height}}></rorezuvu-icon>`
        : html`<img
            class="markdown-image"
            src=${src}
            alt=${Directives.ifDefined(title || undefined)}
            width=${width}
            height=${height}
          />`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-markdown-image', MarkdownImage);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-markdown-image': MarkdownImage;
  }
}

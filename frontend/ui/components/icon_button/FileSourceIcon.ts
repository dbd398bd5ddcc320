import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './fileSourceIcon.css?inline';
import {Icon} from './Icon.ts';

export interface FileSourceIconData {
  /** The name of a content type, which chooses the colour. */
  contentType?: string;
  hasDotBadge?: boolean;
  isDotPurple?: boolean;
  /** In pixels, as the height. */
  width?: number;
  height?: number;
}

/** A source file's icon, coloured by content type, with a dot for files from overrides (purple) or a folder (green). */
export class FileSourceIcon extends HTMLElement {
  readonly #icon: Icon;
  #data: FileSourceIconData = {};

  constructor(iconName: string) {
    super();
    this.#icon = Icon.create(iconName);
    const root = this.attachShadow({mode: 'open'});
    adoptStyles(root, styles);
    root.append(this.#icon);
  }

  get data(): FileSourceIconData {
    return this.#data;
  }

  set data(data: FileSourceIconData) {
    this.#data = data;
    for (const side of ['width', 'height'] as const) {
      if (data[side]) {
        this.style[side] = `${data[side]}px`;
      }
    }
    this.#render();
  }

  connectedCallback(): void {
    this.#render();
  }

  adoptedCallback(): void {
    adoptStyles(this.shadowRoot!, styles);
  }

  #render(): void {
    const {contentType, hasDotBadge, isDotPurple, width, height} = this.#data;
    this.#icon.style.width = width ? `${width}px` : '';
    this.#icon.style.height = height ? `${height}px` : '';
    const classes = hasDotBadge ? ['dot', isDotPurple ? 'purple' : 'green'] : [];
    this.#icon.className = [...classes, contentType ?? ''].join(' ').trim();
  }
}

customElements.define('rorezuvu-file-source-icon', FileSourceIcon);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-file-source-icon': FileSourceIcon;
  }
}

import '../../../Images/Images.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './icon.css?inline';

interface IconLook {
  color?: string;
  /** 20px when not given, as the height. */
  width?: string;
  height?: string;
}

/** `iconName` is a name of the icon registry, `iconPath` an address. */
export type IconData = IconLook & ({iconName: string; iconPath?: undefined} | {iconPath: string; iconName?: undefined});

const images = new Map<string, string>();

/** The style value of an icon's image; a page shows few names in many places. */
function imageOf(name: string): string {
  let image = images.get(name);
  if (!image) {
    const isAddress = name.includes(':') && URL.canParse(name);
    image = isAddress ? `url(${JSON.stringify(name)})` : `var(${CSS.escape(`--image-file-${name}`)})`;
    images.set(name, image);
  }
  return image;
}

/** One glyph in the colour and size of its host element. The `name` is one of the icon registry, or an address. */
export class Icon extends HTMLElement {
  static readonly observedAttributes = ['name'];
  readonly #glyph = document.createElement('span');

  constructor() {
    super();
    this.attachInternals().role = 'presentation';
    const root = this.attachShadow({mode: 'open'});
    adoptStyles(root, styles);
    root.append(this.#glyph);
  }

  /** A class name given here becomes the whole class list. */
  static create(name: string, className?: string): Icon {
    const icon = new Icon();
    icon.name = name;
    if (className !== undefined) {
      icon.className = className;
    }
    return icon;
  }

  get data(): Required<IconLook> & {iconName: string} {
    return {
      color: this.style.color,
      width: this.style.width,
      height: this.style.height,
      iconName: this.name ?? '',
    };
  }

  set data(data: IconData) {
    this.style.color = data.color ?? '';
    this.style.width = data.width ?? '20px';
    this.style.height = data.height ?? '20px';
    const name = data.iconName || data.iconPath;
    if (!name) {
      throw new Error('Misconfigured `iconName` or `iconPath`.');
    }
    this.name = name;
  }

  get name(): string | null {
    return this.getAttribute('name');
  }

  set name(name: string | null | undefined) {
    if (name === null || name === undefined) {
      this.removeAttribute('name');
    } else {
      this.setAttribute('name', name);
    }
  }

  attributeChangedCallback(_attribute: string, before: string | null, name: string | null): void {
    if (name === before) {
      return;
    }
    if (name === null) {
      this.#glyph.style.removeProperty('--icon-url');
    } else {
      this.#glyph.style.setProperty('--icon-url', imageOf(name));
    }
  }

  adoptedCallback(): void {
    adoptStyles(this.shadowRoot!, styles);
  }
}

customElements.define('rorezuvu-icon', Icon);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-icon': Icon;
  }
}

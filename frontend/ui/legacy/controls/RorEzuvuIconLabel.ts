/*
 * Shows an icon in front of a piece of text. The element owns one icon for its whole life, placed
 * in its shadow root ahead of a slot, so whatever children it is given appear after the icon.
 * Setting the data only passes new values to that icon.
 */
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';

export interface IconLabelData {
  iconName: string;
  color: string;
  width: string;
  height: string;
}

// Sits the icon on the line of the text beside it.
const BOTTOM_MARGIN_OF_HEIGHT: Record<string, string> = {'14px': '-2px', '20px': '2px'};

/** An icon followed by the text that the element holds. */
export class RorEzuvuIconLabel extends HTMLElement {
  readonly #icon = new Icon();

  constructor() {
    super();
    this.#icon.style.setProperty('margin-right', '4px');
    this.#icon.style.setProperty('vertical-align', 'baseline');
    const root = createShadowRootWithCoreStyles(this);
    root.appendChild(this.#icon);
    root.createChild('slot');
  }

  set data(data: IconLabelData) {
    this.#icon.data = data;
    // A height of 14px gives -2px and 20px gives 2px. Any other height has no entry and clears the
    // margin that a former height left.
    this.#icon.style.setProperty('margin-bottom', BOTTOM_MARGIN_OF_HEIGHT[data.height] ?? '');
  }
}

export function createIconLabel(options: {
  title?: string;
  iconName: string;
  color?: string;
  width?: string;
  height?: string;
}): RorEzuvuIconLabel {
  const label = new RorEzuvuIconLabel();
  // The title becomes an ordinary child, which the slot displays.
  if (options.title) {
    label.createChild('span').textContent = options.title;
  }
  label.data = {
    iconName: options.iconName,
    color: options.color ?? 'var(--icon-default)',
    width: options.width ?? '14px',
    height: options.height ?? '14px',
  };
  return label;
}

customElements.define('dt-icon-label', RorEzuvuIconLabel);

declare global {
  interface HTMLElementTagNameMap {
    'dt-icon-label': RorEzuvuIconLabel;
  }
}

/**
 * Turns attributes into inline styles, so that markup can lay itself out without a style sheet.
 * The constructors set default styles, and the browser then reports each observed attribute to
 * `attributeChangedCallback`, which overwrites or removes the matching property. The flex boxes
 * add alignment attributes to this and pass the others on to the base class.
 */
const SHORTHANDS = ['padding', 'margin', 'border', 'background', 'overflow'];

/** An element whose style stands in its attributes: `<x-hbox padding="4px" flex="auto">`. */
export class XElement extends HTMLElement {
  static readonly observedAttributes: readonly string[] = [
    'flex',
    ...['padding', 'margin', 'border'].flatMap(name => [
      name,
      ...['top', 'bottom', 'left', 'right'].map(side => `${name}-${side}`),
    ]),
    'overflow',
    'overflow-x',
    'overflow-y',
    'font-size',
    'color',
    'background',
    'background-color',
    'max-width',
    'max-height',
  ];

  attributeChangedCallback(name: string, _oldValue: string | null, newValue: string | null): void {
    if (name === 'flex') {
      // A single size becomes a fixed basis: `100px` gives `0 0 100px`. Keywords such as `auto`
      // and values with a blank such as `1 1 auto` are used as they stand.
      const isWholeValue = newValue !== null && (/^(initial|auto|none)$/.test(newValue) || newValue.includes(' '));
      this.style.setProperty('flex', newValue === null || isWholeValue ? newValue : `0 0 ${newValue}`);
      return;
    }
    // A null value, which stands for a removed attribute, removes the property.
    this.style.setProperty(name, newValue);
    const shorthand = name.split('-')[0];
    // Removing `padding-top` clears that side even where `padding="4px"` is still present, so the
    // shorthand is set again to give the side its 4px back.
    if (newValue === null && name !== shorthand && SHORTHANDS.includes(shorthand) && this.hasAttribute(shorthand)) {
      this.style.setProperty(shorthand, this.getAttribute(shorthand));
    }
  }
}

const ALIGNMENTS: Readonly<Record<string, string>> = {
  'x-start': 'flex-start',
  'x-center': 'center',
  'x-stretch': 'stretch',
  'x-baseline': 'baseline',
};

class XBox extends XElement {
  /**
   * The browser reads this list from the class being defined, so it has to repeat the inherited
   * names.
   */
  static override readonly observedAttributes = [
    ...XElement.observedAttributes,
    ...Object.keys(ALIGNMENTS),
    'justify-content',
  ];

  constructor(direction: 'row' | 'column') {
    super();
    this.style.cssText = `display: flex; flex-direction: ${direction}; justify-content: flex-start`;
  }

  override attributeChangedCallback(name: string, oldValue: string | null, newValue: string | null): void {
    // Only the presence of an alignment attribute counts, not its value: `x-center` gives
    // `align-items: center`.
    if (Object.hasOwn(ALIGNMENTS, name)) {
      this.style.setProperty('align-items', newValue === null ? null : ALIGNMENTS[name]);
    } else {
      super.attributeChangedCallback(name, oldValue, newValue);
    }
  }
}

/**
 * Makes a new class on each call, because a class can be registered for only one tag name.
 */
function styledElement(style: string): typeof XElement {
  return class extends XElement {
    constructor() {
      super();
      this.style.cssText = style;
    }
  };
}

customElements.define(
  'x-vbox',
  class extends XBox {
    constructor() {
      super('column');
    }
  },
);
customElements.define(
  'x-hbox',
  class extends XBox {
    constructor() {
      super('row');
    }
  },
);
// This isn't an `XBox`, so it doesn't react to the alignment attributes or `justify-content`.
customElements.define(
  'x-cbox',
  styledElement('display: flex; flex-direction: column; justify-content: center; align-items: center'),
);
customElements.define('x-div', styledElement('display: block'));
customElements.define('x-span', styledElement('display: inline'));
customElements.define('x-text', styledElement('display: inline; white-space: pre'));

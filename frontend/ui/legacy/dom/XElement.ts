/**
 * Defines the layout elements `x-vbox`, `x-hbox`, `x-cbox`, `x-div`, `x-span` and `x-text` as the
 * module loads. The browser reports changes of the observed attributes, and the callback writes
 * them to the inline style. Each tag's initial style goes in once, before the first attribute, so
 * that attributes override it.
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
  /** What every element of the kind begins with. */
  protected static readonly initialStyle: Partial<CSSStyleDeclaration> = {};

  #hasInitialStyle = false;

  /**
   * Not in the constructor, because an element created by the page must not have attributes yet, and a style is one.
   */
  #setInitialStyle(): void {
    if (!this.#hasInitialStyle) {
      // A second run, as after moving the element, would overwrite what attributes have set:
      // `justify-content="center"` on an `x-hbox` would fall back to 'flex-start'.
      this.#hasInitialStyle = true;
      Object.assign(this.style, (this.constructor as typeof XElement).initialStyle);
    }
  }

  connectedCallback(): void {
    this.#setInitialStyle();
  }

  attributeChangedCallback(name: string, _oldValue: string | null, newValue: string | null): void {
    this.#setInitialStyle();
    if (name === 'flex') {
      // A single size becomes the basis of an item that neither grows nor shrinks: '30px' turns
      // into '0 0 30px'. Keywords and values with a space are taken as they are.
      const isWholeValue = newValue !== null && (/^(initial|auto|none)$/.test(newValue) || newValue.includes(' '));
      this.style.setProperty('flex', newValue === null || isWholeValue ? newValue : `0 0 ${newValue}`);
      return;
    }
    this.style.setProperty(name, newValue);
    const shorthand = name.split('-')[0];
    // Removing the property of one side also removes what the shorthand had set there. With
    // `padding="4px"` and `padding-top="9px"`, dropping the latter must bring back 4px, so the
    // shorthand is written again.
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

abstract class XBox extends XElement {
  /**
   * This list hides the inherited one, so the base attributes have to be spread into it or they
   * would no longer be reported.
   */
  static override readonly observedAttributes = [
    ...XElement.observedAttributes,
    ...Object.keys(ALIGNMENTS),
    'justify-content',
  ];

  override attributeChangedCallback(name: string, oldValue: string | null, newValue: string | null): void {
    if (Object.hasOwn(ALIGNMENTS, name)) {
      // Presence decides, not the value: `x-center="yes"` centres just as `x-center=""` does.
      this.style.setProperty('align-items', newValue === null ? null : ALIGNMENTS[name]);
    } else {
      super.attributeChangedCallback(name, oldValue, newValue);
    }
  }
}

/**
 * A constructor can be registered for one tag only, so each call makes a subclass of its own,
 * which also carries the initial style.
 */
function define(name: string, base: abstract new () => XElement, initialStyle: Partial<CSSStyleDeclaration>): void {
  customElements.define(
    name,
    class extends base {
      static readonly initialStyle = initialStyle;
    },
  );
}

define('x-vbox', XBox, {display: 'flex', flexDirection: 'column', justifyContent: 'flex-start'});
define('x-hbox', XBox, {display: 'flex', flexDirection: 'row', justifyContent: 'flex-start'});
define('x-cbox', XElement, {
  display: 'flex',
  flexDirection: 'column',
  justifyContent: 'center',
  alignItems: 'center',
});
define('x-div', XElement, {display: 'block'});
define('x-span', XElement, {display: 'inline'});
define('x-text', XElement, {display: 'inline', whiteSpace: 'pre'});

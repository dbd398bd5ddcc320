// Markup with values between its pieces. Each use site parses its template once; every rendering copies the parsed tree
// and puts the values in.

export const textMarker = '{{template-text}}';
/**
 * The index keeps two markers in one tag apart, since an HTML parser drops an attribute whose name
 * occurs twice. It's all lower case because the parser lowers attribute names.
 */
export const attributeMarker = (index: number): string => `template-attribute${index}`;
/**
 * Has no global flag, with which test would carry a position over from one call to the next.
 */
const attributeMarkerPattern = /template-attribute\d+/;
const markerClass = (index: number): string => `template-class-${index}`;

type Bind =
  | {elementId: string}
  | {replaceNodeIndex: number}
  /** The name and the value of an attribute, split where values stand; `index` is that of the first value. */
  | {attr: {index: number; names: string[]; values: string[]}};

/**
 * Shared by all renderings. The position of a bind is also the number in the marker class of its
 * element.
 */
export interface Template {
  template: HTMLTemplateElement;
  binds: Bind[];
}

/**
 * The language passes the same strings array each time one literal is evaluated, so the array
 * itself can serve as the key.
 */
const templateCache = new Map<TemplateStringsArray, Template>();

/** Joins the pieces with a placeholder in each gap; what stands before it tells whether a gap lies inside a tag. */
function markup(strings: readonly string[]): string {
  let html = '';
  let insideText = true;
  for (const [index, piece] of strings.slice(0, -1).entries()) {
    html += piece;
    // Only what follows the last ">" counts. After '<p>' a gap lies in the text, after '<p
    // class="' inside the tag. A piece with neither bracket, such as the space between two
    // attribute values, keeps the state of the gap before.
    const close = piece.lastIndexOf('>');
    if (piece.indexOf('<', close + 1) !== -1) {
      insideText = false;
    } else if (close !== -1) {
      insideText = true;
    }
    html += insideText ? textMarker : attributeMarker(index);
  }
  return html + (strings.at(-1) ?? '');
}

function isElementOrAbsent(node: Node | null): boolean {
  return !node || node.nodeType === Node.ELEMENT_NODE;
}

/** Puts the values between the pieces. */
function fill(pieces: readonly string[], values: readonly unknown[], start: number): string {
  // Without a start value, reduce begins at index 1 with the first piece as its text. The pieces
  // 'row ', ' ' and '' with the values 'selected' and 'last' give 'row selected last'; a single
  // piece comes back unchanged.
  return pieces.reduce((text, piece, index) => text + values[start + index - 1] + piece);
}

/**
 * The outcome of one rendering: its root and the elements named in the template. The method build
 * parses at every call, cached once per literal, and both leave the filling in to render.
 */
export class Fragment {
  readonly #element: Node | undefined;
  readonly #elementsById = new Map<string, Element>();

  constructor(element?: Node) {
    this.#element = element;
  }

  /** The only top-level node, or the whole document fragment when there are several. */
  element(): Element {
    return this.#element as Element;
  }

  /** The element that the template names with the attribute "$". */
  $(elementId: string): Element | undefined {
    return this.#elementsById.get(elementId);
  }

  static build(strings: TemplateStringsArray, ...values: unknown[]): Fragment {
    return Fragment.render(Fragment.template(strings), values);
  }

  static cached(strings: TemplateStringsArray, ...values: unknown[]): Fragment {
    let template = templateCache.get(strings);
    if (!template) {
      template = Fragment.template(strings);
      templateCache.set(strings, template);
    }
    return Fragment.render(template, values);
  }

  /**
   * Walks the parsed tree once in document order and numbers the values as their markers turn up,
   * which is the order in which the caller passes them.
   */
  static template(strings: readonly string[]): Template {
    const template = document.createElement('template');
    template.innerHTML = markup(strings);
    const binds: Bind[] = [];
    const markedNodes: Element[] = [];
    const emptyNodes: Text[] = [];
    let valueIndex = 0;
    const addBind = (node: Element, bind: Bind): void => {
      binds.push(bind);
      markedNodes.push(node);
    };

    const bindAttributes = (element: Element): void => {
      const elementId = element.getAttribute('$');
      if (elementId !== null) {
        addBind(element, {elementId});
        element.removeAttribute('$');
      }
      // Iterates over a copy, because the attribute list is live and removing an entry would make
      // the loop skip the next.
      for (const {name, value} of [...element.attributes]) {
        if (!attributeMarkerPattern.test(name) && !attributeMarkerPattern.test(value)) {
          continue;
        }
        const names = name.split(attributeMarkerPattern);
        const values = value.split(attributeMarkerPattern);
        addBind(element, {attr: {index: valueIndex, names, values}});
        // A string with n markers splits into n + 1 pieces. An attribute class="row ${a} ${b}" has
        // 1 name piece and 3 value pieces, so 1 + 3 - 2 = 2 values are used up.
        valueIndex += names.length + values.length - 2;
        element.removeAttribute(name);
      }
    };

    const bindText = (node: Text): void => {
      const texts = node.data.split(textMarker);
      // The node keeps the text after the last marker; the rest goes in front of it, where the
      // walker has already passed. For "x", a marker and "y" the result is "x", a span and "y".
      node.data = texts.pop() ?? '';
      for (const text of texts) {
        const placeholder = document.createElement('span');
        node.before(...(text ? [text] : []), placeholder);
        addBind(placeholder, {replaceNodeIndex: valueIndex++});
      }
    };

    const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      if (node.nodeType === Node.ELEMENT_NODE) {
        bindAttributes(node as Element);
        continue;
      }
      const text = node as Text;
      if (text.data.includes(textMarker)) {
        bindText(text);
      }
      // White space counts as layout only between elements, a value's placeholder span included.
      // Next to a text it separates words and stays.
      if (!text.data.trim() && isElementOrAbsent(text.previousSibling) && isElementOrAbsent(text.nextSibling)) {
        emptyNodes.push(text);
      }
    }

    for (const [index, node] of markedNodes.entries()) {
      // An element with several binds gets one class for each.
      node.classList.add(markerClass(index));
    }
    // Removed only after the walk, since the walker couldn't go on from a node that has left the
    // tree.
    for (const node of emptyNodes) {
      node.remove();
    }
    return {template, binds};
  }

  static render({template, binds}: Template, values: readonly unknown[]): Fragment {
    const content = document.importNode(template.content, true);
    const result = new Fragment(
      content.childNodes.length > 1 ? content : ((content.firstChild as Node | null) ?? undefined),
    );
    // Every bound element is found and unmarked before any value goes in. A filled-in class
    // attribute would overwrite the markers, and inserted nodes would change the tree that is
    // searched.
    const boundElements = binds.map((_bind, index) => {
      const element = content.querySelector(`.${markerClass(index)}`) as Element;
      element.classList.remove(markerClass(index));
      if (!element.classList.length) {
        element.removeAttribute('class');
      }
      return element;
    });

    for (const [bindIndex, bind] of binds.entries()) {
      const element = boundElements[bindIndex]!;
      if ('elementId' in bind) {
        result.#elementsById.set(bind.elementId, element);
      } else if ('replaceNodeIndex' in bind) {
        element.replaceWith(Fragment.nodeForValue(values[bind.replaceNodeIndex]));
      } else if ('attr' in bind) {
        const {index, names, values: pieces} = bind.attr;
        const value = values[index];
        // A function that stands alone in a tag, as in <p ${f}>, splits into two empty name pieces
        // and one value piece. It is called in its turn, before the values after it are put in.
        if (names.length === 2 && pieces.length === 1 && typeof value === 'function') {
          value(element);
          continue;
        }
        const name = fill(names, values, index);
        // An empty name leaves the attribute out, so a value of 'hidden' or '' can switch one on
        // or off.
        if (name) {
          // Values in the name come before those in the value. With a fixed name the second fill
          // starts at index itself, with one marker in the name at index + 1.
          element.setAttribute(name, fill(pieces, values, index + names.length - 1));
        }
      } else {
        throw new Error('Unexpected bind');
      }
    }
    return result;
  }

  /** Texts stay texts: no value is read as markup. */
  static nodeForValue(value: unknown): Node {
    if (value instanceof Node) {
      // The node itself goes in, not a copy, so it leaves any place it had before.
      return value;
    }
    if (value instanceof Fragment) {
      return value.element();
    }
    if (Array.isArray(value)) {
      // An empty array gives an empty fragment, and its placeholder vanishes without a trace.
      const node = document.createDocumentFragment();
      for (const item of value) {
        node.appendChild(Fragment.nodeForValue(item));
      }
      return node;
    }
    // Null and undefined show up as those words; an empty string shows nothing.
    return document.createTextNode(String(value));
  }
}

/**
 * Returns the root alone, so a caller who needs the elements named with "$" has to use
 * Fragment.build or Fragment.cached.
 */
export function html(strings: TemplateStringsArray, ...values: unknown[]): Element {
  return Fragment.cached(strings, ...values).element();
}

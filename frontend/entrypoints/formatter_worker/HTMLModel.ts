/*
 * Turns an HTML text into two views of the same offsets: a flat list of tokens, read through a
 * cursor, and a tree of elements with their tags. The constructor does all the work. #build()
 * tokenizes and joins pieces of text, #addToken() gathers the tokens of a tag in a small state
 * machine, and a finished tag opens or closes elements on a stack. Scripts and style sheets
 * interrupt the tokenizer, which starts again at their end tag. Elements left open are closed at
 * the end, so each has both tags when the constructor returns.
 */
import {AbortTokenization, createTokenizer} from './createTokenizer.ts';

export class HTMLToken {
  value: string;
  /** The names of its styles; text has none. */
  type: ReadonlySet<string>;
  readonly startOffset: number;
  /**
   * Moves, like the value and the type, while #build() joins following tokens to this one.
   */
  endOffset: number;

  constructor(value: string, type: ReadonlySet<string>, startOffset: number, endOffset: number) {
    this.value = value;
    this.type = type;
    this.startOffset = startOffset;
    this.endOffset = endOffset;
  }
}

export interface HTMLTag {
  /**
   * In lower case, like the names of the attributes. The values of attributes are unchanged and include their quotes.
   */
  name: string;
  startOffset: number;
  endOffset: number;
  attributes: ReadonlyMap<string, string>;
  isOpenTag: boolean;
  selfClosingTag: boolean;
}

export class HTMLModelElement {
  readonly name: string;
  readonly children: HTMLModelElement[] = [];
  parent: HTMLModelElement | null = null;
  readonly openTag: HTMLTag | null;
  /**
   * Null while the element is on the stack of open elements.
   */
  closeTag: HTMLTag | null = null;

  constructor(openTag: HTMLTag) {
    this.name = openTag.name;
    this.openTag = openTag;
  }
}

const VOID_ELEMENTS = new Set(
  'area base br col command embed hr img input keygen link meta param source track wbr'.split(' '),
);

/** Which open tags end an element that was left open. */
const CLOSED_BY: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  [
    ['head', 'body'],
    ['li', 'li'],
    ['dt dd', 'dt dd'],
    [
      'p',
      'address article aside blockquote div dl fieldset footer form h1 h2 h3 h4 h5 h6 header hgroup hr main nav ol p pre section table ul',
    ],
    ['rb rt rp', 'rb rt rtc rp'],
    ['rtc', 'rb rtc rp'],
    ['optgroup', 'optgroup'],
    ['option', 'option optgroup'],
    ['colgroup', 'colgroup'],
    ['thead tbody', 'tbody tfoot'],
    ['tfoot', 'tbody'],
    ['tr', 'tr'],
    ['td th', 'td th'],
  ].flatMap(([names, tags]) => names.split(' ').map(name => [name, new Set(tags.split(' '))] as const)),
);

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map();

/**
 * An end that the text doesn't spell out. It has no width, so that no token falls into it.
 */
const emptyCloseTag = (name: string, offset: number): HTMLTag => ({
  name,
  startOffset: offset,
  endOffset: offset,
  attributes: NO_ATTRIBUTES,
  isOpenTag: false,
  selfClosingTag: false,
});

const isRaw = ({name}: HTMLModelElement) => name === 'script' || name === 'style';

type TagState = 'Initial' | 'Tag' | 'AttributeName' | 'AttributeValue';

const NO_STYLES: ReadonlySet<string> = new Set();
/**
 * Shared by all models and keyed by the whole style string. A set must not be changed, since many
 * tokens point to it.
 */
const styleSets = new Map<string, ReadonlySet<string>>();

/** The sets are shared, because documents have many tokens but few styles. */
function styleSet(style: string | null): ReadonlySet<string> {
  if (!style) {
    return NO_STYLES;
  }
  const known = styleSets.get(style);
  if (known) {
    return known;
  }
  const names = new Set(style.split(' '));
  styleSets.set(style, names);
  return names;
}

/** The tokens of a document and the tree of its elements. What scripts and style sheets hold is one token each. */
export class HTMLModel {
  readonly #text: string;
  /**
   * The open elements, the innermost last. The root is never taken off, which is why the type
   * promises at least one.
   */
  readonly #stack: [HTMLModelElement, ...HTMLModelElement[]];
  readonly #tokens: HTMLToken[] = [];
  #tokenIndex = 0;
  #state: TagState = 'Initial';
  #tagName = '';
  #tagStart = 0;
  #isOpenTag = false;
  #attributes = new Map<string, string>();
  #attributeName = '';

  constructor(text: string) {
    this.#text = text;
    // The root spans the whole text with two tags of no width, so it can be treated like other
    // elements.
    const document = new HTMLModelElement({...emptyCloseTag('document', 0), isOpenTag: true});
    document.closeTag = emptyCloseTag('document', text.length);
    this.#stack = [document];
    this.#build();
  }

  peekToken(): HTMLToken | null {
    return this.#tokens[this.#tokenIndex] ?? null;
  }

  nextToken(): HTMLToken | null {
    return this.#tokens[this.#tokenIndex++] ?? null;
  }

  document(): HTMLModelElement {
    return this.#stack[0];
  }

  #innermost(): HTMLModelElement {
    return this.#stack.at(-1)!;
  }

  #build(): void {
    const text = this.#text;
    const tokenize = createTokenizer('text/html');
    let position = 0;
    // Each round tokenizes up to the end of the text or up to the content of a script or style
    // element, which is then added in one piece.
    while (true) {
      const offset = position;
      /** The last token, which the next ones may still extend. */
      let held: HTMLToken | null = null;
      tokenize(text.slice(offset), (value, style, start, end) => {
        const token = new HTMLToken(value, styleSet(style), offset + start, offset + end);
        // Offsets from the tokenizer count from the start of the slice, those of tokens from the
        // start of the text.
        position = token.endOffset;
        if (held && joins(held, token)) {
          // "a ", "&amp;" and " b" arrive as three tokens and become the single token "a &amp; b".
          held.value += value;
          held.endOffset = position;
          // The style of a reference lets the text behind it join as well. A slash must not
          // replace the style "string", by which #addToken() recognizes the value.
          held.type = isSlashOfValue(token) ? held.type : token.type;
          return undefined;
        }
        if (held) {
          this.#addToken(held);
          held = null;
        }
        // Not added yet, because #addToken() has to see the complete value of an attribute.
        if (isText(token) || isExactly(token, 'string')) {
          held = token;
          return undefined;
        }
        this.#addToken(token);
        const element = this.#innermost();
        // True just when the token added above was the end of the open tag. What follows isn't
        // HTML and must not reach this tokenizer.
        return isRaw(element) && element.openTag?.endOffset === position ? AbortTokenization : undefined;
      });
      if (held) {
        this.#addToken(held);
      }
      const element = this.#innermost();
      if (position >= text.length) {
        break;
      }
      // The next round begins with the end tag, which closes the element in the usual way. Without
      // an end tag, the content runs to the end of the text.
      position = this.#findEndOfRawText(element.name, position);
      const start = element.openTag!.endOffset;
      this.#tokens.push(new HTMLToken(text.slice(start, position), NO_STYLES, start, position));
    }
    // Elements still open end with the text. The root has its close tag already.
    while (this.#stack.length > 1) {
      this.#closeInnermost(emptyCloseTag(this.#innermost().name, text.length));
    }
  }

  #findEndOfRawText(name: string, from: number): number {
    const endTag = new RegExp(`</${name}`, 'gi');
    endTag.lastIndex = from;
    return endTag.exec(this.#text)?.index ?? this.#text.length;
  }

  /**
   * Follows a tag from its opening bracket to its closing one. For type="module" the states are
   * Tag, AttributeName at the name, AttributeValue at the equals sign and Tag again at the value.
   * Tokens outside of tags are just stored.
   */
  #addToken(token: HTMLToken): void {
    this.#tokens.push(token);
    const {value} = token;
    const isBracket = hasStyle(token, 'bracket');
    if (this.#state === 'Initial') {
      if (isBracket && (value === '<' || value === '</')) {
        this.#tagName = '';
        this.#tagStart = token.startOffset;
        this.#isOpenTag = value === '<';
        this.#attributes = new Map();
        this.#state = 'Tag';
      }
    } else if (isBracket && (value === '>' || value === '/>')) {
      this.#state = 'Initial';
      this.#finishTag(token);
    } else if (this.#state === 'AttributeValue') {
      if (hasStyle(token, 'string')) {
        this.#attributes.set(this.#attributeName, value);
        this.#state = 'Tag';
      }
    } else if (hasStyle(token, 'attribute')) {
      this.#attributeName = value.trim().toLowerCase();
      // Recorded before a value is seen, so that an attribute without one, such as disabled, is
      // known too. A value replaces this entry.
      this.#attributes.set(this.#attributeName, '');
      this.#state = 'AttributeName';
    } else if (this.#state === 'AttributeName') {
      if (!token.type.size && value === '=') {
        this.#state = 'AttributeValue';
      }
    } else if (hasStyle(token, 'tag') && !isBracket) {
      this.#tagName = value.trim().toLowerCase();
    }
  }

  #finishTag({value, endOffset}: HTMLToken): void {
    const tag: HTMLTag = {
      name: this.#tagName,
      startOffset: this.#tagStart,
      endOffset,
      attributes: this.#attributes,
      isOpenTag: this.#isOpenTag,
      selfClosingTag: value === '/>' || VOID_ELEMENTS.has(this.#tagName),
    };
    if (tag.isOpenTag) {
      this.#open(tag);
    } else {
      this.#close(tag);
    }
  }

  #open(tag: HTMLTag): void {
    const {name, openTag} = this.#innermost();
    // A void or self-closing element stays on the stack until another tag arrives. It ends where
    // its own tag ended, so the new element becomes its sibling and not its child.
    if (this.#stack.length > 1 && openTag?.selfClosingTag) {
      this.#closeInnermost(emptyCloseTag(name, openTag.endOffset));
    } else if (CLOSED_BY.get(name)?.has(tag.name)) {
      // A second li ends the first one right where its own tag starts.
      this.#closeInnermost(emptyCloseTag(name, tag.startOffset));
    }
    const element = new HTMLModelElement(tag);
    element.parent = this.#innermost();
    element.parent.children.push(element);
    this.#stack.push(element);
  }

  /**
   * Inner elements that were left open end where this tag starts: the close tag of a div first
   * ends a p that is still open in it.
   */
  #close(tag: HTMLTag): void {
    while (this.#stack.length > 1 && this.#innermost().name !== tag.name) {
      this.#closeInnermost(emptyCloseTag(this.#innermost().name, tag.startOffset));
    }
    if (this.#stack.length > 1) {
      this.#closeInnermost(tag);
    }
  }

  #closeInnermost(closeTag: HTMLTag): void {
    this.#innermost().closeTag = closeTag;
    this.#stack.pop();
  }
}

/**
 * Accepts the style "attribute" as well as "xml-attribute", whereas isExactly() wants the plain
 * name and no other style beside it.
 */
export const hasStyle = ({type}: HTMLToken, name: string): boolean => type.has(name) || type.has(`xml-${name}`);

const isExactly = ({type}: HTMLToken, name: string) => type.size === 1 && type.has(name);

/** A reference such as "&amp;", or an "&" that stands for itself, belongs to the text around it. */
const isReference = (token: HTMLToken) =>
  isExactly(token, 'atom') || (isExactly(token, 'error') && token.value[0] === '&');

const isText = (token: HTMLToken) => !token.type.size || isReference(token);

/** A value without quotes may end with slashes, which are read as names of attributes. */
const isSlashOfValue = (token: HTMLToken) => token.value === '/' && isExactly(token, 'attribute');

/** The held token has the style of what it ends with. */
const joins = (held: HTMLToken, token: HTMLToken) =>
  isExactly(held, 'string')
    ? isSlashOfValue(token)
    : isReference(token)
      ? held.value.trim() !== ''
      : !token.type.size && held.type.size > 0;

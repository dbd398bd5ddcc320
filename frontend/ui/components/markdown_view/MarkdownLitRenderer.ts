/*
 * Turns the tokens of the markdown parser into lit templates. `renderToken` is the way in: it asks
 * `templateForToken` for a template, which renders nested tokens through `renderToken` again, so
 * an unknown type at any depth makes the whole rendering throw. Elements get the classes
 * registered for their token type at the moment of rendering; changing the classes later has no
 * effect until the tokens are rendered again.
 */
import type {Token, Tokens} from 'marked';
import {Directives, html, nothing} from '#ui/lit/lit.ts';
import './CodeBlock.ts';
import './MarkdownImage.ts';
import './MarkdownLink.ts';

/** What stands for a token in a template. */
export type Rendering = unknown;

/** A class for the elements of a token type. */
export type CustomClasses = Record<string, string>;

const REFERENCES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
};

/** Renders the texts that come with the frontend. A token that it doesn't know is a mistake in them. */
export class MarkdownLitRenderer {
  /**
   * Class names by token type. As sets they let several classes stand for one type, and adding the
   * same class twice changes nothing.
   */
  readonly #customClasses = new Map<string, Set<string>>();

  addCustomClasses(customClasses: CustomClasses): void {
    for (const [type, className] of Object.entries(customClasses)) {
      const classes = this.#customClasses.get(type) ?? new Set();
      this.#customClasses.set(type, classes.add(className));
    }
  }

  removeCustomClasses(customClasses: CustomClasses): void {
    for (const [type, className] of Object.entries(customClasses)) {
      // Additions aren't counted: one removal drops the class, however often it was added.
      this.#customClasses.get(type)?.delete(className);
    }
  }

  customClassMapForToken(type: string): Rendering {
    const classes = this.#customClasses.get(type) ?? [];
    return Directives.classMap(Object.fromEntries(Array.from(classes, className => [className, true])));
  }

  renderToken(token: Token): Rendering {
    const template = this.templateForToken(token);
    // Only null means unknown. A `space` token gives `nothing`, which is a value of its own and
    // passes this test.
    if (template === null) {
      throw new Error(`Markdown token type '${token.type}' not supported.`);
    }
    return template;
  }

  renderChildTokens(token: Token): Rendering[] {
    // Stricter than `renderText`: a container without child tokens is an error here, not a reason
    // to fall back to its text.
    if (!('tokens' in token) || !token.tokens) {
      throw new Error('Tokens not found');
    }
    return token.tokens.map(child => this.renderToken(child));
  }

  /** The parser gives running text and code spans with these characters escaped. */
  unescape(text: string): string {
    // One pass, so that each reference is resolved once: `&amp;lt;` becomes `&lt;` and not `<`.
    // The result is plain text, which lit inserts as text and not as markup.
    return text.replace(/&(?:amp|lt|gt|quot|#39);/g, reference => REFERENCES[reference]);
  }

  renderText(token: Token): Rendering {
    // A text token can have tokens of its own, as in a list item with emphasis. Its `text` would
    // then still hold the markdown signs, so the children go first.
    if ('tokens' in token && token.tokens) {
      return this.renderChildTokens(token);
    }
    return this.unescape('text' in token ? token.text : '');
  }

  renderHeading(token: Tokens.Heading): Rendering {
    const classes = this.customClassMapForToken('heading');
    const text = this.renderText(token);
    switch (token.depth) {
      case 1:
        return html`<h1 class=${classes}>${text}</h1>`;
      case 2:
        return html`<h2 class=${classes}>${text}</h2>`;
      case 3:
        return html`<h3 class=${classes}>${text}</h3>`;
      case 4:
        return html`<h4 class=${classes}>${text}</h4>`;
      case 5:
        return html`<h5 class=${classes}>${text}</h5>`;
      // Depth 6, and whatever else might come, ends up here.
      default:
        return html`<h6 class=${classes}>${text}</h6>`;
    }
  }

  /** The parser gives the text of a block as it was written: what looks escaped in it belongs to the code. */
  renderCodeBlock(token: Tokens.Code): Rendering {
    return html`<rorezuvu-code-block
      class=${this.customClassMapForToken('code')}
      .code=${token.text}
      .codeLang=${token.lang || ''}
    ></rorezuvu-code-block>`;
  }

  /** Null for a type that it doesn't know. */
  templateForToken(token: Token): Rendering {
    // A function, so that types without an element of their own, such as `space`, build no class
    // map.
    const classes = () => this.customClassMapForToken(token.type);
    switch (token.type) {
      case 'paragraph':
        return html`<p class=${classes()}>${this.renderChildTokens(token)}</p>`;
      case 'list':
        return html`<ul class=${classes()}>${(token as Tokens.List).items.map(item => this.renderToken(item))}</ul>`;
      case 'list_item':
        return html`<li class=${classes()}>${this.renderChildTokens(token)}</li>`;
      case 'text':
        return this.renderText(token);
      case 'codespan':
        return html`<code class=${classes()}>${this.unescape(token.text)}</code>`;
      case 'code':
        return this.renderCodeBlock(token as Tokens.Code);
      case 'space':
        return nothing;
      case 'link':
        // The children of a link aren't rendered: its label goes to the element as the plain
        // string in `text`.
        return html`<rorezuvu-markdown-link
          class=${classes()}
          .data=${{key: token.href, title: token.text}}
        ></rorezuvu-markdown-link>`;
      case 'image':
        return html`<rorezuvu-markdown-image
          class=${classes()}
          .data=${{key: token.href, title: token.text}}
        ></rorezuvu-markdown-image>`;
      case 'heading':
        return this.renderHeading(token as Tokens.Heading);
      case 'strong':
        return html`<strong class=${classes()}>${this.renderText(token)}</strong>`;
      case 'em':
        return html`<em class=${classes()}>${this.renderText(token)}</em>`;
      default:
        return null;
    }
  }
}

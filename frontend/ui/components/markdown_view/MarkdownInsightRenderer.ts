import type {Token, Tokens} from 'marked';
import {html} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {MarkdownLitRenderer, type Rendering} from './MarkdownLitRenderer.ts';

/**
 * Renders the answers of an AI service. Links in them are mere text, code is marked as generated, and what is not known
 * is shown as it was written.
 */
export class MarkdownInsightRenderer extends MarkdownLitRenderer {
  readonly #citationClickHandler: (index: number) => void;

  constructor(citationClickHandler: (index: number) => void = () => {}) {
    super();
    this.#citationClickHandler = citationClickHandler;
    this.addCustomClasses({heading: 'insight'});
  }

  override renderToken(token: Token): Rendering {
    return this.templateForToken(token) ?? token.raw;
  }

  /** Null for an address that is none of the web. */
  sanitizeUrl(maybeUrl: string): string | null {
    const url = URL.parse(maybeUrl);
    return url && (url.protocol === 'https:' || url.protocol === 'http:') ? url.toString() : null;
  }

  /** The key of a language for code blocks, guessed where the token doesn't tell it. */
  detectCodeLanguage({lang, text}: Tokens.Code): string {
    if (lang) {
      return lang;
    }
    // Checked first, because a script may contain lines such as "try {".
    if (/^(?:var|const|let|function|async|import)\s/.test(text)) {
      return 'js';
    }
    return /^[.#]?[\w:[\]="'.-]+ ?\{/m.test(text) || text.startsWith('@import') ? 'css' : '';
  }

  override renderCodeBlock(token: Tokens.Code): Rendering {
    return html`<rorezuvu-code-block
      class=${this.customClassMapForToken('code')}
      .code=${token.text}
      .codeLang=${this.detectCodeLanguage(token)}
      .displayNotice=${true}
    ></rorezuvu-code-block>`;
  }

  override templateForToken(token: Token): Rendering {
    switch (token.type) {
      case 'link':
      case 'image':
        return this.sanitizeUrl(token.href) ? token.text || token.href : null;
      case 'citation':
        return this.#renderCitation(token as Tokens.Generic);
      default:
        return super.templateForToken(token);
    }
  }

  #renderCitation({linkText}: Tokens.Generic): Rendering {
    const jslog = VisualLogging.link('inline-citation').track({click: true});
    return html`<sup
      ><button
        class="citation"
        jslog=${jslog}
        @click=${() => this.#citationClickHandler(Number(linkText))}
      >[${linkText}]</button></sup>`;
  }
}

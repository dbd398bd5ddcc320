import {lexer, type Token, type Tokens} from 'marked';
import {MarkdownInsightRenderer} from '#ui/components/markdown_view/MarkdownInsightRenderer.ts';
import type {Rendering} from '#ui/components/markdown_view/MarkdownLitRenderer.ts';
import '#ui/components/markdown_view/MarkdownView.ts';
import {Directives, html} from '#ui/lit/lit.ts';

/** The service writes the language "css" in the first line of the code instead of after the fence. */
class MarkdownRendererWithCodeBlock extends MarkdownInsightRenderer {
  override templateForToken(token: Token): Rendering {
    if (token.type === 'code') {
      const [firstLine, ...lines] = (token as Tokens.Code).text.split('\n');
      if (firstLine.trim() === 'css') {
        return super.templateForToken({...token, lang: 'css', text: lines.join('\n')} as Tokens.Code);
      }
    }
    return super.templateForToken(token);
  }
}

/** Shows invalid markdown as plain text. An unchanged text is parsed only once. */
export const renderMarkdown = (text: string, animationEnabled = false): unknown =>
  Directives.guard([text, animationEnabled], () => {
    const renderer = new MarkdownRendererWithCodeBlock();
    try {
      const tokens = lexer(text);
      for (const token of tokens) {
        renderer.renderToken(token);
      }
      return html`<rorezuvu-markdown-view .data=${{tokens, renderer, animationEnabled}}></rorezuvu-markdown-view>`;
    } catch {
      return text;
    }
  });

/*
 * Renders URLs, strings and binary operations inside a CSS value. A URL becomes a link with an
 * image preview, a string keeps its source text and shows the unescaped form as its title, and an
 * operation renders its operands one by one.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as ASTUtils from '#core/sdk/css/ASTUtils.ts';
import {BinOpMatch, StringMatch, URLMatch} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import type {CSSRule} from '#core/sdk/css/CSSRule.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ImagePreviewPopover} from '#panels/elements/ImagePreviewPopover.ts';
import {unescapeCssString} from '#panels/elements/styles/cssText.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import type {RenderingContext} from './Renderer.ts';
import {adoptControls, Renderer, rendererBase, setSourceText, span} from './Renderer.ts';

const MAX_SHOWN_URL_LENGTH = 150;

export class URLRenderer extends rendererBase<URLMatch, {rule: CSSRule | null; node: DOMNode | null}>(URLMatch) {
  render(match: URLMatch): Node[] {
    const text = unescapeCssString(match.url);
    const base = this.host.rule?.resourceURL();
    // A relative URL resolves against the rule's resource if there is one: with a sheet at
    // `/css/main.css`, `img/a.png` becomes `/css/img/a.png`. Otherwise the node resolves it, and
    // as a last resort the text is used unchanged.
    const url = (base ? ParsedURL.completeURL(base, text) : this.host.node?.resolveURL(text)) || text;
    const link = Linkifier.linkifyURL(url, {
      text,
      maxLength: MAX_SHOWN_URL_LENGTH,
      showColumnNumber: false,
      inlineFrameIndex: 0,
    });
    // A press on the link must not start an edit, which would remove the link before the click.
    link.addEventListener('mousedown', event => event.consume());
    const element = span('url(', ImagePreviewPopover.setImageUrl(link, url), ')');
    element.className = 'url-value';
    // The link shows the unescaped and possibly shortened URL, so the element also records the
    // text as written.
    return [setSourceText(element, match.text)];
  }
}

export class StringRenderer extends rendererBase(StringMatch) {
  render({text}: StringMatch): Node[] {
    const element = span(text);
    element.title = unescapeCssString(text);
    return [element];
  }
}

export class BinOpRenderer extends rendererBase(BinOpMatch) {
  render({node}: BinOpMatch, context: RenderingContext): Node[] {
    const parts = ASTUtils.children(node).map(child =>
      span(...adoptControls(context, Renderer.render(child, context))),
    );
    // Puts a space before each part but the first: `1px + 2px` has three parts and gets two
    // spaces.
    return parts.flatMap((part, index) => (index ? [document.createTextNode(' '), part] : [part]));
  }
}

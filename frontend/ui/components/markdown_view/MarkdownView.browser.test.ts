/*
 * Tests the markdown renderers and the view in a browser. The renderers are checked by comparing
 * cleaned-up markup of what the real parser reads, the view by the classes its blocks carry while
 * the test itself ends one animation after another. The links map is shared module state, to which
 * the setup adds the key `help`.
 */
import {Lexer, type Token} from 'marked';
import {beforeEach, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {MarkdownInsightRenderer} from './MarkdownInsightRenderer.ts';
import {markdownLinks} from './MarkdownLinksMap.ts';
import {MarkdownLitRenderer} from './MarkdownLitRenderer.ts';
import {MarkdownView} from './MarkdownView.ts';

beforeEach(() => {
  setUpPage();
  document.body.replaceChildren();
  markdownLinks.set('help', 'https://docs.example/help');
});

/** The markup without what the template library leaves in it. */
function markup(markdown: string, renderer: MarkdownLitRenderer): string {
  const box = document.createElement('div');
  render(html`${new Lexer().lex(markdown).map(token => renderer.renderToken(token))}`, box);
  // Takes out comments, `class` and `jslog` attributes and the white space around line breaks, so
  // that the expected strings hold just elements and text.
  return box.innerHTML.replace(/<!--.*?-->| (?:class|jslog)="[^"]*"|\s*\n\s*/g, '');
}

// `innerHTML` escapes text again. In the code span, `&lt;` was written literally and must stay so,
// hence `&amp;lt;` in the markup; had it been unescaped twice, `&lt;` would stand there. A
// numbered list is expected as `ul`.
it.each([
  ['1. a\n2. *b*', '<ul><li>a</li><li><em>b</em></li></ul>'],
  ['a **b** & "c" &lt;d>', '<p>a <strong>b</strong> &amp; "c" &lt;d&gt;</p>'],
  ['`<a> &lt; &amp;lt;`', '<p><code>&lt;a&gt; &amp;lt; &amp;amp;lt;</code></p>'],
  ['## a\n\n###### b', '<h2>a</h2><h6>b</h6>'],
  ['[a](help)', '<p><rorezuvu-markdown-link></rorezuvu-markdown-link></p>'],
])('renders %j', (markdown, expected) => {
  expect(markup(markdown, new MarkdownLitRenderer())).toBe(expected);
});

it('refuses what the own texts may not hold', () => {
  const renderer = new MarkdownLitRenderer();
  expect(() => markup('> a', renderer)).toThrow("Markdown token type 'blockquote' not supported.");
  expect(() => markup('[a](https://evil.example/)', renderer)).toThrow(
    /^Markdown link with key 'https:\/\/evil.example\/'/,
  );
  expect(() => markup('![a](b)', renderer)).toThrow("Markdown image with key 'b' is not available");
  // Built by hand, because the parser gives its paragraphs a list of child tokens.
  expect(() => renderer.renderToken({type: 'paragraph', raw: 'a', text: 'a'} as Token)).toThrow('Tokens not found');
});

// Where the base renderer throws, this one is expected to show text: the label of a link, the
// address of an image without a label, or the source of a block quote.
it.each([
  ['[a](https://evil.example/) [b](javascript:c)', '<p>a [b](javascript:c)</p>'],
  ['![](http://a.example/b.png)', '<p>http://a.example/b.png</p>'],
  ['> a', '&gt; a'],
])('renders %j of an answer', (markdown, expected) => {
  expect(markup(markdown, new MarkdownInsightRenderer())).toBe(expected);
});

it('tells which source of an answer was clicked', () => {
  const handler = vi.fn();
  const box = document.createElement('div');
  // The number is a string in the token, but the handler is expected to get the number 2.
  const token = {type: 'citation', raw: '[^2]', linkText: '2'} as Token;
  render(html`${new MarkdownInsightRenderer(handler).renderToken(token)}`, box);
  const button = box.querySelector<HTMLElement>('sup > button.citation')!;
  expect(button.textContent).toBe('[2]');
  button.click();
  expect(handler).toHaveBeenCalledWith(2);
});

// A given language wins over what the code looks like, as the last row shows: CSS marked as
// `python` stays `python`. Code that resembles nothing known gives an empty string.
it.each([
  ['const a = {\n};\ntry {\n}', '', 'js'],
  ['.a {\n}', '', 'css'],
  ['@import "a";', '', 'css'],
  ['a b', '', ''],
  ['.a {\n}', 'python', 'python'],
])('takes the code %j in %j for %j', (text, lang, expected) => {
  expect(new MarkdownInsightRenderer().detectCodeLanguage({type: 'code', raw: text, text, lang})).toBe(expected);
});

it('shows one block after another, also those that come meanwhile, until it is told to show all', async () => {
  const view = new MarkdownView();
  document.body.append(view);
  // The test says when an animation ends.
  const paused = new CSSStyleSheet();
  paused.replaceSync('.animating { animation-play-state: paused !important }');
  // A paused animation never ends by itself, so blocks advance only when `endAnimation` sends the
  // event.
  view.shadowRoot!.adoptedStyleSheets.push(paused);
  const show = async (markdown: string, animationEnabled: boolean) => {
    view.data = {tokens: new Lexer().lex(markdown), animationEnabled};
    // Setting `data` merely schedules a render, so the blocks can be looked at only after the
    // coordinator is done.
    await RenderCoordinator.done();
  };
  const blocks = () => Array.from(view.shadowRoot!.querySelectorAll('.message > *'), block => block.className.trim());
  const endAnimation = () => view.shadowRoot!.querySelector('.animating')!.dispatchEvent(new Event('animationend'));

  await show('a\n\nb', true);
  // The blank line between the paragraphs is a token too but renders nothing, which leaves two
  // blocks.
  expect(blocks()).toEqual(['animating', 'pending']);
  endAnimation();
  expect(blocks()).toEqual(['', 'animating']);
  // What was a paragraph turns out to be a heading.
  await show('a\n\n# b\n\nc', true);
  // The heading is a new element, so it starts as pending and, with no block animating any more,
  // is picked in the same render. The finished first block must not become pending again.
  expect(blocks()).toEqual(['', 'animating', 'pending']);
  await show('a\n\n# b\n\nc\n\nd', false);
  expect(blocks()).toEqual(['', '', '', '']);
});

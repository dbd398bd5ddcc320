/*
 * Exercises the previews of resources in a live page: which view the factory picks for a MIME
 * type, resource type and content, and how the JSON, XML, image and font views render, search and
 * report failures. Content comes from providers in memory. `show` attaches a view and keeps it in
 * `root`, which the hook after each test detaches. Trees fill in asynchronously, so tests poll for
 * the first rows before they search or expand them.
 */
import {afterEach, beforeEach, describe, expect, it} from 'vitest';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {setUpPage} from '#testing/page.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {SearchableView, SearchConfig} from '#ui/legacy/views/SearchableView.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {FontView} from './FontView.ts';
import {ImageView} from './ImageView.ts';
import {JSONView} from './JSONView.ts';
import {PreviewFactory} from './PreviewFactory.ts';
import {SearchableContainer} from './ResourceSourceFrame.ts';
import type {SearchedTreeView} from './SearchedTreeView.ts';
import {XMLView} from './XMLView.ts';

/**
 * Holds one widget, so a test may call `show` only once: a second call would leave the first
 * widget attached.
 */
let root: Widget | undefined;

beforeEach(() => setUpPage({'auto-pretty-print-minified': true}));
afterEach(() => root?.detach());

/**
 * Attaches the widget to the body as a root, without a parent widget, and by default stretches it
 * over the page to give it a real size.
 */
function show<T extends Widget>(widget: T, style = 'inset: 0'): T {
  root = widget;
  widget.element.style.cssText = `position: absolute; ${style}; display: flex; flex-direction: column`;
  widget.markAsRoot();
  widget.show(document.body);
  return widget;
}

/**
 * An error object in place of the content acts out a failed load.
 */
function provide(content: ContentDataOrError, type: ResourceType = resourceTypes.Fetch, url = 'https://a.test/b%20c') {
  return new StaticContentProvider(url, type, async () => content);
}

/**
 * Holds only for a view whose first child is a tree; the cast checks nothing.
 */
const treeOf = (view: SearchableView) => view.children()[0] as SearchedTreeView;

function* rowsOf(view: SearchedTreeView): Generator<TreeElement> {
  let row = view.treeOutline!.firstChild();
  // Children of a collapsed row are left out, which is why the XML test counts 3 rows again after
  // a collapse.
  for (; row; row = row.traverseNextTreeElement(true, null, true)) {
    yield row;
  }
}

/**
 * Non-breaking spaces become plain ones, so that the expected texts can use ordinary blanks.
 */
const textsOf = (view: SearchedTreeView) =>
  Array.from(rowsOf(view), row => row.listItemElement.textContent!.replaceAll('\u00a0', ' '));

/**
 * Lists the marked pieces from top to bottom, with ">" before a current one: ['cup', '>cup'] means
 * that the second is current.
 */
const marksOf = (view: SearchedTreeView) =>
  Array.from(rowsOf(view)).flatMap(row =>
    [...row.listItemElement.querySelectorAll('.highlighted-search-result')].map(
      mark => (mark.matches('.current-search-result') ? '>' : '') + mark.textContent,
    ),
  );

describe('chosen by type and content', () => {
  const {Fetch, Image, Font} = resourceTypes;

  // The last two columns are the class of the view and that of its first child, where null skips
  // the check. The two octet-stream rows differ only in resource type, which therefore decides
  // between image and font. The text 12 would parse as JSON, but as text/plain it stays text.
  it.each<[string, string, ResourceType, unknown, unknown]>([
    ['image/svg+xml', '<svg xmlns="http://www.w3.org/2000/svg"/>', Fetch, ImageView, null],
    ['application/octet-stream', 'AAEC', Image, ImageView, null],
    ['application/octet-stream', 'AAEC', Font, FontView, null],
    ['application/xml', '<a><b/></a>', Fetch, SearchableView, XMLView],
    ['text/html', '<p>Hello</p>', Fetch, SearchableContainer, null],
    ['application/json', '[1]', Fetch, SearchableView, JSONView],
    ['text/plain; charset=utf-8', '12', Fetch, SearchableContainer, null],
    ['application/json', '', Fetch, EmptyWidget, null],
  ])('%s with %j', async (mimeType, text, type, View, Tree) => {
    const content = new ContentData(text, false, mimeType);
    const view = await PreviewFactory.createPreview(provide(content, type), mimeType);
    expect(view).toBeInstanceOf(View);
    if (Tree) {
      expect(view!.children()[0]).toBeInstanceOf(Tree);
    }
  });

  it('bytes have no preview; what did not load says why', async () => {
    const bytes = new ContentData('AAEC', true, 'application/zip');
    expect(await PreviewFactory.createPreview(provide(bytes), 'application/zip')).toBeNull();
    // The JSON type doesn't matter once loading has failed: there is still a view, which carries
    // the message.
    const failed = await PreviewFactory.createPreview(provide({error: 'Connection lost'}), 'application/json');
    expect(failed!.element.textContent).toContain('Connection lost');
  });
});

describe('JSON', () => {
  // Each row has a text and the expected prefix and suffix, or null when the text isn't taken as
  // JSON. The rows with blanks pin the limit: 78 in front are accepted, 79 are not. A bare string
  // gives null although it is valid JSON.
  it.each([
    ['while(1);{"a": 1}', ['while(1);', '']],
    ['cb({"a": [1, 2]});', ['cb(', ');']],
    [' [{"a": 1}] \n', [' ', ' \n']],
    [`${' '.repeat(78)}{}`, [' '.repeat(78), '']],
    [`${' '.repeat(79)}{}`, null],
    ['{"a": 1} more', null],
    ['cb{"a": 1});', null],
    ['{"a": }', null],
    ['"text"', null],
    ['<a>[1]</a>', null],
  ])('in %j', async (text, surroundings) => {
    const json = await JSONView.parseJSON(text);
    expect(json && [json.prefix, json.suffix]).toEqual(surroundings);
  });

  it('is a tree, titled with what stands around it; a search marks the rows that are there', async () => {
    const view = show((await JSONView.createView('cb({"cups": 2, "saucers": "cup-sized", "more": {"cup": 1}})'))!);
    const tree = treeOf(view);
    await expect.poll(() => textsOf(tree).length).toBe(4);
    expect(tree.treeOutline!.element.textContent).toBe('cb({cups: 2, saucers: "cup-sized", more: {cup: 1}})');

    // Case is ignored here, so CUP finds cup.
    tree.performSearch(new SearchConfig('CUP', false, false), true);
    expect(marksOf(tree)).toEqual(['>cup', 'cup']);
    // Going back from the first match wraps round to the last.
    tree.jumpToPreviousSearchResult();
    expect(marksOf(tree)).toEqual(['cup', '>cup']);
    tree.performSearch(new SearchConfig('cup-', false, false), true);
    expect(marksOf(tree)).toEqual(['>cup-']);
    tree.onSearchCanceled();
    expect(marksOf(tree)).toEqual([]);
  });

  it('a search finds what a long list has no rows for yet', async () => {
    const data = Object.fromEntries(Array.from({length: 600}, (_, i) => [`key${i}`, `value ${i}`]));
    const tree = treeOf(show(JSONView.createViewSync(data)));
    await expect.poll(() => textsOf(tree).length).toBe(202);
    tree.performSearch(new SearchConfig('"value 300"', false, false), true);
    // The count grows from 202 by 101, as many as there are keys from key200 to key300: the search
    // adds rows up to the match and no further.
    expect([marksOf(tree), textsOf(tree).length]).toEqual([['>"value 300"'], 303]);
    tree.performSearch(new SearchConfig('nowhere', false, false), true);
    // A search without a match must not create the remaining rows.
    expect(textsOf(tree)).toHaveLength(303);
  });
});

describe('XML', () => {
  const text = '<?go a="1"?><!--note--><list n="2">\n  <a x="&lt;">two words</a><b/><c>mixed <i>text</i></c>\n</list>';
  const open = () => treeOf(show(XMLView.createSearchableView(XMLView.parseXML(text, 'application/xml')!)));

  it('shows an open element from tag to tag, a closed one in short', async () => {
    const tree = open();
    await expect.poll(() => textsOf(tree)).toEqual(['<?go a="1"?>', '<!--note-->', '<list n="2">…</list>']);
    const list = tree.treeOutline!.rootElement().lastChild()!;
    list.expand();
    // The line breaks between the tags give no rows, and the entity in the attribute is shown
    // decoded. An element with only text stays on one line, while one with mixed content is
    // shortened until it is opened.
    const openList = ['<list n="2">', '<a x="<">two words</a>', '<b />', '<c>…</c>', '</list>'];
    await expect.poll(() => textsOf(tree).slice(2)).toEqual(openList);
    // Index 2 is `<c>`, after `<a>` and `<b />`.
    list.childAt(2)!.expand();
    await expect.poll(() => textsOf(tree).slice(5)).toEqual(['<c>', 'mixed ', '<i>text</i>', '</c>', '</list>']);
    list.collapse();
    expect(textsOf(tree)).toHaveLength(3);
  });

  it('marks follow rows that open', async () => {
    const tree = open();
    await expect.poll(() => textsOf(tree)).toHaveLength(3);
    tree.performSearch(new SearchConfig('list', false, false), true);
    // The closed row holds the start tag and the end tag, and both are marked as current. Once it
    // is open, the end tag has a row and a match of its own, so only the start tag stays current.
    expect(marksOf(tree)).toEqual(['>list', '>list']);
    tree.treeOutline!.rootElement().lastChild()!.expand();
    await expect.poll(() => marksOf(tree)).toEqual(['>list', 'list']);
    tree.performSearch(new SearchConfig('nowhere', false, false), true);
    expect([marksOf(tree), tree.currentSearchMatches]).toEqual([[], 0]);
  });
});

it('an image is shown as it was received, however large, with its dimensions', async () => {
  const canvas = new OffscreenCanvas(640, 400);
  const context = canvas.getContext('2d')!;
  const noise = context.createImageData(640, 400);
  // `getRandomValues` fills at most 65,536 bytes a call. The 640 × 400 × 4 = 1,024,000 bytes take
  // 16 calls, the last one for 40,960.
  for (let i = 0; i < noise.data.length; i += 65_536) {
    crypto.getRandomValues(new Uint8Array(noise.data.buffer, i, Math.min(65_536, noise.data.length - i)));
  }
  context.putImageData(noise, 0, 0);
  const file = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  // Random pixels hardly compress. This makes sure that the file really is large, or the test
  // would prove little.
  expect(file.length).toBeGreaterThan(800_000);
  // `btoa` expects one character for each byte.
  const base64 = btoa(Array.from(file, byte => String.fromCharCode(byte)).join(''));

  const view = show(new ImageView('image/png', provide(new ContentData(base64, true, 'image/png'))));
  // Items without text are filtered out below. The ratio is expected in its usual form, 16∶10, not
  // reduced to 8∶5.
  const items = await view.toolbarItems();
  await expect
    .poll(() => items.map(({element}) => element.textContent).filter(Boolean))
    .toEqual([expect.stringMatching(/\s[kM]B$/), '640 × 400', '16∶10', 'image/png']);
  expect(view.element.querySelector('img')!.src).toMatch(/^data:image\/png;base64,/);
});

it.each([
  [true, 'damaged'],
  [false, 'reported as text'],
])('an image that cannot be decoded says why (Base64: %s)', async (isBase64, reason) => {
  // The characters are the same in both runs, so the Base64 flag alone decides which reason is
  // given.
  const view = show(new ImageView('image/png', provide(new ContentData('iPNG', isBase64, 'image/png'))));
  await expect.poll(() => view.element.querySelector('.empty-state')?.textContent).toContain(reason);
  expect(view.element.querySelector('img')!.checkVisibility()).toBe(false);
});

it('a font that did not load is asked for by its address, which cannot leave its quotes', async () => {
  // Unescaped, the quote and bracket would end `url("…")` and the rest would become a rule that
  // hides everything; the final backslash would swallow the closing quote.
  const url = 'https://a.test/x"); } * { display: none } \\';
  const view = show(new FontView('font/woff', provide({error: 'Gone'}, resourceTypes.Font, url)));
  await expect.poll(() => view.element.textContent).toContain('nopq');
  // The interface has fonts of its own, which are local.
  const rules = () =>
    [...document.styleSheets]
      .flatMap(sheet => [...sheet.cssRules])
      .filter(rule => rule instanceof CSSFontFaceRule)
      .filter(({style}) => style.getPropertyValue('src').startsWith('url('));
  await expect.poll(() => rules().length).toBe(1);
  // A backslash is expected before each quote and each backslash of the address.
  expect(rules()[0].style.getPropertyValue('src')).toBe(`url("${url.replace(/["\\]/g, '\\$&')}")`);
  expect(getComputedStyle(document.body).display).not.toBe('none');
  view.detach();
  // There is no polling here: detaching has to remove the font rule at once.
  expect(rules()).toEqual([]);
});

/*
 * Browser tests that drive an Elements panel by mouse and keyboard and check the result on two
 * sides: in the panel's own tree and in the page it inspects. A shared workbench serves a small
 * site and opens the panel on it; openPanel wraps both and hands out helpers for rows, selection,
 * search, menus and reloads. In the tests, page is the tool's window, while site runs code or
 * protocol commands in the inspected page. The two run apart from each other, so most checks poll,
 * and a step that relies on an earlier one first waits until the tree shows it. Several tests end
 * by checking that the problems list is empty.
 */
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

/**
 * Awaited before the tests are declared, and shared by them. What a test may change, its site and
 * panel, is opened anew inside the test.
 */
const workbench = await workbenchForTests();

/**
 * Several tests rest on details here. The card is 100px wide with border-box, so its content is
 * 100 - 2×10 - 2×1 = 78px. The id "twin" occurs twice, first deep inside the nav. The host holds a
 * shadow tree, and the iframe comes from another origin. The script uses ids as global variables,
 * so it has to come after the elements.
 */
const SITE = {
  'index.html': `<!doctype html>
<style>
  #card { width: 100px; height: 40px; margin: 8px; padding: 10px; border: 1px solid; box-sizing: border-box }
  #card::before { content: "*" }
  #card:hover { color: rgb(1, 2, 3) }
  #grid { display: grid }
  li { display: block }
  .known { color: green }
</style>
<p id="card" class="b a" title="x &amp;lt; y">Hello</p>
<ul id="list"><li>one</li><li>two</li><li class="last">three</li></ul>
<div id="grid"><button id="go">Go</button><svg><a><text>in</text></a></svg></div>
<div id="host"></div>
<nav><p><u id="twin">first</u></p></nav><u id="twin">later</u>
<iframe src="{{otherOrigin}}/frame.html"></iframe>
<dialog id="box"><b>Sure?</b></dialog>
<script>
  host.attachShadow({mode: 'open'}).innerHTML = '<section><i>deep</i></section><i>near</i>';
  go.addEventListener('click', () => (window.clicks = (window.clicks ?? 0) + 1));
</script>`,
  'frame.html': '<!doctype html><h1 id="inner">Framed</h1>',
};

/**
 * Opens a site and the panel on it, and returns once body is selected, so that tests start from a
 * known selection and a tree that has loaded. The options are spread last and can override the
 * panel that is opened.
 */
async function openPanel(files: Record<string, string> = SITE, options = {}) {
  const site = await workbench.openSite(files);
  const opened = await workbench.open('rorezuvu_app', site, {panel: 'elements', ...options});
  const {page} = opened;
  const rows = page.locator('#elements-content li');
  // Joins the texts of all matches with a bar, so a second selected row would show up in a
  // comparison. Zero-width spaces in the tree's text are dropped, or plain strings would not
  // match.
  const textOf = async (selector: string) =>
    (await page.locator(selector).allTextContents()).join('|').replaceAll('\u200B', '');
  const selected = () => textOf('#elements-content li.selected .highlight');
  await expect.poll(selected).toBe('<body>');
  // The text is matched as a substring and without regard to case, and the first row in tree order
  // wins. Quotes in the text, as in '"grid"', narrow it to an attribute value.
  const row = (text: string) => rows.filter({hasText: text}).first();
  return {
    ...opened,
    site,
    rows,
    selected,
    keys: page.keyboard,
    row,
    // Gives an empty string while nothing is being edited, which tests use to tell that an edit
    // has ended.
    editing: () => textOf('#elements-content .editing'),
    // The expression is evaluated anew at each try until the matcher holds, so one with side
    // effects must bear being repeated.
    inPage: (expression: string) => expect.poll(() => site.evaluate(expression)),
    // Marks the old document with a lang attribute, waits until the tree shows the mark, reloads,
    // and waits until it is gone. Without the mark, a check after the reload could pass on rows of
    // the old document.
    async reload() {
      await site.evaluate('document.body.lang = "old"');
      await row('"old"').waitFor();
      await site.send('Page.reload');
      await row('"old"').waitFor({state: 'detached'});
    },
    // Searches, waits for the result to be selected, then closes the search. The search accepts
    // plain text, CSS selectors and XPath, as the callers' queries show.
    async find(query: string, expected: string) {
      await page.keyboard.press('Control+f');
      await page.getByPlaceholder('Find by string').fill(query);
      await expect.poll(selected).toContain(expected);
      await page.keyboard.press('Escape');
      // Closing the search moves the focus to the selected row. Keys pressed by the caller before
      // that would miss the tree.
      await page.locator('#elements-content li.selected:focus').waitFor();
    },
    // Takes the labels of nested menus from the outside in, such as 'Copy' and then 'Copy XPath'.
    // The match is exact because 'Copy' is also the start of other labels.
    async choose(...labels: string[]) {
      await page.locator('#elements-content li.selected .webkit-html-tag-name').click({button: 'right'});
      for (const label of labels) {
        await page.locator('.soft-context-menu-item').getByText(label, {exact: true}).click();
      }
    },
  };
}

test('what is edited in the tree is what the page holds, and can be undone', async () => {
  const {page, site, problems, keys, rows, row, selected, editing, inPage, find} = await openPanel();
  // Keeps the page's main thread busy for half a second, so that it answers the panel late. The
  // loop sits in a timer so that evaluate itself returns at once, and the keys that follow are
  // typed during the delay.
  const blockPage = () =>
    site.evaluate('void setTimeout(() => { for (const end = Date.now() + 500; Date.now() < end; ); })');

  // The click lands near the left edge, on the attribute's name, which opens the whole attribute
  // for editing and not just its value.
  await row('card')
    .locator('.webkit-html-attribute', {hasText: 'title'})
    .dblclick({position: {x: 5, y: 5}});
  // The value in the page is x &lt; y, and the editor shows it escaped once more. If the commit
  // decoded it twice, the page would end up with a bare less-than sign. The added lang shows that
  // one edit can set two attributes.
  await expect.poll(editing).toBe('title="x &amp;lt; y"');
  await keys.press('End');
  await keys.type(' lang="de"');
  await keys.press('Enter');
  await inPage('[card.title, card.lang]').toEqual(['x &lt; y', 'de']);

  await find('two', '<li>two</li>');
  await row('two').locator('.webkit-html-text-node').dblclick();
  await keys.type('2');
  await keys.press('Enter');
  await inPage('list.textContent').toBe('one2three');
  // An element cannot be renamed in the DOM, so the new tag name means a new element that takes
  // over the content "2" and the selection. With the page blocked, Tab and the second attribute
  // may be typed before that element exists, and must still reach it.
  await page.locator('li.selected .webkit-html-tag-name').dblclick();
  await blockPage();
  await keys.type('em id=second');
  await keys.press('Tab');
  await keys.type('lang=de');
  await keys.press('Enter');
  await inPage('list.children[1].outerHTML').toBe('<em id="second" lang="de">2</em>');
  await expect.poll(selected).toBe('<em id="second" lang="de">2</em>');

  // Delete is pressed while the editor for the markup may still be on its way. It must neither
  // remove the element nor get lost: it reaches the editor and deletes the first character, which
  // is why the awaited text begins with "em id" and lacks the opening bracket.
  await blockPage();
  await keys.press('F2');
  await keys.press('Delete');
  await page.locator('.elements-tree-editor .cm-focused', {hasText: /^em id/}).waitFor();
  await keys.press('Control+a');
  // insertText sends an input event without key presses, so the text arrives in one piece.
  await keys.insertText('<li>zwei</li>');
  await keys.press('Control+Enter');
  await expect.poll(selected).toBe('<li>zwei</li>');

  // Records after every class change whether the row carries the drop mark. The handle keeps the
  // array alive in the tool's window, so it goes on filling during the drag.
  const marks = await row('one').evaluateHandle(element => {
    const seen: boolean[] = [];
    const look = () => seen.push(element.classList.contains('elements-drag-over'));
    new MutationObserver(look).observe(element, {attributeFilter: ['class']});
    return seen;
  });
  await row('three').hover();
  await page.mouse.down();
  const {x, y} = (await row('one').locator('.webkit-html-tag-name').first().boundingBox())!;
  await page.mouse.move(x, y + 5);
  // Sixteen small steps lead the pointer across the parts inside the row, where a mark tied to
  // single parts would flicker.
  await page.mouse.move(x + 80, y + 5, {steps: 16});
  // From the first time the mark is set, it must stay set. If it never was, indexOf gives -1 and
  // slice(-1) leaves one false or nothing, so the comparison fails as it should.
  expect(new Set(await marks.evaluate(seen => seen.slice(seen.indexOf(true))))).toEqual(new Set([true]));
  await page.mouse.up();
  await inPage('list.textContent').toBe('threeonezwei');
  await expect.poll(async () => (await rows.allTextContents()).join()).toMatch(/three.*one.*zwei/s);
  await expect.poll(selected).toContain('three');
  // Moves the element one place down among its siblings, so "three one zwei" becomes "one three
  // zwei".
  await keys.press('Control+ArrowDown');
  await inPage('list.textContent').toBe('onethreezwei');
  // Delete acts on the selected row, so the tree has to show the new order first. Otherwise the
  // key could arrive while the row is still being moved.
  await expect
    .poll(() =>
      page
        .locator('#elements-content li.selected')
        .evaluate(item => item.previousElementSibling?.previousElementSibling?.textContent),
    )
    .toContain('one');
  // After a removal the selection passes to the next sibling. The cut further down relies on this
  // too: once the removal is redone, "zwei" is what gets cut.
  await keys.press('Delete');
  await inPage('list.textContent').toBe('onezwei');
  await expect.poll(selected).toBe('<li>zwei</li>');
  await keys.press('Control+z');
  await inPage('list.textContent').toBe('onethreezwei');
  await row('three').waitFor();
  await keys.press('Control+y');
  await inPage('list.textContent').toBe('onezwei');

  await keys.press('Control+x');
  // The paste goes into the selected element as its last child, so the target has to be selected
  // between cut and paste.
  await row('"grid"').locator('.webkit-html-tag-name').click();
  await keys.press('Control+v');
  await inPage('[list.textContent, grid.lastChild.outerHTML]').toEqual(['one', '<li>zwei</li>']);
  await expect.poll(selected).toBe('<li>zwei</li>');
  await keys.press('h');
  await inPage('getComputedStyle(grid.lastChild).visibility').toBe('hidden');
  await page.getByTitle('Element is hidden').first().waitFor({state: 'attached'});

  // A value too long to edit survives a new name.
  await site.evaluate(`card.setAttribute('data-old', '"'.repeat(10001))`);
  // The double click is on the name, and Home with "x" makes it xdata-old. The value is made of
  // quote marks, which markup must escape, so passing it through shortened or wrongly escaped text
  // would change it.
  await row('card').getByText('data-old').dblclick();
  await keys.press('Home');
  await keys.type('x');
  await keys.press('Enter');
  await inPage(`card.getAttribute('xdata-old') === '"'.repeat(10001)`).toBe(true);
  expect(problems).toEqual([]);
});

test('picking, searching and the Console lead to nodes, and copied paths find them', async () => {
  const {page, site, problems, keys, row, selected, find, choose, showView} = await openPanel();
  // Without these permissions the clipboard calls below would be refused or wait for a prompt.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);

  const pick = page.getByRole('button', {name: /Select an element in the page/});
  await pick.click();
  const {x, y} = await site.evaluate('go.getBoundingClientRect().toJSON()');
  // Sends the mouse event to the inspected page over the protocol, at a point just inside the
  // button. The tool's own mouse would not reach that page.
  const mouse = (type: string) =>
    site.send('Input.dispatchMouseEvent', {
      type,
      x: x + 5,
      y: y + 5,
      button: type === 'mouseMoved' ? 'none' : 'left',
      clickCount: 1,
    });
  // The tree follows the pointer once the page is in inspect mode.
  await expect.poll(() => mouse('mouseMoved').then(() => row('"go"').isVisible())).toBe(true);
  await mouse('mousePressed');
  await mouse('mouseReleased');
  await expect.poll(selected).toContain('id="go"');

  // Result type 9 is FIRST_ORDERED_NODE_TYPE, which singleNodeValue needs. JSON.stringify quotes
  // the path, which may itself contain quotes.
  const byXPath = (path: string) => `document.evaluate(${JSON.stringify(path)}, document, null, 9).singleNodeValue`;
  // Turns what each menu item copied into an expression that has to yield the node in the page. A
  // JS path already is such an expression.
  const finders = {
    'Copy selector': (path: string) => `document.querySelector(${JSON.stringify(path)})`,
    'Copy JS path': (path: string) => path,
    'Copy XPath': byXPath,
    'Copy full XPath': byXPath,
  };
  // Each case has a query, a text in the found row, an expression for the same node, and the menu
  // items to try. The SVG case matters for XPath, where plain names do not match SVG elements in
  // an HTML document. The node in the shadow tree is tried with the JS path alone, since neither a
  // selector nor an XPath run on the document enters a shadow root.
  for (const [query, text, node, items] of [
    ['//ul/li[2]', 'two', 'list.children[1]', Object.keys(finders)],
    ['svg > a text', 'in', 'document.querySelector("text")', Object.keys(finders)],
    // The element that has this id first has not been loaded.
    ['body > u', 'later', 'document.querySelector("body > u")', ['Copy selector', 'Copy XPath']],
    ['near', '<i>near', 'host.shadowRoot.lastChild', ['Copy JS path']],
  ] as Array<[string, string, string, Array<keyof typeof finders>]>) {
    await find(query, text);
    for (const item of items) {
      // The clipboard is reset before each copy, so the poll below cannot take the previous item's
      // text for the new one.
      await page.evaluate(() => navigator.clipboard.writeText('none'));
      await choose('Copy', item);
      const copied = () => page.evaluate(() => navigator.clipboard.readText());
      await expect.poll(copied).not.toBe('none');
      // The second argument puts the copied path into the failure message.
      expect(await site.evaluate(`${finders[item](await copied())} === ${node}`), await copied()).toBe(true);
    }
  }
  await find('h1#inner', 'Framed');
  // The crumbs run through the frame: html, body and iframe of the outer page, then html, body and
  // h1 of the inner one, which makes six.
  await expect.poll(() => page.locator('.crumb').count()).toBe(6);

  await site.evaluate('box.showModal()');
  // showModal puts the dialog into the top layer. The badge on its row then leads to the entry in
  // the top layer's list that stands for the dialog.
  await row('"box"').getByText('top-layer (1)').click();
  await page.locator('li.selected', {hasText: '↪ dialog'}).waitFor();

  await showView('console');
  await site.evaluate('console.log(card)');
  await page.locator('.console-message .webkit-html-tag-name', {hasText: 'p'}).click({button: 'right'});
  await page.getByText('Open in Elements panel').click();
  await expect.poll(selected).toContain('id="card"');
  // Opens the card's row, which brings its pseudo-element into view. After the reload that row
  // must be there again, so the expansion is kept along with the selection.
  await keys.press('ArrowRight');
  await row('::before').waitFor();

  await site.send('Page.reload');
  await row('::before').waitFor();
  // The reloaded page opens no dialog, so the top-layer list disappears with the old document.
  // This shows that the tree has moved on to the new one.
  await expect.poll(() => page.getByText('#top-layer').isVisible()).toBe(false);
  await expect.poll(selected).toContain('id="card"');
  expect(problems).toEqual([]);
});

test('a reload keeps the element that was found by a search and then clicked, or focused by closing the search', async () => {
  const {page, keys, row, selected, find, reload} = await openPanel();
  await row('card').locator('.webkit-html-tag-name').click();
  await keys.press('Control+f');
  await page.getByPlaceholder('Find by string').fill('three');
  await expect.poll(selected).toContain('three');
  // Clicks the row while the search is still open, so the selection now comes from the user and no
  // longer from the search. The row holds an opening and a closing tag name, hence first().
  await page.locator('#elements-content li.selected .webkit-html-tag-name').first().click();
  await reload();
  await expect.poll(selected).toContain('three');
  // The second way to keep a result: find closes the search with Escape, which focuses the row
  // without a click.
  await find('two', 'two');
  await reload();
  await expect.poll(selected).toContain('two');
});

test('a reload keeps the element that the page had made anew, also over a page that lacks it', async () => {
  const {site, row, selected, reload} = await openPanel();
  await row('card').locator('.webkit-html-tag-name').click();
  // Replaces the selected card by a new element with the same id. The class tells the versions
  // apart: "new" is the replacement, "b a" the one that the file brings back on reload.
  await site.evaluate(`card.outerHTML = '<p id="card" class="new">new</p>'`);
  await expect.poll(selected).toContain('new');
  await reload();
  await expect.poll(selected).toContain('b a');
  // In a page without the card the selection falls back to body, but the card is not forgotten:
  // when the file is restored, the next reload selects it again.
  site.setFile('index.html', '<body>');
  await reload();
  await expect.poll(selected).toContain('<body>');
  site.setFile('index.html', SITE['index.html']);
  await reload();
  await expect.poll(selected).toContain('b a');
});

test('a search stays open while the page loads, and finds what comes with it', async () => {
  const {page, site, keys, row, selected} = await openPanel({'index.html': '<p>old</p>'});
  await row('old').locator('.webkit-html-tag-name').first().click();
  await keys.press('Control+f');
  await keys.type('fresh');
  await page.getByText('0 of 0').waitFor();
  // The file is changed before the reload, so the match exists only in the new document and the
  // open search has to run again by itself.
  site.setFile('index.html', '<p>old</p><p>fresh</p>');
  await site.send('Page.reload');
  await expect.poll(selected).toContain('fresh');
  await page.getByText('1 of 1').waitFor();
  // Backspace turns "fresh" into "fres" only if the field has kept both its text and the focus
  // through the load.
  await keys.press('Backspace');
  expect(await page.getByPlaceholder('Find by string').inputValue()).toBe('fres');
});

// The frame's element lies several levels deep on both sides of the iframe, so the tree has to
// load and open the whole path to it. The check is inside find, which waits for "Framed" in the
// selected row.
test('a search shows what it finds in a frame of another site that was never opened', async () => {
  const {find} = await openPanel({
    'index.html': '<!doctype html><div><p><b><iframe src="{{otherOrigin}}/frame.html"></iframe></b></p></div>',
    'frame.html': '<main><div><h1 id="inner">Framed</h1></div></main>',
  });
  await find('#inner', 'Framed');
});

test('what is selected after a search in vain stays selected when a reload brings a match', async () => {
  const {page, site, keys, row, selected} = await openPanel({'index.html': '<p>old</p>'});
  await keys.press('Control+f');
  await keys.type('fresh');
  await page.getByText('0 of 0').waitFor();
  // The click takes the selection away from the search, though the search stays open. The reload
  // may then update the number of matches, but must not jump to one.
  await row('old').locator('.webkit-html-tag-name').first().click();
  site.setFile('index.html', '<p>old</p><p>fresh</p>');
  await site.send('Page.reload');
  // The count comes without a position, "1 match" and not "1 of 1", because no match is the
  // current one.
  await page.getByText('1 match').waitFor();
  await expect.poll(selected).toContain('old');
});

test('the sidebars show and change the selected element', async () => {
  const {page, site, problems, keys, row, selected, inPage, find, showView} = await openPanel();
  await row('card').locator('.webkit-html-tag-name').click();

  // The metrics show the content width, 78, but style.width covers the border box. Typing 11.5
  // therefore has to set 11.5 + 2×10 + 2×1 = 33.5px.
  await page.locator('.metrics .width', {hasText: '78'}).dblclick();
  await keys.type('11.5');
  await keys.press('Enter');
  await inPage('card.style.width').toBe('33.5px');
  await page.locator('.metrics .width', {hasText: '11.5'}).waitFor();
  // ArrowUp changes the margin from 8px to 9px in the page at once, while the edit is still open.
  // Escape must take this back entirely, so that only the width remains in the style attribute.
  await page.locator('.metrics .margin > .top').dblclick();
  await keys.press('ArrowUp');
  await inPage('card.style.marginTop').toBe('9px');
  await keys.press('Escape');
  await inPage('card.style.cssText').toBe('width: 33.5px;');

  await page.getByRole('button', {name: 'Toggle Element State'}).click();
  await page.getByRole('checkbox', {name: ':hover'}).click();
  await inPage('getComputedStyle(card).color').toBe('rgb(1, 2, 3)');
  await page.getByTitle('Element state: :hover').locator('div').first().waitFor();

  await page.getByRole('button', {name: 'Element Classes'}).click();
  // The completion "known" comes from the page's stylesheet and is tried out on the element before
  // it is confirmed. The panel writes the class list anew, which turns "b a" into "a b".
  await keys.type('kno');
  await inPage('card.className').toBe('a b known');
  await keys.press('Enter');
  await keys.press('Enter');
  await page.getByRole('checkbox', {name: 'known'}).waitFor();
  await page.getByRole('checkbox', {name: 'a', exact: true}).click();
  await inPage('card.className').toBe('b known');
  // A class that is switched off stays in the list, unchecked, so that it can be switched on
  // again.
  expect(await page.getByRole('checkbox', {name: 'a', exact: true}).isChecked()).toBe(false);
  await keys.press('Control+z');
  await inPage('card.className').toBe('a b known');

  await showView('elements.layout');
  await page.getByRole('checkbox', {name: /#grid/}).click();
  // The overlay is switched off from its button elsewhere, and the checkbox in the layout pane
  // must follow.
  await page.getByRole('button', {name: 'Disable grid mode'}).click();
  await expect.poll(() => page.getByRole('checkbox', {name: /#grid/}).isChecked()).toBe(false);
  await site.evaluate('document.body.insertAdjacentHTML("beforeend", "<p><b id=late style=display:flex></b></p>")');
  await page.getByRole('checkbox', {name: /#late/}).waitFor();
  // Removes the parent, not the flex container itself, so the list must also drop elements that go
  // away inside a removed subtree.
  await site.evaluate('late.parentNode.remove()');
  await page.getByRole('checkbox', {name: /#late/}).waitFor({state: 'detached'});

  await find('button#go', 'id="go"');
  await showView('elements.event-listeners');
  await page.getByRole('treeitem', {name: 'click, event listener'}).click();
  await page.locator('.event-listener-details').hover();
  await page.getByRole('button', {name: 'Delete event listener'}).click();
  // Each try sets the counter to zero and clicks once. It gives 1 while the listener exists and 0
  // once it has been deleted.
  await inPage('window.clicks = 0, go.click(), clicks').toBe(0);

  // Frameworks can report listeners of their own through this array of functions, each called with
  // a node. The "tap" listener is not registered in the DOM, so it can only show up by way of this
  // hook.
  await site.evaluate(`window.rorezuvuFrameworkEventListeners = [node => ({eventListeners: node === go ?
    [{type: 'tap', useCapture: false, passive: false, once: false, handler() {}}] : []})]`);
  await page.getByRole('button', {name: 'Refresh event listeners'}).click();
  await page.getByRole('treeitem', {name: 'tap, event listener'}).waitFor();

  await showView('elements.dom-properties');
  await page.getByRole('treeitem', {name: /tagName.*BUTTON/}).waitFor();

  await page.getByRole('button', {name: 'Switch to Accessibility Tree view'}).click();
  const axNode = (text: RegExp) => page.locator('rorezuvu-accessibility-tree-node', {hasText: text});
  await axNode(/button\s"Go"/).waitFor();
  await axNode(/Iframe/).click();
  await keys.press('ArrowRight');
  // One root belongs to the page and the other to the frame, whose content appears once the Iframe
  // row is opened. The last one is the frame's, and on the way back to the DOM tree it becomes the
  // frame's document node.
  await expect.poll(() => axNode(/RootWebArea/).count()).toBe(2);
  await axNode(/RootWebArea/)
    .last()
    .click();
  await page.getByRole('button', {name: 'Switch to DOM Tree view'}).click();
  await expect.poll(selected).toMatch(/^#document .*frame.html/);
  expect(problems).toEqual([]);
});

// Does not use openPanel, which waits for a selected body that an SVG document lacks. In HTML,
// source is a void element without a closing tag, but in XML it is an element like others, so the
// tree must close it.
test('an XML document opens with its root selected, and all its elements have closing tags', async () => {
  const files = {'picture.svg': '<svg xmlns="http://www.w3.org/2000/svg"><source/><g id="G"/></svg>'};
  const site = await workbench.openSite(files, {path: 'picture.svg'});
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li.selected', {hasText: '<svg'}).waitFor();
  await expect
    .poll(async () => (await page.locator('#elements-content li').allTextContents()).join('').replaceAll('\u200B', ''))
    .toContain('<source></source><g id="G"></g></svg>');
});

test('listeners given to a framework stand in for its dispatcher, and can be removed; "Toggle Passive" takes effect', async () => {
  // The page mimics jQuery: one dispatcher is registered in the DOM, and the user's functions sit
  // in a list behind _data. Calling _data without a key throws, so the panel must ask for keys by
  // name. The enumerable addition to arrays and the replaced Object.values check that the code run
  // in the page does not trip over such changes.
  const {page, row, showView, inPage} = await openPanel({
    'index.html': `<!doctype html><p id="area">Area</p><script>
      const dispatch = () => users.forEach(each => each());
      let users = [function own() {}];
      self.jQuery = node => ({off: (type, selector, handler) => (users = users.filter(each => each !== handler))});
      jQuery.fn = {};
      jQuery._data = (node, key) => {
        if (!key) {
          throw new Error('This creates a record for the element');
        }
        return node === area ? {events: {click: users}, handle: dispatch}[key] : undefined;
      };
      // An old library beside it adds to all arrays, and counts what is inherited.
      Array.prototype.each = function each() {};
      Object.values = object => {
        const values = [];
        for (const name in object) {
          values.push(object[name]);
        }
        return values;
      };
      area.addEventListener('click', dispatch);
      area.addEventListener('wheel', event => event.preventDefault());
    </script>`,
  });
  await showView('elements.event-listeners');
  await row('id="area"').click();
  const listeners = page.locator('.event-listeners-view li');
  await listeners.getByText('click', {exact: true}).click();
  const onArea = listeners.filter({hasText: 'p#area', visible: true});
  // One entry means that the user's function is listed and the dispatcher behind it is not.
  // Deleting it goes through the library's off method, which empties the users list.
  await expect.poll(() => onArea.count()).toBe(1);
  await onArea.hover();
  await onArea.getByTitle('Delete event listener').click();
  await inPage('users.length').toBe(0);

  await listeners.getByText('wheel', {exact: true}).click();
  await onArea.hover();
  await onArea.getByText('Toggle Passive').click();
  // dispatchEvent returns false when a listener cancels the event. Once the listener is passive
  // its preventDefault has no effect, so the result turns true.
  await inPage('area.dispatchEvent(new WheelEvent("wheel", {cancelable: true}))').toBe(true);
});

test('a big, changing page: a reveal loads only its path, and an open edit outlives the changes', async () => {
  const {page, site, problems, keys, rows, editing, inPage, find} = await openPanel({
    'index.html': `<!doctype html><body><script>
      const group = '<div>' + '<p>x</p>'.repeat(99) + '</div>';
      document.body.innerHTML = '<main>' + group.repeat(1000) + '</main>';
      window.main = document.querySelector('main');
      window.mark = main.children[699].lastChild;
      mark.id = 'needle';
    </script>`,
  });
  await find('p#needle', 'needle');
  // The needle is in the 700th of 1000 groups. The reveal shows the groups up to that one, which
  // leaves 300 behind the button.
  await page.getByRole('button', {name: 'Show all nodes (300 more)'}).waitFor({state: 'attached'});
  // 700 groups and the 99 paragraphs of the opened one make 799 rows, plus a few for the elements
  // around them. Loading other groups as well would soon exceed the limit.
  expect(await rows.count()).toBeLessThan(820);

  await keys.press('Enter');
  await keys.type('pin');
  await site.evaluate(`for (const p of mark.parentNode.children) p.title = 't'; mark.parentNode.firstChild.remove()`);
  // All 99 paragraphs get a title, then one is removed, and the row being edited does not show its
  // title yet: 99 - 1 - 1 = 97.
  await expect.poll(() => rows.filter({hasText: 'title'}).count()).toBe(97);
  expect(await editing()).toBe('id="pin"');
  await keys.press('Enter');
  await inPage('mark.outerHTML').toBe('<p id="pin" title="t">x</p>');
  expect(problems).toEqual([]);
});

test('a double click edits an element that the page changes all the time', async () => {
  const {page, row, editing, inPage, keys} = await openPanel({
    'index.html': `<!doctype html><p id="busy" title="0">text</p>
      <script>const p = busy; setInterval(() => (p.title = Date.now()), 40)</script>`,
  });
  for (const id of ['one', 'two', 'three']) {
    const {x, y} = await row('title').evaluate(item =>
      item.querySelector('.webkit-html-attribute-value')!.getBoundingClientRect().toJSON(),
    );
    // Each press is held for 120 ms, during which the title changes about three times. The double
    // click must count although the row is updated between its parts, and it must open the id, the
    // first attribute.
    await page.mouse.click(x + 5, y + 5, {clickCount: 2, delay: 120});
    await expect.poll(editing).toMatch(/^id=/);
    await keys.type(id);
    await keys.press('Enter');
    await inPage('document.querySelector("p").id').toBe(id);
  }
});

test('the selected element stays selected and in view when the page makes all around it anew, and no other is taken for it', async () => {
  const {page, problems, row, selected, find, inPage, keys, site} = await openPanel({
    'index.html': `<!doctype html>${'<p>x</p>'.repeat(99)}<main></main><script>
      const form = (items, button) => '<form><ul>' + items.map(item => '<li>' + item).join('') + '</ul>' + button + '</form>';
      const draw = markup => (document.querySelector('main').innerHTML = markup);
      draw(form(['Tea', 'Coffee', 'Milk'], '<button id="a">Add</button>'));
    </script>`,
  });
  const tree = page.locator('#elements-content');
  await find('//li[1]', 'li');
  await find('#a', 'Add');
  // Scrolls away from where the reveal had put the row, so that a later comparison notices any new
  // scrolling, even if the selected row is still in view.
  const scrollTop = await tree.evaluate(element => (element.scrollTop -= 90));
  // Collects the text of the selected row whenever a class in the tree changes. It catches a
  // selection that jumps to another element for a moment and back, which polling would miss.
  const seen = await row('<html').evaluateHandle(html => {
    const texts = new Set<string>();
    const note = () =>
      texts.add(html.parentElement!.querySelector('li.selected')!.textContent.replaceAll('\u200B', ''));
    new MutationObserver(note).observe(html.parentElement!, {subtree: true, attributeFilter: ['class']});
    return texts;
  });
  await site.evaluate(`draw('<h1>New</h1>' + form(['Tea', 'Coffee'], '<b>!</b><button id="a">Save</button>'))`);
  await expect.poll(selected).toBe('<button id="a">Save</button>');
  expect(await seen.evaluate(texts => [...texts].filter(text => !text.includes('button')))).toEqual([]);
  expect(await tree.evaluate(element => element.scrollTop)).toBe(scrollTop);
  // row ends with first(), so the count is 0 or 1. One means that the list is still open after the
  // redraw.
  expect(await row('<li>').count()).toBe(1);
  // The rows look right even if they stand for nodes that are gone. Deleting proves that the
  // selected row is tied to the new button.
  await keys.press('Delete');
  await inPage('document.querySelector("form").lastChild.outerHTML').toBe('<b>!</b>');

  await row('<li>').click();
  // In the first case the neighbour "Coffee" is still second, so the first item is taken for the
  // selected one with a new text. In the second case "Coffee" itself has moved to the front; it
  // must not be mistaken for the lost item, and the selection goes to the parent list.
  for (const [items, expected] of [
    [['Green tea', 'Coffee'], '<li>…</li>'],
    [['Coffee', 'Milk'], '<ul>'],
  ] as const) {
    // The extra element carries the first item's text as its id. It gives the test something to
    // wait for, since the list items may show just an ellipsis.
    await site.evaluate(`draw(form(${JSON.stringify(items)}, '<i id="${items[0]}"></i>'))`);
    await row(items[0]).waitFor();
    // Read once and not polled: the selection has to be right as soon as the new drawing is
    // visible.
    expect(await selected()).toBe(expected);
  }
  expect(problems).toEqual([]);
});

test('the selection follows an element that the page moves, and outlives the end of a search while the page redraws', async () => {
  const item = (name: string) => `<li><b>${name}</b><button>Buy</button></li>`;
  const {keys, site, selected, find, inPage, row, rows, page} = await openPanel({
    'index.html': `<!doctype html><ul>${item('Tea') + item('Coffee') + item('Milk')}</ul>`,
  });
  await find('//li[1]/button', 'Buy');
  await keys.press('Control+f');
  await page.getByPlaceholder('Find by string').waitFor();
  // Assigning innerHTML makes all of the body's elements anew while the search is open. The
  // selected button must be found again when Escape ends the search.
  await site.evaluate('document.body.innerHTML += "<p>new</p>"');
  await keys.press('Escape');
  await row('new').waitFor();
  await expect.poll(selected).toBe('<button>Buy</button>');

  // Appending existing items moves them, so the elements stay the same and only their order is
  // reversed.
  await site.evaluate('document.querySelector("ul").append(...[...document.querySelectorAll("li")].reverse())');
  // "Tea" comes after at least two list items only when the tree has the new order.
  await expect.poll(async () => (await rows.allTextContents()).join()).toMatch(/<li>.*<li>.*Tea/s);
  await keys.press('Delete');
  // The three buttons look alike, so the text of the selected row cannot tell which one is meant.
  // The missing button beside "Tea" does.
  await inPage('document.querySelector("ul").innerHTML').toBe(`${item('Milk')}${item('Coffee')}<li><b>Tea</b></li>`);
});

test('typing goes on while the page makes the element anew, and reaches it unless it could be another', async () => {
  const {row, editing, inPage, keys, site, selected} = await openPanel({
    'index.html': '<!doctype html><div id="box"><p>one</p></div>',
  });
  await row('box').click();
  await keys.press('ArrowRight');
  // Each case names the part to edit, the markup that the page puts in front, and the replacement
  // expected in the page. The third adds a paragraph with the same class but another text, so the
  // edited one can still be told apart. The fourth adds an exact copy: the target is in doubt,
  // nothing typed may reach the page, and replacing '' by '' leaves the markup as it is.
  const cases = [
    ['.webkit-html-text-node', '', ['two1', 'hithe']],
    ['.webkit-html-attribute-value', '', ['"b"', '"hithe"']],
    ['.webkit-html-text-node', '<p class="b">new</p>', ['two3', 'hithe']],
    ['.webkit-html-text-node', '<p class="b">two4</p>', ['', '']],
  ] as const;
  for (const [index, [part, added, [old, typed]]] of cases.entries()) {
    const markup = `<p class="a">one</p><p class="b">two${index + 1}</p>`;
    await site.evaluate(`box.innerHTML = '${markup}'`);
    await row(`two${index + 1}`)
      .locator(part)
      .dblclick();
    await expect.poll(editing).not.toBe('');
    await keys.type('hi');
    await site.evaluate(`box.innerHTML = '${added}${markup}'`);
    // Long enough for the keys not to be taken for stragglers.
    await new Promise(resolve => setTimeout(resolve, 1200));
    // "hi" was typed before the redraw and "the" comes after it. Only an edit that survived with
    // its text and caret gives "hithe".
    await keys.type('the');
    await keys.press('Enter');
    await expect.poll(editing).toBe('');
    await inPage('box.innerHTML').toBe(`${added}${markup.replace(old, typed)}`);
    await expect.poll(selected).toMatch(/^<p/);
  }
});

test('what is typed for an element reaches it if the page makes it anew, and no neighbour if it is removed', async () => {
  // The two rules match different paragraphs, so the rule shown in the styles pane tells which
  // paragraph the pane is about.
  const {page, problems, row, inPage, keys, site} = await openPanel({
    'index.html': `<!doctype html><style>p:first-child { order: 1 } p:last-child { order: 2 }</style>
      <div id="box"><p>Tea</p></div>`,
  });
  await row('box').click();
  await keys.press('ArrowRight');
  await page.getByRole('button', {name: 'Element Classes'}).click();
  // Three places to type in, each with the way to open it: a new attribute in the tree, the class
  // field, and the element's own style section.
  const fields = [
    ['title="hot"', () => keys.press('Enter')],
    ['class="hot"', () => page.locator('.new-class-input').click()],
    ['style="top: 12px;"', () => page.locator('.styles-section').first().click()],
  ] as const;
  // Each change comes with the markup expected in front of "Coffee"; TYPED marks where the
  // attribute belongs. When the element is removed nothing stands there, and "Coffee" must stay
  // untouched.
  const changes = [
    ['box.firstChild.remove()', ''],
    ['box.innerHTML = markup', '<p TYPED>Tea</p>'],
    ['box.prepend("new")', 'new<p TYPED>Tea</p>'],
    ['box.outerHTML = "<div id=box>" + markup', '<p TYPED>Tea</p>'],
  ] as const;
  let count = 0;
  for (const [attribute, openField] of fields) {
    // For class and style only the value is typed: 'style="top: 12px;"' becomes "top: 12px". It is
    // cut in two, "top: " before the page's change and "12px" after it.
    const text = attribute.replace(/^(class|style)="(.*?);?"$/, '$2');
    const half = Math.ceil(text.length / 2);
    for (const [change, expected] of changes) {
      // Runs a change and then sets a new number as lang. Once the tree shows that number, it has
      // also received the change made before it.
      const showsChange = async (code: string) => {
        await site.evaluate(`markup = '<p>Tea</p><p>Coffee</p>'; ${code}; document.body.lang = 'v${++count}'`);
        await row(`"v${count}"`).waitFor();
      };
      await showsChange('box.innerHTML = markup');
      // "Coffee" is selected first so that the styles pane has to switch. Otherwise the rule for
      // "Tea" could still be there from the round before, and waiting for it would prove nothing.
      for (const [name, rule] of [
        ['Coffee', 'p:last-child'],
        ['Tea', 'p:first-child'],
      ]) {
        await row(name).click();
        await page.locator('.styles-section .selector', {hasText: rule}).waitFor();
      }
      await openField();
      await keys.type(text.slice(0, half), {delay: 20});
      await showsChange(change);
      await keys.type(text.slice(half), {delay: 20});
      await keys.press('Enter');
      const typed = expected.replace('TYPED', attribute);
      // Spaces just inside the quotes are removed before comparing, as they do not matter for
      // class or style.
      await inPage(`box.innerHTML.replace(/="\\s+|\\s+"/g, match => match.trim())`).toBe(`${typed}<p>Coffee</p>`);
      // Closes a field that may still be open, so that the next round does not start inside an
      // edit.
      await keys.press('Escape');
    }
  }
  expect(problems).toEqual([]);
});

test('the Memory panel lists detached elements and marks the retained ones', async () => {
  const {page, site, problems, showView} = await openPanel();
  // Holding one item keeps the whole detached list alive, because a node keeps its parent and
  // thereby its siblings.
  await site.evaluate('window.kept = list.lastChild; list.remove()');
  await showView('heap-profiler');
  await page.getByRole('radio', {name: 'Detached elements'}).click();
  await page.getByRole('button', {name: 'Take snapshot'}).click();
  const entry = page.locator('.detached-elements-view tr', {hasText: 'list'});
  // The list, its three items and their three texts make 7 nodes.
  await expect.poll(() => entry.locator('.detached-node-count-column').textContent()).toBe('7');
  await entry.getByRole('button', {name: 'Expand'}).click();
  // Only the item held by the variable is marked as retained, not the nodes that live on because
  // of it.
  await entry.getByTitle('Retained Node').filter({hasText: 'three'}).waitFor();
  expect(problems).toEqual([]);
});

test('attributes, tags and texts that the page reports issues about are marked, and lead to the issues', async () => {
  const {page, problems} = await openPanel(
    {
      'index.html': `<!doctype html><style>select, ::picker(select) { appearance: base-select }</style>
        <label for="nobody">a</label><label>b</label><select name="s"><div>c</div></select>`,
    },
    {experiments: ['highlight-errors-elements-panel']},
  );
  // The word "select" also occurs in the style element's row, so the last match is taken. The row
  // must be opened, or the text inside has no row that could be marked.
  await page.locator('#elements-content li', {hasText: 'select'}).last().click();
  await page.keyboard.press('ArrowRight');
  const marks = page.locator('.violating-element');
  // One mark of each kind: the attribute that names an id nobody has, the tag of a label without a
  // control, and the text inside the select.
  await expect.poll(() => marks.allTextContents()).toEqual(['for', 'label', 'c']);
  await marks.last().hover();
  await page.getByText('View Issue:').click();
  await page.getByText('A select holds an element that does not belong there').waitFor();
  expect(problems).toEqual([]);
});

/*
 * Edits styles in the Elements panel and checks in the inspected page that the edits arrive, can
 * be undone and survive changes of the page. A click in the element tree selects the element whose
 * rules the Styles pane shows, keys go to the field in focus, and evaluating in the page reads the
 * result. Several tests replace the document or the element in the middle of typing: the pane is
 * then drawn anew, while the typed text has to go on as if nothing had happened.
 */
import {transform} from 'lightningcss';
import {expect, test} from 'vitest';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('in the Elements panel, rules are edited and undone, copied, and lead to Computed and Sources', async () => {
  const site = await workbench.openSite({
    'index.html': '<!doctype html><link rel="stylesheet" href="a.css"><p>text</p>',
    'a.css': 'body {\n  order: 1;\n  grid-template-areas: "a" "b";\n}\n@supports (top: 0) { html > * {top: 0} }',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {
    panel: 'elements',
    context: {permissions: ['clipboard-read', 'clipboard-write']},
  });
  const keys = page.keyboard;
  // Returns an unfinished poll; the caller adds the matcher, and the expression is evaluated in
  // the page until it fits.
  const inPage = (expression: string) => expect.poll(() => site.evaluate(expression));
  const order = page.locator('.styles-section li', {hasText: 'order'});
  const choose = async (label: string) => {
    await order.locator('.webkit-css-property').click({button: 'right'});
    await page.getByText(label, {exact: true}).click();
  };

  await page.locator('.query-text').click();
  await keys.type('(left: 0)');
  await keys.press('Enter');
  await inPage('document.styleSheets[0].cssRules[1].conditionText').toBe('(left: 0)');
  await keys.press('Control+z');
  await inPage('document.styleSheets[0].cssRules[1].conditionText').toBe('(top: 0)');
  await page.locator('.query-text', {hasText: 'top'}).waitFor();

  await order.locator('.value').click();
  await keys.press('ArrowUp');
  await inPage('getComputedStyle(document.body).order').toBe('2');
  await page.locator('#elements-content li.selected').click();
  await choose('Copy all CSS changes');
  // The closing brace must follow order: 2 directly, so grid-template-areas, which stands next in
  // the rule but was not changed, may not be copied.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toMatch(/order: 2;\n}\s*$/);

  await choose('View computed value');
  // Anchored at the start, because the computed list can also hold the border properties, whose
  // names contain order.
  const computed = page.locator('rorezuvu-computed-style-property', {hasText: /^\s*order/});
  await computed.hover();
  await computed.locator('.goto').click();
  await page.getByRole('link', {name: /a\.css:1$/}).click();
  await page.locator('.cm-line', {hasText: 'order: 2;'}).waitFor();
  expect(problems).toEqual([]);
});

test('an undo in Sources does not take all unsaved rules away after the Styles pane has changed their sheet', async () => {
  const site = await workbench.openSite({
    'index.html': '<!doctype html><link rel="stylesheet" href="a.css"><p>text</p>',
    'a.css': 'p {order: 1;}',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  await page.getByRole('link', {name: /a\.css:1$/}).click();
  const editor = page.locator('#sources-panel-sources-view .cm-content');
  await editor.click();
  await page.keyboard.press('Control+End');
  await page.keyboard.insertText(' i {top: 0}');
  await page.getByRole('tab', {name: 'Elements'}).click();
  await page.locator('.styles-section li', {hasText: 'order'}).locator('.value').click();
  await page.keyboard.press('ArrowUp');
  await expect.poll(() => site.evaluate('getComputedStyle(document.querySelector("p")).order')).toBe('2');
  await page.getByRole('tab', {name: 'Sources'}).click();
  // The sheet now has two edits: order: 2 from the Styles pane and the i rule typed here but not
  // saved. The one must be merged into the text without losing the other, and both must still be
  // there after the undo and further typing below.
  await expect.poll(() => editor.textContent()).toBe('p {order: 2;} i {top: 0}');
  await editor.click();
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+End');
  await page.keyboard.insertText(' b {top: 0}');
  await expect.poll(() => editor.textContent()).toBe('p {order: 2;} i {top: 0} b {top: 0}');
  expect(problems).toEqual([]);
});

test('a sheet in UTF-8 without a charset keeps its characters in the page when a rule is emptied, and on an undo', async () => {
  // The character in the content takes three bytes in UTF-8 but is one character, so places
  // counted in bytes and in characters differ for the rules behind it. The last rule shows whether
  // an edit has touched more than its own range.
  const site = await workbench.openSite({
    'index.html': '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="a.css"><p>text</p>',
    'a.css': Buffer.from('b { content: "茶"; } p { order: 1; } p { top: 0px; }'),
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  const rules = () => site.evaluate("Array.from(document.styleSheets[0].cssRules, rule => rule.cssText).join(' ')");
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  await page.locator('.styles-section li', {hasText: 'order'}).locator('.webkit-css-property').click();
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  await expect.poll(rules).toBe('b { content: "茶"; } p { } p { top: 0px; }');
  // Moves the focus out of the pane's field to the tree, so that Control+z undoes the change of
  // the sheet and not typing in a field.
  await page.locator('#elements-content li.selected').click();
  await page.keyboard.press('Control+z');
  await expect.poll(rules).toBe('b { content: "茶"; } p { order: 1; } p { top: 0px; }');
  expect(problems).toEqual([]);
});

test('links and Ctrl+click lead to their rules, also if the browser has misread the icons before them', async () => {
  const icons = Array.from({length: 300}, (_, i) => `.i${i}::before{content:"${String.fromCharCode(0xe900 + i)}"}`);
  const authored = `${icons.join('\n')}\nbody p{left:0}\n${'i{left:0}\n'.repeat(99)}`;
  const built = transform({filename: 'b.scss', code: Buffer.from(authored), minify: true, sourceMap: true});
  const head = '<link rel="stylesheet" href="a.css"><link rel="stylesheet" href="b.css">';
  const site = await workbench.openSite({
    'index.html': `<!doctype html><meta charset="utf-8">${head}<p>text</p>`,
    'b.css': Buffer.from(`${built.code}\n/*# sourceMappingURL=b.map */`),
    'b.map': String(built.map),
    'a.css': Buffer.from(`${icons.join('')}p{order:1}@media (min-width:1px){p{top:0}}${'b{left:0}'.repeat(99)}`),
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  const line = page.locator('#sources-panel-sources-view .cm-highlightedLine');
  const rule = (name: string) => page.locator('.styles-section', {hasText: name});
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  // The expected lines are those of the editor: a.css is shown formatted, so its one line has
  // become many, while b.scss, reached through the source map, appears as it was authored.
  for (const [link, text] of [
    [rule('order').getByRole('link', {name: 'a.css:1'}), 'p {'],
    [rule('order').locator('.value'), 'order: 1'],
    [rule('top').locator('.query-text'), '@media (min-width: 1px) {'],
    [rule('left').getByRole('link', {name: 'b.scss:301'}), 'body p{left:0}'],
  ] as const) {
    await link.click({modifiers: ['ControlOrMeta']});
    await expect.poll(async () => (await line.textContent())?.trim()).toBe(text);
    await page.getByRole('tab', {name: 'Elements'}).click();
  }
  // The last click counts, although the first sheet must be read to find its place.
  await page.locator('.styles-section-subtitle button', {hasText: /a\.css:1|b\.scss:301/}).evaluateAll(links => {
    // Clicked in one go, so no link can finish before the next is clicked. The pane lists the more
    // specific body p rule before p, so in reverse order its link is the last one, and its line
    // must win.
    for (const link of links.reverse()) {
      (link as HTMLElement).click();
    }
  });
  await started(page);
  expect((await line.textContent())?.trim()).toBe('body p{left:0}');
  expect(problems).toEqual([]);
});

test('declarations are typed one after the other, with their colons and semicolons', async () => {
  const site = await workbench.openSite({'index.html': '<!doctype html><style>p { order: 1 }</style><p>text</p>'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  await page.locator('.styles-section li', {hasText: 'order'}).locator('.value').click();
  // Starts in the value of order. A colon leads from name to value and a semicolon to the next
  // declaration, so the punctuation must move the focus and not end up in the text.
  await page.keyboard.type('2; top: 3px; left: 4px; width: 5px;', {delay: 50});
  await expect
    .poll(() => site.evaluate('document.styleSheets[0].cssRules[0].cssText'))
    .toBe('p { order: 2; top: 3px; left: 4px; width: 5px; }');
  expect(problems).toEqual([]);
});

test('a declaration that is being typed while the page reloads is written to the new page, if its rule is still there', async () => {
  const rules = '<style>p { order: 1; top: 0 } i { left: 0 } p { left: 1px }</style>';
  const site = await workbench.openSite({
    'index.html': `<!doctype html>${rules}<p style="width: 1px">text</p>`,
    'other.html': `<!doctype html>${rules}<i>other</i>`,
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  const type = (text: string) => page.keyboard.type(text, {delay: 50});
  const goTo = async (path: string) => {
    // The timeout lets the evaluation return before the navigation begins. The mark is missing in
    // the new document, so the poll sees false for the old one, null while evaluation fails, and
    // then the loading state up to complete.
    await site.evaluate(`window.isOld = true; setTimeout(() => location.href = '${path}')`);
    await expect.poll(() => site.evaluate('!window.isOld && document.readyState').catch(() => null)).toBe('complete');
  };
  // Reads the inline style and the first rule together, so an edit that lands in the wrong one of
  // them is noticed. Without a styled element the first entry arrives as null.
  const inPage = () =>
    site.evaluate('[document.querySelector("[style]")?.style.cssText, document.styleSheets[0].cssRules[0].cssText]');

  await page.locator('.styles-section li', {hasText: 'order'}).locator('.value').click();
  await type('2');
  await goTo('/index.html');
  await type('3');
  await page.keyboard.press('Enter');
  await expect.poll(inPage).toEqual(['width: 1px;', 'p { order: 23; top: 0px; }']);

  await page.locator('.webkit-css-property.text-prompt', {hasText: 'top'}).waitFor();
  // Enter has moved on to the name of the next declaration, top, and left: is typed over it. The
  // reload brings back order: 1 and top: 0, so the finished declaration is added to the new rule
  // before top instead of replacing it.
  await type('left:');
  await page.locator('.value.text-prompt', {hasText: '0'}).waitFor();
  await goTo('/index.html?again');
  await type('4px;');
  await expect.poll(inPage).toEqual(['width: 1px;', 'p { order: 1; left: 4px; top: 0px; }']);

  await page.keyboard.press('Escape');
  await page.locator('.styles-section li', {hasText: 'width'}).locator('.value').click();
  await type('2');
  await goTo('/other.html');
  await type('3px;order:4;');
  // The new page has no p, so what was typed must go nowhere. Nothing changes that could be polled
  // for; waiting until the pane shows the new page's rules keeps the check from passing too early.
  await page
    .locator('.styles-section', {hasText: /^i/})
    .or(page.locator('.styles-section', {hasText: 'body'}))
    .first()
    .waitFor();
  expect(await inPage()).toEqual([null, 'p { order: 1; top: 0px; }']);
  expect(problems).toEqual([]);
});

test('what is being typed while the page makes the element anew is written as a whole', async () => {
  const site = await workbench.openSite({
    'index.html': '<!doctype html><style>p { order: 1 }</style><div><p style="left: 1px">text</p></div>',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: '<div>'}).first().click();
  await page.keyboard.press('ArrowRight');
  // The order is in the sheet and the left in the style attribute, so both kinds of rule are
  // covered. The element is replaced between 2 and 34px. For order two Backspaces remove the unit,
  // leaving 234; left becomes 234px.
  for (const name of ['order', 'left']) {
    await page.locator('#elements-content li', {hasText: 'text'}).last().click();
    await page.locator('.styles-section li', {hasText: name}).locator('.value').click();
    await page.keyboard.type('2', {delay: 50});
    await site.evaluate(`document.querySelector('div').innerHTML = '<p style="left: 1px">text</p>'`);
    await page.keyboard.type('34px', {delay: 100});
    for (const _ of name === 'order' ? 'px' : '') {
      await page.keyboard.press('Backspace');
    }
    await page.keyboard.press('Enter');
    await expect.poll(() => site.evaluate(`getComputedStyle(document.querySelector('p')).${name}`)).toMatch(/^234/);
    await page.keyboard.press('Escape');
  }

  await page.locator('.styles-section').first().click();
  await page.keyboard.type('top: 1px', {delay: 50});
  await expect.poll(() => site.evaluate(`document.querySelector('p').style.top`)).toBe('1px');
  // Writing the markup back makes a new element from the old one's current state, so it already
  // has the half-typed top: 1px. The rest must change that declaration; the pattern below refuses
  // a text in which top occurs twice.
  await site.evaluate(`document.querySelector('div').innerHTML += ''`);
  await page.keyboard.type(' !important', {delay: 50});
  await page.keyboard.press('Enter');
  const styleText = () =>
    site.evaluate(`document.querySelector('p').getAttribute('style').replace(/\\s+/g, ' ').trim()`);
  await expect.poll(styleText).toMatch(/^(?!.*top.*top).*top: 1px !important;/);

  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  await page.locator('.styles-section .selector').filter({hasText: /^p$/}).first().click();
  await page.keyboard.type('p, .a', {delay: 50});
  await site.evaluate(`document.querySelector('div').innerHTML = '<p style="left: 1px">text</p>'`);
  // The selector was half typed when the element was replaced; both parts together must give p,
  // .abcd, not a selector made of one of them.
  await page.keyboard.type('bcd', {delay: 100});
  await page.keyboard.press('Enter');
  await expect.poll(() => site.evaluate('document.styleSheets[0].cssRules[0].selectorText')).toBe('p, .abcd');
  expect(problems).toEqual([]);
});

test('typing also goes on if the new element is reported long after the removal of the old one', async () => {
  const site = await workbench.openSite({'index.html': '<!doctype html><div><p style="order: 1">text</p></div>'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  // Holds back each report of an inserted node by 300 ms. The messages form a chain of promises,
  // so later ones wait too and their order is kept. A route applies to sockets opened after it is
  // set, hence the reload below.
  await page.routeWebSocket(/./, route => {
    let sent = Promise.resolve();
    route.connectToServer().onMessage(message => {
      const delay = String(message).includes('"DOM.childNodeInserted"') ? 300 : 0;
      sent = sent.then(() => new Promise(resolve => setTimeout(resolve, delay))).then(() => route.send(message));
    });
  });
  await page.reload();
  await started(page);
  await page.locator('#elements-content li', {hasText: '<div>'}).first().click();
  await page.keyboard.press('ArrowRight');
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  await page.locator('.styles-section li', {hasText: 'order'}).locator('.value').click();
  await page.keyboard.type('2');
  await site.evaluate(`document.querySelector('div').innerHTML = '<p style="order: 1">text</p>'`);
  // With 500 ms between the keys, the 3 can come while the new element is still unreported and the
  // 4 after its report.
  await page.keyboard.type('34', {delay: 500});
  await page.keyboard.press('Enter');
  await expect.poll(() => site.evaluate(`document.querySelector('p').style.order`)).toBe('234');
  expect(problems).toEqual([]);
});

test('a click on a checkbox counts also if its rule is drawn anew before the button is released', async () => {
  const site = await workbench.openSite({'index.html': '<!doctype html><style>p { order: 1 }</style><p>text</p>'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  const checkbox = page.locator('.styles-section li', {hasText: 'order'}).locator('input');
  await checkbox.hover();
  // The handle stays with this very node, whereas the locator would find the new checkbox; that is
  // how the poll notices the redrawing. A browser sends a click to the checkbox only if it is both
  // pressed and released on it, so here the pane itself must make the click count.
  const old = await checkbox.elementHandle();
  await page.mouse.down();
  await site.evaluate(`document.querySelector('p').className = 'a'`);
  await expect.poll(() => old?.evaluate(element => element.isConnected)).toBe(false);
  await checkbox.waitFor();
  await page.mouse.up();
  await expect.poll(() => site.evaluate('document.styleSheets[0].cssRules[0].cssText')).toBe('p { }');
  expect(problems).toEqual([]);
});

test('text selected past the left edge of the Styles pane is that of the pane', async () => {
  // The rules differ in their numbers, so the copied text tells which of them was selected: the
  // one with 7 and no neighbour.
  const rules = Array.from({length: 40}, (_, i) => `p { display: flex; transition: top ${i}s ease; left: ${i}px }`);
  const site = await workbench.openSite({'index.html': `<!doctype html><style>${rules.join('\n')}</style><p>text</p>`});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {
    panel: 'elements',
    context: {permissions: ['clipboard-read', 'clipboard-write']},
  });
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  const row = page.locator('.styles-section li', {hasText: 'left: 7px'});
  await row.scrollIntoViewIfNeeded();
  const before = (await row.boundingBox())!;
  const left = row.locator('.value');
  const {x, y, width} = (await left.boundingBox())!;
  await page.mouse.move(x + width, y + 8);
  await page.mouse.down();
  // Ends 200 pixels left of the row, outside the pane, and somewhat higher, so the selection has
  // to run back to the first declaration. The steps give the page several moves, as a real drag
  // does.
  await page.mouse.move(before.x - 200, y - 24, {steps: 4});
  await page.mouse.up();
  await page.keyboard.press('Control+c');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(
    /^\s*display: flex;\n\s*transition: top 7s ease;\n\s*left: 7px$/,
  );
  // The drag must not have scrolled the pane, so the row is where it was before.
  expect(await row.boundingBox()).toEqual(before);
  expect(problems).toEqual([]);
});

test('controls in a tooltip of the Styles pane can be clicked', async () => {
  const site = await workbench.openSite({'index.html': '<!doctype html><style>p { left: 1px }</style><p>text</p>'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'elements'});
  await page.locator('#elements-content li', {hasText: 'text'}).last().click();
  const name = page.locator('.styles-section li', {hasText: 'left: 1px'}).locator('.webkit-css-property');
  // The tooltip must stay open while the mouse moves from the property to the control in it. The
  // setting is compared with a string, since local storage holds nothing else.
  await name.hover();
  await page.getByLabel("Don't show").click();
  await expect
    .poll(() => page.evaluate(() => localStorage.getItem('show-css-property-documentation-on-hover')))
    .toBe('false');
  expect(problems).toEqual([]);
});

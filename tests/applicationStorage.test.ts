/*
 * Drives a storage panel in a browser and compares what it shows with what the inspected site
 * really holds: local storage, cookies, IndexedDB, caches, buckets and the quota. Each test opens
 * a panel of its own on the shared workbench, in most cases with code that fills the stores first.
 * From there `page` is the panel, where rows are edited and keys pressed, while `site` runs code
 * in the inspected page or sends protocol commands to it. The steps of a test build on one
 * another: the selected row, the open editor and the stored data carry over from line to line, so
 * moving a step changes what the later keys hit.
 */
import {expect, test} from 'vitest';
import {openApplicationPanel} from './helpers/applicationPanel.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

/**
 * Awaited at the top level, so that the workbench is ready before a test is registered; if this
 * fails, none of them runs.
 */
const workbench = await workbenchForTests();

test('local storage follows the page, and the page sees every edit', async () => {
  const {site, page, problems, select, row, edit, press, inPage} = await openApplicationPanel(
    workbench,
    'fillSmallStores()',
  );
  // The row of the other origin has to appear before the switch back, so that the second selection
  // really replaces a filled table.
  await select('Local storage', site.otherOrigin);
  await row('mill').waitFor();
  await select('Local storage', site.origin);
  // The doubled backslash leaves the escape to the page, which stores a real line break. The value
  // has 3 + 9000 + 3 = 9006 characters, so an editor that shortens long text or flattens lines
  // would show up in the comparison below.
  await site.evaluate("localStorage.long = 'a\\n ' + 'x'.repeat(9000) + 'END'");

  await row('long').locator('.value-column').dblclick();
  // Collapses the selection to the start of the text. Without it, the typed character would
  // replace what is selected instead of standing in front of it.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  await inPage('localStorage.long').toBe(`!a\n ${'x'.repeat(9000)}END`);

  // A rename, and on into the value of the same row.
  await edit(row('cart').locator('.key-column'), 'basket', 'Tab');
  // A missing key reads as undefined, which becomes null when the array is passed on from the
  // page. The value has to move along with the new name.
  await inPage('[localStorage.cart, localStorage.basket]').toEqual([null, '{"items":3}']);
  await page.keyboard.insertText('full');
  await page.keyboard.press('Enter');
  await inPage('localStorage.basket').toBe('full');

  await page.keyboard.press('Escape');
  await edit(page.locator('.creation-node .key-column'), 'new', 'Tab');
  await page.keyboard.insertText('entry');
  await page.keyboard.press('Enter');
  await inPage('localStorage.new').toBe('entry');

  await row('empty').click();
  await press('Delete Selected');
  // Of the keys so far, “cart” has become “basket” and “empty” is deleted, while “long” was
  // written by the page and “new” by the creation row.
  await inPage('Object.keys(localStorage).sort()').toEqual(['basket', 'long', 'new']);

  // Reloads the panel, not the site. No storage is selected afterwards, so the panel has to come
  // back to the local storage by itself.
  await page.reload();
  await row('basket').waitFor();
  await press('Clear All');
  await inPage('localStorage.length').toBe(0);
  // Clearing the local storage must leave the session storage of the same origin alone.
  await select('Session storage', site.origin);
  await row('pay').waitFor();
  expect(problems).toEqual([]);
});

test('after an edit, a deletion or a change by the page, the keys go on in the table', async () => {
  const {page, site, select, row, edit, inPage} = await openApplicationPanel(workbench);
  await site.evaluate("localStorage.a = localStorage.b = localStorage.c = '1'");
  await select('Local storage', site.origin);
  await row('b').waitFor();
  // The page hears of both edits late.
  const isBusy = site.evaluate('for (const end = performance.now() + 2000; performance.now() < end; );');
  // The evaluation above isn't awaited: its loop blocks the page for two seconds while these keys
  // are pressed, so the table can't count on the page's notice of one edit before the next begins.
  await edit(row('b').locator('.value-column'), '2');
  // Goes on in the row that was just edited and opens its key. The entry changes from b=1 to b=2
  // and then to d=2, so the rename has to carry the new value, not the one the page last reported.
  await page.keyboard.press('Enter');
  await page.keyboard.type('d');
  await page.keyboard.press('Enter');
  await isBusy;
  await inPage('localStorage.d').toBe('2');

  await row('d').locator('.key-column').click();
  await site.evaluate("localStorage.d = 'written'");
  // Makes sure that the page's change has reached the selected row before Delete is pressed; the
  // selection has to outlast that update.
  await row('written').waitFor();
  await page.keyboard.press('Delete');
  await row('d').waitFor({state: 'detached'});
  // Nothing is clicked in between, so this relies on another row being selected after the first
  // deletion. Of a, c and d, one entry is left.
  await page.keyboard.press('Delete');
  await inPage('localStorage.length').toBe(1);
});

test('cookies are edited, created and cleared, and survive a refused rename', async () => {
  const {site, page, problems, select, row, edit, press, sees, inPage} = await openApplicationPanel(
    workbench,
    'fillSmallStores()',
  );
  await select('Cookies', site.origin);
  await row('user').locator('.size-column').click();
  await page.getByText('Show URL-decoded').click();
  await sees('ann lee');

  // A lone percent sign is no valid URL encoding, and decoding it throws. As decoding is still
  // switched on, the preview has to fall back to the text as it is.
  await edit(row('user').locator('.value-column'), '100%', 'Enter');
  await page.keyboard.press('Escape');
  await inPage('document.cookie').toBe('user=100%');
  await page.locator('.cookie-preview-value', {hasText: '100%'}).waitFor();

  // What is being typed outlives a reload.
  await row('user').locator('.value-column').dblclick();
  await page.keyboard.type('typed');
  // The timer lets the evaluation return before the reload destroys the context that it runs in.
  await site.evaluate('void setTimeout(() => location.reload())');
  // Longer than the table needs to follow.
  await page.waitForTimeout(500);
  // Continues the text begun before the reload. The stored “typed on” shows that the editor kept
  // both its content and the caret.
  await page.keyboard.type(' on');
  await page.keyboard.press('Enter');
  await inPage('document.cookie').toBe('user=typed on');
  await edit(row('user').locator('.value-column'), '100%', 'Enter');
  await page.keyboard.press('Escape');

  // The prefix requires the attribute Secure.
  await edit(row('user').locator('.name-column'), '__Secure-user');
  await sees('A name with the prefix “__Secure-” requires the attribute Secure.');
  await page.keyboard.press('Escape');
  // The refused name must leave the table as well, not only the store; the cookie is still there
  // under its old name and can be renamed to an allowed one.
  await row('__Secure-user').waitFor({state: 'detached'});
  await inPage('document.cookie').toBe('user=100%');
  await edit(row('user').locator('.name-column'), 'guest');
  await page.keyboard.press('Escape');
  await inPage('document.cookie').toBe('guest=100%');

  await edit(page.locator('.creation-node .name-column'), 'made', 'Tab');
  await page.keyboard.insertText('here');
  // No Enter is pressed here: leaving the creation row by a click elsewhere has to store the
  // cookie too.
  await row('guest').locator('.size-column').click();
  await inPage('document.cookie').toContain('made=here');

  await site.evaluate("document.cookie = 'late=1'");
  await row('late').waitFor();
  await press('Clear all cookies');
  await inPage('document.cookie').toBe('');
  // The refused rename may be reported as a failed Network.setCookie, so those problems are let
  // through; any other one fails the test.
  expect(problems.filter(problem => !problem.includes('Network.setCookie'))).toEqual([]);
});

test('after an edit, deleted cookies leave the table, and a renamed one keeps its row', async () => {
  const {site, page, select, row, edit, press, inPage} = await openApplicationPanel(workbench);
  await site.evaluate("for (const name of ['basket', 'lang', 'user']) document.cookie = name + '=1'");
  // Leaves out the row for new cookies, so that an empty table gives an empty array. It reads at
  // once, without waiting.
  const rows = () => page.locator('.data-grid-data-grid-node:not(.creation-node) .name-column').allTextContents();
  await select('Cookies', site.origin);
  await edit(row('user').locator('.value-column'), '2');
  await inPage('document.cookie').toContain('user=2');
  await row('basket').locator('.size-column').click();
  await page.keyboard.press('Delete');
  await row('basket').waitFor({state: 'detached'});

  // All at once, as the browser takes its time.
  await edit(row('lang').locator('.name-column'), 'zone', 'Tab');
  // Each step has to work on the cookie that the one before leaves behind: lang=1 becomes zone=1,
  // then zone=3, then zoo=3. If they overlapped, a cookie “zone” or “lang” could remain.
  await page.keyboard.insertText('3');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.insertText('zoo');
  await page.keyboard.press('Enter');
  await inPage('document.cookie.split("; ").sort()').toEqual(['user=2', 'zoo=3']);
  // Uses the old name of the renamed cookie again. It has to get a row of its own, and the
  // selection has to stay on “zoo”, which the Delete below then removes.
  await site.evaluate("document.cookie = 'lang=1'");
  await row('lang').waitFor();
  expect((await rows()).toSorted()).toEqual(['lang', 'user', 'zoo']);
  await page.keyboard.press('Delete');
  await inPage('document.cookie.split("; ").sort()').toEqual(['lang=1', 'user=2']);

  await edit(row('user').locator('.path-column'), '/shop');
  await press('Clear all cookies');
  await expect.poll(rows).toEqual([]);
  // A cookie with the path /shop is missing from document.cookie on a page outside that path, so
  // only the browser's full list shows that it was deleted.
  expect((await site.send('Network.getAllCookies')).cookies).toEqual([]);
});

test('clearing deletes no cookie that the filter hides, nor those that are listed meanwhile', async () => {
  const {site, page, select, row, edit, press} = await openApplicationPanel(workbench);
  await site.evaluate("for (const name of ['cart', 'lang', 'user']) document.cookie = name + '=first'");
  await site.send('Network.setCookie', {url: site.otherOrigin, name: 'other', value: 'first'});
  // A row whose cookie was edited so that it no longer belongs in the list stays in the table,
  // marked as inactive.
  const inactive = (text: string) => page.locator('.data-grid-data-grid-node.inactive', {hasText: text});
  // Reads the names across all origins and paths, unlike document.cookie, and polls because
  // deletions take a while.
  const stored = () =>
    expect.poll(async () => {
      const {cookies} = (await site.send('Network.getAllCookies')) as {cookies: Array<{name: string}>};
      return cookies.map(({name}) => name).toSorted();
    });
  await select('Cookies', site.origin);
  await page.getByRole('textbox', {name: 'Filter'}).first().click();
  await page.keyboard.insertText('first');
  // The filter looks for “first”, so this edit takes “lang” out of it. “cart” below still matches
  // the filter but leaves the listed path, which is why clearing takes “cart” and “user” and
  // spares “lang”.
  await edit(row('lang').locator('.value-column'), 'second');
  await inactive('lang').waitFor();
  await edit(row('cart').locator('.path-column'), '/shop');
  await inactive('cart').waitFor();
  await press('Clear filtered cookies');
  await stored().toEqual(['lang', 'other']);
  await row('cart').waitFor({state: 'detached'});
  await inactive('lang').waitFor();

  await site.evaluate("document.cookie = 'user=first'");
  await row('user').waitFor();
  const unfilter = await page.getByRole('button', {name: 'Clear', exact: true}).first().elementHandle();
  // Both clicks happen in one task, so the filter is gone before the browser can answer anything
  // that clearing asks of it. “lang”, listed again by then, must not be deleted.
  await page.getByRole('button', {name: 'Clear filtered cookies'}).evaluate((clear, unfilter) => {
    (clear as HTMLElement).click();
    (unfilter as HTMLElement).click();
  }, unfilter);
  // Edits and deletions take effect in turn.
  await edit(row('lang').locator('.value-column'), 'third');
  // Once this edit has arrived, the clearing before it is over. Otherwise the check below could
  // pass while cookies were still about to be deleted.
  await expect.poll(() => site.evaluate('document.cookie')).toContain('lang=third');
  await stored().toEqual(['lang', 'other', 'user']);
});

test('a cookie that an edit takes out of the list keeps its row, and the keys hit no other one', async () => {
  const {site, page, select, row, edit, inPage} = await openApplicationPanel(workbench);
  await site.evaluate("for (const name of ['basket', 'lang', 'user', 'zone']) document.cookie = name + '=first'");
  const inactive = (text: string) => page.locator('.data-grid-data-grid-node.selected.inactive', {hasText: text});
  const remaining = () => inPage('document.cookie.split("; ").sort().join()');
  await select('Cookies', site.origin);

  // The browser stores this path in another form.
  await edit(row('basket').locator('.path-column'), '/my shop');
  await inactive('/my%20shop').waitFor();
  // The row has to know the cookie by the path the browser stored, /my%20shop. With the typed one,
  // the edit would leave the old cookie behind.
  await edit(inactive('basket').locator('.path-column'), '/');
  await remaining().toBe('basket=first,lang=first,user=first,zone=first');
  await inactive('basket').waitFor({state: 'detached'});
  await edit(row('basket').locator('.path-column'), '/shop');
  await inactive('basket').waitFor();
  await page.keyboard.press('Delete');
  await row('basket').waitFor({state: 'detached'});
  // The cookie under /shop is gone and the other three remain, so Delete hit the inactive row and
  // not a listed neighbour.
  expect((await site.send('Network.getAllCookies')).cookies).toHaveLength(3);

  await page.getByRole('textbox', {name: 'Filter'}).first().click();
  await page.keyboard.insertText('first');
  await edit(row('lang').locator('.value-column'), 'second');
  await inactive('second').waitFor();
  // The filter hides this cookie, yet its inactive row has to follow the page's change, and Delete
  // has to remove it afterwards.
  await site.evaluate("document.cookie = 'lang=third'");
  await inactive('third').waitFor();
  await page.keyboard.press('Delete');
  await remaining().toBe('user=first,zone=first');
  await edit(row('user').locator('.value-column'), 'second');
  await inactive('second').waitFor();
  await site.evaluate("document.cookie = 'user=; max-age=0'");
  await row('user').waitFor({state: 'detached'});
  // Nor is another one chosen when the page removes a cookie.
  expect(await page.locator('.data-grid-data-grid-node.selected').count()).toBe(0);
});

test('an entry for whose new name there is no room stays under the old one', async () => {
  const {site, select, row, edit, sees, inPage} = await openApplicationPanel(workbench);
  // One copy of the value fits into the storage, but two, 5,400,000 characters, don't. Writing the
  // new key while the old one exists therefore fails, and the old entry must survive that.
  await site.evaluate("localStorage.big = 'x'.repeat(2_700_000)");
  await select('Local storage', site.origin);
  await edit(row('big').locator('.key-column'), 'larger');
  await sees('“larger” was not stored.');
  await row('big').waitFor();
  expect(await row('larger').count()).toBe(0);
  await inPage('[localStorage.length, localStorage.big.length]').toEqual([1, 2_700_000]);
});

test('neither a new name nor a new entry or cookie replaces another one', async () => {
  const {site, page, select, row, edit, sees, inPage} = await openApplicationPanel(
    workbench,
    'fillSmallStores(); document.cookie = "other=1"',
  );
  const creation = (column: string) => page.locator(`.creation-node .${column}-column`);
  await select('Local storage', site.origin);
  await edit(row('empty').locator('.key-column'), 'cart');
  await sees('there already is an entry “cart”');
  await page.keyboard.press('Escape');
  await row('empty').waitFor();
  await edit(creation('key'), 'empty', 'Tab');
  await page.keyboard.insertText('new');
  await page.keyboard.press('Enter');
  await sees('there already is an entry “empty”');
  // Spreading gives a plain object with every entry, so this also shows that neither value was
  // overwritten and nothing was added.
  await inPage('({...localStorage})').toEqual({cart: '{"items":3}', empty: ''});

  await page.keyboard.press('Escape');
  await select('Cookies', site.origin);
  await edit(row('other').locator('.name-column'), 'user');
  await sees('there already is a cookie “user”');
  await page.keyboard.press('Escape');
  await inPage('document.cookie.split("; ").sort()').toEqual(['other=1', 'user=ann%20lee']);
});

test('thousands of entries are filtered without asking the page, and follow it all the same', async () => {
  const {site, page, select, row} = await openApplicationPanel(workbench);
  await site.evaluate('for (let i = 0; i < 5000; i++) localStorage["product " + i] = "box " + i % 7');
  await select('Local storage', site.origin);
  await row('product 0').waitFor();
  // The endless loop keeps the page from answering, so the filter has to work on what the panel
  // already has. The evaluation rejects when it is terminated below, hence the empty catch.
  const busy = site.evaluate('for (;;);').catch(() => {});
  await page.locator('.toolbar-input-prompt').first().click();
  // Entry 4999 has the value “box 1”, as 4999 = 7 · 714 + 1. Neither its key nor its value
  // contains the whole text, so the filter has to look at both together and ignore case.
  await page.keyboard.insertText('4999 BOX');
  await row('product 0').waitFor({state: 'detached'});
  await row('product 4999').waitFor();
  await site.send('Runtime.terminateExecution');
  await busy;
  await site.evaluate('localStorage.other = "14999 boxes"; localStorage.hidden = ""');
  await row('other').waitFor();
  expect(await row('hidden').count()).toBe(0);
  // The focus is still in the filter, so these keys must empty its text and not delete entries;
  // “product 0” comes back.
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('Delete');
  await row('product 0').waitFor();
});

test('a cookie survives an edit that means the same to the browser', async () => {
  const {site, page, select, row, edit, sees} = await openApplicationPanel(workbench);
  const url = site.otherOrigin;
  const partitionKey = {topLevelSite: 'http://127.0.0.1', hasCrossSiteAncestor: true};
  const cookies = [{name: 'plain'}, {name: 'deep', path: '/shop'}, {name: 'parted', secure: true, partitionKey}];
  for (const cookie of cookies) {
    await site.send('Network.setCookie', {url, value: 'kept', ...cookie});
  }
  const stored = async () => {
    const {cookies} = (await site.send('Network.getAllCookies')) as {cookies: Array<{name: string; path: string}>};
    return cookies.map(({name, path}) => `${name} ${path}`).toSorted();
  };
  await select('Cookies', url);
  // An empty path means “/” to the browser, so the old and the edited cookie are the same one.
  // Storing the new one and then deleting the old one would lose it; the same goes for the domain
  // in capitals and the trailing slash below.
  await edit(row('plain').locator('.path-column'), '');
  await page.keyboard.press('Escape');
  await expect.poll(() => row('plain').locator('.path-column').textContent()).toBe('/');
  await edit(row('plain').locator('.domain-column'), 'LOCALHOST');
  await sees('The cookie “plain” stays as it is');
  await edit(row('parted').locator('.partition-key-site-column'), 'http://127.0.0.1/');
  await sees('The cookie “parted” stays as it is');
  expect(await stored()).toEqual(['deep /shop', 'parted /', 'plain /']);
});

test('a cookie that the document itself brought is listed although the browser refused it', async () => {
  const {site, select, row} = await openApplicationPanel(workbench, 'fillSmallStores()');
  await select('Cookies', site.origin);
  await row('user').waitFor();
  await site.evaluate('location.assign("next.html?cookies")');
  await row('accepted').waitFor();
  await row('refused').getByTitle('"SameSite=None" attribute but did not have the "Secure"').waitFor();
  // The next document didn't bring the refused cookie, so its row has to go.
  await site.evaluate('location.assign("/")');
  await row('refused').waitFor({state: 'detached'});
});

test('a database of 10,000 entries is paged and filtered, and a deletion takes one entry whatever its key', async () => {
  const {site, page, problems, select, item, row, press, sees, inPage} = await openApplicationPanel(
    workbench,
    'fillDatabase(10000)',
  );
  await select('IndexedDB', 'pantry', 'items');
  await sees('Total entries: 10000');
  await press('Show next page');
  await row("'item 100'").locator('.number-column').click();
  await page.locator('.indexed-db-data-view .toolbar-input-prompt').click();
  // The first entry from the key on is in view, also if the list was scrolled and still has the selected one.
  for (const [key, item] of [
    ['90', "'item 90'"],
    ['9999', "'item 9999'"],
  ] as const) {
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.insertText(key);
    await page.locator('.data-grid-data-grid-node.selected', {hasText: item}).waitFor();
  }
  // The store gives the entry its key, as none is passed. In the index “by-name” it comes before
  // the names that begin with “item”, so it is found on the first page there.
  await site.evaluate("inStore('items', store => store.add({name: 'a first one'}))");
  await sees('Data may be stale');
  await select('IndexedDB', 'pantry', 'items', 'by-name');
  await row('a first one').locator('.number-column').click();
  // Deletes from the index view, where the listed key is a name; the count falls from 10,001 to
  // 10,000, so exactly one entry went.
  await page.keyboard.press('Delete');
  await inPage("inStore('items', store => store.count())").toBe(10000);

  await select('IndexedDB', 'pantry', 'odd-keys');
  const left = ['infinite', 'date', 'text', 'binary', 'array', 'mixed', 'last'];
  for (const name of ['binary', 'mixed', 'array', 'infinite', 'date', 'text']) {
    await row(name).locator('.number-column').click();
    await press('Delete selected');
    // Keeps the expected rest in key order: after “binary”, six entries are left, and after the
    // loop only “last”. Comparing the contents as well as the total shows that the right entry was
    // deleted.
    left.splice(left.indexOf(name), 1);
    await sees(`Total entries: ${left.length}`);
    await inPage("inStore('odd-keys', store => store.getAll())").toEqual(left);
  }
  await press('Clear object store');
  await inPage("inStore('odd-keys', store => store.count())").toBe(0);

  await item('pantry').click();
  await press('Delete database');
  await press('OK');
  await sees('No indexedDB detected');
  await inPage('indexedDB.databases()').toEqual([]);
  expect(problems).toEqual([]);
});

test('in a database, the selected entry stays selected wherever it moves, and after its deletion the next one is', async () => {
  const {site, page, select, row, press, sees, inPage} = await openApplicationPanel(workbench, 'fillDatabase(52)');
  const isSelected = (text: string) => page.locator('.data-grid-data-grid-node.selected', {hasText: text}).waitFor();
  const change = async (store: string, code: string) => {
    await site.evaluate(`inStore('${store}', store => (${code}))`);
    // The notice has to appear first; a refresh before it could miss the change, and the wait for
    // its disappearance would pass at once.
    await sees('Data may be stale');
    await press('Refresh');
    await page.getByText('Data may be stale').waitFor({state: 'hidden'});
  };
  await select('IndexedDB', 'pantry', 'items');
  await row("'item 20'").locator('.number-column').click();
  // Two smaller keys push item 20 down by two rows. Deleting by position instead of by key would
  // hit item 18.
  await change('items', 'store.put({id: -2, name: "new"}), store.put({id: -1, name: "new"})');
  await press('Delete selected');
  await isSelected("'item 21'");
  await press('Delete selected');
  await isSelected("'item 22'");
  await inPage("inStore('items', store => store.getAllKeys(IDBKeyRange.bound(19, 22)))").toEqual([19, 22]);

  // At the end of a page the next entry comes from the following page. An entry that has moved there can't be deleted.
  await row("'item 50'").locator('.number-column').click();
  // Two entries were added and two deleted, so there are 52 again, and item 50 is the fiftieth and
  // last of its page.
  await page.keyboard.press('Delete');
  await isSelected("'item 51'");
  // One more entry at the front moves item 51 from the fiftieth place to the next page, which
  // leaves nothing selected to delete.
  await change('items', 'store.put({id: -3, name: "new"})');
  await expect.poll(() => page.getByRole('button', {name: 'Delete selected'}).isDisabled()).toBe(true);

  await select('IndexedDB', 'pantry', 'odd-keys');
  await row('mixed').locator('.number-column').click();
  // Keys are ordered by type, numbers before dates. Both new entries therefore come before “mixed”
  // and move it down by two rows.
  await change('odd-keys', 'store.put("first", 0), store.put("early", new Date(4))');
  await press('Delete selected');
  await isSelected('last');
  await inPage("inStore('odd-keys', store => store.getAll())").toEqual([
    'first',
    'infinite',
    'early',
    'date',
    'text',
    'binary',
    'array',
    'last',
  ]);
});

test('caches and buckets appear as the page makes them, and can be deleted', async () => {
  const {site, page, problems, select, item, row, press, sees, inPage} = await openApplicationPanel(workbench);
  await item('Cache storage').waitFor();
  await site.evaluate('fillCache()');
  const cache = await select('Cache storage', `pages - ${site.origin}/`);
  await row('app.webmanifest').click();
  await sees('What is in store');
  await site.evaluate("caches.open('pages').then(cache => cache.add('icon.svg'))");
  await sees('Total entries: 3');
  // “app.webmanifest” was selected before the cache grew, and has to be the entry that is deleted
  // now.
  await press('Delete Selected');
  await inPage("caches.match('app.webmanifest').then(Boolean)").toBe(false);
  // Unlike a response from the network, one that a script has made doesn't tell its length.
  await site.evaluate("caches.open('pages').then(cache => cache.put('made', new Response('some text')))");
  await expect.poll(() => row('made').locator('.content-length-column').innerText()).toBe('');
  await cache.click({button: 'right'});
  await page.getByRole('menuitem', {name: 'Delete'}).click();
  await inPage('caches.keys()').toEqual([]);

  await site.evaluate('Promise.all([fillBucket(), fillDatabase(1)])');
  // Being attached is enough, as an item in a collapsed part of the tree isn't visible.
  await item(`pantry - ${site.origin}`).waitFor({state: 'attached'});
  await item(`pantry - drafts - ${site.origin}`).waitFor({state: 'attached'});
  await item(`pages - drafts - ${site.origin}/`).waitFor({state: 'attached'});
  const bucket = ['Storage buckets', `drafts - ${site.origin}`];
  // The page's default storage has a database of the same name, so the panel has to read and
  // delete in the one that belongs to the bucket.
  await select(...bucket, 'IndexedDB', 'pantry', 'odd-keys');
  await row('binary').locator('.number-column').click();
  await press('Delete selected');
  await sees('Total entries: 6');
  await select(...bucket, 'Cache storage', 'pages');
  await row('next.html').waitFor();
  await select(...bucket);
  await press('Delete bucket');
  await press('OK');
  await sees('No storage buckets detected');
  await inPage('navigator.storageBuckets.keys()').toEqual([]);
  expect(problems).toEqual([]);
});

test('cookies follow a change of their attributes alone, and those set behind a hidden list are cleared too', async () => {
  const {site, problems, select, row, runAction, inPage} = await openApplicationPanel(workbench, 'fillSmallStores()');
  await select('Cookies', site.origin);
  await row('user').waitFor();
  // Reading gives just the name and value of the only cookie, so this writes the same pair again
  // and changes nothing but the attribute.
  await site.evaluate("document.cookie += '; SameSite=Strict'");
  await row('Strict').waitFor();

  const url = `${site.otherOrigin}/icon.svg`;
  await site.evaluate(`document.body.append(Object.assign(new Image(), {src: '${url}'}))`);
  // Leaves the cookie list, so that “tracker” is set while it is hidden. The image makes the other
  // origin one that this page loads from.
  await select('top', 'Image', 'icon.svg');
  await site.send('Network.setCookie', {url, name: 'tracker', value: '1'});
  await runAction('resources.clear-incl-third-party-cookies');
  await inPage('document.cookie').toBe('');
  await expect.poll(() => site.send('Network.getCookies', {urls: [url]})).toEqual({cookies: []});
  expect(problems).toEqual([]);
});

test('the quota can be simulated, and site data cleared from the view or by the action', async () => {
  const fill = 'fillSmallStores(); Promise.all([fillDatabase(100), fillCache(), startWorker()])';
  const {site, page, problems, select, press, sees, runAction, inPage} = await openApplicationPanel(workbench, fill);
  // The browser may never answer what the page asks while its data is being deleted.
  const giveUp = 'new Promise(resolve => setTimeout(resolve, 1000))';
  // If the page gets no answer within a second, the race yields undefined, which doesn't match the
  // expected array, instead of hanging.
  const stored = `Promise.race([${giveUp}, Promise.all([localStorage.length, sessionStorage.length, document.cookie, indexedDB.databases(), caches.keys(), navigator.serviceWorker.getRegistrations()])])`;
  await select('Storage');
  await page.getByText('Simulate custom storage quota').click();
  await page.keyboard.type('-1\n');
  await sees('Number must be non-negative');
  await page.locator('.quota-input').fill('3.14159265');
  await page.keyboard.press('Enter');
  await sees('(custom)');
  // The input counts in megabytes of 1,000,000 bytes: 3.14159265 gives 3,141,592.65, rounded to
  // 3,141,593.
  expect(await site.send('Storage.getUsageAndQuota', {origin: site.origin})).toMatchObject({quota: 3_141_593});

  await press('Clear site data');
  await inPage(stored).toEqual([0, 0, '', [], [], []]);
  // Fills the stores again, so that the action has something to delete; the total below shows that
  // the database is back before it runs.
  await site.evaluate(fill);
  await select('IndexedDB', 'pantry', 'items');
  await sees('Total entries: 100');
  await runAction('resources.clear');
  await inPage(stored).toEqual([0, 0, '', [], [], []]);
  await sees('No indexedDB detected');
  expect(problems).toEqual([]);
});

/*
 * Drives the Application panel against a test site and checks both sides: what the panel shows,
 * and what has really happened in the inspected page. `openApplicationPanel` gives most tests a
 * site, the panel's page and helpers to select entries, press buttons and look for text; the
 * prerendering test opens its workbench itself, at the tab. Steps within a test build on each
 * other, as they change the site's files, workers and frames. Some tests end by expecting that the
 * collected `problems` are empty.
 */
import {expect, test} from 'vitest';
import {openApplicationPanel} from './helpers/applicationPanel.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('a service worker is pushed to, stopped, updated and unregistered, and its pushes are recorded', async () => {
  const {site, page, problems, select, row, press, sees, inPage} = await openApplicationPanel(workbench);
  await select('Push messaging');
  // Recording starts before there is a worker, so that the push sent below is among the recorded
  // events.
  await page.keyboard.press('Control+e');
  await sees('Recording push messaging activity');
  await select('Service workers');
  await site.evaluate('startWorker()');
  await sees('activated and is running');
  await sees('"POST"');
  await page.getByRole('textbox', {name: 'Push'}).fill('hello');
  await page.keyboard.press('Enter');
  await inPage('received').toEqual(['push hello']);
  await press('Sync');
  // `received` still begins with the push, so only its last entry is compared.
  await inPage('received.at(-1)').toBe('sync test-tag-from-rorezuvu');
  await press('Periodic sync');
  await inPage('received.at(-1)').toBe('periodic test-tag-from-rorezuvu');
  await page.getByRole('switch').first().press('Enter');
  // Takes any year from 2000 to 2999. A time wrongly counted from zero would read 1970 and not
  // match.
  await sees(/Start time: 2\d{3}-/);

  await press('Stop');
  await sees('activated and is stopped');
  await press('Start');
  await sees('activated and is running');
  // The file has to differ before the update, or the browser would find no new worker. The new one
  // answers a push with "second" whatever its text is, which shows later which of the two has
  // received it.
  site.setFile('sw.js', "onfetch = () => {}; onpush = async () => (await clients.matchAll())[0].postMessage('second')");
  await press('Update');
  // A new worker waits as long as the old one still has pages, so it is told to take over.
  await press('skipWaiting');
  // Gives false while a worker is still waiting, and the state of the active one after that.
  await inPage('navigator.serviceWorker.getRegistration().then(({waiting, active}) => !waiting && active.state)').toBe(
    'activated',
  );
  await press('Push');
  await inPage('received.at(-1)').toBe('second');
  await page.getByText('Unregister', {exact: true}).click();
  await inPage('navigator.serviceWorker.getRegistrations()').toEqual([]);
  await sees('- deleted');

  await select('Push messaging');
  // The recorded push outlives the registration that it came from.
  await row('Push event dispatched').click();
  await sees('hello');
  await press('Clear');
  // Clearing removes the events but does not end the recording.
  await sees('Recording push messaging activity');
  expect(problems).toEqual([]);
});

test('the Console evaluates in the page again after a reload, not in its service worker', async () => {
  const {site, page, inPage} = await openApplicationPanel(workbench, 'startWorker()', {panel: 'console'});
  await site.send('Page.reload');
  // Joins "reload" and "complete". The page before the reload would give "navigatecomplete", so it
  // can't be taken for the new one.
  await inPage('performance.getEntriesByType("navigation")[0].type + document.readyState').toBe('reloadcomplete');
  await site.evaluate('console.log("loaded anew")');
  // Once this message is shown, the Console has heard from the new page, and the prompt can be
  // tried.
  await page.locator('.console-message-text', {hasText: 'loaded anew'}).waitFor();
  await page.locator('#console-prompt .cm-content').click();
  await page.keyboard.type('document.title\n');
  // A service worker has no `document`, so this title can only come from the page. The anchors and
  // quotes keep the typed expression from matching.
  await page.locator('.console-message-text', {hasText: /^'Pantry'$/}).waitFor();
});

test('the back/forward test tells a restored page from one with a real reason, and the sidebar is whole after both', async () => {
  const {site, page, problems, select, press, sees} = await openApplicationPanel(workbench, 'fillBucket()');
  const count = (title: string) =>
    expect.poll(() => page.locator(`.resources-sidebar li[aria-label="${title}"]`).count());
  // Exact numbers find entries that are missing after the page has come back as well as those that
  // are there twice.
  const expectWholeSidebar = async () => {
    await count(`drafts - ${site.origin}`).toBe(1);
    await count('top').toBe(1);
    await count('supplier (frame.html)').toBe(1);
    // Local storage, session storage and cookies.
    await count(site.origin).toBe(3);
  };
  await select('Back/forward cache');
  await press('Test back/forward cache');
  await sees('Successfully served from back/forward cache.');
  await expectWholeSidebar();

  // A page with an unload handler is kept out of the cache, which gives the second run a reason
  // that the page itself is to blame for.
  await site.evaluate("addEventListener('unload', () => {})");
  await press('Test back/forward cache');
  await sees('Not served from back/forward cache');
  await sees(/^UnloadHandler/);
  await sees('Use pagehide instead.');
  // Counted once without waiting, so it must follow the reasons seen above; before them, 0 would
  // prove nothing.
  expect(await page.getByText('BrowsingInstanceNotSwapped').count()).toBe(0);
  await expectWholeSidebar();
  // A new frame has its parent's storage key until it has loaded.
  expect(problems.filter(problem => !/No (frame|document) (found )?for given/.test(problem))).toEqual([]);
});

test('a prerendered page that is activated takes the place of the page before', async () => {
  const site = await workbench.openSite('application', {asTab: true});
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'resources', query: {targetType: 'tab'}});
  const entries = (title: string) => page.locator(`.resources-sidebar li[aria-label="${title}"]`);
  // Inserts the expression in one piece, not key by key, and does not wait for a result.
  const enter = async (expression: string) => {
    await page.locator('#console-prompt .cm-content').click();
    await page.keyboard.insertText(expression);
    await page.keyboard.press('Enter');
  };
  const evaluate = async (expression: string, result: string) => {
    await enter(expression);
    await page.locator('.console-message-text', {hasText: result}).waitFor();
  };
  // In local storage, session storage and cookies.
  await expect.poll(() => entries(site.otherOrigin).count()).toBe(3);
  // Opens the drawer with the Console, whose prompt is used from here on.
  await page.keyboard.press('Escape');
  // JSON has only double quotes, so the rules fit between the single quotes of the expression
  // below.
  const rules = JSON.stringify({prerender: [{urls: ['frame.html']}]});
  await evaluate(
    `document.head.append(Object.assign(document.createElement('script'), {type: 'speculationrules', text: '${rules}'}))`,
    'undefined',
  );
  await entries('Speculative loads').click();
  await page.keyboard.press('ArrowRight');
  await entries('Speculations').click();
  // Leaving before the page is ready could load it in the ordinary way, and nothing would be
  // activated.
  await page.locator('.data-grid-data-grid-node', {hasText: /frame\.html.*Ready/}).waitFor();
  // The prerendered page has cleared nothing but its own.
  expect(await page.locator('.console-message-text', {hasText: 'undefined'}).count()).toBe(1);
  // The page may be gone before it answers.
  await enter('location.assign("frame.html")');
  await expect.poll(() => entries(site.otherOrigin).count()).toBe(0);
  // This time is 0 for a page that was loaded without prerendering.
  await evaluate('performance.getEntriesByType("navigation")[0].activationStart > 0', 'true');
  await expect.poll(() => entries(site.origin).count()).toBe(3);
});

test('the manifest, the frames and the speculative loads of a page are reported', async () => {
  const {site, page, problems, select, row, press, sees} = await openApplicationPanel(workbench);
  await sees('What is in store');
  await sees(/icon\.svg is 96×96px, but is declared as 192×192px/);
  await sees('Found valid protocol handler registration');
  await page.getByText('Emulate the window controls overlay').click();
  await expect.poll(() => site.evaluate("getComputedStyle(document.querySelector('h1')).marginTop")).not.toBe('0px');
  // Only the inspected browser may be able to reach the site.
  await page.route(`${site.origin}/**`, route => route.abort());
  site.setFile('icon.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"/>');
  // Without `ignoreCache`, the icon of 96 px could come from the cache again.
  await site.send('Page.reload', {ignoreCache: true});
  await sees(/icon\.svg is 80×80px/);
  site.setFile('app.webmanifest', '{"name": ');
  await site.send('Page.reload');
  await sees(/Line: 1, column/);
  // `isVisible` does not wait, so the error has to be seen first. The name from the last valid
  // manifest must not stay beside it.
  expect(await page.getByText('What is in store').isVisible()).toBe(false);

  await select('top');
  await sees("'self', data:");
  await press('Show details');
  await sees('disabled by "Permissions-Policy" header');
  await select('top', 'supplier (frame.html)');
  await sees('<iframe>');
  await site.evaluate("document.body.append(Object.assign(new Image(), {src: 'icon.svg'}))");
  await select('top', 'Image', 'icon.svg');
  await site.evaluate("fetch('icon.svg').then(() => {})");
  await select('top', 'Fetch and XHR', 'icon.svg');
  // The same address was loaded as an image and by fetch. The second entry must not have replaced
  // the first.
  await select('top', 'Image', 'icon.svg');
  await select('top', 'JavaScript', 'app.js');
  await sees('Runs one request on a store');
  // Without a declaration `worker` becomes a global, which the later call needs to end it. The `,
  // 0` makes the result a plain number instead of the worker.
  await site.evaluate("worker = new Worker('data:text/javascript,'), 0");
  const workers = await select('top', 'Web Workers');
  await site.evaluate('worker.terminate()');
  await workers.waitFor({state: 'detached'});
  // Without a user gesture, the browser may block `open` as a popup.
  await site.send('Runtime.evaluate', {
    expression: "document.title = 'x'; other = open('frame.html'), 0",
    userGesture: true,
  });
  await select('top', 'Opened Windows');
  await site.evaluate("other.document.title = 'Aisle 7'");
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowDown');
  await sees('Access to opener');
  await sees('Aisle 7');
  await site.evaluate('other.close()');
  await sees('(closed)');

  await select('Speculative loads');
  await page.getByText('View all rules').click();
  await site.evaluate(
    `document.head.append(Object.assign(document.createElement('script'), {type: 'speculationrules', text: '{}'}))`,
  );
  // The page brought one rule set of its own, and the empty one just added makes two.
  await sees(/ \(2\)$/);
  await row('').locator('.status-column button').click();
  await row('/missing.html').click();
  await sees('Failure reason');
  expect(problems).toEqual([]);
});

test('a frame that could not be reached leads to its request', async () => {
  const {site, page, select} = await openApplicationPanel(workbench);
  // The browser can't load this address, but the frame still gets its entry in the sidebar.
  await site.evaluate(
    "document.body.append(Object.assign(document.createElement('iframe'), {name: 'gone', src: 'http://127.0.0.1:9/shelf'}))",
  );
  await select('top');
  await page.keyboard.press('ArrowRight');
  await page.locator('.resources-sidebar li', {hasText: 'gone'}).click();
  await page.getByRole('button', {name: 'Click to open in Network panel'}).click();
  await page.locator('td.name-column', {hasText: 'shelf'}).waitFor();
});

test('a view whose files can not be read says so, and can be loaded later', async () => {
  const {page, select} = await openApplicationPanel(workbench);
  await page.route('**/ServiceWorkersView*', route => route.abort());
  await select('Service workers');
  await page.getByText('Could not load Service workers').waitFor();
  // Must come before the next try, whose request would otherwise be aborted too.
  await page.unroute('**/ServiceWorkersView*');
  await page.getByRole('button', {name: 'Try again'}).click();
  await page.getByText('Bypass for network').waitFor();
});

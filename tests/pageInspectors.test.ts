/*
 * Checks single inspector views against small sites that are served for the purpose. A test works
 * on two sides: `site` runs code or protocol commands in the inspected page, while `page` is the
 * workbench, where the effect has to show. The usual path is `openSite`, `open`, `showView` or a
 * starting panel, then an action on one side and a polled expectation on the other. One workbench
 * is shared by the tests, but each opens a site and a page of its own.
 */
import {readFile} from 'node:fs/promises';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test('credentials are made and used with a virtual authenticator, listed, exported and removed', async () => {
  // Credentials need a host with a name.
  const site = await workbench.openSite({
    'index.html': `<script>
      if (location.hostname !== 'localhost') location.href = '{{otherOrigin}}';
      const challenge = new Uint8Array(16);
      create = () => navigator.credentials.create({publicKey: {
        challenge,
        rp: {name: 'Shop'},
        user: {id: challenge, name: 'ada', displayName: 'Ada'},
        pubKeyCredParams: [{type: 'public-key', alg: -7}],
        authenticatorSelection: {userVerification: 'discouraged'},
      }}).then(({rawId}) => { id = rawId; });
      use = () => navigator.credentials.get({publicKey: {
        challenge,
        allowCredentials: [{type: 'public-key', id}],
        userVerification: 'discouraged',
      }}).then(() => {});
    </script>`,
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('webauthn-pane');
  await page.getByText('Enable virtual authenticator environment').click();
  await page.getByRole('button', {name: 'Add authenticator'}).click();
  await page.getByText('navigator.credentials.create()').waitFor();
  // The functions have to run in the document after the move; on the first host the credential
  // would be asked for under the wrong origin.
  await expect.poll(() => site.evaluate('location.hostname')).toBe('localhost');
  await site.evaluate('create()');
  const row = page.locator('.authenticator-section .data-grid-data-grid-node');
  const signCount = row.locator('.signCount-column');
  // The counter goes up with the creation and again with the use, so 1 and then 2 show that both
  // reached the virtual authenticator.
  await expect.poll(() => signCount.innerText()).toBe('1');
  await site.evaluate('use()');
  await expect.poll(() => signCount.innerText()).toBe('2');

  // The wait is set up before the click, since a download that starts at once would otherwise be
  // missed.
  const download = page.waitForEvent('download');
  await row.getByRole('button', {name: 'Export'}).click();
  expect((await readFile(await (await download).path(), 'utf8')).split('\n')[1]).toMatch(/^[\w+/]{64}$/);
  await row.getByRole('button', {name: 'Remove'}).click();
  // The same hint stood in the empty table before `create()`, so its return shows that the row is
  // gone.
  await page.getByText('navigator.credentials.create()').waitFor();

  await page.getByRole('button', {name: 'Edit name'}).click();
  // Selects the present name, so that typing replaces it instead of adding to it.
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Key ring');
  await page.getByRole('button', {name: 'Save name'}).click();
  await page.getByTitle('Set Key ring as the active authenticator').waitFor();
  expect(problems).toEqual([]);
});

test('the CSS overview leads from the report to the elements behind it', async () => {
  // `#999` on `#eee` has a contrast of about 2.5 to 1, below the 4.5 that WCAG asks for normal
  // text, which puts the pair among the contrast issues. The element `second` stands before
  // `first`, so document order and sorted order differ.
  const site = await workbench.openSite({
    'index.html': `<style>
      body { font: 16px "a/b", serif; color: #222 } .faint { color: #999; background: #eee; top: 3px }
      @media (min-width: 1px) { h1 { border: 1px solid #123456 } }
    </style><h1>Shop</h1><p class="faint" id="second">b</p><p class="faint" id="first">a</p>`,
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('cssoverview');
  // No button is clicked: the key starts the capture, which relies on the view having put the
  // focus on its button.
  await page.keyboard.press('Enter');
  await page.getByTitle(/^Text color #999999 over #eeeeee background/).click();
  const links = page.locator('.node-id-column .node-link:visible');
  await expect.poll(() => links.allInnerTexts()).toEqual(['p#second.faint', 'p#first.faint']);
  // Sorting by the column turns the order round, as `first` comes before `second` by name but
  // after it in the document.
  await page.getByRole('columnheader').first().click();
  await expect.poll(() => links.allInnerTexts()).toEqual(['p#first.faint', 'p#second.faint']);
  await page.getByRole('button', {name: '16px: 3 occurrences'}).click();
  await page.getByRole('tab', {name: '16px ("a/b", serif, font-size)'}).waitFor();
  await page.getByRole('button', {name: '(min-width: 1px): 1 occurrence'}).click();
  // The rule stands on the third line of the served HTML, hence `:3`. The place may be shown as a
  // button or as plain text, and `.first()` is needed because the joined locator may match both.
  await page
    .getByRole('button', {name: /^\(index\):3/})
    .or(page.getByText(/^\(index\):3/))
    .first()
    .waitFor();

  await page.getByRole('treeitem', {name: 'Overview summary'}).press('ArrowUp');
  await page.getByRole('heading', {name: 'Media queries', exact: true}).waitFor();
  // A navigation makes the report obsolete, so the view has to return to its start with the
  // capture button.
  await site.evaluate("location.search = '?other'");
  await page.getByRole('button', {name: 'Capture overview'}).waitFor();
  expect(problems).toEqual([]);
});

test('an address form that the browser fills opens the Autofill view', async () => {
  const site = await workbench.openSite({
    'index.html': `<form>
      <input id="who" name="who" autocomplete="name"><input id="road" autocomplete="address-line1">
      <input name="town" autocomplete="address-level2"><input name="zip" autocomplete="postal-code">
    </form>`,
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site);
  await site.send('Autofill.enable', {});
  // Node ids belong to a document that was requested, so `getDocument` has to come before
  // `querySelector`. `describeNode` then turns the node id into the backend id that
  // `Autofill.trigger` takes as its field.
  const {root} = await site.send('DOM.getDocument', {});
  const {nodeId} = await site.send('DOM.querySelector', {nodeId: root.nodeId, selector: '#who'});
  const {node} = await site.send('DOM.describeNode', {nodeId});
  const fields = Object.entries({
    ADDRESS_HOME_COUNTRY: 'US',
    NAME_FULL: 'Nora Fielding',
    ADDRESS_HOME_LINE1: '418 Quiet Harbor Road',
    ADDRESS_HOME_CITY: 'Fernbrook',
    ADDRESS_HOME_ZIP: '94043',
  }).map(([name, value]) => ({name, value}));
  // The `road` input has an id but no name, so it is listed as `#road`; the `who` input has both
  // and is listed by its name, without the `#`.
  const row = page.locator('.data-grid-data-grid-node', {hasText: '#road (text)'});
  await expect
    .poll(async () => {
      // A form that is filled already would be reported without fields.
      await site.evaluate('document.forms[0].reset()');
      await site.send('Autofill.trigger', {fieldId: node.backendNodeId, address: {fields}});
      // A wait that runs out becomes `false` after three seconds, and the poll then resets the
      // form and fills it again.
      return row.waitFor({timeout: 3000}).then(
        () => true,
        () => false,
      );
    })
    .toBe(true);
  expect(await row.innerText()).toMatch(/attr\s+"418 Quiet Harbor Road"/);
  // The link between table and address works both ways: a hovered row highlights its part of the
  // address, and below, a hovered part of the address gives its row a background.
  await row.hover();
  await expect.poll(() => page.locator('.address .highlighted').allInnerTexts()).toEqual(['418 Quiet Harbor Road']);
  await page.locator('.address .matched', {hasText: 'Nora Fielding'}).hover();
  await expect
    .poll(() => page.locator('.data-grid-data-grid-node[style*=background]').allInnerTexts())
    .toEqual([expect.stringContaining('who (text)')]);
  await site.evaluate('location.reload()');
  await page.getByText('No autofill detected').waitFor();
  expect(problems).toEqual([]);
});

test('layers are listed, turned, picked in space and profiled', async () => {
  // `will-change: transform` gives each box a layer of its own. The boxes overlap from 300 to 500
  // across and from 250 to 300 down, so there is a front and a back to tell apart.
  const box = 'position: absolute; will-change: transform; width: 400px; height: 200px';
  const site = await workbench.openSite({
    'index.html': `<div id="back" style="${box}; left: 100px; top: 100px; background: #cde">Back</div>
      <div id="front" style="${box}; left: 300px; top: 250px; background: #fdc">Front</div>`,
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('layers');
  await page.getByText('div#back').click();
  await page.locator('.layer-details tr', {hasText: /400 × 200/}).waitFor();
  const paints = page.locator('.layer-details tr', {hasText: 'Paint count'}).locator('td').last();
  const before = Number(await paints.innerText());
  // Each round changes the text in one animation frame and ends in the next. Without that wait,
  // several changes could fall into one paint and the count would rise by less than five.
  for (let second = 0; second < 5; second++) {
    await site.evaluate(`new Promise(painted => requestAnimationFrame(() => {
      back.textContent = ${second};
      requestAnimationFrame(painted);
    }))`);
  }
  // Other causes may add paints, so five more is the least and not the exact number.
  await expect.poll(async () => Number(await paints.innerText())).toBeGreaterThanOrEqual(before + 5);
  await page.getByText('Paints', {exact: true}).click();
  await page.getByRole('link', {name: 'Paint Profiler'}).click();
  await page
    .getByText(/^drawTextBlob/i)
    .first()
    .waitFor();

  const selected = page.locator('.layer-tree li.selected');
  const canvas = page.getByLabel('3D Layers View');
  await canvas.click();
  await expect.poll(() => selected.innerText()).toMatch(/^div#front/);
  // Half a turn shows the scene from behind.
  await page.keyboard.press('v');
  // With 36 steps for 180 degrees, a key press turns the scene by 5 degrees.
  for (let step = 0; step < 36; step++) {
    await page.keyboard.press('ArrowLeft');
  }
  await expect
    .poll(async () => {
      // Clicked anew on each try, because the turned scene may not be drawn yet. From behind, the
      // document's layer lies nearest and takes the click that went to `front` before.
      await canvas.click();
      return selected.innerText();
    })
    .toMatch(/^#document/);
  expect(problems).toEqual([]);
});

test('the performance monitor follows the number of nodes', async () => {
  const site = await workbench.openSite({'index.html': ''});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('performance.monitor');
  const nodes = page.locator('.perfmon-indicator', {hasText: 'DOM Nodes'}).locator('.perfmon-indicator-value');
  // A thousands separator would make `Number` return NaN: `1,042` has to become `1042`.
  const count = async () => Number((await nodes.innerText()).replace(',', ''));
  await expect.poll(count).toBeGreaterThan(0);
  // Read after the first value above zero has come, so that the comparison below starts from a
  // real sample and not from an empty display.
  const before = await count();
  await site.evaluate("for (let i = 0; i < 1000; i++) document.body.append(document.createElement('i'))");
  await expect.poll(count).toBeGreaterThanOrEqual(before + 1000);
  expect(problems).toEqual([]);
});

test('the request of a frame in another process still leads to the script that added it', async () => {
  const site = await workbench.openSite({
    'index.html': '<script src="shop.js"></script>',
    'shop.js': `onload = () => {
      const frame = document.createElement('iframe');
      frame.src = '{{otherOrigin}}/offer.html';
      document.body.append(frame);
    };`,
    'offer.html': '<script src="price.js"></script>',
    'price.js': '',
  });
  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  const request = (name: string) => page.locator('tr:has(td.name-column)', {hasText: name}).first();
  // The reload lets the open panel see the requests from the start, in the order `shop.js`,
  // `offer.html`, `price.js`.
  await page.keyboard.press('Control+R');
  await request('price.js').waitFor();
  await request('offer.html').getByText('shop.js:4').waitFor();
  await request('offer.html').locator('td.name-column').click();
  await page.getByRole('tab', {name: 'Initiator'}).click();
  await page.getByRole('treeitem', {name: 'price.js'}).waitFor();
  expect(problems).toEqual([]);
});

test("grouped requests of a frame are listed under the frame's address", async () => {
  const site = await workbench.openSite({'index.html': '', 'frame.html': '<p>Basket'});
  const settings = {'network.group-by-frame': true};
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'network', settings});
  await site.evaluate("document.body.innerHTML = '<iframe src=frame.html>'");
  await page.locator('td.name-column', {hasText: new URL(site.url).host}).waitFor();
});

test('a response that was looked at leaves the memory with the log', async () => {
  const site = await workbench.openSite({'index.html': '<title>Shop</title>', 'stock.json': '{}', 'prices.json': '{}'});
  const {page} = await workbench.open('rorezuvu_app', site, {panel: 'network'});
  // The final `then` drops the responses, so that `evaluate` has nothing to serialize.
  await site.evaluate("Promise.all(['stock.json', 'prices.json'].map(name => fetch(name))).then(() => {})");
  await page.locator('td.name-column', {hasText: 'stock.json'}).click();
  await page.getByRole('tab', {name: 'Response'}).click();
  const view = page.locator('.searchable-view:visible');
  // The handle points to a `WeakRef`. A handle to the element itself would keep the view alive,
  // and the test could not succeed.
  const first = await view.evaluateHandle(element => new WeakRef(element));
  // Showing the other response takes the first view off the screen, so what could still hold it
  // after the log is cleared is a forgotten reference.
  await page.locator('td.name-column', {hasText: 'prices.json'}).click();
  await view.waitFor();
  await page.getByRole('button', {name: 'Clear network log'}).click();
  // This session belongs to the workbench's page, as it is the workbench's memory that is
  // examined, not the site's.
  const session = await page.context().newCDPSession(page);
  await expect
    .poll(async () => {
      // Collected on every try, since work that is still pending may hold the view for a while.
      await session.send('HeapProfiler.collectGarbage');
      return first.evaluate(weak => weak.deref() === undefined);
    })
    .toBe(true);
});

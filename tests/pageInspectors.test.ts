import {readFile} from 'node:fs/promises';
import {expect, test} from 'vitest';
import {workbenchForTests} from './workbenchForTests.ts';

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
  await expect.poll(() => site.evaluate('location.hostname')).toBe('localhost');
  await site.evaluate('create()');
  const row = page.locator('.authenticator-section .data-grid-data-grid-node');
  const signCount = row.locator('.signCount-column');
  await expect.poll(() => signCount.innerText()).toBe('1');
  await site.evaluate('use()');
  await expect.poll(() => signCount.innerText()).toBe('2');

  const download = page.waitForEvent('download');
  await row.getByRole('button', {name: 'Export'}).click();
  expect((await readFile(await (await download).path(), 'utf8')).split('\n')[1]).toMatch(/^[\w+/]{64}$/);
  await row.getByRole('button', {name: 'Remove'}).click();
  await page.getByText('navigator.credentials.create()').waitFor();

  await page.getByRole('button', {name: 'Edit name'}).click();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Key ring');
  await page.getByRole('button', {name: 'Save name'}).click();
  await page.getByTitle('Set Key ring as the active authenticator').waitFor();
  expect(problems).toEqual([]);
});

test('the CSS overview leads from the report to the elements behind it', async () => {
  const site = await workbench.openSite({
    'index.html': `<style>
      body { font: 16px "a/b", serif; color: #222 } .faint { color: #999; background: #eee; top: 3px }
      @media (min-width: 1px) { h1 { border: 1px solid #123456 } }
    </style><h1>Shop</h1><p class="faint" id="second">b</p><p class="faint" id="first">a</p>`,
  });
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('cssoverview');
  await page.keyboard.press('Enter');
  await page.getByTitle(/^Text color #999999 over #eeeeee background/).click();
  const links = page.locator('.node-id-column .node-link:visible');
  await expect.poll(() => links.allInnerTexts()).toEqual(['p#second.faint', 'p#first.faint']);
  await page.getByRole('columnheader').first().click();
  await expect.poll(() => links.allInnerTexts()).toEqual(['p#first.faint', 'p#second.faint']);
  await page.getByRole('button', {name: '16px: 5 occurrences'}).click();
  await page.getByRole('tab', {name: '16px ("a/b", serif, font-size)'}).waitFor();
  await page.getByRole('button', {name: '(min-width: 1px): 1 occurrence'}).click();
  await page
    .getByRole('button', {name: /^\(index\):3/})
    .or(page.getByText(/^\(index\):3/))
    .first()
    .waitFor();

  await page.getByRole('treeitem', {name: 'Overview summary'}).press('ArrowUp');
  await page.getByRole('heading', {name: 'Media queries', exact: true}).waitFor();
  await site.evaluate("location.search = '?other'");
  await page.getByRole('button', {name: 'Capture overview'}).waitFor();
  expect(problems).toEqual([]);
});

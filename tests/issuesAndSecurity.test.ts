/*
 * Opens pages with deliberate faults and checks what the Issues and Security panels say of them.
 * The key and certificate are made anew for each run, and the inspected browser gets the key's
 * hash and its own host rules when it starts, so both must be ready before the workbench is. The
 * first test walks one list of issues from row to cause, then hides and groups it. The second
 * serves a page over HTTPS that also asks for a script over plain HTTP.
 */
import {execFileSync} from 'node:child_process';
import {createHash, X509Certificate} from 'node:crypto';
import {once} from 'node:events';
import {createServer} from 'node:https';
import type {AddressInfo} from 'node:net';
import type {Page} from 'playwright';
import {expect, onTestFinished, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

/**
 * Key and certificate both go to the standard output, so this one string holds the two PEM blocks
 * and serves below as `key` and as `cert`. The arguments are split at spaces, so none of them may
 * contain one.
 */
const keyAndCertificate = execFileSync(
  'openssl',
  'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 30 -keyout - -subj /CN=shop.test -addext subjectAltName=DNS:shop.test,DNS:cdn.test,DNS:a.test,DNS:b.test'.split(
    ' ',
  ),
  {encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore']},
);
const certificate = new X509Certificate(keyAndCertificate);
/**
 * The browser's switch compares the SHA-256 of the public key in its SPKI form, as base64, and not
 * a hash of the certificate. Another export type or format would give a hash that matches nothing.
 */
const keyHash = createHash('sha256')
  .update(certificate.publicKey.export({type: 'spki', format: 'der'}))
  .digest('base64');
/**
 * Names under .test lead to this machine, and other names do not resolve at all, so a page cannot
 * reach the network outside. The two exclusions keep the local addresses themselves usable.
 */
const workbench = await workbenchForTests({
  browserArgs: [
    `--ignore-certificate-errors-spki-list=${keyHash}`,
    '--host-resolver-rules=MAP *.test 127.0.0.1, MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost',
  ],
});

/**
 * Panels can have tabs of their own inside the main pane, and the first match is the outermost
 * one.
 */
const selectedPanel = (page: Page) =>
  page.locator('.main-tabbed-pane [role=tab][aria-selected=true]').first().innerText();

test('the faults of a real page are each explained once, and lead to their causes', async () => {
  const site = await workbench.openSite('issues');
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {
    panel: 'console',
    context: {viewport: {width: 1280, height: 1400}},
  });
  await site.send('Page.reload');
  await showView('issues-pane');
  // Before the reload the navigation type is "navigate", so this value tells the new document from
  // the old one. While the one replaces the other an evaluation can fail, which counts as "not
  // yet".
  await expect
    .poll(() => site.evaluate("performance.getEntriesByType('navigation')[0].type").catch(() => null))
    .toBe('reload');
  // The request for the cookie is answered before the other one starts. The answer from the other
  // origin lacks its CORS header, so that fetch is rejected, and the catch keeps this from
  // becoming a further error of the page.
  await site.evaluate(`fetch('/cookie').then(() => fetch('${site.otherOrigin}/private')).catch(() => {})`);
  const rows = page.locator('li.issue:visible');
  const row = (title: string) => rows.filter({hasText: title});
  const body = (title: string) => row(title).locator('+ ol');
  const lines = async () => (await rows.allInnerTexts()).map(text => text.replace(/\s+/g, ' ').trim());
  // The whole list is compared, so a fault that is missing, additional or listed twice fails the
  // test. The number in front counts the occurrences: the two cases of repeated ids share one row
  // with a 2.
  await expect
    .poll(lines)
    .toEqual([
      '1 A cookie with SameSite=None was not stored because it lacks Secure',
      '1 A CORS header of the response is missing or invalid',
      '1 A label belongs to no field',
      '1 An @import rule comes too late',
      '1 Deprecated feature used',
      '2 Several fields of a form have the same id',
      '1 The content security policy forbids inline scripts and styles',
      '1 The page is laid out in quirks mode',
    ]);

  // The first click on a row opens its details and the click at the end of each section closes
  // them, so that one issue is open at a time.
  await row('CORS').click();
  expect(await body('CORS').locator('tr').last().innerText()).toMatch(
    /blocked\s+Access-Control-Allow-Origin\s+Missing header/,
  );
  await body('CORS').getByText('private').last().click();
  await expect.poll(() => selectedPanel(page)).toBe('Network');
  await page.getByText(`${site.otherOrigin}/private`).first().waitFor();
  await row('CORS').click();

  await row('Deprecated').click();
  await body('Deprecated').getByText('A synchronous XMLHttpRequest').waitFor();
  await body('Deprecated').getByText('faults.js:2').click();
  await page.locator('.cm-activeLine, .cm-highlightedLine', {hasText: 'request.open'}).first().waitFor();
  await row('Deprecated').click();

  // The editor marks the line.
  await row('@import').click();
  await body('@import').getByText('late.css:2').click();
  await page.locator('.cm-line', {hasText: '@import'}).locator('.cm-messageIcon').waitFor();
  await row('@import').click();

  await row('content security').click();
  await body('content security').getByRole('button', {name: 'Show the element in the Elements panel'}).click();
  await page.locator('.elements-tree-outline li.selected', {hasText: 'id="styled"'}).waitFor();
  await row('content security').click();

  await row('quirks').hover();
  await row('quirks').getByTitle('Hide issues').first().click();
  await page.getByText('Hide issues like this').click();
  await row('quirks').waitFor({state: 'hidden'});
  await page.getByText('Group by kind').click();
  const groups = async () =>
    (await page.locator('li:is(.issue-kind, .hidden-issues):visible .header').allInnerTexts()).map(text =>
      text.replace(/\s+/g, ' ').trim(),
    );
  // The groups count occurrences and not rows: the eight rows above stand for nine, and 6 + 1 + 1
  // + 1 is nine again. After "Unhide all" the quirks issue is back under the improvements, which
  // rise from 1 to 2.
  await expect
    .poll(groups)
    .toEqual(['6 Page Errors', '1 Breaking Changes', '1 Improvements', '1 Hidden issues Unhide all']);
  await page.getByText('Unhide all').click();
  await expect.poll(groups).toEqual(['6 Page Errors', '1 Breaking Changes', '2 Improvements']);

  await site.send('Page.navigate', {url: 'about:blank'});
  await page.getByText('No issues so far').waitFor();
  expect(problems).toEqual([]);
});

test('the Security panel tells the connection and the certificate of each origin, and mixed content', async () => {
  const site = await workbench.openSite('basic');
  // The site's own port under another host name, which the host rules lead to this machine. With
  // http in an https page, its script is mixed content.
  const plain = `http://plain.test:${new URL(site.origin).port}`;
  // The handler uses `port`, which is declared further down. That works because no request arrives
  // before the server listens and the port has been read.
  const server = createServer({key: keyAndCertificate, cert: keyAndCertificate}, (request, response) => {
    response.setHeader('Content-Type', request.url === '/' ? 'text/html' : 'text/javascript');
    response.end(
      request.url === '/'
        ? `<!doctype html><script src="https://cdn.test:${port}/a.js"></script><script src="${plain}/b.js"></script>`
        : '',
    );
  });
  // Port 0 lets the system pick a free one, which is known only after "listening".
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  const {port} = server.address() as AddressInfo;

  const {page, problems} = await workbench.open('rorezuvu_app', site, {panel: 'security'});
  // The panel was opened after the page had loaded, so it has no details of that load. The
  // navigation that follows supplies them.
  await page.getByText('Reload to view details').waitFor();
  await site.send('Page.navigate', {url: `https://shop.test:${port}/`});
  const origins = (group: string) =>
    page.getByRole('group', {name: group, exact: true}).locator('.highlighted-url').allInnerTexts();
  await expect
    .poll(() => Promise.all(['Main origin', 'Secure origins', 'Non-secure origins'].map(origins)))
    .toEqual([[`https://shop.test:${port}`], [`https://cdn.test:${port}`], [plain]]);
  await page.getByText('encrypted and authenticated using TLS 1.3').waitFor();

  await page.getByRole('treeitem', {name: `https://cdn.test:${port}`}).click();
  // The last cell of the row holds the value, the key stands before it.
  const value = (key: string) => page.locator('.details-table-row', {hasText: key}).locator('td').last().innerText();
  expect(await Promise.all(['Protocol', 'Server signature', 'Subject', 'Valid until'].map(value))).toEqual([
    'TLS 1.3',
    'ECDSA with SHA-256',
    'shop.test',
    new Date(certificate.validTo).toUTCString(),
  ]);
  // The certificate carries four names, and b.test is the last of them, so it shows that the list
  // was really extended.
  await page.getByText('Show more (4 total)').click();
  await page.getByText('b.test', {exact: true}).waitFor();

  await page.getByRole('treeitem', {name: plain}).click();
  await page.getByText('Your connection to this origin is not secure.').waitFor();
  await page.getByRole('treeitem', {name: 'Overview'}).click();
  await page.getByText('View 1 request in Network Panel').click();
  await expect.poll(() => selectedPanel(page)).toBe('Network');
  await page.getByText('mixed-content:blocked').waitFor();
  expect(problems).toEqual([]);
});

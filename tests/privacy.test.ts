/*
 * Checks the Security, Issues and cookie views of the inspector on test sites. The cookie test
 * puts itself between the inspector and the browser: it notes every message the inspector sends,
 * passes it on, and adds reports of its own in the other direction. Its route and its setting take
 * effect only with the reload that follows them.
 */
import type {WebSocketRoute} from 'playwright';
import {expect, test} from 'vitest';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

test("the Security panel's sidebar shows its titles within the window", async () => {
  const {page} = await workbench.open('rorezuvu_app', await workbench.openSite('basic'), {panel: 'security'});
  for (const title of ['Overview', 'Reload to view details']) {
    // The box is null while the title isn't visible, which makes the comparison fail and the poll
    // try again. A title pushed out on the left would have a negative x.
    await expect.poll(async () => (await page.getByText(title, {exact: true}).boundingBox())?.x).toBeGreaterThan(0);
  }
});

test('links of issues select their element, and the root element for the document', async () => {
  const {page, showView} = await workbench.open('rorezuvu_app', await workbench.openSite('issues'), {
    context: {viewport: {width: 1280, height: 1400}},
  });
  await showView('issues-pane');
  for (const [title, element] of [
    ['A label belongs to no field', '<label>'],
    ['quirks mode', '<html>'],
  ]) {
    const row = page.locator('li.issue', {hasText: title});
    await row.click();
    await row.locator('+ ol').locator('.node-link').click();
    await page.locator('.elements-tree-outline li.selected', {hasText: element}).waitFor();
    // Closes the issue again before the next one is opened.
    await row.click();
  }
});

test('third-party cookies are limited by the controls, and reported behind a link in the Console', async () => {
  const site = await workbench.openSite('basic');
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site, {panel: 'security'});
  // Which cookies a browser reports depends on its own settings, so the reports are added to what it sends.
  const sent: Array<{method: string; params: unknown}> = [];
  let socket: WebSocketRoute | undefined;
  await page.routeWebSocket(/./, route => {
    socket = route;
    const browser = route.connectToServer();
    // With a handler of its own, the route no longer forwards what the page sends, so each message
    // must be sent on by hand. Messages from the browser still pass by themselves.
    route.onMessage(message => {
      sent.push(JSON.parse(String(message)));
      browser.send(message);
    });
  });
  // The reasons decide under which filter a cookie is listed: an exclusion puts "tracker" under
  // Blocked and a phaseout warning puts "third" under Allowed. "login", with its heuristic
  // warning, appears under neither, only under All.
  const report = (name: string, cookieExclusionReasons: string[], cookieWarningReasons: string[]) => {
    const cookieIssueDetails = {
      cookie: {name, domain: 'ads.test', path: '/'},
      cookieUrl: 'https://ads.test/',
      operation: 'ReadCookie',
      cookieExclusionReasons,
      cookieWarningReasons,
    };
    const issue = {code: 'CookieIssue', details: {cookieIssueDetails}};
    // Sent on the page's side of the route, so the inspector takes it for an event of the browser.
    socket?.send(JSON.stringify({method: 'Audits.issueAdded', params: {issue}}));
  };
  await page.addInitScript('globalThis.hostConfigForTesting = {rorEzuvuPrivacyUI: {enabled: true}}');
  await page.reload();
  await started(page);

  await page.locator('rorezuvu-switch').click();
  await expect
    .poll(() => sent.find(({method}) => method === 'Network.setCookieControls')?.params)
    .toMatchObject({enableThirdPartyCookieRestriction: true});

  await showView('console');
  report('tracker', ['ExcludeThirdPartyPhaseout'], []);
  report('login', [], ['WarnThirdPartyCookieHeuristic']);
  await page.locator('.cookie-report-anchor .rorezuvu-link').click();
  const names = () => page.locator('td.name-column:visible').allInnerTexts();
  await expect.poll(names).toEqual(['tracker', 'login']);
  await page.getByRole('option', {name: 'Blocked'}).click();
  await expect.poll(names).toEqual(['tracker']);
  report('third', [], ['WarnThirdPartyPhaseout']);
  await page.getByRole('option', {name: 'Allowed', exact: true}).click();
  await expect.poll(names).toEqual(['third']);
  await page.getByRole('option', {name: 'All', exact: true}).click();
  await page.getByRole('textbox', {name: 'Filter'}).click();
  // Capitals find "login", so the filter must ignore case.
  await page.keyboard.type('LOG');
  await expect.poll(names).toEqual(['login']);
  await page.locator('td.name-column:visible').click({button: 'right'});
  await page.getByText('Show requests with this cookie').click();
  await page.getByText('cookie-name:login').waitFor();
  expect(problems).toEqual([]);
});

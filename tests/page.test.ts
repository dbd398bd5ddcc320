/*
 * Drives the workbench's page in a real browser against one running program, with apps played over
 * sockets by `connectApp`. A test typically has an app report something, opens the page on that
 * app's runtime id and polls the page until its text or rows match. Program and browser are shared
 * by the whole file, so an app that stays connected could change the count that the first and last
 * tests wait for. The last test stops the program, so tests that need it have to come before that
 * one.
 */
import {hostname} from 'node:os';
import type {Page} from 'playwright';
import {expect, test, vi} from 'vitest';
import {connectApp} from './helpers/peers.ts';
import {startProgramAndBrowser} from './helpers/programAndBrowser.ts';

const {program, browser} = await startProgramAndBrowser({NVRA_ROREZUVU_DEMO: '1'});

/** Opens the workbench's page; what goes wrong in it fails the test. */
async function open(runtimeId: string, problems: string[], language = 'en-US'): Promise<Page> {
  const context = await browser.newContext({viewport: {width: 1200, height: 800}});
  // An init script runs before the page's own scripts, on reloads too, so the first render already
  // finds the language. The value is stored as JSON, thus with its quotes.
  await context.addInitScript(value => localStorage.setItem('language', JSON.stringify(value)), language);
  const page = await context.newPage();
  // Both listeners are in place before `goto`, so errors of the first load are caught as well.
  // They only collect: a caller has to compare `problems` with an empty list at the end.
  page.on('pageerror', error => problems.push(String(error.stack)));
  page.on('console', message => message.type() === 'error' && problems.push(message.text()));
  // The id goes into the query as it is, which lets a caller append parameters, as in
  // `long&panel=network`.
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/${runtimeId}`);
  return page;
}

test.each([
  ['en-US', 'Welcome', 'Network', 'No app is shown'],
  ['zh', '欢迎', '网络', '未显示任何应用'],
])('in %s the page opens with "%s" and shows how apps connect', async (language, title, network, empty) => {
  const problems: string[] = [];
  const page = await open('welcome', problems, language);
  await page.getByRole('tab', {name: title}).waitFor();
  await page.getByText(`ws://${program.address}/reporter`).waitFor();
  await page.getByText('已连接 1 个应用').waitFor();
  const image = page.getByAltText('Tavrin云服调试服务连接二维码');
  // `decode()` rejects for an image that can't be decoded, so a broken one fails here instead of
  // counting as present.
  expect(
    await image.evaluate((element: HTMLImageElement) => element.decode().then(() => element.naturalWidth)),
  ).toBeGreaterThan(0);
  // The Console is in the drawer.
  await page.getByText(empty).waitFor();
  await page.getByRole('tab', {name: network}).click();
  await vi.waitFor(async () => expect(await page.getByText(empty).count()).toBe(2));
  expect(problems).toEqual([]);
});

test.each([
  ['en-US', 'Console', 'Network'],
  ['zh', '控制台', '网络'],
])(
  'in %s "%s" and "%s" show what an app reported and reports, once each and in order, also after a reload',
  async (language, ...panels) => {
    const app = await connectApp(program, `app-${language}`);
    const numbers: number[] = [];
    const report = (number: number) => {
      numbers.push(number);
      app.log(`entry ${number}`);
      app.report('http.request.started', {
        requestId: `r${number}`,
        url: `https://a.test/item-${number}`,
        method: 'GET',
      });
    };
    const problems: string[] = [];
    // These three are reported before the page exists, so they reach it as history; entry 4
    // arrives while it is open, and the reload has to bring back all four.
    [1, 2, 3].forEach(report);
    const page = await open(`${app.runtimeId}&panel=console`, problems, language);
    const expectAll = async () => {
      for (const [panel, rows, name] of [
        [panels[0], '.console-message-text', 'entry '],
        [panels[1], 'td.name-column', 'item-'],
      ] as const) {
        await page.getByRole('tab', {name: panel}).first().click();
        const shown = async () => (await page.locator(rows).allInnerTexts()).map(text => text.trim()).filter(Boolean);
        // Comparing the whole list catches a repeated, lost or swapped row: after `report(4)` the
        // Console has to read `entry 1` to `entry 4`.
        await expect.poll(shown).toEqual(numbers.map(number => name + number));
      }
    };
    await expectAll();
    report(4);
    await expectAll();
    await page.reload();
    await expectAll();
    expect(problems).toEqual([]);
    app.socket.close();
  },
);

test('commands that are entered before the editor has come run when it is there', async () => {
  const app = await connectApp(program, 'early');
  app.log('ready');
  const page = await browser.newPage();
  let release = () => {};
  const released = new Promise<void>(resolve => (release = resolve));
  // Holds back the editor's script until `release()`. For the same reason `goto` returns at the
  // commit instead of waiting for the load event.
  await page.route(/ConsolePrompt-/, route => released.then(() => route.continue()));
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/early&panel=console`, {waitUntil: 'commit'});
  await page.getByText('ready').waitFor();
  // Typed are `first`, an empty line that must yield no command, an array with a line break
  // inside, and `thi`, which stays unfinished until `rd` follows in the loaded editor and makes it
  // `third`.
  await page.getByRole('textbox', {name: 'Console prompt'}).pressSequentially('first\n\n[1,\n2]\nthi');
  release();
  await page.locator('#console-prompt .cm-content').waitFor();
  await page.keyboard.type('rd\n');
  const commands = async () =>
    (await page.locator('.console-user-command').allInnerTexts()).map(text => text.replace(/\n */, '⏎').trim());
  await expect.poll(commands).toEqual(['first', '[1,⏎2]', 'third']);
  await page.close();
  app.socket.close();
  await app.closed;
});

test('the first command names the inspector to the runtime', async () => {
  const page = await browser.newPage();
  // Listening starts before `goto`, or the first frame could be missed. A promise keeps its first
  // value, so later sockets change nothing.
  const first = new Promise<string>(resolve =>
    page.on('websocket', socket => socket.once('framesent', ({payload}) => resolve(String(payload)))),
  );
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/welcome`);
  expect(JSON.parse(await first).method).toBe('ReactNativeApplication.enable');
  await page.close();
});

test('the overview of a long recording is labelled in minutes and seconds', async () => {
  const app = await connectApp(program, 'long');
  // The requests span 1,000 to 330,100 milliseconds, about 329 seconds, so a mark at 5:00 falls
  // inside.
  for (const time of [1000, 330_000]) {
    app.report('http.request.started', {requestId: `r${time}`, url: 'https://a.test/', method: 'GET'}, time);
    app.report('http.request.completed', {requestId: `r${time}`}, time + 100);
  }
  const page = await open('long&panel=network', []);
  await page.locator('#network-overview-panel').getByText('5:00', {exact: true}).waitFor();
  await page.close();
  app.socket.close();
  await app.closed;
});

test('values can be copied on a page that was opened by the name of the machine, where browsers offer less', async () => {
  const app = await connectApp(program, 'named');
  app.log({id: 7});
  const page = await browser.newPage();
  await page.goto(`http://${hostname()}:${program.port}/rorezuvu/?ws=/cdp/named&panel=console`);
  // Plain HTTP under a machine's name is no secure context, so `navigator.clipboard` is missing
  // there. On a secure page the test would prove nothing.
  expect(await page.evaluate(() => isSecureContext)).toBe(false);
  await page.getByText('{id: 7}').click({button: 'right'});
  await page.getByText('Copy object').click();
  const filter = page.getByRole('textbox', {name: 'Filter'});
  await expect
    .poll(async () => {
      // Emptied on each try, or a second paste would be added to the first.
      await filter.fill('');
      await filter.press('ControlOrMeta+v');
      return filter.innerText();
    })
    .toMatch(/^\{\s*"id": 7\s*\}$/);
  app.socket.close();
});

test('on another machine, the page waits for the token before it shows an app', async () => {
  // The server tells the token only to this machine's own names.
  const page = await browser.newPage();
  await page.route('**/state', async route => {
    // JSON leaves out properties that are `undefined`, so the page gets a state without a token.
    const state = {...(await (await route.fetch()).json()), requirePairing: true, pairingToken: undefined};
    await route.fulfill({json: {...state, runtimes: waits ? [] : state.runtimes}});
  });
  let waits = true;
  await page.goto(`http://${program.address}/rorezuvu/`);
  await page.getByText('No app is shown').waitFor();
  await page.getByText('等待应用连接').waitFor();
  waits = false;
  await page.getByRole('link', {name: '打开'}).first().waitFor();
  // One more state has to arrive before the address is checked, which gives the page the chance to
  // move on by itself; it must not.
  await page.waitForResponse('**/state');
  expect(new URL(page.url()).search).toBe('');
  await page.close();
});

test('a lost connection is told, and a button leads back', async () => {
  const page = await open('welcome', []);
  await page.getByText('已连接 1 个应用').waitFor();
  await program.stop();
  await page.getByRole('heading', {name: 'RorEzuvu is disconnected'}).waitFor();
  await page.getByText('Dismiss', {exact: true}).click();
  await page.getByText('Reconnect RorEzuvu').waitFor();
});

import {type Browser, chromium, type Page} from 'playwright';
import {afterAll, beforeAll, expect, test} from 'vitest';
import {findBrowser} from '../scripts/browser.mjs';
import {startProgram} from './program.mjs';

let browser: Browser;
let program: Awaited<ReturnType<typeof startProgram>>;

/** Opens the workbench's page; what goes wrong in it fails the test. */
async function open(runtimeId: string, problems: string[], language = 'en-US'): Promise<Page> {
  const context = await browser.newContext({viewport: {width: 1200, height: 800}});
  await context.addInitScript(value => localStorage.setItem('language', JSON.stringify(value)), language);
  const page = await context.newPage();
  page.on('pageerror', error => problems.push(String(error.stack)));
  page.on('console', message => message.type() === 'error' && problems.push(message.text()));
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/${runtimeId}`);
  return page;
}

beforeAll(async () => {
  program = await startProgram({NVRA_ROREZUVU_DEMO: '1'});
  browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
});

afterAll(async () => {
  await browser?.close();
  await program?.stop();
});

test.each([
  ['en-US', 'Welcome'],
  ['zh', '欢迎'],
])('in %s the page opens with "%s" and shows how apps connect', async (language, title) => {
  const problems: string[] = [];
  const page = await open('welcome', problems, language);
  await page.getByRole('tab', {name: title}).waitFor();
  await page.getByText(`ws://${program.address}/reporter`).waitFor();
  await page.getByText('已连接 1 个应用').waitFor();
  const image = page.getByAltText('Tavrin云服调试服务连接二维码');
  expect(
    await image.evaluate((element: HTMLImageElement) => element.decode().then(() => element.naturalWidth)),
  ).toBeGreaterThan(0);
  expect(problems).toEqual([]);
});

test('the Console shows what an app logged and logs, once each and in order, also after a reload', async () => {
  const {runtimes} = await (await fetch(`http://${program.address}/state`)).json();
  const problems: string[] = [];
  const page = await open(`${runtimes[0].runtimeId}&panel=console`, problems);
  const rows = page.locator('.console-message-text');
  const expectSamples = async (count: number): Promise<void> => {
    await rows.filter({hasText: new RegExp(`Sample #${count}\\b`)}).waitFor();
    const texts = await rows.allInnerTexts();
    const expected = Array.from({length: Math.ceil(texts.length / 2)}, (_, index) => [
      expect.stringMatching(`^NVRA Demo event\\s+\\{sample: ${index + 1},`),
      `Sample #${index + 1} Console pipeline is working`,
    ]);
    expect(texts).toEqual(expected.flat().slice(0, texts.length));
  };
  await expectSamples(1);
  const count = Math.floor((await rows.count()) / 2) + 1;
  await expectSamples(count);
  await page.reload();
  await expectSamples(count);
  expect(problems).toEqual([]);
});

test('a lost connection is told, and a button leads back', async () => {
  const page = await open('welcome', []);
  await page.getByText('已连接 1 个应用').waitFor();
  await program.stop();
  await page.getByRole('heading', {name: 'RorEzuvu is disconnected'}).waitFor();
  await page.getByText('Dismiss', {exact: true}).click();
  await page.getByText('Reconnect RorEzuvu').waitFor();
});

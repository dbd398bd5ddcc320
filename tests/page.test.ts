import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {type AddressInfo, createServer} from 'node:net';
import {type Browser, chromium, type Page} from 'playwright';
import {afterAll, beforeAll, expect, test} from 'vitest';
import {findBrowser} from '../scripts/browser.mjs';

let browser: Browser;
let program: ReturnType<typeof spawn>;
let address: string;

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const {port} = server.address() as AddressInfo;
  server.close();
  await once(server, 'close');
  return port;
}

/** Opens the workbench's page; what goes wrong in it fails the test. */
async function open(runtimeId: string, problems: string[], language = 'en-US'): Promise<Page> {
  const context = await browser.newContext({viewport: {width: 1200, height: 800}});
  await context.addInitScript(value => localStorage.setItem('language', JSON.stringify(value)), language);
  const page = await context.newPage();
  page.on('pageerror', error => problems.push(String(error.stack)));
  page.on('console', message => message.type() === 'error' && problems.push(message.text()));
  await page.goto(`http://${address}/rorezuvu/?ws=/cdp/${runtimeId}`);
  return page;
}

beforeAll(async () => {
  const port = await freePort();
  address = `127.0.0.1:${port}`;
  program = spawn(process.execPath, ['app/dist/main.js'], {
    env: {...process.env, NVRA_ROREZUVU_HOST: '127.0.0.1', NVRA_ROREZUVU_PORT: String(port), NVRA_ROREZUVU_DEMO: '1'},
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(program.stdout!, 'data');
  browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
});

afterAll(async () => {
  await browser?.close();
  program?.kill();
});

test.each([
  ['en-US', 'Welcome'],
  ['zh', '欢迎'],
])('in %s the page opens with "%s" and shows how apps connect', async (language, title) => {
  const problems: string[] = [];
  const page = await open('welcome', problems, language);
  await page.getByRole('tab', {name: title}).waitFor();
  await page.getByText(`ws://${address}/reporter`).waitFor();
  await page.getByText('已连接 1 个应用').waitFor();
  const image = page.getByAltText('Tavrin云服调试服务连接二维码');
  expect(
    await image.evaluate((element: HTMLImageElement) => element.decode().then(() => element.naturalWidth)),
  ).toBeGreaterThan(0);
  expect(problems).toEqual([]);
});

test('a lost connection is told, and a button leads back', async () => {
  const page = await open('welcome', []);
  await page.getByText('已连接 1 个应用').waitFor();
  program.kill();
  await page.getByRole('heading', {name: 'RorEzuvu is disconnected'}).waitFor();
  await page.getByText('Dismiss', {exact: true}).click();
  await page.getByText('Reconnect RorEzuvu').waitFor();
});

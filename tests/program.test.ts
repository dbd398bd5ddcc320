import {spawnSync} from 'node:child_process';
import {existsSync, readdirSync, readFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {chromium} from 'playwright';
import {afterAll, beforeAll, describe, expect, onTestFinished, test, vi} from 'vitest';
import {findBrowser} from '../scripts/browser.mjs';
import {type Display, hasDisplay, startDisplay} from './display.ts';
import {connectApp} from './peers.ts';
import {startProgram} from './program.mjs';

const WAIT = {timeout: 20_000, interval: 50};

/** Processes that have the folder among their arguments. */
function processesWith(folder: string): string[] {
  return readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .filter(id => {
      try {
        return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(folder);
      } catch {
        return false;
      }
    });
}

describe.skipIf(!hasDisplay)('on a desktop', () => {
  let display: Display;
  const start = (env: Record<string, string> = {}) =>
    startProgram({DISPLAY: display.name, WORKBENCH_BROWSER: findBrowser()!, ...env});
  const openWindows = async () =>
    (await display.act('search', '--onlyvisible', '--name', 'Tavrin').catch(() => '')).split('\n').filter(Boolean);

  beforeAll(async () => {
    display = await startDisplay();
  });
  afterAll(() => display.stop());

  test('a signal ends the program in order: nothing of it runs on, and the demo leaves nothing behind', async () => {
    const program = await start({NVRA_ROREZUVU_DEMO: '1'});
    const session = join(tmpdir(), `nvra-rorezuvu-demo-${program.child.pid}`);
    await vi.waitFor(async () => expect(await openWindows()).toHaveLength(1), WAIT);
    await vi.waitFor(() => expect(existsSync(session)).toBe(true), WAIT);
    expect(processesWith(session).length).toBeGreaterThan(0);
    expect(await program.stop()).toBe(0);
    expect(processesWith(session)).toEqual([]);
    expect(existsSync(session)).toBe(false);
  });

  test('a second start brings the window forward; closing that ends the program', async () => {
    const program = await start();
    const [window] = await vi.waitFor(async () => {
      const windows = await openWindows();
      expect(windows).toHaveLength(1);
      return windows;
    }, WAIT);
    await display.act('windowminimize', '--sync', window);
    expect(await openWindows()).toEqual([]);

    const second = spawnSync(process.execPath, ['app/dist/main.js'], {
      env: {...process.env, XDG_CONFIG_HOME: program.home},
      encoding: 'utf8',
    });
    expect([second.status, second.stdout]).toEqual([0, 'Already running\n']);
    await vi.waitFor(async () => expect(await openWindows()).toEqual([window]), WAIT);

    await display.act('key', 'alt+F4');
    expect(await program.ended).toBe(0);
    expect(processesWith(program.home)).toEqual([]);
  });

  test('a browser that crashes takes no data with it: another window shows them', async () => {
    const program = await start();
    onTestFinished(() => void program.stop());
    const [window] = await vi.waitFor(async () => {
      const windows = await openWindows();
      expect(windows).toHaveLength(1);
      return windows;
    }, WAIT);
    process.kill(Number(await display.act('getwindowpid', window)), 'SIGKILL');
    await vi.waitFor(async () => expect(await openWindows()).toEqual([]), WAIT);
    await vi.waitFor(async () => expect(await openWindows()).toHaveLength(1), WAIT);
    expect((await fetch(`http://${program.address}/health`)).ok).toBe(true);
  });
});

test('without a desktop any browser leads from the welcome view to the app that connects', async () => {
  const program = await startProgram();
  onTestFinished(() => void program.stop());
  const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(`http://${program.address}/rorezuvu/?ws=/cdp/welcome`);
  await page.getByText('等待应用连接').waitFor();
  const app = await connectApp(program, 'a/b', {appName: '商城'});
  app.report('http.request.started', {requestId: 'r', url: 'https://api.test/orders', method: 'GET'});
  await page.getByText('orders').first().waitFor();
});

test('a port that cannot be had ends the start with a message and status 1', async () => {
  const program = await startProgram({NVRA_ROREZUVU_HOST: '203.0.113.1'});
  expect(await program.ended).toBe(1);
});

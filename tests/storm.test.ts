/*
 * Floods a server with messages and checks that well-behaved peers still get through. The first
 * test runs the server in a process of its own, logs steadily during two storms and compares its
 * memory after each. The second runs server, shell and browser together and watches the page for
 * errors. Both run for a time that grows with SECONDS, and so do their timeouts.
 */
import {fork} from 'node:child_process';
import {once} from 'node:events';
import {chromium} from 'playwright';
import {expect, onTestFinished, test, vi} from 'vitest';
import {FakeHost} from '#app/host/FakeHost.ts';
import {RorEzuvuServer} from '#app/server/RorEzuvuServer.ts';
import {Shell} from '#app/shell/Shell.ts';
import {findBrowser} from '../scripts/browser.mjs';
import {connectApp, Inspector, Reporter} from './helpers/peers.ts';
import {storm} from './helpers/storm.ts';

/** The whole run lasts ten minutes: STORM_SECONDS=600. */
const SECONDS = Number(process.env['STORM_SECONDS'] ?? 6);

test(
  'whatever others send, an app and its inspector go on, and the memory stays flat',
  async () => {
    // In a separate process, the memory measured is the server's alone, without that of the
    // storm's senders. The ipc channel carries the port first and then the answers about memory.
    const process = fork(new URL('../bench/server.mjs', import.meta.url), {
      stdio: ['ignore', 'inherit', 'ignore', 'ipc'],
    });
    onTestFinished(() => void process.kill());
    const [port] = await once(process, 'message');
    // Takes the next message as its answer, so calls must not overlap. The shift divides by 2^20:
    // 157286400 bytes give 150.
    const memory = async () => {
      process.send('memory');
      return (await once(process, 'message'))[0] >> 20;
    };
    const server = {port: Number(port)};
    const app = await new Reporter(server).open();
    app.hello();
    await app.next(1);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);

    let count = 0;
    // Up to 200 numbers a second, in order; a lost, doubled or swapped message breaks the
    // comparison with 0 to count - 1.
    const steady = setInterval(() => app.log(count++), 5);
    await storm(server.port, (SECONDS * 1000) / 2);
    const before = await memory();
    await storm(server.port, (SECONDS * 1000) / 2, 2);
    clearInterval(steady);
    const after = await memory();
    const logged = (await inspector.next(count)).map(({params}) => params.args[0].value);
    expect(logged).toEqual(Array.from({length: count}, (_, i) => i));
    console.log(`${before} MB half way, ${after} MB at the end`);
    // Half way the server has already been under load, so this measures growth, not start-up: from
    // 80 MB it may reach just under 220.
    expect(after).toBeLessThan(before * 1.5 + 100);
  },
  SECONDS * 1000 + 60_000,
);

test(
  'nothing that apps send makes the menu, discovery or the page throw',
  async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const host = new FakeHost();
    const server = new RorEzuvuServer({port: 0, frontendDir: 'app/frontend-dist'});
    const shell = new Shell(host, server, {});
    await shell.start();
    onTestFinished(() => shell.shutdown());
    const browser = await chromium.launch({executablePath: findBrowser() ?? undefined});
    onTestFinished(() => browser.close());
    const problems = new Set<string>();
    const page = await browser.newPage();
    page.on('pageerror', error => problems.add(String(error.stack)));
    page.on('console', message => message.type() === 'error' && problems.add(message.text()));
    let received = 0;
    page.on('websocket', socket =>
      socket.on('framereceived', ({payload}) => {
        // A frame holds one message or an array of them; flattening counts 1 for an object and 3
        // for an array of three.
        received += [JSON.parse(String(payload))].flat().length;
      }),
    );
    await page.goto(`http://127.0.0.1:${server.port}/rorezuvu/?ws=/cdp/storm0&panel=network`);
    await page.getByRole('tab', {name: 'Network'}).click();
    await page.keyboard.press('Escape'); // The Console, below.
    await page.locator('#console-prompt').waitFor();

    // On a busy machine it takes longer until the page has seen enough.
    for (let seed = 3; received < SECONDS * 500; seed++) {
      await storm(server.port, 500, seed, 1);
    }
    // Connects under the id that the page is showing, so its entry must still appear there after
    // the storm.
    (await connectApp(server, 'storm0', {appName: 'Calm'})).report(
      'console.entry',
      {arguments: ['calm again']},
      Date.now(),
    );
    await page.getByRole('textbox', {name: 'Filter'}).last().fill('calm');
    await page.getByText('calm again').waitFor({timeout: 50_000});
    expect([...problems]).toEqual([]);
    // Changes of the menu are announced together, a moment later.
    await vi.waitFor(() => expect(host.read('运行时').join()).toContain('Calm'));
    expect((await fetch(`http://127.0.0.1:${server.port}/json`)).status).toBe(200);
  },
  SECONDS * 1000 + 180_000,
);

// Starts real things to inspect. Plain Node, so that benches can use it as well as tests.
import {spawn} from 'node:child_process';
import {once} from 'node:events';
import {mkdir, mkdtemp, realpath, rm, writeFile} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {dirname, join} from 'node:path';
import {setTimeout as delay} from 'node:timers/promises';
import {pathToFileURL} from 'node:url';
import {WebSocket} from 'ws';
import {findBrowser} from '../../../scripts/browser.mjs';
import {PATIENCE} from '../patience.mjs';
import {Probe} from './Probe.mjs';
import {serveSite} from './siteServer.mjs';

/**
 * @typedef {{id: string, type: string, url: string, webSocketDebuggerUrl: string}} ListedTarget
 * @typedef {Awaited<ReturnType<typeof startBrowser>>} RealBrowser
 * @typedef {Awaited<ReturnType<typeof openSite>>} RealPage
 * @typedef {Awaited<ReturnType<typeof startNode>>} RealNode
 */

/**
 * @typedef {object} SiteOptions
 * @property {string} [path] What to open; the site's `index.html` by default.
 * @property {boolean} [defaultProfile] For what a private profile lacks. Its cookies are shared with other pages.
 * @property {boolean} [asTab] Gives the address of the page's tab, which can prerender pages. That requires that nobody
 * else is connected to the page, so `send` and `evaluate` don't work.
 */

/**
 * @typedef {object} NodeOptions
 * @property {boolean} [waits] False lets the program run at once. Else it waits for a debugger, then pauses.
 * @property {string[]} [args] Further options of Node.
 */

/** @param {string} address */
export const probeOf = address => new Probe(/** @type {any} */ (new WebSocket(address, {maxPayload: 0})));

/**
 * @template T
 * @param {string} what
 * @param {() => Promise<T | undefined | false>} find
 * @returns {Promise<T>}
 */
async function until(what, find) {
  for (const end = Date.now() + PATIENCE; Date.now() < end; await delay(20)) {
    const found = await find();
    if (found) {
      return found;
    }
  }
  throw new Error(`Waited in vain for ${what}`);
}

/**
 * The first target of those that `host` lists which passes the test, once there is one.
 * @param {string} host
 * @param {(target: ListedTarget) => boolean} test
 */
const listed = (host, test, list = 'list') =>
  until(`a target of ${host}`, async () =>
    /** @type {ListedTarget[]} */ (await (await fetch(`http://${host}/json/${list}`)).json()).find(test),
  );

/**
 * Takes charge of a process that prints its debugging address, and of the folder made for it.
 * @param {import('node:child_process').ChildProcess} child
 * @param {string} folder
 */
async function supervise(child, folder) {
  const ended = once(child, 'exit');
  const kill = () => child.kill('SIGKILL');
  process.once('exit', kill);
  let said = '';
  /** @type {string} */
  const address = await new Promise((resolve, reject) => {
    child.stderr?.on('data', data => {
      said += data;
      const found = /(ws:\S+)\s/.exec(said);
      if (found) {
        resolve(found[1]);
      }
    });
    ended.then(() => reject(new Error(`${child.spawnfile} ended at once: ${said}`)), reject);
  });
  return {
    address,
    host: new URL(address).host,
    async stop(end = kill) {
      end();
      const timer = setTimeout(kill, 5000);
      await ended;
      clearTimeout(timer);
      process.off('exit', kill);
      await rm(folder, {recursive: true, force: true, maxRetries: 10});
    },
  };
}

/**
 * A browser without windows that no automation library is attached to. It can resolve loopback names only.
 * @param {{allowedOrigin?: string, args?: string[]}} [options] Pages of `allowedOrigin` may connect to it.
 */
export async function startBrowser({allowedOrigin, args = []} = {}) {
  const profile = await mkdtemp(join(tmpdir(), 'inspected-browser-'));
  const child = spawn(
    findBrowser() ?? 'chromium',
    [
      '--headless',
      '--no-sandbox',
      '--no-first-run',
      '--no-startup-window',
      '--site-per-process',
      '--disable-dev-shm-usage',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-extensions',
      // Each window would have two more pages, for the suggestions below its address field.
      '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
      '--enable-unsafe-swiftshader',
      '--password-store=basic',
      '--use-mock-keychain',
      '--no-proxy-server',
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost, EXCLUDE *.localhost',
      `--user-data-dir=${profile}`,
      '--remote-debugging-port=0',
      // The browser ends when this pipe closes, so it never outlives a test run that was killed.
      '--remote-debugging-pipe',
      ...(allowedOrigin ? [`--remote-allow-origins=${allowedOrigin}`] : []),
      ...args,
    ],
    {stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe']},
  );
  const {address, host, stop} = await supervise(child, profile);
  const probe = probeOf(address);
  return {
    address,
    host,
    probe,
    async stop() {
      probe.close();
      await stop(() => Boolean(child.stdio[3]?.destroy()));
    },
  };
}

/**
 * A loaded page of a site, in a window and a private profile of its own.
 * @param {RealBrowser} browser
 * @param {import('./siteServer.mjs').Site} site
 * @param {SiteOptions} [options]
 */
export async function openSite(browser, site, {path = '/', defaultProfile = false, asTab = false} = {}) {
  const server = await serveSite(site);
  const url = new URL(path, server.origin).href;
  const profile = defaultProfile ? {} : await browser.probe.send('Target.createBrowserContext');
  const window = {url, newWindow: true, width: 1000, height: 800};
  const {targetId} = await browser.probe.send('Target.createTarget', {...window, ...profile});
  let {webSocketDebuggerUrl: address} = await listed(browser.host, ({id}) => id === targetId);
  const probe = probeOf(address);
  const isLoaded = "location.href !== 'about:blank' && document.readyState === 'complete'";
  await until(`${url} to load`, () => probe.evaluate(isLoaded).catch(() => false));
  if (asTab) {
    probe.close();
    const isOwnTab = (/** @type {ListedTarget} */ target) => target.type === 'tab' && target.url === url;
    address = (await listed(browser.host, isOwnTab, 'list?for_tab')).webSocketDebuggerUrl;
  }
  return {
    address,
    browserAddress: browser.address,
    url,
    origin: server.origin,
    otherOrigin: server.otherOrigin,
    setFile: server.setFile,
    send: probe.send.bind(probe),
    evaluate: probe.evaluate.bind(probe),
    /** The address of the site's "service_worker" or "shared_worker", once it runs. */
    async addressOf(/** @type {string} */ type) {
      const isWanted = (/** @type {ListedTarget} */ target) =>
        target.type === type && target.url.startsWith(`${server.origin}/`);
      return (await listed(browser.host, isWanted)).webSocketDebuggerUrl;
    },
    async stop() {
      probe.close();
      server.stop();
      // Not awaited: the browser may take minutes to close a page with an "unload" listener. The test may have closed it.
      browser.probe
        .send(defaultProfile ? 'Target.closeTarget' : 'Target.disposeBrowserContext', {targetId, ...profile})
        .catch(() => {});
    },
  };
}

/**
 * A Node process that runs the text of `main.js`, or the first of several files given by their names.
 * @param {string | Record<string, string>} program
 * @param {NodeOptions} [options]
 */
export async function startNode(program, {waits = true, args = []} = {}) {
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'inspected-node-')));
  const files = Object.entries(typeof program === 'string' ? {'main.js': program} : program);
  for (const [name, text] of files) {
    await mkdir(dirname(join(folder, name)), {recursive: true});
    await writeFile(join(folder, name), text);
  }
  const main = join(folder, files[0][0]);
  const child = spawn(process.execPath, [`--inspect${waits ? '-brk' : ''}=127.0.0.1:0`, ...args, main], {
    cwd: folder,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const {host, stop} = await supervise(child, folder);
  const {webSocketDebuggerUrl: address} = await listed(host, () => true);
  const probe = probeOf(address);
  return {
    address,
    host,
    folder,
    /** Of the main file. */
    url: pathToFileURL(main).href,
    send: probe.send.bind(probe),
    evaluate: probe.evaluate.bind(probe),
    /** Ends `send` and `evaluate`. A process that is paused stays so while any client is connected. */
    disconnect: probe.close.bind(probe),
    async stop() {
      probe.close();
      await stop();
    },
  };
}

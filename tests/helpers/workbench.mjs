import {chromium} from 'playwright';
import {openSite, startBrowser, startNode} from '../../frontend/testing/real/launch.mjs';
import {findWindowlessBrowser} from '../../scripts/browser.mjs';
import {startProgram} from './program.mjs';

/** Which commands there are differs from runtime to runtime and from version to version. */
const UNKNOWN_COMMAND = /^Request \S+ failed\. \{"code":-32601,/;

/**
 * @typedef {object} PageOptions
 * @property {string} [panel] The id of the first panel.
 * @property {'light' | 'dark'} [theme]
 * @property {'en-US' | 'zh'} [language]
 * @property {Record<string, unknown>} [settings] Stored values, by the settings' names.
 * @property {string[]} [experiments]
 * @property {Record<string, string>} [query] Further parameters of the address.
 * @property {import('playwright').BrowserContextOptions} [context] Viewport, forced colours, permissions …
 * @property {import('playwright').Browser} [otherBrowser] Shows the page instead. The test closes it.
 */

/**
 * The built program, a browser in which to open its entry pages, and real targets for them. `stop` ends all of it.
 * @param {{env?: Record<string, string>, browserArgs?: string[]}} [options] For the program; for the inspected browser.
 */
export async function startWorkbench({env, browserArgs} = {}) {
  const program = await startProgram(env);
  const browser = await chromium.launch({executablePath: findWindowlessBrowser() ?? undefined}).catch(async error => {
    await program.stop();
    throw error;
  });
  const origin = `http://${program.address}`;
  /** @type {ReturnType<typeof startBrowser> | undefined} */
  let inspectedBrowser;
  /** @type {Array<{stop(): Promise<void>}>} */
  const targets = [];

  async function closeAll() {
    await Promise.all(browser.contexts().map(context => context.close()));
    await Promise.all(targets.splice(0).map(target => target.stop()));
  }

  return {
    program,
    browser,

    /**
     * @param {import('../../frontend/testing/real/siteServer.mjs').Site} site
     * @param {import('../../frontend/testing/real/launch.mjs').SiteOptions} [options]
     */
    async openSite(site, options) {
      inspectedBrowser ??= startBrowser({allowedOrigin: origin, args: browserArgs});
      const target = await openSite(await inspectedBrowser, site, options);
      targets.push(target);
      return target;
    },

    /** @type {typeof startNode} */
    async startNode(source, options) {
      const target = await startNode(source, options);
      targets.push(target);
      return target;
    },

    /**
     * Opens an entry page and completes when it has connected. `problems` collects its uncaught errors, rejected
     * promises and logged errors.
     * @param {string} name As "rorezuvu_app".
     * @param {{address: string} | string | null} target Or its address; "/cdp/ID" is an app of the program.
     * @param {PageOptions} [options]
     */
    async open(name, target, options = {}) {
      const {panel, theme = 'light', language = 'en-US', settings, experiments, query} = options;
      const stored = Object.entries({language, ...settings}).map(([name, value]) => ({
        name,
        value: JSON.stringify(value),
      }));
      const context = await (options.otherBrowser ?? browser).newContext({
        viewport: {width: 1280, height: 800},
        colorScheme: theme,
        permissions: ['clipboard-read', 'clipboard-write'],
        storageState: {cookies: [], origins: [{origin, localStorage: stored}]},
        ...options.context,
      });
      const page = await context.newPage();
      /** @type {string[]} */
      const problems = [];
      page.on('pageerror', error => problems.push(error.stack || error.message));
      page.on('console', message => {
        if (message.type() === 'error' && !UNKNOWN_COMMAND.test(message.text())) {
          problems.push(message.text());
        }
      });
      const address = typeof target === 'string' ? target : target?.address;
      const parameters = new URLSearchParams({
        ...(address && {ws: address.replace('ws://', '')}),
        ...(panel && {panel}),
        ...(experiments && {enabledExperiments: experiments.join(';')}),
        ...query,
      });
      await page.goto(`${origin}/rorezuvu/${name}.html?${parameters}`);
      await started(page).catch(error => {
        throw new Error(`${name} did not start: ${problems.join('\n') || error}`);
      });
      return {
        page,
        problems,
        /** Shows any registered view, wherever it lives, and completes when it is loaded. */
        showView: (/** @type {string} */ id) =>
          page.evaluate(`Main.Main.registriesForTest().views.showView(${JSON.stringify(id)}, true)`),
        runAction: (/** @type {string} */ id) =>
          page.evaluate(`Main.Main.registriesForTest().actions.getAction(${JSON.stringify(id)}).execute()`),
      };
    },

    /** Closes the pages and targets opened so far, as between two tests. */
    closeAll,

    async stop() {
      await closeAll();
      await Promise.all([browser.close(), program.stop(), inspectedBrowser?.then(({stop}) => stop())]);
    },
  };
}

/**
 * Completes when an entry page has started and connected, also after a reload.
 * @param {import('playwright').Page} page
 */
export async function started(page) {
  await page.waitForFunction('globalThis.Main?.Main?.instanceForTest?.readyForTest().then(() => true)');
  // Until the connection is open, commands wait, and a Node process is prepared for some of them first. The answer to a
  // further one says that the target has got them all.
  await page.evaluate(`(async root => {
    await root?.models().get('NetworkManager')?.enabled;
    await root?.targetAgent().invoke_getTargetInfo({});
  })(Main.Main.registriesForTest().targets.rootTarget())`);
}

import {rmSync} from 'node:fs';
import {join} from 'node:path';
import {DemoRuntime} from '../demo/DemoRuntime.ts';
import {EnvironmentStore} from '../environment/EnvironmentStore.ts';
import type {ShellHost, ShellWindow, WindowOptions} from '../host/ShellHost.ts';
import type {RorEzuvuServer, ServerState} from '../server/RorEzuvuServer.ts';
import {createAutoUpdateController} from '../updater/AutoUpdateController.ts';
import {pageBridge, registerBridge} from './bridge.ts';
import {CompatibilityNotices} from './CompatibilityNotices.ts';
import {buildMenu, namesOf, versionLabel} from './menu.ts';

const FRONTEND_PAGE = 'frontend-dist/rn_keldra.html';
const ENVIRONMENT_PAGE = 'dist/pages/environment/page/environment.html';
const WELCOME_PANEL = 'rn-welcome';
const WELCOME_TITLE = 'Tavrin开发助手 — 欢迎';

const mainWindowOptions: WindowOptions = {
  title: WELCOME_TITLE,
  width: 1440,
  height: 960,
  minWidth: 900,
  minHeight: 600,
  background: '#f8f9fa',
  bridge: pageBridge,
};

const environmentWindowOptions: WindowOptions = {
  title: '系统环境变量 — Tavrin开发助手',
  width: 820,
  height: 680,
  minWidth: 700,
  minHeight: 560,
  bridge: pageBridge,
};

/** Manages the program's windows and decides which app they show. */
export class Shell {
  readonly server: RorEzuvuServer;
  readonly environment: EnvironmentStore;
  readonly updater: ReturnType<typeof createAutoUpdateController>;
  window: ShellWindow | null = null;
  environmentWindow: ShellWindow | null = null;
  /** The id of the shown app; undefined for the welcome view. */
  activeRuntimeId: string | undefined;
  demoRuntime: DemoRuntime | undefined;
  /** The apps that were connected at the last change. */
  #connectedIds: string[] = [];
  /**
   * While the welcome view is shown because the developer chose it, or because the shown app disconnected: since when. Only
   * apps that connect later replace it. So a restarted app returns, instead of another one that was connected all along.
   */
  #welcomeSince = 0;
  /** While somebody works in the welcome view, apps that connect don't replace it. */
  #isPageKept = false;

  readonly #host: ShellHost;
  readonly #env: NodeJS.ProcessEnv;
  readonly #demoSessionDir?: string;
  readonly #compatibilityNotices: CompatibilityNotices;
  #openingEnvironment?: Promise<void>;
  #pendingWindowFocus = false;
  /** Whether the last try to open the main window has given none. */
  #hasOpeningFailed = false;
  #shutdown?: Promise<void>;

  constructor(
    host: ShellHost,
    server: RorEzuvuServer,
    env = process.env,
    environment = new EnvironmentStore({directory: host.userDataDir}),
  ) {
    this.#host = host;
    this.#env = env;
    this.server = server;
    this.#compatibilityNotices = new CompatibilityNotices(options => host.messageBox(this.window, options));
    this.environment = environment;
    this.updater = createAutoUpdateController(() => this.window, host, env);
    if (env['NVRA_ROREZUVU_DEMO'] === '1') {
      this.#demoSessionDir = join(host.tempDir, `nvra-rorezuvu-demo-${process.pid}`);
      host.setSessionDir(this.#demoSessionDir);
    }
  }

  async start(): Promise<void> {
    const {server} = this;
    await this.#host.ready();
    // Opens the window while the server still determines its addresses.
    const opening = this.#host.openWindow(mainWindowOptions);
    opening.catch(() => {});
    await server.start();
    this.#printAddresses();
    registerBridge(this, this.#host);
    server.on('state', state => this.#stateChanged(state));
    this.#host.on('windows-lost', () => this.attempt(this.#showMainWindow(this.#host.openWindow(mainWindowOptions))));
    await this.#showMainWindow(opening);
    if (this.#shutdown) {
      return;
    }
    this.updater.start();
    if (this.#env['NVRA_ROREZUVU_DEMO'] === '1') {
      this.startDemo();
    }
  }

  /** Stops everything except the windows, once. Resolves when the server has stopped. */
  shutdown(): Promise<void> {
    this.#shutdown ??= this.#stop();
    return this.#shutdown;
  }

  removeSession(): void {
    if (this.#demoSessionDir) {
      rmSync(this.#demoSessionDir, {recursive: true, force: true});
    }
  }

  async openWelcome(): Promise<void> {
    if (!this.window?.alive) {
      return;
    }
    this.#setActive(undefined);
    this.#welcomeSince = Date.now();
    this.window.title = WELCOME_TITLE;
    await this.#loadWelcome();
  }

  /** The app may be unknown to the server, or no longer known. */
  async openRuntime(runtimeId: string): Promise<void> {
    if (!this.window?.alive) {
      return;
    }
    this.#setActive(runtimeId);
    this.window.title = titleFor(runtimeId, this.server.getState());
    await this.#loadFrontend(runtimeId, 'network');
  }

  /** The page tells whether it is to stay. Afterwards the window shows the app that has connected meanwhile. */
  keepPage(isKept: boolean): void {
    const wasKept = this.#isPageKept;
    this.#isPageKept = isKept;
    if (wasKept && !isKept) {
      this.#stateChanged(this.server.getState());
    }
  }

  /** Resolves when the window exists, before its page has loaded. */
  async openEnvironmentWindow(): Promise<void> {
    if (this.environmentWindow?.alive) {
      this.environmentWindow.show();
      this.environmentWindow.focus();
      return;
    }
    this.#openingEnvironment ??= this.#createEnvironmentWindow().finally(() => {
      this.#openingEnvironment = undefined;
    });
    await this.#openingEnvironment;
  }

  async #createEnvironmentWindow(): Promise<void> {
    const parent = this.window?.alive ? this.window : undefined;
    const window = await this.#host.openWindow({...environmentWindowOptions, parent});
    this.environmentWindow = window;
    window?.on('closed', () => {
      if (this.environmentWindow === window) {
        this.environmentWindow = null;
      }
    });
    window?.load(ENVIRONMENT_PAGE).catch(error => {
      if (error.name !== 'AbortError') {
        console.error('[environment] failed to open settings', error);
      }
    });
  }

  /** Waits for a window that is still being opened. If that has failed, this tries it again. */
  focusMainWindow(): void {
    this.#pendingWindowFocus = !this.window?.alive;
    if (this.window?.alive) {
      this.window.restore();
      this.window.show();
      this.window.focus();
    } else if (this.#hasOpeningFailed && !this.#shutdown) {
      this.attempt(this.#showMainWindow(this.#host.openWindow(mainWindowOptions)));
    }
  }

  startDemo(): void {
    if (this.demoRuntime) {
      return;
    }
    const token = this.server.requirePairing ? this.server.pairingToken : undefined;
    this.demoRuntime = new DemoRuntime({endpoint: `ws://${this.server.localAddress}/reporter`, token});
    this.demoRuntime.start();
    this.updateMenu();
  }

  stopDemo(): void {
    this.demoRuntime?.stop();
    this.demoRuntime = undefined;
    this.updateMenu();
  }

  /** A running demo goes on with the new token. */
  setPairingToken(token: string): ServerState {
    const state = this.server.setPairingToken(token);
    if (this.demoRuntime) {
      this.stopDemo();
      this.startDemo();
    }
    return state;
  }

  updateMenu(state = this.server.getState()): void {
    this.#host.setMenu(buildMenu(this, state));
  }

  async #stop(): Promise<void> {
    this.demoRuntime?.stop();
    this.demoRuntime = undefined;
    this.updater.stop();
    try {
      await this.server.stop();
    } catch (error) {
      console.error('[desktop] shutdown failed', error);
    }
  }

  async #showMainWindow(opening: Promise<ShellWindow | null>): Promise<void> {
    this.#hasOpeningFailed = false;
    this.#setActive(undefined); // The window has its menus from the start.
    this.window = await opening;
    this.#hasOpeningFailed = !this.window;
    if (this.window) {
      await this.#beginWith(this.window);
      if (this.#pendingWindowFocus) {
        this.focusMainWindow();
      }
    }
    // Apps may have connected before the window was ready.
    this.#stateChanged(this.server.getState());
  }

  async #beginWith(window: ShellWindow): Promise<void> {
    // While the program ends, a page that is still loading reports that the server is gone.
    window.on('load-failed', ({code, description, url}) => {
      if (!this.#shutdown) {
        console.error('[frontend] load failed', code, description, url);
      }
    });
    window.on('console', ({level, text, source, line}) => {
      if (level === 'error' && !this.#shutdown) {
        console.error('[frontend]', text, `${source}:${line}`);
      }
    });
    window.on('closed', () => {
      this.window = null;
    });
    try {
      await this.#loadWelcome();
    } catch (error) {
      // Meanwhile another app may have connected and be shown, or the developer may have closed the window.
      if (window.alive && this.activeRuntimeId === undefined && !this.#shutdown) {
        throw error;
      }
    }
  }

  /** Tells the address to open in any browser if no window could be opened; otherwise empty. */
  get hintWithoutWindow(): string {
    return this.#hasOpeningFailed ? this.#hint : '';
  }

  get #hint(): string {
    return `Open http://${this.server.localAddress}/rorezuvu/?ws=/cdp/welcome&panel=${WELCOME_PANEL}`;
  }

  /** For machines where no window can open. */
  #printAddresses(): void {
    console.log(this.#hint);
    console.log(`Apps report to ${this.server.getState().reporterUrl}`);
  }

  /** The menu marks the app that is shown. */
  #setActive(runtimeId: string | undefined): void {
    this.activeRuntimeId = runtimeId;
    this.#welcomeSince = 0;
    this.updateMenu();
  }

  /** Without a panel in its address, the page would show the last chosen tab. */
  #loadWelcome(): Promise<void> {
    return this.#loadFrontend('welcome', WELCOME_PANEL);
  }

  async #loadFrontend(runtimeId: string, panel: string): Promise<void> {
    // The address for other machines would change with the network.
    const ws = `${this.server.localAddress}/cdp/${encodeURIComponent(runtimeId)}`;
    this.#isPageKept = false;
    await this.window?.load(FRONTEND_PAGE, {ws, panel});
  }

  #stateChanged(state: ServerState): void {
    // A connection's end may be reported after the window was closed, or because the server stops.
    if (!this.window?.alive || this.#shutdown) {
      return;
    }
    this.window.push('rorezuvu:state', state);
    this.updateMenu(state);
    const connected = state.runtimes.filter(runtime => runtime.connected);
    this.#compatibilityNotices.check(connected);
    const ids = connected.map(({runtimeId}) => runtimeId);
    const earlier = this.#connectedIds;
    this.#connectedIds = ids;
    if (this.activeRuntimeId === undefined) {
      const next = connected.find(({connectedAt}) => connectedAt >= this.#welcomeSince);
      if (next && !this.#isPageKept) {
        this.attempt(this.openRuntime(next.runtimeId));
      }
    } else if (!ids.includes(this.activeRuntimeId)) {
      // A restarted app may come back under another id before its end is announced.
      const newcomer = ids.find(id => !earlier.includes(id));
      this.attempt(newcomer === undefined ? this.openWelcome() : this.openRuntime(newcomer));
    } else {
      // Another device may run the same app now.
      const title = titleFor(this.activeRuntimeId, state);
      if (this.window.title !== title) {
        this.window.title = title;
      }
    }
  }

  /** Runs work that nobody waits for. A load that was replaced by a newer one is no failure. */
  attempt(work: Promise<void>): void {
    work.catch(error => error.name === 'AbortError' || this.#shutdown || console.error(error));
  }
}

function titleFor(runtimeId: string, {runtimes}: ServerState): string {
  const runtime = runtimes.find(candidate => candidate.runtimeId === runtimeId);
  const compatibility = runtime?.compatibility.status === 'compatible' ? '兼容' : '需检查';
  const name = namesOf(runtimes).get(runtimeId) ?? runtimeId;
  return `Tavrin开发助手 — ${name} · ${versionLabel(runtime)} · ${compatibility}`;
}

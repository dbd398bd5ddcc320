import {spawn} from 'node:child_process';
import {EventEmitter} from 'node:events';
import {existsSync} from 'node:fs';
import {createServer, type IncomingMessage, type Server, type ServerResponse} from 'node:http';
import type {AddressInfo} from 'node:net';
import {networkInterfaces, tmpdir} from 'node:os';
import {join} from 'node:path';
import {findBrowser} from '../../../scripts/browser.mjs';
import {type Deferred, deferred} from '../deferred.ts';
import {settings} from '../settings.ts';
import {FeedUpdateClient} from '../updater/FeedUpdateClient.ts';
import {BrowserProcess} from './BrowserProcess.ts';
import {BrowserWindow} from './BrowserWindow.ts';
import {preparePreferences, setStartsDark} from './browserPreferences.ts';
import {Downloads, downloadsFolder} from './Downloads.ts';
import {openInDefaultBrowser, proxyArguments, systemProxy} from './desktop.ts';
import {removeStaleLock} from './removeStaleLock.ts';
import type {
  HostEvent,
  Menu,
  MenuItem,
  MenuRole,
  MessageBoxOptions,
  ShellHost,
  ShellWindow,
  WindowOptions,
} from './ShellHost.ts';
import {lockFolder} from './singleInstance.ts';
import {userDataDir} from './userDataDir.ts';
import type {DrawnItem, DrawnMenu} from './window/messages.ts';

// biome-ignore lint/suspicious/noExplicitAny: the browser's protocol has a type for each of its hundreds of messages.
type Json = any;

/** How long open connections and child processes get to end by themselves when the program quits. */
const END_TIMEOUT_MS = 5000;
/** Windows open at its root: until the first page has a title, the system shows this address instead. */
const WINDOW_ORIGIN = 'http://tavrin.workbench.localhost';
/** The folders that pages may load files from, below the program's folder. */
const PAGE_FOLDERS = ['/frontend-dist/', '/dist/pages/'];
const WINDOW_PAGE = 'dist/pages/host/window/window.html';

/** Far more than all menus have items. */
const ITEMS_KEPT = 10_000;

/** Switches off what browsers do besides showing pages. */
const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-extensions',
  '--disable-sync',
  '--disable-features=Translate,MediaRouter',
  // No passwords are stored here, so there is no reason to unlock the user's key ring.
  '--password-store=basic',
  '--use-mock-keychain',
];

const ROLE_KEYS: Record<MenuRole, string> =
  process.platform === 'darwin'
    ? {
        ...{quit: 'Cmd+Q', undo: 'Cmd+Z', redo: 'Shift+Cmd+Z', cut: 'Cmd+X', copy: 'Cmd+C', paste: 'Cmd+V'},
        ...{selectAll: 'Cmd+A', reload: 'Cmd+R', toggleInspector: 'Alt+Cmd+I', toggleFullScreen: 'Ctrl+Cmd+F'},
        ...{resetZoom: 'Cmd+0', zoomIn: 'Cmd++', zoomOut: 'Cmd+-'},
      }
    : {
        ...{quit: 'Ctrl+Q', undo: 'Ctrl+Z', cut: 'Ctrl+X', copy: 'Ctrl+C', paste: 'Ctrl+V', selectAll: 'Ctrl+A'},
        ...{redo: process.platform === 'win32' ? 'Ctrl+Y' : 'Ctrl+Shift+Z'},
        ...{reload: 'Ctrl+R', toggleInspector: 'Ctrl+Shift+I', toggleFullScreen: 'F11'},
        ...{resetZoom: 'Ctrl+0', zoomIn: 'Ctrl++', zoomOut: 'Ctrl+-'},
      };

/**
 * Provides the desktop through the installed Chromium-family browser, which draws the windows and is controlled from
 * here.
 */
export class BrowserHost extends EventEmitter<Record<HostEvent, []>> implements ShellHost {
  readonly userDataDir = userDataDir();
  readonly tempDir = tmpdir();
  readonly version = settings.desktopVersion;
  readonly packaged: boolean;
  readonly updates = new FeedUpdateClient(this);
  menus: DrawnMenu[] = [];
  userAgent = '';

  /** The folder that holds the program and its pages. */
  readonly programDir: string;
  #sessionDir = join(this.userDataDir, 'browser');
  #browser?: BrowserProcess;
  #pages?: Server;
  readonly #handlers = new Map<string, Parameters<ShellHost['handle']>[1]>();
  /** Windows that are being opened, by the number in their address. */
  readonly #opening = new Map<number, {options: WindowOptions; opened: Deferred<BrowserWindow | null>}>();
  readonly #windows = new Set<BrowserWindow>();
  readonly #windowOfSession = new Map<string, BrowserWindow>();
  #lastWindow = 0;
  /** Items stay known after their menu was replaced, because a click on an old item may still be on its way. */
  readonly #items = new Map<number, MenuItem>();
  #lastItem = 0;
  #downloads?: Downloads;
  #isEnding = false;
  /** True while the browser is restarted after a window has crashed. */
  #isReplacingBrowser = false;

  constructor(programDir: string) {
    super();
    this.programDir = programDir;
    this.packaged = !existsSync(join(programDir, 'src'));
  }

  lock(onSecondInstance: () => Promise<string | null>): Promise<(() => void) | string> {
    return lockFolder(this.userDataDir, onSecondInstance);
  }

  setSessionDir(dir: string): void {
    this.#sessionDir = dir;
  }

  async ready(): Promise<void> {
    const [{pathOf, sendFile}, {answerInTurn}] = await Promise.all([
      import('../server/http.ts'),
      import('../server/answerInTurn.ts'),
    ]);
    const answer = async (request: IncomingMessage, response: ServerResponse) => {
      const path = pathOf(request);
      if (path === '/') {
        response.writeHead(302, {Location: `/${WINDOW_PAGE}${request.url!.slice(path.length)}`}).end();
        return;
      }
      response.setHeader('Content-Security-Policy', `frame-ancestors ${WINDOW_ORIGIN}`);
      const folder = PAGE_FOLDERS.find(name => path.startsWith(name));
      const isSent =
        folder && (await sendFile(join(this.programDir, folder), path.slice(folder.length), request, response));
      if (!isSent) {
        response.writeHead(404).end();
      }
    };
    const server = createServer(answerInTurn(answer));
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(0, '127.0.0.1', resolve);
    });
    this.#pages = server;
  }

  quit(): void {
    void this.#end();
  }

  exit(status: number): void {
    void this.#end(status);
  }

  async openWindow(options: WindowOptions): Promise<ShellWindow | null> {
    const executable = hasDisplay() ? findBrowser() : null;
    if (!executable) {
      return null;
    }
    const number = ++this.#lastWindow;
    const opened = deferred<BrowserWindow | null>();
    this.#opening.set(number, {options, opened});
    const args = [
      `--user-data-dir=${this.#sessionDir}`,
      `--window-size=${options.width},${options.height}`,
      // Chromium refuses to run as root with its sandbox.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ];
    if (this.#browser?.hasEnded !== false) {
      // Windows that open with the browser itself stay empty, with their address as title, until it is ready.
      await this.#start(executable, [...args, '--no-startup-window']);
    }
    if (!this.browser.hasEnded) {
      // This process hands the address over to the running browser and exits.
      const address = `${WINDOW_ORIGIN}/?window=${number}`;
      spawn(executable, [...args, `--app=${address}`], {stdio: 'ignore'}).once('error', () => opened.resolve(null));
    }
    return opened.promise;
  }

  handle(channel: string, handler: Parameters<ShellHost['handle']>[1]): void {
    this.#handlers.set(channel, handler);
  }

  setMenu(menus: Menu[]): void {
    this.menus = menus.map(({label, items}) => ({label, items: items.map(item => this.#draw(item))}));
    this.#drawMenus();
  }

  async messageBox(owner: ShellWindow | null, options: MessageBoxOptions): Promise<number> {
    const window = [owner, ...this.#windows].find(candidate => candidate?.alive);
    if (window instanceof BrowserWindow) {
      return window.ask(options);
    }
    console.log([options.title, options.message, options.detail].filter(Boolean).join('\n'));
    return options.cancelId ?? (options.buttons?.length ?? 1) - 1;
  }

  async copyText(text: string): Promise<void> {
    for (const window of this.#windows) {
      if (await window.copyText(text)) {
        return;
      }
    }
    throw new Error('The clipboard cannot be written');
  }

  openExternal(url: string): Promise<void> {
    return openInDefaultBrowser(url);
  }

  /** Answers a request of a page. */
  answer(from: BrowserWindow, channel: string, argument: unknown): unknown {
    const handler = this.#handlers.get(channel);
    if (!handler) {
      throw new Error(`Nobody answers on ${channel}`);
    }
    return handler(from, argument);
  }

  chooseItem(window: BrowserWindow, id: number): void {
    const item = this.#items.get(id);
    if (!item || item.type === 'separator') {
      return;
    }
    if (item.type === 'radio') {
      const menu = this.menus.find(({items}) => items.some(drawn => drawn.id === id));
      for (const drawn of menu?.items ?? []) {
        drawn.checked = drawn.isRadio && drawn.id === id;
      }
      this.#drawMenus();
    }
    if (item.role === 'quit') {
      this.quit();
    } else if (item.role) {
      window.perform(item.role).catch(error => console.warn(`[desktop] ${item.label}:`, error.message));
    } else {
      item.click?.();
    }
  }

  /**
   * A crashed window page takes its menus and its frame with it, and all windows may share that process. So all windows
   * start over.
   */
  windowCrashed(): void {
    if (!this.#isReplacingBrowser) {
      this.#isReplacingBrowser = true;
      void this.browser.end();
    }
  }

  mainThemeChanged(startsDark: boolean): void {
    setStartsDark(this.#sessionDir, startsDark);
  }

  get browser(): BrowserProcess {
    return this.#browser!;
  }

  #draw(item: MenuItem): DrawnItem {
    if (item.type === 'separator') {
      return {label: '', enabled: false, isRadio: false, checked: false};
    }
    const {label, accelerator, enabled = true, checked = false, role, type} = item;
    const id = ++this.#lastItem;
    this.#items.set(id, item);
    this.#items.delete(id - ITEMS_KEPT);
    return {id, label, accelerator: role ? ROLE_KEYS[role] : accelerator, enabled, checked, isRadio: type === 'radio'};
  }

  #drawMenus(): void {
    for (const window of this.#windows) {
      window.drawMenus();
    }
  }

  async #start(executable: string, args: string[]): Promise<void> {
    const {port} = this.#pages!.address() as AddressInfo;
    const addresses = Object.values(networkInterfaces()).flatMap(entries => entries?.map(({address}) => address) ?? []);
    const [proxy] = await Promise.all([systemProxy(), preparePreferences(this.#sessionDir)]);
    removeStaleLock(this.#sessionDir);
    const browser = new BrowserProcess(
      executable,
      [
        ...args,
        ...proxyArguments(proxy, addresses),
        `--host-resolver-rules=MAP workbench.localhost:80 127.0.0.1:${port}, MAP *.workbench.localhost:80 127.0.0.1:${port}`,
        // Puts the window's own page into another process than the page in its frame.
        `--isolate-origins=${WINDOW_ORIGIN}`,
        ...QUIET,
      ],
      (method, params, sessionId) => this.#receive(method, params, sessionId),
    );
    this.#browser = browser;
    void browser.ended.then(isInOrder => this.#browserEnded(isInOrder));
    try {
      const {product, userAgent} = await browser.send('Browser.getVersion');
      this.userAgent = `${userAgent} Vavezo/${product.split('/')[1]}`;
      await browser.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{type: 'page'}],
      });
      this.#downloads = new Downloads(await downloadsFolder(), box => void this.messageBox(null, box));
      await browser.send('Browser.setDownloadBehavior', this.#downloads.behavior);
    } catch {
      // The end of the browser is handled elsewhere.
    }
  }

  #browserEnded(isInOrder: boolean): void {
    for (const {opened} of this.#opening.values()) {
      opened.resolve(null);
    }
    this.#opening.clear();
    const windows = [...this.#windows];
    const areLost = (this.#isReplacingBrowser || (windows.length > 0 && !isInOrder)) && !this.#isEnding;
    this.#isReplacingBrowser = false;
    if (areLost) {
      // The developer has not closed these windows, so the program must not quit.
      this.#windows.clear();
    }
    for (const window of windows) {
      window.detached(window.sessionId);
    }
    if (areLost) {
      this.emit('windows-lost');
    }
  }

  #receive(method: string, params: Json, sessionId: string | undefined): void {
    if (method === 'Target.attachedToTarget') {
      this.#attached(params, sessionId);
    } else if (method === 'Target.detachedFromTarget') {
      this.#windowOfSession.get(params.sessionId)?.detached(params.sessionId);
      this.#windowOfSession.delete(params.sessionId);
    } else if (method === 'Browser.downloadWillBegin') {
      this.#downloads?.began(params);
    } else if (method === 'Browser.downloadProgress') {
      void this.#downloads?.progressed(params);
    } else if (sessionId) {
      this.#windowOfSession.get(sessionId)?.receive(method, params, sessionId);
    }
  }

  #attached({sessionId, targetInfo, waitingForDebugger}: Json, parentSessionId: string | undefined): void {
    const parent = parentSessionId && this.#windowOfSession.get(parentSessionId);
    if (parent) {
      this.#windowOfSession.set(sessionId, parent);
      parent.attachFrame(sessionId).catch(() => {});
      return;
    }
    const number = targetInfo.url.startsWith(WINDOW_ORIGIN) ? Number(targetInfo.url.split('?window=')[1]) : Number.NaN;
    const opening = this.#opening.get(number);
    if (!opening) {
      // Only the program may open windows. A target that has just been opened is still paused.
      if (waitingForDebugger) {
        this.browser.send('Target.closeTarget', {targetId: targetInfo.targetId}).catch(() => {});
      }
      return;
    }
    this.#opening.delete(number);
    const window = new BrowserWindow(this, targetInfo.targetId, sessionId, opening.options);
    this.#windows.add(window);
    this.#windowOfSession.set(sessionId, window);
    window.once('closed', () => {
      opening.opened.resolve(null);
      if (this.#windows.delete(window) && this.#windows.size === 0 && !this.#isEnding && !this.#isReplacingBrowser) {
        this.emit('all-closed');
      }
    });
    window.open().then(
      () => opening.opened.resolve(window),
      () => opening.opened.resolve(null),
    );
  }

  /** A quitting program ends by itself once all work is done, and is forced to after a while. */
  async #end(status?: number): Promise<void> {
    if (this.#isEnding) {
      return;
    }
    this.#isEnding = true;
    if (status === undefined) {
      this.emit('before-quit');
    }
    await this.#browser?.end();
    this.#pages?.close();
    this.#pages?.closeAllConnections();
    this.emit('quit');
    if (status === undefined) {
      setTimeout(() => process.exit(), END_TIMEOUT_MS).unref();
    } else {
      process.exit(status);
    }
  }
}

function hasDisplay({platform, env} = process): boolean {
  return platform === 'win32' || platform === 'darwin' || Boolean(env['DISPLAY'] || env['WAYLAND_DISPLAY']);
}

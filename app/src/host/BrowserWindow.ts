import {EventEmitter} from 'node:events';
import {type Deferred, deferred} from '../deferred.ts';
import type {BrowserProcess} from './BrowserProcess.ts';
import {installBridge, RECEIVE, scriptOf, type ToPage, watchPage} from './pageScripts.ts';
import type {
  ConsoleMessage,
  LoadFailure,
  MenuRole,
  MessageBoxOptions,
  ShellWindow,
  WindowOptions,
} from './ShellHost.ts';
import type {DrawnMenu, FromPage, FromWindow, ToWindow} from './window/messages.ts';

export const PAGES_ORIGIN = 'http://workbench.localhost';
const BRIDGE = 'workbenchBridge';
const WATCHER = 'workbenchWatcher';
/** The isolated world in which `watchPage` runs. */
const WATCHER_WORLD = 'workbench';

/** After this time, the user may be doing something else than waiting for a message box. */
const USER_WAITS_MS = 2000;

const KeyModifier = {Alt: 1, Ctrl: 2, Meta: 4, Shift: 8} as const;
const COMMAND_KEY = process.platform === 'darwin' ? KeyModifier.Meta : KeyModifier.Ctrl;

/** What a window needs from its host. */
export interface WindowOwner {
  readonly browser: BrowserProcess;
  readonly userAgent: string;
  readonly menus: DrawnMenu[];
  answer(window: BrowserWindow, channel: string, argument: unknown): unknown;
  chooseItem(window: BrowserWindow, id: number): void;
  openExternal(url: string): Promise<void>;
  windowCrashed(): void;
  mainThemeChanged(startsDark: boolean): void;
}

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: string;
}

/** Resolves when the expected document has loaded. */
interface Load extends Deferred<void> {
  loaderId?: string;
}

// biome-ignore lint/suspicious/noExplicitAny: the browser's protocol has a type for each of its hundreds of messages.
type Json = any;

/**
 * A browser window. Its own page draws the menu bar and message boxes around a frame, which shows the loaded page. The
 * frame has its own origin and process: the loaded page can't reach the code around it, and the menus stay responsive
 * when it is busy.
 */
export class BrowserWindow
  extends EventEmitter<{closed: []; 'load-failed': [LoadFailure]; console: [ConsoleMessage]; 'theme-changed': []}>
  implements ShellWindow
{
  alive = true;
  /** The protocol session of the window's own page. */
  readonly sessionId: string;
  readonly #owner: WindowOwner;
  readonly #targetId: string;
  readonly #options: WindowOptions;
  readonly #boxes = new Map<number, (button: number) => void>();
  #lastBox = 0;
  #title: string;
  readonly #ready = deferred();
  #isReady = false;
  readonly #waiting: ToWindow[] = [];

  /** The frame with the loaded page, and the frame's protocol session if there is one. */
  #frameId = '';
  #frameSessionId?: string;
  /** The execution contexts of the page and of `watchPage`. */
  #pageContext?: number;
  #watcherContext?: number;
  /** Resolves when key presses go to the right place after a menu was opened or closed. */
  #keysTurned: Promise<unknown> = Promise.resolve();
  #load?: Load;
  #lastLoadedDocument?: string;
  #url = '';
  /** The theme of the page, once it is known. */
  #isDark?: boolean;

  constructor(owner: WindowOwner, targetId: string, sessionId: string, options: WindowOptions) {
    super();
    this.#owner = owner;
    this.#targetId = targetId;
    this.sessionId = sessionId;
    this.#options = options;
    this.#title = options.title;
    if (options.parent instanceof BrowserWindow) {
      const {parent} = options;
      const closeToo = () => this.close();
      const followTheme = () => this.#post(this.#followParentTheme());
      parent.on('closed', closeToo).on('theme-changed', followTheme);
      this.once('closed', () => parent.off('closed', closeToo).off('theme-changed', followTheme));
    }
  }

  /** Resolves when the window's own page can be controlled. */
  async open(): Promise<void> {
    this.#post(this.#followParentTheme());
    const [, , , hasBegun] = await Promise.all([
      this.#send('Runtime.enable'),
      this.#send('Runtime.addBinding', {name: 'tell'}),
      this.#send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{type: 'iframe'}],
      }),
      // The page's script may not have run yet.
      this.#send('Runtime.evaluate', {expression: 'Boolean(globalThis.receive)'}).catch(() => null),
      this.#send('Runtime.runIfWaitingForDebugger'),
    ]);
    if (hasBegun?.result.value) {
      // The script ran before it could report that it is ready.
      this.#ready.resolve();
    }
    await this.#ready.promise;
    this.#isReady = true;
    this.#tellWindow({type: 'title', title: this.#title});
    if (this.#options.background) {
      this.#tellWindow({type: 'background', color: this.#options.background});
    }
    this.drawMenus();
    for (const message of this.#waiting.splice(0)) {
      this.#tellWindow(message);
    }
    const [{frameTree}] = await Promise.all([this.#send('Page.getFrameTree'), this.#place()]);
    this.#frameId = frameTree.childFrames[0].frame.id;
  }

  get title(): string {
    return this.#title;
  }

  set title(title: string) {
    this.#title = title;
    this.#tellWindow({type: 'title', title});
  }

  async load(page: string, query: Record<string, string> = {}): Promise<void> {
    const load: Load = deferred();
    this.#load?.reject(new DOMException('A newer load has taken the place of this one', 'AbortError'));
    this.#load = load;
    const parameters = String(new URLSearchParams(query));
    const url = `${PAGES_ORIGIN}/${page}${parameters && `?${parameters}`}`;
    this.#url = url;
    const {loaderId, errorText} = await this.#send('Page.navigate', {url, frameId: this.#frameId});
    if (errorText && this.#load === load) {
      this.emit('load-failed', {code: errorText, description: 'The page could not be loaded', url});
      load.reject(new Error(`${url}: ${errorText}`));
    }
    load.loaderId = loaderId;
    this.#documentLoaded(this.#lastLoadedDocument);
    return load.promise;
  }

  show(): void {
    this.#post(this.#send('Target.activateTarget', {targetId: this.#targetId}, null));
  }

  focus(): void {
    this.#post(this.#send('Page.bringToFront'));
  }

  restore(): void {
    this.#post(this.#leaveMinimized());
  }

  close(): void {
    this.#post(this.#send('Target.closeTarget', {targetId: this.#targetId}, null));
  }

  push(channel: string, data: unknown): void {
    this.#tellPage({channel, data});
  }

  ask(options: MessageBoxOptions): Promise<number> {
    const buttons = options.buttons ?? ['确定'];
    const {askedAt, defaultId = 0, cancelId = buttons.length - 1, ...texts} = options;
    const id = ++this.#lastBox;
    const isUnasked = askedAt === undefined || Date.now() - askedAt > USER_WAITS_MS;
    this.#tellWindow({type: 'box', box: {...texts, buttons, defaultId, cancelId, isUnasked, id}});
    return new Promise(resolve => {
      const answer = (button: number) => {
        this.#boxes.delete(id);
        this.off('closed', cancel);
        resolve(button);
      };
      const cancel = () => answer(cancelId);
      this.#boxes.set(id, answer);
      this.once('closed', cancel);
    });
  }

  drawMenus(): void {
    this.#tellWindow({type: 'menus', menus: this.#owner.menus});
  }

  /** Writes to the clipboard from the window's own page, which needs no focus for that. */
  async copyText(text: string): Promise<boolean> {
    const expression = `copyText(${JSON.stringify(text)})`;
    const {result} = await this.#send('Runtime.evaluate', {expression, userGesture: true, awaitPromise: true});
    return result.value === true;
  }

  async perform(role: MenuRole): Promise<void> {
    switch (role) {
      case 'reload':
        return this.#reload();
      case 'resetZoom':
        return this.#tellWindow({type: 'zoom', change: 'reset'});
      case 'zoomIn':
        return this.#tellWindow({type: 'zoom', change: 'in'});
      case 'zoomOut':
        return this.#tellWindow({type: 'zoom', change: 'out'});
      case 'toggleFullScreen': {
        const {windowId, bounds} = await this.#bounds();
        const windowState = bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen';
        await this.#send('Browser.setWindowBounds', {windowId, bounds: {windowState}}, null);
        return;
      }
      case 'toggleInspector':
        return this.#toggleInspector();
      default:
        // Editing commands act on the focused element, like a key press. Wait until keys no longer go to the menu.
        await this.#keysTurned;
        await this.#sendToFrame('Input.dispatchKeyEvent', {
          type: 'rawKeyDown',
          commands: [role],
          // Lists that draw only what is in view select all by themselves.
          ...(role === 'selectAll' && {key: 'a', code: 'KeyA', modifiers: COMMAND_KEY, windowsVirtualKeyCode: 65}),
        });
    }
  }

  /** An event of one of this window's sessions. */
  receive(method: string, params: Json, sessionId: string): void {
    if (sessionId === this.sessionId) {
      if (method === 'Runtime.bindingCalled' && params.name === 'tell') {
        this.#heardFromWindow(JSON.parse(params.payload));
      } else if (method === 'Inspector.targetCrashed') {
        this.#owner.windowCrashed();
      }
      return;
    }
    if (sessionId !== this.#frameSessionId) {
      return;
    }
    switch (method) {
      case 'Runtime.executionContextCreated':
        this.#contextCreated(params.context);
        break;
      case 'Runtime.bindingCalled':
        if (params.name === BRIDGE && params.executionContextId === this.#pageContext) {
          void this.#answerPage(params.payload, params.executionContextId);
        } else if (params.name === WATCHER && params.executionContextId === this.#watcherContext) {
          this.#heardFromPage(JSON.parse(params.payload));
        }
        break;
      case 'Inspector.targetCrashed':
        this.#pageContext = this.#watcherContext = undefined;
        this.#tellWindow({type: 'crashed'});
        this.emit('load-failed', {code: 'CRASHED', description: 'The page has crashed', url: this.#url});
        break;
      case 'Page.lifecycleEvent':
        if (params.name === 'load' && params.frameId === this.#frameId) {
          this.#documentLoaded(params.loaderId);
        }
        break;
      case 'Page.windowOpen':
        void this.#openExternal(params.url);
        break;
      case 'Runtime.consoleAPICalled':
        this.#log(
          params.type,
          params.args.map((argument: Json) => argument.value ?? argument.description ?? '').join(' '),
          params.stackTrace?.callFrames[0],
        );
        break;
      case 'Runtime.exceptionThrown': {
        const {text, exception, stackTrace, url, lineNumber} = params.exceptionDetails;
        this.#log('error', exception?.description ?? text, stackTrace?.callFrames[0] ?? {url, lineNumber});
        break;
      }
      case 'Log.entryAdded': {
        const {level, source, text, url, lineNumber = 0} = params.entry;
        // A blocked pop-up is no error of the page: its address was opened in the default browser.
        if (source !== 'security' || !text.startsWith('Blocked opening')) {
          this.#log(level, text, {url, lineNumber});
        }
      }
    }
  }

  /** Attaches to the new process of the frame before its page runs. */
  async attachFrame(sessionId: string): Promise<void> {
    this.#frameSessionId = sessionId;
    const {bridge} = this.#options;
    await Promise.all([
      this.#sendToFrame('Page.enable'),
      this.#sendToFrame('Page.setLifecycleEventsEnabled', {enabled: true}),
      this.#sendToFrame('Runtime.enable'),
      this.#sendToFrame('Log.enable'),
      this.#sendToFrame('Emulation.setUserAgentOverride', {userAgent: this.#owner.userAgent}),
      this.#sendToFrame('Runtime.addBinding', {name: BRIDGE}),
      this.#sendToFrame('Runtime.addBinding', {name: WATCHER, executionContextName: WATCHER_WORLD}),
      this.#sendToFrame('Page.addScriptToEvaluateOnNewDocument', {
        source: scriptOf(installBridge, bridge, BRIDGE, RECEIVE),
      }),
      this.#sendToFrame('Page.addScriptToEvaluateOnNewDocument', {
        source: scriptOf(watchPage, WATCHER, process.platform === 'darwin'),
        worldName: WATCHER_WORLD,
      }),
      this.#followParentTheme(),
      this.#sendToFrame('Runtime.runIfWaitingForDebugger'),
    ]);
  }

  detached(sessionId: string): void {
    if (sessionId === this.#frameSessionId) {
      this.#frameSessionId = undefined;
    } else if (sessionId === this.sessionId) {
      this.alive = false;
      this.#load?.reject(new DOMException('The window has been closed', 'AbortError'));
      this.emit('closed');
    }
  }

  /** Pages of a child window follow the system's colour scheme, so the parent's theme is emulated as such. */
  async #followParentTheme(): Promise<void> {
    const {parent} = this.#options;
    const isDark = parent instanceof BrowserWindow ? parent.#isDark : undefined;
    if (isDark !== undefined) {
      const media = {features: [{name: 'prefers-color-scheme', value: isDark ? 'dark' : 'light'}]};
      await Promise.all([
        this.#send('Emulation.setEmulatedMedia', media),
        this.#sendToFrame('Emulation.setEmulatedMedia', media),
      ]);
    }
  }

  #contextCreated({id, name, origin, auxData}: Json): void {
    if (auxData.frameId !== this.#frameId) {
      return;
    }
    if (name === WATCHER_WORLD) {
      this.#watcherContext = id;
    } else if (auxData.isDefault) {
      // Pages of other origins get no bridge.
      this.#pageContext = origin === PAGES_ORIGIN ? id : undefined;
    }
  }

  #documentLoaded(loaderId: string | undefined): void {
    this.#lastLoadedDocument = loaderId;
    if (loaderId && this.#load?.loaderId === loaderId) {
      this.#load.resolve();
      this.#load = undefined;
    }
  }

  async #answerPage(payload: string, contextId: number): Promise<void> {
    const {id, channel, argument} = JSON.parse(payload);
    try {
      this.#tellPage({id, result: await this.#owner.answer(this, channel, argument)}, contextId);
    } catch (error) {
      this.#tellPage({id, error: error instanceof Error ? error.message : String(error)}, contextId);
    }
  }

  #tellPage(message: ToPage, contextId = this.#pageContext): void {
    if (contextId !== undefined) {
      this.#post(
        this.#sendToFrame('Runtime.callFunctionOn', {
          functionDeclaration: 'function(name, receive, message) { globalThis[name]?.[Symbol.for(receive)](message); }',
          arguments: [this.#options.bridge.name, RECEIVE, message].map(value => ({value})),
          executionContextId: contextId,
          silent: true,
        }),
      );
    }
  }

  #heardFromWindow(message: FromWindow): void {
    switch (message.type) {
      case 'ready':
        this.#ready.resolve();
        break;
      case 'resized':
        this.#post(this.#keepMinimum(message));
        break;
      case 'menu':
        this.#keysTurned = this.#sendToFrame('Runtime.evaluate', {
          expression: `isMenuOpen = ${message.isOpen}`,
          contextId: this.#watcherContext,
        }).catch(() => {});
        break;
      case 'item':
        this.#owner.chooseItem(this, message.id);
        break;
      case 'answer':
        this.#boxes.get(message.id)?.(message.button);
    }
  }

  #heardFromPage(message: FromPage): void {
    switch (message.type) {
      case 'title':
        // Pages that only declare the program's name leave a title that also names the app.
        if (!this.title.startsWith(message.title)) {
          this.title = message.title;
        }
        break;
      case 'open':
        void this.#openExternal(message.url);
        break;
      case 'dark':
        this.#isDark = message.isDark;
        this.#tellWindow({...message, isMainTheme: !this.#options.parent});
        if (!this.#options.parent) {
          this.#owner.mainThemeChanged(message.isDark && message.isChosen);
        }
        this.emit('theme-changed');
        break;
      default:
        this.#tellWindow(message);
    }
  }

  #tellWindow(message: ToWindow): void {
    if (!this.#isReady) {
      this.#waiting.push(message);
      return;
    }
    this.#post(this.#send('Runtime.evaluate', {expression: `receive(${JSON.stringify(message)})`, silent: true}));
  }

  async #openExternal(url: string): Promise<void> {
    // Pages of the program work only in its own windows.
    if (url.startsWith(PAGES_ORIGIN)) {
      return;
    }
    await this.#owner.openExternal(url).catch(error => console.warn('[desktop] address not opened', error.message));
  }

  /**
   * Opens or closes the browser's own developer tools by their shortcut. The event names no `key`, so no page reacts to
   * it.
   */
  async #toggleInspector(): Promise<void> {
    const {targetInfos} = await this.#send('Target.getTargets', {}, null);
    const open = targetInfos.filter(({type, url}: Json) => type === 'page' && !url.startsWith('http'));
    if (open.length > 0) {
      await Promise.all(open.map(({targetId}: Json) => this.#send('Target.closeTarget', {targetId}, null)));
      return;
    }
    const modifiers =
      process.platform === 'darwin' ? KeyModifier.Alt + KeyModifier.Meta : KeyModifier.Ctrl + KeyModifier.Shift;
    const key = {modifiers, windowsVirtualKeyCode: 73, nativeVirtualKeyCode: 73};
    await this.#send('Input.dispatchKeyEvent', {type: 'rawKeyDown', ...key});
    await this.#send('Input.dispatchKeyEvent', {type: 'keyUp', ...key});
  }

  async #reload(): Promise<void> {
    if (this.#pageContext !== undefined) {
      await this.#sendToFrame('Runtime.evaluate', {expression: 'location.reload()', contextId: this.#pageContext});
    } else {
      await this.#send('Page.navigate', {url: this.#url, frameId: this.#frameId});
    }
  }

  #log(type: string, text: string, {url = '', lineNumber = 0}: {url?: string; lineNumber?: number} = {}): void {
    const level = type === 'error' || type === 'assert' ? 'error' : type === 'warning' ? 'warning' : 'info';
    this.emit('console', {level, text, source: url, line: lineNumber + 1});
  }

  #bounds(): Promise<{windowId: number; bounds: Bounds}> {
    return this.#send('Browser.getWindowForTarget', {targetId: this.#targetId}, null);
  }

  /**
   * A new window opens as the previous one was: at its place, in its size, or filling the screen. A child window is
   * centred on its parent. A window that doesn't fit on the screen fills it.
   */
  async #place(): Promise<void> {
    const {windowId, bounds} = await this.#bounds();
    const {width, height, parent} = this.#options;
    const expression = `screen.availWidth >= ${width} && screen.availHeight >= ${height}`;
    if (!(await this.#send('Runtime.evaluate', {expression})).result.value) {
      await this.#send('Browser.setWindowBounds', {windowId, bounds: {windowState: 'maximized'}}, null);
      return;
    }
    if (bounds.windowState !== 'normal') {
      await this.#send('Browser.setWindowBounds', {windowId, bounds: {windowState: 'normal'}}, null);
    }
    const around = parent instanceof BrowserWindow ? (await parent.#bounds()).bounds : null;
    const place = around && {
      left: Math.max(0, around.left + ((around.width - width) >> 1)),
      top: Math.max(0, around.top + ((around.height - height) >> 1)),
    };
    if (place || bounds.width !== width || bounds.height !== height) {
      await this.#send('Browser.setWindowBounds', {windowId, bounds: {width, height, ...place}}, null);
    }
  }

  async #leaveMinimized(): Promise<void> {
    const {windowId, bounds} = await this.#bounds();
    if (bounds.windowState === 'minimized') {
      await this.#send('Browser.setWindowBounds', {windowId, bounds: {windowState: 'normal'}}, null);
    }
  }

  async #keepMinimum({width, height}: {width: number; height: number}): Promise<void> {
    const {minWidth, minHeight} = this.#options;
    if (width >= minWidth && height >= minHeight) {
      return;
    }
    const {windowId, bounds} = await this.#bounds();
    if (bounds.windowState === 'normal') {
      const atLeast = {width: Math.max(width, minWidth), height: Math.max(height, minHeight)};
      await this.#send('Browser.setWindowBounds', {windowId, bounds: atLeast}, null);
    }
  }

  /** Sends a command whose failure doesn't matter, since it only fails when the window is closing. */
  #post(command: Promise<unknown>): void {
    command.catch(() => {});
  }

  /** Sends to the window's own page, or with null to the browser. */
  async #send(method: string, params: object = {}, sessionId: string | null = this.sessionId): Promise<Json> {
    return this.#owner.browser.send(method, params, sessionId ?? undefined);
  }

  async #sendToFrame(method: string, params: object = {}): Promise<Json> {
    return this.#frameSessionId && this.#owner.browser.send(method, params, this.#frameSessionId);
  }
}

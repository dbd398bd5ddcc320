import {EventEmitter} from 'node:events';
import type {
  ConsoleMessage,
  HostEvent,
  LoadFailure,
  Menu,
  MenuItem,
  MessageBoxOptions,
  ShellHost,
  ShellWindow,
  UpdateClient,
  WindowOptions,
} from './ShellHost.ts';

/** A window without a display that records what is done with it. */
export class FakeWindow
  extends EventEmitter<{closed: []; 'load-failed': [LoadFailure]; console: [ConsoleMessage]}>
  implements ShellWindow
{
  title: string;
  alive = true;
  readonly options: WindowOptions;
  readonly loads: {page: string; query: Record<string, string>}[] = [];
  readonly pushed: [channel: string, data: unknown][] = [];
  readonly calls: string[] = [];

  constructor(options: WindowOptions) {
    super();
    this.options = options;
    this.title = options.title;
  }

  /** The connection and the panel in the page's address. */
  get view(): string {
    const {ws = '', panel = ''} = this.loads.at(-1)?.query ?? {};
    return [ws.replace(/^.*\/cdp\//, ''), panel].filter(Boolean).join(' ');
  }

  async load(page: string, query: Record<string, string> = {}): Promise<void> {
    const load = {page, query};
    this.loads.push(load);
    await new Promise(resolve => setImmediate(resolve));
    if (this.loads.at(-1) !== load) {
      throw new DOMException('A newer load has taken the place of this one', 'AbortError');
    }
  }

  show(): void {
    this.calls.push('show');
  }

  focus(): void {
    this.calls.push('focus');
  }

  restore(): void {
    this.calls.push('restore');
  }

  push(channel: string, data: unknown): void {
    this.pushed.push([channel, data]);
  }

  close(): void {
    this.alive = false;
    this.emit('closed');
  }
}

class FakeUpdates extends EventEmitter<{error: [unknown]; downloaded: [{version: string}]}> implements UpdateClient {
  forceDevelopment = false;
  autoDownload = false;
  installOnQuit = false;
  feedUrl = '';
  installs = 0;
  /** The result of an update check, or the error it fails with. */
  answer: {version: string} | null | Error = null;

  async check(): Promise<{version: string} | null> {
    if (this.answer instanceof Error) {
      throw this.answer;
    }
    return this.answer;
  }

  quitAndInstall(): void {
    this.installs++;
  }
}

/** A desktop for tests. */
export class FakeHost extends EventEmitter<Record<HostEvent, []>> implements ShellHost {
  userDataDir = '/nowhere';
  tempDir = '/tmp';
  version = '0.1.5';
  packaged = false;
  readonly updates = new FakeUpdates();
  readonly windows: FakeWindow[] = [];
  menus: Menu[] = [];
  readonly boxes: (MessageBoxOptions & {owner: ShellWindow | null})[] = [];
  /** The index of the button that is pressed in every message box. */
  pressed = 0;
  copied = '';
  readonly opened: string[] = [];
  sessionDir?: string;
  readonly #handlers = new Map<string, Parameters<ShellHost['handle']>[1]>();

  /** Runs while a window is being opened; answering false keeps it from being opened. */
  whileOpening: () => Promise<boolean> | boolean = () => true;

  async lock(): Promise<() => void> {
    return () => {};
  }
  setSessionDir(dir: string): void {
    this.sessionDir = dir;
  }
  async ready(): Promise<void> {}
  quit(): void {}
  exit(): void {}

  async openWindow(options: WindowOptions): Promise<FakeWindow | null> {
    if (!(await this.whileOpening())) {
      return null;
    }
    const window = new FakeWindow(options);
    this.windows.push(window);
    return window;
  }

  handle(channel: string, handler: Parameters<ShellHost['handle']>[1]): void {
    this.#handlers.set(channel, handler);
  }

  /** Sends a request as a page of the window would. */
  async request(from: ShellWindow, channel: string, argument?: unknown): Promise<unknown> {
    return this.#handlers.get(channel)!(from, argument);
  }

  setMenu(menus: Menu[]): void {
    this.menus = menus;
  }

  /** The labels of a menu's items. Disabled items are in brackets, and the checked one has a mark after it. */
  read(menu: string): string[] {
    return this.#itemsOf(menu).map(({label, enabled = true, checked}) =>
      [enabled ? label : `(${label})`, checked ? ' *' : ''].join(''),
    );
  }

  choose(menu: string, start: string): void {
    const item = this.#itemsOf(menu).find(({label}) => label.includes(start));
    item!.click!();
  }

  #itemsOf(menu: string): Exclude<MenuItem, {type: 'separator'}>[] {
    return this.menus.find(({label}) => label === menu)!.items.filter(item => item.type !== 'separator');
  }

  async messageBox(owner: ShellWindow | null, options: MessageBoxOptions): Promise<number> {
    this.boxes.push({...options, owner});
    return this.pressed;
  }

  async copyText(text: string): Promise<void> {
    this.copied = text;
  }

  async openExternal(url: string): Promise<void> {
    this.opened.push(url);
  }
}

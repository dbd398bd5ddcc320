/** What the program needs of the desktop. Everything above sees only this, and runs in tests against `FakeHost`. */
export interface ShellHost {
  /** Where the program keeps what belongs to this user. */
  readonly userDataDir: string;
  readonly tempDir: string;
  readonly version: string;
  /** False for a development run from the program's sources. */
  readonly packaged: boolean;
  readonly updates: UpdateClient;

  /** Answers whether this is the only running program of the user; it then hears of every later start. */
  lock(onSecondInstance: () => void): Promise<boolean>;
  /** Where pages keep their storage and caches, in place of a folder among the user's data. To be called before `ready`. */
  setSessionDir(dir: string): void;
  ready(): Promise<void>;
  on(event: HostEvent, listener: () => void): void;
  /** Ends the program in order, as when its last window closes. */
  quit(): void;
  /** Ends the program with this status, with its windows but without "before-quit". */
  exit(status: number): void;

  /** Answers null on a machine without a display or a browser; the program then does without windows. */
  openWindow(options: WindowOptions): Promise<ShellWindow | null>;
  /** Answers the requests of pages on a channel. What the handler throws reaches the page as an error with its message. */
  handle(channel: string, handler: (from: ShellWindow, argument: unknown) => unknown): void;
  /** Replaces the menu of every window. */
  setMenu(menus: Menu[]): void;
  /** Completes with the index of the chosen button; an owner that is null or has gone gives a free-standing box. */
  messageBox(owner: ShellWindow | null, options: MessageBoxOptions): Promise<number>;
  copyText(text: string): Promise<void>;
  /** Has the default browser open an http or https address; fails when it cannot be asked. */
  openExternal(url: string): Promise<void>;
}

/** With "windows-lost" the windows have gone by a crash, and others can be opened. */
export type HostEvent = 'activate' | 'all-closed' | 'windows-lost' | 'before-quit' | 'quit';

export interface WindowOptions {
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** What is seen before a page is. */
  background?: string;
  /** The window closes with its parent. */
  parent?: ShellWindow;
  bridge: BridgeDefinition;
}

/** The one object through which the pages of a window reach the program. */
export interface BridgeDefinition {
  name: string;
  /** The object's operations, each with the channel on which it sends its argument. */
  requests: Record<string, string>;
  /** Operations that take a listener and answer what removes it, each with the channel that it hears. */
  pushes: Record<string, string>;
}

export interface ShellWindow {
  /** The loaded page's own title replaces it. */
  title: string;
  /** False once the window or its page has gone. */
  readonly alive: boolean;
  /**
   * Loads a page of the program, named by its path in the program's folder. A newer load makes the older one fail with an
   * `AbortError`.
   */
  load(page: string, query?: Record<string, string>): Promise<void>;
  show(): void;
  focus(): void;
  /** Brings a minimised window back. */
  restore(): void;
  close(): void;
  /** Sends to the listeners of the page that is loaded now. */
  push(channel: string, data: unknown): void;
  on(event: 'closed', listener: () => void): void;
  on(event: 'load-failed', listener: (failure: LoadFailure) => void): void;
  on(event: 'console', listener: (message: ConsoleMessage) => void): void;
}

export interface LoadFailure {
  code: string;
  description: string;
  url: string;
}

export interface ConsoleMessage {
  level: 'error' | 'warning' | 'info';
  text: string;
  /** The source's address and its line, counted from 1. */
  source: string;
  line: number;
}

export interface Menu {
  label: string;
  items: MenuItem[];
}

/** An item does what `click` does or, with a role, what the desktop does for it in the window that has the focus. */
export type MenuItem =
  | {type: 'separator'}
  | {
      type?: 'radio';
      label: string;
      /** Like "CmdOrCtrl+Shift+D"; items with a role have the platform's own. */
      accelerator?: string;
      enabled?: boolean;
      checked?: boolean;
      role?: MenuRole;
      click?: () => void;
    };

export type MenuRole =
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'toggleInspector'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleFullScreen';

export interface MessageBoxOptions {
  type: 'info' | 'warning';
  title: string;
  message: string;
  detail?: string;
  /** Without any there is the platform's one button. */
  buttons?: string[];
  /** Indexes of the buttons that Enter and Escape stand for. */
  defaultId?: number;
  cancelId?: number;
}

/** Keeps an installed program current. */
export interface UpdateClient {
  /** Lets it work in a development run. */
  forceDevelopment: boolean;
  autoDownload: boolean;
  installOnQuit: boolean;
  feedUrl: string;
  on(event: 'error', listener: (error: unknown) => void): void;
  /** Told when an update is complete on this machine. */
  on(event: 'downloaded', listener: (update: {version: string}) => void): void;
  /** Answers the newer version that the feed offers, if any. With `autoDownload` its download begins. */
  check(): Promise<{version: string} | null>;
  /** Ends the program, installs what was downloaded, and starts it again. */
  quitAndInstall(): void;
}

/**
 * What the program needs from the desktop. Code above this layer uses only this interface, so its tests run against
 * `FakeHost`.
 */
export interface ShellHost {
  /** Where the program keeps what belongs to this user. */
  readonly userDataDir: string;
  readonly tempDir: string;
  readonly version: string;
  /** False for a development run from the program's sources. */
  readonly packaged: boolean;
  readonly updates: UpdateClient;

  /**
   * If the user runs this program already, resolves to a text from it. Otherwise this one is told of every later start, and
   * answers with such a text, until it calls the function that this resolves to. If it is ending, it answers null, and the
   * later start waits and then takes its place.
   */
  lock(onSecondInstance: () => Promise<string | null>): Promise<(() => void) | string>;
  /** Sets the folder for the storage and caches of pages, instead of one in the user's data. Call it before `ready`. */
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
  /** The colour of the window until its page is drawn. */
  background?: string;
  /** The window closes with its parent. */
  parent?: ShellWindow;
  bridge: BridgeDefinition;
}

/** The only object through which the pages of a window reach the program. */
export interface BridgeDefinition {
  name: string;
  /** The object's operations, each with the channel on which it sends its argument. */
  requests: Record<string, string>;
  /** Operations that take a listener for a channel and return a function which removes it. */
  pushes: Record<string, string>;
}

export interface ShellWindow {
  /** Replaced by the title of the loaded page. */
  title: string;
  /** False once the window or its page has gone. */
  readonly alive: boolean;
  /**
   * Loads one of the program's pages by its path in the program's folder. Rejects with an `AbortError` when a newer
   * load replaces it.
   */
  load(page: string, query?: Record<string, string>): Promise<void>;
  show(): void;
  focus(): void;
  /** Brings a minimised window back. */
  restore(): void;
  close(): void;
  /** Sends to the listeners in the page that is loaded now. */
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
  /** The address of the script and its line, counted from 1. */
  source: string;
  line: number;
}

export interface Menu {
  label: string;
  items: MenuItem[];
}

/** With a `role`, the desktop performs the command in the focused window; otherwise `click` runs. */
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
  /** Without buttons the box has the platform's default one. */
  buttons?: string[];
  /** Indexes of the buttons that Enter and Escape stand for. */
  defaultId?: number;
  cancelId?: number;
  /**
   * When the user asked for what the box tells. If that was just now, the box takes the keys. Otherwise they stay with the
   * page until the user turns to the box.
   */
  askedAt?: number;
}

/** Keeps an installed program current. */
export interface UpdateClient {
  /** Allows updates in a development run. */
  forceDevelopment: boolean;
  autoDownload: boolean;
  installOnQuit: boolean;
  feedUrl: string;
  on(event: 'error', listener: (error: unknown) => void): void;
  /** Called when an update has been downloaded completely. */
  on(event: 'downloaded', listener: (update: {version: string}) => void): void;
  /** Resolves to the newer version in the feed, if any. With `autoDownload` its download starts. */
  check(): Promise<{version: string} | null>;
  /** Ends the program, installs what was downloaded, and starts it again. */
  quitAndInstall(): void;
}

/*
 * Schedules update checks and puts their results before the user. `start` configures the host's
 * update client and sets the timers; until then `runCheck` never reaches the client. Timed and
 * requested checks share `runCheck`, but only requested ones open boxes. A finished download
 * arrives separately, as an event that leads to `offerToInstall`.
 */
import type {MessageBoxOptions, ShellHost, ShellWindow} from '../host/ShellHost.ts';
import {getUpdateUrl} from './updateConfig.ts';

/**
 * Four hours in milliseconds.
 */
export const CHECK_INTERVAL_MS = 14_400_000;
const FIRST_CHECK_MS = 3000;
/**
 * Index of the restart button in `offerToInstall`, whose order of buttons must match.
 */
const START_AGAIN = 0;

export interface AutoUpdateController {
  /** Does nothing in a development run, unless `NVRA_ROREZUVU_AUTO_UPDATE` is "1". */
  start(): void;
  /** Checks at the user's request and shows the result. Resolves when that box is closed. */
  check(): Promise<{version: string} | null>;
  stop(): void;
}

/**
 * Keeps the program up to date. Failures are reported and have no other effect, since debugging doesn't depend on
 * updates.
 */
export function createAutoUpdateController(
  getWindow: () => ShellWindow | null,
  host: ShellHost,
  env: NodeJS.ProcessEnv = process.env,
): AutoUpdateController {
  const client = host.updates;
  let started = false;
  let timer: NodeJS.Timeout | undefined;

  // A window that has been closed can't own a box, so the box then opens without one.
  const tell = (options: MessageBoxOptions): Promise<number> => {
    const window = getWindow();
    return host.messageBox(window?.alive ? window : null, options);
  };

  // A failed check ends as null with a warning in the log rather than as a rejection, so the
  // timers can ignore the returned promise.
  async function runCheck(isInteractive: boolean): Promise<{version: string} | null> {
    // Taken before any waiting, so it holds the time of the request and not that of the answer.
    const askedAt = Date.now();
    if (!started) {
      if (isInteractive) {
        await tell({type: 'info', title: '检查更新', message: '当前版本未配置自动更新地址。', askedAt});
      }
      return null;
    }
    try {
      const update = await client.check();
      if (isInteractive && !update) {
        const message = '当前已是最新版本。';
        await tell({type: 'info', title: '检查更新', message, askedAt});
      }
      return update;
    } catch (error) {
      console.warn('[updater] check failed', error);
      if (isInteractive) {
        // An error with an empty message, or a thrown value that is no Error, is shown as its
        // string form.
        const message = (error instanceof Error && error.message) || String(error);
        await tell({type: 'warning', title: '检查更新失败', message, askedAt});
      }
      return null;
    }
  }

  async function offerToInstall({version}: {version: string}): Promise<void> {
    const answer = await tell({
      type: 'info',
      title: '更新已下载',
      message: `Tavrin开发助手 ${version} 已准备完成。`,
      detail: '是否立即重启并安装？',
      buttons: ['立即重启', '退出时安装'],
      defaultId: START_AGAIN,
      cancelId: 1,
    });
    if (answer === START_AGAIN) {
      client.quitAndInstall();
    }
  }

  return {
    start() {
      if (started || (!host.packaged && env['NVRA_ROREZUVU_AUTO_UPDATE'] !== '1')) {
        return;
      }
      // Guards against a second start, which would double the listeners and timers.
      started = true;
      client.forceDevelopment = !host.packaged;
      client.autoDownload = true;
      client.installOnQuit = true;
      client.feedUrl = getUpdateUrl(env);
      client.on('error', error => console.warn('[updater] error', error));
      client.on('downloaded', update => {
        // Nobody awaits this promise, so without the catch a failing box would be an unhandled
        // rejection.
        offerToInstall(update).catch(error => console.warn('[updater] error', error));
      });
      // `unref` keeps a waiting timer from holding the process open.
      setTimeout(() => runCheck(false), FIRST_CHECK_MS).unref();
      timer = setInterval(() => runCheck(false), CHECK_INTERVAL_MS).unref();
    },
    check: () => runCheck(true),
    stop() {
      // Before `start` the timer is undefined, which `clearInterval` ignores.
      clearInterval(timer);
    },
  };
}

import {setTimeout as sleep} from 'node:timers/promises';
import type {MessageBoxOptions} from '../host/ShellHost.ts';
import type {Runtime} from '../server/runtimes.ts';

/** Apps that connect within this time share a box. */
const GATHERING_MS = 300;
const MAX_LISTED = 5;

/**
 * Tells the developer of connected apps whose plug-in may not fit. Each combination of versions is told of once for each
 * app, and an unknown plug-in once for all. There is one box at a time, however many apps connect.
 */
export class CompatibilityNotices {
  readonly #show: (box: MessageBoxOptions) => Promise<unknown>;
  /** The last result of each app or unknown plug-in. */
  readonly #known = new Map<string, string>();
  /** Apps for the next box. */
  readonly #waiting = new Map<string, Runtime>();
  #isTelling = false;

  constructor(show: (box: MessageBoxOptions) => Promise<unknown>) {
    this.#show = show;
  }

  check(connected: readonly Runtime[]): void {
    for (const runtime of connected) {
      const {runtimeId, compatibility} = runtime;
      const {status, reporterPackage, reporterVersion, desktopVersion} = compatibility;
      const [subject, result] =
        status === 'unknown'
          ? [`plug-in ${reporterPackage || ''}`, status]
          : [`app ${runtimeId}`, `${status}:${reporterVersion}:${desktopVersion}`];
      if (this.#known.get(subject) !== result) {
        this.#known.set(subject, result);
        if (status !== 'compatible') {
          this.#waiting.set(runtimeId, runtime);
        }
      }
    }
    if (this.#waiting.size > 0 && !this.#isTelling) {
      void this.#tell();
    }
  }

  async #tell(): Promise<void> {
    this.#isTelling = true;
    while (this.#waiting.size > 0) {
      await sleep(GATHERING_MS, undefined, {ref: false});
      const runtimes = [...this.#waiting.values()];
      this.#waiting.clear();
      try {
        await this.#show({type: 'warning', title: '插件版本兼容性提示', ...describe(runtimes)});
      } catch (error) {
        console.warn('[desktop] compatibility notice failed', error);
      }
    }
    this.#isTelling = false;
  }
}

function describe(runtimes: readonly Runtime[]): {message: string; detail: string} {
  const [{appName, compatibility}] = runtimes;
  const desktop = `桌面端：v${compatibility.desktopVersion}`;
  if (runtimes.length === 1) {
    return {
      message: compatibility.message || '无法确认接入插件与桌面端是否兼容。',
      detail: [`应用：${appName}`, `插件：${compatibility.reporterPackage || '未知'}`, desktop].join('\n'),
    };
  }
  const listed = runtimes.slice(0, MAX_LISTED).map(runtime => `${runtime.appName}：${runtime.compatibility.message}`);
  const others = runtimes.length - listed.length;
  return {
    message: `${runtimes.length} 个应用的插件可能与桌面端不兼容。`,
    detail: [...listed, ...(others ? [`另有 ${others} 个应用`] : []), desktop].join('\n'),
  };
}

/**
 * Composes the window's title from parts that arrive separately: app and device names from one
 * caller, a suffix from another. The shared instance remembers them, and each setter rebuilds the
 * whole title, so the calls may come in either order.
 */
const PRODUCT_NAME = 'RorEzuvu';

let keeperInstance: KeldraWindowTitleKeeper | undefined;

/** Names the connected app in the window's title. */
export class KeldraWindowTitleKeeper {
  #appName?: string;
  #deviceName?: string;
  #suffix?: string;

  static get instance(): KeldraWindowTitleKeeper {
    keeperInstance ??= new KeldraWindowTitleKeeper();
    return keeperInstance;
  }

  setAppInfo(appName?: string, deviceName?: string): void {
    this.#appName = appName;
    this.#deviceName = deviceName;
    this.#update();
  }

  setSuffix(suffix: string): void {
    this.#suffix = suffix;
    this.#update();
  }

  #update(): void {
    const device = this.#deviceName && `(${this.#deviceName})`;
    const product = !isMacDesktopWindow() && `- ${PRODUCT_NAME}`;
    // Missing parts drop out along with their spaces: 'Shop' without a device but with
    // '[PROFILING]' gives 'Shop [PROFILING] - RorEzuvu'.
    document.title = [this.#appName, device, this.#suffix, product].filter(Boolean).join(' ');
  }
}

/** On macOS the menu bar already shows the program's name. */
function isMacDesktopWindow(): boolean {
  return 'rorezuvuHost' in globalThis && navigator.userAgent.includes('Macintosh');
}

import {openSite, type RealBrowser, type RealNode, type RealPage, startBrowser, startNode} from './launch.mjs';

type Arguments<F> = F extends (browser: RealBrowser, ...rest: infer Rest) => unknown ? Rest : never;
type Started = RealPage | RealNode;

/** The fields of what was started, without its methods, and the number by which to call those. */
export type Handle<T> = {[Key in keyof T as T[Key] extends string ? Key : never]: T[Key]} & {id: number};

/** Starts and owns the real targets of one test file. Arguments and results are JSON, since they may cross to a browser. */
export class Launcher {
  readonly #allowedOrigin: string | undefined;
  readonly #started: Started[] = [];
  #browser: Promise<RealBrowser> | null = null;

  constructor(allowedOrigin?: string) {
    this.#allowedOrigin = allowedOrigin;
  }

  async openSite(...args: Arguments<typeof openSite>): Promise<Handle<RealPage>> {
    this.#browser ??= startBrowser({allowedOrigin: this.#allowedOrigin});
    return this.#keep(await openSite(await this.#browser, ...args));
  }

  async startNode(...args: Parameters<typeof startNode>): Promise<Handle<RealNode>> {
    return this.#keep(await startNode(...args));
  }

  async call(id: number, method: string, ...args: unknown[]): Promise<unknown> {
    return Reflect.get(this.#started[id], method)(...args);
  }

  async stop(): Promise<void> {
    await Promise.all(this.#started.splice(0).map(started => started.stop()));
    await (await this.#browser)?.stop();
    this.#browser = null;
  }

  #keep<T extends Started>(started: T): Handle<T> {
    return {...JSON.parse(JSON.stringify(started)), id: this.#started.push(started) - 1};
  }
}

const launchers = new Map<string | undefined, Launcher>();

/** The command by which a test in a browser reaches its launcher, which runs in the test runner's process. */
export function launcherCommand(
  {testPath}: {testPath: string | undefined},
  origin: string,
  method: keyof Launcher,
  args: unknown[],
): Promise<unknown> {
  const launcher = launchers.get(testPath) ?? new Launcher(origin);
  launchers.set(testPath, launcher);
  return Reflect.apply(launcher[method], launcher, args);
}

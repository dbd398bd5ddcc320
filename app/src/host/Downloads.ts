import {open, readFile, rename, rm} from 'node:fs/promises';
import {homedir} from 'node:os';
import {join, parse} from 'node:path';
import type {MessageBoxOptions} from './ShellHost.ts';

/**
 * Gives saved files their names. The browser stores each download under its id; it is renamed here, and the developer
 * is told the path.
 */
export class Downloads {
  readonly #folder: string;
  readonly #tell: (box: MessageBoxOptions) => void;
  /** Running downloads by id, with their intended names. */
  readonly #running = new Map<string, {name: string; askedAt: number}>();

  constructor(folder: string, tell: (box: MessageBoxOptions) => void) {
    this.#folder = folder;
    this.#tell = tell;
  }

  /** The parameters of `Browser.setDownloadBehavior`. */
  get behavior(): object {
    return {behavior: 'allowAndName', downloadPath: this.#folder, eventsEnabled: true};
  }

  began({guid, suggestedFilename}: {guid: string; suggestedFilename: string}): void {
    this.#running.set(guid, {name: suggestedFilename, askedAt: Date.now()});
  }

  async progressed({guid, state}: {guid: string; state: string}): Promise<void> {
    const download = this.#running.get(guid);
    if (!download || state === 'inProgress') {
      return;
    }
    this.#running.delete(guid);
    const {name, askedAt} = download;
    if (state !== 'completed') {
      const detail = `无法写入 ${this.#folder}`;
      this.#tell({type: 'warning', title: '保存失败', message: `未能保存 ${name}`, detail, askedAt});
      return;
    }
    const written = join(this.#folder, guid);
    const path = await moveToFreeName(written, join(this.#folder, parse(name).base)).catch(() => written);
    this.#tell({type: 'info', title: '文件已保存', message: `已保存 ${parse(path).base}`, detail: path, askedAt});
  }
}

/** Never overwrites a file: "a.har" becomes "a (1).har". Returns the new path. */
async function moveToFreeName(file: string, wanted: string): Promise<string> {
  const {dir, name, ext} = parse(wanted);
  for (let number = 0; ; number++) {
    const path = number ? join(dir, `${name} (${number})${ext}`) : wanted;
    try {
      await (await open(path, 'wx')).close();
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') {
        continue;
      }
      throw error;
    }
    await rename(file, path).catch(async error => {
      await rm(path, {force: true});
      throw error;
    });
    return path;
  }
}

/** Linux desktops translate the folder's name and store it in a configuration file. */
export async function downloadsFolder(): Promise<string> {
  const home = homedir();
  const notes = join(process.env['XDG_CONFIG_HOME'] || join(home, '.config'), 'user-dirs.dirs');
  const noted = /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(await readFile(notes, 'utf8').catch(() => ''))?.[1];
  return noted?.replace(/^\$HOME/, () => home) ?? join(home, 'Downloads');
}

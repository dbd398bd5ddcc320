import {mkdtempSync, rmSync, writeFileSync} from 'node:fs';
import {readdir, rm} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join} from 'node:path';

/** Names of the program's temporary folders contain the id of the process that owns them. */
const FOLDER_NAME = /^nvra-rorezuvu-(?:data|demo)-(\d+)(?:-|$)/;
/** Errors of a write when its folder was removed or made inaccessible. */
const FOLDER_ERRORS = new Set(['ENOENT', 'ENOTDIR', 'EACCES', 'EPERM', 'EROFS']);

/** Files in a private temporary folder, which is removed by `close` or when the process ends. */
export class TemporaryFiles {
  /** New files go into the last folder. */
  #folders: string[] = [];
  #lastName = 0;

  /** Returns the path of the new file. Creates another folder if the current one has become unusable. */
  write(bytes: Buffer): string {
    const folder = this.#folders.at(-1);
    try {
      return this.#writeInto(folder ?? this.#newFolder(), bytes);
    } catch (error) {
      if (!folder || !FOLDER_ERRORS.has((error as NodeJS.ErrnoException).code ?? '')) {
        throw error;
      }
      return this.#writeInto(this.#newFolder(), bytes);
    }
  }

  /** Never fails: a file that can't be removed now disappears with its folder. */
  remove(file: string): void {
    try {
      rmSync(file, {force: true});
    } catch {}
  }

  readonly close = (): void => {
    process.off('exit', this.close);
    for (const folder of this.#folders) {
      try {
        rmSync(folder, {recursive: true, force: true});
      } catch (error) {
        console.warn('[server] unable to remove a temporary folder', error);
      }
    }
    this.#folders = [];
  };

  #writeInto(folder: string, bytes: Buffer): string {
    const file = join(folder, String(++this.#lastName));
    try {
      writeFileSync(file, bytes, {mode: 0o600});
    } catch (error) {
      this.remove(file); // A full disk may have taken a part of it.
      throw error;
    }
    return file;
  }

  #newFolder(): string {
    const folder = mkdtempSync(join(tmpdir(), `nvra-rorezuvu-data-${process.pid}-`));
    if (this.#folders.push(folder) === 1) {
      process.on('exit', this.close);
    }
    return folder;
  }
}

/** Removes the folders of programs that were killed. Never fails. */
export async function removeAbandonedFolders(): Promise<void> {
  for (const name of await readdir(tmpdir()).catch(() => [])) {
    const owner = FOLDER_NAME.exec(name)?.[1];
    if (owner && isGone(Number(owner))) {
      // The folder may belong to another user.
      await rm(join(tmpdir(), name), {recursive: true, force: true}).catch(() => {});
    }
  }
}

function isGone(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ESRCH';
  }
}

import {mkdtempSync, rmSync, writeFileSync} from 'node:fs';
import {readdir, rm} from 'node:fs/promises';
import {tmpdir} from 'node:os';
import {join} from 'node:path';

/** The program's temporary folders, for received data and for the demo's session, name the process that owns them. */
const FOLDER_NAME = /^nvra-rorezuvu-(?:data|demo)-(\d+)(?:-|$)/;
/** What a write fails with when its folder was cleaned away or closed to us. */
const FOLDER_ERRORS = new Set(['ENOENT', 'ENOTDIR', 'EACCES', 'EPERM', 'EROFS']);

/** Files in a private temporary folder, which goes on `close` or when the process ends. */
export class TemporaryFiles {
  /** New files go into the last one. */
  #folders: string[] = [];
  #lastName = 0;

  /** Answers the path of the new file. A folder that has become unusable is replaced. */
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

  /** Never fails: what cannot be removed now goes with its folder. */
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
      this.remove(file); // On a full disk a part of it may have been written.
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

/** Removes the folders of programs that were killed before they could. Never fails. */
export async function removeAbandonedFolders(): Promise<void> {
  for (const name of await readdir(tmpdir()).catch(() => [])) {
    const owner = FOLDER_NAME.exec(name)?.[1];
    if (owner && isGone(Number(owner))) {
      // It may be another user's.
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

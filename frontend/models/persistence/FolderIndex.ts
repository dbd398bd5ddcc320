import {isWin} from '#core/host/Platform.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';

export const canonicalPath = (path: string): string => (isWin() ? path.toLowerCase() : path);

/** A set of folders that counts how often each was added. */
export class FolderIndex {
  readonly #counts = new Map<string, number>();

  /** Returns true if the folder is new. */
  addFolder(path: string): boolean {
    const folder = path.replace(/\/$/, '');
    const count = this.#counts.get(folder) ?? 0;
    this.#counts.set(folder, count + 1);
    return count === 0;
  }

  /** Returns true if this was the folder's last entry. */
  removeFolder(path: string): boolean {
    const folder = path.replace(/\/$/, '');
    const count = this.#counts.get(folder) ?? 0;
    if (count > 1) {
      this.#counts.set(folder, count - 1);
      return false;
    }
    return this.#counts.delete(folder);
  }

  /** The innermost folder that contains the URL; empty if there is none. */
  closestParentFolder(url: string): string {
    for (let end = url.length; end > 0; end = url.lastIndexOf('/', end - 1)) {
      if (this.#counts.has(url.slice(0, end))) {
        return url.slice(0, end);
      }
    }
    return '';
  }
}

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** Finds files whose paths have the same ending. */
export class FilesIndex {
  readonly #urlsByName = new Multimap<string, string>();

  addPath(url: string): void {
    this.#urlsByName.set(nameOf(url), url);
  }

  removePath(url: string): void {
    this.#urlsByName.delete(nameOf(url), url);
  }

  /** Of the files with the same name, returns those with the most matching folders at the end of the path. */
  similarFiles(path: string): string[] {
    let files = [...this.#urlsByName.get(nameOf(path))];
    for (let slash = path.lastIndexOf('/'); slash > 0; ) {
      slash = path.lastIndexOf('/', slash - 1);
      const closer = files.filter(url => url.endsWith(path.slice(Math.max(slash, 0))));
      if (!closer.length) {
        break;
      }
      files = closer;
    }
    return files;
  }
}

import {isWin} from '#core/host/Platform.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';

export const canonicalPath = (path: string): string => (isWin() ? path.toLowerCase() : path);

/** A counted set of folders. */
export class FolderIndex {
  readonly #counts = new Map<string, number>();

  /** True when the folder is new. */
  addFolder(path: string): boolean {
    const folder = path.replace(/\/$/, '');
    const count = this.#counts.get(folder) ?? 0;
    this.#counts.set(folder, count + 1);
    return count === 0;
  }

  /** True when the folder is gone now. */
  removeFolder(path: string): boolean {
    const folder = path.replace(/\/$/, '');
    const count = this.#counts.get(folder) ?? 0;
    if (count > 1) {
      this.#counts.set(folder, count - 1);
      return false;
    }
    return this.#counts.delete(folder);
  }

  /** The deepest folder that holds the URL; empty when none does. */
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

/** Finds files by the end of their path. */
export class FilesIndex {
  readonly #urlsByName = new Multimap<string, string>();

  addPath(url: string): void {
    this.#urlsByName.set(nameOf(url), url);
  }

  removePath(url: string): void {
    this.#urlsByName.delete(nameOf(url), url);
  }

  /** Of the files with the path's name, those that share the most folders with it. */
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

import type {FileMetadata} from './PlatformFileSystem.ts';

type Failure = (error: DOMException) => void;

interface Writer {
  onwriteend: (() => void) | null;
  onerror: (() => void) | null;
  error: DOMException | null;
  write(blob: Blob): void;
  truncate(size: number): void;
}

/** Operations of the host's entries that are missing from the DOM's types. */
interface FileEntry extends FileSystemFileEntry {
  createWriter(success: (writer: Writer) => void, failure: Failure): void;
  remove(success: () => void, failure: Failure): void;
  moveTo(parent: FileSystemEntry, name: string, success: (entry: FileSystemEntry) => void, failure: Failure): void;
  getMetadata(success: (metadata: FileMetadata) => void, failure: Failure): void;
}

interface DirectoryEntry extends FileSystemDirectoryEntry {
  removeRecursively(success: () => void, failure: Failure): void;
}

/**
 * A promise-based interface to the host's callback-based directory tree. Paths aren't encoded, and errors are those of
 * the host.
 */
export class DirectoryTree {
  readonly #root: FileSystemDirectoryEntry;

  constructor(root: FileSystemDirectoryEntry) {
    this.#root = root;
  }

  file(path: string, options?: FileSystemFlags): Promise<FileEntry> {
    return new Promise((resolve, reject) =>
      this.#root.getFile(path, options, entry => resolve(entry as FileEntry), reject),
    );
  }

  directory(path: string, options?: FileSystemFlags): Promise<DirectoryEntry> {
    return new Promise((resolve, reject) =>
      this.#root.getDirectory(path, options, entry => resolve(entry as DirectoryEntry), reject),
    );
  }

  async entries(directory: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
    const reader = directory.createReader();
    const batches: FileSystemEntry[][] = [];
    for (;;) {
      const batch = await new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
      if (!batch.length) {
        return batches.flat();
      }
      batches.push(batch);
    }
  }

  async read(path: string): Promise<Blob> {
    const entry = await this.file(path);
    return new Promise((resolve, reject) => entry.file(resolve, reject));
  }

  async write(path: string, content: Blob): Promise<void> {
    const entry = await this.file(path, {create: true});
    const writer = await new Promise<Writer>((resolve, reject) => entry.createWriter(resolve, reject));
    const run = (operation: () => void) =>
      new Promise<void>((resolve, reject) => {
        writer.onerror = () => reject(writer.error);
        writer.onwriteend = resolve;
        operation();
      });
    await run(() => writer.write(content));
    // Removes the rest of a previous, longer content.
    await run(() => writer.truncate(content.size));
  }

  async metadata(path: string): Promise<FileMetadata> {
    const entry = await this.file(path);
    return new Promise((resolve, reject) => entry.getMetadata(resolve, reject));
  }

  /** Returns the new name, or null if the name is already in use. */
  async rename(path: string, newName: string): Promise<string | null> {
    const entry = await this.file(path);
    const parent = await new Promise<FileSystemEntry>((resolve, reject) => entry.getParent(resolve, reject));
    const isFree = await this.file(`${parent.fullPath.replace(/\/$/, '')}/${newName}`).then(
      () => false,
      (error: DOMException) => error.name === 'NotFoundError',
    );
    return isFree
      ? new Promise((resolve, reject) => entry.moveTo(parent, newName, moved => resolve(moved.name), reject))
      : null;
  }

  async removeFile(path: string): Promise<void> {
    const entry = await this.file(path);
    return new Promise((resolve, reject) => entry.remove(resolve, reject));
  }

  async removeDirectory(path: string): Promise<void> {
    const entry = await this.directory(path);
    return new Promise((resolve, reject) => entry.removeRecursively(resolve, reject));
  }
}

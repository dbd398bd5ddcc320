import {randomUUID} from 'node:crypto';
import {mkdir, readFile, rename, writeFile} from 'node:fs/promises';
import {basename, dirname} from 'node:path';

/** A small file in the user's folder that is read and written as a whole. */
export class UserFile<T> {
  readonly #path: string;
  readonly #parse: (content: unknown) => T;
  readonly #warning: string;
  /** The file held something that could not be parsed. `write` then keeps a copy of it. */
  #isInvalid = false;

  /** `parse` gets undefined when there is no file. When it throws, the file counts as invalid. */
  constructor(path: string, parse: (content: unknown) => T, warning: string) {
    this.#path = path;
    this.#parse = parse;
    this.#warning = warning;
  }

  /** A file that cannot be used counts as missing, with a warning. */
  read(): Promise<T> {
    return this.#read(false);
  }

  /**
   * Call this before `write`. Fails when the file exists but can't be read, since writing would then lose its content.
   */
  readToChange(): Promise<T> {
    return this.#read(true);
  }

  /** Readers see either the old content or the new one, never a part. An invalid file is kept under another name. */
  async write(content: object): Promise<void> {
    await mkdir(dirname(this.#path), {recursive: true});
    if (this.#isInvalid) {
      await rename(this.#path, `${this.#path}.invalid-${randomUUID()}`);
      this.#isInvalid = false;
    }
    const temporary = `${this.#path}.tmp`;
    await writeFile(temporary, `${JSON.stringify(content, null, 2)}\n`, {mode: 0o600});
    await rename(temporary, this.#path);
  }

  async #read(isRequired: boolean): Promise<T> {
    this.#isInvalid = false;
    let text: string;
    try {
      text = await readFile(this.#path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        if (isRequired) {
          throw new Error(`无法读取 ${basename(this.#path)}`, {cause: error});
        }
        console.warn(this.#warning, (error as Error).message);
      }
      return this.#parse(undefined);
    }
    try {
      return this.#parse(JSON.parse(text));
    } catch (error) {
      this.#isInvalid = true;
      console.warn(this.#warning, (error as Error).message);
      return this.#parse(undefined);
    }
  }
}

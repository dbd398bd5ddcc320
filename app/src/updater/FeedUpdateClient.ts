import {spawn} from 'node:child_process';
import {createHash, createPublicKey, verify} from 'node:crypto';
import {EventEmitter} from 'node:events';
import {mkdir, readFile, rename, stat, writeFile} from 'node:fs/promises';
import {dirname, join} from 'node:path';
import type {UpdateClient} from '../host/ShellHost.ts';
import {installProgram, isNewer, updatesDir} from './installedProgram.ts';
import {releaseKey} from './updateConfig.ts';

/** What the client needs to know of the program. */
export interface UpdatedProgram {
  readonly programDir: string;
  readonly userDataDir: string;
  readonly version: string;
  readonly packaged: boolean;
  on(event: 'quit', listener: () => void): void;
  quit(): void;
}

interface Release {
  version: string;
  /** The program's files by their relative paths. */
  files: Record<string, {size: number; sha512: string}>;
}

const REQUEST_TIMEOUT_MS = 60_000;
const PARALLEL_DOWNLOADS = 6;
/** Many times the size of a feed, which describes every file of the program. */
const MAX_FEED_BYTES = 4 << 20;

/**
 * Updates the program from a feed. The feed's file `release` has a signature in its first line, followed by a
 * description of the newest version, whose files are in a folder named after the version. Only content signed with the
 * release key is used, and only changed files are downloaded.
 */
export class FeedUpdateClient
  extends EventEmitter<{error: [unknown]; downloaded: [{version: string}]}>
  implements UpdateClient
{
  forceDevelopment = false;
  autoDownload = false;
  installOnQuit = false;
  feedUrl = '';
  readonly #program: UpdatedProgram;
  readonly #key: string;
  #downloading?: string;
  #downloaded?: string;
  #startAgain = false;

  constructor(program: UpdatedProgram, key = releaseKey) {
    super();
    this.#program = program;
    this.#key = key;
    program.on('quit', () => this.#install());
  }

  async check(): Promise<{version: string} | null> {
    if (!this.#program.packaged && !this.forceDevelopment) {
      return null;
    }
    const release = this.#read((await this.#fetch('release', MAX_FEED_BYTES)).toString());
    if (!isNewer(release.version, this.#program.version)) {
      return null;
    }
    if (this.autoDownload) {
      void this.#download(release);
    }
    return {version: release.version};
  }

  quitAndInstall(): void {
    this.installOnQuit = true;
    this.#startAgain = true;
    this.#program.quit();
  }

  #read(text: string): Release {
    const end = text.indexOf('\n');
    const signed = text.slice(end + 1);
    if (!this.#key) {
      throw new Error('此版本未内置发布密钥，无法验证更新。');
    }
    const key = createPublicKey({key: Buffer.from(this.#key, 'base64'), format: 'der', type: 'spki'});
    if (!verify(null, Buffer.from(signed), key, Buffer.from(text.slice(0, end), 'base64'))) {
      throw new Error('更新源没有本程序发布者的有效签名。');
    }
    return JSON.parse(signed);
  }

  async #download(release: Release): Promise<void> {
    const {version} = release;
    if (this.#downloading === version || this.#downloaded === version) {
      return;
    }
    this.#downloading = version;
    try {
      const folder = join(updatesDir(this.#program.userDataDir), version);
      if (!(await stat(folder).catch(() => null))) {
        await this.#fetchProgram(release, `${folder}.part`);
        await rename(`${folder}.part`, folder);
      }
      this.#downloaded = version;
      this.emit('downloaded', {version});
    } catch (error) {
      this.emit('error', error);
    } finally {
      this.#downloading = undefined;
    }
  }

  /**
   * Files that an interrupted download has left in the folder are not fetched again. A failure is reported once nothing is
   * written any more, so that the next try has the folder for itself.
   */
  async #fetchProgram({version, files}: Release, folder: string): Promise<void> {
    const waiting = Object.entries(files);
    const fetchNext = async () => {
      for (let next = waiting.pop(); next; next = waiting.pop()) {
        const [path, {size, sha512}] = next;
        const isRight = (content: Buffer) =>
          content.length === size && createHash('sha512').update(content).digest('hex') === sha512;
        const file = join(folder, path);
        const known = await Promise.all([file, join(this.#program.programDir, path)].map(tryToRead));
        let content = known.find(candidate => candidate && isRight(candidate));
        if (!content) {
          content = await this.#fetch(`${version}/${path}`, size);
          if (!isRight(content)) {
            throw new Error(`${path} of version ${version} is not what the maker has signed`);
          }
        }
        await mkdir(dirname(file), {recursive: true});
        await writeFile(file, content);
      }
    };
    const results = await Promise.allSettled(Array.from({length: PARALLEL_DOWNLOADS}, fetchNext));
    const failure = results.find(({status}) => status === 'rejected') as PromiseRejectedResult | undefined;
    if (failure) {
      throw failure.reason;
    }
  }

  /** Fails as soon as the file is longer than `maxBytes`. */
  async #fetch(path: string, maxBytes: number): Promise<Buffer> {
    const url = `${this.feedUrl}/${path}`;
    const options: RequestInit = {signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS), cache: 'no-store'};
    const response = await fetch(url, options).catch(cause => {
      throw new Error(`无法连接更新服务器：${url}`, {cause});
    });
    if (!response.ok) {
      throw new Error(`更新服务器返回错误 ${response.status}：${url}`);
    }
    const parts: Uint8Array[] = [];
    let size = 0;
    for await (const part of response.body ?? []) {
      size += part.length;
      if (size > maxBytes) {
        throw new Error(`更新服务器发送的数据过大：${url}`);
      }
      parts.push(part);
    }
    return Buffer.concat(parts);
  }

  #install(): void {
    if (this.installOnQuit && this.#downloaded) {
      try {
        installProgram(this.#program.userDataDir, this.#downloaded, this.#program.version);
      } catch (error) {
        this.emit('error', error);
      }
    }
    if (this.#startAgain) {
      process.once('exit', () => {
        spawn(process.execPath, process.argv.slice(1), {stdio: 'ignore', detached: true}).unref();
      });
    }
  }
}

function tryToRead(file: string): Promise<Buffer | undefined> {
  return readFile(file).catch(() => undefined);
}

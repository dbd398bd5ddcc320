import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {SearchWorker} from '#models/text_utils/SearchWorker.ts';
import {searchTexts, type TextMatch} from '#models/text_utils/searchTexts.ts';
import {lineDiff, Operation} from '#models/text_utils/TextDiff.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/** Style sheets of the inspector itself, which belong to no file of the page. */
const EXCLUDED_NAMES = new Set(['inspector-stylesheet']);

/** More would not fit into a question to the service. */
const MAX_MATCHES = 5000;

export interface WrittenFile {
  file: UISourceCode;
  /** The text before the first write. */
  original: string;
  /** The text of the last write. */
  current: string;
  /** Whether the original text was itself unsaved. */
  wasDirty: boolean;
}

const linesOf = (text: string) => text.split(/\r\n|\r|\n/);

/** The files of the page, which an agent can read and, within limits, change. */
export class AgentProject {
  readonly #projects: Project[];
  readonly #maxFilesChanged: number;
  readonly #maxLinesChanged: number;
  readonly #processed = new Set<string>();
  readonly #written = new Map<string, WrittenFile>();
  #changedLines = 0;

  constructor({maxFilesChanged = 5, maxLinesChanged = 200}: {maxFilesChanged?: number; maxLinesChanged?: number} = {}) {
    this.#projects = WorkspaceImpl.instance().projectsForType('network');
    this.#maxFilesChanged = maxFilesChanged;
    this.#maxLinesChanged = maxLinesChanged;
  }

  /** Paths, without the origins. */
  getFiles(): string[] {
    return [...this.#files().keys()];
  }

  /** The paths of all that was read. */
  getProcessedFiles(): string[] {
    return [...this.#processed];
  }

  getWrittenFiles(): WrittenFile[] {
    return [...this.#written.values()];
  }

  /** Null if there is no such file or if it isn't text. */
  async readFile(path: string): Promise<string | null> {
    const file = this.#files().get(path);
    if (!file) {
      return null;
    }
    this.#processed.add(path);
    const loaded = await file.requestContentData();
    // Don't treat an unreadable file as empty.
    if (ContentData.isError(loaded) && !file.isDirty()) {
      return null;
    }
    const content = file.workingCopyContentData();
    return content.isTextContent ? content.text : null;
  }

  /** Changes the working copy. Throws, and changes nothing, when that would exceed a limit. */
  async writeFile(path: string, newText: string): Promise<void> {
    const file = this.#files().get(path);
    if (!file) {
      throw new Error(`UISourceCode ${path} not found`);
    }
    const oldText = await this.readFile(path);
    const newLines = linesOf(newText);
    const count = oldText
      ? lineDiff(linesOf(oldText), newLines).filter(([operation]) => operation !== Operation.Equal).length
      : newLines.length;
    if (this.#changedLines + count > this.#maxLinesChanged) {
      throw new Error('Too many lines changed');
    }
    const written = this.#written.get(path);
    if (!written && this.#written.size >= this.#maxFilesChanged) {
      throw new Error('Too many files changed');
    }
    this.#written.set(path, {
      file,
      original: written?.original ?? oldText ?? '',
      current: newText,
      wasDirty: written?.wasDirty ?? file.isDirty(),
    });
    this.#changedLines += count;
    file.setWorkingCopy(newText);
    file.setContainsAiChanges(true);
  }

  /** Restores the written files, except for those that were edited or saved since. */
  revert(): void {
    for (const {file, original, current, wasDirty} of this.#written.values()) {
      if (!file.isDirty() || file.workingCopy() !== current) {
        continue;
      }
      if (wasDirty) {
        file.setWorkingCopy(original);
        file.setContainsAiChanges(false);
      } else {
        file.resetWorkingCopy();
      }
    }
    this.#written.clear();
  }

  /** Rejects if there are too many matches or, for a regular expression, if it takes too long. */
  async searchFiles(
    query: string,
    caseSensitive = true,
    isRegex = false,
    {signal}: {signal?: AbortSignal} = {},
  ): Promise<TextMatch[]> {
    const texts = new Map<string, string>();
    for (const [filepath, file] of this.#files()) {
      const loaded = await file.requestContentData();
      if (signal?.aborted) {
        return [];
      }
      const content = file.isDirty() ? file.workingCopyContentData() : loaded;
      if (!ContentData.isError(content) && content.isTextContent) {
        texts.set(filepath, content.text);
      }
    }
    const search = {texts, query, caseSensitive, isRegex, maxMatches: MAX_MATCHES};
    const worker = isRegex ? new SearchWorker(signal) : null;
    const result = worker ? await worker.search(search) : searchTexts(search);
    worker?.end();
    if ('error' in result) {
      throw new Error(result.error);
    }
    return result.matches;
  }

  #files(): Map<string, UISourceCode> {
    const files = this.#projects
      .flatMap(project => [...project.uiSourceCodes()])
      .filter(file => !EXCLUDED_NAMES.has(file.name()));
    return new Map(files.map(file => [ParsedURL.extractPath(file.url()) ?? file.url(), file]));
  }
}

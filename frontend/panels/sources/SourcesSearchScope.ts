/*
 * Searches the files of the workspace's projects for a query. `performSearch` collects candidates
 * from the projects in parallel, sorts them, and lets a fixed number of loops work through the one
 * list, reporting each file as soon as it is done. Starting a search or an indexing run stops the
 * one before: a raised `#searchId` makes the old loops end, and ending the worker breaks off a
 * regular expression.
 */
import {CompositeProgress, type Progress} from '#core/common/async/Progress.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import {DefaultScriptMapping} from '#models/bindings/DefaultScriptMapping.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {SearchWorker} from '#models/text_utils/SearchWorker.ts';
import {Text} from '#models/text_utils/Text.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {performSearchInContent} from '#models/text_utils/TextUtils.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import {UILocationRange} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {SearchResult, SearchScope} from '#panels/search/SearchScope.ts';

const FILES_AT_ONCE = 20;

/** Searches the workspace: the query's file filters and each project's own search narrow the files that are read. */
export class SourcesSearchScope implements SearchScope {
  #searchId = 0;
  #regexWorker: SearchWorker | null = null;

  static urlComparator(a: UISourceCode, b: UISourceCode): number {
    return naturalOrderComparator(a.url(), b.url());
  }

  /** Unsaved files come first, and workspace files that the target has not loaded come last. */
  static filesComparator(a: UISourceCode, b: UISourceCode): number {
    const isUnused = (file: UISourceCode) =>
      file.project().type() === 'filesystem' && !PersistenceImpl.instance().binding(file);
    // A difference counts only if those before it are 0. With a dirty `a` and a clean `b` the
    // first is 0 - 1 = -1, so `a` comes first; between two clean files, an unused `a` and a used
    // `b` give 1 - 0 = 1, so `a` goes after. Files without a URL follow those with one.
    return (
      Number(b.isDirty()) - Number(a.isDirty()) ||
      Number(isUnused(a)) - Number(isUnused(b)) ||
      Number(!a.url()) - Number(!b.url()) ||
      naturalOrderComparator(a.fullDisplayName(), b.fullDisplayName())
    );
  }

  performIndexing(progress: Progress): void {
    this.stopSearch();
    const projects = splitProgress(progress);
    for (const [project, part] of projects) {
      project.indexContent(part);
    }
  }

  async performSearch(
    config: SearchConfig,
    progress: Progress,
    resultCallback: (result: SearchResult) => void,
    finishedCallback: (completed: boolean) => void,
  ): Promise<void> {
    this.stopSearch();
    // Kept for this search: once the field differs, a newer search or a stop has come and this one
    // gives up.
    const searchId = this.#searchId;
    this.#regexWorker = config.isRegex() ? new SearchWorker() : null;
    // A local copy, because a later search replaces the field, and this search must end its own
    // worker.
    const regexWorker = this.#regexWorker;
    const composite = new CompositeProgress(progress);
    const contentProgress = composite.createSubProgress();
    const found = await Promise.all(
      splitProgress(composite.createSubProgress()).map(([project, part]) => findCandidates(project, config, part)),
    );
    const candidates = found.flat().sort(SourcesSearchScope.filesComparator);
    contentProgress.setTotalWork(candidates.length);

    let next = 0;
    const searchOn = async (): Promise<void> => {
      while (next < candidates.length && searchId === this.#searchId) {
        // Nothing is awaited between the check and the increment, so no two loops take the same
        // file.
        const file = candidates[next++];
        // Lets the event loop run before each file, so that input and a stop can come through.
        await new Promise(resolve => setTimeout(resolve));
        const matches = await searchFile(file, config, regexWorker);
        contentProgress.incrementWorked(1);
        resultCallback(new SourcesSearchResult(file, matches));
      }
    };
    const completed = await Promise.all(Array.from({length: FILES_AT_ONCE}, searchOn)).then(
      () => searchId === this.#searchId,
      // The expression takes too long, or the search was stopped.
      () => false,
    );
    regexWorker?.end();
    contentProgress.done();
    finishedCallback(completed);
  }

  stopSearch(): void {
    this.#searchId++;
    this.#regexWorker?.end();
  }
}

/** The projects to search, each with its share of the progress. */
function splitProgress(progress: Progress): Array<[Project, Progress]> {
  const searchesAll = moduleSetting<boolean>('search-in-anonymous-and-content-scripts').get();
  const projects = WorkspaceImpl.instance()
    .projects()
    .filter(project => {
      const type = project.type();
      // Formatter projects pass although they may be service projects, and the type `service` is
      // out even with the setting on. Content scripts and the other service projects need the
      // setting.
      const isHidden = type === 'contentscripts' || (project.isServiceProject() && type !== 'formatter');
      return type !== 'service' && (searchesAll || !isHidden);
    });
  if (!projects.length) {
    progress.done();
    return [];
  }
  const composite = new CompositeProgress(progress);
  // Weighted by the number of files: projects with 30 and 10 files get 3/4 and 1/4 of the
  // progress.
  return projects.map(project => [project, composite.createSubProgress([...project.uiSourceCodes()].length)]);
}

async function findCandidates(project: Project, config: SearchConfig, progress: Progress): Promise<UISourceCode[]> {
  // The checks keep out files that aren't text, ignore-listed ones and the network side of a bound
  // pair. A file without a script passes the script check, because `undefined !== false`.
  const allowed = [...project.uiSourceCodes()]
    .filter(
      file =>
        file.contentType().isTextType() &&
        !IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(file) &&
        PersistenceImpl.instance().network(file) !== file &&
        // A script with a URL is searched in the file of that URL, so its "VM" file is skipped.
        DefaultScriptMapping.scriptForUISourceCode(file)?.isAnonymousScript() !== false &&
        config.filePathMatchesFileQuery(file.fullDisplayName()),
    )
    .sort(SourcesSearchScope.urlComparator);
  // A project may leave the search to the target, which some expressions would freeze.
  if (config.isRegex()) {
    progress.done();
    return allowed;
  }
  const matching = await project.findFilesMatchingSearchRequest(config, allowed, progress);
  // Projects search only saved text.
  return allowed.filter(file => matching.has(file) || file.isDirty());
}

async function searchFile(
  file: UISourceCode,
  config: SearchConfig,
  regexWorker: SearchWorker | null,
): Promise<SearchMatch[]> {
  // Unsaved text is searched as it stands in the working copy. Content that fails to load or isn't
  // text counts as empty, so the search goes on with the other files.
  const content = file.isDirty() ? file.workingCopyContentData() : await file.requestContentData();
  const text = ContentData.isError(content) || !content.isTextContent ? new Text('') : content.textObj;
  // With file filters alone there is nothing to look for in the text, so the file gets one match
  // of length 0 on its first line, which gives it an entry in the results.
  if (!config.queries().length) {
    return [new SearchMatch(0, text.lineAt(0), 0, 0)];
  }
  const isCaseSensitive = !config.ignoreCase();
  const found = await Promise.all(
    config
      .queries()
      .map(
        query =>
          regexWorker?.findInText(text, query, isCaseSensitive) ??
          performSearchInContent(text, query, isCaseSensitive, false),
      ),
  );
  // The file must contain all the queries: if one of them is found nowhere, the matches of the
  // others are dropped.
  if (!found.every(({length}) => length)) {
    return [];
  }
  // Sorting puts equal matches side by side, so comparing each with the one before it removes
  // those that several queries found.
  return found
    .flat()
    .sort(SearchMatch.comparator)
    .filter((match, index, all) => index === 0 || SearchMatch.comparator(all[index - 1], match) !== 0);
}

export class SourcesSearchResult implements SearchResult {
  readonly uiSourceCode: UISourceCode;
  readonly searchMatches: readonly SearchMatch[];

  constructor(uiSourceCode: UISourceCode, searchMatches: readonly SearchMatch[]) {
    this.uiSourceCode = uiSourceCode;
    this.searchMatches = searchMatches;
  }

  label(): string {
    return this.uiSourceCode.displayName();
  }

  description(): string {
    return this.uiSourceCode.fullDisplayName();
  }

  matchesCount(): number {
    return this.searchMatches.length;
  }

  matchLineContent(index: number): string {
    return this.searchMatches[index].lineContent;
  }

  matchRevealable(index: number): UILocationRange {
    const {lineNumber, columnNumber, matchLength} = this.searchMatches[index];
    const range = new TextRange(lineNumber, columnNumber, lineNumber, columnNumber + matchLength);
    return new UILocationRange(this.uiSourceCode, range);
  }

  matchLabel(index: number): string {
    // Line numbers count from 0 inside and are shown from 1.
    return String(this.searchMatches[index].lineNumber + 1);
  }

  matchColumn(index: number): number {
    return this.searchMatches[index].columnNumber;
  }

  matchLength(index: number): number {
    return this.searchMatches[index].matchLength;
  }
}

/*
 * Collects the files of the workspace's projects, then ranks, draws and opens them for a typed
 * query. Attaching subscribes to the workspace and fills the list in slices; a file that arrives
 * later passes the same checks for duplicates and unwanted files. A query is split into a name and
 * a position: the name is scored against the path, while the position is shown behind the titles
 * and turned into numbers when a file is chosen. Rows, scores and selection refer to one shared
 * array by index, so an index holds only until the list is rebuilt.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Provider} from '#ui/legacy/components/quick_open/Provider.ts';
import {highlightRangesWithStyleClass} from '#ui/legacy/dom/Highlighting.ts';
import {FilePathScoreFunction} from './FilePathScoreFunction.ts';

const UIStrings = {
  noFilesFound: 'No files found',
  /** @example {example.com/app.js} PH1 */
  sIgnoreListed: '{PH1} (ignore listed)',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/quick_open/FilteredUISourceCodeListProvider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Large workspaces are listed in slices of this many files, so that typing isn't blocked. */
const FILES_PER_SLICE = 5000;
/** This many characters at the end of a folder's path are never cut off. */
const KEPT_PATH_LENGTH = 43;

/**
 * Addresses of code that development tools have generated from a file, such as "/@name/page.ts" or "page.css (css module)".
 * What is below "/@fs/" are real files.
 */
const GENERATED = /^https?:\/\/[^/]+\/@(?!fs\/)|\)$/;

const isIgnoreListed = (file: UISourceCode) =>
  IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(file);

/** Lists each file of the workspace once, ranked by its path. A query may end in ":line" or ":line:column". */
export abstract class FilteredUISourceCodeListProvider extends Provider {
  /**
   * Added to the score of the path; a file that isn't in the map counts 0. Detaching clears it, so
   * a subclass has to set it again before each attach.
   */
  protected defaultScores: ReadonlyMap<UISourceCode, number> | null = null;
  #files: UISourceCode[] = [];
  /** The URLs that are listed, for each content type. */
  readonly #listed = new Map<unknown, Set<string>>();
  #listeners: EventDescriptor[] = [];
  #listingTimer?: number;
  #scorer = new FilePathScoreFunction('');
  /**
   * The ":12:3" of a query, which rewriteQuery cuts off and the titles show.
   */
  #positionSuffix = '';

  /** Line and column count from 0. */
  protected abstract uiSourceCodeSelected(file: UISourceCode | null, lineNumber?: number, columnNumber?: number): void;

  /**
   * Asked both when the list is built and when a file is added later.
   */
  protected filterProject(_project: Project): boolean {
    return true;
  }

  override attach(): void {
    const workspace = WorkspaceImpl.instance();
    this.#listeners = [
      workspace.addEventListener('UISourceCodeAdded', ({data: file}) => {
        if (this.filterProject(file.project())) {
          this.#add(file);
          this.refresh();
        }
      }),
      workspace.addEventListener('ProjectRemoved', ({data}) => this.#list(data)),
    ];
    this.#list();
  }

  /**
   * The listed files stay in place until the next attach builds the list anew.
   */
  override detach(): void {
    removeEventListeners(this.#listeners);
    clearTimeout(this.#listingTimer);
    this.#positionSuffix = '';
    this.defaultScores = null;
  }

  #list(except?: Project): void {
    // A pending slice of an earlier listing would otherwise add its files to the new list.
    clearTimeout(this.#listingTimer);
    this.#files = [];
    this.#listed.clear();
    // The removed project is excluded explicitly, so the result doesn't depend on whether the
    // workspace still names it during the event.
    const projects = WorkspaceImpl.instance()
      .projects()
      .filter(project => project !== except && this.filterProject(project));
    // Each project is one array argument of concat, so even a huge project can't run into the
    // limit on the number of arguments.
    const files = ([] as UISourceCode[]).concat(...projects.map(project => [...project.uiSourceCodes()]));
    const listFrom = (start: number) => {
      const end = start + FILES_PER_SLICE;
      for (const file of files.slice(start, end)) {
        this.#add(file);
      }
      // With 12,000 files, the first 5000 are added at once, the next 5000 and the last 2000 from
      // timers. The refresh waits for the last slice.
      if (end < files.length) {
        this.#listingTimer = window.setTimeout(listFrom, 0, end);
      } else {
        this.refresh();
      }
    };
    listFrom(0);
  }

  #add(file: UISourceCode): void {
    const urls = this.#listed.get(file.contentType()) ?? new Set();
    this.#listed.set(file.contentType(), urls);
    // Of two bound files the network one is skipped, so that the pair doesn't show up twice.
    const isLeftOut =
      !file.url() ||
      urls.has(file.url()) ||
      file.isFetchXHR() ||
      PersistenceImpl.instance().binding(file)?.network === file ||
      (experiments.isEnabled('just-my-code') && isIgnoreListed(file));
    // The URL is noted only for a file that is really listed. One that is left out doesn't keep
    // out another with the same URL.
    if (!isLeftOut) {
      urls.add(file.url());
      this.#files.push(file);
    }
  }

  /** Undefined when the list has been replaced since the row was drawn. */
  protected fileAt(index: number): UISourceCode | undefined {
    return this.#files[index];
  }

  override itemCount(): number {
    return this.#files.length;
  }

  /** Decoded, as the user types it. The name of a document without one is not in its URL. */
  override itemKeyAt(index: number): string {
    const file = this.#files[index];
    const url = file.url();
    const readable = url.includes('%') ? file.project().readableName(ParsedURL.encodedPathToRawPathString(url)) : url;
    return file.name() ? readable : readable + file.displayName();
  }

  #scorerFor(query: string): FilePathScoreFunction {
    // A scorer carries tables that it reuses from path to path, so one instance serves all rows
    // until the query changes.
    if (this.#scorer.query !== query) {
      this.#scorer = new FilePathScoreFunction(query);
    }
    return this.#scorer;
  }

  override itemScoreAt(index: number, query: string): number {
    const file = this.#files[index];
    const base = this.defaultScores?.get(file) ?? 0;
    // Below two characters the path isn't scored, which leaves the order to the default scores.
    if (query.length < 2) {
      return base;
    }
    const isUnused = file.project().type() === 'filesystem' && !PersistenceImpl.instance().binding(file);
    const isAuthored = file.contentType().isFromSourceMap() && !file.isKnownThirdParty() && !GENERATED.test(file.url());
    // One point of a match counts 256 in the scorer. Both bonuses together, 150, are therefore
    // worth less than a point and weigh as much as 150 characters of path length.
    const bonus = (isAuthored ? 100 : 0) + (file.contentType().isScript() && !isIgnoreListed(file) ? 50 : 0);
    // A path score of 28152 with both bonuses gives 283020, or 141510 for a file on disk that is
    // bound to nothing.
    return base + (isUnused ? 5 : 10) * (bonus + this.#scorerFor(query).calculateScore(file.fullDisplayName()));
  }

  override rewriteQuery(query: string): string {
    const trimmed = query.trim();
    // "app.js:12:3" gives the name "app.js" and the suffix ":12:3". A query that doesn't fit, such
    // as one with three colons, is kept whole as the name.
    const [, name = trimmed, suffix = ''] = trimmed.match(/^([^:]+)((?::[^:]*){0,2})$/) ?? [];
    this.#positionSuffix = suffix;
    return name === ':' ? '' : name;
  }

  override renderItem(index: number, query: string, title: Element, subtitle: Element): void {
    const file = this.fileAt(index);
    if (!file) {
      return;
    }
    const row = title.parentElement!;
    row.parentElement?.classList.toggle('search-mode', Boolean(query));
    const fullName = file.fullDisplayName();
    const matches: number[] = [];
    // The row is scored again to learn the matched positions. Calling rewriteQuery also sets the
    // suffix that the title needs below, so it has to come first.
    this.#scorerFor(this.rewriteQuery(query)).calculateScore(fullName, matches);

    const folder = fullName.slice(0, fullName.lastIndexOf('/') + 1);
    // A folder of 60 characters is split into 17 and 43. One of up to 43 gives just its final
    // slash to the second part.
    const split = folder.length > KEPT_PATH_LENGTH ? -KEPT_PATH_LENGTH : -1;
    title.textContent = file.displayName() + this.#positionSuffix;
    subtitle.replaceChildren();
    subtitle.createChild('div', 'first-part').textContent = folder.slice(0, split);
    subtitle.createChild('div', 'second-part').textContent = folder.slice(split);
    const isIgnored = isIgnoreListed(file);
    row.classList.toggle('is-ignore-listed', isIgnored);
    subtitle.setAttribute('title', isIgnored ? i18nString(UIStrings.sIgnoreListed, {PH1: fullName}) : fullName);

    // Offsets count from the start of the full name. With the folder "src/", a match at 4 lies
    // beyond the subtitle and becomes 0 in the title, while a match at 1 becomes negative there
    // and is dropped.
    const highlight = (element: Element, offsets: number[]) =>
      highlightRangesWithStyleClass(
        element,
        offsets
          .filter(offset => offset >= 0 && offset < element.textContent.length)
          .map(offset => ({offset, length: 1})),
        'highlight',
      );
    highlight(subtitle, matches);
    highlight(
      title,
      matches.map(offset => offset - folder.length),
    );
  }

  override selectItem(index: number | null, query: string): void {
    const parts = query.trim().match(/^[^:]*(?::(\d+))?(?::(\d+))?$/);
    if (parts) {
      const [line, column] = parts.slice(1).map(digits => (digits ? Math.max(0, Number(digits) - 1) : undefined));
      this.uiSourceCodeSelected(this.fileAt(index ?? -1) ?? null, line, column);
    }
  }

  override notFoundText(): string {
    return i18nString(UIStrings.noFilesFound);
  }
}

/*
 * Collects which parts of one target's scripts and style sheets were used, and keeps the result by
 * URL. Data comes from a poll loop and from a callback given to the profiler; both put batches
 * into a backlog, which is worked off under a mutex, by time stamp, while the target is active.
 * Each batch ends in `#addCoverage`, which finds or makes the record, merges the new segments and
 * passes the change in used size on to the URL and its sources. Callers run `start` before
 * `startPolling`; `stop` ends the polling as well.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import type {OutputStream} from '#core/common/collections/StringOutputStream.ts';
import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import {Script} from '#core/sdk/debugger/Script.ts';
import {CPUProfilerModel, CSSModel, DebuggerModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import {Text} from '#models/text_utils/Text.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {
  type CoverageInfo,
  CoverageKind,
  type ExportEntry,
  SourceURLCoverageInfo,
  textOf,
  URLCoverageInfo,
} from './CoverageInfo.ts';
import {calculateSizeForSources, convertToDisjointSegments, type RawRange} from './segments.ts';

/**
 * Milliseconds from the end of one poll to the start of the next, so slow polls do not pile up.
 */
const POLL_INTERVAL = 200;
/**
 * Milliseconds for which source maps are gathered after the first one attaches, so that a burst of
 * them is handled in one pass.
 */
const SOURCE_MAP_DELAY = 500;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  CoverageUpdated: 'CoverageUpdated',
  CoverageReset: 'CoverageReset',
  SourceMapResolved: 'SourceMapResolved',
});

export interface EventTypes {
  /** The records that have changed. */
  CoverageUpdated: CoverageInfo[];
  CoverageReset: undefined;
  SourceMapResolved: undefined;
}

/** One report of the target that has not been merged into the records yet. */
interface Batch {
  /**
   * Orders the batches of a backlog, since style sheet and script reports are queued separately.
   */
  stamp: number;
  process(): Promise<CoverageInfo[]>;
}

/** Which parts of a target's scripts and style sheets were used. Records outlive a recording, until `reset`. */
export class CoverageModel extends SDKModel<EventTypes> {
  static readonly modelName = 'CoverageModel';

  readonly #profilerModel: CPUProfilerModel | null;
  readonly #cssModel: CSSModel | null;
  readonly #debuggerModel: DebuggerModel | null;
  readonly #coverageByURL = new Map<string, URLCoverageInfo>();
  /**
   * Holds the same records as `#coverageByURL`, for lookup by script or style sheet. Several
   * providers can share one record if their URL and start position agree.
   */
  readonly #coverageByProvider = new Map<ContentProvider, CoverageInfo>();
  /** While the target is suspended its scripts and sheets are unknown, and batches wait here. */
  readonly #backlog: Batch[] = [];
  /**
   * Merging can wait for source maps and texts, so without the mutex a later batch could overtake
   * an earlier one.
   */
  readonly #processing = new Mutex();
  readonly #lateSourceMaps: Array<{client: Script; sourceMap: SourceMap}> = [];
  #state: 'Active' | 'Suspending' | 'Suspended' = 'Active';
  /**
   * Set while the target is suspended for a performance trace. Polling then goes on, but takes
   * script coverage alone.
   */
  #isRecordingTrace = false;
  /**
   * Set when a suspension has stopped a running poll loop, so that resuming starts it again.
   */
  #resumesPolling = false;
  /** Set from the first poll of a loop until the loop is stopped. */
  #currentPoll: Promise<void> | null = null;
  #pollTimer?: ReturnType<typeof setTimeout>;

  constructor(target: Target) {
    super(target);
    this.#profilerModel = target.model(CPUProfilerModel);
    this.#cssModel = target.model(CSSModel);
    this.#debuggerModel = target.model(DebuggerModel);
    this.#debuggerModel?.sourceMapManager().addEventListener('SourceMapAttached', ({data}) => {
      // `push` returns the new length, so the first map in an empty list sets the timer and those
      // that follow share it. The timer's handler empties the list, after which the next map sets
      // a new one.
      if (this.#lateSourceMaps.push(data) === 1) {
        setTimeout(() => void this.#resolveLateSourceMaps(), SOURCE_MAP_DELAY);
      }
    });
  }

  /** The target's model. Its class is registered here, since most pages never load it. */
  static forTarget(target: Target): CoverageModel | null {
    if (!SDKModel.registeredModels.has(CoverageModel.modelName)) {
      SDKModel.register(CoverageModel, {capabilities: 0, autostart: false});
    }
    return target.model(CoverageModel);
  }

  /** False when the target can record neither scripts nor style sheets. */
  async start(jsCoveragePerBlock: boolean): Promise<boolean> {
    if (this.#state !== 'Active') {
      throw new Error('Cannot start CoverageModel while it is not active.');
    }
    if (this.#cssModel) {
      // Enters the sheets that exist already; the listener added next takes care of those still to
      // come.
      this.#clearCSS();
      this.#cssModel.addEventListener('StyleSheetAdded', this.#styleSheetAdded, this);
    }
    await Promise.all([
      this.#cssModel?.startCoverage(),
      this.#profilerModel?.startPreciseCoverage(jsCoveragePerBlock, async (stamp, _occasion, coverage) => {
        // Such a report takes the same way as a polled one, so both are merged in order of their
        // stamps.
        this.#queueJS(coverage, stamp);
        await this.#processBacklog();
      }),
    ]);
    return Boolean(this.#cssModel || this.#profilerModel);
  }

  async stop(): Promise<void> {
    // Cleared first, or a target that resumes later would start polling again after the recording
    // has ended.
    this.#resumesPolling = false;
    // The last poll has to happen before the target is told to stop recording in the lines below.
    await this.stopPolling();
    this.#cssModel?.removeEventListener('StyleSheetAdded', this.#styleSheetAdded, this);
    await Promise.all([this.#profilerModel?.stopPreciseCoverage(), this.#cssModel?.stopCoverage()]);
  }

  reset(): void {
    this.#coverageByURL.clear();
    this.#coverageByProvider.clear();
    this.dispatchEventToListeners('CoverageReset');
  }

  override dispose(): void {
    clearTimeout(this.#pollTimer);
    // A poll still in flight finds that it is no longer the current one and sets no further timer.
    this.#currentPoll = null;
  }

  entries(): URLCoverageInfo[] {
    return [...this.#coverageByURL.values()];
  }

  /** Also for a file that a source map names. */
  getCoverageForUrl(url: string): URLCoverageInfo | null {
    const sources = this.entries().flatMap(({sourcesURLCoverageInfo}) => sourcesURLCoverageInfo.get(url) ?? []);
    // A URL with a record of its own takes precedence over a source of the same name.
    return this.#coverageByURL.get(url) ?? sources[0] ?? null;
  }

  /** Nothing for a script or style sheet without a record. */
  usageForRange(provider: ContentProvider, startOffset: number, endOffset: number): boolean | undefined {
    return this.#coverageByProvider.get(provider)?.usageForRange(startOffset, endOffset);
  }

  /**
   * Entries are ordered by URL, and those of extensions are left out. The texts are fetched one
   * URL after the other.
   */
  async exportReport(stream: OutputStream): Promise<void> {
    const entries: ExportEntry[] = [];
    for (const url of [...this.#coverageByURL.keys()].sort()) {
      if (!url.startsWith('extensions::') && !extensionOf(url)) {
        entries.push(...((await this.#coverageByURL.get(url)?.entriesForExport()) ?? []));
      }
    }
    await stream.write(JSON.stringify(entries, null, 2));
    await stream.close();
  }

  // ---- Polling

  async startPolling(): Promise<void> {
    // Resolves after the first poll; the timer drives the rest. A second call while a loop is
    // running does nothing.
    if (!this.#currentPoll && this.#state === 'Active') {
      await this.#pollLoop();
    }
  }

  /** Polls once more, so that nothing is lost. */
  async stopPolling(): Promise<void> {
    clearTimeout(this.#pollTimer);
    const running = this.#currentPoll;
    // Cleared before the wait, so that the running poll does not set a new timer when it ends. The
    // final poll below starts once that one is done.
    this.#currentPoll = null;
    await running;
    await this.#poll();
  }

  async #pollLoop(): Promise<void> {
    const poll = this.#poll();
    this.#currentPoll = poll;
    await poll;
    // Differs if the loop was stopped, or stopped and started anew, during the wait. This loop
    // then ends, and two loops never run side by side.
    if (this.#currentPoll === poll) {
      this.#pollTimer = setTimeout(() => void this.#pollLoop(), POLL_INTERVAL);
    }
  }

  async #poll(): Promise<void> {
    if (this.#state === 'Suspended' && !this.#isRecordingTrace) {
      return;
    }
    // Style sheets are asked for in the active state alone, so the final poll before a suspension
    // brings script coverage only.
    const [css, js] = await Promise.all([
      this.#state === 'Active' ? this.#cssModel?.takeCoverageDelta() : undefined,
      this.#profilerModel?.takePreciseCoverage(),
    ]);
    if (css?.coverage.length) {
      this.#backlog.push({stamp: css.timestamp, process: () => this.#processCSS(css.coverage, css.timestamp)});
    }
    this.#queueJS(js?.coverage ?? [], js?.timestamp ?? 0);
    // Called even if this poll brought nothing, because batches from a suspension may still be
    // waiting.
    await this.#processBacklog();
  }

  /**
   * A performance trace leaves the loop running. Any other reason stops it, after a final poll,
   * and notes that it has to be resumed.
   */
  override async preSuspendModel(reason?: string): Promise<void> {
    if (this.#state !== 'Active') {
      return;
    }
    this.#state = 'Suspending';
    if (reason === 'performance-timeline') {
      this.#isRecordingTrace = true;
    } else if (this.#currentPoll) {
      this.#resumesPolling = true;
      await this.stopPolling();
    }
  }

  override async suspendModel(): Promise<void> {
    this.#state = 'Suspended';
  }

  override async postResumeModel(): Promise<void> {
    // Must be set before `startPolling`, which does nothing in any other state.
    this.#state = 'Active';
    this.#isRecordingTrace = false;
    if (this.#resumesPolling) {
      this.#resumesPolling = false;
      await this.startPolling();
    }
  }

  // ---- Entering what was reported

  #queueJS(coverage: Protocol.Profiler.ScriptCoverage[], stamp: number): void {
    if (coverage.length) {
      this.#backlog.push({stamp, process: () => this.#processJS(coverage, stamp)});
    }
  }

  #processBacklog(): Promise<void> {
    return this.#processing.run(async () => {
      // The state is read when the mutex grants the turn, not when the call was made. Unless the
      // target is active, the batches stay queued for a later call.
      const batches = this.#state === 'Active' ? this.#backlog.splice(0) : [];
      const changed: CoverageInfo[][] = [];
      for (const batch of batches.sort((a, b) => a.stamp - b.stamp)) {
        changed.push(await batch.process());
      }
      // One event covers all the batches of a turn. A record that changed in two of them appears
      // twice in the list.
      if (changed.some(records => records.length)) {
        this.dispatchEventToListeners('CoverageUpdated', changed.flat());
      }
    });
  }

  async #processJS(coverage: Protocol.Profiler.ScriptCoverage[], stamp: number): Promise<CoverageInfo[]> {
    const changed: CoverageInfo[][] = [];
    for (const {scriptId, functions} of coverage) {
      const script = this.#debuggerModel?.scriptForId(scriptId);
      // Scripts that the debugger model does not know are skipped, as are those of the inspector
      // itself.
      if (!script || script.isOfInspector) {
        continue;
      }
      // A function that never ran is reported without blocks at either granularity.
      const isPerFunction = functions.some(
        ({isBlockCoverage, ranges}) => isBlockCoverage === false && !(ranges.length === 1 && !ranges[0].count),
      );
      // Gives 6 (2 | 4) for a script reported per function, and 2 for one reported per block.
      const kind = CoverageKind.Js | (isPerFunction ? CoverageKind.JsPerFunction : 0);
      const ranges = functions.flatMap(({ranges}) => ranges);
      changed.push(await this.#addCoverage(script, script.lineOffset, script.columnOffset, ranges, kind, stamp));
    }
    return changed.flat();
  }

  async #processCSS(usages: Protocol.CSS.RuleUsage[], stamp: number): Promise<CoverageInfo[]> {
    // Rules are reported one by one. Grouping them by sheet lets each sheet be merged once per
    // batch.
    const rangesByHeader = new Map<CSSStyleSheetHeader, RawRange[]>();
    for (const {styleSheetId, startOffset, endOffset, used} of usages) {
      const header = this.#cssModel?.styleSheetHeaderForId(styleSheetId);
      if (header) {
        // Usage of a rule is a yes or no, so its count is 1 or 0.
        getWithDefault(rangesByHeader, header, () => []).push({startOffset, endOffset, count: Number(used)});
      }
    }
    const changed: CoverageInfo[][] = [];
    for (const [header, ranges] of rangesByHeader) {
      changed.push(await this.#addCSSCoverage(header, ranges, stamp));
    }
    return changed.flat();
  }

  #addCSSCoverage(header: CSSStyleSheetHeader, ranges: RawRange[], stamp: number): Promise<CoverageInfo[]> {
    return this.#addCoverage(header, header.startLine, header.startColumn, ranges, CoverageKind.Css, stamp);
  }

  /** A sheet counts as wholly unused until the target says otherwise. */
  #styleSheetAdded({data: header}: {data: CSSStyleSheetHeader}): void {
    // Passing no ranges serves to make the record and count its size. For a style sheet
    // `#addCoverage` reaches no `await`, so the record exists when this line is done.
    void this.#addCSSCoverage(header, [], Date.now());
  }

  /** Rule usage starts afresh with every recording. */
  #clearCSS(): void {
    for (const [provider, entry] of this.#coverageByProvider) {
      const record = this.#coverageByURL.get(entry.url());
      // Compares the whole value rather than testing a bit, so a record that also holds script
      // coverage is kept.
      if (entry.type() === CoverageKind.Css) {
        this.#coverageByProvider.delete(provider);
        record?.removeCoverageEntry(entry);
        // The document's URL stays as long as it has other records. With an inline script and an
        // inline sheet, for example, the script's record remains.
        if (!record?.numberOfEntries()) {
          this.#coverageByURL.delete(entry.url());
        }
      }
    }
    for (const header of this.#cssModel?.getAllStyleSheetHeaders() ?? []) {
      this.#styleSheetAdded({data: header});
    }
  }

  /** Returns the records that have changed. */
  async #addCoverage(
    provider: Script | CSSStyleSheetHeader,
    lineOffset: number,
    columnOffset: number,
    ranges: RawRange[],
    kind: number,
    stamp: number,
  ): Promise<CoverageInfo[]> {
    const url = provider.contentURL();
    if (!url) {
      return [];
    }
    // Has to be read before the next line creates the record. It is about the URL: the second
    // inline script of a document is not new.
    const isNew = !this.#coverageByURL.has(url);
    const record = getWithDefault(this.#coverageByURL, url, () => new URLCoverageInfo(url));
    const {contentLength} = provider;
    const entry = record.ensureEntry(provider, contentLength, lineOffset, columnOffset, kind);
    this.#coverageByProvider.set(provider, entry);

    const segments = convertToDisjointSegments(ranges, stamp);
    // Segments store just their end, and each starts where the one before stopped. If the last
    // ends at 60 in a text of 100, the added segment marks 60 to 100 as unused.
    if (segments.length && segments[segments.length - 1].end < contentLength) {
      segments.push({end: contentLength, count: 0, stamp});
    }
    // Only the difference is passed on: if the used size grows from 40 to 55, the URL gains 15.
    // Sources come last, as their share is computed from the merged segments.
    const delta = entry.mergeCoverage(segments);
    record.addToSizes(delta, 0);
    record.updateSources(entry);
    if (!isNew) {
      // For a known URL the record is reported only if its used size has changed.
      return delta ? [entry] : [];
    }
    // Waiting here lets the sources of a new script be reported along with it. When called for a
    // batch, this also holds up the batches behind it.
    const sourceMap = provider instanceof Script && (await this.#sourceMapOf(provider));
    return [...(sourceMap ? await this.#addSources(provider, sourceMap) : []), entry];
  }

  async #sourceMapOf(script: Script): Promise<SourceMap | undefined> {
    return this.#debuggerModel?.sourceMapManager().sourceMapForClientPromise(script);
  }

  async #resolveLateSourceMaps(): Promise<void> {
    // A script whose URL has no record yet is passed over. Its map is looked up in `#addCoverage`
    // when the record is made.
    await Promise.all(this.#lateSourceMaps.splice(0).map(({client, sourceMap}) => this.#addSources(client, sourceMap)));
    this.dispatchEventToListeners('SourceMapResolved');
  }

  /** Makes a record for each source of the script, unless it has some already. They start with what is used so far. */
  async #addSources(script: Script, sourceMap: SourceMap): Promise<CoverageInfo[]> {
    const record = this.#coverageByURL.get(script.contentURL());
    const entry = this.#coverageByProvider.get(script);
    if (!record || !entry || record.sourcesURLCoverageInfo.size) {
      return [];
    }
    const text = new Text((await textOf(script)) ?? '');
    // Checked again because the other caller may have added the sources while the text was
    // loading.
    if (record.sourcesURLCoverageInfo.size) {
      return [];
    }
    const [sizes, spans] = calculateSizeForSources(sourceMap, text, script.contentLength);
    // Must precede `updateSources`, which does nothing while there are no spans.
    record.setSourceSegments(spans);
    const added = sourceMap.sourceURLs().map(url => {
      const source = new SourceURLCoverageInfo(url, record);
      record.sourcesURLCoverageInfo.set(url, source);
      const file = WorkspaceImpl.instance().uiSourceCodeForURL(url);
      // A source is a single entry that starts at 0:0 and takes over the type of the generated
      // file. If no size was computed for it, it counts as empty.
      return source.ensureEntry(file, sizes.get(url) ?? 0, 0, 0, record.type());
    });
    // The script's record has not handed out anything to these sources yet, so this first
    // difference is all that was used so far.
    record.updateSources(entry);
    return added;
  }
}
